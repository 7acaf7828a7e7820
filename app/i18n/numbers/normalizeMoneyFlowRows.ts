import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** Small, medium, large and extra large orders. */
const ORDER_SIZES = ['Sm', 'Md', 'Lg', 'Elg'] as const

const FLOW_FIELDS = [
  ...ORDER_SIZES.flatMap(
    (size) => [`buy${size}Vol`, `buy${size}Amount`, `sell${size}Vol`, `sell${size}Amount`] as const,
  ),
  'netMfVol',
  'netMfAmount',
] as const

type FlowFigures = Record<(typeof FLOW_FIELDS)[number], number | null>
type MoneyFlowRow = { tradeDate: string } & FlowFigures

/** Oldest first, without undated rows, and with null for every figure that is no finite number. */
export function normalizeMoneyFlowRows<Row extends { tradeDate?: string | null }>(
  rows: readonly Row[],
): (Omit<Row, keyof MoneyFlowRow> & MoneyFlowRow)[] {
  return rows
    .filter((row): row is Row & { tradeDate: string } => Boolean(row.tradeDate))
    .map((row) => ({ ...row, ...readFigures(row) }))
    .toSorted((a, b) => Number(a.tradeDate > b.tradeDate) - Number(a.tradeDate < b.tradeDate))
}

function readFigures(row: Record<string, unknown>): FlowFigures {
  const figures = FLOW_FIELDS.map((field) => [field, isFiniteNumber(row[field]) ? row[field] : null])
  return Object.fromEntries(figures) as FlowFigures
}
