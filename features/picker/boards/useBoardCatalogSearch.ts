import { useEffect, useState } from 'react'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('BoardPicker')

/** Finds A-shares, the only instruments that belong to boards. */
export function useBoardCatalogSearch(typed: string, enabled: boolean, { limit = 50, debounceMs = 0 } = {}) {
  const keyword = enabled ? typed.trim() : ''
  const [answer, setAnswer] = useState<{ keyword: string; items: PickerInstrument[] }>()

  useEffect(() => {
    if (!keyword) return
    const request = new AbortController()
    const { signal } = request
    async function search(): Promise<void> {
      const { items } = await marketDataApi
        .fetchPickerCatalog({ category: 'a-stock', keyword, limit, signal })
        .catch((failure) => {
          if (!signal.aborted) log.warn('The search for members failed.', failure)
          return { items: [] }
        })
      if (!signal.aborted) setAnswer({ keyword, items })
    }
    const debounce = setTimeout(() => void search(), debounceMs)
    return () => {
      clearTimeout(debounce)
      request.abort()
    }
  }, [keyword, limit, debounceMs])

  return answer?.keyword === keyword ? { ...answer, loading: false } : { keyword, items: [], loading: keyword !== '' }
}
