import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** The chart whose quick search a button has opened. Such a search has a field, and stays open while nothing is typed. */
export const useQuickSearchRequest = create<{ chartIndex: number | null }>(() => ({ chartIndex: null }))

onStartFresh(endQuickSearchRequest)

/** Only the active chart has a quick search. */
export function openQuickSearch(chartIndex: number): void {
  useQuickSearchRequest.setState({ chartIndex })
}

export function endQuickSearchRequest(): void {
  useQuickSearchRequest.setState({ chartIndex: null })
}
