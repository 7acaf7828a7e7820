import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import type { Mention, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { MONTH_NAME } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { correctRequest } from './spelling.ts'

/** "1. How does it stand?" in a question of several steps. */
const STEP_NUMBER = /^\s*\d{1,2}[.)、．]\s*(?=\D)/
const BEFORE_SYMBOL = /[a-z\d.:/]$/i
const AFTER_SYMBOL = /^[a-z\d:/]/i
/**
 * "um", "嗯" and the like, which stand in questions that were spoken. Most of them are no other word. What stands behind "@" or
 * in quotation marks is a name.
 */
const HESITATION =
  /(?<![\p{L}\p{N}@"“「'’.&/-])(?:[Uu]m+|[Uu]h+|[Ee]rm?|[Hh]mm+)(?![\p{L}\p{N}"”'’.&/-])[\s,…]*|(?<![@"“「])(?:[嗯呃]+|え[ーっえ]+と|うーん|あの[ーう])[\s,，、…]*|^\s*(?:음+|어)[\s,…]+/gu
/** Before a question or a request, they ask for nothing. */
const OPENING =
  /^\s*(?:(?:ok|okay|alright|well)[\s,]+)?so[\s,]+(?!far|much|many)(?=\S)|^\s*(?:(?:hi|hey|hello)(?: there)?|[你您]好|こんにちは|안녕(?:하세요)?)\s*[,，、]\s*(?=\S)/iu

/** "March 3, 2025" and "March, 2025" are one date, whose comma ends no clause. */
const DATE_WITH_COMMA = new RegExp(
  String.raw`\b(${MONTH_NAME}\.?(?: \d{1,2}(?:st|nd|rd|th)?)?), ?(20\d\d)(?![\d,.]*\d)`,
  'gi',
)

interface TypedQuestion {
  question: string
  /** Returns a part of it as the user has written that. */
  asWritten: (part: string) => string
}

/**
 * The question as somebody types it who chooses nothing behind "@", and numbers no steps. Each instrument that was chosen
 * stands there by its symbol, so that whatever reads names finds all of them, in their order.
 */
export function typedQuestionOf({ question, mentions = [] }: TurnRequest, catalogue: Catalogue): TypedQuestion {
  const written = new Map<string, string>()
  const spellings = new Map<string, string>()
  for (const { kind, id, name } of mentions) {
    const instrument = kind === 'instrument' ? catalogue.find(id) : undefined
    if (instrument) spellings.set(name, spellingOf(instrument, catalogue))
  }
  const typed = replaceNames(withoutHesitation(withoutStepNumbers(question)), spellings, (name, spelling) =>
    written.set(spelling, name),
  ).replaceAll(DATE_WITH_COMMA, (date, day: string, year: string) => {
    const plain = `${day} ${year}`
    written.set(plain, date)
    return plain
  })
  return {
    question: correctRequest(typed, (right, word) => written.set(right, word)),
    asWritten: (part) => (question.includes(part) ? part : replaceNames(part, written)),
  }
}

/** The scripts or the alerts that a part of the question mentions, by their names as these stand there. */
export function mentionedIn(text: string, { mentions = [] }: TurnRequest, wanted: 'script' | 'alert'): Mention[] {
  return mentions.flatMap((mention) => {
    const name = [mention.name, simplifiedText(mention.name)].find((one) => text.includes(`@${one}`))
    return mention.kind === wanted && name !== undefined ? { ...mention, name } : []
  })
}

function withoutStepNumbers(question: string): string {
  const lines = question.split('\n').filter((line) => line.trim())
  // A sentence may stand before the steps.
  const isInSteps = lines.filter((line) => STEP_NUMBER.test(line)).length > 1
  return isInSteps ? lines.map((line) => line.replace(STEP_NUMBER, '')).join('\n') : question
}

function withoutHesitation(question: string): string {
  const left = question.replaceAll(HESITATION, '').replace(OPENING, '')
  return left.trim() ? left : question
}

/** A symbol such as "MA" also means something else, and then the instrument's name tells it from that. */
function spellingOf(instrument: Instrument, catalogue: Catalogue): string {
  const { displaySymbol, names } = instrument
  const isClear = (spelling: string) => {
    const [name, ...others] = namesInQuestion(spelling, catalogue).names
    const matches = name === undefined || others.length > 0 ? [] : matchName(catalogue, name)
    return matches.length === 1 && matches[0] === instrument
  }
  return [displaySymbol, names.en, names.zh].find(isClear) ?? displaySymbol
}

/** In one pass, since a name may stand within what takes another one's place. */
function replaceNames(
  text: string,
  others: ReadonlyMap<string, string>,
  note: (found: string, other: string) => void = () => {},
): string {
  if (others.size === 0) return text
  const names = [...others.keys()].toSorted((a, b) => b.length - a.length)
  const pattern = names.map((name) => name.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)).join('|')
  return text.replaceAll(new RegExp(`@?(${pattern})`, 'g'), (found: string, name: string, index: number) => {
    const other = others.get(name)!
    note(found, other)
    const [before, after] = [text.slice(0, index), text.slice(index + found.length)]
    return `${BEFORE_SYMBOL.test(before) ? ' ' : ''}${other}${AFTER_SYMBOL.test(after) ? ' ' : ''}`
  })
}
