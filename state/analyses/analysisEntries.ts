import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** The indicator list decides whether an analysis is on. */
export function isAnalysisShown(
  type: string,
  { indicators }: Pick<AppState, 'indicators'> = useAppStore.getState(),
): boolean {
  return indicators.some((entry) => entry.type === type && entry.visible !== false)
}

/** Keeps a store's `enabled` with the entry, however that is added, hidden, removed or undone. It lasts as long as the page. */
export function followAnalysisEntry(type: string, setEnabled: (isShown: boolean) => void): void {
  useAppStore.subscribe((state, before) => {
    if (state.indicators === before.indicators) return
    const isShown = isAnalysisShown(type, state)
    if (isShown !== isAnalysisShown(type, before)) setEnabled(isShown)
  })
}
