/** What the colouring of code knows of each family of languages. */

export interface SyntaxProfile {
  /**
   * In lower case where caseInsensitive is set, since the word is lowered before it is looked up.
   */
  keywords: ReadonlySet<string>;
  /**
   * Without it, no line comment is recognised. "#" counts only at the start of a line or after a
   * blank.
   */
  lineComment?: '//' | '#' | '--';
  hasBlockComments?: boolean;
  /** The characters that open and close a string. */
  quotes: string;
  /** Keywords match in any letter case. */
  caseInsensitive?: boolean;
}

function keywordSet(words: string): ReadonlySet<string> {
  // The lists begin and end with a line break; without the trim, the empty string would become a
  // keyword.
  return new Set(words.trim().split(/\s+/));
}

/**
 * The backtick counts as a quote here, so a template on one line is coloured as one string, with
 * its placeholders.
 */
const SCRIPT_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    const let var function return if else for while class extends new this import from export default
    async await try catch finally throw typeof instanceof of in void null undefined true false super
    static get set yield switch case break do delete interface type enum implements readonly public
    private protected as satisfies declare keyof infer
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: `"'\``,
};

/**
 * Sized types such as uint256 are not listed: the tokenizer knows them by their pattern and
 * colours them as types.
 */
const SOLIDITY_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    contract interface library abstract is function modifier constructor event struct enum mapping
    public private internal external view pure payable virtual override returns require revert emit
    memory storage calldata indexed anonymous delete new this unchecked assembly immutable using if else
    for while do break continue return try catch selfdestruct
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: `"'`,
};

/**
 * A docstring on one line, """x""", is read as three strings side by side, which merge into one
 * token.
 */
const PY_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    def class return if elif else for while in not and or is None True False import from as with try
    except finally raise lambda yield global nonlocal pass break continue async await assert del self
    print
  `),
  lineComment: '#',
  quotes: `"'`,
};

/**
 * Common commands are listed beside the real keywords. In "$#" the sign follows no blank, so it
 * opens no comment.
 */
const SHELL_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    if then else elif fi for while until do done case esac function in select time coproc export local
    readonly unset set source alias echo cd exit return break continue shift trap sudo apt npm npx git
    docker curl wget mkdir rm cp mv ls cat chmod chown grep sed awk find tar
  `),
  lineComment: '#',
  quotes: `"'`,
};

/**
 * A listed name wins over the pattern for sized types: int64 is coloured as a keyword, int32 as a
 * type.
 */
const GO_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    func var const type struct interface map chan go defer return if else for range package import
    switch case default break continue nil true false string int int64 float64 bool error make new
    select goroutine fallthrough goto
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: `"'\``,
};

/**
 * The single quote is left out because it also begins a lifetime: in "&'a str" it would colour the
 * rest of the line as a string.
 */
const RS_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    fn let mut pub crate use mod struct enum impl trait for while loop match if else return self super
    ref static const type as dyn where async await move unsafe extern macro Some None Ok Err true false
    Box Vec String i32 u32 u64 usize f64
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: '"',
};

const JVM_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    int long float double char boolean byte short void public private protected static final class
    interface extends implements new return if else for while switch case break continue try catch
    finally throw throws this super package import abstract synchronized volatile transient enum true
    false null var val fun object trait override
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: '"',
};

/**
 * "#" is no comment sign here, so the words of an "#include" line are coloured like any others.
 */
const C_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    int long float double char void unsigned signed struct union enum typedef static const extern
    volatile register sizeof return if else for while switch case break continue goto do inline restrict
    NULL true false namespace using virtual override template class public private protected new delete
    this
  `),
  lineComment: '//',
  hasBlockComments: true,
  quotes: `"'`,
};

/**
 * Keep new words in lower case: one with a capital would never match. "COUNT(" is a keyword and
 * not a func, since keywords are asked first.
 */
const SQL_SYNTAX: SyntaxProfile = {
  keywords: keywordSet(`
    select from where group by having order asc desc limit offset join inner left right full outer on
    union all insert into values update set delete create table alter drop index view as and or not null
    distinct count sum avg min max case when then else end primary key foreign references default
    transaction commit rollback begin with returning cast interval exists in like between
  `),
  lineComment: '--',
  hasBlockComments: true,
  quotes: `"'`,
  caseInsensitive: true,
};

/**
 * Names and text values are both strings in double quotes, so they get the same colour.
 */
const JSON_SYNTAX: SyntaxProfile = {
  keywords: keywordSet('true false null'),
  quotes: '"',
};

/**
 * For unknown or missing names. Strings, numbers, capitalised words and calls are still coloured,
 * but "x // y" stays base, as no comment sign is set.
 */
const PLAIN_SYNTAX: SyntaxProfile = {
  keywords: new Set(),
  quotes: `"'`,
};

/** By the whole name of a fence. A map, since a fence may be called "constructor". */
const CODE_LANGUAGES = new Map<string, SyntaxProfile>();
for (const [names, profile] of [
  ['js javascript mjs cjs jsx ts typescript tsx', SCRIPT_SYNTAX],
  ['sol solidity', SOLIDITY_SYNTAX],
  ['py python', PY_SYNTAX],
  ['sh bash zsh shell', SHELL_SYNTAX],
  ['go golang', GO_SYNTAX],
  ['rs rust', RS_SYNTAX],
  ['java kt kotlin scala', JVM_SYNTAX],
  ['c h cpp cxx cc hpp cs csharp', C_SYNTAX],
  ['sql mysql postgres psql sqlite', SQL_SYNTAX],
  ['json jsonc json5', JSON_SYNTAX],
] as const) {
  // Each name must be in lower case, as syntaxOf lowers what it looks up. A name listed twice
  // would get the later profile.
  for (const name of names.split(' ')) CODE_LANGUAGES.set(name, profile);
}

export function syntaxOf(fenceName = ''): SyntaxProfile {
  // "TSX" finds the entry "tsx"; a fence without a name looks up the empty string, which has no
  // entry, and gets the plain profile.
  return CODE_LANGUAGES.get(fenceName.toLowerCase()) ?? PLAIN_SYNTAX;
}
