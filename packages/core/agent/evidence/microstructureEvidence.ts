// One moment of an instrument's order book, its latest trades, and the day's flow of orders.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isNullableFiniteNumber,
  isSafeInteger,
  isText,
  itemsOf,
  nullable,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { EVIDENCE_FIELDS, exactly, READING_FIELDS } from './evidenceFields.ts'

/** Only a section that is "ready" or "stale" has figures to show. */
const SECTION_STATES = ['ready', 'stale', 'unavailable', 'unsupported'] as const
export type SectionState = (typeof SECTION_STATES)[number]

export const DEPTH_LEVELS = 5
const DEPTH_LEVEL_LABELS = ['level1', 'level5', 'level10'] as const

const isState = choiceOf({ enum: SECTION_STATES })
const isShortText = optionalOf(textOf({ maxLength: 64 }))
const isLevelList = itemsOf(recordOf({ price: isFiniteNumber, volume: isFiniteNumber }), { maxItems: DEPTH_LEVELS })
const isImbalance: Guard<number> = (value): value is number => isFiniteNumber(value) && Math.abs(value) <= 1

export type DepthSection = Guarded<typeof isDepth>
const isDepth = recordOf({
  state: isState,
  levelsLabel: choiceOf({ enum: DEPTH_LEVEL_LABELS }),
  /** The best price first. */
  bids: isLevelList,
  asks: isLevelList,
  spread: isNullableFiniteNumber,
  spreadBps: isNullableFiniteNumber,
  /** From -1, when all orders are to sell, to 1. */
  imbalance: nullable(isImbalance),
})

export type EvidenceTrade = Guarded<typeof isTrade>
const isTrade = recordOf({
  timeMs: isSafeInteger,
  price: isFiniteNumber,
  volume: isFiniteNumber,
  /** 1 for a trade that a buyer has set off, -1 for a seller's. */
  side: isFiniteNumber,
})

export type TradesSection = Guarded<typeof isTrades>
const isTrades = recordOf({
  state: isState,
  granularity: choiceOf({ enum: ['snapshot_3s', 'tick'] }),
  count: wholeOf({ minimum: 0 }),
  /** The newest last. */
  items: itemsOf(isTrade, { maxItems: 20 }),
  largeTrades: optionalOf(itemsOf(isTrade, { maxItems: 5 })),
  coverageFrom: isShortText,
  coverageTo: isShortText,
})

/** The last minute, and the last hour. */
const isFlowTotal = recordOf({
  buyVolume: isNullableFiniteNumber,
  sellVolume: isNullableFiniteNumber,
  buyTurnover: isNullableFiniteNumber,
  sellTurnover: isNullableFiniteNumber,
})

export type OrderFlowSection = Guarded<typeof isOrderFlow>
const isOrderFlow = recordOf({
  state: isState,
  vwap: isNullableFiniteNumber,
  activeBuyVolume: isNullableFiniteNumber,
  activeSellVolume: isNullableFiniteNumber,
  netBuyVolume: isNullableFiniteNumber,
  activeBuyTurnover: isNullableFiniteNumber,
  activeSellTurnover: isNullableFiniteNumber,
  minute: isFlowTotal,
  hour: isFlowTotal,
  coverageFrom: isShortText,
  sessionComplete: optionalOf(isFlag),
  /** What buyers have set off more than sellers since the session began. */
  cvd: optionalOf(
    itemsOf(recordOf({ timeMs: isSafeInteger, cvd: isFiniteNumber, price: isNullableFiniteNumber }), { maxItems: 60 }),
  ),
})

export type MicrostructureEvidence = Guarded<typeof isValidMicrostructureEvidence>
export const isValidMicrostructureEvidence = recordOf({
  ...EVIDENCE_FIELDS,
  ...READING_FIELDS,
  kind: exactly('market_microstructure'),
  asOf: isText,
  sessionOpen: isFlag,
  depth: optionalOf(isDepth),
  trades: optionalOf(isTrades),
  orderflow: optionalOf(isOrderFlow),
})
