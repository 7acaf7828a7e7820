import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'
import type { Face } from '#workbench/places/rows.ts'

const isIntraday = (state: AppState) => selectActiveTimeframe(state) === 'intraday'

/** Starts a replay on the active chart. One that runs already goes on, wherever it is. Returns false when it is refused. */
export function handleReplayRequest(): boolean {
  const state = useAppStore.getState()
  if (isIntraday(state)) {
    queuedToast.info(t('chartUi.intraday.noReplay'))
    return false
  }
  state.setReplayMode(true)
  return true
}

export function toggleReplay(): void {
  if (useAppStore.getState().replayMode) eventBus.emit('replay:exit-request')
  else handleReplayRequest()
}

export function useReplayFace(): Face {
  useI18n()
  const isOn = useAppStore((state) => state.replayMode)
  const isDisabled = useAppStore(isIntraday) && !isOn
  const tooltipKey = isOn
    ? 'chartUi.replay.exit'
    : isDisabled
      ? 'chartUi.intraday.noReplay'
      : 'chartUi.replay.buttonTooltip'
  return { isOn, isDisabled, tooltip: t(tooltipKey) }
}
