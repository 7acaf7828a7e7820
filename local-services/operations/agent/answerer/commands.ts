// What a question asks to be done, before anything of it is answered.
import type { Answering } from './Answering.ts'
import { changeCharts } from './chartCommands.ts'
import { hasChartVerb } from './chartVerbs.ts'
import { marksLevels } from './drawingRequests.ts'
import { lastChangeCommandOf } from './lastChange.ts'
import { memberCommandOf, type Command } from './memberCommands.ts'
import { scriptCommandOf } from './scriptCommand.ts'
import { findTopic } from './topics.ts'
import { ASKS_NOTHING, holdsAny } from './words.ts'

/** A point within a number or a short form such as "U.S." ends nothing. */
const SENTENCE_END = /(?<=[?!？！。;；\n]|(?<=[\p{L}\d]{3})\.(?=\s))/u
/** Stands between two things that are asked for. A comma within a number doesn't. */
const JOINT = /(,(?!\d)|[，、]|\b(?:and|then)\b|然后|然後|并且|並且|并|並|また|그리고)/i

interface LeftToAnswer {
  /** The whole question when it asks for no change, and nothing when it asks for no more. */
  question: string
  /** The part that asks for marks of what the answer is going to tell. */
  marks: string | undefined
}

/** Carries out what the question asks for, in one plan if it is several things, and returns what is left. */
export async function carryOutCommands(answering: Answering): Promise<LeftToAnswer> {
  const { question } = answering
  // The clauses of such a question are the rules of the script.
  const scriptCommand = commandOf(question) ? undefined : scriptCommandOf(question)
  if (scriptCommand) {
    await scriptCommand(answering)
    return { question: '', marks: undefined }
  }
  const left: string[] = []
  let marks: string | undefined
  const clauses = question.split(SENTENCE_END).flatMap(clausesOf)
  for (const clause of clauses) {
    const command = commandOf(clause)
    if (!command && clauses.length > 1 && marksLevels(clause)) marks = clause
    else {
      const isDone = command
        ? (await command(answering, clause.trim())) !== false
        : await changeCharts(answering, clause)
      if (!isDone) left.push(clause)
    }
  }
  if (left.length === clauses.length) return { question, marks }
  const rest = left.filter((clause) => /[\p{L}\d]/u.test(clause)).join('\n')
  if (rest || !marks) return { question: rest, marks }
  await changeCharts(answering, marks)
  return { question: '', marks: undefined }
}

function commandOf(text: string): Command | undefined {
  return memberCommandOf(text) ?? lastChangeCommandOf(text)
}

/**
 * Cuts a sentence in which several things are asked for. A part without a verb belongs to the one before it, as in "Add
 * AAPL and TSLA to my watchlist". Each clause is a part of the question as it was written.
 */
function clausesOf(sentence: string): string[] {
  const clauses: string[] = []
  let joint = ''
  for (const [index, part] of sentence.split(JOINT).entries()) {
    if (index % 2 === 1) joint = part
    else if (clauses.length > 0 && !standsAlone(part)) clauses.push(clauses.pop()! + joint + part)
    else clauses.push(part)
  }
  // "How do I add MACD and remove RSI?" asks for neither, and "How does it stand, and add MACD" for one.
  const asksAndTells =
    clauses.some((clause) => holdsAny(clause, ASKS_NOTHING) && !hasChartVerb(clause)) &&
    clauses.some((clause) => hasChartVerb(clause) && !holdsAny(clause, ASKS_NOTHING)) &&
    !clauses.some((clause) => hasChartVerb(clause) && holdsAny(clause, ASKS_NOTHING))
  return asksAndTells || clauses.some(commandOf) ? clauses : [sentence]
}

function standsAlone(text: string): boolean {
  return commandOf(text) !== undefined || hasChartVerb(text) || findTopic(text) !== undefined
}
