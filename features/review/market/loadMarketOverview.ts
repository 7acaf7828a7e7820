/*
 * Gathers one trading day of the mainland market from several sources into the input of the
 * overview. loadMarketOverview starts the reads together, with one SourceReads collecting their
 * failures, and joinSources merges what has arrived. An undefined source means no answer so far,
 * or none at all, and is replaced by a neutral value. readSummary works through three sources in
 * turn until one gives the breadth. If the lists are slow, a first result goes out with a promise
 * of the full one.
 */
import { readLimitList } from '#features/review/data/convergeFacts.ts'
import { needsLogin, SourceReads, type ReviewFailure } from '#features/review/data/failures.ts'
import type { Loaded } from '#features/review/data/useReviewData.ts'
import {
  fetchMarketDaily,
  fetchMarketFundFlows,
  fetchNorthboundFlows,
  fetchReviewIndexCards,
  fetchReviewScreener,
  REVIEW_INDEX_LIST,
} from '#market-data/end-of-day/endOfDayReaders.ts'
import { fetchReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { latestSettledTradeDate } from '#packages/core/markets/settledDays.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { limitListDateOf, type FundFlowDay, type MarketOverviewInput } from './overview.ts'

const EMPTY_LIST_CHECK_MS = 5 * MINUTE_MS
/** How long the rest of the market's day waits for its lists. */
const PATIENCE_MS = 3 * SECOND_MS

interface DaySummary {
  /**
   * The day the figures belong to, which can be earlier than the day asked for.
   */
  tradeDate: string
  up: number | null
  down: number | null
  isSample?: boolean
  floatMvYi: number | null
  fundFlows: readonly FundFlowDay[]
}

/**
 * The mainland's market on one day. All sources are asked at once: one summary tells the breadth and the money flows, and
 * only without it are they read from the exchanges' totals and day by day. Slow lists don't hold up the others, and
 * follow as the `rest`.
 */
export async function loadMarketOverview(tradeDate: string): Promise<Loaded<MarketOverviewInput>> {
  const reads = new SourceReads()
  const summary = readSummary(tradeDate, reads)
  // An empty answer is turned into a failure by filled, so it is recorded and the indices stay
  // undefined.
  const indices = reads.read('indexQuotes', () => filled(fetchReviewIndexCards(tradeDate)))
  const limitList = reads.read('limitList', () => readLimitList(tradeDate))
  // Without the feature the source isn't asked, and an empty list stands in, which is neither a
  // failure nor something to wait for.
  const northFlows = hasEditionFeature('northbound')
    ? reads.read('northFlow', () => filled(fetchNorthboundFlows()))
    : Promise.resolve([])
  const soon = <Value>(source: Promise<Value>) => raceWithTimeout(source, PATIENCE_MS)
  // The summary and the indices are awaited in full, however long they take; the limit of 3
  // seconds applies to the two lists alone.
  const first = await Promise.all([summary, indices, soon(limitList), soon(northFlows)])
  if (!reads.isWaiting) return joinSources(tradeDate, first, reads.failures)
  // Awaits the reads already under way, so no source is asked a second time.
  const all = Promise.all([summary, indices, limitList, northFlows])
  const rest = all.then((sources) => joinSources(tradeDate, sources, reads.failures))
  // joinSources throws if it has neither a summary nor rows. Without this test, a slow limit list
  // would end in an error although it could still supply the day, so in that case the caller waits
  // for the rest. The first result gets its own copy of the failures, since reads that are still
  // running may add to the shared list.
  const hasFigures = first[0] !== undefined || first[1] !== undefined
  return hasFigures ? { ...joinSources(tradeDate, first, [...reads.failures]), rest } : rest
}

function joinSources(
  tradeDate: string,
  [summary, indices, limitList, northFlows]: readonly [
    DaySummary | undefined,
    MarketOverviewInput['indices'] | undefined,
    MarketOverviewInput['limitList'] | undefined,
    MarketOverviewInput['northFlows'] | undefined,
  ],
  failures: ReviewFailure[],
): Loaded<MarketOverviewInput> {
  // Northbound flows alone don't make a day. If a source asked for a login, the error carries
  // status 401 instead of being a plain one.
  if (!summary && !limitList?.length && !indices?.length) {
    const message = 'No source has figures of the day'
    throw needsLogin(failures) ? new HttpError(message, { status: 401 }) : new Error(message)
  }
  // The order matters: the summary is spread over the defaults and replaces them, tradeDate
  // included. limitList stays null when unknown, as an empty list means a day without limit-ups.
  const value = {
    tradeDate,
    up: null,
    down: null,
    isSample: false,
    floatMvYi: null,
    fundFlows: [],
    ...summary,
    limitList: limitList ?? null,
    indices: indices ?? [],
    northFlows: northFlows ?? [],
  }
  const listDate = limitListDateOf(limitList ?? [])
  // A list without a date isn't called late; the case of an empty list is handled by mayFollow.
  const isListLate = listDate !== '' && listDate < tradeDate
  // Late if the summary is missing or of an earlier day, if the limit list is, or if fewer indices
  // came than REVIEW_INDEX_LIST names.
  const isLate =
    !summary || summary.tradeDate < tradeDate || isListLate || (indices?.length ?? 0) < REVIEW_INDEX_LIST.length
  // A day without limit-ups is possible. On the latest one, the list may also not have come out yet.
  const mayFollow = limitList?.length === 0 && tradeDate === latestSettledTradeDate()
  return { value, failures, isLate, nextAtMs: mayFollow ? Date.now() + EMPTY_LIST_CHECK_MS : null }
}

/** These readers answer a failure with an empty list. */
async function filled<Row>(read: Promise<Row[]>): Promise<Row[]> {
  // Throwing here lets reads.read see a failure, where an empty list would pass for a good answer.
  const rows = await read
  if (rows.length === 0) throw new Error('The source has no rows')
  return rows
}

async function readSummary(tradeDate: string, reads: SourceReads): Promise<DaySummary | undefined> {
  const [row] = (await reads.read('marketDailyAggregate', () => fetchReferenceDataset('market_daily', tradeDate))) ?? []
  const [up, down] = [numberOrNull(row?.['up_count']), numberOrNull(row?.['down_count'])]
  // Both counts are needed. A row with only one of them is passed over in favour of the sources
  // below.
  if (row && up !== null && down !== null) {
    return {
      tradeDate: dashedTradeDate(trimmedText(row['trade_date'])) || tradeDate,
      up,
      down,
      floatMvYi: numberOrNull(row['float_mv']),
      fundFlows: listOf(row['fund_flows']).map(toFundFlowDay),
    }
  }
  // These two are asked together, and only once the aggregate has fallen short. The money flows
  // are kept whichever source then gives the breadth.
  const [totals, fundFlows] = await Promise.all([
    reads.read('marketDaily', () => fetchMarketDaily(tradeDate)),
    reads.read('fundFlow', () => fetchMarketFundFlows(tradeDate)),
  ])
  // Totals of another day are refused, unlike the aggregate's row, which may carry its own earlier
  // date.
  if (totals?.tradeDate === tradeDate && totals.upCount !== null && totals.downCount !== null) {
    const { upCount, downCount, floatMvYi } = totals
    return { tradeDate, up: upCount, down: downCount, floatMvYi, fundFlows: fundFlows ?? [] }
  }
  // The last resort counts the screener's stocks and marks the result as a sample. Changes of 1.2,
  // 0, -0.5 and null give one up and one down, since 0 belongs to neither side.
  const changes = (await reads.read('marketSample', () => fetchReviewScreener(tradeDate)))
    ?.map(({ pctChg }) => pctChg)
    .filter(isFiniteNumber)
  // Without a single usable change there is no summary at all, and the money flows go with it.
  if (!changes?.length) return undefined
  return {
    tradeDate,
    up: changes.filter((change) => change > 0).length,
    down: changes.filter((change) => change < 0).length,
    isSample: true,
    floatMvYi: null,
    fundFlows: fundFlows ?? [],
  }
}

/**
 * Unknown amounts stay null and don't become 0, because the panel's average and its count of
 * outflow days leave out null.
 */
function toFundFlowDay(value: unknown): FundFlowDay {
  const day = fieldsOf(value)
  return {
    tradeDate: dashedTradeDate(trimmedText(day['trade_date'])),
    netAmount: numberOrNull(day['net_yi']),
    buyElgAmount: numberOrNull(day['buy_elg_yi']),
  }
}
