import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { RequestDetails } from './RequestDetails.ts'

/** One thing that a question asks for. */
export interface ClauseRequest {
  /** As it stands in the question. */
  quote: string
  /** Where the details are read from: the quote without the words for its chart, and with what a correction has changed. */
  text: string
  /** What the text says beside its verb. What no handler takes is named below the answer. */
  details: RequestDetails
  /** Whether it says which chart it is about. The answer is turned to that one already. */
  namesChart: boolean
  /** The clause before, for a request that says "it". */
  before: string
  /** The charts that the sentence has spoken of so far, the last one at the end. */
  chartsBefore: readonly string[]
  /** What the question wants to stay as it is. The workspace comes without it, so that "all" means the others. */
  spared: Spared
}

export interface Spared {
  /** The ids by which the page knows them, or their types. */
  indicators: readonly string[]
  /** As `findDrawingType` names them. */
  drawingTypes: readonly string[]
  areAgentsMarks: boolean
  hasAlert: (symbol: string, price: number) => boolean
  /** It was said that something is to stay, whatever that is. */
  isAny: boolean
  /** Of "but keep the last one", nobody could tell what is left, and more would go than was asked. */
  isUnclear: boolean
}

/**
 * Carries out the requests of one kind. Returns false when the text lacks what such a request has to name. Nothing has been
 * proposed or written then, and the next likely kind is tried. Returns "partly" when some of what was asked for is left.
 */
export type RequestHandler = (answering: Answering, request: ClauseRequest) => Promise<boolean | void | 'partly'>
