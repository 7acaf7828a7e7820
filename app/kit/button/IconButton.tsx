import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import type { ControlSize } from './ControlSize.ts'
import './IconButton.css'

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ReactNode
  /** The button shows no text, so this is its only accessible name. */
  'aria-label': string
  size?: ControlSize
  variant?: 'ghost' | 'subtle'
  /** Anything truthy marks the glyph, as for unread items. Say it in the label too. */
  badge?: unknown
}

export function IconButton({
  icon,
  size = 'md',
  variant = 'ghost',
  type = 'button',
  badge,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <button
      type={type}
      className={classNames('ks-icon-btn', `ks-icon-btn--${variant}`, `ks-icon-btn--${size}`, className)}
      {...rest}
    >
      <span className="ks-icon-btn__icon" aria-hidden>
        {icon}
        {Boolean(badge) && <span className="ks-icon-btn__badge" />}
      </span>
    </button>
  )
}
