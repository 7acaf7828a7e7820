import { BUILTIN_PROPERTY_NAMES, BUILTIN_VARIABLES } from './builtinVariables.ts'
import { Variable, type Evaluate } from './Operand.ts'
import type { PineRun } from './run/PineRun.ts'

interface LiveVariable {
  readonly variable: Variable
  readonly evaluate: Evaluate
}

/**
 * The variables of a run, and what happens to them between bars. A variable keeps its value until the script writes
 * it again, so nothing is copied for a new bar except the values that a repeated execution must start from.
 */
export class VariableStore {
  private readonly globals = new Map<string, Variable>()
  private readonly all: Variable[] = []
  private readonly withHistory: Variable[] = []
  private readonly builtinVariables: LiveVariable[] = []

  constructor(
    private readonly run: PineRun,
    private readonly historyNames: ReadonlySet<string>,
    private readonly builtinProperty: (name: string) => Evaluate | undefined,
  ) {
    for (const name of historyNames) if (this.readerOf(name)) this.global(name)
  }

  /**
   * The script's own or built-in variable of that name. It is made at its first mention, holding na. The key differs
   * from the name for a library's variable, see `ScriptModule.variableKey`.
   */
  global(name: string, key = name): Variable {
    return this.globals.get(key) ?? this.createGlobal(name, key)
  }

  /** `sharedHistory` belongs to another variable, which also records it. */
  create(name: string, sharedHistory?: Variable['history']): Variable {
    const variable = new Variable()
    this.all.push(variable)
    if (sharedHistory) variable.history = sharedHistory
    else if (this.historyNames.has(name)) {
      variable.history = this.run.series.createSeries()
      this.withHistory.push(variable)
    }
    return variable
  }

  /** A script that declares a built-in name with `var` keeps its own value. */
  updateBuiltinVariables(): void {
    for (const { variable, evaluate } of this.builtinVariables) if (!variable.isPersistent) variable.value = evaluate()
  }

  /** Called once for each bar, when its last execution is over and the run still stands on it. */
  recordSeriesHistory(): void {
    for (const variable of this.withHistory) {
      if (variable.other === undefined) variable.history!.record(variable.number)
      else variable.history!.recordValue(variable.other)
    }
    for (const variable of this.all) variable.mark()
  }

  restorePreviousBar(): void {
    for (const variable of this.all) variable.rollBack()
  }

  private createGlobal(name: string, key: string): Variable {
    const variable = this.create(name)
    this.globals.set(key, variable)
    const evaluate = this.readerOf(name)
    if (!evaluate) return variable
    this.builtinVariables.push({ variable, evaluate })
    // The first mention may stand in a function that is first called in the middle of a bar.
    if (this.run.executionCount > 0) variable.value = evaluate()
    return variable
  }

  private readerOf(name: string): Evaluate | undefined {
    const readVariable = BUILTIN_VARIABLES.get(name)
    if (readVariable) return () => readVariable(this.run)
    return BUILTIN_PROPERTY_NAMES.has(name) || name.startsWith('ta.') ? this.builtinProperty(name) : undefined
  }
}
