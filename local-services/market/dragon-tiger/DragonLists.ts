import { fundamentalsOf } from '#local-services/market/catalogue/fundamentals.ts'
import {
  isPublished,
  MAINLAND,
  PUBLISHED_AT,
  type MarketDays,
  type ShareDay,
  type Steps,
} from '#local-services/market/days/MarketDays.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { shareOutSeats, type Seat } from './shareOutSeats.ts'

/** The trading days of a year, which a share's history covers, with some to spare. */
const MAX_LISTS = 300
const TREND_DAYS = 3
const LISTED_FOR_EACH_REASON = 5

interface Reason {
  /** In the exchange's words, by which readers tell the kind of reason. */
  text: string
  /** How strongly a share meets it: 1 at the threshold. */
  strengthOf: (share: Movement) => number
  /** The days whose turnover the seats share. */
  days: number
}

/** How a share moved, in percent; the deviations are from the average share. */
interface Movement {
  deviation: number
  trend: number
  amplitude: number
  turnoverRate: number
}

/** Few of our shares would reach the exchanges' own thresholds, so these are lower. */
const REASONS: Reason[] = [
  { text: '日涨幅偏离值达到5%的前5只证券', strengthOf: ({ deviation }) => deviation / 5, days: 1 },
  { text: '日跌幅偏离值达到5%的前5只证券', strengthOf: ({ deviation }) => -deviation / 5, days: 1 },
  { text: '日振幅值达到10%的前5只证券', strengthOf: ({ amplitude }) => amplitude / 10, days: 1 },
  { text: '日换手率达到8%的前5只证券', strengthOf: ({ turnoverRate }) => turnoverRate / 8, days: 1 },
  {
    text: '连续3个交易日内涨幅偏离值累计达到15%的前5只证券',
    strengthOf: ({ trend }) => trend / 15,
    days: TREND_DAYS,
  },
  {
    text: '连续3个交易日内跌幅偏离值累计达到15%的前5只证券',
    strengthOf: ({ trend }) => -trend / 15,
    days: TREND_DAYS,
  },
]

/** A share on the list of a day. */
export interface DragonListing extends ShareDay {
  turnoverRate: number
  /** The first of its reasons, in the order of the exchanges' rules. */
  reason: string
  reasonCount: number
  /** The turnover of the days that the reason is about, which the seats share. */
  turnover: number
  /** The five that bought most, and the five that sold most. No seat is among both. */
  buyers: Seat[]
  sellers: Seat[]
  /** How many days in a row it has closed at its upper limit. */
  limitUps: number
}

/**
 * The daily lists of the A-shares that moved most, and of who traded them. A list comes out in the evening of its day,
 * and is worked out once.
 */
export class DragonLists {
  private readonly lists = new LruMap<Day, readonly DragonListing[]>(MAX_LISTS)

  constructor(
    private readonly days: MarketDays,
    private readonly seed: number,
  ) {}

  *on(day: Day, nowMs: number): Steps<readonly DragonListing[]> {
    if (!isPublished(day, PUBLISHED_AT.dragonTiger, nowMs)) return []
    const known = this.lists.get(day)
    if (known) return known

    const trendDays = [day]
    while (trendDays.length < TREND_DAYS) trendDays.push(MAINLAND.previousTradingDay(trendDays.at(-1)!))
    const byDay: Map<string, ShareDay>[] = []
    const deviations: Map<string, number>[] = []
    for (const one of trendDays) {
      const shares = yield* this.days.on(one, nowMs)
      byDay.push(new Map(shares.map((at) => [at.share.displaySymbol, at])))
      deviations.push(deviationsOf(shares))
      yield
    }
    const movements = [...byDay[0]!].map(([symbol, at]) => ({ at, movement: movementOf(at, symbol, deviations) }))
    const listed = new Map<ShareDay, Reason[]>()
    for (const reason of REASONS) {
      const strongest = movements
        .map(({ at, movement }) => ({ at, strength: reason.strengthOf(movement) }))
        .filter(({ strength }) => strength >= 1)
        .sort((a, b) => b.strength - a.strength)
        .slice(0, LISTED_FOR_EACH_REASON)
      for (const { at } of strongest) listed.set(at, [...(listed.get(at) ?? []), reason])
    }
    const list = [...listed].map(([at, reasons]): DragonListing => {
      const [reason] = reasons
      const traded = byDay.slice(0, reason!.days).flatMap((shares) => shares.get(at.share.displaySymbol) ?? [])
      return {
        ...at,
        turnoverRate: turnoverRateOf(at),
        reason: reason!.text,
        reasonCount: reasons.length,
        turnover: traded.reduce((sum, { report }) => sum + report.turnover, 0),
        ...shareOutSeats(traded, this.seed),
        limitUps: this.days.limitUpsUntil(at, nowMs),
      }
    })
    this.lists.set(day, list)
    return list
  }
}

function movementOf(at: ShareDay, symbol: string, deviations: Map<string, number>[]): Movement {
  const { high, low, previousClose } = at.report
  const byDay = deviations.map((one) => one.get(symbol))
  return {
    deviation: byDay[0]!,
    trend: byDay.reduce<number>((sum, deviation) => sum + (deviation ?? NaN), 0),
    amplitude: (100 * (high - low)) / previousClose,
    turnoverRate: turnoverRateOf(at),
  }
}

function deviationsOf(shares: readonly ShareDay[]): Map<string, number> {
  const changes = shares.map(({ report }) => 100 * (report.close / report.previousClose - 1))
  const average = changes.reduce((sum, change) => sum + change, 0) / changes.length
  return new Map(shares.map(({ share }, i) => [share.displaySymbol, changes[i]! - average]))
}

function turnoverRateOf({ share, report }: ShareDay): number {
  return (100 * report.volume) / fundamentalsOf(share).floatShares
}
