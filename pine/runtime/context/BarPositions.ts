import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'
import { isIntraday } from '#pine/runtime/requests/barTimes.ts'

const MOST_MS_AHEAD = 31 * DAY_MS

/**
 * Tells which index a time has among the chart's bars, and the reverse. Below a day, the trading hours tell the bars that
 * are to follow the last one. Elsewhere outside the chart, bars are thought to go on at their mean distance.
 */
export class BarPositions {
  /** When the bars start that are to follow the last one, as far as somebody has asked. A month has millions of seconds. */
  private readonly comingStarts: number[] = []
  private readonly coming: Iterator<number>

  constructor(private readonly chart: PineBarSeries) {
    this.coming = findComingStarts(chart)
  }

  indexAt(time: number): number {
    const { length, time: times } = this.chart.bars
    const [firstTime, lastTime] = [times[0]!, times.at(-1)!]
    if (time >= firstTime && time <= lastTime) return lastIndexWhere(length, (index) => times[index]! <= time)
    const spacing = this.meanDistance()
    if (time < firstTime) return spacing > 0 ? Math.floor((time - firstTime) / spacing) : 0
    if (time - lastTime <= MOST_MS_AHEAD) {
      const starts = this.startsUntil((last) => last > time)
      if (starts.length > 0) return length + lastIndexWhere(starts.length, (index) => starts[index]! <= time)
    }
    return length - 1 + (spacing > 0 ? Math.round((time - lastTime) / spacing) : 0)
  }

  /** A time halfway between two bars goes to the later one. */
  nearestIndex(time: number): number {
    const { length, time: times } = this.chart.bars
    const before = lastIndexWhere(length, (index) => times[index]! < time)
    if (before < 0) return 0
    if (before === length - 1) return this.indexAt(time)
    return time - times[before]! < times[before + 1]! - time ? before : before + 1
  }

  timeAt(index: number): number {
    const { length, time: times } = this.chart.bars
    const coming = index >= length ? this.startsUntil((_, count) => count > index - length)[index - length] : undefined
    if (coming !== undefined) return coming
    const nearest = index < 0 ? 0 : Math.min(index, length - 1)
    return times[nearest]! + (index - nearest) * this.meanDistance()
  }

  private meanDistance(): number {
    const { length, time } = this.chart.bars
    return length > 1 ? (time.at(-1)! - time[0]!) / (length - 1) : 0
  }

  /** Returns those that are known when there are enough, or no more. */
  private startsUntil(isEnough: (last: number, count: number) => boolean): readonly number[] {
    const { comingStarts } = this
    while (!isEnough(comingStarts.at(-1) ?? -Infinity, comingStarts.length)) {
      const next = this.coming.next()
      if (next.done) break
      comingStarts.push(next.value)
    }
    return comingStarts
  }
}

/** Of the next weeks. None where nobody knows. */
function* findComingStarts({ bars, timeframe = '', instrument }: PineBarSeries): Generator<number, void> {
  const own = parsePineTimeframe(timeframe)
  if (!instrument || !own || !isIntraday(own)) return
  const schedule = tradingScheduleOf(instrument)
  const lastTime = bars.time.at(-1)!
  let bar = barAt(schedule, lastTime, own.seconds / 60)
  while (bar.startMs <= lastTime + MOST_MS_AHEAD) {
    if (bar.startMs > lastTime) yield bar.startMs
    bar = barAt(schedule, bar.endMs, own.seconds / 60)
  }
}
