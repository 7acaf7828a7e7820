/*
 * Turns what script cards ask for into calls on one turn controller. Running a source or fixing a
 * draft submits a turn at once, while refining hands the turn over and moves the focus to the
 * input. Nothing is kept here: the lookup searches the list of turns passed in, so a later list
 * needs a new object.
 */
import type { ScriptRequests } from '#agent/actions/running/ActionRunnerContext.ts'
import { t } from '#app/i18n/i18n.ts'
import { kindOfDraft, modeOfScript } from '#packages/core/agent/pineDraft.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnMode } from '#packages/core/agent/TurnRequest.ts'
import type { TurnController } from './TurnController.ts'

interface Surroundings {
  /** No question can be asked now. */
  disabled: boolean
  modes: readonly TurnMode[]
  focusInput: () => void
}

/** What the cards of scripts ask of the agent, as questions of this conversation. */
export function scriptRequestsOf(
  controller: TurnController,
  turns: readonly Turn[],
  { disabled, modes, focusInput }: Surroundings,
): ScriptRequests {
  return {
    disabled,
    canWrite: (kind) => modes.includes(modeOfScript(kind)),
    run: (source) => controller.submitTurn({ direct: { mode: 'pine_run', source } }),
    fix({ id, pineDraft }, errors) {
      // A turn without a draft counts as an empty one, so a mode is still chosen.
      const mode = modeOfScript(kindOfDraft(pineDraft ?? {}))
      const pineFix = { draftTurnId: id, errors }
      const followUpSource = { origin: 'pine_fix', mode, pineFix } as const
      controller.submitTurn({ followUp: t('chartAgent.pine.fixQuestion'), followUpSource })
    },
    refine(turn) {
      controller.refineDraft(turn)
      focusInput()
    },
    turnOf: (id) => turns.find((turn) => turn.id === id),
  }
}
