/*
 * Shows the steps of a turn in a foldable section, with the current thinking phase and its seconds
 * as a last row. `progressOf` turns the input into steps, summary and note, and this component
 * only adds whether the section is open. The note stands in when there is neither a step nor a
 * thinking phase.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { progressOf, thinkingLabel, toolLabel, toolStepStateLabel, type ProgressInput } from './toolProgress.ts'
import { useElapsedSeconds } from './useElapsedSeconds.ts'
import './ToolProgressTimeline.css'

/** What the agent has read and done for an answer. It is open while the user waits, and closes by itself. */
export function ToolProgressTimeline(input: ProgressInput) {
  const { t } = useI18n()
  // Undefined until the user toggles the section. From then on the choice outlasts changes of the
  // input.
  const [chosen, setChosen] = useState<boolean>()
  const progress = progressOf(input)
  const thoughtSeconds = useElapsedSeconds(progress?.thinking)
  // This return has to stay below the hooks, which must run in the same order on every render.
  if (!progress) return null
  const { steps, thinking, summary, note, isWaitingForUser } = progress
  // `??` lets a chosen false win: a section closed while `busy` is true stays closed.
  const isOpen = chosen ?? (input.busy === true || input.unresolved === true || isWaitingForUser)
  return (
    <FoldSection label={summary} title={summary} open={isOpen} onToggle={() => setChosen(!isOpen)} keepMounted>
      {steps.length > 0 || thinking ? (
        <ol className="tool-progress" aria-label={t('chartAgent.progress.stepsAria')}>
          {steps.map(({ name, state, errorCode }, index) => (
            <li key={index} data-state={state}>
              <span className="tool-progress__label">{toolLabel(name)}</span>
              <span className="tool-progress__state">{toolStepStateLabel(name, state, errorCode)}</span>
            </li>
          ))}
          {thinking && (
            <li data-state="started">
              <span className="tool-progress__label">{thinkingLabel(thinking)}</span>
              <span className="tool-progress__state">
                {t('chartAgent.progress.thinking.elapsed', { seconds: thoughtSeconds })}
              </span>
            </li>
          )}
        </ol>
      ) : (
        <p className="tool-progress__note">{note}</p>
      )}
    </FoldSection>
  )
}
