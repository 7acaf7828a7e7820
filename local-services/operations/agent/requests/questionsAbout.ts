// "Add RSI and explain it": what a question is about that leaves its subject to the requests beside it.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { asksMeaning, asksOfIndicator } from '#local-services/operations/agent/answerer/askedMeaning.ts'
import type { ActionKind, RequestedAction } from './RequestedAction.ts'

const ABOUT_IT = /\bit(?:s|['’]s)?\b|^\W*(?:explain|解释|説明|설명)|它|それ|그거|그것/i
const WHAT = /\bwhat\b|什么|何|뭐/i
/** By what the help tells of them. */
const LESSONS: Partial<Record<ActionKind, string>> = {
  alert: 'a price alert',
  startReplay: 'a replay',
  drawLevels: 'support',
}
const LESSONS_OF_DRAWINGS = {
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
  const last = actions.at(-1)
  const indicators = actions.flatMap((action) => {
    if (action.kind !== 'addIndicator' && action.kind !== 'setIndicator') return []
    return [action.indicatorId, action.numbers?.join(' ')].filter(Boolean).join(' ')
  })
  if (!last) return [text]
  if (indicators.length > 0) {
    const indicator = indicators.at(-1)!
    if (asksMeaning(text)) return indicators.map((one) => `What does ${one.split(' ')[0]} mean?`)
    if (!asksOfIndicator(text)) return [text]
    const owned = text.replace(/\b(?:its|their)\b/i, `${indicator}'s`)
    return [owned.replace(/\b(?:it|them)\b|它们?|それ|그거|그것/i, indicator)]
  }
  const names = instrumentsOf(last).flatMap((id) => answering.instrument(id)?.displaySymbol ?? [])
  const name = names.join(', ')
  if (!asksMeaning(text) || (name && WHAT.test(text))) return [name && ABOUT_IT.test(text) ? `${name} ${text}` : text]
  if (last.kind === 'analysis') return [`What does ${last.analysis} say?`]
  const lesson =
    last.kind === 'draw' ? LESSONS_OF_DRAWINGS[last.type] : last.kind === 'type' ? last.chartType : LESSONS[last.kind]
  return [lesson ? `What does ${lesson} mean?` : `How is ${name || 'the chart'} doing?`]
}

function instrumentsOf(action: RequestedAction): readonly string[] {
  if (action.kind === 'show') return [action.instrumentId]
  return 'instrumentIds' in action ? (action.instrumentIds ?? []) : []
}
