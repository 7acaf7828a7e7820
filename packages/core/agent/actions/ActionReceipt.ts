import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFilledText,
  isFlag,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
} from '#packages/core/records/guards.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AgentAction } from './AgentAction.ts'
import { isPineRunResult, type PineRunResult } from './scriptActions.ts'
import { MAX_CHART_OPS, OP_STATUSES, type ChartOpReceipt } from './ChartOp.ts'

const RECEIPT_STATES = ['applied', 'failed', 'cancelled', 'undone'] as const
export type ReceiptState = (typeof RECEIPT_STATES)[number]

/** What has become of one item of an action that works on a list. */
export interface ActionItemResult {
  index: number
  status: (typeof OP_STATUSES)[number]
  errorCode?: string
  /** How many objects the item has touched, for an item that stands for many. */
  count?: number
  instrumentId?: string
  /** These three tell of a row that the user could correct: whether they did, and what was written. */
  edited?: boolean
  quantity?: number
  avgCost?: number
}

/** How an action has ended, as the page reports it. */
export interface ActionReceipt {
  actionId: string
  contextHash: string
  state: ReceiptState
  /** Tells this receipt, when it is sent again, from one that another device sends for the same action. */
  key?: string
  /** What was made, changed or brought back. */
  objectIds?: string[]
  errorCode?: string
  itemResults?: ActionItemResult[]
  chartOpResults?: ChartOpReceipt[]
  /** What the run of a script has shown. */
  pineRun?: PineRunResult
}

const isCode = textOf({ maxLength: 64, pattern: String.raw`^\w+$` })
const isObjectId = textOf({ maxLength: 240 })
const isStatus = choiceOf({ enum: OP_STATUSES })
const MAX_ITEMS = 500
const MAX_OBJECTS = 200

const isItemResult = recordOf({
  index: wholeOf({ minimum: 0 }),
  status: isStatus,
  errorCode: optionalOf(isCode),
  count: optionalOf(wholeOf({ minimum: 0 })),
  instrumentId: optionalOf(isObjectId),
  edited: optionalOf(isFlag),
  quantity: optionalOf(isFiniteNumber),
  avgCost: optionalOf(isFiniteNumber),
})

const isChartOpReceipt = recordOf({
  index: wholeOf({ minimum: 0, maximum: MAX_CHART_OPS - 1 }),
  status: isStatus,
  objectIds: itemsOf(isObjectId, { maxItems: 64 }),
  skippedShapes: optionalOf(wholeOf({ minimum: 0 })),
  errorCode: optionalOf(isCode),
})

export const isActionReceipt = recordOf({
  actionId: isFilledText,
  contextHash: textOf({ maxLength: 64, pattern: '^(?:[a-f0-9]{64})?$' }),
  state: choiceOf({ enum: RECEIPT_STATES }),
  key: optionalOf(textOf({ maxLength: 64 })),
  objectIds: optionalOf(itemsOf(isObjectId, { maxItems: MAX_OBJECTS })),
  errorCode: optionalOf(isCode),
  itemResults: optionalOf(itemsOf(isItemResult, { maxItems: MAX_ITEMS })),
  chartOpResults: optionalOf(itemsOf(isChartOpReceipt, { maxItems: MAX_CHART_OPS })),
  pineRun: optionalOf(isPineRunResult),
})

type ReceiptDetails = Omit<ActionReceipt, 'actionId' | 'contextHash' | 'state' | 'key'>

export function receiptOf(
  { id: actionId, contextHash }: AgentAction,
  state: ReceiptState,
  details: ReceiptDetails = {},
): ActionReceipt {
  return withoutUndefined({ actionId, contextHash, state, ...details })
}

/** A list counts as applied unless nothing of it worked and something went wrong. */
export function itemsReceiptOf(
  action: AgentAction,
  itemResults: ActionItemResult[],
  objectIds: string[] | undefined,
): ActionReceipt {
  const failed = itemResults.find(({ status }) => status === 'failed')
  if (failed && !itemResults.some(({ status }) => status === 'applied')) {
    return receiptOf(action, 'failed', { errorCode: failed.errorCode, itemResults })
  }
  return receiptOf(action, 'applied', { objectIds, itemResults })
}

/** The action with the outcome that the receipt tells. */
export function applyReceipt(action: AgentAction, receipt: ActionReceipt): AgentAction {
  const { actionId: _actionId, contextHash: _contextHash, key: _key, pineRun, ...outcome } = receipt
  const { errorCode: _errorCode, ...before } = action
  return { ...before, ...outcome, ...(pineRun && { pineRunResult: pineRun }) }
}
