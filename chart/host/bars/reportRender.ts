/*
 * Sends one picker event on how a chart's bars were drawn, either a success or a technical
 * failure. Without a recent click on the session's instrument, or a timeframe that can be
 * normalized, it sends nothing. The fields of that click travel in the event next to the engine's
 * diagnostics.
 */
import type { ChartController } from '#chart/engine/ChartController.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { env } from '#services/config/env.ts'
import {
  errorNameOf,
  normalizeObservabilityTimeframe,
  recentPickerClick,
  recordPickerMarketEvent,
} from '#services/reporting/pickerMarketObservability.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

const UNKNOWN_DIAGNOSTICS = { chartType: 'unknown', renderedBrickCount: 0, renderFallback: false, workerMode: false }

const log = createLogger('ChartHost')

/** Tells how the bars were drawn, if their instrument was clicked in the picker a moment ago. */
export function reportRender(controller: ChartController, session: ChartSession, failure?: { error: unknown }): void {
  const click = session.symbol && recentPickerClick(toQualifiedCode(session.symbol))
  const timeframe = click && normalizeObservabilityTimeframe(session.timeframe)
  if (!click || !timeframe) return
  const diagnostics = readDiagnostics(controller)
  // The spreads come first, so that the fields named below win over fields of the same name in the
  // click or the diagnostics.
  recordPickerMarketEvent({
    ...click,
    ...diagnostics,
    event: 'market.kline.render',
    timeframe,
    rowCount: session.candles.length,
    clientVersion: env.APP_VERSION,
    ...(failure
      ? { result: 'technical_failure', failureClass: 'frontend_render_error', errorCode: errorNameOf(failure.error) }
      : { result: 'success', stage: diagnostics.renderFallback ? 'chart_apply_renko_fallback' : 'chart_apply' }),
  })
}

/**
 * A throw must not leave this function: `applyOrReplace` reports a success before it notes the
 * applied bars, and would then never note them.
 */
function readDiagnostics(controller: ChartController) {
  try {
    return controller.getRenderDiagnostics()
  } catch (error) {
    log.warn('读取 K 线渲染诊断失败', error)
    return UNKNOWN_DIAGNOSTICS
  }
}
