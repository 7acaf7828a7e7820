/*
 * Builds the part of the workspace store that holds chart settings, timeframes, analysis
 * parameters and zoom. Most updates merge a patch into the current value and reach storage only if
 * the content differs; the zoom is changed in memory alone. A change to the custom timeframes also
 * passes through the chart's indicators and the indicator templates, because both name timeframes
 * by id.
 */
import { t } from '#app/i18n/i18n.ts'
import { packVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import { DEFAULT_CHANLUN_PARAMS, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import { DOW_THEORY_DEFAULTS, type DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import { SMC_DEFAULT_PARAMS, type SmcParams } from '#packages/core/analysis/smcParams.ts'
import {
  CHART_SETTINGS_DEFAULTS,
  normalizeChartSettings,
  type ChartSettings,
} from '#packages/core/chart/ChartSettings.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { DEFAULT_VOLUME_PROFILE_PARAMS } from '#packages/core/indicators/VolumeProfileParams.ts'
import { insertTimeframeByDuration } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { followTimeframes } from './indicatorLists.ts'
import { DEFAULT_PINNED_TIMEFRAMES, maxPinnedTimeframes, type CustomTimeframe } from './timeframeLists.ts'

/** What all charts of the workspace share, apart from their indicators. */
export interface ChartSlice {
  /**
   * Indicator steps write this too when they switch `showVolume`, so undoing one can change it.
   */
  chartSettings: ChartSettings
  customTimeframes: CustomTimeframe[]
  pinnedTimeframes: readonly string[]
  /** Templates and other devices carry this list along; no screen reads it. */
  panels: unknown[]
  /** Each panel's share of the chart's height. */
  subPanelHeightRatios: Record<string, number>
  /** `enabled` follows whether a visible CHANLUN indicator is on the chart. */
  chanLunParams: ChanLunParams
  smcParams: SmcParams
  dowTheoryParams: DowTheoryParams
  /** The parameters last used, with which the next volume profile opens. */
  volumeProfileParams: IndicatorParams
  /** The main chart's zoom. It depends on the device's drawing area, and is never stored. */
  zoomPercent: number

  updateChartSettings: (patch: Partial<ChartSettings>) => void
  addCustomTimeframe: (timeframe: CustomTimeframe) => void
  /** Removes a custom timeframe, and unpins it. */
  removeCustomTimeframe: (id: string) => void
  /** A pin beyond the limit is refused with a toast. */
  togglePinnedTimeframe: (id: string) => void
  setSubPanelHeightRatios: (ratios: Record<string, number>) => void
  updateChanLunParams: (patch: Partial<ChanLunParams>) => void
  updateSMCParams: (patch: Partial<SmcParams>) => void
  updateDowTheoryParams: (patch: Partial<DowTheoryParams>) => void
  setZoomPercent: (percent: number) => void
}

export function createChartSlice({ get, set, save }: SliceAccess): ChartSlice {
  // `save` compares by identity, and the callers build a new object or list each time. Without
  // this comparison by content, an empty patch would still be written and notify subscribers.
  function saveIfDifferent<Key extends keyof ChartSlice>(key: Key, value: ChartSlice[Key]): void {
    if (!isSameStoredValue(value, get()[key])) save({ [key]: value })
  }

  function saveCustomTimeframes(customTimeframes: CustomTimeframe[]): void {
    // The old list must be read before the save below, since afterwards `get` returns the new one
    // and no difference would be found.
    const { customTimeframes: before, indicators } = get()
    const change = (list: IndicatorConfig[]) => followTimeframes(list, before, customTimeframes)
    saveIfDifferent('customTimeframes', customTimeframes)
    // `followTimeframes` returns the very same list when no indicator is concerned, so an identity
    // check is enough. Saving directly keeps this out of the undo history.
    if (change(indicators) !== indicators) save({ indicators: change(indicators) })
    IndicatorTemplatesStore.getState().changeIndicators(change)
  }

  return {
    chartSettings: CHART_SETTINGS_DEFAULTS,
    customTimeframes: [],
    pinnedTimeframes: DEFAULT_PINNED_TIMEFRAMES,
    panels: [{ id: 'main' }],
    subPanelHeightRatios: {},
    chanLunParams: DEFAULT_CHANLUN_PARAMS,
    smcParams: SMC_DEFAULT_PARAMS,
    dowTheoryParams: DOW_THEORY_DEFAULTS,
    volumeProfileParams: packVolumeProfileParams(DEFAULT_VOLUME_PROFILE_PARAMS),
    zoomPercent: 100,

    // The merged settings are normalized, not the patch alone, so a patch that normalizes back to
    // the stored values saves nothing.
    updateChartSettings: (patch) =>
      saveIfDifferent('chartSettings', normalizeChartSettings({ ...get().chartSettings, ...patch })),

    addCustomTimeframe(timeframe) {
      const { customTimeframes } = get()
      // A known id is ignored, and the entry already there stays as it is.
      if (!customTimeframes.some(({ id }) => id === timeframe.id))
        saveCustomTimeframes([...customTimeframes, timeframe])
    },

    removeCustomTimeframe(id) {
      saveCustomTimeframes(get().customTimeframes.filter((custom) => custom.id !== id))
      // The toggle would pin an id that is not pinned, so it may run only after this check.
      if (get().pinnedTimeframes.includes(id)) get().togglePinnedTimeframe(id)
    },

    togglePinnedTimeframe(id) {
      const { pinnedTimeframes: pinned, extendedPinnedTimeframesEnabled } = get()
      const limit = maxPinnedTimeframes(extendedPinnedTimeframesEnabled)
      // Unpinning comes before the limit check, so it works even with a full list. With a limit of
      // 5, a fifth pin is accepted and a sixth is refused.
      if (pinned.includes(id)) save({ pinnedTimeframes: pinned.filter((other) => other !== id) })
      else if (pinned.length < limit) save({ pinnedTimeframes: insertTimeframeByDuration(pinned, id) })
      else eventBus.emit('store:toast', { type: 'info', message: t('stateUi.chart.pinLimit', { limit }) })
    },

    // The given ratios replace the whole record, so a panel left out loses its share. The copy
    // keeps later changes to the caller's object out of the store.
    setSubPanelHeightRatios: (ratios) => saveIfDifferent('subPanelHeightRatios', { ...ratios }),
    // The merge is one level deep: a nested object in the patch replaces the stored one entirely.
    updateChanLunParams: (patch) => saveIfDifferent('chanLunParams', { ...get().chanLunParams, ...patch }),
    updateSMCParams: (patch) => saveIfDifferent('smcParams', { ...get().smcParams, ...patch }),
    updateDowTheoryParams: (patch) => saveIfDifferent('dowTheoryParams', { ...get().dowTheoryParams, ...patch }),
    setZoomPercent: (zoomPercent) => set({ zoomPercent }),
  }
}
