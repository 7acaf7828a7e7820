import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import {
  fetchDailyBasicSeriesWithFallback,
  hasDailyBasics,
  nextDailyBasicAtMs,
} from '#market-data/reference/trading/dailyBasic.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { dateKeyOfDay, DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isSignedIn, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { forEachLiveSeries } from './liveQuote.ts'

/** The lead reaches the start of the first bar's week or month. */
const RANGE = { leadMs: 35 * DAY_MS, lookBackMs: 3 * 365 * DAY_MS, lookAheadMs: DAY_MS }
/** The bars and the stream go first, and a user who flips through instruments causes no reads. */
const START_DELAY_MS = 800
const RETRY = { attempts: 3, stepMs: 3000 }

const log = createLogger('ChartLiveTail')

/** Gives the crosshair's panel the turnover rate and volume ratio of the days that the chart's bars cover. */
export function useDailyBasicSeries(chart: HostedChart): void {
  useChartFeed(chart, startDailyBasics)
}

export const startDailyBasics = (chart: HostedChart) =>
  forEachLiveSeries(chart, ({ symbol }) => (hasDailyBasics(symbol) ? new DailyBasics(chart, symbol) : undefined))

class DailyBasics extends Owner {
  private readonly read = this.own(new Slot())
  /** Runs when the next day's figures come out. */
  private readonly renewal = new Timer()
  private requestedFromMs = Infinity

  constructor(
    private readonly chart: HostedChart,
    private readonly symbol: StockInfo,
  ) {
    super()
    this.own(() => this.clear())
    this.own(chart.barsChanged.add(() => this.coverBars()))
    this.own(subscribeAuthIdentityChange(() => (isSignedIn() ? this.coverBars() : this.clear())))
    this.coverBars()
  }

  private clear(): void {
    this.read.clear()
    this.renewal.clear()
    this.requestedFromMs = Infinity
    this.chart.controller.setDailyBasicSeries(null)
  }

  private coverBars(): void {
    const first = this.chart.session.candles[0]
    if (!first || !isSignedIn()) return
    const fromMs = Math.max(first.time - RANGE.leadMs, Date.now() - RANGE.lookBackMs)
    if (fromMs >= this.requestedFromMs) return
    this.requestedFromMs = fromMs
    const read = readThroughOutage(
      (signal) => this.load(fromMs, signal),
      (rows) => {
        this.chart.controller.setDailyBasicSeries(rows.length > 0 ? rows : null)
        this.renewal.startAt(nextDailyBasicAtMs(rows.at(-1)?.tradeDate, Date.now()), () => this.renew())
      },
    )
    this.read.set(read)
  }

  private renew(): void {
    this.requestedFromMs = Infinity
    this.coverBars()
  }

  private async load(fromMs: number, signal: AbortSignal) {
    for (let attempt = 1; ; attempt++) {
      try {
        await delay(attempt === 1 ? START_DELAY_MS : (attempt - 1) * RETRY.stepMs, signal)
        const [start, end] = [compactDateOf(fromMs), compactDateOf(Date.now() + RANGE.lookAheadMs)]
        return await fetchDailyBasicSeriesWithFallback(this.symbol, start, end, signal)
      } catch (error) {
        if (signal.aborted || attempt === RETRY.attempts) throw error
        log.debug('daily_basic 序列不可用', { attempt, code: this.symbol.code, error })
      }
    }
  }
}

/** The range's margins are wider than any time zone, so the date in UTC will do. */
function compactDateOf(timeMs: number): string {
  return dateKeyOfDay(Math.floor(timeMs / DAY_MS)).replaceAll('-', '')
}
