import { useState } from 'react'
import { useHasMarkedLevels } from '#agent/actions/running/useLevelMarks.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'

/** The names of the texts, and under which feature each answer is counted. */
const REASONS = {
  wrongPrices: 'agent_marks_undone_wrong_prices',
  tooMany: 'agent_marks_undone_too_many',
  done: 'agent_marks_undone_done',
}

/** Asks why the marks of an answer's key levels were taken away, once that has happened on screen. */
export function UndoReasonPrompt({ turn }: { turn: Turn }) {
  const { t } = useI18n()
  const marked = useHasMarkedLevels(turn)
  const [wasMarked, setWasMarked] = useState(marked)
  const [state, setState] = useState<'none' | 'ask' | 'done'>('none')
  // While levels can't be marked, nothing tells whether they are.
  if (marked !== undefined && marked !== wasMarked) {
    setWasMarked(marked)
    setState(marked ? 'none' : 'ask')
  }
  if (state === 'none') return null
  if (state === 'done') {
    return (
      <p className="turn__note" role="status">
        {t('chartAgent.chartOps.undoReason.thanks')}
      </p>
    )
  }
  return (
    <div className="turn__undo-reason" role="group" aria-label={t('chartAgent.chartOps.undoReason.prompt')}>
      <p className="turn__note">{t('chartAgent.chartOps.undoReason.prompt')}</p>
      {Object.entries(REASONS).map(([reason, feature]) => (
        <Button
          key={reason}
          size="xs"
          onClick={() => {
            countFeatureUse(feature)
            setState('done')
          }}
        >
          {t(`chartAgent.chartOps.undoReason.${reason}`)}
        </Button>
      ))}
    </div>
  )
}
