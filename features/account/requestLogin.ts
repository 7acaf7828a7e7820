import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

let leadsBack = false
onStartFresh(() => (leadsBack = false))

/**
 * Opens the account dialog, which shows the sign-in form while nobody is signed in. `entry` names its first tab. With
 * `thenBack` a sign-in closes the dialog, so that it doesn't cover what the user came for. A detached chart window has the
 * main window's user and holds no credentials, so it sends the user there.
 */
export function requestLogin(entry = 'account', { thenBack = false } = {}): void {
  if (isDetachedChartWindow()) return void notify.info(t('shellUi.chartWindow.signInElsewhere'))
  leadsBack = thenBack
  useAppStore.getState().openAccountModal(entry)
}

/** A sign-in turns its dialog into the account's, unless it leads back to a page. */
export function leaveLogin(): void {
  const { setAccountModalVisible, openAccountModal } = useAppStore.getState()
  if (leadsBack) setAccountModalVisible(false)
  // The change of user has reset the workspace store, and with it the flag that keeps the dialog open.
  else openAccountModal('account')
}
