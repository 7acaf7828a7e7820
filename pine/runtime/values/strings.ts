// The `str.*` and `log.*` functions. Lengths and positions count UTF-16 code units.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { COLLECTION_ELEMENT_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { formatPineTime } from '#pine/runtime/context/formatPineTime.ts'
import { knownMintickOf } from '#pine/runtime/context/symbolInfo.ts'
import { resolveScriptUtcOffset } from '#pine/runtime/context/zonedTime.ts'
import { builtin, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { Allowance } from './Allowance.ts'
import { checkRegexSafety } from './checkRegexSafety.ts'
import { formatPineText, pineWhole } from './conversions.ts'
import { formatNumberText, formatPlaceholderNumber } from './numberTexts.ts'
import type { PineArgument, PineValue } from './PineValue.ts'

const DEFAULT_TIME_FORMAT = "yyyy-MM-dd'T'HH:mm:ssZ"
/**
 * "{0,number,#.##}" yields the index "0" and the style "number,#.##". The style group is undefined
 * when there is no comma.
 */
const PLACEHOLDER = /\{(\d+)(?:,([^}]*))?\}/g
/** Enough to have the clock read at the next step: a match alone may take a second. */
const MATCH_WORK = 100_000
const LOG_LEVELS: Record<string, PineLogEntry['level']> = { info: 'info', warning: 'warn', error: 'error' }

type Operation = (args: PineArgument[], allowance: Allowance, run: PineRun) => PineValue | void
type Row = [params: string[], operate: Operation]

const FUNCTIONS: Record<string, Row> = {
  tostring: [['value', 'format'], toText],
  tonumber: [
    ['value|string'],
    ([value = null], allowance) => {
      if (typeof value === 'number') return Number.isFinite(value) ? value : null
      // A text that `Number` can't read gives NaN, which counts as na just like null.
      return value === null ? null : Number(allowance.textOf(value, 'input'))
    },
  ],
  format: [['template|formatString', '…'], format],
  format_time: [['time', 'format', 'timezone'], formatTime],
  length: ofSource([], (source) => source.length),
  contains: ofSearch((source, search) => source.includes(search)),
  startswith: ofSearch((source, search) => source.startsWith(search)),
  endswith: ofSearch((source, search) => source.endsWith(search)),
  pos: ofSearch((source, search) => (source.includes(search) ? source.indexOf(search) : null)),
  substring: ofSource(['begin|begin_pos', 'end|end_pos'], (source, [begin, end], allowance) => {
    // `substring` clamps both positions and swaps them when they are reversed, so 5 and 2 give the
    // characters from 2 up to 5.
    return allowance.text(source.substring(pineWhole(begin), pineWhole(end ?? source.length)))
  }),
  lower: ofSource([], (source, _, allowance) => changeCase(source.toLowerCase(), allowance)),
  upper: ofSource([], (source, _, allowance) => changeCase(source.toUpperCase(), allowance)),
  trim: ofSource([], (source, _, allowance) => allowance.text(source).trim()),
  repeat: ofSource(['count|repeat'], (source, [given], allowance) => {
    // A negative count becomes 0, because `String.repeat` throws for one.
    const count = source ? Math.max(0, pineWhole(given)) : 0
    // The length is reserved before the text exists: "abc" four times reserves 12.
    allowance.reserveText(source.length * count)
    return source.repeat(count)
  }),
  replace: ofSource(['target', 'replacement', 'occurrence'], replace),
  replace_all: ofSource(['target', 'replacement'], (source, [target, givenReplacement], allowance) => {
    const pieces = source.split(allowance.textOf(target, 'target'))
    const replacement = allowance.textOf(givenReplacement, 'replacement')
    // Computes the result's length before joining: "a-b-c" with "-" replaced by "+++" has 3
    // letters and 2 gaps, so 3 + 2 * 3 = 9. An empty source split by an empty target has no
    // pieces, and the lower bound keeps its gaps at 0 instead of -1.
    allowance.reserveText(pieces.join('').length + Math.max(0, pieces.length - 1) * replacement.length)
    return pieces.join(replacement)
  }),
  split: ofSource(['separator'], (source, [separator], allowance) => {
    const pieces = allowance.text(source).split(allowance.textOf(separator ?? ',', 'separator'))
    // The list is tested against the element limit before its cells are reserved. An omitted or
    // null separator splits at commas.
    if (pieces.length > COLLECTION_ELEMENT_LIMIT) {
      throw new PineRuntimeError(`str.split 结果超过集合元素上限 ${COLLECTION_ELEMENT_LIMIT}（请求 ${pieces.length}）`)
    }
    allowance.reserveCells(pieces.length)
    return pieces
  }),
  match: [['source', 'regex'], match],
}

/** Every `str` function may also be called without "str.". */
export function registerStrFunctions(): PineBuiltinTable {
  const table: PineBuiltinTable = {}
  for (const [name, row] of Object.entries(FUNCTIONS))
    table[name] = table[`str.${name}`] = textFunction(`str.${name}`, row)
  for (const [name, level] of Object.entries(LOG_LEVELS)) {
    const log: Operation = ([message], allowance, run) =>
      run.events.addLog(level, allowance.textOf(message, 'message'), 'script')
    table[`log.${name}`] = textFunction(`log.${name}`, [['message'], log])
  }
  return table
}

/**
 * The allowance carries the full name, so a call as `length` is still accounted for as
 * `str.length`.
 */
function textFunction(name: string, [params, operate]: Row): PineBuiltin {
  return builtin(params, ({ run }) => {
    const allowance = new Allowance(run.budgets, name)
    return (...args) => operate(args, allowance, run)
  })
}

/**
 * Takes the first argument as the source text and hands the operation only those after it. The
 * work is noted by the source's length before the operation runs, so functions that build no text,
 * such as `contains`, count too.
 */
function ofSource(
  params: string[],
  operate: (source: string, args: PineArgument[], allowance: Allowance) => PineValue,
): Row {
  return [
    ['source|string', ...params],
    ([given, ...args], allowance) => {
      const source = allowance.textOf(given, 'source')
      allowance.budgets.noteWork(source.length)
      return operate(source, args, allowance)
    },
  ]
}

function ofSearch(operate: (source: string, search: string) => PineValue): Row {
  return ofSource(['search|str'], (source, [search], allowance) => operate(source, allowance.textOf(search, 'search')))
}

/**
 * Only numbers use the format; a string comes back as it is, and other values, null included, are
 * written by `formatPineText`. A null format counts as not given.
 */
function toText([value = null, format]: PineArgument[], allowance: Allowance, run: PineRun): string {
  if (typeof value === 'string') return value
  if (typeof value !== 'number') return allowance.text(formatPineText(value, 'string-coercion'))
  const pattern = format === undefined || format === null ? undefined : allowance.textOf(format, 'format')
  return allowance.text(formatNumberText(value, pattern, knownMintickOf(run.options.symbolInfo ?? {}, run.symbol)))
}

function format([given, ...values]: PineArgument[], allowance: Allowance): string {
  const template = allowance.textOf(given, 'template')
  // Without a closing brace there is no placeholder, and the pattern would search to the end from every opening one.
  const end = template.lastIndexOf('}') + 1
  // Tracks how much longer the filled text is than the template up to the current placeholder; it
  // is negative when values are shorter than their placeholders.
  let growth = 0
  const filled = template
    .slice(0, end)
    .replace(PLACEHOLDER, (placeholder, index: string, style: string | undefined, at: number) => {
      const text = formatPlaceholderValue(values[Number(index)], style)
      // `at + growth` is the output's length before this placeholder. In "a{0}b{1}" with "hello"
      // first, the first test sees 1 + 0 + 5 = 6 and growth becomes 2; the second starts from 5 +
      // 2 = 7, the length of "ahellob". Testing at each placeholder stops a text that is too long
      // before the rest is filled.
      allowance.checkTextLength(at + growth + text.length)
      growth += text.length - placeholder.length
      return text
    })
  allowance.checkTextLength(template.length + growth)
  return allowance.text(filled + template.slice(end))
}

function formatPlaceholderValue(value: PineArgument, style: string | undefined): string {
  // An index beyond the given values also arrives here as undefined and leaves its placeholder
  // empty.
  if (value === undefined || value === null) return ''
  return typeof value === 'number' ? formatPlaceholderNumber(value, style) : formatPineText(value, 'string-coercion')
}

function formatTime([given, format, zone]: PineArgument[], allowance: Allowance, run: PineRun): PineValue {
  // Only an omitted time means the current bar's; a null time stays na and gives null. The format
  // works the same way: omitted takes the default, null gives null.
  const time = given === undefined ? run.bar.time : given
  if (!isFiniteNumber(time) || format === null) return null
  const pattern = allowance.textOf(format ?? DEFAULT_TIME_FORMAT, 'format')
  return allowance.text(formatPineTime(time, pattern, resolveScriptUtcOffset(run, time, zone)))
}

/** A letter can become two or three, as "ß" does. */
function changeCase(changed: string, allowance: Allowance): string {
  allowance.checkTextLength(changed.length)
  return allowance.text(changed)
}

/** Occurrences count from 0 and don't overlap. An empty target occurs at every position. */
function replace(source: string, [givenTarget, replacement, occurrence]: PineArgument[], allowance: Allowance): string {
  const target = allowance.textOf(givenTarget, 'target')
  let index = source.indexOf(target)
  for (let left = pineWhole(occurrence); left > 0 && index >= 0; left--) {
    // The step of at least 1 moves an empty target forward; otherwise it would be found at the
    // same index again. `indexOf` also finds an empty target at the end however far the start lies
    // beyond it, so reaching the end finishes the search.
    index = index === source.length ? -1 : source.indexOf(target, index + Math.max(1, target.length))
  }
  if (index < 0) return allowance.text(source)
  // Slicing inserts the replacement literally, whereas `String.replace` would expand sequences
  // such as "$&" in it.
  return allowance.text(
    source.slice(0, index) + allowance.textOf(replacement, 'replacement') + source.slice(index + target.length),
  )
}

function match([givenSource, regex]: PineArgument[], allowance: Allowance, run: PineRun): PineValue | undefined {
  const source = allowance.text(allowance.textOf(givenSource, 'source'))
  const pattern = allowance.textOf(regex, 'regex')
  // The pattern is judged together with the source's length before it is compiled or run. A reason
  // returned here means a warning and null instead of a match.
  const reason = checkRegexSafety(pattern, source.length)
  if (reason) {
    run.events.warnOnce(`str.match 未执行：${reason}，返回 na`, `str.match ${pattern}`)
    return null
  }
  run.budgets.noteWork(MATCH_WORK)
  try {
    // Gives the whole text of the first match and not its groups. Without a match, `exec` returns
    // null and the result is undefined.
    return new RegExp(pattern).exec(source)?.[0]
  } catch {
    // A pattern that doesn't compile matches nothing.
    return null
  }
}
