import type {
  PineBarColorOutput,
  PineBgColorOutput,
  PineBoxOutput,
  PineFillOutput,
  PineHLineOutput,
  PineLabelOutput,
  PineLinefillOutput,
  PineLineOutput,
  PinePlotCandleOutput,
  PinePlotOutput,
  PineShapeOutput,
  PineTableOutput,
} from './pineOutputs.ts'
import type { PineStrategyCommand, TradeDirection } from './PineStrategyCommand.ts'
import type { StrategyExecutionReport } from './StrategyExecutionReport.ts'

export type CommissionType = 'percent' | 'cash_per_contract' | 'cash_per_order'
export type DefaultQtyType = 'fixed' | 'percent_of_equity' | 'cash'

/** What a script's `indicator(…)` or `strategy(…)` declares. */
export interface PineScriptMeta {
  kind: 'indicator' | 'strategy'
  title: string
  shorttitle?: string
  overlay: boolean
  language: 'pine'
  initialCapital?: number
  /** A fraction of the traded value for the type "percent", otherwise an amount. */
  commission?: number
  commissionType?: CommissionType
  /** The slippage in ticks. */
  slippage?: number
  processOrdersOnClose?: boolean
  pyramiding?: number
  /** This always equals `defaultQtyValue`. */
  defaultQty?: number
  defaultQtyType?: DefaultQtyType
  defaultQtyValue?: number
  marginLong?: number
  marginShort?: number
  fillLimitsAssumptionTicks?: number
  /** Arguments that the script gives and that have no effect. */
  unsupportedParams?: string[]
}

/** Lines and columns count from 1. */
export interface PineDiagnostic {
  message: string
  line?: number
  column?: number
  type: 'runtime' | 'timeout' | 'parse'
  /** What to write instead. Only syntax errors have a hint. */
  hint?: string
}

export interface PineLogEntry {
  level: 'info' | 'warn' | 'error'
  message: string
  barIndex?: number
  line?: number
  source?: string
}

export interface PineAlertEvent {
  source: 'alertcondition' | 'strategy_entry' | 'strategy_exit'
  title: string
  message: string
  barIndex: number
  time: number
  price: number
  frequency?: 'all' | 'once_per_bar' | 'once_per_bar_close'
  direction?: TradeDirection
  signalId?: string
}

/** An input is identified by its title alone. For a choice, `defval` is the index of the default option. */
export interface PineInputDeclaration {
  title: string
  defval: number
  minval?: number
  maxval?: number
  step?: number
  inputType?: 'session' | 'symbol' | 'text_area'
  defvalText?: string
  options?: { label: string; source: string }[]
}

export type StrategySignal =
  | { barIndex: number; type: 'entry'; direction: TradeDirection; id: string }
  | { barIndex: number; type: 'close'; id: string }
  | { barIndex: number; type: 'exit'; fromId: string }

/** The latest orders of a strategy, for readers that need only entries and exits. */
export interface StrategyStandardOutput {
  signals: StrategySignal[]
  /** How many commands were looked at, those that give no signal included. */
  lastSignalsCount: number
}

export type PineAiFeatures = Record<string, number>

/** The result of one run of a script. It is plain data and can be posted between threads. */
export interface PineScriptResult {
  meta: PineScriptMeta
  plots: PinePlotOutput[]
  plotCandles?: PinePlotCandleOutput[]
  shapes: PineShapeOutput[]
  lines: PineLineOutput[]
  linefills?: PineLinefillOutput[]
  boxes: PineBoxOutput[]
  hlines: PineHLineOutput[]
  bgcolors: PineBgColorOutput[]
  /** One record when any bar has a colour, otherwise none. */
  barcolors: PineBarColorOutput[]
  fills: PineFillOutput[]
  labels: PineLabelOutput[]
  tables: PineTableOutput[]
  strategyCommands: PineStrategyCommand[]
  alertEvents: PineAlertEvent[]
  logs: PineLogEntry[]
  errors: PineDiagnostic[]
  /** The time in milliseconds. */
  executionTime: number
  inputDeclarations?: PineInputDeclaration[]
  aiFeatures?: PineAiFeatures
  strategyStandardOutput?: StrategyStandardOutput
  /** What the broker made of a strategy's commands. */
  strategyRuntimeOutput?: StrategyExecutionReport
}

/** Begins the warning for a call of an unknown function. The call gives na, and the run goes on. */
export const UNDEFINED_FUNCTION = '函数未定义'
/** Begins the warning for an unknown variable or constant, which is na. */
export const UNDEFINED_NAME = '名称未定义'

/** A missing bar magnifier has a notice of its own. */
const BAR_MAGNIFIER = /^use_bar_magnifier/

/**
 * Tells whether the engine says here that a run is not the script which was written: an unknown name, a request that it
 * can't work out, and the like.
 */
export function isEngineWarning({ level, source, message }: PineLogEntry): boolean {
  return level === 'warn' && source !== 'script' && !BAR_MAGNIFIER.test(message)
}

const DEFAULT_SCRIPT_TITLE = 'Pine Script'

export function defaultScriptMeta(title = DEFAULT_SCRIPT_TITLE): PineScriptMeta {
  return { kind: 'indicator', title, overlay: false, language: 'pine' }
}

export function emptyScriptResult(meta = defaultScriptMeta()): PineScriptResult {
  return {
    meta,
    plots: [],
    shapes: [],
    lines: [],
    boxes: [],
    hlines: [],
    bgcolors: [],
    barcolors: [],
    fills: [],
    labels: [],
    tables: [],
    strategyCommands: [],
    alertEvents: [],
    logs: [],
    errors: [],
    executionTime: 0,
  }
}

/** The result of a run that could not start or could not finish. */
export function failedScriptResult(message: string, executionTime = 0): PineScriptResult {
  return { ...emptyScriptResult(), errors: [{ message, type: 'runtime' }], executionTime, inputDeclarations: [] }
}
