/*
 * Searches the A-share catalogue for the typed text once the debounce has passed, and returns the
 * items with loading and failure flags. Each answer carries its keyword, and only an answer to the
 * current keyword is shown.
 */
import { useEffect, useState } from 'react'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

const log = createLogger('BoardPicker')

interface Answer {
  keyword: string
  items: PickerInstrument[]
  hasFailed: boolean
}

/** Finds A-shares, the only instruments that belong to boards. */
export function useBoardCatalogSearch(typed: string, enabled: boolean, { limit = 50, debounceMs = 0 } = {}) {
  // A disabled search counts as an empty keyword, so it sends nothing and is not loading.
  const keyword = enabled ? typed.trim() : ''
  const [answer, setAnswer] = useState<Answer>()
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!keyword) return undefined
    const reading = new Slot()
    const search = () => {
      const read = readThroughOutage(
        (signal) => marketDataApi.fetchPickerCatalog({ category: 'a-stock', keyword, limit, signal }),
        ({ items }) => setAnswer({ keyword, items, hasFailed: false }),
        (failure) => {
          log.warn('The search for members failed.', failure)
          setAnswer({ keyword, items: [], hasFailed: true })
        },
      )
      reading.set(read)
    }
    const debounce = setTimeout(search, debounceMs)
    // Runs on each change of keyword, so neither a waiting timer nor an earlier read outlives its
    // keyword.
    return releaseAll(reading, () => clearTimeout(debounce))
  }, [keyword, limit, debounceMs, attempt])

  // An answer to another keyword is replaced by an empty one, and this new object is what marks
  // the search as loading below.
  const own = answer?.keyword === keyword ? answer : { keyword, items: [], hasFailed: false }
  return {
    ...own,
    loading: keyword !== '' && own !== answer,
    retry: () => {
      // Clearing the answer brings the loading state back. The new attempt number reruns the
      // effect although the keyword is the same.
      setAnswer(undefined)
      setAttempt((count) => count + 1)
    },
  }
}
