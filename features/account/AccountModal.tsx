import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import {
  DialogBody,
  DialogCloseButton,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#app/kit/dialog/dialogParts.tsx'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { AvatarImg } from './AvatarImg.tsx'
import { confirmLogout } from './exit/guardedExit.ts'
import { LoginWallAuthForm } from './sign-in/LoginWallAuthForm.tsx'
import './AccountModal.css'

/** The root mounts it while `accountModalVisible` is set. */
export function AccountModal() {
  const user = useAuthStore((state) => state.user)
  const setVisible = useAppStore((state) => state.setAccountModalVisible)
  return (
    <Dialog open onOpenChange={setVisible}>
      <DialogPortal>
        <DialogContent size="sm" className="account-modal">
          {user ? <SignedIn user={user} /> : <SignIn />}
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

function SignIn() {
  const { t } = useI18n()
  const isLoading = useAuthStore((state) => state.isLoading)
  const [isPhone] = useState(isPhoneSurfaceShown)
  return (
    <>
      <DialogTitle className="sr-only">{t('configUi.account.authTitle')}</DialogTitle>
      <DialogDescription className="sr-only">{t('configUi.account.authDesc')}</DialogDescription>
      <DialogCloseButton className="account-modal__close" label={t('configUi.account.closeAuthAria')} />
      <DialogBody className="account-modal__form">
        <LoginWallAuthForm layout={isPhone ? 'stepped' : 'single-page'} isLoading={isLoading} />
      </DialogBody>
    </>
  )
}

function SignedIn({ user }: { user: AuthUser }) {
  const { t } = useI18n()
  const isLoading = useAuthStore((state) => state.isLoading)
  const name = user.nickname || user.username
  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('configUi.account.centerTitle')}</DialogTitle>
        <DialogCloseButton label={t('configUi.account.closeCenterAria')} />
      </DialogHeader>
      <DialogDescription className="sr-only">{t('configUi.account.centerDesc')}</DialogDescription>
      <DialogBody className="account-modal__user">
        <span className="account-modal__avatar" aria-hidden>
          <AvatarImg src={user.avatar} fallback={firstGrapheme(name).toUpperCase()} />
        </span>
        <strong>{name}</strong>
        <span className="account-modal__contact">{user.email || user.phone}</span>
      </DialogBody>
      <DialogFooter>
        <Button loading={isLoading} onClick={() => void confirmLogout()}>
          {t('configUi.account.signOut')}
        </Button>
      </DialogFooter>
    </>
  )
}
