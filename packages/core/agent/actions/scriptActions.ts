// What the agent can do with the user's scripts. A `scriptId` is always the service's id of a script.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isText,
  itemsOf,
  nullable,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'

/** The field of each action that says what it does. An action has the one of its type. */
export interface ScriptPayloads {
  scriptSave?: ScriptSave
  scriptRun?: ScriptRun
  scriptManage?: ScriptManage
  communityInstall?: CommunityInstall
  pineRun?: PineRun
}

/** Saves a draft as a new script, or in the place of one that the user has. */
export interface ScriptSave {
  mode: 'create' | 'overwrite'
  title: string
  kind: ScriptKind
  /** The turn that holds the draft. */
  draftTurnId: string
  /** Of the draft's source. */
  sourceSha256: string
  /** These three are there for "overwrite". The hash is of the script's text as the agent has seen it. */
  targetScriptId?: string
  targetSourceSha256?: string
  changedLines?: number
}

/** "sandbox" runs on the bars of the chart and draws nothing. "editor" runs in the studio. */
export type RunTarget = 'sandbox' | 'editor'

interface RunOrder {
  sourceSha256: string
  kind: ScriptKind
  target: RunTarget
  mode: 'run' | 'backtest'
}

/** Runs a saved script. */
export interface ScriptRun extends RunOrder {
  scriptId: string
  title: string
}

/** Runs the draft of an answer. */
export interface PineRun extends RunOrder {
  draftTurnId: string
  draftId: string
  /** As the draft declares it. */
  title?: string
}

export interface ScriptManage {
  /** Only "delete" works on more than one script. */
  op: 'rename' | 'delete' | 'restore_version'
  items: ScriptManageItem[]
}

export interface ScriptManageItem {
  scriptId: string
  title: string
  newTitle?: string
  /** For "delete": of the script's text as the agent has seen it. */
  sourceSha256?: string
  versionId?: string
  versionNumber?: number
  /** ISO 8601. */
  versionCreatedAt?: string
}

export interface CommunityInstall {
  /** The community's id. */
  scriptId: string
  title: string
  kind: ScriptKind
  author?: string
}

export const RUN_ERROR_TYPES = ['data', 'timeout', 'runtime', 'parse', 'backtest', 'permission'] as const
const RUN_STATUSES = ['ok', 'data_failed', 'timed_out', 'runtime_failed', 'parse_failed', 'backtest_failed'] as const
export type PineRunStatus = (typeof RUN_STATUSES)[number]

const MAX_PLOTS = 100
const MAX_NOTES = 20

const isPineRunError = recordOf({
  type: choiceOf({ enum: RUN_ERROR_TYPES }),
  message: textOf({ maxLength: 500 }),
  line: optionalOf(wholeOf({ minimum: 1 })),
  column: optionalOf(wholeOf({ minimum: 1 })),
})
export type PineRunError = Guarded<typeof isPineRunError>

/** What a run has shown, as the page reports it. Figures that have no bound, such as a profit factor, may be null. */
export const isPineRunResult = recordOf({
  sourceSha256: textOf({ pattern: '^[a-f0-9]{64}$' }),
  target: choiceOf({ enum: ['sandbox', 'editor'] }),
  mode: choiceOf({ enum: ['run', 'backtest'] }),
  interval: textOf({ maxLength: 16 }),
  barCount: wholeOf({ minimum: 0 }),
  status: choiceOf({ enum: RUN_STATUSES }),
  errors: itemsOf(isPineRunError, { maxItems: MAX_NOTES }),
  warnings: itemsOf(textOf({ maxLength: 500 }), { maxItems: MAX_NOTES }),
  plots: itemsOf(recordOf({ name: isText, last: nullable(isFiniteNumber) }), { maxItems: MAX_PLOTS }),
  backtest: optionalOf(
    recordOf({
      totalTrades: wholeOf({ minimum: 0 }),
      winRate: isFiniteNumber,
      totalReturnPct: isFiniteNumber,
      annualizedReturn: nullable(isFiniteNumber),
      maxDrawdownPct: isFiniteNumber,
      sharpeRatio: isFiniteNumber,
      profitFactor: nullable(isFiniteNumber),
      buyHoldReturnPct: isFiniteNumber,
      avgHoldingBars: isFiniteNumber,
    }),
  ),
  adjustment: optionalOf(textOf({ maxLength: 16 })),
  dataSource: optionalOf(choiceOf({ enum: ['synthetic'] })),
})
export type PineRunResult = Guarded<typeof isPineRunResult>
