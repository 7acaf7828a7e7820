// The `input` functions. Each declares a setting, and returns the caller's choice for it or else its default.
import type { PineInputDeclaration } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { builtin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineBool, pineNum, pineStr } from '#pine/runtime/values/conversions.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import type { PineArgument, PineValue } from '#pine/runtime/values/PineValue.ts'

/**
 * `rest` holds the arguments after `title`, in the order in which the kind lists its parameters. A
 * "*" in that list takes no place.
 */
type ReadInput = (run: PineRun, title: string, defval: PineArgument, rest: PineArgument[]) => PineValue

interface InputKind {
  read: ReadInput
  defaultTitle?: string
  /** The parameters after `defval` and `title`. */
  rest?: string[]
}

/**
 * `boundedNumber` takes these apart by position, so the order must stay the same in both.
 */
const BOUNDS = ['minval', 'maxval', 'step']

/**
 * The readers are made while the module loads, before the code below has run. This works because
 * they are function declarations; as `const` functions they could not be called yet.
 */
const INPUT_KINDS: Record<string, InputKind> = {
  input: { read: readByDefault, rest: ['*', 'options'] },
  'input.int': { read: boundedNumber(Math.floor, 1), rest: BOUNDS },
  'input.float': { read: boundedNumber((value) => value), rest: BOUNDS },
  'input.bool': { read: readBool },
  'input.string': { read: readString, rest: ['options'] },
  'input.enum': { read: readEnum, rest: ['options'] },
  'input.source': { read: readSource, defaultTitle: 'Source' },
  'input.time': { read: readNumeric, defaultTitle: 'Time' },
  'input.price': { read: readNumeric, defaultTitle: 'Price' },
  'input.color': { read: fixedText('#2962FF'), defaultTitle: 'Color' },
  'input.timeframe': { read: fixedText('60'), defaultTitle: 'Timeframe' },
  'input.session': { read: freeText('session', () => '0930-1500'), defaultTitle: 'Session' },
  'input.symbol': { read: freeText('symbol', (run) => run.symbol.tickerid), defaultTitle: 'Symbol' },
  'input.text_area': { read: freeText('text_area', () => ''), defaultTitle: 'Text' },
}

export function registerInputFunctions(): PineBuiltinTable {
  const table: PineBuiltinTable = {}
  for (const [name, { read, defaultTitle = 'Input', rest = [] }] of Object.entries(INPUT_KINDS)) {
    // The run is fixed at binding, but the setting is declared and read at every call. Choices are
    // looked up by title, so inputs that fall back to the same default title ask for the same one.
    table[name] = builtin(['defval', 'title', ...rest], ({ run }) => {
      return (defval, title, ...others) => read(run, pineStr(title ?? defaultTitle), defval, others)
    })
  }
  return table
}

/** Declares a setting, and returns the number that the caller chose or the default. */
function inputNumber({ inputs }: PineRun, declaration: PineInputDeclaration): number {
  inputs.addInputDeclaration(declaration)
  return inputs.getInputValue(declaration.title, declaration.defval)
}

function readByDefault(...args: Parameters<ReadInput>): PineValue {
  // Numbers, na and a missing default all end up at `readSource`, since `typeof null` is "object".
  const type = typeof args[2]
  return (type === 'boolean' ? readBool : type === 'string' ? readString : readSource)(...args)
}

function readBool(run: PineRun, title: string, defval: PineArgument): boolean {
  // A boolean travels as 1 or 0, because `getInputValue` deals in numbers.
  return inputNumber(run, { title, defval: Number(pineBool(defval)) }) !== 0
}

/** A source that is still na, such as an average in its warm-up, must not turn into a price of 0. */
function readSource(run: PineRun, title: string, defval: PineArgument): number {
  run.inputs.addInputDeclaration({ title, defval: pineNum(defval) })
  // The declaration and the fallback differ on purpose: the first carries the converted number,
  // the second stays NaN while the source is na.
  return run.inputs.getInputValue(title, defval === null ? NaN : pineNum(defval))
}

function readNumeric(run: PineRun, title: string, defval: PineArgument): number {
  return inputNumber(run, { title, defval: typeof defval === 'string' ? Number(defval) : pineNum(defval) })
}

/** A chosen value is kept within the bounds, but not rounded. */
function boundedNumber(round: (value: number) => number, defaultStep?: number): ReadInput {
  // A missing bound or one of na stays undefined and sets no limit, while 0 is a real bound.
  const optional = (value: PineArgument) => (value === undefined || value === null ? undefined : round(pineNum(value)))
  return (run, title, defval, [min, max, step]) => {
    const [minval, maxval] = [optional(min), optional(max)]
    const value = inputNumber(run, {
      title,
      defval: round(pineNum(defval)),
      minval,
      maxval,
      step: optional(step) ?? defaultStep,
    })
    // The default passes through here too. With bounds of 1 and 50, 0 becomes 1 and 80 becomes 50.
    // If the bounds are crossed, a value below `minval` still gives `minval`.
    return minval !== undefined && value < minval ? minval : Math.min(value, maxval ?? Infinity)
  }
}

/** The caller chooses by index. A default that is not among the options gives way to the first of them. */
function readString(run: PineRun, title: string, defval: PineArgument, [given]: PineArgument[]): string {
  const text = pineStr(defval ?? '')
  // A single value that is not an array counts as a list of one option.
  const options = (elementsOf(given) ?? (given === undefined || given === null ? [] : [given])).map(pineStr)
  // With nothing to choose from, the setting is declared but no choice is read, and the default
  // text stands.
  if (options.length === 0) {
    run.inputs.addInputDeclaration({ title, defval: 0 })
    return text
  }
  const describe = (label: string) => ({ label, source: JSON.stringify(label) })
  // `indexOf` gives -1 for an unlisted default, which becomes 0. The text itself returns when the
  // chosen index lies outside the options.
  return choose(run, title, Math.max(0, options.indexOf(text)), options, describe) ?? text
}

/**
 * The enum is found through its default, so a default that belongs to none is an error. Unlike in
 * `readString`, one that is missing from the options is an error as well.
 */
function readEnum(run: PineRun, title: string, defval: PineArgument, [given]: PineArgument[]): PineValue {
  const members = run.inputs.getEnumMembers(defval)
  if (!members) throw new PineRuntimeError(`input.enum 的 defval 必须是 enum 成员（"${title}"）`)
  const listed = elementsOf(given)
  // The order of the script's list is kept, repeated values count once, and values that no member
  // has drop out: [c, a, c] offers c, then a.
  const options = listed
    ? [...new Set(listed)].flatMap((value) => members.filter((member) => member.value === value))
    : members
  const index = options.findIndex((member) => member.value === defval)
  if (index < 0) throw new PineRuntimeError(`input.enum 的 defval 必须是 options 中的一项（"${title}"）`)
  const chosen = choose(run, title, index, options, (member) => ({ label: member.title, source: member.value }))
  return (chosen ?? options[index]!).value
}

/**
 * Returns undefined for an index outside the options, and the callers then fall back on their
 * default. The index refers to `options` as passed, so their order must not change between bars.
 */
function choose<Option>(
  { inputs }: PineRun,
  title: string,
  defval: number,
  options: Option[],
  describe: (option: Option) => { label: string; source: string },
): Option | undefined {
  // The first declaration under a title stands. This also spares later bars from describing the
  // options again.
  if (!inputs.declarations.has(title)) {
    inputs.addInputDeclaration({
      title,
      defval,
      minval: 0,
      maxval: options.length - 1,
      step: 1,
      options: options.map(describe),
    })
  }
  return options[Math.floor(inputs.getInputValue(title, defval))]
}

/** These are declared, but the caller can't change them. */
function fixedText(fallback: string): ReadInput {
  return ({ inputs }, title, defval) => {
    // Declarations hold numbers, so the default is entered as 0 and the real text goes straight
    // back to the script.
    inputs.addInputDeclaration({ title, defval: 0 })
    return pineStr(defval ?? fallback)
  }
}

/**
 * The text travels beside the number, as `defvalText`, and the choice comes through
 * `getInputText`. `fallback` is a function because the symbol's default depends on the run; it is
 * called when the script gives no default or na.
 */
function freeText(inputType: PineInputDeclaration['inputType'], fallback: (run: PineRun) => string): ReadInput {
  return (run, title, defval) => {
    const defvalText = pineStr(defval ?? fallback(run))
    run.inputs.addInputDeclaration({ title, defval: 0, inputType, defvalText })
    return run.inputs.getInputText(title, defvalText)
  }
}
