/*
 * Writes outside changes into the chart's context and asks for only as much drawing as they need.
 * Most functions first compare new with old and return early when nothing differs, so callers may
 * repeat a call cheaply. `setDisplaySettings` goes through `changeSettings`, which also lays the
 * chart out again, while the others only draw.
 */
import { ChartState } from '#chart/engine/context/ChartState.ts'
import type { LegendContext } from '#chart/engine/context/records.ts'
import { clearPointerTargets } from '#chart/engine/input/targets/marks.ts'
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { ResonanceBarVote } from '#packages/core/analysis/resonance.ts'
import { clampResonanceThreshold } from '#packages/core/analysis/resonanceThreshold.ts'
import { CHART_SETTINGS_DEFAULTS, type ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { ChartContext } from './ChartContext.ts'

type SharedSettings = Pick<ChartSettings, keyof ChartSettings & keyof ChartState>

/**
 * Found at run time from the fields that a new instance owns, so a setting that gains a field of
 * the same name in `ChartState` is picked up without a change here.
 */
const SHARED_SETTINGS = Object.keys(new ChartState()).filter(
  (name): name is keyof SharedSettings => name in CHART_SETTINGS_DEFAULTS,
)

/** Stores the values; lays out and redraws if one of them is new. */
export function changeSettings(context: ChartContext, settings: Partial<ChartState>): void {
  // `Object.is` compares arrays and objects by identity: an equal copy counts as new, but one
  // mutated in place does not. NaN equals itself, and an empty `settings` returns here.
  if (Object.entries(settings).every(([name, value]) => Object.is(context[name as keyof ChartState], value))) return
  Object.assign(context, settings)
  context.renderPipeline.updateLayout()
  context.redraw()
}

/** Takes over each of the workspace's settings that `ChartState` has a field for. */
export function setDisplaySettings(context: ChartContext, settings: ChartSettings): void {
  const shared = Object.fromEntries(SHARED_SETTINGS.map((name) => [name, settings[name]])) as SharedSettings
  // `volumeMaPeriod` must follow the spread to win over a shared value of that name. A period of
  // 20 with the average switched off is stored as 0.
  changeSettings(context, { ...shared, volumeMaPeriod: settings.volumeMaEnabled ? settings.volumeMaPeriod : 0 })
}

/** Runs a command of the viewport, and redraws if it changed the view. */
export function changeView(context: ChartContext, change: (viewport: ChartViewport) => void): void {
  const version = context.viewport.getVersion()
  change(context.viewport)
  if (context.viewport.getVersion() !== version) context.redraw()
}

export function setReplayMode(context: ChartContext, isReplay: boolean): void {
  if (context.isReplay === isReplay) return
  // Set before the calls below, so that whatever they read from the context is already the new
  // mode.
  context.isReplay = isReplay
  context.drawingManager?.setReplayMode(isReplay)
  context.scripts?.syncScriptReplayMode()
  clearPointerTargets(context)
  context.drawingLayer.invalidate()
  context.redraw()
}

export function setLegendContext(context: ChartContext, given: Partial<LegendContext> | null): void {
  const legendContext = given && normalizeLegendContext(given)
  // Normalizing builds a new object each time, so contents are compared, not identity. The fixed
  // key order there makes the texts comparable.
  if (JSON.stringify(legendContext) === JSON.stringify(context.legendContext)) return
  context.legendContext = legendContext
  context.render('overlay')
}

export function setResonanceMarks(
  context: ChartContext,
  bars: readonly ResonanceBarVote[],
  enabled: boolean,
  threshold = NaN,
): void {
  const wasEnabled = context.resonanceCanvasMarkersEnabled
  context.resonanceBars = bars
  context.resonanceCanvasMarkersEnabled = enabled
  context.resonanceThreshold = clampResonanceThreshold(threshold)
  // Switching off needs one more redraw to remove the marks. While they stay off, new values are
  // only stored.
  if (enabled || wasEnabled) context.redraw()
}

export function setDivergenceAnnotations(
  context: ChartContext,
  records: readonly DivergenceRecord[],
  enabled: boolean,
  idleAlpha = NaN,
): void {
  const wasEnabled = context.divergenceAnnotationsEnabled
  context.divergenceRecords = records
  context.divergenceAnnotationsEnabled = enabled
  // Without a finite value the earlier alpha stays. 0.05 becomes 0.1, and 3 becomes 1.
  if (Number.isFinite(idleAlpha)) context.divergenceIdleAlpha = clamp(idleAlpha, 0.1, 1)
  if (enabled || wasEnabled) context.redraw()
}

function normalizeLegendContext(given: Partial<LegendContext>): LegendContext | null {
  const { conceptName, leaderName, conceptMoneyFlowWan, conceptMoneyFlowTradeDate } = given
  // A flow of 0 is a real value and keeps the legend context alive; NaN and infinity count as
  // absent.
  const hasFlow = Number.isFinite(conceptMoneyFlowWan)
  if (!conceptName && !leaderName && !conceptMoneyFlowTradeDate && !hasFlow) return null
  return {
    conceptName: conceptName?.trim() || null,
    leaderName: leaderName?.trim() || null,
    conceptMoneyFlowWan: hasFlow ? conceptMoneyFlowWan! : null,
    conceptMoneyFlowTradeDate: conceptMoneyFlowTradeDate?.trim() || null,
  }
}
