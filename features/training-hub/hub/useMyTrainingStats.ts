/*
 * Reads the training statistics for two scopes and offers a reset beside the personal ones. Both
 * reads take the shared reset counter as their version, so raising it after a reset has them read
 * again. The resetCards object that comes with the personal statistics decides whether a reset is
 * offered, and the same object marks the reset as spent until newer statistics replace it.
 */
import { useRef, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { TrainingStats } from '#packages/core/wire/drillHub.ts'
import { parseTrainingStats } from '#features/training-hub/model/hubModel.ts'
import type { PerformanceScope, StatsReset } from './PerformancePanel.tsx'
import { useRecord } from './useHubRead.ts'
import { useStatsResets } from './useStatsResets.ts'

const log = createLogger('trainingStats')

/** The statistics of the user's own questions, or of the days', and how to let the former begin anew. */
export function useMyTrainingStats(scope: PerformanceScope, enabled: boolean) {
  const version = useStatsResets()
  const read = async (asked: PerformanceScope, signal: AbortSignal): Promise<TrainingStats> => {
    const stats = parseTrainingStats(await drillApi.myStats(signal, asked))
    if (!stats) throw new Error('The statistics could not be understood.')
    return stats
  }
  // Each scope keeps what it has read while the other one is shown.
  const personal = useRecord(enabled ? 'personal' : null, (signal) => read('personal', signal), version)
  const [wasOfficial, setWasOfficial] = useState(false)
  // Set while rendering and never unset: the official scope is first read when it is first shown,
  // and it keeps its key when the user goes back to the personal one.
  if (scope === 'official' && !wasOfficial) setWasOfficial(true)
  const official = useRecord(enabled && wasOfficial ? 'official' : null, (signal) => read('official', signal), version)
  const reset = useStatsReset(personal.data)
  return { ...(scope === 'personal' ? personal : official), reset: scope === 'personal' ? reset : null }
}

/** Null where the service allows none. Until the statistics have been read again, one reset is all there is. */
function useStatsReset(stats: TrainingStats | null): StatsReset | null {
  const [busy, setBusy] = useState(false)
  const isRunning = useRef(false)
  const usedCards = useRef<TrainingStats['resetCards']>(undefined)
  const cards = stats?.resetCards
  if (!cards) return null

  async function run(): Promise<void> {
    // The ref also covers the time in which the dialog is open, when busy is still false. The
    // cards are compared by identity, so newly parsed ones allow another reset even if their
    // numbers are equal.
    if (isRunning.current || usedCards.current === cards) return
    isRunning.current = true
    const isMeant = await confirmDialog({
      title: t('drillUi.perf.resetConfirmTitle'),
      message: t('drillUi.perf.resetConfirmMessage', { count: cards!.remaining }),
      confirmText: t('drillUi.perf.resetConfirmAction'),
      variant: 'warning',
    })
    if (isMeant) {
      setBusy(true)
      usedCards.current = cards
      try {
        await drillApi.resetMyStats()
      } catch (failure) {
        log.warn('The statistics were not reset.', failure)
        queuedToast.error(t('drillUi.perf.resetFailed'))
      }
      // Raised after a failure too, since only newly read cards lift the block set through
      // usedCards. The true replaces the state, which is a bare number.
      useStatsResets.setState((count) => count + 1, true)
      setBusy(false)
    }
    isRunning.current = false
  }
  return { ...cards, busy, run: () => void run() }
}
