/*
 * Binds the timeframe labels to the current language.
 */
import { useCallback } from 'react'
import { translateTimeframeLabel } from './translateTimeframeLabel.ts'
import { useI18n } from './useI18n.ts'

export function useTimeframeLabel(): (timeframe: string) => string {
  const { t } = useI18n()
  // The function changes only when `t` does, so memos may depend on it.
  return useCallback((timeframe) => translateTimeframeLabel(timeframe, t), [t])
}
