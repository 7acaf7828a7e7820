import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface LoginPurpose {
  /** A sign-in closes the dialog, so that it doesn't cover what the user came for. */
  thenBack?: boolean
  /** Does what the sign-in was asked for. It closes the dialog too, and waits for the stores of whoever has signed in. */
  afterwards?: () => void
}

/** What the next sign-in is for, in whichever way it happens. It lasts as long as the dialog that it has opened. */
let purpose: LoginPurpose = {}
/** The last sign-in leads back to a page, or to what it was asked for. */
let leadsBack = false
onStartFresh(() => {
  purpose = {}
  leadsBack = false
})

useAppStore.subscribe(({ accountModalVisible }, before) => {
  // The change of user at a sign-in closes the dialog, too.
  if (accountModalVisible !== before.accountModalVisible && !isSignedIn()) purpose = {}
})

eventBus.on('auth:login', () => {
  const { thenBack, afterwards } = purpose
  purpose = {}
  leadsBack = Boolean(thenBack || afterwards)
  if (leadsBack) useAppStore.getState().setAccountModalVisible(false)
  if (afterwards) onceStoresAreReady(afterwards)
})

/**
 * Opens the account dialog, which shows the sign-in form while nobody is signed in. `entry` names its first tab. A
 * detached chart window has the main window's user and holds no credentials, so it sends the user there.
 */
export function requestLogin(entry = 'account', nextPurpose: LoginPurpose = {}): void {
  if (isDetachedChartWindow()) return void notify.info(t('shellUi.chartWindow.signInElsewhere'))
  useAppStore.getState().openAccountModal(entry)
  purpose = nextPurpose
}

/** A sign-in turns its dialog into the account's, unless it leads back to a page. */
export function leaveLogin(): void {
  // The change of user has reset the workspace store, and with it the flag that keeps the dialog open.
  if (!leadsBack) useAppStore.getState().openAccountModal('account')
}

function onceStoresAreReady(purposeOfLogin: () => void): void {
  const userId = currentUserId()
  // Until the workbench has come back with its charts, it still changes to the pane that the address names.
  const work = () => void afterFirstBars().then(() => currentUserId() === userId && purposeOfLogin())
  if (useAppStore.getState().isCloudSyncDone) return work()
  const release = eventBus.on('auth:user-stores-ready', ({ namespace }) => {
    release()
    // Somebody else may have signed in before the stores were ready.
    if (namespace === userId) work()
  })
}
