import { parametersOf } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { describeCatalog } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { LANGUAGES, type Language } from '#local-services/operations/api/languages.ts'
import {
  resetOperands,
  type ConditionGroup,
  type ConditionLeaf,
  type ConditionNode,
  type ConditionOp,
} from '#packages/core/canvas/conditions.ts'
import { DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'
import { EMPTY_ROOT, isGroup } from '#packages/core/canvas/conditionTree.ts'
import type { CompiledFilter } from '#packages/core/canvas/ReviewCanvas.ts'
import { cutSentence, type Alternatives, type Clause } from './cutSentence.ts'
import { unitIn } from './amounts.ts'
import { readClause } from './readClause.ts'
import { reword } from './spokenWords.ts'
import { withSingleBlanks } from '#packages/core/records/trimmedText.ts'
import { readableQuestion, simplifiedText, writtenPart } from '#packages/core/instruments/simplifiedText.ts'
import { COMPARISONS, DENIES_ALL, ENDS_WITH_NOT, findMentions, NOT, sayingOf, without } from './vocabulary.ts'

/** A question's length, since one is read as a sentence, too. In its usual width a single character may become 18. */
const LONGEST = DEFAULT_INPUT_LIMITS.maxQuestionChars
/** Each doubles the ways in which a clause can be cut. */
const MOST_MENTIONS = 6
/** In a whole sentence. They take about 0.1 s, and a clause that can't be read after them counts as not understood. */
const MOST_CUTS = 250
/** In a whole sentence. No filter holds half as many conditions, and to read thousands would hold up everybody. */
const MOST_CLAUSES = 100

export interface ReadSentence extends CompiledFilter {
  /** By the id of each condition: the clauses that it comes from, as they were typed. */
  typed: ReadonlyMap<string, readonly string[]>
}

/**
 * Turns a sentence into conditions by the names of the fields. Each clause is understood as a whole, or told in `unmatched`
 * as it was typed: a word that is left over may turn its meaning round, or ask for another figure.
 */
export function compileSentence(sentence: string, language?: Language): CompiledFilter {
  const typed = plainSentence(sentence)
  const { root, unmatched } = read(readableQuestion(typed, language), typed)
  return { root, unmatched }
}

/**
 * Does the same for a part of a question, which comes in the script in which questions are read. `rephrase` may put a clause
 * into the words of the fields where the caller knows more of them.
 */
export function readSentence(sentence: string, rephrase: (clause: string) => string): ReadSentence {
  const plain = plainSentence(sentence)
  return read(plain, plain, rephrase)
}

/** A wide comma before a number, as in "低于5，100亿以上", groups no thousands. */
function plainSentence(sentence: string): string {
  return withSingleBlanks(sentence.replaceAll('，', '， ').normalize('NFKC')).slice(0, LONGEST)
}

function read(sentence: string, typed: string, rephrase = (clause: string) => clause): ReadSentence {
  let count = 0
  const reading: Reading = {
    newId: (prefix) => `${prefix}${++count}`,
    left: { clauses: MOST_CLAUSES, cuts: MOST_CUTS },
    rephrase,
    unmatched: [],
    typed: new Map(),
    subject: '',
  }
  const children = compileAll(cutSentence(sentence, typed), reading)
  const [only] = children
  const root = children.length === 1 && isGroup(only!) && only.op === 'any' ? { ...only, id: EMPTY_ROOT.id } : undefined
  return { root: root ?? { ...EMPTY_ROOT, children }, unmatched: withShortEnd(reading.unmatched), typed: reading.typed }
}

/** A caller may look at each of them again. */
function withShortEnd(unmatched: string[]): string[] {
  const rest = unmatched.slice(MOST_CLAUSES)
  return rest.length > 0 ? [...unmatched.slice(0, MOST_CLAUSES), rest.join('，')] : unmatched
}

/** What the clauses of a sentence share. */
interface Reading {
  newId: (prefix: string) => string
  /** How much may still be read. What a clause is rephrased to shares it. */
  left: { clauses: number; cuts: number }
  rephrase: (clause: string) => string
  unmatched: string[]
  typed: Map<string, readonly string[]>
  /** What the clause before has compared, for "股价大于10元，小于20元". Empty when it was no comparison. */
  subject: string
}

function compileAll(segments: readonly Alternatives[], reading: Reading): ConditionNode[] {
  return segments.reduce<ConditionNode[]>(
    (nodes, alternatives) => joinNames(nodes, compileAlternatives(alternatives, reading), reading),
    [],
  )
}

function compileAlternatives(alternatives: Alternatives, reading: Reading): ConditionNode[] {
  const compiled = alternatives
    .map((clauses) =>
      clauses.reduce<ConditionNode[]>(
        (nodes, clause) => joinNames(nodes, compileClause(clause, reading), reading, ONE_OF),
        [],
      ),
    )
    .filter((nodes) => nodes.length > 0)
  const [only = [], ...others] = compiled
  if (others.length === 0) return only
  const members = compiled
    .map((nodes) => (nodes.length === 1 ? nodes[0]! : group('all', nodes, reading)))
    .reduce<ConditionNode[]>((nodes, next) => joinNames(nodes, [next], reading), [])
  return members.length === 1 ? members : [group('any', members, reading)]
}

function group(op: ConditionGroup['op'], children: ConditionNode[], { newId }: Reading): ConditionGroup {
  return { ...EMPTY_ROOT, id: newId('g'), op, children }
}

/** A stock is in one industry, while "and" may ask for two of its concepts. */
const ONE_OF: readonly ConditionOp[] = ['in', 'stateIn']
const NAMING: readonly ConditionOp[] = [...ONE_OF, 'containsAny']

/** "银行、半导体" is one condition: no stock would be in both. */
function joinNames(
  nodes: ConditionNode[],
  next: ConditionNode[],
  { typed }: Reading,
  naming = NAMING,
): ConditionNode[] {
  const [last, first] = [nodes.at(-1), next[0]]
  if (!last || !first || isGroup(last) || isGroup(first)) return [...nodes, ...next]
  if (last.field.id !== first.field.id || last.op !== first.op || !naming.includes(last.op)) return [...nodes, ...next]
  const names = [...new Set([last.value, first.value].flat() as string[])]
  typed.set(last.id, [...(typed.get(last.id) ?? []), ...(typed.get(first.id) ?? [])])
  return [...nodes.slice(0, -1), { ...last, value: names }, ...next.slice(1)]
}

const MIRRORED_SIGNS: Record<string, string> = { '<': '>', '>': '<', '≤': '≥', '≥': '≤' }
const NUMBER_FIRST = /^([^\d<>≤≥]*?)([-−]?\d[\d.,]*\s*[^\s\d<>≤≥]{0,8})\s*([<>≤≥])\s*(\D[^<>≤≥]*?)\s*((?:[<>≤≥].*)?)$/

/** "30 < RSI < 50" becomes "RSI > 30 < 50". */
function withFigureFirst(text: string): string {
  const signed = text.replaceAll('<=', '≤').replaceAll('>=', '≥')
  const [, before = '', number, sign, figure, after = ''] = NUMBER_FIRST.exec(signed) ?? []
  const named = findMentions(before)
  // "MA 5 < price" begins with a figure of its own.
  const isOther = named.some(({ value }) => value === undefined) || sayingOf(without(before, named)) !== ''
  if (!number || isOther) return text
  const unit = unitIn(number) || unitIn(after)
  return `${before} ${figure} ${MIRRORED_SIGNS[sign!]} ${/[-−]?\d[\d.,]*/.exec(number)![0]}${unit} ${after}`
}

function compileClause(clause: Clause, reading: Reading): ConditionNode[] {
  if (clause.text === '') return []
  const plain = reading.left.clauses-- > 0 ? reword(reading.rephrase(clause.text)).trim() : undefined
  // A short word may stand for a long one, and thousands of them for more than can be read.
  const nodes = plain !== undefined && plain.length <= LONGEST ? compilePlain(plain, reading) : undefined
  if (!nodes) {
    reading.subject = ''
    reading.unmatched.push(clause.typed)
    return []
  }
  for (const leaf of leavesOf(nodes)) {
    reading.typed.set(leaf.id, [clause.typed])
    // What is looked for in a name is shown to the user.
    if (leaf.op === 'keywordAny') leaf.value = (leaf.value as string[]).map((word) => writtenPart(clause.typed, word))
  }
  return nodes
}

function compilePlain(plain: string, reading: Reading): ConditionNode[] | undefined {
  const text = withFigureFirst(plain)
  const isAboutSubject = reading.subject !== '' && findMentions(text).length === 0 && sayingOf(text) !== ''
  // "RSI 70" would be that of 70 days.
  return compileText(isAboutSubject ? `${reading.subject}: ${text}` : text, reading)
}

function leavesOf(nodes: readonly ConditionNode[]): ConditionLeaf[] {
  return nodes.flatMap((node) => (isGroup(node) ? leavesOf(node.children) : [node]))
}

/** Undefined when any of it isn't understood. */
function compileText(text: string, reading: Reading): ConditionNode[] | undefined {
  if (!sayingOf(text)) return []
  const ready = READY.get(bareName(text))
  if (ready) return [{ ...ready, id: reading.newId('c') }]
  return (
    compileRephrased(text, reading) ??
    compileOne(text, reading) ??
    compileBounds(text, reading) ??
    compileParts(text, reading)
  )
}

/** A short word may stand for several conditions: "放量上涨" for a rise and for a volume. */
function compileRephrased(text: string, reading: Reading): ConditionNode[] | undefined {
  const segments = text.includes(',') ? cutSentence(text) : []
  // Nobody knows which of them a "not" denies.
  if (segments.length < 2 || isDenying(text)) return undefined
  const unmatched: string[] = []
  const nodes = compileAll(segments, { ...reading, rephrase: (clause) => clause, unmatched })
  return unmatched.length > 0 ? undefined : nodes
}

const bareName = (words: string) => simplifiedText(sayingOf(words).toLowerCase())

/** The one-click conditions of the catalogue, by their labels. */
const READY = new Map(
  LANGUAGES.flatMap((language) => describeCatalog(language).quick.map(({ label, leaf }) => [bareName(label), leaf])),
)

/** A stock without a value fulfils neither of the two. */
const OPPOSITES: Partial<Record<ConditionOp, ConditionOp>> = {
  gt: 'lte',
  gte: 'lt',
  lt: 'gte',
  lte: 'gt',
  in: 'notIn',
  containsAny: 'containsNone',
  isTrue: 'isFalse',
}

function compileOne(text: string, reading: Reading): ConditionNode[] | undefined {
  const read = readClause(text)
  if (!read) return undefined
  const { field, op, operands, args, rest, subject = '', isFall = false } = read
  const negations = rest.match(NOT) ?? []
  const isNegated = negations.length > 0
  if (negations.length > 1 || sayingOf(rest.replaceAll(NOT, ' '))) return undefined
  // "跌幅没有超过5%" may mean only those that fell, while "排除跌幅超过5%的" leaves the risers in.
  if (isNegated && isFall && !DENIES_ALL.test(text)) return undefined
  reading.subject = subject
  const leaf: ConditionLeaf = {
    id: reading.newId('c'),
    field: { id: field.id, args: parametersOf(field, { args }) },
    op: isNegated ? (OPPOSITES[op] ?? op) : op,
    ...resetOperands(undefined, op),
    ...operands,
    disabled: false,
  }
  return [isNegated && !OPPOSITES[op] ? group('not', [leaf], reading) : leaf]
}

const NEXT_BOUND = new RegExp(
  String.raw`(?=(?:${COMPARISONS.map(([, words]) => words.source).join('|')})\s*\d)(?<=\d\D*)`,
  'i',
)

/** "市盈率大于0小于20" says two things of one figure. */
function compileBounds(text: string, reading: Reading): ConditionNode[] | undefined {
  const [figure, ...others] = findMentions(text)
  const [first, second, ...more] = text.split(NEXT_BOUND)
  if (!figure || !second || others.length > 0 || more.length > 0) return undefined
  const name = text.slice(figure.start, figure.end)
  const bounds = [first!, `${name} ${second}`].map((part) => compileOne(part, reading))
  return bounds.every((nodes) => nodes !== undefined) ? bounds.flat() : undefined
}

/**
 * "换手率大于3%的半导体股票" holds two conditions without a word between them. So does "MA5>MA10>MA20", whose second figure
 * belongs to both.
 */
function compileParts(text: string, reading: Reading): ConditionNode[] | undefined {
  const mentions = findMentions(text)
  if (mentions.length > MOST_MENTIONS) return undefined
  const gaps = [...mentions, { start: text.length }].map(({ start }, index) =>
    text.slice(mentions[index - 1]?.end ?? 0, start),
  )
  // "20日线上方60日线上方" compares the price with each line, as does "站上20日线站上60日线".
  const comparesBehind = comparesFigure(gaps.at(-1)!)
  for (let next = 1; next < mentions.length; next++) {
    if (reading.left.cuts-- <= 0) return undefined
    const [last, { start }] = [mentions[next - 1]!, mentions[next]!]
    const isCompared = !comparesBehind && isComparison(gaps[next]!)
    const comparesBefore = isCompared && comparesFigure(gaps[next - 1]!) && !(next > 1 && isComparison(gaps[next - 1]!))
    const isShared = isCompared && !comparesBefore
    // The two are one comparison.
    if (isShared && next === 1) continue
    const before = isCompared ? text.slice(0, last.end) : text.slice(0, start).replace(ENDS_WITH_NOT, '')
    // Nobody knows how far an earlier "not" reaches: "不要跌停的银行股" may still want banks, or may not.
    if (isDenying(before)) return undefined
    const parts = [before, text.slice(isShared ? last.start : before.length)].map((part) => compileText(part, reading))
    if (parts.every((nodes) => nodes !== undefined && nodes.length > 0)) {
      return joinNames(parts[0]!, parts[1]!, reading, ONE_OF)
    }
  }
  return undefined
}

/** Whether words that no number follows compare something: the "站上" of "换手率大于3%站上20日线", but not "大于3%". */
function comparesFigure(gap: string): boolean {
  const behindNumber = gap.split(/\d/).at(-1)!
  return COMPARISONS.some(([, words]) => words.test(behindNumber))
}

/** Whether the words between two figures compare them, and do nothing else. */
function isComparison(between: string): boolean {
  return COMPARISONS.some(([, words]) => words.test(between) && !/[\p{L}\p{N}]/u.test(between.replace(words, '')))
}

/** Whether a "not" is left beside the names of the fields and comparisons such as "不低于". */
function isDenying(text: string): boolean {
  const open = COMPARISONS.reduce((rest, [, words]) => rest.replace(words, ' '), without(text, findMentions(text)))
  return open.search(NOT) >= 0
}
