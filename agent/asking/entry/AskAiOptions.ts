import type { AgentEntry, EntryData, Mention } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

/** The values that the texts of a scene's questions hold, such as `symbol` or `date`. */
export type AskValues = Readonly<Record<string, string>>

/** What a screen tells of the object that the question is about. Only the scene is needed. */
export interface AskAiOptions {
  /** The row of `ASK_SCENES`. */
  scene: string
  values?: AskValues
  /** The screen's own question. */
  prompt?: string
  /** The question chosen in advance. The menu is then skipped. */
  intent?: string
  mentions?: Mention[]
  data?: EntryData | null
  /** Identifies the object. Equal objects give equal keys, since the key finds the conversation to continue. */
  object?: string
  targetSymbol?: StockInfo
  targetChartIndex?: number
  /** "fill", the default, leaves the question in the composer. "direct" sends it at once. */
  dispatch?: AgentEntry['dispatch']
  /** The id of the conversation that the question belongs to. */
  conversation?: string
  /** Where the menu opens, in CSS px of the window. */
  anchor?: { x: number; y: number; width?: number; height?: number }
  /** The question has been handed on. */
  onDone?: () => void
}

/** How a question from another screen goes on. */
export interface AskEntryRoute {
  scene: string
  intent: string
  dispatch: AgentEntry['dispatch']
  /** "structure" is the one-click analysis, "ask" an ordinary question. */
  route: 'ask' | 'structure'
  conversation?: string
  data?: EntryData
  /** The instrument that a structure analysis is about, when that is not the chart's. */
  presetTarget?: Mention
}

/** What the panel attaches to the question. */
export interface AskEntry extends AskEntryRoute {
  key?: string
}
