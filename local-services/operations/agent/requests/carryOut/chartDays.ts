// The days that a chart is to show, or from which an action takes its prices.
import { requestBeside } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { datesInQuestion, minutesIn } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { readersZoneOf } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { TF_MINUTES } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import type { ViewMeant } from '#local-services/operations/agent/requests/RequestedAction.ts'

/** Between two bars, on days without trading. */
const LONGEST_PAUSE_MS = 10 * DAY_MS
const MIN_BARS_IN_VIEW = 4

/** The days that these words mean for the chart's instrument, or the time of one day, such as "yesterday 14:45". */
export function spanIn(answering: Answering, days: string) {
  const instrument = answering.instrument()
  if (!instrument) return undefined
  const { catalogue, endMs } = answering.reading.markets
  const zone = readersZoneOf(instrument)
  const today = zonedDay(endMs, zone)
  const { from, to } = datesInQuestion(days, today) ?? { from: today, to: today }
  const [start, end = 0] = from === to ? minutesIn(days).map((minute) => instantOnDay(from, minute, zone)) : []
  if (start !== undefined) return spanOf(start, Math.max(end, start + 1))
  const span = datesInQuestion(days, catalogue.day)
  // The end of the last day, since its bars lie within it.
  const timeOf = (day: number) => instrument.schedule.dailyBarTime(day)
  return span && spanOf(timeOf(span.from), timeOf(span.to + 1))
}

/** Those of the chart that the action is about, with some that came before. */
export async function chartBars(answering: Answering, range: { fromMs: number; toMs: number }, lead = 1) {
  const { markets, request, turns } = answering.reading
  const { interval, adjustment } = request.context!
  const instrument = answering.instrument()
  const read = instrument && (await markets.barsBetween(instrument, interval, range, { adjustment, lead, turns }))
  return read ?? { leading: [], bars: [] }
}

/** What `set_chart_view` takes. Undefined when nobody can tell which days are meant. */
export async function viewOf(answering: Answering, view: ViewMeant, asked: TurnRequest) {
  const { visibleFromMs, visibleToMs, interval, chartId } = answering.reading.request.context!
  const { endMs } = answering.reading.markets
  // "Monthly, and zoom out a bit": the page shows about as many bars in the new timeframe as before.
  const before = requestBeside(asked, chartId).context!.interval
  const longer = (TF_MINUTES.get(interval) ?? 1) / (TF_MINUTES.get(before) ?? TF_MINUTES.get(interval) ?? 1)
  const lengthMs = (visibleToMs - visibleFromMs) * longer
  if (view === 'newest') return spanOf(endMs - lengthMs, endMs)
  if (view === 'in' || view === 'out') {
    const newMs = view === 'in' ? lengthMs / 2 : lengthMs * 2
    // "Go to March 2 and zoom in" has that day in the middle. Else the right edge stays.
    const middleMs = dayJumpedTo(answering)
    const toMs = middleMs === undefined ? visibleToMs : Math.min(endMs, middleMs + newMs / 2)
    return spanOf(toMs - newMs, toMs)
  }
  if ('lastBars' in view) return lastBars(answering, view.lastBars)
  // "3 months" are the last ones.
  const span = [view.days, `last ${view.days}`, `最近${view.days}`, `최근 ${view.days}`]
    .map((days) => spanIn(answering, days))
    .find(Boolean)
  if (!span) return undefined
  const { bars } = await chartBars(answering, { fromMs: Date.parse(span.from), toMs: Date.parse(span.to) - 1 })
  // "Last Friday" is a single bar on a daily chart and would fill the whole view, so the chart scrolls there instead.
  return bars.length < MIN_BARS_IN_VIEW ? { op: 'scroll_to' as const, from: span.from } : span
}

function dayJumpedTo({ proposals }: Answering): number | undefined {
  const [op] = proposals.at(-1)?.payload.chartOps ?? []
  return op?.kind === 'view' && op.op === 'scroll_to' ? op.barMs : undefined
}

async function lastBars(answering: Answering, count: number) {
  const { endMs } = answering.reading.markets
  const { leading, bars } = await chartBars(answering, { fromMs: endMs - LONGEST_PAUSE_MS, toMs: endMs }, count)
  const first = [...leading, ...bars].at(-count)
  return first && spanOf(first.startMs, endMs)
}

function spanOf(fromMs: number, toMs: number) {
  return { op: 'zoom_range' as const, from: new Date(fromMs).toISOString(), to: new Date(toMs).toISOString() }
}
