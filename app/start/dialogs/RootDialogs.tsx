import { Suspense } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useConnectionLimit } from './connectionLimit.ts'
import { ConnectionLimitDialog } from './ConnectionLimitDialog.tsx'
import { ExitGuardDialog } from './ExitGuardDialog.tsx'

const AccountModal = lazyWithRetry(() => import('#features/account/AccountModal.tsx'), 'AccountModal', {
  displayKey: 'miscUi.appShell.accountCenter',
})

/** The dialogs that belong to the page, whichever surface it shows. The large ones load when first opened. */
export function RootDialogs() {
  const { t } = useI18n()
  const isAccountOpen = useAppStore((state) => state.accountModalVisible)
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const limitNotice = useConnectionLimit((state) => state.notice)
  return (
    <>
      {isAccountOpen && (
        <Suspense fallback={<LoadingFallback variant="modal" label={t('miscUi.appShell.accountCenter')} />}>
          <AccountModal />
        </Suspense>
      )}
      {isLoggedIn && <ExitGuardDialog />}
      {isLoggedIn && limitNotice && <ConnectionLimitDialog {...limitNotice} />}
    </>
  )
}
