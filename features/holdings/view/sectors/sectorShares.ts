// How the held value splits over industries, and which holdings moved the day.
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import type { HoldingViewRow } from '#features/holdings/pane/holdingValues.ts'
import type { MainForceFlow } from '#market-data/reference/trading/mainForceFlows.ts'
import { inferPriceLimitPct } from '#packages/core/markets/priceLimits.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { isHoldingDaySymbol } from '#packages/core/review/records/HoldingDay.ts'

const PRICE_DECIMALS = 2

export interface SectorWeight {
  name: string
  /** In percent of the known market value. */
  weight: number
  /** The net inflow of the industry's board in yuan, or null. */
  flow: number | null
}

interface Mover {
  name: string
  /** Today's profit. */
  value: number
  /** Whether the price stands at its daily limit. */
  limit: 'up' | 'down' | null
}

interface DayMovers {
  drag: Mover | null
  boost: Mover | null
  outflow: ({ name: string } & MainForceFlow) | null
}

/** The largest first. Holdings without an industry count together, under `noIndustry`. */
export function computeSectorWeights(
  rows: readonly { marketValue: number | null; industry: string | null }[],
  flowOf: (industry: string) => number | null,
  noIndustry: string,
): SectorWeight[] {
  const sums = new Map<string, number>()
  for (const { marketValue, industry } of rows) {
    const name = industry ?? noIndustry
    if (marketValue) sums.set(name, decimalSum(sums.get(name) ?? 0, marketValue))
  }
  const total = [...sums.values()].reduce((sum, value) => sum + value, 0)
  if (!(total > 0)) return []
  const weights = Array.from(sums, ([name, sum]): SectorWeight => {
    return { name, weight: (sum / total) * 100, flow: name === noIndustry ? null : flowOf(name) }
  })
  return weights.sort((a, b) => b.weight - a.weight)
}

/** The board of an industry. Boards may carry a level behind their name, as in "银行Ⅱ". */
export function findBoardFlow<Board extends { name: string }>(
  boards: readonly Board[],
  industry: string,
): Board | undefined {
  return boards.find(({ name }) => name === industry) ?? boards.find(({ name }) => name.startsWith(industry))
}

/** Of equal ones, the first. */
export function pickDayMovers(
  rows: readonly HoldingViewRow[],
  mainFlows: ReadonlyMap<string, MainForceFlow>,
): DayMovers {
  const moved = rows.filter(({ todayPnl }) => todayPnl !== null)
  const least = moved.reduce<HoldingViewRow | null>(
    (found, row) => (row.todayPnl! < (found?.todayPnl ?? 0) ? row : found),
    null,
  )
  const most = moved.reduce<HoldingViewRow | null>(
    (found, row) => (row.todayPnl! > (found?.todayPnl ?? 0) ? row : found),
    null,
  )
  const toMover = (row: HoldingViewRow | null): Mover | null =>
    row && { name: row.name, value: row.todayPnl!, limit: limitMarkOf(row) }
  const outflow = rows.reduce<DayMovers['outflow']>((found, { symbol, name }) => {
    const flow = mainFlows.get(symbol)
    return flow && flow.net < (found?.net ?? 0) ? { name, ...flow } : found
  }, null)
  return { drag: toMover(least), boost: toMover(most), outflow }
}

/** "3.4亿", without a sign. */
export function formatFlowAmount(amount: number): string {
  return formatCompactAmount(Math.abs(amount), PRICE_DECIMALS)
}

/** Limits are rounded to a cent, so a percentage alone doesn't tell. */
function limitMarkOf({ symbol, price, todayPct }: HoldingViewRow): Mover['limit'] {
  if (!isHoldingDaySymbol(symbol) || !price || !todayPct) return null
  const before = price / (1 + todayPct / 100)
  const limit = roundTo(before * (1 + Math.sign(todayPct) * inferPriceLimitPct(symbol)), PRICE_DECIMALS)
  if (todayPct > 0) return price >= limit ? 'up' : null
  return price <= limit ? 'down' : null
}
