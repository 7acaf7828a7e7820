import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type {
  ActionKind,
  ActionOf,
  Kept,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'

/** What stands around an action in the same sentence. */
export interface Around {
  actions: readonly RequestedAction[]
  kept: Kept
  /** The workspace before any of them. */
  asked: TurnRequest
}

/**
 * Proposes what an action asks for, or says why it can't be done. `answering` is turned to the chart that is meant, and shows
 * the workspace as the actions before have left it, without what is to stay.
 */
export type ActionHandler<Kind extends ActionKind> = (
  answering: Answering,
  action: ActionOf<Kind>,
  around: Around,
) => Promise<unknown>

/** One for each kind of a subject. */
export type HandlersOf<Action extends RequestedAction> = { [Kind in Action['kind']]: ActionHandler<Kind> }

/** For what is understood, and no tool does. */
export function sayImpossible(answering: Answering): void {
  answering.startParagraph()
  answering.say(REFUSALS.nothingChanged, { request: answering.asWritten(answering.quote) })
}
