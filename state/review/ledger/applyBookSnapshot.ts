/*
 * Turns what a broker's book says about a position into ledger trades. The existing trades are
 * first summed up to a position: if it equals the book, they stay and the snapshot is merely
 * noted; otherwise they are rebuilt around one opening entry. Either way the snapshot joins the
 * holding's `bookSnapshots` and the note of its opening entry, if it has one. Holdings and trades
 * are copied, not changed in place, so callers have to keep the holding that is returned.
 */
import { t } from '#app/i18n/i18n.ts'
import { Decimal } from '#packages/core/math/Decimal.ts'
import { holdingStatusOf } from '#packages/core/review/ledger/appendClearingSell.ts'
import {
  bookSnapshotsOf,
  embedBookSnapshots,
  isSameCost,
  isSameQuantity,
  noteTextOf,
  openingEntryOf,
} from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  defaultCurrencyOf,
  ledgerTradesOf,
  tradeKindOf,
  type BookSnapshot,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'
import { LEDGER_DECIMALS, validateLedger } from '#packages/core/review/ledger/validateLedger.ts'

export type Identity = Pick<Holding, 'symbol' | 'name' | 'market'> &
  Partial<Pick<Holding, 'type' | 'currency' | 'instrumentId' | 'displaySymbol' | 'catalogSource'>>

interface BookOfDay {
  existing: Holding | null
  identity: Identity
  quantity: number
  avgCost: number
  date: string
  source: BookSnapshot['source']
  now?: number
}

/**
 * `change` is null exactly when nothing was changed, and `holding` is then the existing one
 * itself.
 */
type Applied =
  | { action: 'created' | 'updated'; change: BookSnapshot; holding: Holding }
  | { action: 'unchanged'; change: null; holding: Holding }

/**
 * Brings a holding's ledger into agreement with what the broker's book says about one day. Where they differ, all trades
 * up to that day give way to one opening entry, so callers ask first when somebody has recorded them.
 */
export function applyBookSnapshot({
  existing,
  identity,
  quantity,
  avgCost,
  date,
  source,
  now = Date.now(),
}: BookOfDay): Applied {
  const trades = existing ? ledgerTradesOf(existing) : []
  // No date limits this sum, so trades after the book's day count as well. The rebuild follows the
  // same reading and ends at the book's quantity with them included.
  const held = computePositionFromTrades(trades)
  const change: BookSnapshot = {
    date,
    source,
    quantity,
    avgCost,
    previousQuantity: held.quantity,
    previousAvgCost: held.avgCost,
    recordedAt: now,
  }
  const bookNote = bookNoteOf(change)

  if (!existing) {
    // Without trades the rebuild gives one opening entry, or an empty ledger for a quantity of
    // zero. The snapshot is then kept in `bookSnapshots` alone.
    const opened = withBookNote(rebuildTradesToBook([], quantity, avgCost, date, '', now), bookNote, [change])
    const currency = identity.currency ?? defaultCurrencyOf(identity.market)
    const own = { id: '', quantity, avgCost, buyDate: date, status: 'active' as const, thesis: '' }
    const times = { createdAt: now, updatedAt: now }
    const holding = { ...identity, currency, ...own, trades: opened, bookSnapshots: [change], ...times }
    return { action: 'created', change, holding }
  }

  if (isSameBook(held, change)) return noteBookSnapshot(existing, change)
  const bookSnapshots = [...bookSnapshotsOf(existing), change]
  // The old note goes through the rebuild, so that `withBookNote` can still tell the user's text
  // from a snapshot's.
  const note = openingEntryOf(trades)?.note ?? ''
  const rebuilt = withBookNote(rebuildTradesToBook(trades, quantity, avgCost, date, note, now), bookNote, bookSnapshots)
  // An empty symbol, name or market keeps the known one, while the optional fields give way to
  // whatever is neither null nor undefined.
  const holding: Holding = {
    ...existing,
    symbol: identity.symbol || existing.symbol,
    name: identity.name || existing.name,
    market: identity.market || existing.market,
    type: identity.type ?? existing.type,
    currency: identity.currency ?? existing.currency,
    instrumentId: identity.instrumentId ?? existing.instrumentId,
    displaySymbol: identity.displaySymbol ?? existing.displaySymbol,
    catalogSource: identity.catalogSource ?? existing.catalogSource,
    quantity,
    avgCost,
    buyDate: openingEntryOf(rebuilt)?.date ?? existing.buyDate,
    status: holdingStatusOf(existing.status, quantity),
    deletedAt: quantity > 0 ? null : existing.deletedAt,
    trades: rebuilt,
    bookSnapshots,
    updatedAt: now,
  }
  return { action: 'updated', change, holding }
}

/** Adds what the book says to a holding whose trades stay as they are. */
export function noteBookSnapshot(existing: Holding, change: BookSnapshot): Applied {
  const known = bookSnapshotsOf(existing)
  // The source and the time of recording don't count here. The same figures for another day are a
  // new snapshot.
  if (known.some((snapshot) => snapshot.date === change.date && isSameBook(snapshot, change))) {
    return { action: 'unchanged', change: null, holding: existing }
  }
  const bookSnapshots = [...known, change]
  const trades = withBookNote(ledgerTradesOf(existing), bookNoteOf(change), bookSnapshots)
  return { action: 'updated', change, holding: { ...existing, trades, bookSnapshots, updatedAt: change.recordedAt } }
}

type Book = Pick<BookSnapshot, 'quantity' | 'avgCost'>

function isSameBook(a: Book, b: Book): boolean {
  return isSameQuantity(a.quantity, b.quantity) && isSameCost(a.avgCost, b.avgCost)
}

/**
 * The wording depends on the language in use, so `withBookNote` stores it in the entry to
 * recognize it later instead of composing it again.
 */
function bookNoteOf({ source, date }: BookSnapshot): string {
  return t(source === 'screenshot' ? 'residualUi.review.snapshotScreenshot' : 'residualUi.review.snapshotManual', {
    date,
  })
}

/** A ledger that ends at the given position. It keeps the dividends, and the trades that the book can't have seen yet. */
export function rebuildTradesToBook(
  trades: readonly LedgerTrade[],
  quantity: number,
  avgCost: number,
  date: string,
  note: string,
  now = Date.now(),
): LedgerTrade[] {
  const known = openingEntryOf(trades)
  const dividends = trades.filter((trade) => tradeKindOf(trade) === 'dividend')
  // Trades dated on the book's day are taken as already counted in it.
  const later = trades.filter((trade) => !['opening', 'dividend'].includes(tradeKindOf(trade)) && trade.date > date)
  // An opening entry comes before everything else, so an earlier dividend moves it back.
  const openingDate = [
    date,
    ...(known ? [known.date] : []),
    ...dividends.map((dividend) => dividend.date),
  ].toSorted()[0]!
  // A known opening entry keeps its id and its `bookNote`; its figures, date and note are
  // replaced.
  const openWith = (units: number, price: number): LedgerTrade => ({
    ...(known ?? { id: `t-${now}-opening-${crypto.randomUUID()}` }),
    kind: 'opening',
    side: 'buy',
    date: openingDate,
    price,
    quantity: units,
    fees: 0,
    note,
  })
  // The answer whenever later trades can't be fitted in: the whole book as one opening entry,
  // without those trades. A book of zero leaves just the dividends.
  const fallback = quantity > 0 ? [openWith(quantity, toLedgerNumber(new Decimal(avgCost))), ...dividends] : dividends
  if (later.length === 0) return fallback

  const bought = later.filter(({ side }) => side === 'buy')
  const net = later.reduce(
    (sum, trade) => sum.plus(trade.side === 'buy' ? trade.quantity : -trade.quantity),
    new Decimal(0),
  )
  // What must have been held before the later trades for the ledger to end at the book's quantity.
  const units = new Decimal(quantity).minus(net)
  if (units.lte(0)) return fallback
  const paid = bought.reduce(
    (sum, trade) => sum.plus(new Decimal(trade.quantity).times(trade.price)).plus(trade.fees ?? 0),
    new Decimal(0),
  )
  // Works back from the book's total. For 300 at 12 with 100 bought later at 14, 3600 − 1400 =
  // 2200 remain for 200 units, so they cost 11 each. Fees of the later purchases count as paid.
  const costBefore = new Decimal(avgCost).times(quantity).minus(paid)
  // With a later sale, or purchases that cost as much as the whole book or more, the book's own
  // cost is used. A book of 100 at 10 and a later sale of 20 give an opening of 120 at 10.
  const isSolvable = bought.length === later.length && costBefore.gt(0)
  const unitCost = toLedgerNumber(isSolvable ? costBefore.div(units) : new Decimal(avgCost))
  const openingUnits = toLedgerNumber(units)
  // Rounding can bring a tiny value down to zero. Written this way round, the test also turns away
  // NaN.
  if (!(unitCost > 0 && openingUnits > 0)) return fallback

  const candidate = [openWith(openingUnits, unitCost), ...later, ...dividends]
  const latestDate = candidate.reduce((latest, trade) => (trade.date > latest ? trade.date : latest), date)
  if (validateLedger(candidate, latestDate)) return fallback
  // Only the quantity has to agree, since the cost is rounded and may not be solvable at all.
  return isSameQuantity(computePositionFromTrades(candidate).quantity, quantity) ? candidate : fallback
}

/** Writes the snapshots into the note of the opening entry. Its text changes only where an earlier snapshot wrote it. */
function withBookNote(
  trades: readonly LedgerTrade[],
  bookNote: string,
  snapshots: readonly BookSnapshot[],
): readonly LedgerTrade[] {
  return trades.map((trade) => {
    if (trade.kind !== 'opening') return trade
    const text = noteTextOf(trade.note)
    // An empty text, or one equal to the stored `bookNote`, may be overwritten. For a text of the
    // user's own, just the embedded snapshots are renewed.
    const isOwnText = text !== '' && text !== trade.bookNote
    return {
      ...trade,
      note: embedBookSnapshots(isOwnText ? text : bookNote, snapshots),
      ...(!isOwnText && { bookNote }),
    }
  })
}

/** A cost that was divided out has endless decimals, which no ledger accepts. */
function toLedgerNumber(value: Decimal): number {
  return value.toDecimalPlaces(LEDGER_DECIMALS).toNumber()
}
