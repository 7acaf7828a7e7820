import { answerTextCell, EMPTY_VALUE, formatAnswerCell, type AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerTableColumn } from '#agent/answers/blocks/table/answerTable.ts'
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import type { ScreenAnswer, ScreenCell, ScreenColumn, ScreenHeader } from '#packages/core/screen/ScreenAnswer.ts'

/** One result as it is shown, wherever it has come from. */
export interface ScreenView extends Required<ScreenHeader> {
  partial: boolean
  stale?: true
  columns: ScreenColumn[]
  rows: ScreenCell[][]
  notes: string[]
}

const PERCENT: AnswerFormat = { style: 'percent', digits: 2 }
const CHANGE: AnswerFormat = { style: 'percent', digits: 2, signed: true, tone: 'sign' }
const PLAIN: AnswerFormat = { style: 'price' }

export function screenViewFromRun({
  quality,
  notes,
  funnel = [],
  relaxations = [],
  ...answer
}: ScreenAnswer): ScreenView {
  return {
    ...answer,
    funnel,
    relaxations,
    partial: quality === 'partial',
    ...(quality === 'stale' && { stale: true }),
    notes: notes.filter((note) => note.trim()),
  }
}

export function formatScreenCells(
  columns: readonly ScreenColumn[],
  rows: readonly (readonly ScreenCell[])[],
  language: Locale,
): AnswerCell[][] {
  return rows.map((row) => columns.map((column, index) => formatCell(column, row[index] ?? null, language)))
}

function formatCell({ key, kind }: ScreenColumn, value: ScreenCell, language: Locale): AnswerCell {
  if (kind === 'instrument') return answerTextCell(typeof value === 'string' ? instrumentCodeOf(value) : null)
  if (kind === 'text') return answerTextCell(value === null ? null : String(value))
  if (typeof value !== 'number') return { text: EMPTY_VALUE, sortValue: null }
  const format = kind === 'number' ? PLAIN : key === 'pctChg' ? CHANGE : PERCENT
  return formatAnswerCell(value, format, language)
}

export function tableColumnsOf(columns: readonly ScreenColumn[]): AnswerTableColumn[] {
  return columns.map(({ key, kind, label }) => ({
    key,
    label,
    numeric: kind === 'number' || kind === 'percent',
    minor: kind === 'instrument',
  }))
}

const MAINLAND = /^cn\.stock\.(sse|szse|bse)\.(\d{6})$/
const HONG_KONG = /^global\.hk-stock\.[^.]+\.(\d{5})-hk$/
const UNITED_STATES = /^global\.us-stock\.[^.]+\.(.+?)(?:-us)?$/
const EXCHANGE_MARKETS: Record<string, StockInfo['market']> = { sse: 'SH', szse: 'SZ', bse: 'BJ' }

/** The stock of a result's row, for the watchlist. Undefined for an identifier of no market that can be screened. */
export function screenRowInstrument(
  instrumentId: string,
  name: string,
  known: readonly StockInfo[],
): StockInfo | undefined {
  const id = instrumentId.trim().toLowerCase()
  const same = known.find((stock) => stock.instrumentId?.toLowerCase() === id)
  if (same) return same
  const listed = findRegisteredInstrument(id)
  if (listed) return catalogInstrumentToStockInfo(listed) ?? undefined
  const [, exchange, code] = MAINLAND.exec(id) ?? []
  if (exchange && code) return { code, name, market: EXCHANGE_MARKETS[exchange]!, type: 'stock', instrumentId: id }
  const [, hkCode] = HONG_KONG.exec(id) ?? []
  if (hkCode) {
    const displaySymbol = `${hkCode}.HK`
    const facts = { market: 'HK', marketGroup: 'hk', type: 'stock', instrumentId: id } as const
    return { code: hkCode, displaySymbol, name: name || hkCode, ...facts }
  }
  const symbol = UNITED_STATES.exec(id)?.[1]?.toUpperCase()
  return symbol ? { code: symbol, name: name || symbol, market: 'US', type: 'stock', instrumentId: id } : undefined
}
