/*
 * Searches one keyword across several scopes, reading a module-wide cache first and requesting
 * just the scopes that have no fresh answer. When the cache covers them all, the result is ready
 * within the render. Otherwise an effect waits out the debounce, fetches into the cache and
 * settles the search by reading the cache again. The settled search also serves as the last answer
 * while a newer keyword loads.
 */
import { useEffect, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import type { PickerSearchScope } from '#features/picker/categories/categoryRules.ts'
import { measureCatalogRequest } from '#features/picker/list/measureCatalogRequest.ts'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

export const SEARCH_DEBOUNCE_MS = 120
const ROWS_PER_SCOPE = 50
const ANSWER_LIFETIME_MS = 600_000
/**
 * Counts answers of single scopes, not keywords: one keyword searched in two scopes takes two
 * places.
 */
const MAX_KEPT_ANSWERS = 1000
const ALL_SCOPES = { categoryKey: 'unified', categoryLabel: 'unified' }
const NO_RESULTS: ScopeResult[] = []

interface ScopeResult {
  scope: PickerSearchScope
  items: PickerInstrument[]
  hasMore: boolean
}

interface Search {
  keyword: string
  scopes: readonly PickerSearchScope[]
  /** The rows carry labels, so an answer belongs to a language. */
  locale: string
  scopesKey: string
}

interface Settled {
  search: Search
  results: ScopeResult[]
}

const answers = new LruMap<string, { result: ScopeResult; answeredAt: number }>(MAX_KEPT_ANSWERS)

onStartFresh(() => answers.clear())

/**
 * Searches a trimmed keyword in all scopes at once. A keyword that was answered before shows at once. Until a new one
 * is answered, the last answer stays, marked as stale. What an outage has left without an answer is asked again after it.
 */
export function useScopedCatalogSearch(keyword: string, scopes: readonly PickerSearchScope[]) {
  const { locale } = useI18n()
  const [retries, setRetries] = useState(0)
  const retry = () => setRetries((count) => count + 1)
  const scopesKey = `${locale}|${scopes.map(({ key }) => key).join()}`
  const [settled, setSettled] = useState<Settled>()
  // Identity matters here: the render-time update and the effect both compare this object. The
  // retry count is part of its key, so a retry yields a new search for the same keyword and reads
  // the cache again.
  const search = useStableValue({ keyword, scopes, locale, scopesKey }, `${scopesKey}|${retries}|${keyword}`)
  const kept = useMemo(() => keptResults(search), [search])
  // An empty keyword counts as answered with no results, so it never sends a request.
  const isKept = !keyword || kept.length === scopes.length
  // Set during render so that cached results also become the last answer for the next keyword. The
  // identity check keeps this from looping.
  if (isKept && settled?.search !== search) setSettled({ search, results: kept })

  useEffect(() => {
    if (isKept) return
    const request = new AbortController()
    const debounce = setTimeout(() => {
      void fetchMissing(search, request.signal).then(() => {
        // A failed request ends here too, with the scopes that have an answer, possibly none.
        if (!request.signal.aborted) setSettled({ search, results: keptResults(search) })
      })
    }, SEARCH_DEBOUNCE_MS)
    return () => {
      clearTimeout(debounce)
      request.abort()
    }
  }, [search, isKept])

  // A change of language or scopes drops the last answer, since its labels and groups would not
  // fit.
  const last = settled?.search.scopesKey === scopesKey ? settled : undefined
  const hasAnswered = isKept || last?.search === search
  // Undefined while the search is still open, true when it ended with a scope unanswered, and
  // false when nothing is left to ask.
  useReturnRetry(hasAnswered ? !isKept && last!.results.length < scopes.length : undefined, retry)
  const current = { resultsKeyword: keyword, stale: false, loading: false, failed: false, retry }
  if (isKept) return { ...current, results: kept }
  // A scope that answered with no rows still has a result, so only a search without a single
  // answer has failed.
  if (last?.search === search) return { ...current, results: last.results, failed: last.results.length === 0 }
  // Rows already kept for some scopes of the new keyword go before the complete answer to the old
  // one.
  if (!last || kept.some(({ items }) => items.length > 0)) return { ...current, results: kept, loading: true }
  const resultsKeyword = last.search.keyword
  return { ...current, results: last.results, resultsKeyword, stale: resultsKeyword !== keyword, loading: true }
}

function keptResults(search: Search): ScopeResult[] {
  return search.keyword ? search.scopes.flatMap((scope) => keptResult(search, scope) ?? []) : NO_RESULTS
}

function keptResult(search: Search, scope: PickerSearchScope): ScopeResult | undefined {
  const answer = answers.get(answerKeyOf(search, scope))
  return answer && Date.now() - answer.answeredAt < ANSWER_LIFETIME_MS ? answer.result : undefined
}

/** A scope that fails stays without an answer, and is asked again by a retry. */
async function fetchMissing(search: Search, signal: AbortSignal): Promise<void> {
  const { keyword } = search
  const scopes = search.scopes.filter((scope) => !keptResult(search, scope))
  const measure = measureCatalogRequest(ALL_SCOPES, keyword)
  try {
    const groups = await marketDataApi.searchPickerCatalogGroups({ keyword, scopes, limit: ROWS_PER_SCOPE, signal })
    // A reply to an abandoned search is not stored.
    if (signal.aborted) return
    for (const scope of scopes) {
      // A scope that the reply leaves out is stored as an empty answer, so it is not asked again
      // until that expires.
      const { items = [], hasMore = false } = groups.find(({ key }) => key === scope.key) ?? {}
      const result = { scope, hasMore, items: items.map((item) => ({ ...item, unifiedScopeKey: scope.key })) }
      answers.set(answerKeyOf(search, scope), { result, answeredAt: Date.now() })
    }
    measure.answered(groups.reduce((sum, { items }) => sum + items.length, 0))
  } catch (failure) {
    if (!signal.aborted) measure.failed(failure)
  }
}

function answerKeyOf({ locale, keyword }: Search, scope: PickerSearchScope): string {
  // Case is ignored, so "AAPL" and "aapl" share an answer.
  return `${locale}|${scope.key}|${keyword.toLowerCase()}`
}
