import { t } from '#app/i18n/i18n.ts'
import { VOLUME_PANEL_TYPE, type SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'

/** CSS px from the plot's left edge, in line with the legend of the price pane. */
export const TITLE_INSET = 6

export function panelTitleOf({ type, title }: Pick<SubPanel, 'type' | 'title'>): string {
  return type === VOLUME_PANEL_TYPE ? t('renderUi.agentNote.volumePane') : title || type
}
