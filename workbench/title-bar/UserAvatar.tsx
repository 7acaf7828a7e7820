/*
 * Supplies the signed-in user's picture, name and masked phone number to the title bar's account
 * controls. The name and the letter in the avatar both prefer the nickname to the username.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { AvatarImg } from '#features/account/AvatarImg.tsx'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { Face } from '#workbench/places/rows.ts'

/**
 * The letter's height as a share of the avatar: at the default size of 24 it is 0.48 × 24 = 11.52,
 * written as 11.5px.
 */
const INITIAL_SHARE = 0.48

export function UserAvatar({ user, size = 24 }: { user: AuthUser; size?: number }) {
  const { t } = useI18n()
  const initial = firstGrapheme(user.nickname || user.username).toUpperCase() || '?'
  return (
    <span
      className="user-avatar"
      style={{ width: size, height: size, fontSize: `${(INITIAL_SHARE * size).toFixed(1)}px` }}
    >
      <AvatarImg
        src={user.avatar}
        fallback={<span data-initial={initial} />}
        imgProps={{ alt: t('shellUi.userStatus.avatarAlt'), width: size, height: size }}
      />
    </span>
  )
}

/** The stylesheet cuts a name that is too long. */
export function useDisplayName(): string {
  const { t } = useI18n()
  return useAuthStore(({ user }) => user?.nickname || user?.username) || t('shellUi.userStatus.defaultName')
}

export function useAccountFace(): Face {
  const user = useAuthStore((state) => state.user)
  return { label: useDisplayName(), icon: user && <UserAvatar user={user} size={22} /> }
}

/**
 * Hides the four digits before the last four, so 12345678901 becomes 123****8901. A text that does
 * not end in eight digits comes back unchanged.
 */
export function maskPhone(phone: string): string {
  return phone.replace(/\d{4}(?=\d{4}$)/, '****')
}
