// What indicators are called in a question, beside their codes.
import { toDigits } from '#local-services/operations/canvases/sentences/spokenWords.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import textsEn from '#locales/dataUi/indicator/en.ts'
import textsJa from '#locales/dataUi/indicator/ja.ts'
import textsKo from '#locales/dataUi/indicator/ko.ts'
import textsZhCN from '#locales/dataUi/indicator/zh-CN.ts'
import textsZhTW from '#locales/dataUi/indicator/zh-TW.ts'
import en from '#locales/dataUi/indicatorNames/en.ts'
import ja from '#locales/dataUi/indicatorNames/ja.ts'
import ko from '#locales/dataUi/indicatorNames/ko.ts'
import zhCN from '#locales/dataUi/indicatorNames/zh-CN.ts'
import zhTW from '#locales/dataUi/indicatorNames/zh-TW.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'

const SHOWN_NAMES: Texts<Readonly<Record<string, string>>> = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }

/** What the page says of each, below its name. */
const EXPLANATIONS: Texts<Readonly<Record<string, { brief: string; usage: string }>>> = {
  'zh-CN': textsZhCN,
  'zh-TW': textsZhTW,
  en: textsEn,
  ja: textsJa,
  ko: textsKo,
}

const OTHER_NAMES: [string, string][] = [
  ['布林带', 'BOLL'],
  ['布林线', 'BOLL'],
  ['布林', 'BOLL'],
  ['bollinger', 'BOLL'],
  ['ボリンジャー', 'BOLL'],
  ['볼린저', 'BOLL'],
  ['ボリバン', 'BOLL'],
  ['九转序列', 'NINE_TURN'],
  ['九转', 'NINE_TURN'],
  ['나인 카운트', 'NINE_TURN'],
  ['nine count', 'NINE_TURN'],
  ['볼밴', 'BOLL'],
  ['指数均线', 'EMA'],
  ['指数平滑移动平均', 'EMA'],
  ['指数平滑移動平均', 'EMA'],
  ['지수이동평균', 'EMA'],
  ['지수 이동평균', 'EMA'],
  ['exponential average', 'EMA'],
  ['加权均线', 'WMA'],
  ['加重移動平均', 'WMA'],
  ['가중이동평균', 'WMA'],
  ['stochastic', 'KDJ'],
  ['KD', 'KDJ'],
  ['WR', 'WILLR'],
  ['hull ma', 'HMA'],
  ['stoch rsi', 'STOCHRSI'],
  ['随机RSI', 'STOCHRSI'],
  ['锚定VWAP', 'AVWAP'],
  ['anchored vwap', 'AVWAP'],
  ['アンカーVWAP', 'AVWAP'],
  ['앵커드 VWAP', 'AVWAP'],
  ['平均真实波幅', 'ATR'],
  ['相对强弱指标', 'RSI'],
  ['money flow index', 'MFI'],
  ['volume-weighted average price', 'VWAP'],
]

/** Types whose names mean something else in a question, such as "资金流量" and "筹码分布", which other topics tell. */
const ORDINARY = new Set(['MA', 'MOM', 'MFI', 'RS', 'TPO', 'CHIPDIST', 'DIVERGENCE', 'MKTBREADTH', 'TRENDSTRENGTH'])
/** The code before a Chinese name: "ATR 真实波幅". */
const LEADING_CODE = /^[\w%/@. -]+ (?=[^\w%])/
/** A single Latin word, such as "envelope", may mean anything, and so may two characters. */
const TELLING = /^[a-z%]+(?:[ -][a-z%]+)+$|^[^\x20-\x7E]{3,}(?: [^\x20-\x7E]+)*$/i

const SHOWN = Object.values(SHOWN_NAMES).flatMap((names) =>
  Object.entries(names)
    .filter(([type]) => INDICATOR_META_MAP.has(type))
    .flatMap(([type, name]) => {
      const shown = name.replace(LEADING_CODE, '')
      return [...new Set([shown, simplifiedText(shown)])].map((one) => ({ type, name: spell(one) }))
    }),
)
/** Without its code, the Korean name of ALMA is that of any moving average. */
const isShared = ({ type, name }: (typeof SHOWN)[number]) =>
  SHOWN.some((other) => other.name === name && other.type !== type)

const CODES = new Map([
  ...SHOWN.filter((one) => !ORDINARY.has(one.type) && TELLING.test(one.name) && !isShared(one)).map(
    ({ type, name }) => [name, type] as const,
  ),
  ...OTHER_NAMES.map(([name, type]) => [spell(name), type] as const),
])
const NAME = new RegExp(
  [...CODES.keys()]
    .toSorted((a, b) => b.length - a.length)
    .map((name) => (/^[a-z]/.test(name) ? String.raw`\b${name.replaceAll(' ', '[ -]')}s?(?![a-z])` : name))
    .join('|'),
  'gi',
)

/** Neither "哪一天" nor "周三日线", and no soybeans ("豆一日线"). */
export const PERIOD =
  /[一二两三四五六七八九]百[零一二三四五六七八九十]*(?=[天日周])|(?:[二三四五六七八九]十[一二三四五六七八九]?|十[一二三四五六七八九])(?=[天日周])|(?<![周期豆])(?:十|[一二三四五六七八九])(?=日均?线)/g

/**
 * Puts codes in the place of names: "the average true range" becomes "the ATR". Otherwise a word of the name, here
 * "average", would lead to another topic. Periods become figures: "二十日均线".
 */
export function withIndicatorCodes(question: string): string {
  // "布林带50", but not "创业板指数均线"
  const codeOf = (name: string, index: number) => {
    if (name.startsWith('指数') && /[板证成\d]$/.test(question.slice(0, index))) return name
    // "AAPL布林带"
    const before = /[a-z]/i.test(question.charAt(index - 1)) ? ' ' : ''
    return before + CODES.get(spell(name))! + (/\d/.test(question.charAt(index + name.length)) ? ' ' : '')
  }
  return question.replaceAll(NAME, codeOf).replaceAll(PERIOD, toDigits)
}

/** The type that has this name, for a text that can only name an indicator. */
export function indicatorCalled(name: string): string | undefined {
  const spelt = spell(simplifiedText(name.trim()))
  const types = new Set(SHOWN.flatMap((shown) => (shown.name === spelt ? shown.type : [])))
  return types.size === 1 ? [...types][0] : CODES.get(spelt)
}

/** Puts the names that the page shows in the place of codes: "BOLL" becomes "Bollinger Bands". */
export function withShownNames(question: string, language: Language): string {
  return question.replaceAll(/(?<![a-z\d])[a-z]{2,}(?![a-z\d])/gi, (word) => {
    const code = word.toUpperCase()
    return INDICATOR_META_MAP.has(code) ? (SHOWN_NAMES[language][code]?.replace(LEADING_CODE, '') ?? word) : word
  })
}

/** What an answer calls an indicator. "NINE_TURN" is a code that nobody says. */
export function tellingName(code: string, language: Language): string {
  return code.includes('_') ? (SHOWN_NAMES[language][code] ?? code) : code
}

/** For an indicator that none of the `lessons` is about. */
export function explainIndicator(code: string, lessons: readonly string[], language: Language): string | undefined {
  const text = EXPLANATIONS[language][code]
  const name = SHOWN_NAMES[language][code] ?? code
  const spoken = spell(name.replace(LEADING_CODE, ''))
  const isTaught = lessons.some((lesson) => withIndicatorCodes(lesson).includes(code) || spell(lesson).includes(spoken))
  return text && !isTaught ? `**${name}**\n\n${text.brief}\n\n${text.usage}` : undefined
}

/** One spelling for "moving averages" and "moving-average". */
function spell(name: string): string {
  return name.toLowerCase().replaceAll('-', ' ').replace(/s$/, '')
}
