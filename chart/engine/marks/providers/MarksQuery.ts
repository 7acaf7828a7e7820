import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import { defaultSessionString } from '#packages/core/markets/sessions/sessionString.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { ChartMark, MarksSymbolInfo } from './MarksProvider.ts'
import type { MarksRegistry } from './MarksRegistry.ts'

/** More marks than this in one window cannot be told apart, and would only slow every frame down. */
const MAX_MARKS = 1000
const MAX_LABEL_LENGTH = 40
const SUPPORTED_RESOLUTIONS = ['1m', '5m', '15m', '30m', '1h', '1d', '1w', '1mo']
const NO_MARKS: readonly ChartMark[] = []

/**
 * Keeps the providers' marks for the bars in view. One query runs at a time, so answers cannot overtake each other;
 * when it settles it asks for a frame, or starts the next query if the chart has moved on.
 */
export class MarksQuery {
  private marks = NO_MARKS
  private settledKey = ''
  private settledIdentity = ''
  private isQuerying = false

  constructor(
    private readonly context: MarksContext,
    private readonly registry: MarksRegistry,
  ) {}

  /** Returns the marks of what the chart shows now; none while they are still being asked for. */
  current(): readonly ChartMark[] {
    const { context } = this
    const { candles, start, end } = context.viewport.getVisibleRange()
    const providers = this.registry.getEnabledProviders()
    if (end < start || providers.length === 0) return NO_MARKS

    const [from, to] = [candles.time[start]!, candles.time[end]!]
    const identity = `${context.currentSymbolCode}|${context.currentMarket}|${context.currentTimeframe}`
    const ids = [...context.analysisAnnotations, ...providers].map(({ id }) => id).join()
    const key = [identity, from, to, ids, context.host.getMarksStateFingerprint?.()].join('|')
    if (key === this.settledKey) return this.marks
    if (!this.isQuerying) void this.query(key, identity, from, to)
    return NO_MARKS
  }

  private async query(key: string, identity: string, from: number, to: number): Promise<void> {
    const { context } = this
    if (identity !== this.settledIdentity) [this.marks, this.settledKey] = [NO_MARKS, '']
    this.isQuerying = true
    const { viewport } = context
    // A mark's time need not be the start of its bar, so what is kept reaches a bar further on each side.
    const keptFrom = viewport.indexToTime(viewport.timeToIndex(from) - 1)
    const keptTo = viewport.indexToTime(viewport.timeToIndex(to) + 1)
    // Marks that belong to a day stand at its start, which for a week's last bar may be its Friday.
    const isLongerThanDay = getMinutes(context.currentTimeframe) > MINUTES_PER_DAY
    const lastTime = isLongerThanDay ? keptTo - 1 : to
    const answer = await this.registry.queryAll(symbolInfoOf(context), from, lastTime, context.currentTimeframe)
    this.isQuerying = false
    if (this.registry.isDisposed) return
    this.marks = answer
      .filter((mark) => !!mark && touchesWindow(mark, keptFrom, keptTo))
      .slice(0, MAX_MARKS)
      .map(withShortLabel)
    this.settledKey = key
    this.settledIdentity = identity
    // Most instruments have no marks, and a pan over them should not draw every frame twice.
    if (this.current().length > 0) context.redraw()
  }
}

/** Whether the mark reaches into the window. A time of NaN fails every comparison, so such a mark does not. */
function touchesWindow(mark: ChartMark, from: number, to: number): boolean {
  if (mark.kind === 'hline') return Number.isFinite(mark.price)
  if (mark.kind !== 'range') return mark.time >= from && mark.time <= to
  return Math.max(mark.startTime, mark.endTime) >= from && Math.min(mark.startTime, mark.endTime) <= to
}

function withShortLabel(mark: ChartMark): ChartMark {
  if (mark.kind === 'range' || !mark.label || mark.label.length <= MAX_LABEL_LENGTH) return mark
  const kept = Array.from(mark.label).slice(0, MAX_LABEL_LENGTH - 1)
  return { ...mark, label: `${kept.join('')}…` }
}

function symbolInfoOf(state: Readonly<ChartState>): MarksSymbolInfo {
  const code = state.currentSymbolCode || 'UNKNOWN'
  return {
    code,
    name: state.currentSymbolName || code,
    market: state.currentMarket,
    type: state.currentAssetType ?? 'stock',
    session: defaultSessionString(state.currentMarket),
    timezone: marketTimeZoneForMarket(state.currentMarket),
    minmov: 1,
    pricescale: 100,
    hasIntraday: true,
    hasDaily: true,
    supportedResolutions: SUPPORTED_RESOLUTIONS,
    volumePrecision: 0,
    dataStatus: 'streaming',
  }
}
