// Canvases may fill the whole page. The steps never do, since they are read beside the chart.
import { useReviewMode } from '#features/review/canvas/reviewMode.ts'
import { readStoredJson, useStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

const MAXIMIZED_KEY = 'review:floatingWindowMaximized:v1'

export function useIsReviewMaximized(): boolean {
  const market = useReviewWorkspaceStore((review) => review.reviewMarket)
  const { mode } = useReviewMode(market)
  return useStoredJson(MAXIMIZED_KEY, isOn) && mode === 'ai'
}

export function toggleReviewMaximized(): void {
  writeStoredJson(MAXIMIZED_KEY, !isOn(readStoredJson(MAXIMIZED_KEY)))
}

function isOn(stored: unknown): boolean {
  return stored !== false
}
