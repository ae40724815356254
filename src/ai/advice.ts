/**
 * What a user can do when an outside service refuses. Its words are asked first, since its number tells little: no money is
 * 400 at one service, and 402, 403 or 429 at others.
 */
const NO_MONEY = '账户的余额或额度用完了，请充值，或过一会儿再试';
const WRONG_KEY = '密钥不对或已经失效，请在设置中重新填写';
const NOT_OPEN = '这个账户还用不了这个模型，请到服务商的网站上开通，或换一个模型';
const NOT_PASSED = '服务的内容审查没有放行，请换个说法，或换一个模型';
const TOO_LONG = '这次的内容超过了模型一次能读的长度，请换一个能读更长内容的模型';

const BY_WORDS: [RegExp, string][] = [
  // Some count the longest answer that is allowed before a word of it is written.
  [
    /fewer max_tokens|request too large/i,
    '这个账户一次写不了这么长的回复，请在设置中调小「最大 Token」，或充值后再试',
  ],
  [/balance|credit|quota|arrear|overdue|suspended|good standing|free tier|inference limit/i, NO_MONEY],
  [/余额|欠费/, NO_MONEY],
  [/api key (?:not|expired)/i, WRONG_KEY],
  [/not activated/i, NOT_OPEN],
  [/location is not supported|region, or territory/i, '这家服务不对你所在的地区开放，请换一家服务'],
  [/inappropriate content|sensitive (?:content|information)|high risk|敏感/i, NOT_PASSED],
  [
    /context.(?:length|window|size)|too long|token limit|number of tokens|input length|max_seq_len|max(?:imum)? length/i,
    TOO_LONG,
  ],
];

const BY_STATUS: Record<number, string> = {
  401: WRONG_KEY,
  402: NO_MONEY,
  403: NOT_OPEN,
  429: '服务忙不过来，或这个账户请求得太快，请过一会儿再试',
};

const toldBy = (words: string) => BY_WORDS.find(([pattern]) => pattern.test(words))?.[1];

/** Whether the service would take another text. */
export const isAboutText = (words: string) =>
  [NOT_PASSED, TOO_LONG].some((advice) => advice === toldBy(words));

/** Undefined when the request itself may be wrong. */
export function adviceOn(status: number, words: string): string | undefined {
  const isBroken = status === 200 || status >= 500;
  return toldBy(words) ?? BY_STATUS[status] ?? (isBroken ? '服务出了问题，请稍后再试' : undefined);
}

export function adviceOnModel(url: string, status: number, words: string): string {
  const advice = adviceOn(status, words);
  if (advice) return advice;
  // Where there are only pages, nothing can be posted.
  return status === 404 || status === 405
    ? `${url} 上没有这个服务或模型，请检查服务地址（Base URL，多数以 /v1 结尾）和模型 ID`
    : '模型服务没有接受请求，请检查密钥、模型 ID 和服务地址';
}
