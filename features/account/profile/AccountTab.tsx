/*
 * Shows the sign-in form to a visitor, and to a signed-in user the profile with its services. The
 * auth store decides between the two and supplies the user, so a finished change reaches the page
 * through the store and not through the forms. Profile keeps a single field in edit at a time and
 * mounts the matching form or dialog, which reports back only through onClose. Linking WeChat
 * leaves for a separate page, while an account with a placeholder address is led to the claim
 * instead.
 */
import { Fragment, useState, type SubmitEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { DistributorCentre } from '#features/account/distributor/DistributorCentre.tsx'
import { confirmLogout } from '#features/account/exit/guardedExit.ts'
import { LoginWallAuthForm } from '#features/account/sign-in/LoginWallAuthForm.tsx'
import { NICKNAME_MAX_LENGTH } from '#packages/core/accounts/accountFields.ts'
import { isWechatPlaceholderUser, openWechatClaim } from '#features/account/wechat/wechatClaim.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { LEGAL_PATHS } from '#packages/core/wire/operationsRoutes.ts'
import { ownEmailOf } from '#packages/core/wire/identities.ts'
import { updateNickname } from '#services/auth/actions/accountActions.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { env } from '#services/config/env.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openLinkWithFallback } from '#services/links/openLinks.ts'
import { openWithSsoHandoff } from '#services/links/openWithSsoHandoff.ts'
import { AccountServicesGroup } from './AccountServicesGroup.tsx'
import { AvatarUploader } from './AvatarUploader.tsx'
import { BindPhoneDialog } from './BindPhoneDialog.tsx'
import { ChangePasswordForm } from './ChangePasswordForm.tsx'
import './profile.css'

/**
 * The path serves as the React key too, so each has to be different.
 */
const MOBILE_LINKS = [
  { path: LEGAL_PATHS.terms, labelKey: 'configUi.account.termsLink' },
  { path: LEGAL_PATHS.privacy, labelKey: 'configUi.account.privacyLink' },
]

export function AccountTab() {
  // Checks isLoggedIn as well, so a user still held in the store after a sign-out counts as a
  // visitor.
  const user = useAuthStore((state) => (state.isLoggedIn ? state.user : null))
  const isLoading = useAuthStore((state) => state.isLoading)
  // Passed as an initialiser, so it is asked once per mount. The form keeps its layout and what
  // was typed in it when the window changes size later.
  const [isPhone] = useState(isPhoneSurfaceShown)
  if (!user) return <LoginWallAuthForm layout={isPhone ? 'stepped' : 'single-page'} isLoading={isLoading} />
  // The key keeps one user's half-filled forms from the next.
  return (
    <Fragment key={user.id}>
      <Profile user={user} isLoading={isLoading} />
      <AccountServicesGroup />
      <DistributorCentre />
      {isPhone && <AccountMobileLinks />}
    </Fragment>
  )
}

/**
 * One value tells which field is in edit, so opening the password form unmounts the nickname form
 * and drops its unsaved text. The phone number differs from the other two: its button only opens,
 * because the dialog closes by its own means.
 */
function Profile({ user, isLoading }: { user: AuthUser; isLoading: boolean }) {
  const { t } = useI18n()
  const [edited, setEdited] = useState<'nickname' | 'password' | 'phone'>()
  // An empty nickname falls back to the username as well. The line below the name then leaves the
  // username out, since it would only repeat the heading.
  const name = user.nickname || user.username
  // Depends on the configured sign-in methods and not on the user, so even a linked account has no
  // WeChat row while the method is off.
  const hasWechat = useSignInMethods((state) => state.wechat)
  const stopEditing = () => setEdited(undefined)
  // A second press on the same button closes its form: with "nickname" in edit, pressing it sets
  // undefined, while pressing "password" moves the edit there. The label names the field for
  // screen readers, as the visible text is the same on both buttons.
  const editButton = (field: typeof edited, label: string) => (
    <Button
      aria-label={label}
      aria-expanded={edited === field}
      onClick={() => setEdited(edited === field ? undefined : field)}
    >
      {t('configUi.account.change')}
    </Button>
  )
  return (
    <>
      <div className="account-profile">
        <AvatarUploader nickname={name} />
        <div>
          <strong>{name}</strong>
          <p className="ks-setting-note">
            {[user.username !== name && user.username, ownEmailOf(user)].filter(Boolean).join(' · ')}
          </p>
        </div>
        <Button onClick={() => void confirmLogout()}>{t('configUi.account.signOut')}</Button>
      </div>
      <SettingsSection title={t('configUi.account.profileTitle')}>
        <SettingItem label={t('configUi.account.nickname')} description={name}>
          {editButton('nickname', t('configUi.account.changeNickname'))}
        </SettingItem>
        {edited === 'nickname' && <NicknameForm nickname={name} isLoading={isLoading} onClose={stopEditing} />}
        <SettingItem label={t('configUi.auth.password')} description={t('configUi.account.passwordDesc')}>
          {editButton('password', t('configUi.account.changePassword'))}
        </SettingItem>
        {edited === 'password' && (
          <ChangePasswordForm username={user.username} isLoading={isLoading} onClose={stopEditing} />
        )}
        <SettingItem
          label={t('accountUi.auth.bindPhone.phoneLabel')}
          description={user.phone || t('configUi.account.noPhone')}
        >
          <Button
            aria-haspopup="dialog"
            aria-label={t(user.phone ? 'configUi.account.changePhone' : 'accountUi.auth.bindPhone.title')}
            onClick={() => setEdited('phone')}
          >
            {t(user.phone ? 'configUi.account.change' : 'accountUi.auth.bindPhone.submit')}
          </Button>
        </SettingItem>
        {edited === 'phone' && (
          <BindPhoneDialog
            onClose={stopEditing}
            onClaim={isWechatPlaceholderUser(user) ? claimFromDialog : undefined}
          />
        )}
        {hasWechat && (
          <SettingItem
            label={t('configUi.account.wechat')}
            description={t(user.wechatBound ? 'accountUi.auth.link.alreadyBound' : 'configUi.account.wechatDesc')}
          >
            {isWechatPlaceholderUser(user) ? (
              <Button onClick={claimFromDialog}>{t('accountUi.auth.bindPhone.goClaim')}</Button>
            ) : (
              !user.wechatBound && (
                <Button aria-label={t('accountUi.auth.link.title')} onClick={() => void openLinkPage()}>
                  {t('accountUi.auth.bindPhone.submit')}
                </Button>
              )
            )}
          </SettingItem>
        )}
      </SettingsSection>
    </>
  )
}

/** The account's dialog would lie over the claim. */
function claimFromDialog(): void {
  // Reads the store through getState because this runs in a click handler outside a component,
  // where hooks cannot be called.
  useAppStore.getState().setAccountModalVisible(false)
  openWechatClaim()
}

/**
 * On the desktop the page is opened by way of a sign-in handoff and needs a resolved address. In
 * the browser the current tab goes there itself, so the app is left and its unsaved form state is
 * lost.
 */
async function openLinkPage(): Promise<void> {
  if (isDesktopHost()) await openWithSsoHandoff(resolveOperationsUrl(WECHAT_PATHS.link))
  else location.assign(WECHAT_PATHS.link)
}

/**
 * Stays open with the reason when the name is refused, so the user can correct the text, and
 * closes only after a success. Cancel discards the draft, because the draft lives in this
 * component alone.
 */
function NicknameForm({ nickname, isLoading, onClose }: { nickname: string; isLoading: boolean; onClose: () => void }) {
  const { t } = useI18n()
  // The nickname only seeds the draft. A later change of the prop does not overwrite what is being
  // typed.
  const [name, setName] = useState(nickname)
  const [error, setError] = useState<string>()
  async function submit(event: SubmitEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault()
    // The Enter key can submit too, so the loading look of the button is not relied on to stop a
    // second request.
    if (isLoading) return
    // A refusal comes back as a result and not as an exception, so both outcomes are handled here
    // without a catch.
    const result = await updateNickname(name)
    if (result.success) onClose()
    else setError(result.error)
  }
  return (
    <form className="account-form" onSubmit={(event) => void submit(event)}>
      <Input
        autoFocus
        fullWidth
        aria-label={t('configUi.account.nickname')}
        maxLength={NICKNAME_MAX_LENGTH}
        value={name}
        error={error}
        onChange={(event) => setName(event.target.value)}
      />
      <div className="account-form__buttons">
        <Button onClick={onClose}>{t('common.cancel')}</Button>
        <Button type="submit" variant="primary" loading={isLoading}>
          {t('configUi.account.saveNickname')}
        </Button>
      </div>
    </form>
  )
}

/**
 * A separator follows each link, the last one included, because the version comes after it: first
 * link · second link · version.
 */
function AccountMobileLinks() {
  const { t } = useI18n()
  return (
    <p className="account-links ks-setting-note">
      {MOBILE_LINKS.map(({ path, labelKey }) => (
        <Fragment key={path}>
          <Button variant="ghost" size="sm" onClick={() => void openLinkWithFallback(path)}>
            {t(labelKey)}
          </Button>
          ·
        </Fragment>
      ))}
      <span>v{env.APP_VERSION}</span>
    </p>
  )
}
