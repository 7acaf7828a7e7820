import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barAt, barBefore } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import type { Sample } from './samples.ts'

/** Steps along the times at which an instrument's bars start. */
interface BarStarts {
  /** The latest start before any instant. */
  before(time: number): number
  /** The start that follows a start. */
  after(start: number): number
}

/** Some twenty years: further back there were no price limits to look at. */
const MAX_DAILY_BARS = 5000
/** A tick's largest move, in typical bar moves. */
const TICK_REACH = 0.25
const DEFAULT_VOLATILITY = 0.002

/** Fills a chart with made-up bars on the instrument's real trading hours, up to the present. Prices repeat on every visit. */
export class GeneratedFeed {
  private readonly starts: BarStarts
  private readonly random = seededRandom(7)

  constructor(
    private readonly chart: ChartController,
    private readonly sample: Sample,
    private readonly timeframe: string,
  ) {
    this.starts = barStartsOf(sample.instrument, timeframe)
  }

  load(count: number): void {
    const { chart, timeframe } = this
    const { code, name, market, type } = this.sample.instrument
    const bars = this.barsBefore(Date.now(), timeframe === '1d' ? Math.min(count, MAX_DAILY_BARS) : count, 1)
    const last = bars.at(-1)
    if (last) last._factState = 'forming'
    chart.setSymbol(code, name, market, type)
    chart.setTimeframe(timeframe)
    chart.setCandles(bars)
  }

  /** Moves the live bar, or opens the next one when its time has come. */
  tick(): void {
    const { last } = this.chart.getViewport().getAllCandles()
    if (!last) return
    if (this.starts.after(last.time) <= Date.now()) return this.append()
    const reach = TICK_REACH * (this.sample.prices.volatility ?? DEFAULT_VOLATILITY)
    const close = this.withinLimit(last.close * (1 + reach * (2 * this.random() - 1)), last.open)
    const volume = last.volume + Math.round(20 * this.random())
    this.chart.updateLatestCandles([
      { ...last, close, high: Math.max(last.high, close), low: Math.min(last.low, close), volume },
    ])
  }

  append(): void {
    const { last } = this.chart.getViewport().getAllCandles()
    if (!last) return
    const { close } = last
    const time = this.starts.after(last.time)
    this.chart.appendCandle({ time, open: close, high: close, low: close, close, volume: 0, _factState: 'forming' })
  }

  prepend(count: number): void {
    const loaded = this.chart.getViewport().getAllCandles()
    const first = loaded.at(0)
    if (first) this.chart.prependCandles(this.barsBefore(first.time, count, loaded.length, first.open))
  }

  private barsBefore(time: number, count: number, seed: number, lastClose = this.sample.prices.price!): Candle[] {
    const bars = generateBars({ ...this.sample.prices, count, seed })
    // The bars are generated backwards, because the last one has to join the following bars in time and in price.
    let close = lastClose
    for (const bar of bars.toReversed()) {
      const { limitPct = Infinity } = this.sample
      const open = this.onTick(close / clamp(bar.close / bar.open, 1 - limitPct, 1 + limitPct))
      const scaled = (price: number) => this.withinLimit((open * price) / bar.open, open)
      close = Math.abs(bar.close / bar.open - 1) >= limitPct ? scaled(bar.close) : close
      time = this.starts.before(time)
      const high = Math.max(open, close, scaled(bar.high))
      Object.assign(bar, { time, open, high, low: Math.min(open, close, scaled(bar.low)), close })
      close = open
    }
    return bars
  }

  private withinLimit(price: number, reference: number): number {
    const { limitPct } = this.sample
    return this.onTick(limitPct ? clamp(price, reference * (1 - limitPct), reference * (1 + limitPct)) : price)
  }

  private onTick(price: number): number {
    const { tickSize } = this.sample.prices
    return tickSize ? Math.round(price / tickSize) / (1 / tickSize) : price
  }
}

function barStartsOf(instrument: SessionInstrument, timeframe: string): BarStarts {
  const schedule = tradingScheduleOf(instrument)
  if (timeframe === '1d') {
    return {
      before: (time) => schedule.dailyBarTime(schedule.previousTradingDay(schedule.dayOfDailyBar(time - 1) + 1)),
      after: (start) => schedule.dailyBarTime(schedule.nextTradingDay(schedule.dayOfDailyBar(start))),
    }
  }
  const minutes = getMinutes(timeframe)
  return {
    before: (time) => barBefore(schedule, time, minutes).startMs,
    after: (start) => barAt(schedule, barAt(schedule, start, minutes).endMs, minutes).startMs,
  }
}
