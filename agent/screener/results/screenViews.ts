import { answerTextCell, EMPTY_VALUE, formatAnswerCell, type AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerSort, AnswerTableColumn } from '#agent/answers/blocks/table/answerTable.ts'
import { instrumentCodeOf, instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { findRegisteredInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import type { InstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import {
  namesPrice,
  type ReferenceColumn,
  type ReferenceEvidence,
} from '#packages/core/agent/evidence/referenceEvidence.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import type { ScreenAnswer, ScreenCell, ScreenColumn, ScreenHeader } from '#packages/core/screen/ScreenAnswer.ts'
import { isScreenLeaf, membersOf, type ScreenLeaf, type ScreenNode } from '#packages/core/screen/ScreenSpec.ts'

/** One result as it is shown, wherever it has come from. */
export interface ScreenView extends Required<ScreenHeader> {
  partial: boolean
  stale?: true
  /** Unknown for the table of an answer. */
  figuresAtMs?: number
  columns: ScreenColumn[]
  rows: ScreenCell[][]
  notes: string[]
}

export type ScreenEvidence = ReferenceEvidence & { screen: ScreenHeader }

const COLUMN_KINDS: Partial<Record<ReferenceColumn['kind'], ScreenColumn['kind']>> = {
  instrument: 'instrument',
  number: 'number',
  percent: 'percent',
}

const PERCENT: AnswerFormat = { style: 'percent', digits: 2 }
const CHANGE: AnswerFormat = { style: 'percent', digits: 2, signed: true, tone: 'sign' }
const PRICE: AnswerFormat = { style: 'price' }
const PLAIN: AnswerFormat = { style: 'plain' }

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

/** The table of an answer. Its first column names the stocks by their ids, and `withNames` adds what they are called. */
export function screenViewFromEvidence({ screen, sections, scopeNote }: ScreenEvidence): ScreenView {
  const { columns, rows } = sections[0]!
  return {
    ...screen,
    funnel: screen.funnel ?? [],
    relaxations: screen.relaxations ?? [],
    partial: false,
    columns: [
      { key: 'name', kind: 'text', label: columns[0]!.label },
      ...columns.map(({ key, kind, label }) => ({ key, kind: COLUMN_KINDS[kind] ?? 'text', label })),
    ],
    rows: rows.map((cells) => [null, ...cells]),
    notes: [scopeNote].filter((note) => note.trim()),
  }
}

/** Fills in the names that a result has come without. */
export function withNames(view: ScreenView, nameOf: InstrumentNames['nameOf']): ScreenView {
  const nameColumn = view.columns.findIndex(({ key }) => key === 'name')
  const idColumn = view.columns.findIndex(({ kind }) => kind === 'instrument')
  const rows = view.rows.map((row) => {
    const id = row[idColumn]
    if (nameColumn < 0 || row[nameColumn] !== null || typeof id !== 'string') return row
    return row.with(nameColumn, instrumentNameOf(id, nameOf))
  })
  return { ...view, rows }
}

export function formatScreenCells(
  columns: readonly ScreenColumn[],
  rows: readonly (readonly ScreenCell[])[],
  language: Locale,
): AnswerCell[][] {
  return rows.map((row) => columns.map((column, index) => formatCell(column, row[index] ?? null, language)))
}

function formatCell({ key, kind }: ScreenColumn, value: ScreenCell, language: Locale): AnswerCell {
  if (kind === 'instrument')
    return answerTextCell(typeof value === 'string' ? instrumentCodeOf(value).replace(MAINLAND_MARKET, '') : null)
  if (kind === 'text') return answerTextCell(value === null ? null : String(value))
  if (typeof value !== 'number') return { text: EMPTY_VALUE, sortValue: null }
  const format = kind === 'number' ? (namesPrice(key) ? PRICE : PLAIN) : key === 'pctChg' ? CHANGE : PERCENT
  return formatAnswerCell(value, format, language)
}

/** In characters. A longer head breaks into lines, or one column would take half of the panel. A unit may always do so. */
const LONGEST_HEAD = 24

export function tableColumnsOf(columns: readonly ScreenColumn[]): AnswerTableColumn[] {
  return columns.map(({ key, kind, label }) => ({
    key,
    label: label.length <= LONGEST_HEAD ? label.replaceAll(/ (?!\()/g, '\u00A0') : label,
    numeric: kind === 'number' || kind === 'percent',
  }))
}

/** The rows come by the first condition with a number, those that meet it by far before the others. */
export function sortOf(view: ScreenView): AnswerSort | undefined {
  const leaf = firstNumericLeaf(view.spec.where, view.columns)
  // Against another field the distance between the two counts, which no column shows.
  if (leaf?.ref) return undefined
  const column = view.columns.findIndex(({ key }) => key === (leaf?.field ?? 'pctChg'))
  return column < 0 ? undefined : { column, desc: !leaf?.op?.startsWith('<') }
}

/** What has room in the panel: the name, the day's change, and what the rows are ordered by. */
export function narrowColumnsOf({ spec, columns }: ScreenView): number[] {
  const field = firstNumericLeaf(spec.where, columns)?.field
  const keys = ['name', 'pctChg', field && field !== 'pctChg' ? field : 'price']
  return keys.map((wanted) => columns.findIndex(({ key }) => key === wanted)).filter((column) => column >= 0)
}

function firstNumericLeaf(node: ScreenNode | undefined, columns: readonly ScreenColumn[]): ScreenLeaf | undefined {
  if (!node) return undefined
  if (isScreenLeaf(node)) return columns.find(({ key }) => key === node.field)?.kind === 'text' ? undefined : node
  for (const member of membersOf(node) ?? []) {
    const leaf = firstNumericLeaf(member, columns)
    if (leaf) return leaf
  }
  return undefined
}

/** The code alone tells it, and there is little room. */
const MAINLAND_MARKET = /\.(?:SH|SZ|BJ)$/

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
