import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { clockText } from '#local-services/data/reference/calendars/describeHours.ts'
import type { InstrumentDay } from '#local-services/data/reference/rowsByDay.ts'
import type { DayReport } from '#local-services/market/readings/readDay.ts'
import { zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { changePercent, keyOf, reportOf, reportsBefore, SESSION_MINUTES } from './dailyRows.ts'

/** Longer than any run of limit days. */
const MAX_RUN_DAYS = 30

/** Closed at the upper limit, at the lower one, or touched the upper one and fell back. */
type LimitKind = 'U' | 'D' | 'Z'

/** Only for a day that reached a limit. Times are HHMMSS in Beijing, to the minute. */
export function limitRow(at: InstrumentDay): ReferenceRow | undefined {
  const report = reportOf(at)
  const limit = report && limitKindOf(report)
  if (!report || !limit) return undefined
  const days = 1 + [...reportsBefore(at, MAX_RUN_DAYS).map(limitKindOf), undefined].findIndex((kind) => kind !== limit)
  const isSealed = limit !== 'Z'
  return {
    ...keyOf(at),
    name: nameOf(at.instrument),
    industry: at.instrument.industry,
    close: report.close,
    pct_chg: changePercent(report),
    fd_amount: isSealed ? Math.round(report.queuedVolume * report.close) : null,
    ...describeTouches(at, limit === 'D' ? report.low : report.high),
    up_stat: limit === 'U' ? `${days}/${days}` : '',
    limit_times: isSealed ? days : null,
    limit,
  }
}

function limitKindOf({ close, high, limits }: DayReport): LimitKind | undefined {
  if (close === limits?.up) return 'U'
  if (close === limits?.down) return 'D'
  return high === limits?.up ? 'Z' : undefined
}

/** The limit is reached by a minute that trades at it, and opens again with the first minute that closes away from it. */
function describeTouches({ market, instrument, day, nowMs }: InstrumentDay, limitPrice: number) {
  const { schedule } = instrument
  const windows = schedule.windowsOf(day)
  const query = { interval: '1m', nowMs, beforeMs: windows.at(-1)!.endMs, limit: SESSION_MINUTES } as const
  const reachedMs: number[] = []
  let [isAtLimit, openTimes] = [false, 0]
  for (const { startMs, high, low, close } of market.bars(instrument, query).bars) {
    if (!isAtLimit && high !== limitPrice && low !== limitPrice) continue
    if (!isAtLimit) reachedMs.push(startMs)
    isAtLimit = close === limitPrice
    if (!isAtLimit) openTimes++
  }
  const timeText = (timeMs: number) => `${clockText(zonedMinute(timeMs, schedule.profile.timezone)).replace(':', '')}00`
  return { first_time: timeText(reachedMs[0]!), last_time: timeText(reachedMs.at(-1)!), open_times: openTimes }
}
