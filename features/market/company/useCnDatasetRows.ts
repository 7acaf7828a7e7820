import { useCallback } from 'react'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { useMarketInstrument } from '#features/market/MarketInstrument.ts'
import { clearMarketSnapshotFailures, readCached } from '#market-data/facade/marketSnapshotCache.ts'
import { skipsCnReferenceData } from '#market-data/reference/companies/coverage.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

const CACHE = 'market-tab'
/** The datasets change once a day. A failure keeps the other panels from asking for the same again at once. */
const READ = { ttlMs: 10 * MINUTE_MS, cooldownMs: 5000 }

export interface CardState<Data> {
  data: Data | null
  loading: boolean
  error: string | null
  retry: () => void
}

const isMainlandCompany = ({ code, market, type }: StockInfo) =>
  !skipsCnReferenceData({ symbol: code, market, assetType: type })

/** Reads a dataset of the market tab's instrument. Where it can't have one, nothing is asked. */
export function useCnDatasetRows<Row>(
  dataset: string,
  fetcher: (stock: StockInfo) => Promise<Row[]>,
  applies: (stock: StockInfo) => boolean = isMainlandCompany,
): CardState<readonly Row[]> {
  const stock = useMarketInstrument()
  return useCachedRead(
    useCallback(async () => {
      if (!applies(stock)) return []
      return readCached(`${CACHE}:${dataset}:${toQualifiedCode(stock)}`, () => fetcher(stock), READ)
    }, [dataset, fetcher, applies, stock]),
  )
}

/** A panel belongs to one instrument, and so does what it has read. The service refuses guests, so nothing is asked for them. */
export function useCachedRead<Data>(load: () => Promise<Data | null>, cachePrefix = CACHE): CardState<Data> {
  const userId = useAuthStore((auth) => (auth.isLoggedIn ? (auth.user?.id ?? '') : undefined))
  const { value, error, isLoading, reload } = useAnswer(
    useCallback(async () => (userId === undefined ? null : load()), [load, userId]),
  )
  return {
    data: value ?? null,
    loading: isLoading,
    error: error ?? null,
    retry: () => {
      clearMarketSnapshotFailures(cachePrefix)
      reload()
    },
  }
}
