// The bars of other timeframes, as `time`, `time_close` and `timeframe.change` see them. They are those that charts and
// requests show: an hour in Shanghai begins at 10:30, and a future's day on the evening before.
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { sayInChinese } from '#pine/reading/findings.ts'
import type { BuiltinCallContext } from '#pine/runtime/PineBuiltin.ts'
import { closeTimeReader, isCoarserTimeframe, isIntraday, periodReader } from '#pine/runtime/requests/barTimes.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { barPeriodStart, resolveScriptUtcOffset, scriptTimeZone } from './zonedTime.ts'

/** Both take the time of a chart bar. */
export interface Period {
  /** When the bar that holds it starts. A day and what is longer starts at midnight in the zone of the script. */
  startOf(time: number): number
  closeOf(time: number): number
}

/** Returns a function that finds the bars of a timeframe. One that can't be read has none, and the log says so. */
export function chartPeriods({ run, callSite }: BuiltinCallContext): (timeframe: PineArgument) => Period | undefined {
  const periods = new Map<string, Period | undefined>()
  return (timeframe) => {
    const text = typeof timeframe === 'string' ? timeframe.trim() : 'D'
    if (!periods.has(text)) {
      const period = findPeriod(text, run)
      periods.set(text, period)
      if (!period) run.events.warnAtCall(callSite, sayInChinese('unknownTimeframe', { timeframe: text }))
    }
    return periods.get(text)
  }
}

/** The chart's own bars. */
export function ownPeriod({ chart, timeframe }: PineRun): Period {
  return { startOf: (time) => time, closeOf: closeTimeReader(chart.instrument, timeframe.period) }
}

function findPeriod(text: string, run: PineRun): Period | undefined {
  const { instrument } = run.chart
  const own = parsePineTimeframe(run.timeframe.period)
  const target = parsePineTimeframe(text)
  if (text === '' || text === run.timeframe.periodText) return ownPeriod(run)
  if (!target) return undefined
  if (own && !isCoarserTimeframe(own, target)) return ownPeriod(run)
  const closeTimeOf = closeTimeReader(instrument, target.period)
  if (!instrument) {
    const startOf = (time: number) => barPeriodStart(time, target, resolveScriptUtcOffset(run, time))
    return { startOf, closeOf: (time) => closeTimeOf(startOf(time)) }
  }
  const barOf = periodReader({ instrument, timeframe: own ?? target }, target)
  return {
    startOf(time) {
      const { key, time: startTime } = barOf(time)
      return isIntraday(target) ? startTime : instantOnDay(key, 0, scriptTimeZone(run))
    },
    closeOf: (time) => closeTimeOf(barOf(time).time),
  }
}
