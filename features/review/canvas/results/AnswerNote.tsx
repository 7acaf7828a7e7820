import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { AnswerNoteItem } from './answerNotes.ts'
import { useResultActions } from './ResultActions.ts'

interface AnswerNoteProps {
  note: AnswerNoteItem
  /** Absent while the canvas runs. */
  onRerun: (() => void) | undefined
}

/** What the reader should know of an answer, and what can be done about it. */
export function AnswerNote({ note: { text, action }, onRerun }: AnswerNoteProps) {
  const { t } = useI18n()
  const { onHoldings } = useResultActions()
  const choices = {
    rerun: { label: t('aiCanvasShared.rerun.label'), act: onRerun },
    holdings: { label: t('aiCanvasHome.record.short'), act: onHoldings },
  }
  const choice = action && choices[action]
  return (
    <p className="canvas-answer__note">
      {text}
      {choice?.act && (
        <>
          {' · '}
          <Button variant="ghost" size="xs" className="canvas-link" onClick={choice.act}>
            {choice.label}
          </Button>
        </>
      )}
    </p>
  )
}
