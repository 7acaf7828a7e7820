// Which of the indicator screens are open. The page's start imports this file, so it loads no screen.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { indicatorLimitOf, VIEW_LIMIT_KEYS } from '#chart/host/viewLimits.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isCoveredByReplay } from '#state/workspace/replay/replaySlice.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import type { PickerCategory } from './picker/indicatorSections.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'indicator:open-picker': undefined
    /** Without an index, the settings open over the active chart. */
    'indicator:edit-request': { type: string; chartIndex?: number }
  }
}

/** How somebody has left the phone's list. */
interface ListView {
  text: string
  category: PickerCategory
  scrollTop: number
}

interface IndicatorScreens {
  isPickerOpen: boolean
  /** The indicator whose settings are open, and the chart over which they lie. */
  editing: { type: string; chartIndex: number } | undefined
  /** Set while settings take the place of the phone's list, which then returns as it was. */
  leftList: ListView | undefined
}

const CLOSED: IndicatorScreens = { isPickerOpen: false, editing: undefined, leftList: undefined }

export const useIndicatorScreens = create(() => CLOSED)

onStartFresh(closeIndicatorScreens)

/** Handles the requests of other screens, and closes everything when the account changes. */
export function startIndicatorScreens(): Release {
  return releaseAll(
    eventBus.on('indicator:open-picker', openIndicatorPicker),
    eventBus.on('indicator:edit-request', ({ type, chartIndex }) => openIndicatorSettings(type, chartIndex)),
    onUserNamespaceChange(closeIndicatorScreens),
  )
}

export function openIndicatorPicker(): void {
  useIndicatorScreens.setState({ isPickerOpen: true, editing: undefined })
}

export function closeIndicatorPicker(): void {
  useIndicatorScreens.setState({ isPickerOpen: false })
}

/**
 * Settings lie over the candles that they change. The intraday view has none, and no place for settings; over a chart that
 * a replay covers, they would tell its present values.
 */
export function canShowSettings(state: AppState, chartIndex = state.activeChartIndex): boolean {
  return chartTimeframeOf(state, chartIndex) !== 'intraday' && !isCoveredByReplay(chartIndex, state)
}

/** Tells the user when what was just switched on can't be seen on the active chart. */
export function tellIfUnseen(type: string): void {
  const limit = indicatorLimitOf(type, useAppStore.getState())
  if (limit) queuedToast.info(`${localizedIndicatorName(type)} · ${t(VIEW_LIMIT_KEYS[limit])}`)
}

/** Does nothing unless the type is on the chart and in the catalogue. */
export function openIndicatorSettings(type: string, chartIndex = useAppStore.getState().activeChartIndex): void {
  const workspace = useAppStore.getState()
  const isOnChart = workspace.indicators.some((indicator) => indicator.type === type)
  if (isOnChart && getIndicatorMeta(type) && canShowSettings(workspace, chartIndex))
    useIndicatorScreens.setState({ editing: { type, chartIndex } })
}

export function closeIndicatorSettings(): void {
  useIndicatorScreens.setState({ editing: undefined })
}

function closeIndicatorScreens(): void {
  useIndicatorScreens.setState(CLOSED)
}
