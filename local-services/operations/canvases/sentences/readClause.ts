// Reads one clause as one condition.
import {
  findCanvasField,
  isMemberField,
  parametersOf,
  type CanvasField,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import {
  OPERAND_LIMITS,
  type ConditionOp,
  type ConditionRank,
  type Operands,
} from '#packages/core/canvas/conditions.ts'
import { measureOf, readAmounts, TAKEN } from './amounts.ts'
import { COMPARISONS, findMentions, NOT, without, type Mention } from './vocabulary.ts'

/**
 * The condition and the words no step has used up. Each reader below has to take out of `rest`
 * only what it has turned into `op`, `operands` or another field, so that unread words stay
 * visible there.
 */
export interface ReadClause {
  field: CanvasField
  args: number[]
  op: ConditionOp
  operands: Partial<Operands>
  /** What is left of the clause. */
  rest: string
  /** The words for the figure that is compared. */
  subject?: string
  /**
   * Copied from the mention by `readFigures`; names, flags and events leave it undefined. The
   * operands already have their sign turned.
   */
  isFall?: boolean | undefined
}

/**
 * The count is in the first group for Chinese and Japanese, in the second for English, so readers
 * need `days[1] ?? days[2]`.
 */
const WITHIN_DAYS =
  /(?:近|最近|过去|過去)?\s*(\d{1,3})\s*个?(?:交易日|日|天)(?:以?内)?|(?:within|last|past|next)\s*(\d{1,3})\s*days?/i
/** "5 日均量": the volume's own average. */
const OWN_AVERAGE = /(\d{1,3})\s*(?:[日天]的?(?:平均成交量|平均|均量|均值)|일 ?평균)|(\d{1,3})-day (?:volume )?average/i
/**
 * "Twice" and "double" match without a group, which `takeTimes` reads as 2.
 */
const TIMES = /(\d+(?:\.\d+)?)\s*(?:倍|times|배)|twice|double/i
/** "有分红的股票" are not those alone that go ex-dividend today. */
const PAYS_DIVIDEND = /分红|(?<!ex-?)\bdividend/i
/** "站上所有均线" asks for more than one line. */
const EVERY = /(?:所有|全部|\ball|\bevery|すべて|全て|모든)(?:\s*(?:的|の|of|the|its|their|moving))*\s*$/i
const HOLDS_WORDS = /(?:包含|含有?|带有?|有|contains?|includes?)\s*["'“]?([^"'”]+)/i
/** Whose name it is, as in "名称包含银行的股票". */
const NAMED_ONES = /的(?:公司|企业)?$|的?(?:股票|个股)$/
/** What may stand between names that are denied together. */
const NAMES_JOINT = /^\s*(?:和|及|与|跟|and|や|と|및|와|과)?\s*$/i
const AHEAD = /未来|接下来|即?将|next|(?:up)?coming|今[后後]|앞으로/i

/**
 * These ids have to exist in the catalogue. Some of these fields are compared with a mention's
 * field by `===`, so both lookups must yield the same object.
 */
const PRICE = findCanvasField('price')!
const AVERAGE = findCanvasField('ma')!
const LIMIT_UP = findCanvasField('limitUpEvent')!
const FROM_HIGH = findCanvasField('fromHigh')!
const TURNOVER_RATE = findCanvasField('turnoverRate')!

/** Undefined unless the clause names one condition. */
export function readClause(clause: string): ReadClause | undefined {
  const mentions = findMentions(clause)
  const [first] = mentions
  if (!first) return undefined
  // What is looked for in a name may itself be the name of a board.
  const words = first.field.kind === 'text' ? HOLDS_WORDS.exec(clause)?.[1]?.trim().replace(NAMED_ONES, '') : undefined
  if (words) {
    // The words sought may hold mentions of their own. The clause is cut before the verb, so only
    // the first mention still has a place in it.
    const rest = without(clause.slice(0, clause.search(HOLDS_WORDS)), [first])
    return { field: first.field, args: [], op: 'keywordAny', operands: { value: [words] }, rest }
  }
  // "含有银行的名称" asks for a word, and for no industry.
  if (mentions.some(({ field }) => field.kind === 'text') && HOLDS_WORDS.test(clause)) return undefined
  const numbers = mentions.filter(({ field }) => field.kind === 'number' || field.kind === 'percent')
  // One condition can't say more than this, and the rest must not be lost.
  const telling = mentions.filter((mention) => !isPlainNoun(mention))
  // A figure beside a name, a flag or an event would be two conditions, as would three figures, so
  // such clauses are refused. A plain noun beside a figure does no harm.
  if (numbers.length > 0) {
    return numbers.length <= 2 && telling.length === numbers.length
      ? readFigures(clause, numbers as [Mention, Mention?], mentions)
      : undefined
  }
  // With plain nouns alone this list is empty and passes, but they have no value and are neither
  // flag nor event, so they end as undefined further down.
  if (!telling.every(({ field }) => field === telling[0]!.field)) return undefined
  const named = mentions.filter(({ value }) => value !== undefined)
  if (named.length > 0) return readNames(clause, named, mentions)
  const { field } = first
  if (field.kind === 'flag') return { field, args: [], op: 'isTrue', operands: {}, rest: without(clause, mentions) }
  if (field.kind !== 'event') return undefined
  const days = WITHIN_DAYS.exec(clause)
  const isAhead = field.isAnnounced === true && AHEAD.test(clause)
  if (!days && !isAhead && PAYS_DIVIDEND.test(clause)) return undefined
  // "近5日" gives 5 and "近300日" is cut to 250. No number, or a 0, gives 1.
  const value = Math.min(250, Number(days?.[1] ?? days?.[2] ?? 1) || 1)
  const rest = without(clause, mentions).replace(WITHIN_DAYS, '').replace(AHEAD, '')
  return { field, args: [], op: isAhead ? 'withinNext' : 'withinPast', operands: { value }, rest }
}

/** "Industry" and "concept" by themselves ask for nothing. */
function isPlainNoun({ field, value }: Mention): boolean {
  return value === undefined && (field.kind === 'category' || field.kind === 'state' || field.kind === 'text')
}

/**
 * Expects at least one name, all of the same field, which `readClause` has checked. The first one
 * can therefore speak for the field of all.
 */
function readNames(clause: string, named: readonly Mention[], mentions: readonly Mention[]): ReadClause | undefined {
  const { field, value: first } = named[0]!
  const open = without(clause, mentions)
  // "半导体不是银行" and "除去银行的半导体" deny only one of their names.
  const between = named.slice(1).map(({ start }, index) => clause.slice(named[index]!.end, start))
  // `NOT` is a global expression. `search` starts at the beginning each time, while `test` would
  // go on from its last match.
  if (open.search(NOT) >= 0 && !between.every((words) => NAMES_JOINT.test(words))) return undefined
  // `stateIn` has no place for a number of days, so "近5日涨停" is asked of the limit-up event
  // instead.
  const days = field.id === 'limitState' && first === 'up' ? WITHIN_DAYS.exec(clause) : null
  if (days) {
    const value = Math.min(250, Number(days[1] ?? days[2]) || 1)
    return { field: LIMIT_UP, args: [], op: 'withinPast', operands: { value }, rest: open.replace(WITHIN_DAYS, '') }
  }
  const values = named.map(({ value }) => value!)
  const op = field.kind === 'state' ? 'stateIn' : field.kind === 'category' && field.isMany ? 'containsAny' : 'in'
  // Two words may stand for one value, such as a name in two languages, and the value is then
  // listed once.
  return { field, args: [], op, operands: { value: [...new Set(values)] }, rest: open }
}

/**
 * Two figures are compared with each other. For one, the readers are tried in turn and the first
 * that understands it wins: ranks and averages come before plain numbers because they hold digits
 * of their own, and a bare move comes last.
 */
function readFigures(
  clause: string,
  [left, right]: readonly [Mention, Mention?],
  mentions: readonly Mention[],
): ReadClause | undefined {
  const { field, args, isFall } = left
  if ([left, right].some((line) => line?.field === AVERAGE && EVERY.test(clause.slice(0, line.start)))) return undefined
  const subject = clause.slice(left.start, left.end)
  const open = without(clause, mentions)
  const read = right
    ? compareWith(right, left, findBetween(clause, left, right))
    : (readRank(open, left) ??
      compareWithAverage(open, left) ??
      compareWithLine(clause, left) ??
      compareWithNumber(open, left, subject) ??
      readMove(open, left))
  // `read` is spread last, since it may replace the field: "站上60日均线" names the average but is a
  // condition on the price.
  return read && { field, args, isFall, subject, ...read }
}

type ReadComparison = Pick<ReadClause, 'op' | 'operands' | 'rest'> & Partial<Pick<ReadClause, 'field' | 'args'>>

interface FoundComparison {
  op: ConditionOp
  rest: string
}

/**
 * Crossings and "equal" have no side, so a second comparison is never merged into them.
 */
const SIDES: Partial<Record<ConditionOp, 'above' | 'below'>> = { gt: 'above', gte: 'above', lt: 'below', lte: 'below' }

/**
 * The order of `COMPARISONS` decides, not the place in the text. In "超过5%以上" the "以上" is found
 * first and gives `gte`; "超过" lies on the same side and is dropped too. A second comparison of the
 * other side stays in `rest`.
 */
function findComparison(text: string): FoundComparison | undefined {
  const found = COMPARISONS.find(([, words]) => words.test(text))
  if (!found) return undefined
  const [op, words] = found
  const rest = text.replace(words, ' ')
  // "超过5%以上" and "站在20日线上方" say it twice.
  const again = SIDES[op] && findComparison(rest)
  return again && SIDES[again.op] === SIDES[op] ? { op, rest: again.rest } : { op, rest }
}

/** The words for a comparison that stand behind both of its sides. */
const BEHIND = /^\s*(?:在|位于|处于|が|は|も|이|가|은|는|보다)\s*$/

/** Of "跌破20日线和60日线", which compares neither with the other, nothing. */
function findBetween(clause: string, left: Mention, right: Mention): FoundComparison | undefined {
  // The words before, between and behind the two mentions. A comparison between them wins; one
  // behind them counts only if nothing but a particle or "在" parts them, as in "股价在20日线上方".
  const parts = [clause.slice(0, left.start), clause.slice(left.end, right.start), clause.slice(right.end)] as const
  const found = findComparison(parts[1])
  if (found) return { op: found.op, rest: [parts[0], found.rest, parts[2]].join(' ') }
  const behind = BEHIND.test(parts[1]) ? findComparison(parts[2]) : undefined
  // "보다" belongs to the comparison and is no filler of `sayingOf`, so it would otherwise look like
  // an unread word.
  return behind && { op: behind.op, rest: [parts[0], parts[1].replace('보다', ''), behind.rest].join(' ') }
}

/** A crossing may be some days old. */
const seqOf = (op: ConditionOp) => (isCrossing(op) ? ({ kind: 'within', n: 3, k: null } as const) : null)
const isCrossing = (op: ConditionOp) => op === 'crossUp' || op === 'crossDown'

/**
 * `left` is the side that the condition is about, though it comes second here. Falls are refused,
 * since the sign of the right side isn't turned here.
 */
function compareWith(right: Mention, left: Mention, found: FoundComparison | undefined): ReadComparison | undefined {
  if (!found || left.isFall || right.isFall) return undefined
  // "Volume above its 5-day average" names the average of prices, and means that of the volume.
  if (right.field === AVERAGE && measureOf(left.field) !== 'price') {
    return compareWithOwnAverage(left, parametersOf(AVERAGE, right)[0]!, found)
  }
  // Figures of different measures, such as a price and a volume, can't be compared.
  if (measureOf(left.field) !== measureOf(right.field)) return undefined
  const { scale, rest } = takeTimes(found.rest)
  const field = { id: right.field.id, args: parametersOf(right.field, right) }
  const rhs = { mode: 'field', field, n: null, scale, offset: 0 } as const
  return { op: found.op, operands: { value: null, rhs, seq: seqOf(found.op) }, rest }
}

/**
 * An open text of "大于5日均量的2倍" gives `gt` with 5 days and a scale of 2. The average is taken out
 * first, so that its digits don't stay in the rest.
 */
function compareWithAverage(open: string, left: Mention): ReadComparison | undefined {
  const own = OWN_AVERAGE.exec(open)
  const found = own && findComparison(open.replace(OWN_AVERAGE, ' '))
  return found ? compareWithOwnAverage(left, Number(own[1] ?? own[2]), found) : undefined
}

function compareWithOwnAverage(
  { field, isFall }: Mention,
  days: number,
  { op, rest: said }: FoundComparison,
): ReadComparison | undefined {
  // Neither a fall, a crossing nor a field of the user's own, such as the holdings, is compared
  // with its own average.
  if (isFall || isCrossing(op) || isMemberField(field)) return undefined
  const { scale, rest } = takeTimes(said)
  // Held between 1 and 250 days: 0 becomes 1, and 300 becomes 250.
  const n = Math.min(250, Math.max(1, days))
  return { op, operands: { value: null, rhs: { mode: 'selfAvg', field: null, n, scale, offset: 0 } }, rest }
}

function takeTimes(text: string): { scale: number; rest: string } {
  const times = TIMES.exec(text)
  return { scale: times ? Number(times[1] ?? 2) : 1, rest: text.replace(TIMES, ' ') }
}

/** These stand behind a line in Chinese, while "20日线大于" would begin a comparison of the line itself. */
const PLACED_BEHIND = /[上下]方|之[上下]|以[上下]|[\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** "站上60日均线" and "above the 20-day average" mean the price. */
function compareWithLine(clause: string, line: Mention): ReadComparison | undefined {
  // The price is the left side here, so it can't be the line as well.
  if (line.field === PRICE || measureOf(line.field) !== 'price') return undefined
  const [before, behind] = [clause.slice(0, line.start), clause.slice(line.end)]
  if (!findComparison(before) && !PLACED_BEHIND.test(behind)) return undefined
  const found = findComparison(`${before} ${behind}`)
  // A digit that is left belongs to a comparison with a number, which is tried next.
  if (!found || /\d/.test(found.rest)) return undefined
  const price = { field: PRICE, args: [] }
  // The line stands in for both sides: as it is on the right, and with its field changed to the
  // price on the left.
  const compared = compareWith(line, { ...line, ...price }, found)
  return compared && { ...price, ...compared }
}

/**
 * Crossings and "equal" are missing, so a clause that needs its sign turned is refused with them.
 */
const MIRRORED: Partial<Record<ConditionOp, ConditionOp>> = { gt: 'lt', gte: 'lte', lt: 'gt', lte: 'gte' }

function compareWithNumber(
  open: string,
  { field: named, isFall }: Mention,
  subject: string,
): ReadComparison | undefined {
  // "Turnover above 10%"
  const field = /^turnover$/i.test(subject) && /\d\s*%/.test(open) ? TURNOVER_RATE : named
  const amounts = readAmounts(open, field)
  if (!amounts) return undefined
  const { values, rest: said } = amounts
  // Set only if the field has changed, so that `readFigures` otherwise keeps the named one.
  const own = field === named ? {} : { field }
  const [low, high] = values
  // A distance from the highest price is told below zero, and asked for above it: "距一年高点不超过10%".
  const isMirrored = isFall || (field === FROM_HIGH && low > 0)
  if (high !== undefined) {
    // Turning the signs also swaps the ends: a fall of 3 to 5 % is a change from −5 to −3.
    const range: [number, number] = isMirrored ? [-high, -low] : [low, high]
    return { ...own, op: 'between', operands: { value: null, range }, rest: said.replace(TAKEN, ' ') }
  }
  const found = findComparison(said)
  if (!found) return undefined
  const { op } = found
  const rest = found.rest.replace(TAKEN, ' ')
  if (!isMirrored) return { ...own, op, operands: { value: low, seq: seqOf(op) }, rest }
  // A fall of less than 3 % may be a rise.
  if (!MIRRORED[op] || (isFall && (low <= 0 || SIDES[op] === 'below'))) return undefined
  // "跌幅超过3%" turns from `gt` 3 into `lt` −3, and a distance from the high of at most 10 % from
  // `lte` 10 into `gte` −10.
  return { ...own, op: MIRRORED[op], operands: { value: -low }, rest }
}

/** "上涨" alone means any rise. */
function readMove(open: string, { isMove, isFall }: Mention): ReadComparison | undefined {
  // With a digit or a comparison left over, the clause says more than "any rise", and reading it
  // as one would lose that.
  return isMove && !/\d/.test(open) && !findComparison(open)
    ? { op: isFall ? 'lt' : 'gt', operands: { value: 0 }, rest: open }
    : undefined
}

/**
 * A number before a unit of time is no place, as in "前5日". The `\d` in the lookahead keeps "前10日"
 * from matching as "前1".
 */
const PLACES = String.raw`\s*(\d{1,3})(?!\d|\s*(?:个?(?:交易)?[天日周月年]|days?|weeks?|일))\s*(%|[只档名家支社]|銘柄|종목|개(?!월))?`
/**
 * The first group of both expressions below. `readRank` takes industry, digits and unit by
 * position, so any further group has to be non-capturing.
 */
const IN_INDUSTRY = String.raw`(业?内|within (?:their|its) industry)?\s*`
const HIGHEST = new RegExp(
  String.raw`${IN_INDUSTRY}(?:(?:排名)?前|最[大高多]的?|\btop|\bhighest|\blargest|上位|상위)${PLACES}`,
  'i',
)
const LOWEST = new RegExp(
  String.raw`${IN_INDUSTRY}(?:(?:排名)?后|最[小低少]的?|\bbottom|\blowest|\bsmallest|下位|하위)${PLACES}`,
  'i',
)

/**
 * Tried before the other readers of a single figure, and undefined without words for either end.
 * If both ends are named, the highest wins.
 */
function readRank(open: string, { isFall = false }: Mention): ReadComparison | undefined {
  const highest = HIGHEST.exec(open)
  const found = highest ?? LOWEST.exec(open)
  if (!found) return undefined
  const [words, inIndustry, digits, unit] = found
  // The largest falls are the lowest changes, so "跌幅前10" asks for the last 10 and "跌幅后10" for the
  // first.
  const isLowest = (highest === null) !== isFall
  const place = Number(digits)
  const within = inIndustry ? 'industry' : 'market'
  const rest = open.replace(words, ' ')
  const ranked = (op: ConditionOp, rank: Omit<ConditionRank, 'within'>): ReadComparison => ({
    op,
    operands: { value: null, rank: { within, ...rank } },
    rest,
  })
  if (unit === '%') {
    const part = Math.min(100, place)
    // Percentages count from the bottom: "前10%" is `gte` 90, and "后10%" is `lte` 10.
    return isLowest ? ranked('lte', { top: null, pct: part }) : ranked('gte', { top: null, pct: 100 - part })
  }
  const top = Math.min(OPERAND_LIMITS.top, Math.max(1, place))
  // Places count from their own end, so the comparison is `lte` for both, and `isLast` tells which
  // end it is.
  return ranked('lte', { top, pct: null, ...(isLowest && { isLast: true }) })
}
