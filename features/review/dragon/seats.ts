import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'

export interface SeatStock {
  /** As the list writes it, such as "600519.SH". */
  tsCode: string
  name: string
  netBuy: number
}

/** Who stands behind the day's list. Amounts are in yuan. */
export interface DragonTigerSeat {
  seat: string
  /** "inst" is an institution, "hm" a broker's branch or a channel. */
  kind: 'inst' | 'hm'
  stockCount: number
  buy: number
  sell: number
  netBuy: number
  /** The stocks in which it moved most. */
  reps: SeatStock[]
}

const MAX_REPS = 3

/** Sums what each seat has traded over all listed stocks, the largest buyer first. */
export function aggregateDragonTigerSeats(entries: readonly DragonBoardEntry[]): DragonTigerSeat[] {
  const seats = new Map<
    string,
    Omit<DragonTigerSeat, 'stockCount' | 'netBuy' | 'reps'> & { stocks: Map<string, SeatStock> }
  >()
  for (const { subject, buySeats, sellSeats } of entries) {
    const tsCode = subject.symbol || subject.subjectId
    // A seat that is among the largest buyers and the largest sellers stands on both sides, with the same figures.
    const sides = new Map([...buySeats, ...sellSeats].map((seat) => [seat.exalter, seat]))
    for (const [seat, { buy, sell, subject: trader }] of sides) {
      const known = seats.get(seat) ?? {
        seat,
        kind: trader.entityType === 'institution' ? ('inst' as const) : ('hm' as const),
        buy: 0,
        sell: 0,
        stocks: new Map<string, SeatStock>(),
      }
      known.buy += buy
      known.sell += sell
      const netBuy = (known.stocks.get(tsCode)?.netBuy ?? 0) + buy - sell
      known.stocks.set(tsCode, { tsCode, name: subject.displayName || tsCode, netBuy })
      seats.set(seat, known)
    }
  }
  return Array.from(seats.values(), ({ stocks, ...seat }) => ({
    ...seat,
    netBuy: seat.buy - seat.sell,
    stockCount: stocks.size,
    reps: [...stocks.values()].sort((a, b) => Math.abs(b.netBuy) - Math.abs(a.netBuy)).slice(0, MAX_REPS),
  })).sort((a, b) => b.netBuy - a.netBuy)
}
