import { HUNDRED_MILLION, YI } from '#local-services/operations/agent/screener/fields/Field.ts'
import {
  findCanvasField,
  isMemberField,
  parametersOf,
  type CanvasField,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { describeCatalog } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import {
  resetOperands,
  type ConditionGroup,
  type ConditionLeaf,
  type ConditionNode,
  type ConditionOp,
  type Operands,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import type { CompiledFilter } from '#packages/core/canvas/ReviewCanvas.ts'
import {
  AND,
  COMPARISONS,
  ENDS_WITH_NOT,
  FILLERS,
  findMentions,
  NOT,
  OR,
  spreadDenials,
  without,
  type Mention,
} from './vocabulary.ts'

/** Longer units go first, since "万亿" holds "万". */
const SCALES: Record<string, number> = {
  万亿: 1e12,
  萬億: 1e12,
  兆: 1e12,
  조: 1e12,
  trillion: 1e12,
  千亿: 1e11,
  千億: 1e11,
  百亿: 1e10,
  百億: 1e10,
  billion: 1e9,
  亿: YI,
  億: YI,
  억: YI,
  千万: 1e7,
  千萬: 1e7,
  百万: 1e6,
  百萬: 1e6,
  million: 1e6,
  万: 1e4,
  萬: 1e4,
  만: 1e4,
  bn: 1e9,
  b: 1e9,
  m: 1e6,
  k: 1e3,
}
/** Letters are a unit only where no word goes on with them. */
const UNITS = Object.keys(SCALES).map((unit) => (/^[a-z]/.test(unit) ? `${unit}(?![a-z])` : unit))
const NUMBER = new RegExp(String.raw`([-−+]?\d[\d,]*(?:\.\d+)?)\s*(%|％|${UNITS.join('|')})?`, 'gi')
const BETWEEN = /之间|之間|区间|區間|between|から.*まで|사이|[~～—至到]|\d\s*-\s*\d/i
const RANKED = /(?:排名)?前\s*(\d{1,3})\s*([%％名只檔]?)|top\s*(\d{1,3})\s*([%％]?)/i
const TIMES = /(\d+(?:\.\d+)?)\s*倍|(\d+(?:\.\d+)?)\s*times|twice|double|两倍|兩倍/i
/** "5 日均量": the volume's own average. */
const OWN_AVERAGE = /(\d{1,3})\s*(?:日|天)(?:的)?(?:平均成交量|平均|均量|均值)|(\d{1,3})-day (?:volume )?average/i
const WITHIN_DAYS =
  /(?:近|最近|过去|過去)?\s*(\d{1,3})\s*(?:个|個)?(?:交易日|日|天)(?:内|內|以内|以內)?|(?:within|last|past|next)\s*(\d{1,3})\s*days?/i
const HOLDS_WORDS = /(?:包含|含有|含|带有|帶有|contains?|includes?)\s*["'“]?([^"'”]+)/i
/** What may stand between names that are denied together. */
const NAMES_JOINT = /^\s*(?:和|及|与|與|跟|and|や|と|및|와|과)?\s*$/i
const ANOTHER_DAY = /昨天|昨日|前天|前日|yesterday|어제/i
/** The fields count in days. */
const LONG_SPAN = /\d\s*(?:年|个月|個月|月|周|週|years?|months?|weeks?|か月|ヶ月|개월|년|주)/i
/** Each doubles the ways in which a clause can be cut. */
const MOST_MENTIONS = 6
/** In a whole sentence. They take about 0.1 s, and a clause that can't be read after them counts as not understood. */
const MOST_CUTS = 250
const AHEAD = /未来|未來|接下来|即将|將|next|coming|今後|앞으로/i
/** Less than two letters, or one Chinese character, say nothing by themselves. */
const SAYS_SOMETHING = /\p{Script=Han}{2}|[\p{L}\d]{3}/u

/**
 * Turns a sentence into conditions by the names of the fields. What no field matches is told, and never guessed: "or"
 * joins what "and" holds together.
 */
export function compileSentence(sentence: string): CompiledFilter {
  const unmatched: string[] = []
  let count = 0
  const newId = (prefix: string) => `${prefix}${++count}`
  const compiling: Compiling = { newId, cutsLeft: MOST_CUTS }
  const alternatives = spreadDenials(sentence.normalize('NFKC'))
    .split(OR)
    .flatMap((part) => {
      const nodes = part.split(AND).flatMap((clause) => compileClause(clause, compiling, unmatched))
      return nodes.length > 0 ? [nodes] : []
    })
  const group = (op: ConditionGroup['op'], children: ConditionNode[]): ConditionGroup => ({
    ...EMPTY_ROOT,
    id: newId('g'),
    op,
    children,
  })
  const [only = [], ...others] = alternatives
  if (others.length === 0) return { root: { ...EMPTY_ROOT, children: only }, unmatched }
  const children = alternatives.map((nodes) => (nodes.length === 1 ? nodes[0]! : group('all', nodes)))
  return { root: { ...EMPTY_ROOT, op: 'any', children }, unmatched }
}

/** What the clauses of a sentence share. */
interface Compiling {
  newId: (prefix: string) => string
  cutsLeft: number
}

function compileClause(given: string, compiling: Compiling, unmatched: string[]): ConditionNode[] {
  const { newId } = compiling
  const clause = given.trim()
  if (!clause) return []
  const ready = findReady(clause)
  if (ready) return [{ ...ready, id: newId('c') }]
  const fallen = compileFall(clause, newId)
  if (fallen) return [fallen]
  const read = readClause(clause)
  const negations = read?.rest.match(NOT) ?? []
  const isNegated = negations.length > 0
  const rest = read ? sayingOf(read.rest.replaceAll(NOT, ' ')) : ''
  // A number that is left belongs to something that was not understood: "亏损超过5%的持仓". So may a "not" beside other words.
  if (!read || /\d/.test(read.rest) || negations.length > 1 || (isNegated && rest)) {
    const parts = compileParts(clause, compiling)
    if (parts) return parts
    if (sayingOf(clause)) unmatched.push(clause)
    return []
  }
  if (rest) unmatched.push(rest)
  const { field, op, operands, args } = read
  const leaf: ConditionLeaf = {
    id: newId('c'),
    field: { id: field.id, args: parametersOf(field, { args }) },
    op: isNegated ? (OPPOSITES[op] ?? op) : op,
    ...resetOperands(undefined, op),
    ...operands,
    disabled: false,
  }
  if (!isNegated || OPPOSITES[op]) return [leaf]
  return [{ ...EMPTY_ROOT, id: newId('g'), op: 'not', children: [leaf] }]
}

/** The words of a text that ask for something. Empty when none does. */
function sayingOf(text: string): string {
  const words = text.replaceAll(FILLERS, ' ').replaceAll(/\s+/g, ' ').trim()
  return SAYS_SOMETHING.test(words.replaceAll(' ', '')) ? words : ''
}

/** "跌幅超过3%": a change below −3 %. Undefined for anything else, such as a fall of less than 3 %, which may be a rise. */
function compileFall(clause: string, newId: (prefix: string) => string): ConditionLeaf | undefined {
  const fall = FALLS.find(([words]) => words.test(clause))
  const read = fall && readClause(clause.replace(...fall))
  const op = read && MIRRORED[read.op]
  if (!op || sayingOf(read.rest) || read.rest.search(NOT) >= 0) return undefined
  const { field, args, operands } = read
  const { value, range } = operands
  const mirrored = range
    ? { value: null, range: [-range[1], -range[0]] as [number, number] }
    : typeof value === 'number' && value > 0 && { value: -value }
  if (!mirrored) return undefined
  const ref = { id: field.id, args: parametersOf(field, { args }) }
  return { id: newId('c'), field: ref, op, ...resetOperands(undefined, op), ...mirrored, disabled: false }
}

/** Each with the name of the figure that is then negative. */
const FALLS: [words: RegExp, name: string][] = [
  [/浮亏|浮虧|持仓亏损|持股虧損/, '持仓盈亏'],
  [/(?<![涨漲])跌幅|下跌(?:了)?|下落率|하락률|\b(?:fell|fallen|dropped)\b(?:\s+by)?/i, '涨幅'],
]
const MIRRORED: Partial<Record<ConditionOp, ConditionOp>> = { gt: 'lt', gte: 'lte', between: 'between' }

/** "换手率大于3%的半导体股票" holds two conditions without a word between them. Undefined when a part can't be read. */
function compileParts(clause: string, compiling: Compiling): ConditionNode[] | undefined {
  const mentions = findMentions(clause)
  if (mentions.length > MOST_MENTIONS) return undefined
  for (const { start } of mentions.slice(1)) {
    if (compiling.cutsLeft-- <= 0) return undefined
    const before = clause.slice(0, start).replace(ENDS_WITH_NOT, '')
    // Nobody knows how far an earlier "not" reaches: "不要跌停的银行股" may still want banks, or may not.
    if (isDenying(before)) return undefined
    const unmatched: string[] = []
    const parts = [before, clause.slice(before.length)].map((part) => compileClause(part, compiling, unmatched))
    if (unmatched.length === 0 && parts.every((nodes) => nodes.length > 0)) return parts.flat()
  }
  return undefined
}

/** Whether a "not" is left beside the names of the fields and comparisons such as "不低于". */
function isDenying(text: string): boolean {
  const open = COMPARISONS.reduce((rest, [, words]) => rest.replace(words, ' '), without(text, findMentions(text)))
  return open.search(NOT) >= 0
}

/** The one-click conditions of the catalogue are known by their labels. */
function findReady(clause: string): ConditionLeaf | undefined {
  const bare = (words: string) => words.replaceAll(/\s/g, '').toLowerCase()
  for (const language of LANGUAGES) {
    const found = describeCatalog(language).quick.find(({ label }) => bare(label) === bare(clause))
    if (found) return found.leaf
  }
  return undefined
}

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

interface ReadClause {
  field: CanvasField
  args: number[]
  op: ConditionOp
  operands: Partial<Operands>
  /** What is left of the clause. */
  rest: string
}

function readClause(clause: string): ReadClause | undefined {
  // All figures are those of the canvas's own day.
  if (ANOTHER_DAY.test(clause)) return undefined
  const mentions = findMentions(clause)
  const [first] = mentions
  if (!first) return undefined
  // What is looked for in a name may itself be the name of a board.
  const words = first.field.kind === 'text' ? HOLDS_WORDS.exec(clause)?.[1]?.trim() : undefined
  if (words) {
    const rest = without(clause.slice(0, clause.search(HOLDS_WORDS)), [first])
    return { field: first.field, args: [], op: 'keywordAny', operands: { value: [words] }, rest }
  }
  const named = mentions.filter(({ value }) => value !== undefined)
  const numbers = mentions.filter(({ field }) => field.kind === 'number' || field.kind === 'percent')
  const { field } = first
  // One condition can't say more than this, and the rest must not be lost.
  const telling = mentions.filter((mention) => !isPlainNoun(mention))
  const isOne =
    numbers.length > 0
      ? numbers.length <= 2 && telling.length === numbers.length
      : telling.every((mention) => mention.field === telling[0]!.field)
  if (!isOne) return undefined
  if (named.length > 0 && numbers.length === 0) return readNames(clause, named, mentions)
  if (numbers.length > 0) return readComparison(clause, numbers, mentions)
  if (field.kind === 'flag') return { field, args: [], op: 'isTrue', operands: {}, rest: without(clause, mentions) }
  if (field.kind === 'event') {
    const days = WITHIN_DAYS.exec(clause)
    const value = Math.min(250, Number(days?.[1] ?? days?.[2] ?? 1) || 1)
    const isAhead = field.isAnnounced === true && AHEAD.test(clause)
    const rest = without(clause, mentions).replace(WITHIN_DAYS, '').replace(AHEAD, '')
    return { field, args: [], op: isAhead ? 'withinNext' : 'withinPast', operands: { value }, rest }
  }
  return undefined
}

/** "Industry" and "concept" by themselves ask for nothing. */
function isPlainNoun({ field, value }: Mention): boolean {
  return value === undefined && (field.kind === 'category' || field.kind === 'state' || field.kind === 'text')
}

function readNames(clause: string, named: readonly Mention[], mentions: readonly Mention[]): ReadClause | undefined {
  const { field, value: first } = named[0]!
  // "半导体不是银行" and "除去银行的半导体" deny only one of their names.
  const between = named.slice(1).map(({ start }, index) => clause.slice(named[index]!.end, start))
  if (isDenying(clause) && !between.every((words) => NAMES_JOINT.test(words))) return undefined
  const days = field.id === 'limitState' && first === 'up' ? WITHIN_DAYS.exec(clause) : null
  if (days) {
    const value = Math.min(250, Number(days[1] ?? days[2]) || 1)
    const rest = without(clause, mentions).replace(WITHIN_DAYS, '')
    return { field: LIMIT_UP, args: [], op: 'withinPast', operands: { value }, rest }
  }
  const values = named.filter((other) => other.field === field).map(({ value }) => value!)
  const op = field.kind === 'state' ? 'stateIn' : field.kind === 'category' && field.isMany ? 'containsAny' : 'in'
  return { field, args: [], op, operands: { value: [...new Set(values)] }, rest: without(clause, mentions) }
}

function readComparison(
  clause: string,
  numbers: readonly Mention[],
  mentions: readonly Mention[],
): ReadClause | undefined {
  let [left, right] = numbers as [Mention, Mention | undefined]
  let open = without(clause, mentions)
  if (LONG_SPAN.test(open)) return undefined
  const ranked = RANKED.exec(open)
  if (ranked && !right) {
    const place = Number(ranked[1] ?? ranked[3])
    const isPart = /[%％]/.test(ranked[2] ?? ranked[4] ?? '')
    const rank = isPart
      ? ({ within: 'market', top: null, pct: 100 - Math.min(100, place) } as const)
      : ({ within: 'market', top: Math.min(500, Math.max(1, place)), pct: null } as const)
    const rest = open.replace(RANKED, '')
    return { field: left.field, args: left.args, op: isPart ? 'gte' : 'lte', operands: { value: null, rank }, rest }
  }
  const found = COMPARISONS.find(([, words]) => words.test(open))
  if (!found) {
    const range = readRange(open, left.field)
    return range && { field: left.field, args: left.args, ...range }
  }
  const [op, words] = found
  const range = op === 'crossUp' || op === 'crossDown' ? undefined : readRange(open, left.field)
  if (range) return { field: left.field, args: left.args, ...range, rest: range.rest.replace(words, '') }
  open = open.replace(words, '')
  // "MACD DIF crosses up" means its signal line, and "above the 20-day average" the price.
  const isCross = op === 'crossUp' || op === 'crossDown'
  if (!right && isPriceLine(left.field) && open.search(NUMBER) < 0) {
    right = left
    left = { ...left, field: PRICE, args: [] }
  }
  const times = TIMES.exec(open)
  const scale = times ? Number(times[1] ?? times[2] ?? 2) : 1
  const seq = isCross ? ({ kind: 'within', n: 3, k: null } as const) : null
  // "volume above its 5-day average" names the average of prices, and means that of the volume.
  const isOwnAverage = right?.field === AVERAGE && !isPrice(left.field)
  if (right && !isOwnAverage) {
    const { field, args } = right
    const rest = open.replace(TIMES, '')
    if (rest.search(NUMBER) >= 0) return undefined
    const rhs = {
      mode: 'field',
      field: { id: field.id, args: parametersOf(field, { args }) },
      n: null,
      scale,
      offset: 0,
    } as const
    return {
      field: left.field,
      args: left.args,
      op,
      operands: { value: null, rhs, seq },
      rest,
    }
  }
  const own = OWN_AVERAGE.exec(open)
  const [days = own && Number(own[1] ?? own[2])] = isOwnAverage ? parametersOf(AVERAGE, right!) : []
  if (isOwnAverage && (isCross || isMemberField(left.field))) return undefined
  if (days && !isMemberField(left.field)) {
    const n = Math.min(250, Math.max(1, days))
    const rhs = { mode: 'selfAvg', field: null, n, scale, offset: 0 } as const
    const rest = open.replace(OWN_AVERAGE, '').replace(TIMES, '')
    // It belongs to another condition.
    if (rest.search(NUMBER) >= 0) return undefined
    return { field: left.field, args: left.args, op, operands: { value: null, rhs, seq }, rest }
  }
  const [value, ...others] = valuesIn(open, left.field)
  if (value === undefined || others.length > 0) return undefined
  return { field: left.field, args: left.args, op, operands: { value, seq }, rest: open.replaceAll(NUMBER, '') }
}

const PRICE = findCanvasField('price')!
const AVERAGE = findCanvasField('ma')!
const LIMIT_UP = findCanvasField('limitUpEvent')!

/** A line that lies among the prices on the chart, such as an average. */
function isPriceLine(field: CanvasField): boolean {
  return field !== PRICE && isPrice(field)
}

function isPrice(field: CanvasField): boolean {
  return 'isPrice' in field && field.isPrice === true
}

function readRange(open: string, field: CanvasField): Pick<ReadClause, 'op' | 'operands' | 'rest'> | undefined {
  const plain = open.replaceAll(/(\d[%％]?)\s*-\s*(?=\d)/g, '$1~')
  if (!BETWEEN.test(plain)) return undefined
  const [low, high, ...others] = valuesIn(plain, field)
  if (low === undefined || high === undefined || others.length > 0) return undefined
  const rest = plain.replaceAll(NUMBER, '').replace(BETWEEN, '').replace(BETWEEN, '')
  return { op: 'between', operands: { value: null, range: [Math.min(low, high), Math.max(low, high)] }, rest }
}

/** In the field's own unit: "市值大于 100 亿" means 100, since market values are told in hundred millions. */
function valuesIn(open: string, field: CanvasField): number[] {
  const isInYi = field.unit === HUNDRED_MILLION
  return [...open.matchAll(NUMBER)].map(([, digits, unit = '']) => {
    const value = Number(digits!.replaceAll(',', '').replace('−', '-'))
    const scale = SCALES[unit.toLowerCase()]
    return isInYi && scale ? (value * scale) / YI : value * (scale ?? 1)
  })
}
