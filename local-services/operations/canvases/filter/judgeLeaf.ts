/*
 * Judges one condition for all stocks of a day at once and gives a verdict for each, in the order
 * of the day's table. judgeLeaf first looks for verdicts kept with the day, and judgeAnew
 * otherwise chooses the way by the kind of field. Numbers are read as whole lists and compared
 * with a typed bound, another field, an earlier value or a place in a ranking. A missing number
 * travels as NaN and ends as an unknown verdict, not as a no. Conditions on the market as a whole
 * go through judgeMarket, which compares a single figure by the same rules.
 */
import type { EventField, NumberField } from '#local-services/operations/agent/screener/fields/Field.ts'
import { placesAmong, type Values } from '#local-services/operations/agent/screener/placesAmong.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import {
  findCanvasField,
  isMarketField,
  isMemberField,
  parametersOf,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import type { MarketField } from '#local-services/operations/canvases/catalogue/marketFields.ts'
import type { MemberField } from '#local-services/operations/canvases/catalogue/memberFields.ts'
import type { Member } from '#local-services/operations/canvases/Member.ts'
import {
  CONDITION_OPS,
  OPERAND_LIMITS,
  timeframesOf,
  type ConditionLeaf,
  type ConditionOp,
  type ConditionRank,
  type ConditionRhs,
  type ConditionTimeframe,
  type FieldRef,
} from '#packages/core/canvas/conditions.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { NOW, type CanvasDay, type Moment } from './CanvasDay.ts'
import { combine, verdictOf, type Verdicts } from './verdicts.ts'

/** In UTF-16 units. A condition may list 200 long words, and its text would then take far more room than its verdicts. */
const MAX_KEY_LENGTH = 4000

/** For whom, and among whom, a filter's conditions are judged. */
export interface Judging {
  /** The user. */
  owner: string
  /**
   * Shared between users: its table keeps the figures and its verdicts the answers, so nothing of
   * a single member may be stored there.
   */
  day: CanvasDay
  member: Member
  /** The indexes of the stocks that have come this far. */
  entering: readonly number[]
}

/**
 * compare handles "between" and "outside" itself. An operator in neither place, such as a
 * crossing, makes the verdict unknown.
 */
const COMPARISONS: Partial<Record<ConditionOp, (value: number, bound: number) => boolean>> = {
  gt: (value, bound) => value > bound,
  gte: (value, bound) => value >= bound,
  lt: (value, bound) => value < bound,
  lte: (value, bound) => value <= bound,
  eq: (value, bound) => value === bound,
  ne: (value, bound) => value !== bound,
}

/** Undefined for a field that this service doesn't have, or not for stocks. */
export function judgeLeaf(leaf: ConditionLeaf, judging: Judging): Promise<Verdicts | undefined> | Verdicts | undefined {
  // These depend on the member or on what has entered. Kept under the key below, which names
  // neither, they would be given to others.
  if (!isAboutDayAlone(leaf)) return judgeAnew(leaf, judging)
  // None of these four changes a verdict, so the same question asked in two filters, under
  // different ids, shares one entry.
  const { id: _id, label: _label, role: _role, disabled: _disabled, ...asked } = leaf
  const key = JSON.stringify(asked)
  const { verdicts } = judging.day
  // Whoever changes one number asks everything else again.
  return (
    verdicts.get(key) ??
    judgeAnew(leaf, judging).then((judged) => {
      // Stored only once it is judged, so a failure leaves nothing behind. The caller gets the
      // same array that is kept and must not write to it.
      if (judged && key.length <= MAX_KEY_LENGTH) verdicts.set(key, judged)
      return judged
    })
  )
}

/** Then every user gets the same verdicts, whatever has entered. */
function isAboutDayAlone({ field, rhs, rank }: ConditionLeaf): boolean {
  // An id that isn't in the catalogue counts as not the member's. judgeAnew then returns undefined
  // for it, and nothing is stored.
  const isOfMember = (id: string | undefined) => {
    const own = id === undefined ? undefined : findCanvasField(id)
    return own !== undefined && isMemberField(own)
  }
  return rank?.within !== 'batch' && !isOfMember(field.id) && !isOfMember(rhs?.field?.id)
}

async function judgeAnew(leaf: ConditionLeaf, judging: Judging): Promise<Verdicts | undefined> {
  const field = findCanvasField(leaf.field.id)
  if (!field || isMarketField(field)) return undefined
  const { day, member } = judging
  const judgeEach = (holds: (stock: StockDay) => boolean | undefined) =>
    Uint8Array.from(day.table.stocks, (stock) => verdictOf(holds(stock)))
  // A value that isn't a list counts as nothing chosen.
  const chosen = Array.isArray(leaf.value) ? leaf.value : []

  if (isMemberField(field)) {
    if (field.kind !== 'flag') {
      // A member's numbers exist for the day only, so no other timeframe is asked for.
      return judgeNumber(leaf, judging, (ref, moment) => numbersOf(ref ?? leaf.field, judging, '1d', moment))
    }
    return judgeEach((stock) => (field.read(stock, member) as boolean) === (leaf.op === 'isTrue'))
  }
  switch (field.kind) {
    case 'number':
    case 'percent':
      return judgeTimeframes(leaf, field, judging)
    case 'category':
      return judgeEach((stock) => holdsNames(leaf.op, field.read(stock), chosen))
    case 'state':
      return judgeEach((stock) => {
        const state = field.read(stock)
        // A missing state is unknown, so a "not" around the condition doesn't turn it into a hit.
        return state === undefined ? undefined : chosen.includes(state)
      })
    case 'flag':
      return judgeEach((stock) => {
        const isSo = field.read(stock)
        return isSo === undefined ? undefined : isSo === (leaf.op === 'isTrue')
      })
    case 'text': {
      // Done once here and not again for each stock.
      const words = chosen.map((word) => word.toLowerCase())
      return judgeEach((stock) => holdsWords(leaf.op, field.read(stock), words))
    }
    case 'event':
      return judgeEvent(leaf, field, judging)
  }
}

/** Whether the market itself fulfils a gate's condition, and with which value. */
export async function judgeMarket(
  leaf: ConditionLeaf,
  { owner, day }: Judging,
): Promise<{ holds: boolean | undefined; value: number; field: MarketField } | undefined> {
  const field = findCanvasField(leaf.field.id)
  // filterStocks takes undefined as not fulfilled, so such a condition closes the gate.
  if (!field || !isMarketField(field)) return undefined
  const parameters = parametersOf(field, leaf.field)
  const value = await day.marketNumber(owner, { field, parameters })
  const bound = await boundOf(leaf, async (rhs) => {
    // Without a field of its own the right side means the same figure at another moment, so it
    // keeps the same parameters too.
    const other = rhs.field ? findCanvasField(rhs.field.id) : field
    // A stock's field has no single value for the market. NaN leaves the condition undecided.
    if (!other || !isMarketField(other)) return NaN
    const asked = { field: other, parameters: rhs.field ? parametersOf(other, rhs.field) : parameters }
    return day.marketNumber(owner, asked, momentOf(rhs))
  })
  return { holds: compare(leaf, value, bound), value, field }
}

async function judgeTimeframes(leaf: ConditionLeaf, field: NumberField, judging: Judging): Promise<Verdicts> {
  // Without a line a field is known for the day only, so the timeframes asked for are passed over.
  const timeframes = field.line ? timeframesOf(leaf.field) : (['1d'] as const)
  const verdicts: Verdicts[] = []
  for (const timeframe of timeframes) {
    // A crossing needs a line. Without one it goes to judgeNumber, where no comparison exists for
    // it and each verdict becomes unknown.
    const judged =
      CONDITION_OPS[leaf.op] === 'cross' && field.line
        ? await judgeCross(leaf, { ...field, line: field.line }, judging, timeframe)
        : await judgeNumber(leaf, judging, (ref, moment) => numbersOf(ref ?? leaf.field, judging, timeframe, moment))
    verdicts.push(judged)
  }
  // With days and weeks asked for and tfK 1, a hit in either is enough. Otherwise both must hold.
  return leaf.tfMode === 'atLeast' ? combine('atLeast', verdicts, leaf.tfK) : combine('all', verdicts)
}

/** Reads the condition's own field when no other is named. */
type ReadNumbers = (ref: Pick<FieldRef, 'id' | 'args'> | null, moment: Moment) => Promise<Values> | Values

async function judgeNumber(leaf: ConditionLeaf, judging: Judging, read: ReadNumbers): Promise<Verdicts> {
  const values = await read(null, NOW)
  if (leaf.rank) {
    const { top, pct } = leaf.rank
    // From here the place is compared and not the value: "lte" with top 10 holds for places 1 to
    // 10. When top is null, pct must be set.
    const places = rank(values, leaf.rank, leaf.op, judging)
    return Uint8Array.from(places, (place) => verdictOf(compare(leaf, place, top ?? pct!)))
  }
  const bounds = await boundsOf(leaf, read)
  // Only a typed bound has digits to go by. Against another field the exact values are compared.
  const isTyped = !leaf.rhs && findCanvasField(leaf.field.id)?.kind === 'percent'
  // A range gives two numbers and a single value one. Anything that isn't a finite number drops
  // out.
  const typed = [leaf.range ?? leaf.value].flat().filter(isFiniteNumber)
  const rounded = isTyped ? roundedPercentFor(typed) : (value: number) => value
  return Uint8Array.from(values, (value, index) => verdictOf(compare(leaf, rounded(value), bounds(index))))
}

async function boundsOf({ rhs, value }: ConditionLeaf, read: ReadNumbers): Promise<(index: number) => number> {
  if (!rhs) return () => (isFiniteNumber(value) ? value : NaN)
  // The field hasn't been chosen yet. Reading on with null would compare the condition's own field
  // with itself.
  if (rhs.mode === 'field' && !rhs.field) return () => NaN
  const others = await read(rhs.field, momentOf(rhs))
  // A missing value stays NaN through the sum. With scale 2 and offset 1, another value of 10
  // gives a bound of 21.
  return (index) => others[index]! * rhs.scale + rhs.offset
}

/**
 * The counterpart of boundsOf for the market, with one number in place of one for each stock.
 */
async function boundOf({ rhs, value }: ConditionLeaf, read: (rhs: ConditionRhs) => Promise<number>): Promise<number> {
  if (!rhs) return isFiniteNumber(value) ? value : NaN
  if (rhs.mode === 'field' && !rhs.field) return NaN
  return (await read(rhs)) * rhs.scale + rhs.offset
}

/** Undefined when a value is missing, on either side. */
function compare({ op, range }: ConditionLeaf, value: number, bound: number): boolean | undefined {
  // Has to come first: comparisons with NaN are false, so "outside" would otherwise hold for a
  // missing value.
  if (Number.isNaN(value)) return undefined
  if (op === 'between' || op === 'outside') {
    if (!range) return undefined
    // Both ends belong to the range. For 5 to 10, a value of 10 is between and not outside.
    return (value >= range[0] && value <= range[1]) === (op === 'between')
  }
  return Number.isNaN(bound) ? undefined : COMPARISONS[op]?.(value, bound)
}

function rank(
  values: Values,
  { within, top, isLast }: ConditionRank,
  op: ConditionOp,
  { day, entering }: Judging,
): Values {
  // A batch is one group of what has entered. The other groups come from the whole table, whatever
  // has entered.
  const groups = within === 'batch' ? [entering] : day.table.groupsBy(within)
  // Of several concepts, that one counts in which the stock comes closer to what is asked for.
  const better = op === 'gt' || op === 'gte' ? Math.max : Math.min
  // The highest value comes first, so turning the signs puts the lowest first: 3, 1, 2 become -3,
  // -1, -2, and the 1 leads. NaN stays NaN.
  const ranked = isLast ? values.map((value) => -value) : values
  return placesAmong(ranked, groups, top === null ? 'percent' : 'position', better)
}

export function numbersOf(
  ref: Pick<FieldRef, 'id' | 'args'>,
  judging: Judging,
  timeframe: ConditionTimeframe,
  moment: Moment,
): Promise<Values> | Values {
  const { owner, day } = judging
  const field = findCanvasField(ref.id)
  if (field && isMemberField(field) && field.kind !== 'flag') return memberNumbers(field, judging, moment)
  // Whatever has no numbers for stocks still gets a list of full length, all missing, so callers
  // can go by index without checking.
  if (!field || isMarketField(field) || (field.kind !== 'number' && field.kind !== 'percent') || isMemberField(field)) {
    return new Float64Array(day.table.stocks.length).fill(NaN)
  }
  return day.numbers(owner, { field, parameters: parametersOf(field, ref) }, field.line ? timeframe : '1d', moment)
}

/** The figures of a user belong to no other, so nothing keeps them. Their earlier values are not known. */
function memberNumbers(field: MemberField, { day, member }: Judging, { mode }: Moment): Values {
  // For an average or an earlier bar all values are missing, so such a condition stays unknown.
  const read = (stock: StockDay) => (mode === 'now' ? Number(field.read(stock, member) ?? NaN) : NaN)
  return Float64Array.from(day.table.stocks, read)
}

function momentOf({ mode, n }: ConditionRhs): Moment {
  // Another field is always read at its present value. The other modes look back one bar when no
  // number is given.
  return mode === 'field' ? NOW : { mode, bars: n ?? 1 }
}

/** Whether the line has crossed the other, or a number, in one of the newest bars. */
async function judgeCross(
  leaf: ConditionLeaf,
  field: NumberField & Required<Pick<NumberField, 'line'>>,
  { owner, day }: Judging,
  timeframe: ConditionTimeframe,
): Promise<Verdicts> {
  const { op, rhs, value, seq } = leaf
  // Turns a crossing down into one up, so the loop below has to look for one direction only.
  const sign = op === 'crossUp' ? 1 : -1
  const bars = seq?.n ?? 1
  const other = rhs?.field ? findCanvasField(rhs.field.id) : undefined
  // Stays undefined for a field without a line, and also when the right side names no field. The
  // bounds are then empty and each lead is NaN.
  const otherLine = other && 'line' in other ? other.line : undefined
  const own = parametersOf(field, leaf.field)
  const others = other && rhs?.field ? parametersOf(other, rhs.field) : []
  // Names all that the reading below depends on. Something left out would let two different
  // questions share one list of figures.
  const key = ['cross', op, field.id, ...own, timeframe, bars, JSON.stringify(rhs ?? value)].join(' ')
  const crossed = await day.table.figures(owner, key, (stock) => {
    const line = field.line(stock.on(timeframe), own)
    const bounds = rhs ? (otherLine?.(stock.on(timeframe), others) ?? []) : undefined
    // How far the line is ahead of its bound in the direction asked for. Both lines are read by
    // the same index, so they must have a value for each bar of the timeframe.
    const leadAt = (index: number) => {
      const bound = bounds ? bounds[index]! * rhs!.scale + rhs!.offset : isFiniteNumber(value) ? value : NaN
      return index < 0 ? NaN : sign * (line[index]! - bound)
    }
    let isKnown = true
    // With fewer bars than asked for this starts below 0, where the lead is NaN, so a short
    // history counts as a gap.
    for (let index = line.length - bars; index < line.length; index++) {
      const [before, now] = [leadAt(index - 1), leadAt(index)]
      // Touching isn't crossing yet. Leads of -1, 0 and 2 cross at the 2, since 0 still counts as
      // not ahead. NaN fulfils neither side.
      if (before <= 0 && now > 0) return 1
      if (Number.isNaN(before) || Number.isNaN(now)) isKnown = false
    }
    // A crossing that was found counts despite gaps elsewhere, but "none" can be said only when
    // all the bars were known.
    return isKnown ? 0 : undefined
  })
  return Uint8Array.from(crossed, (found) => verdictOf(Number.isNaN(found) ? undefined : found === 1))
}

/** So many trading days up to the canvas's day, or after it. */
export interface EventWindow {
  days: number
  side: 'past' | 'next'
}

export function eventWindowOf({ op, value }: Pick<ConditionLeaf, 'op' | 'value'>): EventWindow {
  // Rounded first, then kept in bounds: 2.6 becomes 3 and 0 becomes 1. Anything but a finite
  // number means one day.
  const days = isFiniteNumber(value) ? clamp(Math.round(value), 1, OPERAND_LIMITS.days) : 1
  return { days, side: op === 'withinNext' ? 'next' : 'past' }
}

async function judgeEvent(leaf: ConditionLeaf, field: EventField, { owner, day }: Judging): Promise<Verdicts> {
  const { days, side } = eventWindowOf(leaf)
  const { prepare } = field
  // The figures are numbers, so yes and no are kept as 1 and 0. The key needs days and side, as
  // both change the answer.
  const happened = await day.table.figures(
    owner,
    `event ${field.id} ${days} ${side}`,
    (stock) => Number(field.happens(stock, days, side)),
    prepare && ((table) => prepare(table, days)),
  )
  // Anything but a 1 is a plain no, so a "not" around an event does let the stock through.
  return Uint8Array.from(happened, (found) => verdictOf(found === 1))
}

function holdsNames(op: ConditionOp, own: readonly string[], chosen: readonly string[]): boolean | undefined {
  // Without any names nothing can be said, so "notIn" doesn't let such a stock through either.
  if (own.length === 0) return undefined
  const isOwn = (name: string) => own.includes(name)
  // With nothing chosen, the first three hold for any stock that has names, and the default holds
  // for none.
  switch (op) {
    case 'notIn':
    case 'containsNone':
      return !chosen.some(isOwn)
    case 'containsAll':
      return chosen.every(isOwn)
    default:
      return chosen.some(isOwn)
  }
}

/** The words are in small letters. */
function holdsWords(op: ConditionOp, text: string, words: readonly string[]): boolean {
  const lower = text.toLowerCase()
  const isIn = (word: string) => lower.includes(word)
  // With no words "keywordAll" holds for every text, and any other operator for none.
  return op === 'keywordAll' ? words.every(isIn) : words.some(isIn)
}
