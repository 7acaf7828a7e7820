// What a question asks to be done, before anything of it is answered.
import type { Answering } from './Answering.ts'
import { changeCharts, hasChartVerb } from './chartCommands.ts'
import { memberCommandOf } from './memberCommands.ts'
import { scriptCommandOf } from './scriptCommand.ts'
import { findTopic } from './topics.ts'

/** Stands between two things that are asked for. A comma within a number doesn't. */
const JOINT = /(,(?!\d)|[，;；。、\n]|[.!?？！](?=\s|$)|\b(?:and|then)\b|然后|然後|并且|並且|并|並|また|그리고)/i

/**
 * Carries out what the question asks for, in one plan if it is several things. Returns what is left to be answered: the
 * whole question when it asks for no change, and nothing when it asks for no more.
 */
export async function carryOutCommands(answering: Answering): Promise<string> {
  const { question } = answering.reading.request
  // The clauses of such a question are the rules of the script.
  const scriptCommand = memberCommandOf(question) ? undefined : scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return ''
  }
  const left: string[] = []
  for (const clause of clausesOf(question)) {
    const command = memberCommandOf(clause)
    const isDone = command ? (await command(answering, clause.trim())) !== false : await changeCharts(answering, clause)
    if (!isDone) left.push(clause)
  }
  return left.filter((clause) => /[\p{L}\d]/u.test(clause)).join('\n')
}

/**
 * Cuts a question in which several things are asked for. A part without a verb belongs to the one before it, as in "Add
 * AAPL and TSLA to my watchlist". Each clause is a part of the question as it was written.
 */
function clausesOf(question: string): string[] {
  const clauses: string[] = []
  let joint = ''
  for (const [index, part] of question.split(JOINT).entries()) {
    if (index % 2 === 1) joint = part
    else if (clauses.length > 0 && !standsAlone(part)) clauses.push(clauses.pop()! + joint + part)
    else clauses.push(part)
  }
  return clauses.some(memberCommandOf) ? clauses : [question]
}

function standsAlone(text: string): boolean {
  return memberCommandOf(text) !== undefined || hasChartVerb(text) || findTopic(text) !== undefined
}
