import { Suspense } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'

const AccountModal = lazyWithRetry(() => import('#features/account/AccountModal.tsx'), 'AccountModal', {
  displayKey: 'miscUi.appShell.accountCenter',
})

/** The dialogs that belong to the page, whichever surface it shows. Each loads when it is first opened. */
export function RootDialogs() {
  const { t } = useI18n()
  const isAccountOpen = useAppStore((state) => state.accountModalVisible)
  return (
    <>
      {isAccountOpen && (
        <Suspense fallback={<LoadingFallback variant="modal" label={t('miscUi.appShell.accountCenter')} />}>
          <AccountModal />
        </Suspense>
      )}
    </>
  )
}
