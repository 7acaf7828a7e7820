import type { Texts } from '#local-services/operations/api/languages.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Answering } from './Answering.ts'
import type { Suits } from './suits.ts'

interface Wording {
  /** Offered as a next question, and leads to this topic again. */
  example: Texts
  /** Where it is offered; everywhere unless given. */
  suits?: Suits
  /** What things of the user's are called that such a question can name beside instruments. */
  titles?(reading: Reading): Promise<string[]>
}

/** Writes the answer. `instrumentId` is an instrument that the question names; without one it is about the chart. */
export interface AboutEach {
  answer(answering: Answering, instrumentId: string | undefined): Promise<void>
}

/**
 * Writes about all instruments of the question at once: those that it names, else the chart's. `earlierIds` are those
 * that were spoken of before them.
 */
export interface AboutAll {
  answerTogether(answering: Answering, instrumentIds: string[], earlierIds: string[]): Promise<void>
}

/** Needs neither a chart nor an instrument. A topic of an instrument can answer so when there is none. */
export interface AboutMarket {
  answerMarket(answering: Answering): Promise<void>
}

/**
 * Something that can be asked without a language model. What leads to it is learnt from the examples in
 * `../classifier/examples/topics/`.
 */
export type Topic = Wording & ((AboutEach & Partial<AboutMarket>) | AboutAll | AboutMarket)
