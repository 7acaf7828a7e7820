import { isPlainSeries } from '#pine/interpreter/expressions/members.ts'
import type { ScriptModule, UserFunction } from '#pine/interpreter/ScriptModule.ts'
import { lastPart, surveyFunction } from '#pine/interpreter/surveyNames.ts'
import type {
  Expression,
  FunctionCall,
  FunctionDeclaration,
  IndexExpression,
  SourcePosition,
} from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import type { Finding } from './findings.ts'
import { FixedValues, type Owner } from './FixedValues.ts'
import { knownNames } from './KnownNames.ts'

type SkipCode = 'skippedWhenFalse' | 'skippedWhenTrue' | 'skippedInBranch'

/** Something that doesn't run on every bar, and what decides that. */
interface Skip {
  readonly code: SkipCode
  readonly conditions: readonly Expression[]
}

/** What a function needs to know of the bars on which it isn't called. */
export interface FunctionMemory {
  /** It calls something with memory, or looks back at a variable of its own. */
  needsEveryBar: boolean
  /** The parameters that it looks back at. A variable that is given for one has its history in any case. */
  readonly lookedBackAt: Set<string>
}

/** These give an element for an index, and no history. */
const COLLECTION_CALL = /^(?:array\.(?:from|copy|slice|concat|new\w*)|str\.split)$/

/**
 * Finds averages, crosses and look backs that miss bars, because they stand in a branch or behind an `and`. The reader of
 * a script tells it where it is in the tree, in the order of the source. The answers come at the end, since a branch that
 * is always or never taken misses nothing, and what its condition depends on may stand further down.
 */
export class SkippedPlaces {
  readonly fixed: FixedValues
  readonly memories = new Map<FunctionDeclaration, FunctionMemory>()

  private readonly methods = new Map<string, UserFunction[]>()
  private readonly doubts: (() => Finding | undefined)[] = []
  private skips: readonly Skip[] = []
  private owner: Owner = undefined
  private isWithinRequest = false

  constructor(
    private readonly module: ScriptModule,
    /** The functions of a library, as its own reading knows them. */
    private readonly memoriesOfLibrary: (library: ScriptModule) => ReadonlyMap<FunctionDeclaration, FunctionMemory>,
  ) {
    this.fixed = new FixedValues(module)
    for (const found of module.functions.values()) {
      const { isMethod, name } = found.declaration
      if (isMethod) this.methods.set(lastPart(name), [...(this.methods.get(lastPart(name)) ?? []), found])
    }
  }

  findings(): Finding[] {
    return this.doubts.flatMap((judge) => judge() ?? [])
  }

  withinFunction(declaration: FunctionDeclaration, visitBody: () => void): void {
    const { owner } = this
    this.owner = declaration
    this.memories.set(declaration, { needsEveryBar: false, lookedBackAt: new Set() })
    this.withinSkips([], visitBody)
    this.owner = owner
  }

  /** Notes what a variable gets its value from, beside the conditions around this place. */
  noteValue(name: string, origins: readonly (Expression | undefined)[]): void {
    this.fixed.write(name, [...origins, ...this.skips.flatMap(({ conditions }) => conditions)], this.owner)
  }

  /** Visits what runs only when the conditions say so. */
  within(code: SkipCode, conditions: readonly Expression[], visitPart: () => void): void {
    this.withinSkips([...this.skips, { code, conditions }], visitPart)
  }

  /** What is requested is worked out on all of its own bars, whenever the request runs. */
  withinRequest(visitArguments: () => void): void {
    const { isWithinRequest } = this
    this.isWithinRequest = true
    visitArguments()
    this.isWithinRequest = isWithinRequest
  }

  noteCall(call: FunctionCall, dottedName: string | undefined, visitArguments: () => void): void {
    const name = dottedName ?? (call.callee.type === 'MemberExpression' ? call.callee.property : '')
    const called = this.functionsOf(call, dottedName)
    for (const { declaration } of called) this.fixed.addCall(declaration, call, this.owner)
    const isBuiltinWithMemory = called.length === 0 && knownNames().withMemory.has(name)
    if (!isBuiltinWithMemory && !called.some((found) => this.needsEveryBar(found, call))) return visitArguments()
    this.note({ line: call.line, column: call.column }, name)
    // The arguments miss the same bars, which needs telling once.
    this.withinSkips([], visitArguments)
  }

  /**
   * The engine records the script's variables and plain series on every bar, and those of a function on every bar after
   * its first call. Other expressions are recorded only where they run.
   */
  noteLookBack({ object, index, line, column }: IndexExpression, visitObject: () => void): void {
    const isCurrentValue = index.type === 'NumberLiteral' && index.value === 0
    const name = dottedNameOf(object)
    if (name !== undefined && !isCurrentValue) this.noteVariable(name)
    const isCollection = object.type === 'FunctionCall' && COLLECTION_CALL.test(dottedNameOf(object.callee) ?? '')
    const isRecorded = name !== undefined || (!this.owner && isPlainSeries(object, this.module))
    if (isCurrentValue || isCollection || isRecorded) return visitObject()
    this.note({ line, column })
    this.withinSkips([], visitObject)
  }

  /** Notes that the history of a variable is read. */
  private noteVariable(name: string): void {
    const { owner } = this
    const memory = owner && this.memories.get(owner)
    if (!memory || this.isWithinRequest) return
    if (owner.params.some((parameter) => parameter.name === name)) memory.lookedBackAt.add(name)
    else if (surveyFunction(owner).declaredNames.has(name)) memory.needsEveryBar = true
  }

  private note(position: SourcePosition, functionName?: string): void {
    if (this.isWithinRequest) return
    const { skips, owner } = this
    if (owner) this.memories.get(owner)!.needsEveryBar = true
    if (skips.length === 0) return
    this.doubts.push(() => {
      const skip = skips.findLast(({ conditions }) => !conditions.every((node) => this.fixed.isFixed(node, owner)))
      if (!skip) return undefined
      if (functionName === undefined) return { code: 'skippedHistory', ...position }
      return { code: skip.code, ...position, params: { function: functionName } }
    })
  }

  private needsEveryBar({ declaration, module }: UserFunction, call: FunctionCall): boolean {
    const memories = module === this.module ? this.memories : this.memoriesOfLibrary(module)
    const memory = memories.get(declaration)
    if (!memory || memory.needsEveryBar) return memory !== undefined
    if (memory.lookedBackAt.size === 0) return false
    const args = this.fixed.argumentsFor(declaration, call)
    return declaration.params.some(({ name }, position) => {
      const argument = args[position]
      if (!argument || !memory.lookedBackAt.has(name)) return false
      const variable = dottedNameOf(argument)
      if (variable !== undefined) this.noteVariable(variable)
      return variable === undefined
    })
  }

  /** The functions that a call may reach. Which type an object has isn't known. */
  private functionsOf({ callee }: FunctionCall, name = ''): readonly UserFunction[] {
    const found = this.module.functions.get(name)
    if (name.includes('.') && knownNames().builtins.has(name)) return []
    if (found) return [found]
    return (callee.type === 'MemberExpression' && this.methods.get(callee.property)) || []
  }

  private withinSkips(skips: readonly Skip[], visitPart: () => void): void {
    const outer = this.skips
    this.skips = skips
    visitPart()
    this.skips = outer
  }
}
