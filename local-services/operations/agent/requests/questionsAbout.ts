// "Add RSI and explain it": what a question is about that leaves its subject to the requests beside it.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { asksMeaning, asksOfIndicator } from '#local-services/operations/agent/answerer/question/askedMeaning.ts'
import type { ActionKind, ActionOf, RequestedAction } from './RequestedAction.ts'

/**
 * Matches a pronoun, or a text that opens with a word for explaining and may name no subject. \W
 * also covers Chinese characters, so 请解释 counts as such an opening.
 */
const ABOUT_IT = /\bit(?:s|['’]s)?\b|^\W*(?:explain|解释|説明|설명)|它|それ|그거|그것/i
const WHAT = /\bwhat\b|什么|何|뭐/i
/**
 * Anchored at the end, so that kinds in the plural, ending in "Indicators", don't match.
 */
const OF_INDICATORS = /^(?:add|set|hide|remove)Indicator$/
/** By what the help tells of them. */
const LESSONS: Partial<Record<ActionKind, string>> = {
  alert: 'a price alert',
  pauseAlerts: 'a price alert',
  startReplay: 'a replay',
  drawLevels: 'support',
  type: 'a candle',
}
/**
 * Looked up by the type of a drawing, before the lessons by kind. A type that is missing here
 * falls through to those.
 */
const LESSONS_OF_DRAWINGS: Partial<Record<string, string>> = {
  horizontalLine: 'support',
  trendLine: 'a trend line',
  fibonacci: 'a Fibonacci retracement',
  rectangle: 'a rectangle',
}

/** One question for each thing that it is about. One that names its subject itself comes back as it is. */
export function questionsAbout(
  answering: Answering,
  text: string,
  actions: readonly RequestedAction[],
): readonly string[] {
  // The last request gives the instruments, as the nearest one that "it" can mean. Without any
  // request the text has nothing to borrow and stays as it is.
  const last = actions.at(-1)
  if (!last) return [text]
  const names = instrumentsOf(last).flatMap((id) => answering.instrument(id)?.displaySymbol ?? [])
  const name = names.join(', ')
  // A question of meaning still counts as one for figures when an instrument is known and the text
  // says "what". Otherwise each action gets a question of its own, and equal ones are merged.
  const asksForFigures = !asksMeaning(text) || (name !== '' && WHAT.test(text))
  if (!asksForFigures) return [...new Set(actions.map((action) => meaningOf(answering, action)))]
  // This may come from an earlier action than the last, when that one has no indicator.
  const indicator = actions.map(indicatorIn).findLast(Boolean)
  if (!indicator || !asksOfIndicator(text)) return [name && ABOUT_IT.test(text) ? `${name} ${text}` : text]
  // The possessive needs its own step, as "it" doesn't match inside "its". With MA 20, "its value"
  // becomes "MA 20's value". Only the first match of each pattern is replaced.
  const owned = text.replace(/\b(?:its|their)\b/i, `${indicator}'s`)
  return [owned.replace(/\b(?:it|them)\b|它们?|それ|그거|그것/i, indicator)]
}

function meaningOf(answering: Answering, action: RequestedAction): string {
  const names = instrumentsOf(action).flatMap((id) => answering.instrument(id)?.displaySymbol ?? [])
  if (action.kind === 'analysis') return `What does ${action.analysis} say?`
  const drawn = 'type' in action ? LESSONS_OF_DRAWINGS[action.type ?? ''] : undefined
  // Only the name is kept, without its numbers: "MA 20" asks "What does MA mean?". With no lesson
  // at all, the question turns to the instruments, or to the chart if there are none.
  const lesson = indicatorIn(action)?.split(' ')[0] ?? drawn ?? LESSONS[action.kind]
  return lesson ? `What does ${lesson} mean?` : `How is ${names.join(', ') || 'the chart'} doing?`
}

/** "MA 20" */
function indicatorIn(action: RequestedAction): string | undefined {
  if (!OF_INDICATORS.test(action.kind)) return undefined
  // The cast holds for all four kinds that pass the test above, as only the id and the numbers are
  // read. Missing numbers are filtered out, which leaves "MA" without a trailing space.
  const { indicatorId, numbers } = action as ActionOf<'addIndicator'>
  return [indicatorId, numbers?.join(' ')].filter(Boolean).join(' ')
}

function instrumentsOf(action: RequestedAction): readonly string[] {
  if (action.kind === 'show') return [action.instrumentId]
  return 'instrumentIds' in action ? (action.instrumentIds ?? []) : []
}
