import type { ExpressionBinding } from '#pine/runtime/requests/DeferredExpression.ts'
import type { Expression, Statement } from '#pine/syntax/PineAst.ts'
import { isBuiltinVariable } from './builtinVariables.ts'
import type { Execute, Operand, Variable } from './Operand.ts'
import type { PineRun } from './run/PineRun.ts'
import type { Script } from './Script.ts'
import type { ScriptModule, UserFunction } from './ScriptModule.ts'
import { surveyFunction } from './surveyNames.ts'

/** The two dispatchers. They are handed in, because they and the code for each kind of node call one another. */
export interface Compilers {
  expression(node: Expression, scope: Scope): Operand
  statement(node: Statement, scope: Scope): Execute
}

/**
 * How the variables were last written, up to one place in the script, latest first. The list is never changed, so a
 * function that is compiled later still sees it as it stood at the call.
 */
export interface Definitions {
  readonly variable: Variable
  /** Without a binding, only the variable's value is known. */
  readonly binding: ExpressionBinding | undefined
  readonly earlier: Definitions | undefined
}

/**
 * Finds the variable behind a name while the top level of the script, or the body of a function, is turned into
 * functions. It plays no part once they run.
 *
 * A body is compiled anew for each place that calls it, so each such place has its own parameters, variables and
 * built-in memory. Blocks open no scope: a name first written in an `if` or a loop lives on after it. Only the
 * variables of a loop's header end with the loop.
 */
export class Scope {
  readonly run: PineRun
  definitions: Definitions | undefined = undefined

  private readonly locals = new Map<string, Variable>()
  private readonly loops: ReadonlyMap<string, Variable>[] = []

  constructor(
    readonly script: Script,
    private readonly compilers: Compilers,
    readonly module: ScriptModule,
    /** How many calls lead here. */
    readonly depth = 0,
    readonly owner?: UserFunction,
    /** Set while the top level of a library runs: whoever imports it wants none of its plots and orders. */
    readonly isSilent = false,
  ) {
    this.run = script.run
  }

  get isInLoop(): boolean {
    return this.loops.length > 0
  }

  compile(node: Expression): Operand {
    return this.compilers.expression(node, this)
  }

  compileStatement(node: Statement): Execute {
    return this.compilers.statement(node, this)
  }

  /** The scope of a function that is called from here. */
  openCall(owner: UserFunction): Scope {
    return new Scope(this.script, this.compilers, owner.module, this.depth + 1, owner, this.isSilent)
  }

  /** A scope for code that is run from here, and that sees nothing but what the module declares. */
  openModule(module: ScriptModule): Scope {
    return new Scope(this.script, this.compilers, module, this.depth + 1)
  }

  /** Compiles a loop's body with the variables of its header in sight. */
  withinLoop<Result>(variables: ReadonlyMap<string, Variable>, compileBody: () => Result): Result {
    this.loops.push(variables)
    const result = compileBody()
    this.loops.pop()
    return result
  }

  /** A script's own `change` replaces the built-in one for the script, but not for the libraries that it imports. */
  findFunction(name: string): UserFunction | undefined {
    return this.module.functions.get(name)
  }

  /** Whether the name may hold something that the script put there. */
  isScriptVariable(name: string): boolean {
    return this.findLocal(name) !== undefined || this.module.survey.writtenNames.has(name)
  }

  /** Whether a dotted name starts at a variable of the script, or at one of a library as `lib.N` does. */
  isWithinVariable(dottedName: string): boolean {
    const [root = '', member] = dottedName.split('.', 2)
    return this.isScriptVariable(root) || this.module.findImportedVariable(`${root}.${member}`) !== undefined
  }

  findLocal(name: string): Variable | undefined {
    return this.loops.findLast((variables) => variables.has(name))?.get(name) ?? this.locals.get(name)
  }

  /** The variable that reading or assigning the name reaches. */
  lookup(name: string): Variable {
    return this.findLocal(name) ?? (this.isDeclaredBelow(name) ? this.declare(name) : this.global(name))
  }

  /** The variable of the module, or the built-in one, whatever a function has declared under the name. */
  global(name: string, module = this.module): Variable {
    return this.script.variables.global(name, module.variableKey(name))
  }

  /** The variable that declaring the name reaches. Within a function that is never one of the script's. */
  declare(name: string, sharedHistory?: Variable['history']): Variable {
    const known = this.findLocal(name)
    if (known || !this.owner) return known ?? this.global(name)
    const variable = this.script.variables.create(name, sharedHistory)
    this.locals.set(name, variable)
    return variable
  }

  define(variable: Variable, binding?: ExpressionBinding): void {
    if (this.script.hasDeferredArguments) this.definitions = { variable, binding, earlier: this.definitions }
  }

  /** Compiles a block that may not run. Afterwards only the values of the variables that it wrote can be relied on. */
  withinBranch<Result>(compileBlock: () => Result): Result {
    const before = this.definitions
    const result = compileBlock()
    const written = new Set<Variable>()
    for (let entry = this.definitions; entry && entry !== before; entry = entry.earlier) written.add(entry.variable)
    this.definitions = before
    for (const variable of written) this.define(variable)
    return result
  }

  /** Whether a name meant something where the function was written. */
  isKnownAbove(name: string): boolean {
    return isBuiltinVariable(name) || (!!this.owner && this.script.isDeclaredAbove(name, this.owner))
  }

  /**
   * In `sum = nz(sum[1]) + x` a function reads its own `sum` before declaring it. That is so unless the name already
   * meant something where the function was written.
   */
  private isDeclaredBelow(name: string): boolean {
    if (!this.owner || !surveyFunction(this.owner.declaration).declaredNames.has(name)) return false
    return !this.isKnownAbove(name)
  }
}
