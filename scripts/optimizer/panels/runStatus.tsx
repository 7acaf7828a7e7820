/*
 * Shows the state of a sweep, first as a progress bar with a stop button and afterwards as a line
 * of counts with the first error. Neither component keeps state; numbers and the stop handler come
 * from the caller.
 */
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { ProgressBar } from '#app/kit/status/ProgressBar.tsx'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import type { SweepRunSummary } from '#scripts/optimizer/sweep/runParamSweep.ts'

export function RunProgress({ percent, onStop }: { percent: number; onStop: () => void }) {
  const { t } = useI18n()
  return (
    <>
      <Button onClick={onStop}>{t('scriptStudio.panels.optimizer.stop')}</Button>
      <ProgressBar percent={percent} label={t('scriptStudio.panels.optimizer.progressAria')} />
    </>
  )
}

export function OptimizerRunSummary({ summary }: { summary: SweepRunSummary }) {
  const { t } = useI18n()
  const { noSignal, failed, firstError, cancelled, notStrategy } = summary
  // Hides the first error along with the counts.
  if (notStrategy) return null
  const counts = { done: formatCount(summary.done), total: formatCount(summary.total) }
  // A count of zero leaves `false` in the list, and `filter(Boolean)` drops it before the join, so
  // no separator is left hanging. With 3 runs without trades and none failed, two parts remain
  // with one separator between them.
  const parts = [
    t(
      cancelled ? 'scriptStudio.panels.optimizer.summaryCancelled' : 'scriptStudio.panels.optimizer.summaryDone',
      counts,
    ),
    noSignal > 0 && t('scriptStudio.panels.optimizer.summaryNoSignal', { count: formatCount(noSignal) }),
    failed > 0 && t('scriptStudio.panels.optimizer.summaryFailed', { count: formatCount(failed) }),
  ]
  return (
    <>
      <p role="status" className="optimizer__summary">
        {parts.filter(Boolean).join(t('scriptStudio.panels.optimizer.summarySep'))}
      </p>
      {firstError && (
        <p className="optimizer__failure">
          {t('scriptStudio.panels.optimizer.summaryFirstError', { msg: translateScriptMessage(firstError) })}
        </p>
      )}
    </>
  )
}
