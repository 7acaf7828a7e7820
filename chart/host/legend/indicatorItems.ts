/*
 * Turns the chart's indicators, and the volume, into legend items with names, parameters and
 * actions, and then matches such items to the panels of the engine's layout. The match rests on
 * two values that both sides must build alike: an id made from the type, and an occurrence that
 * numbers the drawn items sharing that id. The actions write to the workspace store or call what
 * `legendParts` provides. The store is read without subscribing, so a component that uses these
 * items has to subscribe by itself.
 */
import { t } from '#app/i18n/i18n.ts'
import { VOLUME_PANEL_TYPE, type SubPanelLayoutEntry } from '#chart/engine/frames/layout/SubPanel.ts'
import { scriptIdOfPanelKey } from '#chart/engine/panels/scriptPanelKey.ts'
import { VOLUME_LEGEND_ITEM_ID } from '#chart/engine/snapshot/LegendSnapshotBuilder.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { indicatorsOnChart, isOverlayIndicator } from '#chart/host/indicators/indicatorsOnChart.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isAdvancedIndicatorType } from '#state/workspace/charts/indicatorLists.ts'
import { legendParts } from './legendParts.ts'
import type { LegendItem } from './legendSources.ts'
import { renderResearchToolIcon } from './renderResearchToolIcon.tsx'

/** More parameters than these would push the values out of sight. */
const MAX_SHOWN_PARAMS = 4
/** Traders know these indicators by their type. A longer type is only an identifier. */
const ABBREVIATION = /^[A-Z]{2,5}$/

/**
 * Calling this returns the state of that moment, so an action pressed long after its item was
 * built still works on the current workspace.
 */
const workspace = useAppStore.getState

/**
 * The item carries no occurrence, which `panelItems` reads as 0, the number of the first volume
 * panel.
 */
export function volumeItem(onSettings: (anchor: HTMLElement) => void): LegendItem {
  return {
    id: VOLUME_LEGEND_ITEM_ID,
    name: t('renderUi.agentNote.volumePane'),
    category: 'sub',
    visible: true,
    onSettings,
    // The volume is a chart setting here and not an entry among the indicators, so removing it
    // means switching the setting off.
    onRemove: () => workspace().updateChartSettings({ showVolume: false }),
  }
}

export function indicatorItems(chart: HostedChart): LegendItem[] {
  // Counts the drawn items by id. With a hidden RSI followed by a visible one, the hidden one is
  // returned uncounted and the visible one gets occurrence 0, which is what its panel, the only
  // RSI in the layout, has as well.
  const drawnCounts = new Map<string, number>()
  const indicators = indicatorsOnChart(chart).filter(({ type }) => type && type !== 'VOL')
  return indicators.map((indicator) => {
    const item = indicatorItem(indicator, chart.chartIndex)
    // The engine keeps a hidden overlay, but it has no entry for a hidden panel.
    if (item.category === 'sub' && !item.visible) return item
    const occurrence = drawnCounts.get(item.id) ?? 0
    drawnCounts.set(item.id, occurrence + 1)
    return { ...item, occurrence }
  })
}

/** Returns the row of each panel, in the layout's order. A panel that no item stands for gets a row without actions. */
export function panelItems(layout: readonly SubPanelLayoutEntry[], items: readonly LegendItem[]): LegendItem[] {
  return layout.map(({ type, title }, position) => {
    const id = legendIdOfPanel(type)
    // Numbers the panels of one type in layout order: two RSI panels get 0 and 1 and find the
    // items `builtin_RSI` with those occurrences. Hidden items are skipped, since a missing
    // occurrence would otherwise pass for 0.
    const occurrence = layout.slice(0, position).filter((panel) => panel.type === type).length
    const item = items.find((other) => other.id === id && other.visible && (other.occurrence ?? 0) === occurrence)
    return item ?? { id, occurrence, name: title || type, category: 'sub', visible: true }
  })
}

/**
 * The result must equal the ids that the items carry, such as the `builtin_` ids from
 * `indicatorItem`. Otherwise the panel falls back to a row without actions.
 */
function legendIdOfPanel(type: string): string {
  if (type === VOLUME_PANEL_TYPE) return VOLUME_LEGEND_ITEM_ID
  const scriptId = scriptIdOfPanelKey(type)
  return scriptId === undefined ? `builtin_${type}` : `script_${scriptId}`
}

/**
 * An indicator without a `visible` field counts as visible. The short name of a type like MACD
 * with the shown parameters 12 and 26 would be "MACD 12 26", while a type that fails the
 * abbreviation test starts with its localized name.
 */
function indicatorItem(indicator: IndicatorConfig, chartIndex: number): LegendItem {
  const { type, params, visible = true, origin } = indicator
  const isAdvanced = isAdvancedIndicatorType(type)
  const texts = INDICATOR_INFO_TEXTS.get(type)
  const name = localizedIndicatorName(type)
  return {
    id: `builtin_${type}`,
    name,
    shortName: isAdvanced ? name : [ABBREVIATION.test(type) ? type : name, ...shownParams(type, params)].join(' '),
    icon: renderResearchToolIcon(type),
    description: texts && [texts.brief, texts.usage],
    category: isOverlayIndicator(indicator) ? 'overlay' : 'sub',
    visible,
    indicator: isAdvanced ? undefined : indicator,
    // The layer id goes along so that the change is directed at the layer the indicator came from.
    // The new value is the opposite of the visibility at the time the item was built.
    onToggleVisibility: () => workspace().updateIndicator(type, { visible: !visible }, origin?.layerId),
    onSettings: settingsActionOf(type, chartIndex),
    onRemove: () => workspace().removeIndicator(type, undefined, origin?.layerId),
  }
}

/** A list of periods is left out, because the labels of the values tell it. */
function shownParams(type: string, params: IndicatorConfig['params']): number[] {
  // Advanced parameters are dropped first, then values that are missing or not numbers, and the
  // limit comes last, so a dropped value does not use up one of the four places. A type without
  // metadata shows none.
  const offered = getIndicatorMeta(type)?.paramsMeta.filter(({ advanced }) => !advanced) ?? []
  return offered
    .map(({ key }) => params[key])
    .filter((value) => typeof value === 'number')
    .slice(0, MAX_SHOWN_PARAMS)
}

/**
 * Types listed in `analysesWithSettings` are tested first, because an advanced type among them
 * would otherwise be turned away by the next check. The ordinary editor needs a handler, a type
 * that is not advanced, and metadata; failing one of these, the row gets no settings action.
 */
function settingsActionOf(type: string, chartIndex: number): (() => void) | undefined {
  const { onEditIndicator, analysesWithSettings } = legendParts()
  if (analysesWithSettings?.includes(type)) return () => eventBus.emit('advanced-indicator:open-settings', { type })
  if (!onEditIndicator || isAdvancedIndicatorType(type) || !getIndicatorMeta(type)) return undefined
  return () => onEditIndicator(type, chartIndex)
}
