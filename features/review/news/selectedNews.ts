import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** The news item whose text is shown. The plan opens one too. */
const useSelected = create<{ id?: string }>(() => ({}))
onStartFresh(() => useSelected.setState({}, true))

export const useSelectedNewsId = (): string | undefined => useSelected().id

export function selectNews(id: string): void {
  useSelected.setState({ id })
}
