/*
 * Shows the bind dialog when the tab carries the pending flag and somebody is signed in. It ends
 * in one of two ways: a sign-in through the embedded form leads to the bound event, which just
 * closes it, or dismiss tells the service first and then clears the tab's keys.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { tabStore } from '#app/platform/browserStores.ts'
import { LoginWallAuthForm } from '#features/account/sign-in/LoginWallAuthForm.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import {
  WECHAT_BOUND_EVENT,
  WECHAT_OAUTH_PENDING_KEY,
  WECHAT_OAUTH_RETURN_TO_KEY,
} from '#services/auth/api/wechatCalls.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { WechatTitle } from './WechatTitle.tsx'
import { isFlagSet, WECHAT_DESKTOP_HANDOFF_KEY, WECHAT_PROMPT_DISMISSED_EVENT } from './wechatSteps.ts'

/** Asks a returning WeChat user whether they have another account. Signing in to it there binds WeChat to it. */
export function WechatBindPromptModal() {
  const { t } = useI18n()
  // Read once, at mount. Setting the flag later doesn't open a dialog that is already mounted
  // closed.
  const [isOpen, setOpen] = useState(() => isFlagSet(WECHAT_OAUTH_PENDING_KEY))
  const [error, setError] = useState<string>()
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const isLoading = useAuthStore((state) => state.isLoading)
  useEffect(() => {
    if (!isLoggedIn) return undefined
    // Closes without calling dismiss, so a successful binding isn't reported to the service as a
    // refusal.
    return listen(window, WECHAT_BOUND_EVENT, () => setOpen(false))
  }, [isLoggedIn])
  // Must stay below the hooks, since React needs the same hooks to run on every render.
  if (!isOpen || !isLoggedIn) return null

  async function dismiss(): Promise<void> {
    // The close control and the skip button both end here, and neither may drop the pending
    // binding while a sign-in that could claim it is running.
    if (isLoading) return
    setError(undefined)
    try {
      await authApi.dismissPendingWechat()
    } catch (failure) {
      // The flags and the dialog stay as they are after a failure, so the user can try again.
      return setError(messageOf(failure) || t('accountUi.auth.bind.dismissFailed'))
    }
    // Cleared only after the service has accepted the dismissal. A pending flag left behind would
    // open the dialog again at the next mount.
    for (const key of [WECHAT_OAUTH_PENDING_KEY, WECHAT_OAUTH_RETURN_TO_KEY, WECHAT_DESKTOP_HANDOFF_KEY]) {
      tabStore.remove(key)
    }
    setOpen(false)
    // Sent after the keys are gone, so a listener that reads them sees the state after the
    // dismissal.
    window.dispatchEvent(new Event(WECHAT_PROMPT_DISMISSED_EVENT))
  }

  return (
    <TitledDialog
      open
      onOpenChange={() => void dismiss()}
      size="sm"
      title={<WechatTitle badge={t('accountUi.auth.bind.badge')}>{t('accountUi.auth.bind.title')}</WechatTitle>}
      description={t('accountUi.auth.bind.description')}
      closeLabel={t('accountUi.auth.bind.close')}
    >
      <DialogBody>
        <LoginWallAuthForm
          layout="single-page"
          isLoading={isLoading}
          showWechatLogin={false}
          showAccountLinks={false}
          claimsWechat
        />
        {error && <ErrorLine>{error}</ErrorLine>}
      </DialogBody>
      <DialogFooter>
        <Button disabled={isLoading} onClick={() => void dismiss()}>
          {t('accountUi.auth.bind.skip')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
