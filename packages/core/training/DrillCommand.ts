import type { ScaleKind, TrainingPlan } from './TrainingRun.ts'

type DrillAction =
  | { type: 'set_plan'; plan: TrainingPlan }
  | { type: 'clear_plan' }
  | { type: 'amend_exit'; stopCents: number; targetCents: number }
  | { type: 'amend_order'; entryCents: number; stopCents: number; targetCents: number }
  | { type: 'place_scale_order'; scale: ScaleKind; priceCents: number; fraction: number }
  | { type: 'cancel_scale_order'; scale: ScaleKind }
  /** `add` names the share of the account that joins the position, `reduce` the share of the position that is closed. */
  | { type: 'add' | 'reduce'; fraction: number }
  | { type: 'advance' }
  /** `passive`: the round is settled because the user leaves, not by the user's own order. */
  | { type: 'finish'; passive?: true }

/** One trading action on a run. */
export type DrillCommand = DrillAction & {
  id: string
  /** The run's sequence when the action was made. */
  expectedSequence: number
}

/** The content of a command as a text. Two commands with equal keys are the same action. */
export function trainingCommandKey(command: DrillCommand): string {
  const plan = command.type === 'set_plan' ? command.plan : undefined
  const { side = null, entryCents = null, stopCents = null, targetCents = null } = plan ?? {}
  const common = [command.type, command.expectedSequence, side, entryCents, stopCents, targetCents]
  return JSON.stringify([...common, ...ownParts(command)])
}

function ownParts(command: DrillCommand): unknown[] {
  switch (command.type) {
    case 'set_plan': {
      const { entryMode, size } = command.plan
      return [...(entryMode ? [entryMode] : []), ...(size === undefined ? [] : ['size', size])]
    }
    case 'amend_exit':
      return [command.stopCents, command.targetCents]
    case 'amend_order':
      return ['order', command.entryCents, command.stopCents, command.targetCents]
    case 'finish':
      return command.passive ? ['passive'] : []
    case 'add':
    case 'reduce':
      return [command.fraction]
    case 'place_scale_order':
      return [command.scale, command.priceCents, command.fraction]
    case 'cancel_scale_order':
      return [command.scale]
    default:
      return []
  }
}
