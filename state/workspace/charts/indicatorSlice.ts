import { t } from '#app/i18n/i18n.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { deepClone } from '#packages/core/records/deepClone.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { pushAppHistoryAction } from '#state/workspace/appHistory.ts'
import type { AppState, SliceAccess } from '#state/workspace/AppState.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { normalizeIndicatorList, WYCKOFF_COMPANION_TYPES } from './indicatorLists.ts'

/** Stands for the chart's volume display among the keys of indicators. */
const VOLUME_KEY = '__volume__'
/** This analysis has panels of its own, which are marked with its type, and come and go with it. */
const BUNDLE = 'WYCKOFF'

/** Each action on the list is one step of the undo history. With a layer id, it concerns that layer's instances only. */
export interface IndicatorSlice {
  /** The indicators in display order. */
  indicators: IndicatorConfig[]
  favoriteIndicators: string[]
  /** What the last "hide all" switched off, so that the next toggle shows just that again. It is not stored. */
  keysHiddenByToggle: readonly string[]

  addIndicator: (indicator: IndicatorConfig) => void
  updateIndicator: (type: string, patch: Partial<IndicatorConfig>, layerId?: string) => void
  removeIndicator: (type: string, panelId?: 'main' | 'sub', layerId?: string) => void
  /** For a change of one instance among several of its type. The step is named after that type. */
  setIndicators: (type: string, indicators: IndicatorConfig[]) => void
  toggleAllIndicatorsVisibility: () => void
  toggleFavoriteIndicator: (id: string) => void
}

interface Shown {
  indicators: IndicatorConfig[]
  /** Absent when the step leaves the volume display alone. */
  showVolume?: boolean | undefined
}

export function createIndicatorSlice({ get, set, save }: SliceAccess): IndicatorSlice {
  function show({ indicators, showVolume }: Shown): void {
    const { chartSettings, chanLunParams } = get()
    const keepsVolume = showVolume === undefined || showVolume === chartSettings.showVolume
    const concernsChanLun = !isSameStoredValue(chanLunVisibility(indicators), chanLunVisibility(get().indicators))
    save({
      indicators,
      chartSettings: keepsVolume ? chartSettings : { ...chartSettings, showVolume },
      chanLunParams: concernsChanLun ? chanLunParamsFor(indicators, chanLunParams) : chanLunParams,
    })
  }

  /** The lists are never changed in place, so a step can keep them without copying. */
  function commit(label: string, { indicators: wanted, showVolume }: Shown): void {
    const next = { indicators: normalizeIndicatorList(wanted), showVolume }
    const { indicators, chartSettings } = get()
    const previous = { indicators, showVolume: next.showVolume === undefined ? undefined : chartSettings.showVolume }
    const change = (from: Shown, to: Shown) =>
      show({ ...to, indicators: withDifference(get().indicators, from.indicators, to.indicators) })
    pushAppHistoryAction({ label, undo: () => change(next, previous), redo: () => change(previous, next) })
    show(next)
  }

  function rememberVolumeProfile(type: string, params: IndicatorConfig['params'] | undefined): void {
    if (type === 'VOLUME_PROFILE' && params) save({ volumeProfileParams: { ...get().volumeProfileParams, ...params } })
  }

  return {
    indicators: [],
    favoriteIndicators: [],
    keysHiddenByToggle: [],

    addIndicator(indicator) {
      const added = [...get().indicators, deepClone(indicator)]
      const indicators = indicator.type === BUNDLE && isVisible(indicator) ? withCompanions(added) : added
      commit(t('stateUi.chart.historyAddIndicator', nameOf(indicator.type)), { indicators })
      recordFirstRunAction('add-indicator')
    },

    updateIndicator(type, patch, layerId) {
      const before = get().indicators
      const { visible } = patch
      const indicators = before.map((indicator) => {
        if (matches(indicator, type, layerId))
          return differsFrom(indicator, patch) ? { ...indicator, ...deepClone(patch) } : indicator
        // The eye of the analysis is also that of its panels.
        const follows = visible !== undefined && type === BUNDLE && indicator.bundledBy === BUNDLE
        return follows && isVisible(indicator) !== visible ? { ...indicator, visible } : indicator
      })
      if (indicators.every((indicator, index) => indicator === before[index])) return
      commit(t('stateUi.chart.historyAdjustIndicator', nameOf(type)), { indicators })
      rememberVolumeProfile(type, patch.params)
    },

    removeIndicator(type, panelId, layerId) {
      const isRemoved = (indicator: IndicatorConfig) =>
        matches(indicator, type, layerId) && (!panelId || (indicator.panelId ?? 'sub') === panelId)
      const first = get().indicators.find(isRemoved)
      if (!first) return
      rememberVolumeProfile(type, first.params)
      const indicators = get().indicators.filter(
        (indicator) => !isRemoved(indicator) && !(type === BUNDLE && indicator.bundledBy === BUNDLE),
      )
      commit(t('stateUi.chart.historyRemoveIndicator', nameOf(type)), { indicators })
    },

    setIndicators(type, indicators) {
      const growth = Math.sign(indicators.length - get().indicators.length)
      const key = ['historyRemoveIndicator', 'historyAdjustIndicator', 'historyAddIndicator'][growth + 1]!
      commit(t(`stateUi.chart.${key}`, nameOf(type)), { indicators })
    },

    toggleAllIndicatorsVisibility() {
      const { indicators, chartSettings, keysHiddenByToggle } = get()
      // Entries of type VOL follow the volume display.
      const toggled = indicators.filter(({ type }) => type !== 'VOL')
      const shownKeys = [
        ...toggled.filter(isVisible).map(visibilityKeyOf),
        ...(chartSettings.showVolume ? [VOLUME_KEY] : []),
      ]
      const allKeys = toggled.map(visibilityKeyOf)
      const remembered = keysHiddenByToggle.filter((key) => key === VOLUME_KEY || allKeys.includes(key))
      const isHiding = shownKeys.length > 0
      const keysToShow = isHiding ? [] : remembered.length > 0 ? remembered : allKeys
      if (!isHiding && keysToShow.length === 0) return

      set({ keysHiddenByToggle: shownKeys })
      commit(t(isHiding ? 'stateUi.chart.historyHideAllIndicators' : 'stateUi.chart.historyShowAllIndicators'), {
        indicators: indicators.map((indicator) => {
          const visible = keysToShow.includes(visibilityKeyOf(indicator))
          return indicator.type === 'VOL' || visible === isVisible(indicator) ? indicator : { ...indicator, visible }
        }),
        showVolume: keysToShow.includes(VOLUME_KEY),
      })
    },

    toggleFavoriteIndicator(id) {
      const favorites = get().favoriteIndicators
      save({
        favoriteIndicators: favorites.includes(id) ? favorites.filter((other) => other !== id) : [...favorites, id],
      })
    },
  }
}

/**
 * Takes the list from one state of a step to its other one. Only the indicators in which the two differ are changed:
 * what another tab or device has added, removed or set since is no part of the step, and stays.
 */
function withDifference(current: IndicatorConfig[], from: IndicatorConfig[], to: IndicatorConfig[]): IndicatorConfig[] {
  const instancesIn = (list: IndicatorConfig[], key: string) => list.filter((item) => visibilityKeyOf(item) === key)
  const remaining = new Map(
    [...current, ...to].map(visibilityKeyOf).map((key) => {
      const isOwn = !isSameStoredValue(instancesIn(from, key), instancesIn(to, key))
      return [key, instancesIn(isOwn ? to : current, key)]
    }),
  )
  const inOrder = to.flatMap((indicator) => remaining.get(visibilityKeyOf(indicator))!.shift() ?? [])
  return [...inOrder, ...[...remaining.values()].flat()]
}

/** Shows or hides an analysis. One that is not on the chart yet is added. */
export function setAdvancedIndicatorVisible(state: AppState, type: string, visible: boolean): void {
  if (state.indicators.some((indicator) => indicator.type === type)) return state.updateIndicator(type, { visible })
  if (!visible) return
  const params = type === 'VOLUME_PROFILE' ? state.volumeProfileParams : undefined
  state.addIndicator(createIndicatorInstance(type, { params }))
}

/** Returns the same record when its `enabled` already agrees with the list. */
export function chanLunParamsFor(indicators: IndicatorConfig[], params: AppState['chanLunParams']) {
  const enabled = chanLunVisibility(indicators).includes(true)
  return enabled === params['enabled'] ? params : { ...params, enabled }
}

/** Adds the panels of the analysis. One that is there but hidden becomes its own; one that the user shows stays theirs. */
function withCompanions(indicators: IndicatorConfig[]): IndicatorConfig[] {
  const missing = WYCKOFF_COMPANION_TYPES.filter((type) => !indicators.some((other) => other.type === type))
  return [
    ...indicators.map((indicator) =>
      WYCKOFF_COMPANION_TYPES.includes(indicator.type) && !isVisible(indicator)
        ? { ...indicator, visible: true, bundledBy: BUNDLE }
        : indicator,
    ),
    ...missing.map((type) => createIndicatorInstance(type, { bundledBy: BUNDLE })),
  ]
}

function chanLunVisibility(indicators: IndicatorConfig[]): boolean[] {
  return indicators.filter(({ type }) => type === 'CHANLUN').map(isVisible)
}

function matches(indicator: IndicatorConfig, type: string, layerId: string | undefined): boolean {
  return indicator.type === type && (layerId === undefined || indicator.origin?.layerId === layerId)
}

function differsFrom(indicator: IndicatorConfig, patch: Partial<IndicatorConfig>): boolean {
  return Object.entries(patch).some(
    ([field, value]) => !isSameStoredValue(value, indicator[field as keyof IndicatorConfig]),
  )
}

function isVisible({ visible }: IndicatorConfig): boolean {
  return visible !== false
}

function visibilityKeyOf({ type, origin }: IndicatorConfig): string {
  return `${type}\0${origin?.layerId ?? ''}`
}

function nameOf(type: string): { name: string } {
  return { name: localizedIndicatorName(type, type || 'unknown') }
}
