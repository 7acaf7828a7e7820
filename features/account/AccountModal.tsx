/*
 * Shows one dialog with two faces. A visitor on the account tab gets a small sign-in form, and
 * every other case gets the tabbed centre, including a visitor who asks for the community tab. The
 * store's `accountModalInitialTab` is the record of the current tab as well as the first one: a
 * click on a tab writes back to it. Since the face is worked out on each render, signing in on the
 * account tab turns the form into the centre.
 */
import { MessagesSquare, User } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogCloseButton, DialogDescription, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { TabbedDialog } from '#app/kit/settings/TabbedDialog.tsx'
import { FadeContent } from '#app/kit/status/FadeContent.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { VersionCheck } from '#features/updates/VersionCheck.tsx'
import { env } from '#services/config/env.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { SHOW_COMMUNITY_TAB } from './affiliate.ts'
import { CommunityTab } from './community/CommunityTab.tsx'
import { AccountTab } from './profile/AccountTab.tsx'
import './AccountModal.css'

/**
 * The labels are kept as keys and translated on render, since this list is built once, when the
 * module loads. The community row is there in both editions; the flag changes only its name.
 */
const TABS = [
  { id: 'account', icon: User, labelKey: 'configUi.account.tabs.account' },
  {
    id: 'community',
    icon: MessagesSquare,
    labelKey: SHOW_COMMUNITY_TAB ? 'configUi.account.tabs.community' : 'configUi.account.contactUs',
  },
]

/** The sign-in form for a visitor, the account centre for a user. The root mounts it while `accountModalVisible` is set. */
export function AccountModal() {
  const { t } = useI18n()
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  // Null and every value other than `community` mean the account tab.
  const tab = useAppStore((state) => (state.accountModalInitialTab === 'community' ? 'community' : 'account'))
  const { setAccountModalVisible, setAccountModalInitialTab } = useAppStore.getState()
  function close(): void {
    setAccountModalVisible(false)
    // The store outlives the dialog and would otherwise still hold the last tab chosen.
    setAccountModalInitialTab(null)
  }
  return (
    <Dialog open onOpenChange={close}>
      <DialogPortal>
        {!isLoggedIn && tab === 'account' ? (
          <DialogContent size="sm" className="account-modal">
            <DialogTitle className="sr-only">{t('configUi.account.authTitle')}</DialogTitle>
            <DialogDescription className="sr-only">{t('configUi.account.authDesc')}</DialogDescription>
            <DialogCloseButton className="account-modal__close" label={t('configUi.account.closeAuthAria')} />
            <DialogBody className="account-modal__form">
              <AccountTab />
            </DialogBody>
          </DialogContent>
        ) : (
          <TabbedDialog
            className="account-modal"
            title={t('configUi.account.centerTitle')}
            description={t('configUi.account.centerDesc')}
            closeLabel={t('configUi.account.closeCenterAria')}
            tabs={TABS.map((row) => ({ ...row, label: t(row.labelKey) }))}
            value={tab}
            onValueChange={setAccountModalInitialTab}
            footnote={isDesktopHost() ? <VersionCheck /> : `v${env.APP_VERSION} · ${t('configUi.account.webVersion')}`}
          >
            <FadeContent contentKey={tab} blur={false} duration={0.2}>
              {tab === 'account' ? <AccountTab /> : <CommunityTab />}
            </FadeContent>
          </TabbedDialog>
        )}
      </DialogPortal>
    </Dialog>
  )
}
