import { useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { finalizeIndicatorParams, hasPeriodList } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import {
  MIN_OPTIMIZATION_BARS,
  OPTIMIZABLE_INDICATOR_TYPES,
  runIndicatorOptimization,
  searchedValues,
} from './runIndicatorOptimization.ts'

/** The notice names two sets of values and a caveat, which takes a while to read. */
const RESULT_NOTICE_MS = 8000

/** What one search starts from. */
interface OptimizationRequest {
  type: string
  /** The bars that the chart shows, the oldest first. */
  candles: BarColumns
  params: IndicatorParams
  liveApply: (params: IndicatorParams) => void
  /** Asked after the search. When the chart or the parameters have changed meanwhile, the result is dropped. */
  stillCurrent?: () => boolean
}

const log = createLogger('AIIndicator')

/** The optimiser as an action of the settings. `readRequest` is called when a search starts. */
export function useIndicatorParamOptimizer(readRequest: () => OptimizationRequest) {
  const [isOptimizing, setOptimizing] = useState(false)

  async function handleAIOptimize(): Promise<void> {
    setOptimizing(true)
    await optimizeIndicator(readRequest())
    setOptimizing(false)
  }

  return { isOptimizing, handleAIOptimize }
}

/** Searches, applies the result and tells the user. It never rejects. */
export async function optimizeIndicator(request: OptimizationRequest): Promise<void> {
  const { type, candles, params, liveApply, stillCurrent } = request
  if (!OPTIMIZABLE_INDICATOR_TYPES.has(type)) return void notify.info(t('chartUi.indicatorHooks.optimizeUnsupported'))
  if (candles.length < MIN_OPTIMIZATION_BARS) {
    return void notify.warning(t('chartUi.indicatorHooks.optimizeNotEnoughBars'))
  }
  try {
    const { optimizedParams, improvementPct } = await runIndicatorOptimization(type, candles, params)
    if (stillCurrent?.() === false) return log.info('AI 参数优化结果已过期（上下文变更），丢弃', { type })
    const applied = finalizeIndicatorParams(type, { ...params, ...optimizedParams })
    liveApply(applied)
    const facts = { name: localizedIndicatorName(type), summary: optimizationSummary(type, params, applied) }
    const notice =
      improvementPct === undefined
        ? t('chartUi.indicatorHooks.optimizeDoneNoPct', facts)
        : t('chartUi.indicatorHooks.optimizeDone', { ...facts, improvement: Math.max(0, improvementPct).toFixed(1) })
    notify.success(notice, RESULT_NOTICE_MS)
    log.info('AI 参数优化完成', { type, optimizedParams, improvementPct })
  } catch (failure) {
    const message = messageOf(failure)
    log.warn('AI 参数优化失败', { type, message })
    notify.error(t('chartUi.indicatorHooks.optimizeFailedWithError', { error: translateScriptMessage(message) }))
  }
}

/** `applied` is the finished record, so that the notice names the values that the chart really uses. */
export function optimizationSummary(type: string, before: IndicatorParams, applied: IndicatorParams): string {
  const [old, next] = [searchedValues(type, before), searchedValues(type, applied)]
  const periods = { old: old['period'], next: next['period'] }
  if (hasPeriodList(type)) {
    return t('chartUi.indicatorHooks.optimizePeriodGroup', {
      old: [before['periods'] ?? periods.old].flat().join(', '),
      next: [applied['periods'] ?? periods.next].flat().join(', '),
    })
  }
  if (type === 'MACD') {
    const { fast: oldFast, slow: oldSlow, signal: oldSignal } = old
    return t('chartUi.indicatorHooks.optimizeEma', { oldFast, oldSlow, oldSignal, ...next })
  }
  if (type === 'BOLL') {
    return t('chartUi.indicatorHooks.optimizeBoll', { ...periods, oldStd: old['stdDev'], std: next['stdDev'] })
  }
  return t('chartUi.indicatorHooks.optimizePeriod', periods)
}
