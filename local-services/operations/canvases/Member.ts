import type { Turns } from '#local-services/http/turns.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { StoredLedger } from '#local-services/operations/review/StoredLedger.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import { readWatchlist } from '#local-services/operations/workspace/watchlistRoutes.ts'
import type { InstrumentId } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'
import { holdingCurrency, ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { reviewedPosition, type Ledger } from '#packages/core/review/ledger/holdingOnDay.ts'

/** What the ledger says about a stock at the end of a day, in all broker accounts together. */
export interface HeldStock {
  instrument: Instrument
  quantity: number
  costBasis: number
  sinceDay: Day | undefined
  stopLoss: number | undefined
  targetPrice: number | undefined
  /** One for each account. */
  ledgers: readonly Ledger[]
}

interface WatchedStock {
  instrument: Instrument | undefined
  groupIds: readonly string[]
}

/** The stocks of one user, as they stand on the day that a canvas reads. */
export interface Member {
  held: ReadonlyMap<InstrumentId, HeldStock>
  watched: ReadonlySet<InstrumentId>
  entries: readonly WatchedStock[]
  /** How many holdings the catalogue doesn't know. */
  unknownHoldings: number
  /** How many open holdings the user has hidden. */
  hiddenHoldings: number
  /** What the profit of the day is added up from: all that is held, hidden or not, and what was sold on the day. */
  counted: readonly { instrument: Instrument; ledger: Ledger }[]
}

/** The lists leave hidden holdings out, as the holdings panel does. */
export async function readMember(
  docs: Documents,
  ledger: StoredLedger,
  { catalogue, day, turns }: { catalogue: Catalogue; day: Day; turns: Turns },
): Promise<Member> {
  const held = new Map<InstrumentId, HeldStock>()
  const counted: Member['counted'][number][] = []
  const date = dateKeyOfDay(day)
  let [unknownHoldings, hiddenHoldings] = [0, 0]
  for (const holding of ledger.holdings()) {
    if (turns.isOver) await turns.next()
    const trades = ledgerTradesOf(holding)
    const isHeld = holding.quantity > 0
    if (holding.deletedAt || !(isHeld || trades.some((trade) => trade.date === date))) continue
    const instrument = findHeld(catalogue, holding)
    const ownLedger = { trades, bookSnapshots: holding.bookSnapshots }
    if (instrument?.currency === holdingCurrency(holding)) counted.push({ instrument, ledger: ownLedger })
    if (!isHeld) continue
    if (holding.status === 'hidden') {
      hiddenHoldings++
      continue
    }
    const position = reviewedPosition(holding, date)
    if (!instrument) unknownHoldings++
    if (!instrument || position.quantity <= 0) continue
    const own: HeldStock = {
      instrument,
      quantity: position.quantity,
      costBasis: position.costBasis,
      sinceDay: position.cycleStart ? dayOfDateKey(position.cycleStart) : undefined,
      stopLoss: holding.stopLoss,
      targetPrice: holding.targetPrice,
      ledgers: [ownLedger],
    }
    const known = held.get(instrument.instrumentId)
    held.set(instrument.instrumentId, known ? joinAccounts(known, own) : own)
  }
  const entries = readWatchlist(docs).entries.map(({ instrumentId = '', symbol, groupIds = [] }) => ({
    instrument: catalogue.find(instrumentId) ?? catalogue.findBySymbol(symbol),
    groupIds,
  }))
  const watched = new Set(entries.flatMap(({ instrument }) => instrument?.instrumentId ?? []))
  return { held, watched, entries, unknownHoldings, hiddenHoldings, counted }
}

/** The groups of the watchlist, as the user has named them. */
export function readWatchGroups(docs: Documents): { id: string; name: string }[] {
  return listOf(readSyncedValue(docs, 'watchlistGroups')).flatMap((group) => {
    const { id, name } = fieldsOf(group)
    const groupId = scalarText(id)
    return groupId === undefined ? [] : [{ id: groupId, name: scalarText(name) ?? groupId }]
  })
}

function joinAccounts(one: HeldStock, other: HeldStock): HeldStock {
  return {
    instrument: one.instrument,
    quantity: decimalSum(one.quantity, other.quantity),
    costBasis: decimalSum(one.costBasis, other.costBasis),
    sinceDay: one.sinceDay && other.sinceDay ? Math.min(one.sinceDay, other.sinceDay) : undefined,
    stopLoss: one.stopLoss ?? other.stopLoss,
    targetPrice: one.targetPrice ?? other.targetPrice,
    ledgers: [...one.ledgers, ...other.ledgers],
  }
}

function findHeld(catalogue: Catalogue, { instrumentId = '', symbol, market }: Holding): Instrument | undefined {
  return catalogue.find(instrumentId) ?? catalogue.findBySymbol(toQualifiedCode({ code: symbol, market }))
}
