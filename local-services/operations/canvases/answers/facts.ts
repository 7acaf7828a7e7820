// Figures that tell where they come from, and the texts that they stand in.
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { nameIn, priceText, volumeText } from '#local-services/operations/agent/wording/figures.ts'
import { text, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { CanvasField } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { HUNDRED_MILLION, YI } from '#local-services/operations/agent/screener/fields/Field.ts'
import type { ReviewFact, ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'
import { SHARES_PER_LOT } from '#packages/core/instruments/volumeUnitOf.ts'
import { formatFixed, formatPlainNumber, formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'

/** Where each kind of figure can be looked up. */
export const SOURCES: Record<CanvasField['place'], Texts> = {
  price: text('日线行情', '日線行情', 'Daily bars', '日足', '일봉'),
  limits: text('日线行情', '日線行情', 'Daily bars', '日足', '일봉'),
  volume: text('日线行情', '日線行情', 'Daily bars', '日足', '일봉'),
  auction: text('集合竞价', '集合競價', 'Opening auction', '寄付', '시가 단일가'),
  flow: text('资金流向', '資金流向', 'Money flow', '資金の流れ', '자금 흐름'),
  dragonTiger: text('龙虎榜', '龍虎榜', 'Dragon-tiger list', '龍虎榜', '용호방'),
  average: text(
    '图表指标（前复权）',
    '圖表指標（還原）',
    'Chart indicator (adjusted)',
    'チャート指標（調整後）',
    '차트 지표(수정주가)',
  ),
  momentum: text(
    '图表指标（前复权）',
    '圖表指標（還原）',
    'Chart indicator (adjusted)',
    'チャート指標（調整後）',
    '차트 지표(수정주가)',
  ),
  band: text(
    '图表指标（前复权）',
    '圖表指標（還原）',
    'Chart indicator (adjusted)',
    'チャート指標（調整後）',
    '차트 지표(수정주가)',
  ),
  value: text('财报与收盘价', '財報與收盤價', 'Reports and the close', '決算と終値', '실적과 종가'),
  company: text('公司资料', '公司資料', 'Company data', '企業情報', '기업 정보'),
  dates: text('公司资料', '公司資料', 'Company data', '企業情報', '기업 정보'),
  member: text('我的持仓账本', '我的持股帳本', 'My ledger', '自分の台帳', '내 장부'),
  breadth: text('大盘行情', '大盤行情', 'Market data', '市場データ', '시장 데이터'),
  indices: text('大盘行情', '大盤行情', 'Market data', '市場データ', '시장 데이터'),
}

/** Figures whose sign says whether something was won or lost. */
const TONED = new Set([
  'pctChg',
  'pctChgDays',
  'netInflow',
  'mainNetInflow',
  'netInflowRate',
  'dragonNet',
  'auctionGap',
  'holdingProfit',
])
/** Those that also say their sign, though it is no matter of winning. */
const SIGNED = new Set([...TONED, 'fromHigh', 'fromLow', 'toTarget', 'toStop'])

export interface Telling {
  language: Language
  /** YYYY-MM-DD */
  date: string
}

/** Undefined when the value is missing. */
export function factOf(
  field: CanvasField,
  value: number | undefined,
  { stock, label }: { stock: StockDay; label: string },
  telling: Telling,
): ReviewFact | undefined {
  if (value === undefined || !Number.isFinite(value)) return undefined
  const { language, date } = telling
  return {
    text: valueText(field, value, stock, language),
    value,
    source: [nameIn(stock.instrument, language), label, SOURCES[field.place][language], date].join(' · '),
    tone: TONED.has(field.id) && value !== 0 ? (value > 0 ? 'up' : 'down') : null,
  }
}

/** For a figure that is no number of the catalogue: that of the ledger, of the technical report, or a day. */
export function statedFact(
  shown: string,
  value: number,
  source: readonly string[],
  { isToned = false, date }: { isToned?: boolean; date: string },
): ReviewFact {
  const tone = isToned && value !== 0 ? (value > 0 ? 'up' : 'down') : null
  return { text: shown, value, source: [...source, date].join(' · '), tone }
}

function valueText(field: CanvasField, value: number, stock: StockDay, language: Language): string {
  if ('isPrice' in field && field.isPrice) return priceText(stock.instrument, value)
  if (field.id === 'volume') return volumeText(stock.instrument, value * SHARES_PER_LOT, language)
  return figureText(field, value, language)
}

/** For a figure that belongs to no instrument in particular. */
export function figureText(field: CanvasField, value: number, language: Language): string {
  const isSigned = SIGNED.has(field.id) || (field.place === 'indices' && field.kind === 'percent')
  if (field.kind === 'percent') return `${withRealMinus(isSigned ? formatSigned(value, 2) : formatFixed(value, 2))}%`
  if (field.unit !== HUNDRED_MILLION) return withRealMinus(numberText(field, value))
  return (isSigned && value > 0 ? '+' : '') + withRealMinus(formatMagnitude(value * YI, language))
}

/** Two decimals in a column line up. A count has none, and a tiny value needs more. */
function numberText(field: CanvasField, value: number): string {
  const isCount = 'isCount' in field && field.isCount
  const isTiny = value !== 0 && Math.abs(value) < 0.1
  return isCount || isTiny ? formatPlainNumber(value, 2) : formatFixed(value, 2)
}

type Part = ReviewFact | ReviewRichText | string | number | undefined

/** Fills a text's `{placeholders}`. A fact keeps its source, and a missing one is told as such. */
export function tell(template: string, parts: Record<string, Part> = {}): ReviewRichText {
  const told: ReviewRichText = { text: '', facts: [] }
  let end = 0
  for (const match of template.matchAll(/\{(\w+)\}/g)) {
    told.text += escaped(template.slice(end, match.index))
    append(told, parts[match[1]!])
    end = match.index + match[0].length
  }
  told.text += escaped(template.slice(end))
  return told
}

export function plainTell(words: string | number): ReviewRichText {
  return { text: escaped(String(words)), facts: [] }
}

export function tellFact(fact: ReviewFact | undefined): ReviewRichText | null {
  return fact ? { text: '{0}', facts: [fact] } : null
}

/** One after the other, with the same text between any two. */
export function joinTold(parts: readonly ReviewRichText[], separator: string): ReviewRichText {
  const joined: ReviewRichText = { text: '', facts: [] }
  for (const [place, part] of parts.entries()) {
    if (place > 0) joined.text += escaped(separator)
    append(joined, part)
  }
  return joined
}

/** As somebody reads it who sees no sources. */
export function plainTextOf({ text: template, facts }: ReviewRichText): string {
  return template.replaceAll(/\{\{|\}\}|\{(\d+)\}/g, (part, place) => (place ? facts[Number(place)]!.text : part[0]!))
}

function append(told: ReviewRichText, part: Part): void {
  if (part === undefined) told.text += '—'
  else if (typeof part !== 'object') told.text += escaped(String(part))
  else if ('facts' in part) {
    const first = told.facts.length
    told.text += part.text.replaceAll(/\{\{|\{(\d+)\}/g, (found, place) =>
      place ? `{${Number(place) + first}}` : found,
    )
    told.facts.push(...part.facts)
  } else {
    told.text += `{${told.facts.length}}`
    told.facts.push(part)
  }
}

function escaped(words: string): string {
  return words.replaceAll(/[{}]/g, '$&$&')
}
