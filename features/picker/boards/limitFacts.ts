import { formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'

/** The heads of what `limitFactsOf` tells. */
export const LIMIT_FACTS = ['chartUi.picker.highestBoard', 'chartUi.picker.sealAmount', 'chartUi.picker.firstLimitTime']

/** The facts are those of a limit up. A row of the limit down counts its days and its sealed orders too. */
export function limitFactsOf(
  row: Pick<LimitListRow, 'limit' | 'limitTimes' | 'fdAmount' | 'firstTime'> | undefined,
): string[] {
  const isSealed = row?.limit === 'U'
  const time = row && row.limit !== 'D' && row.firstTime.padStart(6, '0')
  return [
    isSealed ? String(row.limitTimes) : MISSING_NUMBER,
    isSealed ? formatTurnoverText(row.fdAmount) : MISSING_NUMBER,
    time && row.firstTime ? `${time.slice(0, 2)}:${time.slice(2, 4)}` : MISSING_NUMBER,
  ]
}
