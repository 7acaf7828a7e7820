import type { ComponentProps, ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import './Menu.css'

interface MenuItemProps extends Omit<ComponentProps<'button'>, 'children' | 'role'> {
  label: ReactNode
  icon?: ReactNode
  /** A second line under the label. */
  description?: ReactNode
  /** A check mark, a chevron, a shortcut or a small switch. */
  trailing?: ReactNode
  /** Marks an action that destroys something, such as deleting. */
  danger?: boolean
  role?: 'menuitem' | 'menuitemcheckbox' | 'menuitemradio' | 'option'
}

export function MenuItem({
  label,
  description,
  trailing,
  danger,
  role = 'menuitem',
  className,
  onClick,
  ...rest
}: MenuItemProps) {
  const isInactive = String(rest['aria-disabled']) === 'true'
  return (
    <Button
      variant="ghost"
      role={role}
      className={classNames('ks-menu__item', danger && 'ks-menu__item--danger', className)}
      onClick={isInactive ? undefined : onClick}
      {...rest}
    >
      <span className="ks-menu__text">{label}</span>
      {isShown(description) && <span className="ks-menu__description">{description}</span>}
      {isShown(trailing) && <span className="ks-menu__shortcut">{trailing}</span>}
    </Button>
  )
}

export function MenuSeparator() {
  return <div role="separator" className="ks-menu__separator" />
}

/** Names the items below it. */
export function MenuHeading({ children }: { children: ReactNode }) {
  return (
    <div role="presentation" className="ks-menu__heading">
      {children}
    </div>
  )
}
