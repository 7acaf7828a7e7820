// The data of the boards tab. Each loader keeps its answers for a while, and falls back to the last one when it fails.
import { t } from '#app/i18n/i18n.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { queryReferenceDataset, toTradeDate } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { toMarketDataError } from '#market-data/facade/MarketDataError.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/**
 * Flows are asked for again after 30 seconds, the members of a board only after half an hour. The
 * hook in `useBoardMoneyFlow.ts` retries after 60 seconds, so by then the kept flows have expired
 * and the retry reaches the service.
 */
const FLOW_LIFETIME_MS = 30_000
const DAILY_LIFETIME_MS = 300_000
const MEMBERS_LIFETIME_MS = 1_800_000

export interface BoardMoneyFlowSnapshot {
  /** The rows, by the board's code. */
  data: Map<string, { name: string; netAmount: number | null; memberCount: number }>
  /** YYYYMMDD, or empty when no day had flows. */
  tradeDate: string
  /**
   * When true, `flowRefreshDelayMs` picks the one-minute retry instead of waiting for the next
   * trading evening.
   */
  partial: boolean
}

export interface BoardMember {
  tsCode: string
  name: string
  /** The date is written YYYYMMDD. */
  inDate?: string
}

export interface MemberQuote {
  close: number | null
  pctChg: number | null
}

export interface LoadOutcome {
  error: string | null
  /** The value is an earlier one, because the load failed. */
  stale: boolean
}

interface Source<Value> {
  /**
   * Has to fail by rejecting, as the async functions here do. `load` handles the rejection through
   * `then`, so an error thrown before the promise exists would bypass `report` and the fallback.
   */
  read: () => Promise<Value>
  lifetimeMs: number
  /** Stands in for a failure that has no message. */
  failureKey: string
  report: (failure: unknown) => void
}

type Loaded<Value> = LoadOutcome & { value: Value | undefined }

const log = createLogger('BoardPicker')
/**
 * All loaders share this map and are told apart by their keys, such as `concept:5` or `limits:`
 * with a date. The values are untyped and cast on reading, so one key must stand for one type.
 */
const kept = new Map<string, { value: unknown; fetchedAt: number }>()
const underWay = new Map<string, Promise<Loaded<unknown>>>()

onStartFresh(() => {
  kept.clear()
  underWay.clear()
})

/**
 * Sends no request and does not check the age, so expired flows are returned too. The key must be
 * built exactly as in `loadBoardMoneyFlow`, or a finished load would never show on the screen.
 */
export function keptBoardMoneyFlow(kind: BoardKind, window: number): BoardMoneyFlowSnapshot | undefined {
  return kept.get(`${kind}:${window}`)?.value as BoardMoneyFlowSnapshot | undefined
}

export async function loadBoardMoneyFlow(kind: BoardKind, window: number) {
  const key = `${kind}:${window}`
  const { value, ...outcome } = await load<BoardMoneyFlowSnapshot>(key, {
    async read() {
      const { boards, tradeDate, partial } = await marketDataApi.fetchBoardMoneyFlow({ kind, window })
      const data = new Map(
        boards.map(({ code, name, netAmount, memberCount = 0 }) => [code, { name, netAmount, memberCount }]),
      )
      // A missing date becomes empty, which `flowRefreshDelayMs` treats like absent flows and
      // retries after a minute.
      return { data, tradeDate: tradeDate ?? '', partial }
    },
    lifetimeMs: FLOW_LIFETIME_MS,
    failureKey: 'chartUi.indicatorHooks.boardFlowLoadFailed',
    report: (failure) => log.info(t('chartUi.indicatorHooks.boardNativeUnavailable', { key }), failure),
  })
  return { snapshot: value, ...outcome }
}

export function loadIndustryMembers(id: string, name: string) {
  return loadList<BoardMember>(`industry-members:${id}`, {
    async read() {
      const { items } = await marketDataApi.fetchIndustryStocks({ id, name })
      // The entry date survives only for a member without an exit date. A row that has an exit
      // date stays in the list but loses both dates.
      return items.map(({ inDate, outDate, ...member }) => (inDate && !outDate ? { ...member, inDate } : member))
    },
    lifetimeMs: MEMBERS_LIFETIME_MS,
    failureKey: 'chartUi.picker.industryMembersLoadFailed',
    report: (failure) => log.warn(`加载行业 ${id} 成分股失败`, failure),
  })
}

export function loadConceptMembers(id: string, name: string) {
  return loadList<BoardMember>(`concept-members:${id}`, {
    async read() {
      const { items } = await marketDataApi.fetchConceptStocks({ id, name })
      return items.map((member) => ({ tsCode: member.tsCode, name: member.name }))
    },
    lifetimeMs: MEMBERS_LIFETIME_MS,
    failureKey: 'chartUi.picker.conceptMembersLoadFailed',
    report: (failure) => log.warn(`加载概念 ${id} 成分股失败`, failure),
  })
}

export function loadLimitSentiment(date: string) {
  // One normalised form serves as the key, the request and the filter below, so different
  // spellings of a day share one answer.
  const tradeDate = toTradeDate(date)
  return loadList<LimitListRow>(`limits:${tradeDate}`, {
    async read() {
      const { items } = await marketDataApi.fetchLimitList({ tradeDate })
      // Rows without a code or of another day are dropped. If none remain, `loadList` forgets the
      // answer and the next call asks again.
      return items.filter((item) => item.tsCode && toTradeDate(item.tradeDate) === tradeDate)
    },
    lifetimeMs: DAILY_LIFETIME_MS,
    failureKey: 'chartUi.picker.limitSentimentLoadFailed',
    report: (failure) => log.warn('加载涨跌停情绪数据失败', failure),
  })
}

/** The closes of the last closed day, by ts code. */
export async function loadMarketQuoteMap(): Promise<ReadonlyMap<string, MemberQuote>> {
  // Goes to `load` directly, so unlike the lists an empty map is kept for its five minutes. The
  // error is dropped: after a failure callers get the earlier map, or an empty one if there was
  // none.
  const { value } = await load('market-quotes', {
    async read() {
      const rows = await queryReferenceDataset('daily')
      return new Map(
        rows.map((row) => [
          trimmedText(row['ts_code']),
          { close: numberOrNull(row['close']), pctChg: numberOrNull(row['pct_chg']) },
        ]),
      )
    },
    lifetimeMs: DAILY_LIFETIME_MS,
    failureKey: 'chartUi.picker.memberQuoteLoadFailed',
    report: (failure) => log.warn('加载全市场行情失败', failure),
  })
  return value ?? new Map()
}

/** An empty list is not kept, so that it is asked for again. */
async function loadList<Item>(key: string, source: Source<Item[]>): Promise<LoadOutcome & { items: Item[] }> {
  // The value is undefined when a load fails with nothing kept, so callers get an empty list
  // beside the error.
  const { value: items = [], ...outcome } = await load(key, source)
  if (items.length === 0) kept.delete(key)
  return { items, ...outcome }
}

/** Never rejects. Calls for one key share a request. */
async function load<Value>(
  key: string,
  { read, lifetimeMs, failureKey, report }: Source<Value>,
): Promise<Loaded<Value>> {
  const last = kept.get(key)
  // The age counts from the last success. Flows fetched at 0 ms are served from memory up to
  // 29,999 ms, and at 30,000 ms a request goes out.
  if (last && Date.now() - last.fetchedAt < lifetimeMs) return { value: last.value as Value, error: null, stale: false }
  if (!underWay.has(key)) {
    const outcome = read().then(
      (value) => {
        kept.set(key, { value, fetchedAt: Date.now() })
        return { value, error: null, stale: false }
      },
      (failure) => {
        report(failure)
        const { message } = toMarketDataError(failure, t(failureKey))
        // The kept entry is left untouched with its old time, so the next call after a failure
        // tries the service again at once. `stale` is true only if there was an earlier value to
        // return.
        return { value: last?.value, error: message, stale: last !== undefined }
      },
    )
    // The promise stored is the one after `finally`, so the entry is already gone when waiting
    // callers resume. Without the removal, a failed outcome would be handed out for good.
    underWay.set(
      key,
      outcome.finally(() => underWay.delete(key)),
    )
  }
  return underWay.get(key) as Promise<Loaded<Value>>
}
