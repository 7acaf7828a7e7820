/*
 * Adds a row to the chart's context menu that turns the price under the pointer into a prefilled
 * alert. `when` decides whether the row fits the chart, and `run` takes down instrument, price and
 * time, then opens the editor at once or after a login.
 */
import { AlarmClock } from 'lucide-react'
import { addContextMenuRows, type MenuRow, type MenuSubjects } from '#chart/host/context-menu/contextMenuRows.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { setAlertPrefill } from '#state/alerts/alertPrefill.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'

export const offerAlertAtPrice = (): Release => addContextMenuRows('chart', [ALERT_ROW])

/** Opens the alert editor with the price under the pointer. An alert waits for prices as they are traded now. */
export const ALERT_ROW: MenuRow<MenuSubjects['chart']> = {
  id: 'alert',
  group: 'alert',
  labelKey: 'chartUi.contextMenu.alertAtPrice',
  icon: AlarmClock,
  when({ chart: { session }, price }) {
    const isInReplay = isReplayed(useAppStore.getState(), session.symbol)
    const isBackAdjusted = session.marketAuthority?.effectiveAdjustment === 'hfq'
    // A chart without a symbol gets no row, which is what lets `run` use `session.symbol!`.
    return session.symbol && price > 0 && !isBackAdjusted && !isInReplay
  },
  run({ chart: { session }, price }) {
    const prefill = { code: toQualifiedCode(session.symbol!), name: session.symbol!.name, price }
    // Taken at the click and not in `showEditor`, so a slow login doesn't make the price look
    // newer than it is.
    const preparedMs = Date.now()
    const showEditor = () => {
      // Set before the event, so that a listener finds the prefill in place.
      setAlertPrefill(prefill, preparedMs)
      eventBus.emit('open-alert-create')
    }
    if (isSignedIn()) showEditor()
    else requestLogin('account', { afterwards: showEditor })
  },
}
