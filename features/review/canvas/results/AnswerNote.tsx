import { useState } from 'react'
import { AgentConsentDialog } from '#agent/answers/evidence/AgentConsentDialog.tsx'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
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
  const choice = action === 'consent' ? undefined : action && choices[action]
  return (
    <p className="canvas-answer__note">
      {text}
      {action === 'consent' && onRerun && <AllowModel onAllowed={onRerun} />}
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

/** Asks for the consent that the model lacked. The canvas then runs again, with the model. */
function AllowModel({ onAllowed }: { onAllowed: () => void }) {
  const { t } = useI18n()
  const consent = useAgentPolicy(({ policy }) => policy?.consent)
  const [isAsking, setAsking] = useState(false)
  async function ask(): Promise<void> {
    const policy = await refreshPolicy()
    // It may have been given since, in the agent's panel.
    if (policy?.consent && !policy.consent.required) onAllowed()
    else setAsking(true)
  }
  return (
    <>
      {' · '}
      <Button variant="ghost" size="xs" className="canvas-link" onClick={() => void ask()}>
        {t('aiCanvasResult.note.consent')}
      </Button>
      <AgentConsentDialog
        consent={consent}
        open={isAsking}
        onClose={() => setAsking(false)}
        onAccepted={() => {
          setAsking(false)
          void refreshPolicy()
          onAllowed()
        }}
      />
    </>
  )
}
