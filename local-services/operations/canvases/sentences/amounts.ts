// Numbers with their units, as people write them beside a field: "100亿", "5%", "1 million shares", "5 to 20 billion".
import { HUNDRED_MILLION, PERCENT, YI } from '#local-services/operations/agent/screener/fields/Field.ts'
import type { CanvasField } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { SHARES_PER_LOT } from '#packages/core/instruments/volumeUnitOf.ts'

/** Longer ones go first, since "万亿" holds "万". */
const SCALES: Record<string, number> = {
  万亿: 1e12,
  兆: 1e12,
  조: 1e12,
  trillion: 1e12,
  tn: 1e12,
  千亿: 1e11,
  千億: 1e11,
  천억: 1e11,
  百亿: 1e10,
  百億: 1e10,
  백억: 1e10,
  billion: 1e9,
  bn: 1e9,
  亿: YI,
  億: YI,
  억: YI,
  千万: 1e7,
  천만: 1e7,
  百万: 1e6,
  백만: 1e6,
  million: 1e6,
  mn: 1e6,
  万: 1e4,
  만: 1e4,
  thousand: 1e3,
  t: 1e12,
  b: 1e9,
  m: 1e6,
  k: 1e3,
}

const UNITS = {
  percent: String.raw`%|个?百分点|个点|percentage points?|percent|퍼센트`,
  money: '元|块钱?|人民币|yuan|cny|rmb|dollars?|usd|円|위안|원|달러',
  lots: '手|lots?|ロット|랏',
  // Not the first character of "stocks" or "share price".
  shares: '股(?![票价])|shares?|株(?!価)|주(?!가)',
  times: '倍|times|x|배',
  days: '个?(?:交易)?[天日]|板|days?|거래일|일',
}
type Unit = keyof typeof UNITS
const UNIT_PATTERNS = Object.entries(UNITS).map(
  ([unit, words]) => [unit as Unit, new RegExp(`^(?:${words})$`, 'i')] as const,
)

/** Latin letters are a unit only where no word goes on with them: the "m" of "5 months" is none. */
const anyOf = (words: string) => `(?:${words})(?![a-z])|(?:${words})(?<![a-z])`
const AMOUNT = new RegExp(
  String.raw`([-−+]?)\s*([$¥]?)\s*(\d[\d,]*(?:\.\d+)?)\s*(${anyOf(Object.keys(SCALES).join('|'))})?\s*(${anyOf(Object.values(UNITS).join('|'))})?`,
  'gi',
)
const TO = /^(?:[-~〜–—]+|至|到|to|から|에서|부터)$/i
/** Joins a range only beside a word such as "between". */
const AND = /^(?:and|和|与|と|와|과)$/i
const BETWEEN = /\bbetween\b|之?[间間]|사이/i
const RANGE_WORDS = /介于|区?之?[间間]|\b(?:between|from)\b|从|まで|까지|사이/gi

/** No market value or turnover has so many hundred millions, so that such a number counts yuan. */
const MOST_HUNDRED_MILLIONS = 1e6

/** Stands for an amount in what is left of a text. */
export const TAKEN = '#'

export interface Amounts {
  /** In the field's own unit. Two of them are a range. */
  values: [number] | [low: number, high: number]
  /** The text with `TAKEN` in the place of them. */
  rest: string
}

interface Typed {
  value: number
  scale: string
  unit: Unit | undefined
}

/** Undefined unless the text holds one amount or one range, in a unit of the field: "a rise above 2 yuan" has none. */
export function readAmounts(text: string, field: CanvasField): Amounts | undefined {
  const [first, second, ...others] = text.matchAll(AMOUNT)
  if (!first || others.length > 0) return undefined
  if (!second) {
    const value = inUnitOf(field, toTyped(first))
    return value === undefined ? undefined : { values: [value], rest: text.replace(first[0], ` ${TAKEN} `) }
  }
  const between = text.slice(first.index + first[0].length, second.index).trim()
  // The "-" of "3-5%" is no sign.
  const isDash = between === '' && second[1] !== ''
  if (!isDash && !TO.test(between) && !(AND.test(between) && BETWEEN.test(text))) return undefined
  const [one, other] = [toTyped(first), toTyped(second)]
  if (isDash) other.value = Math.abs(other.value)
  // "5 to 20 billion", "500-1000万"
  const [low, high] = [inUnitOf(field, withUnitOf(one, other)), inUnitOf(field, withUnitOf(other, one))]
  if (low === undefined || high === undefined) return undefined
  const end = second.index + second[0].length
  const rest = `${text.slice(0, first.index)} ${TAKEN} ${text.slice(end)}`.replaceAll(RANGE_WORDS, ' ')
  return { values: [Math.min(low, high), Math.max(low, high)], rest }
}

/** The words behind the first number of a text, such as "billion" or "亿元". */
export function unitIn(text: string): string {
  const [, , , , scale = '', unit = ''] = [...text.matchAll(AMOUNT)][0] ?? []
  return scale + unit
}

function toTyped([, sign, currency, digits, scale = '', unit = '']: RegExpExecArray): Typed {
  const value = Number(digits!.replaceAll(',', ''))
  return {
    value: sign && sign !== '+' ? -value : value,
    scale: scale.toLowerCase(),
    unit: currency ? 'money' : UNIT_PATTERNS.find(([, words]) => words.test(unit))?.[0],
  }
}

function withUnitOf(amount: Typed, { scale, unit }: Typed): Typed {
  return amount.scale || amount.unit ? amount : { ...amount, scale, unit }
}

/** What a field's numbers are. Only those of the same kind can be compared with one another. */
export type Measure = 'percent' | 'money' | 'price' | 'days' | 'lots' | 'ratio' | 'line'

/** The one unit that may stand behind a number, and whether words such as "million" may. */
const OWN_UNITS: Record<Measure, { own?: Unit; isScaled?: boolean }> = {
  percent: { own: 'percent' },
  money: { own: 'money', isScaled: true },
  price: { own: 'money', isScaled: true },
  days: { own: 'days' },
  lots: { own: 'lots', isScaled: true },
  ratio: { own: 'times' },
  line: {},
}

export function measureOf(field: CanvasField): Measure {
  if (field.unit === PERCENT) return 'percent'
  if (field.unit === HUNDRED_MILLION) return 'money'
  if ('isPrice' in field && field.isPrice) return 'price'
  if ('isCount' in field && field.isCount) return 'days'
  if (field.id === 'volume') return 'lots'
  return field.place === 'momentum' ? 'line' : 'ratio'
}

function inUnitOf(field: CanvasField, { value, scale, unit }: Typed): number | undefined {
  const measure = measureOf(field)
  const { own, isScaled = false } = OWN_UNITS[measure]
  const isOfShares = measure === 'lots' && unit === 'shares'
  if ((unit && unit !== own && !isOfShares) || (scale && !isScaled)) return undefined
  const scaled = value * (SCALES[scale] ?? 1)
  if (isOfShares) return scaled / SHARES_PER_LOT
  // "市值大于 100" means 100 hundred millions, as the field is told.
  const isOwn = !scale && !unit && Math.abs(value) < MOST_HUNDRED_MILLIONS
  return measure === 'money' && !isOwn ? scaled / YI : scaled
}
