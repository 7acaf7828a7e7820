// The table of all built-in functions and constants. A new namespace is one more row in `registerAllPineStdlib`.
import type { CreateChanLunReplayer } from '#packages/core/analysis/chanlun/ChanLunReplayer.ts'
import { registerStrategyFunctions } from '#pine/strategy/registerStrategyFunctions.ts'
import { registerPineConstants } from './constants.ts'
import { registerChanLunFunctions } from './context/chanlun.ts'
import { registerInputFunctions } from './context/inputs.ts'
import { registerRuntimeFunctions } from './context/registerRuntimeFunctions.ts'
import { registerAlertFunctions } from './outputs/alerts.ts'
import { registerDrawingFunctions } from './outputs/drawings.ts'
import { registerPlotOutputFunctions } from './outputs/plots.ts'
import { registerTableFunctions } from './outputs/tables.ts'
import { constant, type PineBuiltin, type PineBuiltinTable } from './PineBuiltin.ts'
import { registerSecurityFunctions } from './requests/registerSecurityFunctions.ts'
import { registerTaFunctions } from './ta/registerTaFunctions.ts'
import { registerArrayFunctions } from './values/arrays.ts'
import { registerMapFunctions } from './values/maps.ts'
import { registerMathFunctions } from './values/math.ts'
import { registerMatrixFunctions } from './values/matrices.ts'
import { registerStrFunctions } from './values/strings.ts'

/** Old scripts may still name these, but editors do not offer them. */
export const PINE_DEPRECATED_BUILTINS: ReadonlySet<string> = new Set(Object.keys(registerAiFunctions()))

const NEWEST_VERSION = 6

interface BuiltinTableOptions {
  version?: number
  /** Without it, `chanlun.*` find nothing. */
  createChanLunReplay?: CreateChanLunReplayer | undefined
}

let registryNames: readonly string[] | undefined
let stdlibNames: readonly string[] | undefined
let sharedBuiltins: ReadonlyMap<string, PineBuiltin> | undefined

/**
 * Builds the table for one run of a script of the given version. It is a map, so that "constructor" is a name like any
 * other.
 */
export function registerAllPineStdlib({
  version = NEWEST_VERSION,
  createChanLunReplay,
}: BuiltinTableOptions = {}): ReadonlyMap<string, PineBuiltin> {
  // Building these hundreds of functions takes longer than a short script runs, and they keep nothing of a run.
  sharedBuiltins ??= addTables(new Map(), [
    registerTaFunctions(),
    registerMathFunctions(),
    registerArrayFunctions(),
    registerMapFunctions(),
    registerMatrixFunctions(),
    registerStrFunctions(),
    registerDrawingFunctions(),
    registerTableFunctions(),
    registerInputFunctions(),
    registerRuntimeFunctions(),
    registerStrategyFunctions(),
    registerPineConstants(),
    registerAiFunctions(),
  ])
  return addTables(new Map(sharedBuiltins), [
    registerAlertFunctions(),
    registerSecurityFunctions(),
    registerPlotOutputFunctions(version),
    registerChanLunFunctions(createChanLunReplay),
  ])
}

function addTables(builtins: Map<string, PineBuiltin>, tables: PineBuiltinTable[]): ReadonlyMap<string, PineBuiltin> {
  for (const table of tables) for (const name in table) builtins.set(name, table[name]!)
  return builtins
}

/** Every name of the table, sorted. */
export function getPineRegistryNames(): readonly string[] {
  return (registryNames ??= [...registerAllPineStdlib().keys()].sort())
}

/** The names that are not deprecated, sorted. */
export function getPineStdlibNames(): readonly string[] {
  return (stdlibNames ??= getPineRegistryNames().filter((name) => !PINE_DEPRECATED_BUILTINS.has(name)))
}

function registerAiFunctions(): PineBuiltinTable {
  return {
    'ai.sentiment': constant(0),
    'ai.score': constant(50),
    'ai.risk': constant(0),
    'ai.hasSignal': constant(false),
  }
}
