/*
 * Mounts the page-wide dialogs side by side, each behind its own condition: a flag in the app
 * store, a hook, or a stored notice together with a signed-in user. The two lazy dialogs sit
 * inside a late boundary for the wait and an error boundary for a failure, so one that fails
 * leaves its siblings mounted. Closing the account dialog goes through the same store flag that
 * opened it, whether the user presses Escape during loading or the load fails.
 */
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorBoundary } from '#app/kit/errors/ErrorBoundary.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useWechatDialogsNeeded } from '#features/account/wechat/wechatDialogs.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useConnectionLimit } from './connectionLimit.ts'
import { ConnectionLimitDialog } from './ConnectionLimitDialog.tsx'

const AccountModal = lazyWithRetry(() => import('#features/account/AccountModal.tsx'), 'AccountModal', {
  displayKey: 'miscUi.appShell.accountCenter',
})

const WechatDialogs = lazyWithRetry(() => import('#features/account/wechat/WechatDialogs.tsx'), 'WechatDialogs', {
  displayKey: 'miscUi.appShell.accountCenter',
})

/** The dialogs that belong to the page, whichever surface it shows. The large ones load when first opened. */
export function RootDialogs() {
  const { t } = useI18n()
  const isAccountOpen = useAppStore((state) => state.accountModalVisible)
  // Signing out hides the connection notice without clearing it, so it is rendered again if the
  // same notice is still stored at the next sign-in.
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const limitNotice = useConnectionLimit((state) => state.notice)
  const hasWechatDialogs = useWechatDialogsNeeded()
  return (
    <>
      {isAccountOpen && (
        <ErrorBoundary fallback={null} onError={closeFailedAccountModal}>
          <LateBoundary
            screen={AccountModal}
            fallback={<LoadingFallback variant="modal" label={t('miscUi.appShell.accountCenter')} />}
            onEscape={closeAccountModal}
          >
            <AccountModal />
          </LateBoundary>
        </ErrorBoundary>
      )}
      {hasWechatDialogs && (
        <ErrorBoundary fallback={null}>
          <LateBoundary screen={WechatDialogs}>
            <WechatDialogs />
          </LateBoundary>
        </ErrorBoundary>
      )}
      {isLoggedIn && limitNotice && <ConnectionLimitDialog {...limitNotice} />}
    </>
  )
}

/**
 * Reads the store through getState because it runs in callbacks, outside rendering, where a hook
 * can't be called.
 */
const closeAccountModal = () => useAppStore.getState().setAccountModalVisible(false)

/** Left open, it would fail again at every retry and keep the user from the surface. */
function closeFailedAccountModal(): void {
  closeAccountModal()
  // This runs outside the component, so it uses the imported t and not the one from the hook. The
  // toast is the only sign of the failure, since the boundary's fallback is null.
  notify.error(t('shellUi.errorBoundary.title'))
}
