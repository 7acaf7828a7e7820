/*
 * Asks the reference service for the `limit_list_d` rows of one trade date and maps them to typed
 * records in the order they arrive. The row type is taken from the mapper's return value, so a
 * change to the mapper changes what callers see.
 */
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { fetchReferenceDataset } from './referenceClient.ts'

export type LimitListRow = ReturnType<typeof toLimitListRow>

/** The stocks that touched their price limit on a trade date. Empty until the day's list is published. */
export async function fetchLimitList(tradeDate: string): Promise<LimitListRow[]> {
  return (await fetchReferenceDataset('limit_list_d', tradeDate)).map(toLimitListRow)
}

function toLimitListRow(row: ReferenceRow) {
  // Read once for two fields: a null count gives `limitTimes` 0 with `limitTimesKnown` false,
  // while a real 0 gives 0 with true.
  const limitTimes = numberOrNull(row['limit_times'])
  const limit = upperText(row['limit'])
  // `limit` is left out entirely when its text is empty, so test for its presence.
  return {
    tradeDate: trimmedText(row['trade_date']),
    tsCode: trimmedText(row['ts_code']),
    name: trimmedText(row['name']),
    close: numberOrNull(row['close']) ?? 0,
    pctChg: numberOrNull(row['pct_chg']),
    fdAmount: numberOrNull(row['fd_amount']),
    firstTime: trimmedText(row['first_time']),
    lastTime: trimmedText(row['last_time']),
    openTimes: numberOrNull(row['open_times']) ?? 0,
    upStat: trimmedText(row['up_stat']),
    limitTimes: limitTimes ?? 0,
    limitTimesKnown: limitTimes !== null,
    ...(limit ? { limit } : {}),
  }
}
