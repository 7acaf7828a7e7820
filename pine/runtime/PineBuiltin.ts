// The contract between the interpreter and the built-in library. pine/README.md shows how a built-in is written.
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { PineArgument, PineValue } from './values/PineValue.ts'

/** Takes the arguments in the order of the built-in's `params`. Returning nothing or NaN gives na. */
export type PineBuiltinHandler = (...args: PineArgument[]) => PineValue | void

/** How a call is written. The receiver of a method call counts as its first positional argument. */
export interface CallShape {
  readonly positionalCount: number
  /** The names of the named arguments, in written order. */
  readonly names: readonly string[]
}

export interface CallSite extends CallShape {
  readonly line: number
  readonly col: number
  /** The path of the library in which the call stands. It is empty for the script itself. */
  readonly libraryPath: string
  /** The name under which the built-in was found, which may be an alias. */
  readonly fnName: string
  /** "<line>_<col>", with a count behind it for further sites there, as in a function called from two places. */
  readonly key: string
}

export interface BuiltinCallContext {
  readonly run: PineRun
  readonly callSite: CallSite
}

/**
 * The names of the parameters by position. "a|b" gives one parameter two names, and "" a position without a name.
 * Those after a "*" can be given by name only. A "…" at the end takes any number of further positional arguments.
 */
export type ParameterNames = readonly string[]

export interface PineBuiltin {
  /** A function where the meaning of a position depends on how the call is written. */
  readonly params: ParameterNames | ((call: CallShape) => ParameterNames)
  /**
   * Called once for each call site, before the site first runs and possibly before the first bar. Whatever the
   * handler closes over is therefore the memory of that site.
   */
  readonly bind: (context: BuiltinCallContext) => PineBuiltinHandler
  /** The parameter that arrives as a `DeferredExpression`. */
  readonly deferred?: string
  /** Set for a constant, which the interpreter then reads once instead of on every bar. */
  readonly value?: PineValue
}

/**
 * By dotted or bare name. Most tables serve all runs. A registrar that keeps state for the call sites of one run stands among
 * those that `registerAllPineStdlib` calls anew for each.
 */
export type PineBuiltinTable = Record<string, PineBuiltin>

const NAME_ONLY_MARK = '*'
const REST_MARK = '…'

/** A function that needs the run, or memory for each call site. */
export function builtin(params: PineBuiltin['params'], bind: PineBuiltin['bind']): PineBuiltin {
  return { params, bind }
}

/** A function of its arguments alone. */
export function pure(params: PineBuiltin['params'], handler: PineBuiltinHandler): PineBuiltin {
  return { params, bind: () => handler }
}

export function constant(value: PineValue): PineBuiltin {
  return { params: [], bind: () => () => value, value }
}

/** `names` has one entry for each written argument: its name, or `undefined` for a positional one. */
export function shapeOfCall(names: readonly (string | undefined)[]): CallShape {
  const named = names.filter((name) => name !== undefined)
  return { positionalCount: names.length - named.length, names: named }
}

/**
 * For each written argument, the position at which the handler receives it, or -1 when no parameter takes it. Named
 * arguments take no position from the others. When a parameter is given twice, a name wins over a position, and the
 * later name over the earlier.
 */
export function matchArguments(
  { params }: Pick<PineBuiltin, 'params'>,
  names: readonly (string | undefined)[],
): number[] {
  const listed = typeof params === 'function' ? params(shapeOfCall(names)) : params
  const spellings = listed.filter((param) => param !== NAME_ONLY_MARK).map((param) => param.split('|'))
  const positionalCount = listed.includes(NAME_ONLY_MARK) ? listed.indexOf(NAME_ONLY_MARK) : listed.length
  const positionLimit = listed.at(-1) === REST_MARK ? Infinity : positionalCount
  const byName = names.map((name) => (name ? spellings.findIndex((spelling) => spelling.includes(name)) : -1))
  const lastGiven = new Map(byName.map((position, written) => [position, written]))
  let nextPosition = 0
  return byName.map((position, written) => {
    if (names[written] !== undefined) return lastGiven.get(position) === written ? position : -1
    const own = nextPosition++
    return own < positionLimit && !lastGiven.has(own) ? own : -1
  })
}
