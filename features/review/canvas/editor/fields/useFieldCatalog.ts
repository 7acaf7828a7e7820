import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

export interface CatalogState {
  status: 'idle' | 'loading' | 'ready' | 'error'
  catalog: FieldCatalog | undefined
  reload: () => void
}

/** What conditions and sorts can ask about. Nothing is read until it is wanted. */
export function useFieldCatalog(isWanted = true): CatalogState {
  const { locale } = useI18n()
  const [attempt, setAttempt] = useState(0)
  const run = `${locale} ${attempt}`
  const [last, setLast] = useState<{ run: string; catalog?: FieldCatalog }>()
  useEffect(() => {
    if (!isWanted) return undefined
    return readThroughOutage(
      () => reviewCanvasApi.catalog(),
      (catalog) => setLast({ run, catalog }),
      () => setLast({ run }),
    )
  }, [isWanted, run])
  const isSettled = last?.run === run
  return {
    status: isSettled ? (last.catalog ? 'ready' : 'error') : isWanted ? 'loading' : 'idle',
    // The names of the last language are better than none.
    catalog: last?.catalog,
    reload: () => setAttempt((count) => count + 1),
  }
}
