import { isDerivedChartType, type ChartState } from '#chart/engine/context/ChartState.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { VOLUME_PANEL_TYPE } from './SubPanel.ts'

/**
 * The volume panel's entry is a placeholder: its painter reads the bars directly, and writes the title in the current
 * language.
 */
const VOLUME_ENTRY: SubIndicatorEntry = {
  type: VOLUME_PANEL_TYPE,
  title: '',
  result: { type: VOLUME_PANEL_TYPE, values: {} },
}

export function showsVolumePanel(state: Readonly<ChartState>): boolean {
  return state.showVolume && !isDerivedChartType(state.chartType)
}

/**
 * Returns the contents of `subPanels`, top to bottom. Unless the user has ordered them, volume comes first and the
 * others follow in the order in which they were added.
 */
export function getSortedSubIndicators(state: Readonly<ChartState>): SubIndicatorEntry[] {
  const { subIndicators, scriptSubPanels, subPanelOrder } = state
  const rank = ({ type }: SubIndicatorEntry) => {
    const position = subPanelOrder.indexOf(type)
    return position >= 0 || type === VOLUME_PANEL_TYPE ? position : subPanelOrder.length
  }
  const volume = showsVolumePanel(state) ? [VOLUME_ENTRY] : []
  return [...volume, ...subIndicators, ...scriptSubPanels].toSorted((a, b) => rank(a) - rank(b))
}
