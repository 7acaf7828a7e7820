import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import { collectPineV6StaticErrors } from '#pine/engine/collectPineV6StaticErrors.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { MAX_INPUT_BARS, MAX_RECORDED_ERRORS } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { RUN_WARNINGS } from '#pine/reading/findings.ts'
import { buildPineResult } from '#pine/runtime/outputs/buildPineResult.ts'
import type { PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import type { DeclarationStatement, PineAst } from '#pine/syntax/PineAst.ts'
import {
  applyDeclaration,
  applyDrawingLimits,
  readDeclarationArguments,
  TIMEFRAME_ARGUMENT,
  type DeclarationArguments,
} from './declaration.ts'
import { compileExpression } from './expressions/compileExpression.ts'
import { read, type Execute } from './Operand.ts'
import { buildBarExecutionState, type BarExecutionState } from './run/BarExecutionState.ts'
import type { BarPrices, PineRun } from './run/PineRun.ts'
import { TIMEOUT_MESSAGE } from './run/RunBudgets.ts'
import { Scope, type Compilers } from './Scope.ts'
import { Script } from './Script.ts'
import type { ScriptModule } from './ScriptModule.ts'
import { compileBlock } from './statements/blocks.ts'
import { compileStatement } from './statements/compileStatement.ts'

interface BarExecutionOptions {
  /** The prices of a tick. Without them the script sees the stored bar. */
  candle?: BarPrices
  /** Without a state, the bar counts as history. */
  executionState?: BarExecutionState
}

const COMPILERS: Compilers = { expression: compileExpression, statement: compileStatement }
const NO_COMMANDS: readonly PineStrategyCommand[] = []
const SECOND_DECLARATION =
  '检测到脚本中存在多个顶层 indicator()/strategy() 声明。后续声明已被忽略，以第一个声明的类型与参数为准。请清理脚本只保留一个顶层声明。'

/**
 * Runs one script over its bars, once. A driver calls `initForBarByBar`, then `executeSingleBarWithOptions` for the
 * bars in ascending order, and last `buildFinalResult`.
 *
 * The tree is turned into nested functions before the first bar, and names into `Variable`s; no code is made from text.
 *
 * A bar may be executed several times in a row. Each execution starts from the plain variables, the built-in memory
 * and the plots of the bar before; `var` variables, collections, drawings, logs and orders are not taken back.
 */
export class PineInterpreter {
  /** The computed arguments of the script's declaration, once the run has started. */
  declarationArguments: DeclarationArguments = new Map()

  private readonly program: PineAst
  private readonly script: Script
  /** Absent while the run has not started, and when it was refused. */
  private body: Execute | undefined = undefined

  constructor(
    readonly run: PineRun,
    module: ScriptModule,
    builtins: ReadonlyMap<string, PineBuiltin>,
  ) {
    this.program = module.program
    this.script = new Script(run, module, builtins)
  }

  /** Too many bars, or errors that version 6 finds in the tree, refuse the run: no bar is then executed. */
  initForBarByBar(): void {
    const { barCount, budgets } = this.run
    if (barCount > MAX_INPUT_BARS) {
      budgets.errors.push({ message: `输入 K 线超过上限 ${MAX_INPUT_BARS}（请求 ${barCount}）`, type: 'runtime' })
      return
    }
    const isAccepted = this.program.version < 6 || this.applyV6Checks()
    const scope = new Scope(this.script, COMPILERS, this.script.main)
    this.executeDeclarationStatement(scope)
    if (isAccepted) this.body = this.compileModules(scope)
  }

  /**
   * Returns the orders that this execution issued. A failure ends the bar's statements and is recorded, and the run
   * goes on; only a time budget that is spent before the bar begins is thrown.
   */
  executeSingleBarWithOptions(barIndex: number, options?: BarExecutionOptions): readonly PineStrategyCommand[] {
    const { run, body } = this
    if (!body) return NO_COMMANDS
    run.budgets.checkTimeout()
    if (run.executionCount++ > 0) this.leaveExecution(barIndex)
    run.enterBar(barIndex, options?.executionState ?? buildBarExecutionState(run.barCount, barIndex), options?.candle)

    const commands = run.events.strategyCommands
    const commandCount = commands.length
    try {
      this.script.variables.updateBuiltinVariables()
      body()
      for (const finish of this.script.barEndTasks) finish()
    } catch (failure) {
      if (run.budgets.errors.length < MAX_RECORDED_ERRORS) run.budgets.errors.push(describeFailure(failure, barIndex))
    }
    return commands.length > commandCount ? commands.slice(commandCount) : NO_COMMANDS
  }

  buildFinalResult(): PineScriptResult {
    return buildPineResult(this.run)
  }

  /** On each bar the libraries go first, so that their variables are up to date when a function reads them. */
  private compileModules(scope: Scope): Execute {
    const bodies = this.script.modules.map((module) => {
      const isMain = module === this.script.main
      const within = isMain ? scope : new Scope(this.script, COMPILERS, module, 0, undefined, true)
      return compileBlock(module.program.body, within)
    })
    const [only] = bodies
    if (only && bodies.length === 1) return only
    return () => {
      for (const body of bodies) body()
      return null
    }
  }

  /** Only the next execution shows whether the one before was its bar's last. */
  private leaveExecution(nextBarIndex: number): void {
    const { run } = this
    if (nextBarIndex !== run.barIndex) return this.script.variables.recordSeriesHistory()
    this.script.variables.restorePreviousBar()
    run.series.forgetBar(nextBarIndex)
    run.plots.forgetBar(nextBarIndex)
  }

  private applyV6Checks(): boolean {
    const { errors, warnings } = collectPineV6StaticErrors(this.program)
    for (const { code, message, line } of warnings) {
      this.run.events.logs.push({ level: 'warn', message, line })
      if (code === 'numeric_as_bool') this.script.warnsOfNumberAsBool = false
    }
    for (const { message, line, column } of errors.slice(0, MAX_RECORDED_ERRORS))
      this.run.budgets.errors.push({ message, line, column, type: 'parse' })
    return errors.length === 0
  }

  private executeDeclarationStatement(scope: Scope): void {
    const { meta, drawings, events } = this.run
    const [declaration, second] = this.program.body.filter((node) => node.type === 'DeclarationStatement')
    if (!declaration) return
    this.declarationArguments = readDeclarationArguments(declaration, (value) => read(scope.compile(value)))
    applyDeclaration(meta, declaration, this.declarationArguments)
    applyDrawingLimits(drawings.drawingLimits, this.declarationArguments)
    if (second) events.addLog('warn', SECOND_DECLARATION)
    this.checkTimeframe(declaration)
  }

  /** A script is always worked out on the chart's bars. */
  private checkTimeframe({ args }: DeclarationStatement): void {
    const declared = args.find(({ name }) => TIMEFRAME_ARGUMENT.test(name))
    const timeframe = declared && this.declarationArguments.get(declared.name)
    if (typeof timeframe !== 'string' || timeframe === '') return
    if (parsePineTimeframe(timeframe)?.period !== this.run.timeframe.period)
      this.run.events.warnAt(declared!.value, RUN_WARNINGS.declaredTimeframe)
  }
}

function describeFailure(failure: unknown, barIndex: number): PineDiagnostic {
  if (!(failure instanceof PineRuntimeError))
    return { message: `[bar ${barIndex}] ${String(failure)}`, type: 'runtime' }
  const { message, line, column } = failure
  const type = message === TIMEOUT_MESSAGE ? 'timeout' : 'runtime'
  return { message: `[bar ${barIndex}] ${message}`, ...(line !== undefined && { line, column }), type }
}
