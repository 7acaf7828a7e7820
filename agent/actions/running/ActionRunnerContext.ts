import { createContext } from 'react'
import type { ReceiptSync } from '#agent/actions/kinds/ActionKindSpec.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { ActionRunner } from './ActionRunner.ts'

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
    toggle: (turn: Turn) => void
  }
  /** Asks the agent about the results of analyses that the turn has opened. */
  readResearch?: (source: Turn, tools: string[]) => void
}

export const ActionRunnerContext = createContext<ActionRunning | null>(null)
