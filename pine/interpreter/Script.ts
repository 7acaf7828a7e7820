import type { CallShape, PineBuiltin, PineBuiltinHandler } from '#pine/runtime/PineBuiltin.ts'
import type { UdtType } from '#pine/runtime/values/PineUdtObject.ts'
import { fromResult, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type {
  EnumDeclaration,
  FunctionDeclaration,
  Program,
  SourcePosition,
  TypeDeclaration,
  TypeField,
} from '#pine/syntax/PineAst.ts'
import type { Evaluate } from './Operand.ts'
import type { PineRun } from './run/PineRun.ts'
import { lastPart, surveyScript, type ScriptSurvey } from './surveyNames.ts'
import { VariableStore } from './VariableStore.ts'

/** The user's functions, by the name under which they are called. */
export type FunctionTable = ReadonlyMap<string, UserFunction>

export interface UserFunction {
  readonly declaration: FunctionDeclaration
  /** For a library's function: the others of that library, and what the library imports. */
  readonly library?: FunctionTable
}

export interface ScriptType extends UdtType {
  readonly fields: readonly TypeField[]
}

const NUMBER_AS_BOOL = 'v6: 数值不会隐式转为 bool，建议使用 bool() 显式转换'
const NO_POSITION = { line: 0, column: 0 }
const NO_ARGUMENTS: CallShape = { positionalCount: 0, names: [] }

/** What the whole script can refer to by name: built-ins, functions, types, enums and the script's variables. */
export class Script {
  readonly userFunctions: Map<string, UserFunction>
  readonly udtTypes = new Map<string, ScriptType>()
  /** The plain names of all methods that the script and its libraries declare for a type of value. */
  readonly methodNames: ReadonlySet<string>
  readonly survey: ScriptSurvey
  readonly variables: VariableStore
  /** The definitions of variables are only worth recording when this is true. */
  readonly hasDeferredArguments: boolean
  /** Cleared once the script has been told. */
  warnsOfNumberAsBool: boolean

  private readonly properties = new Map<string, Evaluate>()
  private readonly siteCounts = new Map<string, number>()

  constructor(
    readonly run: PineRun,
    program: Program,
    readonly builtins: ReadonlyMap<string, PineBuiltin>,
    importedFunctions: FunctionTable,
  ) {
    this.userFunctions = new Map(importedFunctions)
    for (const node of program.body) {
      if (node.type === 'FunctionDeclaration') this.userFunctions.set(node.name, { declaration: node })
      else if (node.type === 'TypeDeclaration') this.registerType(node)
      else if (node.type === 'EnumDeclaration') this.registerEnum(node)
    }
    const functions = reachableFunctions(this.userFunctions)
    this.methodNames = new Set(functions.flatMap(({ name, isMethod }) => (isMethod ? lastPart(name) : [])))
    this.survey = surveyScript(program, functions)
    this.hasDeferredArguments = [...this.survey.calledNames].some((name) => builtins.get(name)?.deferred)
    this.variables = new VariableStore(run, this.survey.historyNames, (name) => this.builtinProperty(name))
    this.warnsOfNumberAsBool = run.scriptVersion >= 6
  }

  /** Makes a new call site of the built-in, with a memory of its own. */
  bindBuiltin(fnName: string, builtin: PineBuiltin, position: SourcePosition, shape: CallShape): PineBuiltinHandler {
    const place = `${position.line}_${position.column}`
    const key = place + this.countSite(`${place} ${fnName}`)
    const callSite = { ...shape, line: position.line, col: position.column, fnName, key }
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

  /** Whether the script declares the name before the function. */
  isDeclaredAbove(name: string, { declaration, library }: UserFunction): boolean {
    return !library && (this.survey.declarationLines.get(name) ?? Infinity) < declaration.line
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

  private registerType({ name, fields }: TypeDeclaration): void {
    const distinct = [...new Map(fields.map((field) => [field.name, field])).values()]
    const fieldIndexes = new Map(distinct.map((field, index) => [field.name, index]))
    this.udtTypes.set(name, { name, fields: distinct, fieldIndexes })
  }

  private registerEnum({ name, members, memberTitles }: EnumDeclaration): void {
    const entries = members.map(
      (member, index) => [member, { value: `${name}.${member}`, title: memberTitles?.[index] ?? member }] as const,
    )
    this.run.enums.set(name, { tag: '__enum__', members: new Map(entries) })
  }
}

function reachableFunctions(functions: FunctionTable): FunctionDeclaration[] {
  const tables = new Set([functions])
  const declarations = new Set<FunctionDeclaration>()
  for (const table of tables) {
    for (const { declaration, library } of table.values()) {
      declarations.add(declaration)
      if (library) tables.add(library)
    }
  }
  return [...declarations]
}
