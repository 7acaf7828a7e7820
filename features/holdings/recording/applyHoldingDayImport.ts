import { toReviewInstrument } from '#state/review/model/model.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { appendClearingSell } from '#packages/core/review/ledger/appendClearingSell.ts'
import { bookSnapshotsOf, isSameQuantity } from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import {
  isHoldingDaySymbol,
  type HoldingDay,
  type HoldingDayDiff,
  type HoldingDayRow,
} from '#packages/core/review/records/HoldingDay.ts'
import type { Identity } from '#state/review/ledger/applyBookSnapshot.ts'
import { holdingsOf, importPosition, quantityOn } from '#state/review/ledger/importPosition.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/** All that is held of an instrument is taken as sold at this price. */
export interface HoldingDaySell {
  symbol: string
  name: string
  price: number
}

/** Why a position isn't in the ledger. "differs" means that the ledger's own trades say something else. */
type ImportFault = 'incomplete' | 'sequence' | 'differs'

export interface HoldingDayImportResult {
  created: number
  updated: number
  unchanged: number
  sold: number
  failed: { symbol: string; name: string; reason: ImportFault }[]
}

interface HoldingDayImport {
  day: Pick<HoldingDay, 'day' | 'confirmedAt'>
  rows: readonly HoldingDayRow[]
  sells: readonly HoldingDaySell[]
  /** Of the sales. */
  note: string
}

/**
 * Brings a confirmed day into the ledger. Two tabs or devices may do so with the same day, so what is new gets its ids
 * from the record.
 */
export function applyHoldingDayImport({ day, rows, sells, note }: HoldingDayImport): HoldingDayImportResult {
  const result: HoldingDayImportResult = { created: 0, updated: 0, unchanged: 0, sold: 0, failed: [] }
  const { day: date, confirmedAt = Date.now() } = day
  const handled = new Set<string>()
  for (const [index, row] of rows.entries()) {
    const { symbol = '', name = '', quantity = 0, cost = 0 } = row
    if (!isHoldingDaySymbol(symbol) || handled.has(symbol)) continue
    handled.add(symbol)
    const fail = (reason: ImportFault) => result.failed.push({ symbol, name, reason })
    if (!(quantity > 0 && cost > 0)) {
      fail('incomplete')
      continue
    }
    const review = useReviewWorkspaceStore.getState()
    const identity = identityOf(symbol, name)
    // What the user has deleted since a row was confirmed comes back only when a new screenshot shows it.
    const isOpen = (own: Holding) => !own.deletedAt || row.isEarlier
    if (holdingsOf(review.holdings, identity).some((own) => isOpen(own) && isSettledBy(own, row, date))) {
      result.unchanged++
      continue
    }
    const position = {
      identity,
      quantity,
      avgCost: cost,
      date,
      recordedAt: confirmedAt + index,
    }
    const change = importPosition(review.holdings, position)
    if (change.action === 'refused') fail(change.reason)
    else result[change.action]++
    if (!('holding' in change)) continue
    const { id, createdAt: _createdAt, updatedAt: _updatedAt, ...holding } = change.holding
    review.upsertHolding({ ...holding, id: id || `h-${confirmedAt}-${symbol}` })
  }
  for (const { symbol, name, price } of sells) {
    const [holding, ...others] = unsoldOn(date, symbol, useReviewWorkspaceStore.getState().holdings)
    if (!holding) continue
    if (others.length > 0) {
      result.failed.push({ symbol, name, reason: 'differs' })
      continue
    }
    const id = `t-${confirmedAt}-${symbol}`
    const cleared = appendClearingSell(ledgerTradesOf(holding), { ...holding, id, date, price, note })
    if (!cleared) continue
    if ('key' in cleared) result.failed.push({ symbol, name, reason: 'sequence' })
    else {
      useReviewWorkspaceStore.getState().updateHolding(holding.id, cleared)
      result.sold++
    }
  }
  return result
}

/** A position of a confirmed day that the ledger doesn't have. "pending" was never brought in. */
export interface OutstandingRow {
  row: HoldingDayRow
  reason: ImportFault | 'pending'
}

type RecordedPositions = Pick<HoldingDay, 'day' | 'overruled'> & { rows: readonly HoldingDayRow[] }

/** What was brought in once may have been changed since, and is never asked about again. */
export function findOutstandingRows(
  { day, rows, overruled }: RecordedPositions,
  holdings: readonly Holding[],
): OutstandingRow[] {
  return rows.flatMap((row): OutstandingRow[] => {
    const { symbol = '', name = '', quantity = 0, cost = 0 } = row
    if (!isHoldingDaySymbol(symbol) || overruled?.includes(symbol)) return []
    const identity = identityOf(symbol, name)
    const own = holdingsOf(holdings, identity)
    const isSettled = own.some((holding) => isSettledBy(holding, row, day))
    const isHeld = own.some((holding) => !holding.deletedAt && isSameQuantity(quantityOn(holding, day), quantity))
    if (isSettled || isHeld) return []
    if (!(quantity > 0 && cost > 0)) return [{ row, reason: 'incomplete' }]
    const change = importPosition(holdings, { identity, quantity, avgCost: cost, date: day, recordedAt: 0 })
    if (change.action === 'unchanged') return []
    return [{ row, reason: change.action === 'refused' ? change.reason : 'pending' }]
  })
}

/** The rows of a confirmed day that still have to go into the ledger. */
export function holdingDayLedgerRows(
  rows: readonly HoldingDayRow[],
  holdings: readonly Holding[],
  day: Pick<HoldingDay, 'day' | 'overruled'>,
): HoldingDayRow[] {
  return findOutstandingRows({ ...day, rows }, holdings).map(({ row }) => row)
}

/** A sold position that the ledger still holds. "differs" means that several holdings may be meant. */
type UnsoldPosition = HoldingDayDiff['cleared'][number] & { reason: 'pending' | 'differs' }

/** Sold positions that the ledger still held at the end of the day, as when the page was closed before their sale. */
export function findUnsold(
  { day, overruled }: Pick<HoldingDay, 'day' | 'overruled'>,
  diff: HoldingDayDiff | undefined,
  holdings: readonly Holding[],
): UnsoldPosition[] {
  const open = (diff?.cleared ?? []).filter(({ symbol }) => !overruled?.includes(symbol))
  return open.flatMap((cleared): UnsoldPosition[] => {
    const { length } = unsoldOn(day, cleared.symbol, holdings)
    return length > 0 ? [{ ...cleared, reason: length > 1 ? 'differs' : 'pending' }] : []
  })
}

/** The average cost of a position that the ledger holds in the same quantity. Undefined where two accounts hold it. */
export function ledgerCostOf(
  { symbol = '', name = '', quantity = 0 }: HoldingDayRow,
  day: string,
  holdings: readonly Holding[],
): number | undefined {
  const held = holdingsOf(holdings, identityOf(symbol, name)).filter(
    (holding) => !holding.deletedAt && quantityOn(holding, day) > 0,
  )
  if (held.length !== 1) return undefined
  const position = computePositionFromTrades(ledgerTradesOf(held[0]!), day)
  return position.avgCost > 0 && isSameQuantity(position.quantity, quantity) ? position.avgCost : undefined
}

/** Whether the ledger knows the position and has sold all that it held of it at the end of the day. */
export function isSoldInLedger(day: string, symbol: string, holdings: readonly Holding[]): boolean {
  const own = holdingsOf(holdings, identityOf(symbol, ''))
  return own.length > 0 && own.every((holding) => holding.deletedAt || !isHeldSince(day, holding))
}

/** The list of a trading day may be read at the weekend, when the user dates a sale of that day later. */
function isHeldSince(day: string, holding: Holding): boolean {
  return quantityOn(holding, day) > 0 && holding.quantity > 0
}

/**
 * Whether a holding needs nothing more from a row. A record repeats the rows that were brought in earlier that day, and
 * what the holding says differently since then is the user's correction. A kept row has older figures than the ledger, so
 * it counts only where nothing was held or traded that day.
 */
function isSettledBy(holding: Holding, { isKept, quantity, cost }: HoldingDayRow, day: string): boolean {
  if (isKept) return quantityOn(holding, day) > 0 || ledgerTradesOf(holding).some(({ date }) => date === day)
  // Only the newest one counts: after a purchase and a sale, a screenshot may show the day's first figures again.
  const noted = bookSnapshotsOf(holding).findLast(({ date, source }) => date === day && source === 'screenshot')
  return noted !== undefined && noted.quantity === quantity && noted.avgCost === cost
}

/**
 * The holdings that a sold position may mean. The same share may stand in two accounts, and the record doesn't name one,
 * so a holding that the ledger has sold out since then answers for all.
 */
function unsoldOn(date: string, symbol: string, holdings: readonly Holding[]): Holding[] {
  if (!isHoldingDaySymbol(symbol)) return []
  const own = holdingsOf(holdings, identityOf(symbol, '')).filter(({ deletedAt }) => !deletedAt)
  const held = own.filter((holding) => isHeldSince(date, holding))
  const isSoldOut = own.some((holding) => {
    // What was bought after that day is another position.
    const wasHeld = quantityOn(holding, date) > 0
    const isItsSale = (trade: LedgerTrade) => (wasHeld ? trade.date >= date : trade.date === date)
    return !held.includes(holding) && ledgerTradesOf(holding).some((trade) => trade.side === 'sell' && isItsSale(trade))
  })
  return isSoldOut ? [] : held
}

function identityOf(symbol: string, name: string): Identity {
  const { suffix } = splitSuffix(symbol)
  const { market, type } = toReviewInstrument(symbol, name, suffix)
  return { symbol, name, market, type }
}
