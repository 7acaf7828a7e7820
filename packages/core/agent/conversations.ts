/** An item of the list of conversations. Times are ISO texts. */
export interface ConversationSummary {
  conversationId: string
  title: string
  /** Null for a conversation in no project. */
  projectId?: string | null
  latestTurnAt: string
  turnCount: number
  deletedAt?: string
}

/** Several conversations under one title. */
export interface AgentProject {
  projectId: string
  title: string
  conversationCount?: number
}

export interface Page<Item> {
  items: Item[]
  /** Absent on the last page. */
  nextCursor?: string
}

/** Which conversations a list holds. The first field that is given decides; without any, the list is the recent ones. */
export interface ConversationFilter {
  projectId?: string
  /** Those in no project. */
  unassigned?: boolean
  /** The conversation about another screen's object. */
  entryKey?: string
  /** Those in the bin. */
  deleted?: boolean
}

/** What a user thinks of an answer. */
export interface TurnFeedback {
  rating: string
  reasons?: string[]
  report?: boolean
  comment?: string
}
