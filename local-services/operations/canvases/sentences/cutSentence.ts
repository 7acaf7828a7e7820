// Cuts a sentence where people pause, and at the words that join conditions.
import { findMentions, NOT_AFTER, NOT_BEFORE, sayingOf, without } from './vocabulary.ts'

export interface Clause {
  /** As it was typed. */
  typed: string
  /** What to read: with the "not" that stands at another name of the same list. */
  text: string
}

/** Conditions that must all hold. */
type Conjunction = Clause[]

/** "Or" joins only what stands between two pauses: "银行或半导体，涨幅大于3%" wants a rise of both. */
export type Alternatives = Conjunction[]

/** Not the "or" of comparisons: "大于或等于", "100亿或以上", "20 or below". "Or below 20" begins another one. */
const OR = String.raw`或者|或是|或(?!等于|以[上下]|更|者|是)|\bor\b(?!\s+equal|\s+(?:above|below|more|less|over|under|higher|lower|greater|fewer)\b(?!\s+(?:than\s+)?\d))|\|\||または|もしくは|또는|이거나`
/** Not the "and" of "between 5 billion and 20 billion". */
const AND = String.raw`并且|而且|但是?|同[时時]|以及|且|(?<!\bbetween\s+(?:(?!and\b)\S+\s+){1,3})\band\b|(?<!\b(?:all|any|(?:any|every)thing)\s+(?:stocks?\s+)?)\bbut\b|&&?|かつ|그리고|이고`
const PAUSE = String.raw`,(?!\d{3})|;|。|[?!\n]|、(?!\d)`
const JOINT = new RegExp(String.raw`((?:\s*(?:${PAUSE}|${AND}|${OR})\s*)+)`, 'i')
const HAS_OR = new RegExp(OR, 'i')
const HAS_PAUSE = new RegExp(PAUSE)

/** What holds a list together, where the other joints begin something new: "排除ST、银行", "not A or B". */
const LIST_JOINT = /^\s*(?:、|以及|或者|或是|或|and|or|または|もしくは|또는|이거나)\s*$/i
const DENIED_NAME = new RegExp(String.raw`^(.*?(?:${NOT_BEFORE}))(?<!非|non-?)(.+)$`, 'i')
/** What follows is a name even if it is unknown, unlike the "cheap" of "not cheap". */
const LEAVES_OUT = /(?:除了?|去掉|过滤掉?|不含|不包[括含]|\bexclud(?:e|es|ing)|\bwithout|\bexcept(?: for)?)\s*$/i
const NAME_DENIED = new RegExp(String.raw`^(.+?)((?:${NOT_AFTER}).*)$`, 'i')

/**
 * The parts between the pauses. All of them must hold. `typed` is the sentence in the user's own characters, each of which
 * has the same place there.
 */
export function cutSentence(sentence: string, typed = sentence): Alternatives[] {
  const parts = openBrackets(sentence).split(JOINT)
  const clauses: Clause[] = []
  const joints: string[] = []
  let end = 0
  for (const [index, text] of parts.entries()) {
    const start = end
    end += text.length
    if (index % 2 === 0) clauses.push({ typed: typed.slice(start, end).trim(), text })
    else joints.push(text)
  }
  spreadDenials(clauses, joints)
  const segments: Alternatives[] = []
  for (const [index, clause] of clauses.entries()) {
    const joint = joints[index - 1]
    // "A, or B" joins the two, whatever pause stands between them.
    if (joint !== undefined && HAS_OR.test(joint)) segments.at(-1)!.push([clause])
    else if (joint !== undefined && !HAS_PAUSE.test(joint)) segments.at(-1)!.at(-1)!.push(clause)
    else segments.push([[clause]])
  }
  return segments
}

const BRACKETS = /\(([^()]*)\)/g

/** Brackets around conditions cut like commas, while those of "MA(20)" and "P/E (TTM)" belong to a name. */
function openBrackets(sentence: string): string {
  if (!sentence.includes('(')) return sentence
  const named = findMentions(sentence)
  const opened = sentence.replaceAll(BRACKETS, (whole, inner: string, index: number) => {
    const isInName = named.some(({ start, end }) => start < index && end >= index + whole.length)
    return isInName || findMentions(inner).length === 0 ? whole : `,${inner},`
  })
  return opened === sentence ? sentence : openBrackets(opened)
}

/** "排除ST、银行" leaves out both, as does "not at the limit up or down": each name of such a list gets the "not". */
function spreadDenials(clauses: readonly Clause[], joints: string[]): void {
  const isListed = (joint: number, name: number) => LIST_JOINT.test(joints[joint]!) && isName(clauses[name]!.text)
  for (let next = 1; next < clauses.length; next++) {
    const [, not, name] = DENIED_NAME.exec(clauses[next - 1]!.text) ?? []
    if (!name || !isListed(next - 1, next)) continue
    if (!isName(name) && !(LEAVES_OUT.test(not!) && findMentions(name).length === 0)) continue
    joints[next - 1] = '且'
    clauses[next]!.text = `${not} ${clauses[next]!.text}`
  }
  for (let previous = clauses.length - 2; previous >= 0; previous--) {
    const [, name, not] = NAME_DENIED.exec(clauses[previous + 1]!.text) ?? []
    // The name before the "not" may be unknown. What it is listed with is left out all the same.
    if (!name || !isListed(previous, previous)) continue
    joints[previous] = '且'
    clauses[previous]!.text += ` ${not}`
  }
}

/** Such as "银行" or "ST", and nothing beside it. */
function isName(text: string): boolean {
  const mentions = findMentions(text)
  const isNamed = mentions.some(({ value, field }) => value !== undefined || field.kind === 'flag')
  return isNamed && sayingOf(without(text, mentions)) === ''
}
