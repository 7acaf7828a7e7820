// Who holds a mainland company: its largest holders and their trades, how many there are, and when locked shares may be
// sold. All readers reject when the service fails.
import { nullableNumber, number, recordReader, text } from '#market-data/reference/columns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { compareTexts, latestFirst, readCompanyStatementRows } from './statements.ts'

const readTopHolder = recordReader({
  annDate: text('ann_date'),
  endDate: text('end_date'),
  holderName: text('holder_name'),
  holdAmount: number('hold_amount'),
  holdRatio: number('hold_ratio'),
  holdChange: number('hold_change'),
  holderType: text('holder_type'),
})

const readHolderTrade = recordReader({
  annDate: text('ann_date'),
  holderName: text('holder_name'),
  holderType: text('holder_type'),
  inDe: text('in_de'),
  changeVol: nullableNumber('change_vol'),
  changeVolUnit: () => 'share' as const,
  changeRatio: number('change_ratio'),
  afterVol: nullableNumber('after_share'),
  afterRatio: number('after_ratio'),
  avgPrice: number('avg_price'),
  totalShare: number('total_share'),
})

const readHolderNumber = recordReader({
  tsCode: text('ts_code'),
  annDate: (row) => text('ann_date')(row) || text('end_date')(row),
  endDate: text('end_date'),
  holderNum: (row) => Math.round(numberOrNull(row['holder_num']) ?? 0),
})

const readShareFloat = recordReader({
  tsCode: text('ts_code'),
  annDate: text('ann_date'),
  floatDate: text('float_date'),
  floatShare: number('float_share'),
  floatRatio: nullableNumber('float_ratio'),
  holderName: text('holder_name'),
  shareType: text('share_type'),
})

/** The newest period first, and within one the largest holder. */
export function fetchTop10HoldersWithFallback(company: StockInfo) {
  return readTopHolders('top10_holders', company)
}

export function fetchTop10FloatHoldersWithFallback(company: StockInfo) {
  return readTopHolders('top10_floatholders', company)
}

/** A trade of nobody in particular tells nothing. */
export async function fetchHolderTradesWithFallback(company: StockInfo) {
  const trades = (await readCompanyStatementRows('stk_holdertrade', company)).map(readHolderTrade)
  return trades.filter(({ holderName }) => holderName).sort((a, b) => compareTexts(b.annDate, a.annDate))
}

/** Each count with its change from the one before, which is null where there is none. */
export async function fetchHolderNumbersWithFallback(company: StockInfo) {
  const counts = latestFirst((await readCompanyStatementRows('stk_holdernumber', company)).map(readHolderNumber))
  return counts.map((count, i) => {
    const before = counts[i + 1]?.holderNum ?? 0
    return { ...count, holderNumChange: before > 0 ? count.holderNum - before : null }
  })
}

export async function fetchShareFloatsWithFallback(company: StockInfo) {
  const floats = (await readCompanyStatementRows('share_float', company)).map(readShareFloat)
  return floats.sort((a, b) => compareTexts(b.floatDate, a.floatDate))
}

async function readTopHolders(dataset: 'top10_holders' | 'top10_floatholders', company: StockInfo) {
  const holders = (await readCompanyStatementRows(dataset, company)).map(readTopHolder)
  return holders.sort((a, b) => compareTexts(b.endDate, a.endDate) || b.holdRatio - a.holdRatio)
}
