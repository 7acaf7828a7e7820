/*
 * Counts an indicator that names no panel as a sub-panel one.
 */
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'

export function isSubPanelIndicator({ panelId }: Pick<IndicatorConfig, 'panelId'>): boolean {
  return (panelId ?? 'sub') === 'sub'
}
