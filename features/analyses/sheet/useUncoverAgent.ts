import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { closeAnalysisSettings } from '#features/analyses/analysisScreens.ts'
import { closeIndicatorPicker } from '#features/indicators/indicatorScreens.ts'

/**
 * Returns what to do once a question has been asked in the settings: where they are a sheet, it and the one from which it
 * was opened would cover the agent's panel.
 */
export function useUncoverAgent(): (() => void) | undefined {
  return useUsesSheets() ? closeSheets : undefined
}

function closeSheets(): void {
  closeAnalysisSettings()
  closeIndicatorPicker()
}
