// Finds the figures of a text, and tells which of them somebody has read somewhere.
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

type Sign = '+' | '-'

export interface Figure {
  /** As it is written, with its unit. */
  text: string
  /** Without its sign, since "a loss of 3 %" and "−3 %" say the same. */
  value: number
  /** Where one is written. */
  sign?: Sign | undefined
  /** Half a unit of its last digit: the rounding that the text allows itself. */
  tolerance: number
  /** A word beside it says that it is round, as in "around 1,700". */
  isRound: boolean
  isPercent: boolean
  /** Where it ends in the text. */
  end: number
}

const SCALES: [unit: RegExp, scale: number][] = [
  [/^(?:k|thousand|천)$/i, 1e3],
  [/^(?:万|萬|만)$/, 1e4],
  [/^(?:m|mn|million|百万|百萬)$/i, 1e6],
  [/^(?:亿|億|억)$/, 1e8],
  [/^(?:b|bn|billion)$/i, 1e9],
  [/^(?:万亿|萬億|兆|조|t|tn|trillion)$/i, 1e12],
]

/** Whole names, since "Decline 12%" and "Margin 45%" begin like months. */
const MONTH =
  '(?:Jan(?:uary)?|Feb(?:ruary)?|Mar(?:ch)?|Apr(?:il)?|May|June?|July?|Aug(?:ust)?|Sep(?:t(?:ember)?)?|Oct(?:ober)?|Nov(?:ember)?|Dec(?:ember)?)\\.?'
/** Of the settings that share a unit, as in "5、10、20日". A model that repeats itself would else hold up everybody. */
const LONGEST_LIST = 20
/** Dates, times, spans of time, numbers of a list and digits that belong to a name say no measured value. */
const YEAR = String.raw`(?:19|20)\d{2}`
const NO_FIGURE = new RegExp(
  [
    String.raw`\b${YEAR}[-/年년]\s?\d{1,2}(?!\d)(?:[-/月월]\s?\d{1,2}[日일]?)?`,
    String.raw`\b${YEAR}\.\d{1,2}\.\d{1,2}\b`,
    String.raw`\b${YEAR}\s?[QH][1-4]\b`,
    String.raw`(?<![$¥￥€£₩])\b${YEAR}s?\b(?![.,]\d|\s?[%万萬만亿億억])`,
    String.raw`\d{1,2}[月월]\s?\d{1,2}[日일]?(?:\s?[-–~～至到]\s?\d{1,2}[日일])?`,
    String.raw`\d{1,2}:\d{2}(?::\d{2})?`,
    String.raw`\b${MONTH} \d{1,2}(?:(?:\s?[-–]\s?| to )\d{1,2})?\b(?![.,]\d|\s?%)`,
    String.raw`\b(?:\d{1,2}(?:\s?[-–]\s?| to ))?\d{1,2} ${MONTH}(?![a-z])`,
    String.raw`\b(?:\d{1,2}\.\d{1,2}\.|\d{1,2}/\d{1,2}/)${YEAR}\b`,
    String.raw`\b24/7\b`,
    String.raw`(?<![\d./])(?:0?[1-9]|1[0-2])/(?:0?[1-9]|[12]\d|3[01])(?:/${YEAR})?(?![\d/]|\.\d|\s?%)`,
    String.raw`(?<![\d.,])\d{1,3}(?:, \d{1,3}){0,${LONGEST_LIST}},? and \d{1,3}[- ]day (?:\w+ ){0,2}averages\b`,
    // "50- and 200-day" are two of them.
    String.raw`(?<![\d.,])(?:\d{1,3}(?:-(?:,| and| or|, and) |-?/)){0,${LONGEST_LIST}}[\d,]+(?:\.\d+)?[- ]?(?:trading |calendar |daily |weekly |monthly |hourly )?(?:day|week|month|year|quarter|hour|minute|bar|candle|session|period)s?\b`,
    // The rest of a number with commas isn't a span of its own: "12,345주" are shares, and "日元" is money.
    String.raw`(?<![\d.,])(?:\d+[/、]){0,${LONGEST_LIST}}\d+(?:\.\d+)?\s?[个個]?(?:交易日|日(?![元圆圓])|[天周週月季年根本일주봉]|小[时時]|[时時]間|分[钟鐘足]|개월|년|시간)`,
    String.raw`^\s*\d+[.)]\s`,
    String.raw`(?:S&P|CSI|SSE|FTSE|Nasdaq|Nikkei|沪深|滬深|中证|中證|日経|日經)\s?\d+`,
    // The settings of an indicator: a whole number, then perhaps others and factors, as in "BOLL(20,2.5)". The decimal in
    // "RSI (72.4)" tells that this is a value.
    String.raw`\b(?:[A-Z]?MA|RSI|MACD|KDJ|BOLL|ATR|ADX|DMI|CCI|ROC|WR)\s?\(\d+(?:, ?(?:\d+|\d{1,2}\.\d+))*\)`,
    // "EMA 12/26" and "200 EMA", but not "EMA 225.42".
    String.raw`\b[SE]?MA ?\d{1,3}(?:/\d{1,3}){0,${LONGEST_LIST}}\b(?![.,]\d|\s?%)|(?<![\d.,])\d{1,3} [SE]?MAs?\b`,
    // Unlike "MA120", "CNY1,712.50" is an amount.
    String.raw`\b[A-Za-z]+\d+\b(?!,\d{3}|\.\d)`,
    String.raw`\b\d+\.?[A-Za-z]{2,}\b(?<!mn|bn|tn|illion|thousand)`,
  ].join('|'),
  'gm',
)
const FIGURE =
  /(?<![\d.])(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?(?:\s?(%|％|万亿|萬億|百万|百萬|[万萬만亿億억兆조천]|(?:thousand|million|billion|trillion|mn|bn|tn|[KMBT])\b))?/gi

/** Directly before a figure, perhaps with a currency between them. After a digit or a letter it is a dash. */
const SIGN = /(?<![\p{L}\d.%)])([+＋\-−])[$¥￥€£₩]?$/u
/** The sign, a currency, and what stands before them. */
const SIGN_REACH = 3
const SIGNED_FIELD = /^(?:change|chg|pctChg|distance)/i

/** Whether the numbers of a field tell a rise or a fall. Without a sign, they tell a rise. */
export function isSignedField(name: string): boolean {
  return SIGNED_FIELD.test(name)
}

/** Directly before a figure, with a currency between them, or after it, with what is counted between them. */
const ROUND_BEFORE =
  /(?:\b(?:around|about|approximately|approx\.|roughly|nearly|almost|close to|near)\s(?:the )?|[~～≈]|大约|大約|大概|接近|将近|將近|差不多|[约約近]|およそ|おおよそ|ほぼ|だいたい|(?<!\p{L})(?:약|대략|거의))\s?(?:[A-Z]{2,3}\s?)?[$¥￥€£₩]?$/iu
const ROUND_AFTER =
  /^\s?\p{L}{0,3}?\s?(?:左右|上下|附近|前後|程度|くらい|ぐらい|ほど|付近|近く|정도|안팎|가량|내외|근처|전후)|^(?:\s\p{L}+)?\sor so\b/u
/** Characters of a text in which they are looked for. */
const ROUND_REACH = 24
/** The share of a round figure that it may be off, since "around 1,000" doesn't mean 1,400. */
const ROUND_SHARE = 0.05

/** "1兆2,000億" and "12만 3,456" are one figure each: the second part is smaller than the first one's unit. */
const [LARGER_PART, SMALLER_PART] = [/[兆조億亿억萬万만]$/, /^\d,?\d{3}$|[億亿억萬万만]$/]

export function figuresIn(text: string, isRoundAt = isSaidToBeRound): Figure[] {
  // Most texts of a result are names.
  if (!/\d/.test(text)) return []
  const measured = text.replaceAll(NO_FIGURE, (part) => ' '.repeat(part.length))
  const figures: Figure[] = []
  for (const match of measured.matchAll(FIGURE)) {
    const [written, whole = '', decimals = '', unit = ''] = match
    const scale = SCALES.find(([pattern]) => pattern.test(unit))?.[1] ?? 1
    const figure: Figure = {
      text: written,
      value: Number(whole.replaceAll(',', '') + decimals) * scale,
      sign: signOf(SIGN.exec(measured.slice(Math.max(0, match.index - SIGN_REACH), match.index))?.[1]),
      tolerance: 0.5 * 10 ** -Math.max(0, decimals.length - 1) * scale,
      isRound: isRoundAt(measured, match.index, match.index + written.length),
      isPercent: /[%％]/.test(unit),
      end: match.index + written.length,
    }
    const before = figures.at(-1)
    const gap = before && measured.slice(before.end, match.index)
    const isContinued =
      before &&
      (gap === '' || (gap === ' ' && /[조억만]$/.test(before.text))) &&
      LARGER_PART.test(before.text) &&
      SMALLER_PART.test(written) &&
      figure.value < 2 * before.tolerance
    if (isContinued) {
      figures.pop()
      const isRound = before.isRound || figure.isRound
      figures.push({ ...figure, text: before.text + gap + written, value: before.value + figure.value, isRound })
    } else figures.push(figure)
  }
  return figures
}

function signOf(written: string | undefined): Sign | undefined {
  if (!written) return undefined
  return /[+＋]/.test(written) ? '+' : '-'
}

function isSaidToBeRound(text: string, start: number, end: number): boolean {
  return (
    ROUND_BEFORE.test(text.slice(Math.max(0, start - ROUND_REACH), start)) ||
    ROUND_AFTER.test(text.slice(end, end + ROUND_REACH))
  )
}

/** Half a unit of the last digit that isn't 0: "around 1,700" stands for what rounds to it in hundreds. */
function roundTolerance({ value, tolerance }: Pick<Figure, 'value' | 'tolerance'>): number {
  let unit = 2 * tolerance
  while (value > 0 && Math.round(value / unit) % 10 === 0) unit *= 10
  return Math.max(tolerance, Math.min(unit / 2, value * ROUND_SHARE))
}

/** Telling figures from names takes too long for a whole script, and there a number is known by its digits alone. */
const LONG_TEXT = 5000

function valuesIn(text: string): Iterable<Pick<Figure, 'value' | 'sign'>> {
  if (text.length <= LONG_TEXT) return figuresIn(text, () => false)
  const numbers = text.match(/\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+(?:\.\d+)?/g) ?? []
  return [...new Set(numbers)].map((digits) => ({ value: Number(digits.replaceAll(',', '')) }))
}

interface ReadFigure extends Pick<Figure, 'value' | 'sign'> {
  evidenceId: string | undefined
}

/** The figures that were read for an answer, each with the evidence that holds it. */
export class ReadFigures {
  /** Each with its evidence. They are looked through when somebody first asks for a figure. */
  private readonly records: [record: unknown, evidenceId: string | undefined][] = []
  /** In the order in which they were read. The first source of a figure is the one that an answer names. */
  private readonly read: ReadFigure[] = []
  /** By their values. A long answer has thousands of figures, and the results tens of thousands. */
  private sorted: (ReadFigure & { order: number })[] = []

  /** Takes every number of a record, and those in its texts. Without an id they are known, but have no source to show. */
  add(record: unknown, evidenceId: string | undefined): void {
    this.records.push([record, evidenceId])
  }

  /** Takes figures that need no source, such as those of an earlier answer. */
  know(figures: readonly Pick<Figure, 'value' | 'sign'>[]): void {
    for (const { value, sign } of figures) this.read.push({ value, sign, evidenceId: undefined })
  }

  private lookThrough(record: unknown, evidenceId: string | undefined, field = ''): void {
    if (typeof record === 'number') {
      const sign = record < 0 ? '-' : isSignedField(field) ? '+' : undefined
      this.read.push({ value: Math.abs(record), sign, evidenceId })
    } else if (typeof record === 'string') {
      for (const { value, sign } of valuesIn(record)) this.read.push({ value, sign, evidenceId })
    } else if (typeof record === 'object' && record !== null) {
      for (const [name, part] of Object.entries(record)) this.lookThrough(part, evidenceId, name)
    }
  }

  /** The evidence that holds a figure, rounded as it is written. An empty list: known without a source to show. */
  sourcesOf(figure: Omit<Figure, 'text' | 'end'>): string[] | undefined {
    const found = this.alike(figure, figure.tolerance)
    if (found.length > 0) return evidenceOf(found.toSorted((a, b) => a.order - b.order))
    if (!figure.isRound) return undefined
    const distance = ({ value }: ReadFigure) => Math.abs(value - figure.value)
    // Several may round to it. The nearest is the one that is meant.
    const nearest = this.alike(figure, roundTolerance(figure)).toSorted((a, b) => distance(a) - distance(b))
    return nearest[0] && evidenceOf([nearest[0]])
  }

  /** Where both have a written sign, the two must agree. */
  private alike({ value, sign, isPercent }: Pick<Figure, 'value' | 'sign' | 'isPercent'>, tolerance: number) {
    const near = [...this.near(value, tolerance), ...(isPercent ? this.near(value / 100, tolerance / 100) : [])]
    return sign ? near.filter((figure) => !figure.sign || figure.sign === sign) : near
  }

  private near(value: number, tolerance: number) {
    if (this.records.length > 0 || this.sorted.length < this.read.length) {
      for (const [record, evidenceId] of this.records.splice(0)) this.lookThrough(record, evidenceId)
      this.sorted = this.read.map((figure, order) => ({ ...figure, order })).toSorted((a, b) => a.value - b.value)
    }
    // The product of a rounding may miss its half by a hair.
    const margin = tolerance * (1 + 1e-9)
    const { sorted } = this
    const start = lastIndexWhere(sorted.length, (index) => sorted[index]!.value < value - margin) + 1
    const end = lastIndexWhere(sorted.length, (index) => sorted[index]!.value <= value + margin) + 1
    return sorted.slice(start, end)
  }
}

function evidenceOf(figures: readonly ReadFigure[]): string[] {
  return [...new Set(figures.flatMap(({ evidenceId }) => evidenceId ?? []))]
}
