// What a question asks to be done, before anything of it is answered.
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { whyByRules } from '#local-services/operations/agent/wording/whyByRules.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { changeCharts } from './chartCommands.ts'
import { hasChartVerb, REMOVE } from './chartVerbs.ts'
import { marksLevels } from './drawingRequests.ts'
import { lastChangeCommandOf, removeSpokenOf } from './lastChange.ts'
import { memberCommandOf, type Command } from './memberCommands.ts'
import { asksForChange, requestIn, withoutPoliteness } from './requestIn.ts'
import { scriptCommandOf } from './scriptCommand.ts'
import { findTopic } from '#local-services/operations/agent/answerer/topics.ts'
import { ASKS_NOTHING, EXCEPTS, holdsAny } from '#local-services/operations/agent/answerer/words.ts'

/** A point within a number or a short form such as "U.S." ends nothing. */
const SENTENCE_END = /(?<=[?!？！。;；\n]|(?<=[\p{L}\d]{3}|\p{Script=Hangul})\.(?=\s))/u
const QUESTION_END = /[?？吗嗎]\s*$/u
/** Stands between two things that are asked for. A comma within a number doesn't. */
const JOINT = /(,(?!\d)|[，、]|\b(?:and|then)\b|然后|然後|并且|並且|并|並|また|그리고)/i

const NAME_EACH: Texts = {
  'zh-CN': '还不清楚要去掉哪些。请逐个说出来，例如「去掉 MACD 和 RSI」。',
  'zh-TW': '還不清楚要去掉哪些。請逐個說出來，例如「去掉 MACD 和 RSI」。',
  en: 'It is not clear what is to go. Name each, as in "Remove MACD and RSI".',
  ja: '何を削除するのかがわかりません。「MACDとRSIを削除して」のように、ひとつずつ指定してください。',
  ko: "무엇을 삭제할지 분명하지 않습니다. 'MACD와 RSI를 삭제해 줘'처럼 하나씩 지정하세요.",
}

/** `{reason}` is why no language model answers. */
const CANNOT_CHANGE: Texts = {
  'zh-CN': '{reason}，这项改动做不了：「{request}」。',
  'zh-TW': '{reason}，這項變更做不了：「{request}」。',
  en: '{reason}, so this change can\'t be made: "{request}".',
  ja: '{reason}、この変更はできません：「{request}」。',
  ko: "{reason} 이 변경은 할 수 없습니다: '{request}'.",
}

const NOTHING_CHANGED: Texts = {
  'zh-CN': '没有改动，因为这里做不到：「{request}」。',
  'zh-TW': '沒有變更，因為這裡做不到：「{request}」。',
  en: 'Nothing has changed, since this isn\'t possible here: "{request}".',
  ja: '変更はありません。ここではできない操作です：「{request}」。',
  ko: "변경 사항이 없습니다. 여기서는 할 수 없는 작업입니다: '{request}'.",
}

/** "Switch to the daily chart" when the chart shows days. */
const IS_SO_ALREADY: Texts = {
  'zh-CN': '没有改动，因为现在已经是这样：「{request}」。',
  'zh-TW': '沒有變更，因為現在已經是這樣：「{request}」。',
  en: 'Nothing has changed, since it is so already: "{request}".',
  ja: '変更はありません。すでにその状態です：「{request}」。',
  ko: "변경 사항이 없습니다. 이미 그렇게 되어 있습니다: '{request}'.",
}

/** The refusals of tools that say so. */
const SO_ALREADY = ['view_no_change', 'already_in_watchlist', 'not_in_watchlist', 'drawing_already_removed']

/** "If it drops below 1900, alert me", "在1900、2000设提醒": the clause says nothing without the next one. */
const CONDITION =
  /^\W*(?:at|在|到)?\s*\d[\d.]*\s*$|^\W*(?:if|when|once|as soon as)\b|^[\s，]*(?:如果|要是|等|一旦|[万萬]一|[当當])/i

/** Needs no answer once the request is carried out. */
const THANKS = /^\W*(?:thanks|thank you|thx|谢谢|謝謝|ありがとう|감사합니다|고마워)[^\p{L}]*$/iu

/** "Draw a line at 2000 and tell me the RSI": the end is a question, whose numbers belong to no line. */
const TELL_ME = /^\W*(?:tell|show) me (?!when|if|as soon)|^[\s，]*再?(?:告诉我|告訴我)/i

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
  const clauses = question.split(SENTENCE_END).flatMap((sentence) => clausesOf(withoutPoliteness(sentence)))
  for (const [index, clause] of clauses.entries()) {
    const request = requestIn(clause)
    const before = clauses[index - 1]
    if (request && before && (await removeSpokenOf(answering, request, before))) {
      // It only says what is to go, and needs no answer.
      if (left.at(-1) === before && !QUESTION_END.test(before)) left.pop()
      continue
    }
    const command = request ? commandOf(request) : undefined
    if (request && !command && clauses.length > 1 && marksLevels(request)) marks = request
    else if (request && (await carryOut(answering, request, command))) continue
    // What stands on the chart, or is known of an instrument, would be the answer to another question.
    else if (request && asksForChange(request)) refuseChange(answering, request)
    else left.push(clause)
  }
  if (left.length === clauses.length) return { question, marks }
  const rest = left.filter((clause) => /[\p{L}\d]/u.test(clause) && !THANKS.test(clause)).join('\n')
  if (rest || !marks) return { question: rest, marks }
  await changeCharts(answering, marks)
  return { question: '', marks: undefined }
}

/** Returns false for a request that no rule understands. */
async function carryOut(answering: Answering, request: string, command: Command | undefined): Promise<boolean> {
  const [textBefore, proposalsBefore] = [answering.text, answering.proposals.length]
  const isUnderstood = await understand(answering, request, command)
  // "Remove the RSI" when the chart has none.
  const { state, errorCode } = answering.steps.at(-1) ?? {}
  const isRefused = state === 'rejected'
  if (isUnderstood && isRefused && answering.text === textBefore && answering.proposals.length === proposalsBefore) {
    const why = SO_ALREADY.includes(errorCode ?? '') ? IS_SO_ALREADY : NOTHING_CHANGED
    answering.write(fillText(why[answering.reading.language], { request: plainText(request.trim()) }))
  }
  return isUnderstood
}

async function understand(answering: Answering, request: string, command: Command | undefined): Promise<boolean> {
  if (holdsAny(request, REMOVE) && EXCEPTS.test(request)) {
    answering.write(NAME_EACH[answering.reading.language])
    return true
  }
  return command ? (await command(answering, request.trim())) !== false : changeCharts(answering, request)
}

export function refuseChange(answering: Answering, request: string): void {
  const { reading } = answering
  answering.startParagraph()
  answering.write(
    fillText(CANNOT_CHANGE[reading.language], { reason: whyByRules(reading), request: plainText(request.trim()) }),
  )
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
    else if (clauses.length > 0 && (CONDITION.test(clauses.at(-1)!) || !standsAlone(part)))
      clauses.push(clauses.pop()! + joint + part)
    else clauses.push(part)
  }
  if (clauses.some((clause) => TELL_ME.test(clause))) return clauses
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
