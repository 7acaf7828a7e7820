import { BUILTIN_VARIABLES, isBuiltinVariable } from '#pine/interpreter/builtinVariables.ts'
import type { PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { registerTaFunctions } from '#pine/runtime/ta/registerTaFunctions.ts'

/** The drawings and collections, on which functions are also called as methods. */
export const OBJECT_NAMESPACES = ['array', 'map', 'matrix', 'line', 'linefill', 'label', 'box', 'table']
const DRAWING_OR_COLLECTION_METHOD = new RegExp(`^(?:${OBJECT_NAMESPACES.join('|')})\\.(?!new|from$|all$)(\\w+)$`)
/** Constants of the language that no table lists: they arrive as texts, or change nothing. */
const UNLISTED_CONSTANT = /^(?:text\.align_(?:left|center|right|top|bottom)|currency\.\w+)$/
/** The types of the older `input(…)`, which the default value tells as well. */
const OLD_INPUT_TYPE = /^input\.(?:integer|float|bool|string|symbol|resolution|session|source|color|time)$/
/** It takes the close before from the bars. */
const TRUE_RANGE = /^(?:ta\.)?tr$/
const OTHERS_WITH_MEMORY = ['fixnan', 'math.sum', 'sum']

/** What the library offers by name. Building its table is slow, and editors read a script at every edit. */
class KnownNames {
  readonly builtins: ReadonlyMap<string, PineBuiltin> = registerAllPineStdlib()
  readonly methods = new Set<string>()
  readonly namespaces = new Set<string>()
  /** The functions that miss each bar on which they aren't called. */
  readonly withMemory = new Set(
    [...Object.keys(registerTaFunctions()), ...OTHERS_WITH_MEMORY].filter((name) => !TRUE_RANGE.test(name)),
  )

  constructor() {
    for (const name of [...this.builtins.keys(), ...BUILTIN_VARIABLES.keys()]) {
      const method = DRAWING_OR_COLLECTION_METHOD.exec(name)?.[1]
      if (method) this.methods.add(method)
      if (name.includes('.')) this.namespaces.add(name.slice(0, name.indexOf('.')))
    }
  }

  /** Whether a name without a dot, or a dotted one, can be read without being called. */
  hasValue(name: string): boolean {
    if (!name.includes('.')) return isBuiltinVariable(name)
    return (
      this.builtins.has(name) ||
      BUILTIN_VARIABLES.has(name) ||
      UNLISTED_CONSTANT.test(name) ||
      OLD_INPUT_TYPE.test(name)
    )
  }
}

let names: KnownNames | undefined

export function knownNames(): KnownNames {
  return (names ??= new KnownNames())
}
