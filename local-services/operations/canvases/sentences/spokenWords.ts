// People say it shorter than the fields are called.
const DIGITS = '零一二三四五六七八九'
const PLACES: Record<string, number> = { 十: 10, 百: 100, 千: 1000 }
const NUMERAL_DIGITS = '零一二两三四五六七八九十百千'
/**
 * "两百亿", "五个点", "三天" and "前十", but neither the "一年" of a field's name nor the "三" of a company's. "以后一直" and
 * "盘后零股" count nothing.
 */
const NUMERAL = new RegExp(
  [
    String.raw`(?<![\d几数第${NUMERAL_DIGITS}])[${NUMERAL_DIGITS}]+(?=\s*(?:[万亿億兆%元倍天日手]|块钱?|个点|个?百分点|个?交易日|连板))`,
    String.raw`(?<=[前后])(?!零|一[直起样定旦度共般些下路段点边]|十分(?!之)|百分|千万)[${NUMERAL_DIGITS}]+(?![${NUMERAL_DIGITS}]|\s*个?(?:[周月年季]|小时|分钟))`,
  ].join('|'),
  'g',
)

/** "三十五" becomes "35", and a number in figures stays. */
export function toDigits(numeral: string): string {
  if (/^\d/.test(numeral)) return numeral
  let [total, digit] = [0, 0]
  for (const character of numeral.replaceAll(/[两俩]/g, '二')) {
    const place = PLACES[character]
    if (place) [total, digit] = [total + (digit || 1) * place, 0]
    else digit = DIGITS.indexOf(character)
  }
  return String(total + digit)
}

/** Before a figure. "Up 5 %" is a change, and "up to 5 %" is none. */
const FIGURE = String.raw`\s*(?:by |for )?(?=(?:more than|over|above|at least|less than|under|between|超过?|大于|高于|至少|不到)?\s*\d)`

export type Rewording = readonly [words: RegExp, meaning: string | ((...match: string[]) => string)]

/** "两百亿" becomes "200亿". */
export const NUMERALS: Rewording = [NUMERAL, toDigits]

/** Each row is applied to what the ones above it have made. */
const SPOKEN: readonly Rewording[] = [
  [/百分之([\d.]+|[零一二三四五六七八九十百]+)/g, (_, share) => `${/\d/.test(share!) ? share : toDigits(share!)}%`],
  NUMERALS,
  [/(?<![\d几数])(?=万亿)/g, '1'],
  [/(?<=\d\s*)个(?=[万亿])/g, ''],
  [/(?<=\d\s*[日天]内?)累计/g, ''],
  [/(?<=[涨跌]停)板(?!块)/g, ''],
  // "涨幅要大于3%", but not the "要涨停" of what is about to happen.
  [/(?<![不我只])(?:必须|应该?|需要?|要)(?=\s*(?:[大小高低多少]于|超过|达到|不[超低高大小多少]|至少|在\s*\d))/g, ''],
  [/52周(?=[高低]点)/g, '一年'],
  [
    /\b(rose|gained|up|fell|lost|down)\s+(?:by\s+)?((?:more than |over |at least )?)(\d+(?:\.\d+)?\s*%)\s+(?:in|over) (?:the )?(?:last|past) (\d+) (?:trading )?days/gi,
    (_, move, least, part, days) =>
      `${days}日${/fell|lost|down/i.test(move!) ? '跌' : '涨'}幅${least || '至少'}${part}`,
  ],
  [
    /(?<!\d)(\d+)\s*日(?:間)?(?:連続|続け)て?[での]?(?:上昇(?:した|している)?|値上がり(?:した)?|上がった|上がっている)/g,
    '连涨天数至少$1',
  ],
  [/(?<!\d)(\d+)\s*일 ?(?:연속|째) ?(?:상승(?:한|중인)?|오른|오르는)/g, '连涨天数至少$1'],
  // "百亿市值" is said of companies from there on.
  [/(?<![于过超到足]\s*)\b(1(?:000?)?万?亿)的?市值/g, '市值至少$1'],
  [/(?<!\d)(\d+)\s*连板(?:[及或]?以上)?/g, '连板天数至少$1'],
  [/连续?\s*(\d+)\s*[天日]\s*(?:都|收)?(?:上?涨|阳)/g, '连涨天数至少$1'],
  // "连涨3天" counts days, and is no rise of 3.
  [new RegExp(`(?<![连续下涨])(?:下跌幅?|跌)了?${FIGURE}`, 'g'), '跌幅'],
  [new RegExp(`(?<![连续上])(?:上涨幅?|涨)了?${FIGURE}`, 'g'), '涨幅'],
  [new RegExp(String.raw`(?<!\bcross(?:es|ed)? )\bup\b${FIGURE}`, 'gi'), 'rose '],
  [new RegExp(String.raw`(?<!\bcross(?:es|ed)? )\bdown\b${FIGURE}`, 'gi'), 'fell '],
  [/超(?=\s*\d)/g, '超过'],
  [
    /\bwithin (\d+(?:\.\d+)?\s*(?:%|percent)) of (?:an? |the |their |its )?(?:(?:new |recent )?(?:52[- ]week|1-year|one-year|yearly|year's) high)s?/gi,
    '距一年高点不超过$1',
  ],
  [/(?<=\b(?:MA|EMA|RSI))\s*\((\d+)\)/gi, '$1 '],
  // "RSI 20" would be that of 20 days.
  [/RSI\s*(\d+)(?=\s*(?:[及或]?以[上下]|or (?:above|below|over|under|more|less|higher|lower)|이[상하]))/gi, 'RSI: $1'],
  [/MACD\s*死叉/gi, 'MACD DIF死叉MACD DEA'],
  [/KDJ\s*(金叉|黄金交叉|死叉|死亡交叉)/gi, 'KDJ K$1KDJ D'],
]

export function reword(text: string, rows: readonly Rewording[] = SPOKEN): string {
  return rows.reduce((said, [words, meaning]) => said.replaceAll(words, meaning as string), text)
}
