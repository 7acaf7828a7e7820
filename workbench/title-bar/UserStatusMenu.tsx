/*
 * Draws the account menu: a card with avatar, name and contact, then the entries for managing the
 * account and logging out. Both entries go through one helper that closes the menu before it acts.
 * The card shows the user's own email if there is one, else the masked phone number.
 */
import { LogOut, UserCog } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { confirmLogout } from '#features/account/exit/guardedExit.ts'
import { ownEmailOf } from '#packages/core/wire/identities.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { MenuProps } from '#workbench/places/rows.ts'
import { maskPhone, useDisplayName, UserAvatar } from './UserAvatar.tsx'

export function UserStatusMenu({ onClose }: MenuProps) {
  const { t } = useI18n()
  const user = useAuthStore((state) => state.user)
  const name = useDisplayName()
  // Logging out can empty the store while the menu is still mounted. The hooks stand above this
  // line so that their order holds then.
  if (!user) return null
  // Builds a click handler and does not run the action yet. The action's result is dropped.
  const choose = (act: () => unknown) => () => {
    onClose()
    act()
  }
  return (
    <>
      <div className="user-card">
        <UserAvatar user={user} size={36} />
        <strong>{name}</strong>
        <span>{ownEmailOf(user) || maskPhone(user.phone)}</span>
      </div>
      <MenuSeparator />
      <MenuItem
        icon={<Icon icon={UserCog} />}
        label={t('shellUi.userStatus.manageAccount')}
        onClick={choose(() => useAppStore.getState().openAccountModal('account'))}
      />
      <MenuItem
        danger
        icon={<Icon icon={LogOut} />}
        label={t('shellUi.userStatus.logout')}
        onClick={choose(confirmLogout)}
      />
    </>
  )
}
