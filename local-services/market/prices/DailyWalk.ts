import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { bell, hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import { inferPriceLimitPct, limitHistoryOf } from '#packages/core/markets/priceLimits.ts'
import { dateOfDay, dayOfDate, isWeekend, type Day } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { booksOf, type Payout } from '#local-services/market/companies/Books.ts'
import type { PricesAndLots } from './Figures.ts'

/** The share of its distance from the reference price that the price recovers each day. */
const PULL = 0.004
/** From then on, a share's reference price grows with the equity behind it. The prices before it exist already. */
const FIRST_YEAR_OF_GROWTH = 2028
/** Of these markets, all that is no share itself stands for many: indices, their funds and their futures. */
const SHARE_MARKETS: ReadonlySet<string> = new Set(['CN', 'HK', 'US', 'JP', 'Europe', 'Australia'])
/** By what the equity of all companies of a market is multiplied in a year. */
const USUAL_GROWTH = 1.06
const SECTOR_SHARE = 0.2
/** The share of a day's move that happens overnight, where there is a night. */
const GAP_SHARE = 0.3
/** Runs of consecutive days at the price limit. Stocks less volatile than `fromVolatility` have none. */
const LIMIT_RUN = { fromVolatility: 0.017, startChance: 0.004, upShare: 0.65, goOnChance: 0.45, afterListing: 3 }
/** Markets that open on Sunday evening in New York have a short first UTC day. */
const SUNDAY = { move: 0.3, volume: 0.06 }

export interface PriceLimits {
  up: number
  down: number
}

/**
 * Generates the daily bars of one price path as a random walk, each day from the close before it. Call `next` for every
 * trading day in order. It uses only arithmetic that rounds alike on every machine, so a seed gives the same prices
 * everywhere.
 */
export class DailyWalk {
  readonly issuePrice: number
  private readonly keys: { own: number; market: number; sector: number }
  private readonly limitPctAt: ((timeMs: number) => number) | undefined
  private close: number
  /** The reference price that the path is pulled towards, of a share as it was at the listing. */
  private usual: number
  /** The next 1 January on which it grows. */
  private growthDay: Day
  /** How many shares there are of each one at the listing. Each is worth the less, and the more of them are traded. */
  private shareCount = 1
  /** +1 or −1 after a day at a limit. */
  private limitRun = 0
  private daysWalked = 0

  constructor(
    private readonly instrument: Instrument,
    seed: number,
  ) {
    const { model, displaySymbol, names, tickSize, assetClass } = instrument
    const keyOf = (name: string) => mix(seed, hashText(name))
    this.keys = { own: keyOf(model.key), market: keyOf(model.market), sector: keyOf(`${model.market} ${model.sector}`) }
    this.limitPctAt =
      assetClass === 'cn-stock' ? limitHistoryOf(displaySymbol, names.zh, inferPriceLimitPct(displaySymbol)) : undefined
    this.issuePrice = this.close = this.usual = Math.round(model.referencePrice / tickSize)
    const firstYear = Math.max(FIRST_YEAR_OF_GROWTH, dateOfDay(model.firstDay).year + 1)
    const grows = instrument.sharesOutstanding !== undefined || SHARE_MARKETS.has(model.market)
    this.growthDay = grows ? dayOfDate(firstYear, 1, 1) : Infinity
  }

  limitsOn(day: Day, previousClose: number): PriceLimits | undefined {
    const percent = Math.round(100 * (this.limitPctAt?.(this.instrument.schedule.dailyBarTime(day)) ?? 0))
    if (percent === 0) return undefined
    return {
      up: Math.round((previousClose * (100 + percent)) / 100),
      down: Math.round((previousClose * (100 - percent)) / 100),
    }
  }

  /** Lowers the last close by what is paid out before the next day opens, and returns it. */
  payOut({ cash, newShares }: Payout): number {
    this.shareCount *= 1 + newShares
    this.close = Math.max(1, Math.round((this.close - cash / this.instrument.tickSize) / (1 + newShares)))
    return this.close
  }

  /** Returns the next day's bar without its turnover, which depends on the contract's own prices and size. */
  next(day: Day): PricesAndLots {
    const { model, schedule } = this.instrument
    if (day >= this.growthDay) this.grow()
    const key = mix(this.keys.own, day)
    const isShort = schedule.dayKind === 'utc' && !schedule.profile.is247 && isWeekend(day)
    const mood = this.moodOn(day)
    const deviation = model.volatility * mood * (isShort ? SUNDAY.move : 1)
    const surprise = this.surpriseOn(day)
    const previous = this.close
    const usual = this.usual / this.shareCount
    const move = deviation * surprise + (PULL * (usual - previous)) / ((usual + previous) / 2)
    const gap =
      schedule.dayKind === 'utc' && !isShort ? 0 : GAP_SHARE * (move * uniform(key, 1) + deviation * bell(key, 2))

    const limits = this.limitsOn(day, previous)
    const run = limits ? this.nextLimitRun(key) : 0
    const toPrice = (change: number) =>
      clamp(Math.round(previous * (1 + change)), limits?.down ?? 1, limits?.up ?? Infinity)
    // The later days of a run often open at the limit and never leave it.
    const isLocked = run !== 0 && run === this.limitRun && uniform(key, 3) < 0.4
    const open = toPrice(isLocked ? run : gap + run * deviation)
    const close = toPrice(run || move)
    const wick = (index: number) => (isLocked ? 0 : deviation * (0.1 + 0.5 * Math.abs(bell(key, index))))
    const high = Math.max(open, close, toPrice(Math.max(open, close) / previous - 1 + wick(4)))
    const low = Math.min(open, close, toPrice(Math.min(open, close) / previous - 1 - wick(5)))

    const activity = isLocked ? 0.25 : 0.45 + 0.35 * Math.min(8, (high - low) / previous / deviation)
    const usualLots = model.dailyLots * this.shareCount * (isShort ? SUNDAY.volume : 1)
    const lots = usualLots * mood * activity * (0.75 + 0.5 * uniform(key, 6))
    this.close = close
    this.limitRun = run
    this.daysWalked++
    return { open, high, low, close, lots: Math.ceil(lots) }
  }

  private grow(): void {
    const { instrument } = this
    this.usual *= instrument.sharesOutstanding === undefined ? USUAL_GROWTH : booksOf(instrument).traits.growth
    this.growthDay = dayOfDate(dateOfDay(this.growthDay).year + 1, 1, 1)
  }

  /** Returns a factor around 1 that makes some weeks quiet and others volatile. */
  private moodOn(day: Day): number {
    const level = 1 + 0.35 * wave(mix(this.keys.market, 1), day, 24) + 0.15 * wave(mix(this.keys.own, 1), day, 11)
    return level * level
  }

  private surpriseOn(day: Day): number {
    const { marketShare, sector } = this.instrument.model
    const sectorShare = sector ? SECTOR_SHARE : 0
    const part = (key: number, share: number) => Math.sqrt(share) * shock(key, day)
    return (
      part(this.keys.market, marketShare) +
      part(this.keys.sector, sectorShare) +
      part(this.keys.own, 1 - marketShare - sectorShare)
    )
  }

  private nextLimitRun(key: number): number {
    if (this.instrument.isNewListing && this.daysWalked < LIMIT_RUN.afterListing) return 1
    if (this.limitRun !== 0) return uniform(key, 7) < LIMIT_RUN.goOnChance ? this.limitRun : 0
    if (this.instrument.model.volatility < LIMIT_RUN.fromVolatility || uniform(key, 7) >= LIMIT_RUN.startChance)
      return 0
    return uniform(key, 8) < LIMIT_RUN.upShare ? 1 : -1
  }
}

/**
 * Returns a day's random move in deviations: daily noise, occasionally large, on top of a trend that lasts for weeks.
 */
function shock(key: number, day: Day): number {
  const size = uniform(mix(key, 2), day) < 0.04 ? 2.4 : 0.88
  return size * bell(mix(key, 3), day) + 0.22 * wave(mix(key, 4), day, 30)
}
