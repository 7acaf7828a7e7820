import { useEffect, useMemo, useState } from 'react'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { loadStockList, searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { hasLetters, rankSymbolCandidates, type PinyinScorer } from './rankSymbolCandidates.ts'

const MAX_CANDIDATES = 6
const UNIVERSE_LIMIT = 12

interface PinyinSearch {
  score?: PinyinScorer
  stockList: StockInfo[]
}

interface SymbolCandidates {
  candidates: StockInfo[]
  isLoading: boolean
  /** The catalogue could not be searched, so an empty list doesn't mean that there is nothing. */
  hasFailed: boolean
}

const log = createLogger('QuickSymbolSearch')

/**
 * Ranks the watchlist and the stock list for a query, and what the catalogue finds. Six shares that have the text in their
 * name or inside their code must not hide the fund or the future whose code begins with it.
 */
export function useSymbolCandidates(query: string): SymbolCandidates {
  const watchlist = useAppStore((state) => state.watchlist)
  const pinyin = usePinyinSearch(hasLetters(query))
  const local = useMemo(
    () =>
      query
        ? rankSymbolCandidates([...watchlist, ...(pinyin?.stockList ?? [])], query, MAX_CANDIDATES, pinyin?.score)
        : [],
    [watchlist, pinyin, query],
  )

  const [found, setFound] = useState({ query: '', items: [] as StockInfo[], hasFailed: false })
  useEffect(() => {
    if (!query) return undefined
    const request = new AbortController()
    void findInUniverse(query, request.signal).then((items) => {
      if (!request.signal.aborted) setFound({ query, items: items ?? [], hasFailed: !items })
    })
    return () => request.abort()
  }, [query])

  // What the last query found stays while it still matches, so that the list does not empty at each key.
  const forThisText = found.query === query ? found.items : []
  const known = [...local, ...found.items]
  const candidates = rankSymbolCandidates(known, query, MAX_CANDIDATES, pinyin?.score, forThisText)
  const isLoading = (query !== '' && found.query !== query) || (hasLetters(query) && !pinyin)
  return { candidates, isLoading, hasFailed: found.hasFailed }
}

/** Returns undefined when the search has failed. */
async function findInUniverse(keyword: string, signal: AbortSignal): Promise<StockInfo[] | undefined> {
  try {
    return (await searchUniverse({ keyword, limit: UNIVERSE_LIMIT, pickerOnly: true }, signal)).items
  } catch (error) {
    if (!signal.aborted) log.warn('The catalogue could not be searched', error)
    return undefined
  }
}

/** What fails to load is left out, and is tried again by the next search. */
function usePinyinSearch(isWanted: boolean): PinyinSearch | undefined {
  const [search, setSearch] = useState<PinyinSearch>()
  const isComplete = !!search?.score && search.stockList.length > 0
  useEffect(() => {
    if (!isWanted || isComplete) return
    const leaveOut = (error: unknown) => log.warn('The search by pinyin is incomplete', error)
    void Promise.all([
      importWithRecovery(() => import('#market-data/instruments/pinyin/scoreQuickJumpPinyin.ts')).catch(leaveOut),
      loadStockList().catch(leaveOut),
    ]).then(([code, stockList]) => setSearch({ score: code?.scoreQuickJumpPinyin, stockList: stockList ?? [] }))
  }, [isWanted, isComplete])
  return search
}
