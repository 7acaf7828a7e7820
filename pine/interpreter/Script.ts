import type { CallShape, PineBuiltin, PineBuiltinHandler } from '#pine/runtime/PineBuiltin.ts'
import { fromResult, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type { SourcePosition } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import type { Evaluate } from './Operand.ts'
import type { PineRun } from './run/PineRun.ts'
import type { ScriptModule, UserFunction } from './ScriptModule.ts'
import { findHistoryNames, lastPart } from './surveyNames.ts'
import { VariableStore } from './VariableStore.ts'

const NUMBER_AS_BOOL = 'v6: 数值不会隐式转为 bool，建议使用 bool() 显式转换'
const NO_POSITION = { line: 0, column: 0 }
const NO_ARGUMENTS: CallShape = { positionalCount: 0, names: [] }

/** What all places of a running script share: the built-ins, the variables, and the modules in which they stand. */
export class Script {
  /** The libraries, each after those that it imports, and last the script itself. */
  readonly modules: readonly ScriptModule[]
  /** The plain names of all methods that the script and its libraries declare. */
  readonly methodNames: ReadonlySet<string>
  readonly variables: VariableStore
  /** The definitions of variables are only worth recording when this is true. */
  readonly hasDeferredArguments: boolean
  /** Cleared once the script has been told. */
  warnsOfNumberAsBool: boolean

  /** Run at the end of each execution of a bar. */
  readonly barEndTasks: (() => void)[] = []

  private readonly properties = new Map<string, Evaluate>()
  private readonly siteCounts = new Map<string, number>()

  constructor(
    readonly run: PineRun,
    readonly main: ScriptModule,
    readonly builtins: ReadonlyMap<string, PineBuiltin>,
  ) {
    this.modules = [...main.withImports()]
    for (const module of this.modules) {
      for (const node of module.program.body) {
        if (node.type === 'EnumDeclaration') run.enums.set(module.variableKey(node.name), module.enums.get(node.name)!)
      }
    }
    const surveys = this.modules.map(({ survey }) => survey)
    const methods = surveys.flatMap(({ functions }) => functions.filter(({ isMethod }) => isMethod))
    this.methodNames = new Set(methods.map(({ name }) => lastPart(name)))
    const calls = surveys.flatMap((survey) => survey.calls)
    this.hasDeferredArguments = calls.some(({ callee }) => builtins.get(dottedNameOf(callee) ?? '')?.deferred)
    // An immediate `strategy.close` fills at the bar's close, whatever the declaration says of the other orders.
    run.mayFillAtClose = calls.some(({ args }) => args.some(({ name }) => name === 'immediately'))
    this.variables = new VariableStore(run, findHistoryNames(surveys), (name) => this.builtinProperty(name))
    // A total such as `ta.obv` needs every bar, also when the script first reads it on the last one.
    for (const { indicatorNames } of surveys) for (const name of indicatorNames) this.variables.global(name)
    this.warnsOfNumberAsBool = run.scriptVersion >= 6
  }

  /** Makes a new call site of the built-in, with a memory of its own. */
  bindBuiltin(
    fnName: string,
    builtin: PineBuiltin,
    position: SourcePosition & { libraryPath?: string },
    shape: CallShape,
  ): PineBuiltinHandler {
    const { libraryPath = '' } = position
    const place = `${position.line}_${position.column}`
    const key = place + this.countSite(`${place} ${fnName}`)
    const callSite = { ...shape, line: position.line, col: position.column, libraryPath, fnName, key }
    return builtin.bind({ run: this.run, callSite })
  }

  /** The empty text the first time that the place is counted, then "_2", "_3" and so on. */
  countSite(place: string): string {
    const count = (this.siteCounts.get(place) ?? 0) + 1
    this.siteCounts.set(place, count)
    return count > 1 ? `_${count}` : ''
  }

  /** A built-in that is read without parentheses, such as `ta.obv`. All reads of one name share one memory. */
  builtinProperty(name: string): Evaluate | undefined {
    const builtin = this.builtins.get(name)
    if (builtin && !this.properties.has(name)) {
      const handler = this.bindBuiltin(name, builtin, NO_POSITION, NO_ARGUMENTS)
      this.properties.set(name, () => (this.run.barCount > 0 ? fromResult(handler()) : null))
    }
    return this.properties.get(name)
  }

  /** Whether a module declares the name before its function. */
  isDeclaredAbove(name: string, { declaration, module }: UserFunction): boolean {
    return (module.survey.declarationLines.get(name) ?? Infinity) < declaration.line
  }

  /** False for na, false, 0, the empty text and the empty tuple. An empty array is true. */
  isTruthy(value: PineValue): boolean {
    return value === true || (value !== false && value !== null && this.isTruthyOther(value))
  }

  /** From version 6 on, a `bool` is never na. */
  v6CoerceBoolNa(value: PineValue, declaredType: string | undefined): PineValue {
    return value === null && declaredType === 'bool' && this.run.scriptVersion >= 6 ? false : value
  }

  private isTruthyOther(value: NonNullable<PineValue>): boolean {
    if (typeof value !== 'number') return typeof value === 'string' || Array.isArray(value) ? value.length > 0 : true
    if (this.warnsOfNumberAsBool) this.run.events.logs.push({ level: 'warn', message: NUMBER_AS_BOOL })
    this.warnsOfNumberAsBool = false
    return value !== 0
  }
}
