/** Characters that a web page spells out: "&#8220;", "&#x201C;", "&ldquo;". */

const LETTERS_FROM_A0 = `nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2
  sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig
  Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave
  Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave
  iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml`;
const GREEK = `alpha beta gamma delta epsilon zeta eta theta iota kappa lambda mu nu xi omicron pi rho sigmaf sigma tau
  upsilon phi chi psi omega`;
const OTHERS = `quot " amp & lt < gt > apos ' ndash – mdash — lsquo ‘ rsquo ’ sbquo ‚ ldquo “ rdquo ” bdquo „ lsaquo ‹ rsaquo ›
  hellip … bull • dagger † Dagger ‡ permil ‰ prime ′ Prime ″ euro € trade ™ OElig Œ oelig œ Scaron Š scaron š Yuml Ÿ fnof ƒ
  larr ← uarr ↑ rarr → darr ↓ harr ↔ lArr ⇐ rArr ⇒ hArr ⇔ forall ∀ part ∂ exist ∃ empty ∅ nabla ∇ isin ∈ notin ∉ ni ∋ prod ∏
  sum ∑ minus − lowast ∗ radic √ prop ∝ infin ∞ ang ∠ and ∧ or ∨ cap ∩ cup ∪ int ∫ there4 ∴ sim ∼ cong ≅ asymp ≈ ne ≠ equiv ≡
  le ≤ ge ≥ sub ⊂ sup ⊃ nsub ⊄ sube ⊆ supe ⊇ oplus ⊕ otimes ⊗ perp ⊥ sdot ⋅`;

const words = (text: string) => text.split(/\s+/);
const capitalized = (name: string) => name[0]!.toUpperCase() + name.slice(1);

const NAMED = new Map<string, string>([
  ...words(LETTERS_FROM_A0).map((name, at) => [name, String.fromCodePoint(0xa0 + at)] as const),
  ...words(GREEK).flatMap((name, at) => [
    [name, String.fromCodePoint(0x3b1 + at)] as const,
    [capitalized(name), String.fromCodePoint(0x391 + at)] as const,
  ]),
  ...words(OTHERS).flatMap((name, at, all) => (at % 2 === 0 ? [[name, all[at + 1]!] as const] : [])),
  ...words('ensp emsp thinsp').map((name) => [name, ' '] as const),
  ...words('zwnj zwj lrm rlm').map((name) => [name, ''] as const),
]);

const ENTITY = /&(?:#(\d{1,7})|#x([\da-f]{1,6})|([a-z][a-z\d]*));/gi;

/** What nobody knows stays as it is. Where a word may be cut goes, or no search would find that word. */
export function decodeEntities(text: string): string {
  if (!/[&\xad]/.test(text)) return text;
  return text
    .replace(ENTITY, (entity, decimal, hex, name) =>
      name
        ? (NAMED.get(name) ?? entity)
        : characterOf(decimal ? Number(decimal) : Number.parseInt(hex, 16), entity),
    )
    .replaceAll('\xad', '');
}

function characterOf(code: number, entity: string): string {
  // Old programs count as Windows does.
  if (code >= 0x80 && code < 0xa0) return new TextDecoder('windows-1252').decode(Uint8Array.of(code));
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : entity;
}
