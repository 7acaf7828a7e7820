import { isFailedOutcome } from '#agent/answers/turns/toolProgress.ts'
import { RESEARCH_TOOLS, type Turn } from '#packages/core/agent/Turn.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

export interface TurnNote {
  text: string
  tone: 'failure' | 'notice'
}

/**
 * What an answer could not find out, each point once. `shown` are texts that stand elsewhere. A stopped turn says last
 * that it was stopped, which its own line tells too: `dropStopNotice` leaves that out.
 */
export function turnNotes(
  { status, answer, toolSteps = [], researchResults = [] }: Turn,
  shown: readonly string[] = [],
  { dropStopNotice = false } = {},
): TurnNote[] {
  const isReported = (tool: string) =>
    isOneOf(tool, RESEARCH_TOOLS) &&
    researchResults.some(({ toolName, state }) => toolName === tool && state !== 'succeeded')
  const hasFailed =
    status === 'failed' ||
    toolSteps.some(({ name, state, errorCode }) => isFailedOutcome(state, errorCode) && !isReported(name))
  const tones = new Map<string, TurnNote['tone']>()
  const add = (text: string, tone: TurnNote['tone']) => {
    if (text && tones.get(text) !== 'failure') tones.set(text, tone)
  }
  const listed = new Set([...shown, ...researchResults.flatMap(({ unknowns }) => unknowns)])
  for (const text of dropStopNotice ? answer.unknowns.slice(0, -1) : answer.unknowns) {
    if (!listed.has(text)) add(text, hasFailed ? 'failure' : 'notice')
  }
  for (const { state, errorCode, unknowns } of researchResults) {
    if (state === 'succeeded') continue
    for (const text of unknowns) add(text, isFailedOutcome(state, errorCode) ? 'failure' : 'notice')
  }
  return [...tones].map(([text, tone]) => ({ text, tone }))
}
