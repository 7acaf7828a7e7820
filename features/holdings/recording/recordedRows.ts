// A recorded day as the tables show it, and how it differs from the record before.
import { t, type Translate } from '#app/i18n/i18n.ts'
import { formatHoldingNumber, sharedDecimals } from '#features/holdings/holdingNumbers.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import {
  isHoldingDaySymbol,
  type HoldingDay,
  type HoldingDayDiff,
  type HoldingDayField,
  type HoldingDayRow,
} from '#packages/core/review/records/HoldingDay.ts'
import type { HoldingDayAnswer } from '#packages/core/wire/holdingDays.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'

/** In the order in which they are listed. */
export const CHANGE_KINDS = ['added', 'cleared', 'increased', 'reduced'] as const
export type ChangeKind = (typeof CHANGE_KINDS)[number]

export interface HoldingChange {
  kind: ChangeKind | 'cost' | 'none'
  /** By how many units, without a sign. */
  delta?: number
}

/** The fields in which two screenshots can differ, as the table's columns are named. */
const FIELD_KEYS: Record<string, string> = {
  quantity: 'reviewFlow.common.col.quantity',
  cost: 'holdingDay.view.col.cost',
  price: 'reviewFlow.common.price',
  marketValue: 'reviewFlow.holdingsStep.summary.marketValue',
  pnl: 'holdingDay.pane.total',
}

export const NO_CHANGE: HoldingChange = { kind: 'none' }

export interface RecordedRow {
  key: string
  symbol: string
  name: string
  quantity: number | null
  cost: number | null
  price: number | null
  marketValue: number | null
  pnl: number | null
  change: HoldingChange
  /** Only of a draft. */
  draft?: {
    index: number
    missing: readonly HoldingDayField[]
    aiUnverified: boolean
    /** What the screenshots show differently. */
    conflictNote: string | null
  }
}

/** By the symbol. Sold positions have no row, and no entry. */
export function buildChangeMap(diff: HoldingDayDiff | undefined): ReadonlyMap<string, HoldingChange> {
  const { added = [], increased = [], reduced = [], costChanged = [] } = diff ?? {}
  return new Map<string, HoldingChange>([
    ...costChanged.map(({ symbol }) => [symbol, { kind: 'cost' }] as const),
    ...added.map(({ symbol }) => [symbol, { kind: 'added' }] as const),
    ...increased.map(({ symbol, from, to }) => [symbol, { kind: 'increased', delta: to - from }] as const),
    ...reduced.map(({ symbol, from, to }) => [symbol, { kind: 'reduced', delta: from - to }] as const),
  ])
}

/** A recorded day with the rows that have changed in one way. What was sold out is no row of the day itself. */
export function changedRowsOf(
  { day, diff }: HoldingDayAnswer,
  changes: ReadonlyMap<string, HoldingChange>,
  kind: ChangeKind | null,
): { day: HoldingDay; changes: ReadonlyMap<string, HoldingChange> } {
  if (kind !== 'cleared') {
    const rows = day.rows.filter(({ symbol = '' }) => !kind || changes.get(symbol)?.kind === kind)
    return { day: { ...day, rows }, changes }
  }
  const rows = diff?.cleared ?? []
  return { day: { ...day, rows }, changes: new Map(rows.map(({ symbol }) => [symbol, { kind }])) }
}

export function holdingChangeLabel(t: Translate, { kind, delta = 0 }: HoldingChange): string {
  return kind === 'none'
    ? '—'
    : t(`holdingDay.view.change.${kind}`, { n: formatHoldingNumber(delta, sharedDecimals([delta])) })
}

/** The prices of the last recorded day, by symbol. */
export function shotPricesOf(record: HoldingDayAnswer | null): ReadonlyMap<string, number> {
  const rows = record?.day.rows ?? []
  return new Map(rows.flatMap(({ symbol, price }) => (symbol && price ? [[symbol, price] as const] : [])))
}

export function countChanges(diff: HoldingDayDiff | undefined): Record<ChangeKind, number> {
  const { added = [], cleared = [], increased = [], reduced = [] } = diff ?? {}
  return { added: added.length, cleared: cleared.length, increased: increased.length, reduced: reduced.length }
}

/** "New 2 · Reduced 1" */
export function summarizeChanges(t: Translate, diff: HoldingDayDiff | undefined): string {
  const counts = countChanges(diff)
  const kinds = CHANGE_KINDS.filter((kind) => counts[kind] > 0)
  const texts = kinds.map((kind) => `${t(`holdingDay.view.changeKind.${kind}`)} ${counts[kind]}`)
  return texts.join(' · ') || t('holdingDay.done.same')
}

export function holdingDayRowToView(
  row: HoldingDayRow,
  index: number,
  changes: ReadonlyMap<string, HoldingChange>,
  isDraft: boolean,
): RecordedRow {
  const { symbol = '', quantity = null, cost = null, price = null, missing = [], conflict = [] } = row
  const value = quantity !== null && price !== null ? decimalProduct(quantity, price) : null
  const hasAll = quantity !== null && price !== null && cost !== null
  const conflicts = conflict.map(({ field, values }) => `${t(FIELD_KEYS[field] ?? field)}: ${values.join(' / ')}`)
  return {
    key: symbol || row.name || `row-${index}`,
    symbol,
    name: positionName(row),
    quantity,
    cost,
    price,
    marketValue: row.marketValue ?? value,
    pnl: row.pnl ?? (hasAll ? decimalProduct(price - cost, quantity) : null),
    change: changes.get(symbol) ?? NO_CHANGE,
    ...(isDraft && {
      draft: {
        index,
        missing,
        aiUnverified: row.symbolSource === 'ai_unverified',
        conflictNote: conflicts.join(' · ') || null,
      },
    }),
  }
}

/** In the user's language where the instrument is known, else as the screenshot has it. */
export function positionName({ symbol = '', name = '' }: { symbol?: string; name?: string }): string {
  if (!isHoldingDaySymbol(symbol)) return name || symbol
  return instrumentDisplayName(toReviewInstrument(symbol, name, splitSuffix(symbol).suffix)) || name || symbol
}

export function joinNames(t: Translate, items: readonly { symbol?: string; name?: string }[]): string {
  return items.map(positionName).join(t('configUi.common.listSeparator'))
}
