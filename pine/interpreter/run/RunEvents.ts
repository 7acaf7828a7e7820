import type { PineAlertEvent, PineLogEntry } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { Finding } from '#pine/reading/findings.ts'
import type { CallSite } from '#pine/runtime/PineBuiltin.ts'
import type { SourcePosition } from '#pine/syntax/PineAst.ts'
import type { PineRun } from './PineRun.ts'

const ORDERS_IN_INDICATOR =
  '当前脚本以 indicator() 声明，但调用了 strategy.entry/exit/close/order/cancel 等下单函数。这些命令在指标脚本中会被忽略，无法回测。请把头部声明改为 strategy(...) 才能进入策略撮合。'

/**
 * The log lines, alerts and orders of a run. Each costs one output event, and is dropped when those have run out.
 * Executing a bar again takes none of them back.
 */
export class RunEvents {
  /** Lines that belong to no bar, or that must not be lost to the budget, are pushed directly. */
  readonly logs: PineLogEntry[] = []
  readonly alertEvents: PineAlertEvent[] = []
  readonly strategyCommands: PineStrategyCommand[] = []

  private readonly warnedKeys = new Set<string>()
  private readonly entryEmitMemo = { barIndex: -1, signatures: new Set<string>() }

  constructor(private readonly run: Pick<PineRun, 'barIndex' | 'budgets' | 'meta'>) {}

  addLog(level: PineLogEntry['level'], message: string, source?: string): void {
    const { barIndex, budgets } = this.run
    if (budgets.reserveOutputEvents(1, 'log')) this.logs.push({ level, message, barIndex, ...(source && { source }) })
  }

  /** Logs only the first time that the run sees the key. */
  warnOnce(message: string, key = message): void {
    this.logOnce('warn', message, key)
  }

  /** Logs what was found in the script before its first bar. The run then says nothing more of that place. */
  warnOfFinding({ line, column, library }: Finding, message: string): void {
    this.warnedKeys.add(library ? placeKey(library.line, library.column, library.path) : placeKey(line, column))
    this.logs.push({ level: 'warn', message, barIndex: 0, line })
  }

  /** Logs once for each place, with its line. The lines of a library mean nothing to the script that imports it. */
  warnAt({ line, column }: SourcePosition, message: string, libraryPath = ''): void {
    const place = placeKey(line, column, libraryPath)
    if (this.warnedKeys.has(place)) return
    this.warnedKeys.add(place)
    const { barIndex } = this.run
    this.logs.push({ level: 'warn', message, barIndex, ...(libraryPath === '' ? { line } : { source: libraryPath }) })
  }

  warnAtCall({ line, col, libraryPath }: CallSite, message: string): void {
    this.warnAt({ line, column: col }, message, libraryPath)
  }

  logOnce(level: PineLogEntry['level'], message: string, key = message): void {
    if (this.warnedKeys.has(key)) return
    this.warnedKeys.add(key)
    this.addLog(level, message)
  }

  addAlertEvent(event: PineAlertEvent): void {
    if (this.run.budgets.reserveOutputEvents(1, 'alert')) this.alertEvents.push(event)
  }

  /** An indicator's orders are dropped, with one warning. */
  addStrategyCommand(command: PineStrategyCommand): void {
    if (this.run.meta.kind !== 'strategy') this.warnOnce(ORDERS_IN_INDICATOR)
    else if (this.run.budgets.reserveOutputEvents(1, 'strategy_command')) this.strategyCommands.push(command)
  }

  /** Returns true the first time that the signature is seen on the current bar, over all its executions. */
  markEntryEmitted(signature: string): boolean {
    const memo = this.entryEmitMemo
    if (memo.barIndex !== this.run.barIndex) memo.signatures.clear()
    memo.barIndex = this.run.barIndex
    if (memo.signatures.has(signature)) return false
    memo.signatures.add(signature)
    return true
  }
}

function placeKey(line: number, column: number, libraryPath = ''): string {
  return `${libraryPath} ${line}:${column}`
}
