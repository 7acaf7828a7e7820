/*
 * Joins a chart's optional parts to its context. One function starts worker rendering and hands
 * back its bridge, and the other registers a host's extra marks and rerenders when their state
 * changes. Timers and subscriptions go to the given owner, so they end with it.
 */
import type { ChartControllerOptions, ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import type { RenderWorkerPart } from '#chart/engine/parts.ts'
import type { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ChartContext } from './ChartContext.ts'

const log = createLogger('ChartController')
const marksLog = createLogger('MarksProvider')

export function setupWorkerRendering(
  context: ChartContext,
  parts: ChartParts,
  owner: Owner,
): RenderWorkerPart | undefined {
  let hasFailed = false
  // Deferred, because the host answers by destroying a controller that it does not hold yet during construction.
  function onFatalError(): void {
    // Testing the flag before setting it limits the host to one fallback notice, even when the
    // bridge reports an error and then also comes back undefined.
    if (!hasFailed) owner.own(context.clock.setTimer(() => context.host.onWorkerFallback?.(), 0))
    hasFailed = true
  }

  const bridge = parts.workerBridge?.(context, {
    onFatalError,
    onRenderComplete: () => context.drawingLayer.syncDrawingLayer(),
  })
  if (!bridge) onFatalError()
  else if (!hasFailed) log.info('Performance Boost Mode (Worker) Enabled')
  return bridge
}

/** A provider that fails costs its marks, not the chart. */
export function connectMarksProviders(context: ChartContext, options: ChartControllerOptions, owner: Owner): void {
  const { extraMarksProviders = [] } = options
  if (!context.marks || extraMarksProviders.length === 0) return
  try {
    // If this throws, the subscription below is skipped too.
    context.marks.registerProviders(extraMarksProviders)
    if (options.subscribeMarksStateChange) owner.own(options.subscribeMarksStateChange(() => context.render()))
  } catch (error) {
    marksLog.warn('注册失败:', error)
  }
}
