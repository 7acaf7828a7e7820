import { useCallback } from 'react'
import type { AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Returns a function that tells whether the panel of some notes is on the charts. Without it they are kept, but not seen. */
export function useHasNotePanel(): (target: AgentNoteTarget) => boolean {
  const indicators = useAppStore((state) => state.indicators)
  const showVolume = useAppStore((state) => state.chartSettings.showVolume)
  return useCallback(
    (target) =>
      target.pane === 'volume'
        ? showVolume
        : indicators.some(({ type, visible }) => type === target.indicatorId && visible !== false),
    [indicators, showVolume],
  )
}
