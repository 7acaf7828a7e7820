/*
 * Answers a prompt without a language model. The text is looked up among the official prompts, and
 * the function in the row for its id gets the call.
 */
import {
  findOfficialPrompt,
  type OfficialPromptId,
} from '#local-services/operations/canvases/library/officialPrompts.ts'
import { answerDay, answerNearLevels } from './answerHoldings.ts'
import { answerCommon, answerMovers, answerTrends } from './answerMarket.ts'
import { answerOwnText } from './answerOwnText.ts'
import type { Asking } from './Asking.ts'
import type { Answer, Section } from './Section.ts'

/** A new official question is a row here. */
const ANSWERS: { [Id in OfficialPromptId]?: Answer } = {
  holdingsDay: answerDay,
  whatMoved: answerMovers,
  nearLevels: answerNearLevels,
  inCommon: answerCommon,
  trendAndLevels: answerTrends,
}

export function answerByRules(prompt: string, asking: Asking): Promise<Section> {
  const official = findOfficialPrompt(prompt)
  // Both a text that is no official one and an official one without a row end up at answerOwnText.
  const answer = (official && ANSWERS[official.id]) ?? answerOwnText
  return answer(asking)
}
