// The timeframe of a chart, and the time that it shows.
import { assertShown, ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { loadBackTo } from '#chart/host/bars/loadBackTo.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import { waitForChartTimeframe } from '#chart/host/timeframe/waitForChartTimeframe.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { ViewOp } from '#packages/core/agent/actions/ChartOp.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'

interface TimeRange {
  from: number
  to: number
}

/** The timeframe is the workspace's, unless a chart has one of its own. Changing the one can change the other. */
interface Timeframes {
  workspace: string
  override: string | null
}

export interface ViewSnapshot {
  chartIndex: number
  /** The time that the chart showed, or nothing when it had no bars. */
  range: TimeRange | null
  /** Only after a change of the timeframe. Both have only what the change has set. */
  timeframes?: { before: Partial<Timeframes>; set: Partial<Timeframes> }
}

export const TIMEFRAME_WAIT_MS = 15 * SECOND_MS

const workspace = useAppStore.getState

/** Waits only when earlier bars have to be loaded for it. */
export function applyViewOp(chartIndex: number, op: ViewOp): ViewSnapshot | Promise<ViewSnapshot> {
  if (op.op === 'set_timeframe') return setTimeframe(chartIndex, op)
  if (chartTimeframeOf(workspace(), chartIndex) === 'intraday') assertShown('view')
  const chart = mountedChart(chartIndex)
  const range = visibleRange(chart)
  if (!chart || !range) throw new ChartOpError('chart_unavailable')
  const [from, to] = op.op === 'zoom_range' ? [op.fromMs, op.toMs] : [op.barMs, op.barMs]
  if (!Number.isSafeInteger(from) || !Number.isSafeInteger(to) || (op.op === 'zoom_range' && from >= to)) {
    throw new ChartOpError('invalid_params')
  }
  const move = () => {
    if (op.op === 'zoom_range') showRange(chart, { from, to })
    else scrollToTime(chart, from)
    if (isSameJson(visibleRange(chart), range)) throw new ChartOpError('view_no_change')
    return { chartIndex, range }
  }
  const { time } = chart.controller.getViewport().getAllCandles()
  if (from >= time[0]!) return move()
  return loadEarlierBars(chart, from).then(move)
}

/** Share of a span. Without it, a bar at the edge would count as missing. */
const MISSING_SHARE = 0.05

/** Whether the chart has bars of the span for which it is too narrow. */
export function showsOnlyPart(chartIndex: number, op: ViewOp): boolean {
  const chart = mountedChart(chartIndex)
  const shown = visibleRange(chart)
  if (op.op !== 'zoom_range' || !chart || !shown) return false
  const firstMs = Math.max(op.fromMs, chart.controller.getViewport().getAllCandles().time[0]!)
  return shown.from - firstMs > (op.toMs - op.fromMs) * MISSING_SHARE
}

/** Throws when the chart has none, or when the user has opened something else on it meanwhile. */
export async function loadEarlierBars(chart: HostedChart, timeMs: number, barsBefore = 0): Promise<void> {
  const isWanted = whileSeriesStays(chart)
  if ((await loadBackTo(chart, timeMs, { isWanted, barsBefore })) !== 'overtaken') return
  throw new ChartOpError(isWanted() ? 'chart_unavailable' : 'chart_changed')
}

function whileSeriesStays(chart: HostedChart): () => boolean {
  const { chartIndex } = chart
  const series = chartSeriesOf(workspace(), chartIndex)
  return () => mountedChart(chartIndex) === chart && isSameJson(chartSeriesOf(workspace(), chartIndex), series)
}

/** Whether somebody has chosen another timeframe since, which an undo leaves alone. */
export function isSwitchedAgain({ chartIndex, timeframes }: ViewSnapshot): boolean {
  return timeframes !== undefined && !hasTimeframes(chartIndex, timeframes.set)
}

/** Somebody has switched back already, or an undo that was interrupted has. */
export function isSwitchedBack({ chartIndex, timeframes }: ViewSnapshot): boolean {
  return timeframes !== undefined && hasTimeframes(chartIndex, timeframes.before)
}

/** The later switch goes back to where the earlier one began, and to what was shown then, since that one is gone. */
export function withoutEarlierSwitch(later: ViewSnapshot, earlier: ViewSnapshot): ViewSnapshot {
  const [timeframes, gone] = [later.timeframes, earlier.timeframes]
  const isNext = later.chartIndex === earlier.chartIndex && gone && isSameJson(timeframes?.before, gone.set)
  return isNext ? { ...later, range: earlier.range, timeframes: { ...timeframes!, before: gone.before } } : later
}

/** Returns false when only the time could not be shown again. */
export async function restoreView(
  { chartIndex, range, timeframes }: ViewSnapshot,
  { timeoutMs = TIMEFRAME_WAIT_MS, signal }: { timeoutMs?: number; signal?: AbortSignal | undefined } = {},
): Promise<boolean> {
  if (timeframes) {
    // The time goes with the timeframe.
    if (isSwitchedAgain({ chartIndex, range, timeframes })) return true
    writeTimeframes(chartIndex, timeframes.before)
    if (!hasTimeframes(chartIndex, timeframes.before)) throw new ChartOpError('timeframe_unavailable')
  }
  if (!range) return true
  const timeframe = chartTimeframeOf(workspace(), chartIndex)
  if (timeframes && !(await waitForChartTimeframe(chartIndex, timeframe, { timeoutMs, signal }))) return false
  const chart = mountedChart(chartIndex)
  if (!chart || !visibleRange(chart)) return false
  // The chart may have read its series anew since, and then has only the newest bars.
  const reach = await loadBackTo(chart, range.from, { isWanted: whileSeriesStays(chart) })
  if (reach !== 'reached') return false
  showRange(chart, range)
  return true
}

function setTimeframe(
  chartIndex: number,
  { interval, customTimeframe }: Extract<ViewOp, { op: 'set_timeframe' }>,
): ViewSnapshot {
  const target = normalizeTimeframe(interval === 'custom' ? customTimeframe?.id : interval)
  if (!interval || !target) throw new ChartOpError('invalid_params')
  if (target === chartTimeframeOf(workspace(), chartIndex)) throw new ChartOpError('view_no_change')
  const symbol = chartCellSymbol(workspace(), chartIndex)
  if (symbol && !isTimeframeSupported(symbol, target)) throw new ChartOpError('timeframe_unavailable')
  const range = visibleRange(mountedChart(chartIndex)) ?? null
  const before = readTimeframes(chartIndex)
  workspace().setChartSessionTimeframe(chartIdOf(chartIndex), target)
  if (chartTimeframeOf(workspace(), chartIndex) !== target) {
    writeTimeframes(chartIndex, before)
    throw new ChartOpError('timeframe_unavailable')
  }
  const after = readTimeframes(chartIndex)
  const names = (['workspace', 'override'] as const).filter((name) => after[name] !== before[name])
  const pick = (timeframes: Timeframes) => Object.fromEntries(names.map((name) => [name, timeframes[name]]))
  return { chartIndex, range, timeframes: { before: pick(before), set: pick(after) } }
}

function readTimeframes(chartIndex: number): Timeframes {
  const { timeframe, chartTimeframeOverrides } = workspace()
  return { workspace: timeframe, override: chartTimeframeOverrides[chartIndex] ?? null }
}

function hasTimeframes(chartIndex: number, timeframes: Partial<Timeframes>): boolean {
  const current = readTimeframes(chartIndex)
  return isSameJson({ ...current, ...timeframes }, current)
}

function writeTimeframes(chartIndex: number, timeframes: Partial<Timeframes>): void {
  const current = readTimeframes(chartIndex)
  const { workspace: timeframe, override } = { ...current, ...timeframes }
  if (timeframe !== current.workspace) workspace().setTimeframe(timeframe)
  if (readTimeframes(chartIndex).override !== override) workspace().setChartTimeframeOverride(chartIndex, override)
}

function visibleRange(chart: HostedChart | undefined): TimeRange | undefined {
  const { candles, start, end } = chart?.controller.getViewport().getVisibleRange() ?? {}
  const [from, to] = [candles?.time[start!], candles?.time[end!]]
  return from === undefined || to === undefined ? undefined : { from, to }
}

function showRange(chart: HostedChart, { from, to }: TimeRange): void {
  const { time, length } = chart.controller.getViewport().getAllCandles()
  const last = length - 1
  if (to < time[0]! || from > time[last]!) throw new ChartOpError('anchor_out_of_range')
  chart.controller.navigate((viewport) => {
    const indexOf = (timeMs: number) => clamp(Math.round(viewport.timeToIndex(timeMs)), 0, last)
    viewport.setRange(indexOf(from), indexOf(to))
  })
}

/** To the bar whose period holds the time. */
function scrollToTime({ controller }: HostedChart, timeMs: number): void {
  const viewport = controller.getViewport()
  const index = viewport.timeToIndex(timeMs)
  if (index < 0 || index >= viewport.getAllCandles().length) throw new ChartOpError('anchor_out_of_range')
  controller.scrollToIndex(index)
}
