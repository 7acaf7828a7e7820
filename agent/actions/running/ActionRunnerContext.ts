import { createContext } from 'react'
import type { ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import type { TurnFeedback } from '#packages/core/agent/conversations.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { DirectAction, ScriptError } from '#packages/core/agent/TurnRequest.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import type { ActionRunner } from './ActionRunner.ts'

/** What the cards of scripts ask of the agent. The turns are those that hold the scripts. */
export interface ScriptRequests {
  /** No question can be asked now. */
  disabled: boolean
  /** Whether the agent can write scripts of a kind, and so change one. */
  canWrite: (kind: ScriptKind) => boolean
  run: (turn: Turn) => void
  fix: (turn: Turn, errors: ScriptError[]) => void
  /** The user's next question says what is to change. */
  refine: (turn: Turn) => void
  /** A turn of this conversation. */
  turnOf: (turnId: string) => Turn | undefined
}

/** How the cards of a conversation reach what carries out their commands. Without it they only tell how things stand. */
export interface ActionRunning {
  runner: ActionRunner
  /** No command can be started now. */
  disabled: boolean
  /** The turns whose outcome the service doesn't know yet. */
  syncing: ReadonlyMap<string, ReceiptSync>
  /** Draws the key levels of an answer, or takes their lines away again. Absent when the service can't do it. */
  levels?: {
    /** The turn that has drawn them, or is about to. */
    marksOf: (turn: Turn) => Turn | undefined
    mark: (turn: Turn) => void
    /** Takes the lines away that this turn has drawn. */
    unmark: (marks: Turn) => void
  }
  /** Shows the chart where the panel covers it. */
  showChart?: (() => void) | undefined
  scripts?: ScriptRequests
  /** Proposes an alert at a level of an answer's structure analysis. The label is that of the button. */
  alertAtLevel?: (source: Turn, level: Pick<DirectAction, 'evidenceId' | 'levelRef'>, label: string) => void
  /** Begins a question about what the answer has said of an instrument. The user writes the rest. */
  askFurther?: (name: string) => void
  /** Keeps with the turn what the user thinks of its answer. The service knows it already. */
  keepFeedback?: (turn: Turn, feedback: TurnFeedback) => void
  /** Asks the agent about the results of analyses that the turn has opened. */
  readResearch?: (source: Turn, tools: string[]) => void
}

export const ActionRunnerContext = createContext<ActionRunning | null>(null)
