import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { barsWithin } from './Feed.ts'
import type { Fill, FillsReply, FillsRequest } from './findFills.ts'
import type { StrategyPlan } from './planRule.ts'
import { Watch } from './Watch.ts'

/** All strategies share one thread. One that has used up its time is left out this long, or it would delay them all. */
const REST_MS = 30 * MINUTE_MS

type RunStrategy = (request: Omit<FillsRequest, 'seed'>) => Promise<FillsReply>

/**
 * Runs a strategy at the first tick of each bar, where its orders fill, and hits for each fill that the run before did
 * not have. A stop that filled in the middle of a bar is therefore found when the next one opens.
 */
export class StrategyWatch extends Watch<StrategyPlan> {
  readonly readsBars = true
  /** The bar of the last run, and how many fills that run had on it. */
  private seen: { barMs: number; count: number } | undefined

  private restsUntilMs = -Infinity

  constructor(
    private readonly runStrategy: RunStrategy,
    ...rest: ConstructorParameters<typeof Watch<StrategyPlan>>
  ) {
    super(...rest)
  }

  advance(untilMs: number): Promise<void> | undefined {
    const [bar] = this.feed.bars(this.plan.timeframe, untilMs, 1)
    if (untilMs < this.restsUntilMs) this.seen = undefined
    else if (bar && bar.startMs !== this.seen?.barMs) return this.runUpTo(bar, untilMs)
    this.status ??= 'warming'
    this.checkedUntilMs = untilMs
    return undefined
  }

  private async runUpTo(bar: MarketBar, untilMs: number): Promise<void> {
    if (!this.seen) {
      const [first = bar] = this.feed.bars(this.plan.timeframe, this.checkedUntilMs, 1)
      this.seen = { barMs: first.startMs, count: (await this.fillsUpTo(first, first.startMs))?.length ?? Infinity }
    }
    const { barMs, count } = this.seen
    if (bar.startMs !== barMs) {
      const fills = await this.fillsUpTo(bar, barMs)
      // After a failed run it is unknown which fills of that bar are old, so none of them counts.
      const onSeenBar = fills?.filter(({ time }) => time === barMs).length ?? 0
      this.seen = { barMs: bar.startMs, count: fills?.filter(({ time }) => time === bar.startMs).length ?? Infinity }
      this.report(fills?.slice(Math.min(count, onSeenBar)) ?? [], barMs, untilMs)
    }
    this.checkedUntilMs = untilMs
  }

  private report(fills: Fill[], seenBarMs: number, untilMs: number): void {
    if (fills.length === 0) return
    const { timeframe } = this.plan
    const bars = this.feed.bars(timeframe, untilMs, barsWithin(untilMs - seenBarMs, timeframe) + 1)
    const hasMissed = this.hasMissed(untilMs)
    for (const [ordinal, { time, price, source, direction }] of fills.entries()) {
      const atMs = this.firstTickOf(bars.find(({ startMs }) => startMs >= time && startMs > seenBarMs)!)
      if (this.isCoolingDown(atMs)) continue
      this.status = 'matched'
      const hit = { atMs, reading: price, source, direction, ordinal, checkedUntilMs: untilMs }
      if (!this.record(this, hit) || hasMissed) return
    }
  }

  private async fillsUpTo(bar: MarketBar, sinceBarMs: number): Promise<Fill[] | undefined> {
    const { code, timeframe, sources } = this.plan
    const { instrumentId, storedAtMs } = this.rule
    const atMs = this.firstTickOf(bar) + TICK_MS - 1
    const reply = await this.runStrategy({ instrumentId, timeframe, code, storedAtMs, atMs, sinceBarMs })
    if ('error' in reply && reply.wasTooSlow) this.restsUntilMs = this.feed.horizonMs + REST_MS
    this.status = 'error' in reply ? 'error' : 'ready_unmatched'
    this.message = 'error' in reply ? reply.error : undefined
    return 'error' in reply ? undefined : reply.fills.filter(({ source }) => sources.includes(source))
  }

  /** A daily or weekly bar bears its date, and trading opens at another time, perhaps the night before. */
  private firstTickOf({ startMs }: MarketBar): number {
    if (intradayTimeframeMinutes(this.plan.timeframe)) return startMs
    const { schedule } = this.feed.instrument
    return schedule.windowsOf(schedule.nextTradingDay(schedule.dayOfDailyBar(startMs) - 1))[0]!.startMs
  }
}
