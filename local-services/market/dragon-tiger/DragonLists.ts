import { booksOf } from '#local-services/market/companies/Books.ts'
import {
  changeOf,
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

interface EarlierDay {
  bySymbol: ReadonlyMap<string, ShareDay>
  averageChange: number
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

    const today = yield* this.days.summaryOf(day, nowMs)
    const before: EarlierDay[] = []
    for (let i = 1, earlier = day; i < TREND_DAYS; i++) {
      earlier = MAINLAND.previousTradingDay(earlier)
      const { shares, averageChange } = yield* this.days.summaryOf(earlier, nowMs)
      before.push({ bySymbol: new Map(shares.map((at) => [at.share.displaySymbol, at])), averageChange })
    }
    yield
    const eligible = REASONS.map((reason) => ({ reason, shares: [] as { at: ShareDay; strength: number }[] }))
    for (const at of today.shares) {
      const movement = movementOf(at, today.averageChange, before)
      for (const { reason, shares } of eligible) {
        const strength = reason.strengthOf(movement)
        if (strength >= 1) shares.push({ at, strength })
      }
    }
    const listed = new Map<ShareDay, Reason[]>()
    for (const { reason, shares } of eligible) {
      shares.sort((a, b) => b.strength - a.strength)
      for (const { at } of shares.slice(0, LISTED_FOR_EACH_REASON)) listed.set(at, [...(listed.get(at) ?? []), reason])
    }
    const list = [...listed].map(([at, reasons]): DragonListing => {
      const [reason] = reasons
      const earlier = before
        .slice(0, reason!.days - 1)
        .flatMap(({ bySymbol }) => bySymbol.get(at.share.displaySymbol) ?? [])
      const traded = [at, ...earlier]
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

function movementOf(at: ShareDay, averageChange: number, before: readonly EarlierDay[]): Movement {
  const { high, low, previousClose } = at.report
  const deviation = changeOf(at) - averageChange
  let trend = deviation
  for (const { bySymbol, averageChange: average } of before) {
    const then = bySymbol.get(at.share.displaySymbol)
    // A share that did not trade on each of the days has no trend.
    trend += then ? changeOf(then) - average : NaN
  }
  return { deviation, trend, amplitude: (100 * (high - low)) / previousClose, turnoverRate: turnoverRateOf(at) }
}

function turnoverRateOf({ share, report }: ShareDay): number {
  return (100 * report.volume) / booksOf(share).sharesOn(report.day).float
}
