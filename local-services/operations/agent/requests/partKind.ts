// What the classifier takes a part of a question for.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Guess } from '#local-services/operations/agent/classifier/Classifier.ts'

/**
 * Above it, a part only wants to be told something, though its words could also ask for a change: "Give me the weekly RSI".
 * Where they can't, the classifier has to be surer still. Of 32,000 questions that it has learnt, two lead to a change.
 */
export const SURE_TO_ASK = 0.6
export const SURE_AGAINST_WORDS = 0.95

export function kindOf({ reading }: Answering, text: string): Guess<ClauseKind> {
  return classifyClause(text, reading.markets.catalogue)[0]!
}

export function surelyAsks(answering: Answering, part: string, limit = SURE_TO_ASK): boolean {
  const { kind, probability } = kindOf(answering, part)
  return kind === 'question' && probability > limit
}
