// Evidence about who trades and what is written: dragon-tiger lists, chips, the boards' money flows, the day's briefs.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isNullableFiniteNumber,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { EVIDENCE_FIELDS, exactly } from './evidenceFields.ts'

const AMOUNTS = { buy: isNullableFiniteNumber, sell: isNullableFiniteNumber, net: isNullableFiniteNumber }
const isOptionalNumber = optionalOf(isNullableFiniteNumber)

export type DragonTigerEvidence = Guarded<typeof isValidDragonTiger>
export const isValidDragonTiger = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('dragon_tiger'),
  windowFrom: isText,
  windowTo: isText,
  /** "wan_yuan" is ten thousand yuan, "yi_yuan" a hundred million. */
  amountUnit: choiceOf({ enum: ['yuan', 'wan_yuan', 'yi_yuan'] }),
  appearances: itemsOf(
    recordOf({
      tradeDate: isText,
      reason: isText,
      pctChange: isNullableFiniteNumber,
      ...AMOUNTS,
      turnoverRate: isNullableFiniteNumber,
      /** What the stock has returned since, in percent, after one, three and five trading days. */
      returnT1: isOptionalNumber,
      returnT3: isOptionalNumber,
      returnT5: isOptionalNumber,
    }),
  ),
  seats: itemsOf(
    recordOf({
      name: isText,
      side: choiceOf({ enum: ['buy', 'sell'] }),
      ...AMOUNTS,
      isInstitution: optionalOf(isFlag),
      tradeDate: optionalOf(isText),
    }),
  ),
})

export type ChipEvidence = Guarded<typeof isValidChipDistribution>
export const isValidChipDistribution = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('chip_distribution'),
  instrumentId: optionalOf(isText),
  tradeDate: isText,
  /** How much of the shares was bought below the close. */
  winnerRatePct: isNullableFiniteNumber,
  weightAvgCost: isNullableFiniteNumber,
  /** The price that so many percent of the shares have cost at most. */
  cost5: isNullableFiniteNumber,
  cost15: isNullableFiniteNumber,
  cost50: isNullableFiniteNumber,
  cost85: isNullableFiniteNumber,
  cost95: isNullableFiniteNumber,
  hisLow: isNullableFiniteNumber,
  hisHigh: isNullableFiniteNumber,
  /** From the lowest price up. */
  bands: itemsOf(recordOf({ priceLow: isFiniteNumber, priceHigh: isFiniteNumber, percent: isFiniteNumber })),
})

const isBoardFlowList = itemsOf(recordOf({ name: isText, code: isText, netAmountYi: isFiniteNumber }))

export type BoardFlowEvidence = Guarded<typeof isValidBoardFlow>
export const isValidBoardFlow = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('board_money_flow'),
  boardKind: choiceOf({ enum: ['industry', 'concept'] }),
  windowDays: (value: unknown): value is 1 | 5 => value === 1 || value === 5,
  tradeDates: itemsOf(isText),
  topInflow: isBoardFlowList,
  topOutflow: isBoardFlowList,
})

export type DailyBriefEvidence = Guarded<typeof isValidDailyBrief>
export const isValidDailyBrief = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('daily_brief'),
  items: itemsOf(
    recordOf({
      briefDate: isText,
      session: choiceOf({ enum: ['noon', 'close'] }),
      title: isText,
      summary: isText,
      publishedAt: optionalOf(isText),
    }),
  ),
})
