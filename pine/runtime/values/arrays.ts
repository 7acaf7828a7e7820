// The `array.*` functions. A plain list, such as the result of `str.split`, serves as an array too.
import { meanOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { builtin, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { coMomentOf, interpolatedPercentileOf, nearestRankOf, percentOf } from '#pine/runtime/ta/statistics.ts'
import { Allowance } from './Allowance.ts'
import { formatPineText, pineBool, pineNum, pineOptNum, pineStr, pineWhole } from './conversions.ts'
import { checkArraySize, elementsOf, PineArray } from './PineArray.ts'
import { fromNumber, type PineArgument, type PineValue } from './PineValue.ts'

/**
 * `items` is the script's own list, not a copy, so an operation that changes it changes the array
 * that the script holds.
 */
type Operation = (items: PineValue[], args: PineArgument[], allowance: Allowance) => PineValue | void

/** The parameters after the array, what the function does, and what it gives for something that is no array. */
type Row = [params: string[], operate: Operation, none?: () => PineValue]

/**
 * Makes a new array for each call, so that two calls don't end up sharing one list.
 */
const noArray = () => new PineArray()

/** Each reads an initial value of its type. Drawings always start as na. */
const INITIAL_VALUES: Record<string, (value: PineArgument, allowance: Allowance) => PineValue> = {
  // An explicit na stays na. An argument that was not given is `undefined`, so it passes this test
  // and goes to the conversion.
  float: (value) => (value === null ? null : pineNum(value)),
  int: (value) => (value === null ? null : pineWhole(value)),
  // Unlike its neighbours, this has no test for na: `pineBool` turns that into a value too.
  bool: (value) => pineBool(value),
  string: (value, allowance) => (value === null ? null : allowance.textOf(value, 'initial_value')),
  // The default replaces an argument that was not given, but not an explicit na, which is `null`.
  color: (value = '#000000', allowance) => (value === null ? null : allowance.textOf(value, 'initial_value')),
  line: () => null,
  label: () => null,
  linefill: () => null,
  box: () => null,
}

/** These take the same time however long the array is. */
const QUICK_OPERATIONS: Record<string, Row> = {
  size: [[], (items) => items.length, () => 0],
  get: [['index'], (items, [index]) => items[positionOf(items, index)]],
  first: [[], (items) => items[0]],
  last: [[], (items) => items.at(-1)],
  set: [
    ['index', 'value'],
    (items, [index, value = null]) => {
      const position = positionOf(items, index)
      // Without this test, a position of -1 would add a property named "-1" to the list.
      if (position >= 0) items[position] = value
    },
  ],
  push: [['value'], (items, [value], allowance) => insertAt(items, items.length, value, allowance)],
  pop: [[], (items) => items.pop()],
  clear: [[], (items) => void items.splice(0)],
  binary_search: [['val|value'], (items, [value]) => binarySearch(items, readingOf(value ?? 0)), () => -1],
  binary_search_leftmost: [
    ['val|value'],
    (items, [value]) => boundSearch(items, readingOf(value ?? 0), 'first'),
    () => -1,
  ],
  binary_search_rightmost: [
    ['val|value'],
    (items, [value]) => boundSearch(items, readingOf(value ?? 0), 'last'),
    () => -1,
  ],
}

/**
 * `registerArrayFunctions` notes the array's length as work before it runs one of these. An
 * operation whose time grows with the array belongs here, not among the quick ones.
 */
const WALKING_OPERATIONS: Record<string, Row> = {
  shift: [[], (items) => items.shift()],
  unshift: [['value'], (items, [value], allowance) => insertAt(items, 0, value, allowance)],
  insert: [
    ['index', 'value'],
    (items, [index, value], allowance) => insertAt(items, pineWhole(index), value, allowance),
  ],
  remove: [
    ['index'],
    (items, [index]) => {
      const position = positionOf(items, index)
      // Without this test, `splice(-1, 1)` would remove the last element.
      return position >= 0 ? items.splice(position, 1)[0] : null
    },
  ],
  fill: [
    ['value', 'index_from', 'index_to'],
    (items, [value = null, from, to]) => void items.fill(value, pineWhole(from), pineWhole(to ?? items.length)),
  ],
  reverse: [[], (items) => void items.reverse()],
  sort: [['order'], (items, [order]) => void items.sort(comparerOf(order))],

  includes: [['value'], (items, [value = null]) => items.includes(value), () => false],
  indexof: [['value'], (items, [value = null]) => items.indexOf(value), () => -1],
  lastindexof: [['value'], (items, [value = null]) => items.lastIndexOf(value), () => -1],
  every: [[], (items) => items.every(pineBool), () => true],
  some: [[], (items) => items.some(pineBool), () => false],

  copy: [[], (items, _, allowance) => allowance.array(items.slice()), noArray],
  slice: [
    ['index_from', 'index_to'],
    (items, [from, to], allowance) => allowance.array(items.slice(pineWhole(from), pineWhole(to ?? items.length))),
    noArray,
  ],
  concat: [
    ['id2|other'],
    (items, [other], allowance) => allowance.array([...items, ...(elementsOf(other) ?? [])]),
    noArray,
  ],
  sort_indices: [
    ['order'],
    (items, [order], allowance) => {
      const compare = comparerOf(order)
      // Sorts the positions and leaves the array as it is: [30, 10, 20] gives [1, 2, 0]. Equal
      // elements keep their order, as the sort is stable.
      return allowance.array([...items.keys()].sort((a, b) => compare(items[a]!, items[b]!)))
    },
    noArray,
  ],
  abs: [
    [],
    (items, _, allowance) => allowance.array(items.map((item) => fromNumber(Math.abs(readingOf(item))))),
    noArray,
  ],
  standardize: [[], (items, _, allowance) => allowance.array(standardize(items.map(readingOf))), noArray],
  join: [['separator'], join, () => ''],

  sum: [[], (items) => items.map(readingOf).reduce((a, b) => a + b, 0), () => 0],
  min: [[], (items) => extremeOf(items, Math.min)],
  max: [[], (items) => extremeOf(items, Math.max)],
  range: [[], (items) => extremeOf(items, Math.max) - extremeOf(items, Math.min)],
  avg: [[], statistic(meanOf)],
  median: [[], statistic((readings) => interpolatedPercentileOf(readings, 50))],
  variance: [[], statistic((readings) => sampleCovariance(readings, readings))],
  stdev: [[], statistic((readings) => Math.sqrt(sampleCovariance(readings, readings)))],
  percentile_nearest_rank: [
    ['percentage'],
    statistic((readings, percent) => nearestRankOf(readings, percentOf(percent))),
  ],
  percentile_linear_interpolation: [
    ['percentage'],
    statistic((readings, percent) => interpolatedPercentileOf(readings, percentOf(percent))),
  ],
  covariance: [
    ['id2|other'],
    (items, [other]) => sampleCovariance(items.map(readingOf), elementsOf(other)?.map(readingOf) ?? []),
    () => 0,
  ],
}

export function registerArrayFunctions(): PineBuiltinTable {
  // The names are put together from the keys of the tables above, so a new row there is enough to
  // add a function.
  const table: PineBuiltinTable = {
    'array.from': builtin(['…'], ({ run }) => {
      const allowance = new Allowance(run.budgets, 'array.from')
      return (...values) => allowance.array(values.map((value) => value ?? null))
    }),
  }
  for (const [type, read] of Object.entries(INITIAL_VALUES)) {
    const name = `array.new_${type}`
    table[name] = builtin(['size', 'initial_value'], ({ run }) => {
      const allowance = new Allowance(run.budgets, name)
      return (size, value) => {
        const count = Math.max(0, pineWhole(size))
        // The cells are charged before `filled` takes the memory. A negative size has already
        // become 0.
        allowance.reserveCells(count)
        // The initial value is read once, and all elements hold that one result.
        return PineArray.filled(count, read(value, allowance))
      }
    })
  }
  for (const [name, row] of Object.entries(QUICK_OPERATIONS)) table[`array.${name}`] = arrayFunction(name, row)
  for (const [name, [params, operate, none]] of Object.entries(WALKING_OPERATIONS)) {
    const walk: Operation = (items, args, allowance) => {
      // Noted before the operation runs, so the length is the one before any change, and a refusal
      // comes before the walk.
      allowance.budgets.noteWork(items.length)
      return operate(items, args, allowance)
    }
    // `none` is passed on without the wrapper, as there is nothing to walk when the argument is no
    // array.
    table[`array.${name}`] = arrayFunction(name, [params, walk, none])
  }
  return table
}

function arrayFunction(name: string, [params, operate, none]: Row): PineBuiltin {
  return builtin(['id|id1|array', ...params], ({ run }) => {
    const allowance = new Allowance(run.budgets, `array.${name}`)
    return (array, ...args) => {
      const items = elementsOf(array)
      // For something that is no array, a row without `none` returns `undefined`.
      return items ? operate(items, args, allowance) : none?.()
    }
  })
}

/** An index below 0 counts from the end. Returns -1 outside the array, and for an index of na. */
function positionOf({ length }: PineValue[], index: PineArgument): number {
  const whole = index === null ? NaN : pineWhole(index)
  // In an array of 5, an index of -1 becomes 4, while -6 becomes -1 and so lies outside.
  const position = whole < 0 ? length + whole : whole
  // NaN fails both comparisons, which is how an index of na ends up as -1.
  return position >= 0 && position < length ? position : -1
}

function insertAt(items: PineValue[], index: number, value: PineArgument, allowance: Allowance): void {
  // Both checks come before the list is touched, so a refusal leaves it unchanged.
  checkArraySize(items.length + 1)
  allowance.reserveCells(1)
  // An index past the end appends. In a list of 3, an index of -1 inserts at 2, before the last
  // element, and -9 is clamped to 0.
  if (index >= items.length) items.push(value ?? null)
  else items.splice(clamp(index < 0 ? items.length + index : index, 0, items.length), 0, value ?? null)
}

function join(items: PineValue[], [separator]: PineArgument[], allowance: Allowance): string {
  const between = allowance.textOf(separator ?? ',', '分隔符')
  // Starts with the separators alone: three elements with a separator of two characters make 4.
  // `Math.max` keeps an empty array from counting -1 separators.
  let length = Math.max(0, items.length - 1) * between.length
  allowance.checkTextLength(length)
  const texts = items.map((item) => {
    const text = formatPineText(item, 'collection')
    // The running total grows inside the call, so formatting stops at the first element that takes
    // the text past the limit.
    allowance.checkTextLength((length += text.length))
    return text
  })
  // The full length is charged before `join` builds the text.
  allowance.reserveText(length)
  return texts.join(between)
}

/** na and texts read as NaN. */
function readingOf(value: PineArgument): number {
  return pineOptNum(value) ?? NaN
}

/** A statistic of no element, or of one that is no number, is na. */
function statistic(compute: (readings: number[], option: PineArgument) => number): Operation {
  return (items, [option]) => {
    const readings = items.map(readingOf)
    // `includes` finds NaN, which `indexOf` would not.
    return readings.length === 0 || readings.includes(NaN) ? null : compute(readings, option)
  }
}

/** Passes over what is no number. */
function extremeOf(items: PineValue[], pick: (a: number, b: number) => number): number {
  let best = NaN
  for (const item of items) {
    const reading = readingOf(item)
    // The first number is taken as it is, because picking between NaN and a number would give NaN.
    // If there is no number at all, `best` stays NaN.
    if (!Number.isNaN(reading)) best = Number.isNaN(best) ? reading : pick(best, reading)
  }
  return best
}

/** Over as many elements as the shorter list has, divided by one less than that. */
function sampleCovariance(a: number[], b: number[]): number {
  const count = Math.min(a.length, b.length)
  // With one pair or none the divisor would be 0 or -1, so the result is set to 0.
  return count <= 1 ? 0 : coMomentOf(a.slice(0, count), b.slice(0, count)) / (count - 1)
}

function standardize(readings: number[]): PineValue[] {
  const mean = meanOf(readings)
  // Divides by the full count, unlike `sampleCovariance`, which divides by one less.
  const deviation = Math.sqrt(coMomentOf(readings, readings) / readings.length)
  // If all elements are equal the deviation is 0, and each becomes 0 instead of the NaN of 0 / 0.
  return readings.map((reading) => fromNumber(deviation === 0 ? 0 : (reading - mean) / deviation))
}

/** Numbers, then texts, then na. Texts go by their code units, letter case last, so every machine sorts them alike. */
function comparerOf(order: PineArgument): (a: PineValue, b: PineValue) => number {
  // Any text that contains "desc" reverses the order; everything else, also a missing order, sorts
  // upwards.
  const sign = typeof order === 'string' && order.includes('desc') ? -1 : 1
  const rankOf = (value: PineValue) => (typeof value === 'number' ? 0 : value === null ? 2 : 1)
  const compare = <Key>(a: Key, b: Key) => (a < b ? -1 : a > b ? 1 : 0)
  return (a, b) => {
    if (typeof a === 'number' && typeof b === 'number') return sign * compare(a, b)
    const [textA, textB] = [pineStr(a), pineStr(b)]
    // The sign applies to the ranks too, so a descending sort puts na first. Upwards, "b", "B",
    // "a" become "a", "B", "b": the lower-case forms decide first, and code units settle the tie.
    return sign * (rankOf(a) - rankOf(b) || compare(textA.toLowerCase(), textB.toLowerCase()) || compare(textA, textB))
  }
}

/** In a sorted array. For a value that is missing, the result is minus its place, less one. */
function binarySearch(items: PineValue[], value: number): number {
  let low = 0
  for (let high = items.length - 1; low <= high;) {
    const middle = (low + high) >> 1
    const reading = readingOf(items[middle])
    // Among equal elements this returns whichever one the halving meets first, not necessarily the
    // leftmost.
    if (reading === value) return middle
    // An element that reads as NaN fails this test and counts as too large, which fits an
    // ascending sort, where na comes last.
    if (reading < value) low = middle + 1
    else high = middle - 1
  }
  // Searching [10, 20, 30] for 25 ends with `low` at 2 and returns -3. The extra one tells a
  // missing value that belongs at 0, which gives -1, from a value found at 0.
  return -(low + 1)
}

function boundSearch(items: PineValue[], value: number, among: 'first' | 'last'): number {
  const isBefore = (reading: number) => (among === 'first' ? reading < value : reading <= value)
  // `bound` is the number of elements that come before the cut. In [10, 20, 20, 30], a search for
  // 20 gives 1 for "first" and 3 for "last", so the results are 1 and 2. For 25 both give 3, and
  // the result is -4.
  const bound = lastIndexWhere(items.length, (index) => isBefore(readingOf(items[index]))) + 1
  const found = among === 'first' ? bound : bound - 1
  return readingOf(items[found]) === value ? found : -(bound + 1)
}
