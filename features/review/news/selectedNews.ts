import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

/** The news item whose text is shown. The plan opens one too. */
const useSelected = create<{ id?: string }>(() => ({}))
storeStartsFresh(useSelected)

export const useSelectedNewsId = (): string | undefined => useSelected().id

export function selectNews(id: string): void {
  useSelected.setState({ id })
}
