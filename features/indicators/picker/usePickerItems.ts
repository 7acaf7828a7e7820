/*
 * Supplies the built-in rows of the indicator pickers and carries out a press on a row or its
 * star. The hook reads the workspace through subscriptions, so the rows follow what is switched on
 * and starred, while the two toggle functions read the state once at the moment of the press.
 * Volume and the advanced indicators are special cases on both sides: volume is a chart setting,
 * and advanced ones are toggled through the analyses.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import {
  ADVANCED_INDICATOR_CATALOG,
  advancedIndicatorOf,
} from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { toggleAnalysis } from '#features/analyses/analysisScreens.ts'
import { canShowSettings, tellIfUnseen } from '#features/indicators/indicatorScreens.ts'
import { isChartFeatureOn } from '#packages/core/chart/chartUiFeatures.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { builtinIndicatorId } from '#state/workspace/charts/indicatorLists.ts'
import { usePinyinSearch } from './indicatorSearch.ts'
import {
  isInCategory,
  listBuiltinItems,
  VOLUME_TYPE,
  type IndicatorItem,
  type PickerCategory,
} from './indicatorSections.ts'

/**
 * Reads the present state without subscribing, which suits event handlers but would leave a
 * component stale.
 */
const workspace = useAppStore.getState

/** The rows of both pickers, with what the user has switched on and starred. */
export function usePickerItems() {
  const { t } = useI18n()
  usePinyinSearch()
  // A row offers settings when its indicator has some and the workspace can show them at present.
  const offersSettings = useAppStore((state) => canShowSettings(state))
  const items = useMemo(
    () => listBuiltinItems().map((item) => ({ ...item, hasSettings: item.hasSettings && offersSettings })),
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- The items hold texts, and `t` changes with the language.
    [t, offersSettings],
  )
  // Built anew in each render, so these texts follow the language without a memo. Entries whose
  // chart feature is off are left out.
  const managedItems = ADVANCED_INDICATOR_CATALOG.filter(({ feature }) => isChartFeatureOn(feature)).map(
    ({ type, labelKey, descriptionKey, hasSettings }): IndicatorItem => ({
      type,
      label: t(labelKey),
      desc: t(descriptionKey),
      hasSettings: hasSettings && offersSettings,
    }),
  )
  const indicators = useAppStore((state) => state.indicators)
  const showsVolume = useAppStore((state) => state.chartSettings.showVolume)
  const favorites = useAppStore((state) => state.favoriteIndicators)
  // A hidden ordinary indicator still counts as on, but a hidden advanced one counts as off. This
  // matches `toggleIndicator`, which removes an ordinary indicator whether or not it is visible.
  const enabledTypes = new Set(
    indicators.filter(({ type, visible }) => visible !== false || !advancedIndicatorOf(type)).map(({ type }) => type),
  )
  // The setting has the last word, even if the list of indicators holds an entry for volume.
  if (showsVolume) enabledTypes.add(VOLUME_TYPE)
  else enabledTypes.delete(VOLUME_TYPE)
  const itemsIn = (category: PickerCategory) =>
    items.filter((item) => isInCategory(item, category, { favorites, enabledTypes }))
  return { items, managedItems, itemsIn, favorites, enabledTypes }
}

export function toggleIndicator(type: string): void {
  const { indicators, chartSettings, addIndicator, removeIndicator, updateChartSettings } = workspace()
  // Must come first, as advanced types are not added or removed here.
  if (advancedIndicatorOf(type)) return toggleAnalysis(type)
  const isOn = type === VOLUME_TYPE ? chartSettings.showVolume : indicators.some((indicator) => indicator.type === type)
  if (type === VOLUME_TYPE) updateChartSettings({ showVolume: !isOn })
  else if (isOn) removeIndicator(type)
  else addIndicator(createIndicatorInstance(type))
  // `isOn` is the state before the press, so the user is told only after switching something on.
  if (!isOn) tellIfUnseen(type)
}

export function toggleFavorite(type: string): void {
  workspace().toggleFavoriteIndicator(builtinIndicatorId(type))
}
