import { useState } from 'react'
import { finalizeIndicatorParams, migrateLegacyPeriods } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { IndicatorConfig, IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { includesAllTimeframes, listVisibilityTimeframes } from './IndicatorVisibilityTab.tsx'
import { useEditGesture } from './useEditGesture.ts'
import { withColorsFor, withLineStyle, withoutGoneLines, type LineStyleEntry } from './style/lineStyles.ts'

const workspace = useAppStore.getState

/**
 * The values that the settings show for a catalogue's indicator, and the commands that change them. Every edit goes to
 * the workspace at once and is read back from there, so an undo or another tab shows by itself.
 */
export function useIndicatorSettings(indicator: IndicatorConfig) {
  const { type } = indicator
  const entry = getIndicatorMeta(type)!
  const gesture = useEditGesture()

  /** The optimiser applies its result long after the render that started it, so the instance is read anew. */
  function update(patchOf: (current: IndicatorConfig) => Partial<IndicatorConfig>): void {
    const current = workspace().indicators.find((other) => other.type === type)
    if (current) gesture.edit(() => workspace().updateIndicator(type, patchOf(current)))
  }

  // On the way to "100" a period reads "10". Where the list has that already, the stored one drops it, but its field
  // must stay.
  const [typedParams, setTypedParams] = useState<IndicatorParams>()
  const chartParams = finalizeIndicatorParams(type, migrateLegacyPeriods(type, indicator.params))
  const isTypedCurrent = typedParams && isSameStoredValue(finalizeIndicatorParams(type, typedParams), chartParams)
  const typedPeriods = isTypedCurrent ? typedParams['periods'] : undefined
  const params = typedPeriods ? { ...chartParams, periods: typedPeriods } : chartParams

  function setParams(next: IndicatorParams): void {
    const finished = finalizeIndicatorParams(type, next)
    setTypedParams(next)
    update(({ style }) => ({
      params: finished,
      style: withColorsFor(withoutGoneLines(style, entry, params, next), entry, finished),
    }))
  }

  const timeframes = useTimeframeChoice(indicator, (visibleTimeframes) => update(() => ({ visibleTimeframes })))

  return {
    indicator,
    entry,
    params,
    /** The parameters as the chart uses them. */
    chartParams,
    setParams,
    ...timeframes,
    visible: indicator.visible !== false,
    gesture,
    handleSourceChange: (source: string) => update(() => ({ source })),
    handleVisibleChange: (visible: boolean) => update(() => ({ visible })),
    updateLineStyle: (index: number, patch: Partial<LineStyleEntry>) =>
      update(({ style }) => ({ style: withLineStyle(style, entry, index, patch) })),
    restoreDefaults: () => {
      const { params: defaults, style } = createIndicatorInstance(type)
      setTypedParams(undefined)
      timeframes.dropEmptyChoice()
      update(() => ({ params: defaults, style, visible: true, source: undefined, visibleTimeframes: undefined }))
    },
  }
}

export type IndicatorSettings = ReturnType<typeof useIndicatorSettings>

/** To the chart an absent or empty list means all timeframes. So all is stored as absent, and none is never stored. */
function useTimeframeChoice(
  { visibleTimeframes: stored }: IndicatorConfig,
  store: (ids: string[] | undefined) => void,
) {
  const listed = listVisibilityTimeframes(useAppStore((state) => state.customTimeframes))
  const [emptied, setEmptied] = useState<{ from: typeof stored }>()
  if (emptied && emptied.from !== stored) setEmptied(undefined)
  const asListed = (id: string) => listed.find((other) => normalizeTimeframe(other) === normalizeTimeframe(id)) ?? id
  const visibleTimeframes = emptied ? [] : stored?.length ? stored.map(asListed) : listed

  function choose(ids: string[]): void {
    setEmptied(ids.length === 0 ? { from: stored } : undefined)
    if (ids.length > 0) store(includesAllTimeframes(ids, listed) ? undefined : ids)
  }

  return {
    visibleTimeframes,
    handleTimeframeToggle: (id: string, isChosen: boolean) =>
      choose(isChosen ? [...visibleTimeframes, id] : visibleTimeframes.filter((other) => other !== id)),
    handleToggleAllTimeframes: (isChosen: boolean) => choose(isChosen ? listed : []),
    dropEmptyChoice: () => setEmptied(undefined),
  }
}
