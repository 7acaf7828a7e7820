/*
 * Draws a short label in a coloured pill, or only a dot. `kind` sets the default tone and decides
 * whether the tone counts at all, since a filter gets no tone class. The remaining span props go
 * to the outermost element in both forms.
 */
import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { CloseIcon } from './Icon.tsx'
import { IconButton } from './IconButton.tsx'
import './Badge.css'

type BadgeTone = 'neutral' | 'accent' | 'success' | 'warning' | 'danger' | 'info' | 'up' | 'down' | 'flat'

export interface BadgeProps extends ComponentProps<'span'> {
  /** A state, a value, or a filter that can be removed. */
  kind?: 'status' | 'data' | 'filter'
  /**
   * Defaults to 'flat' for data and to 'neutral' otherwise.
   */
  tone?: BadgeTone
  size?: 'sm' | 'md'
  icon?: ReactNode
  /** When true, the badge is only a coloured dot, without content. */
  dot?: boolean
  /**
   * Has an effect only with kind 'filter' and without `dot`. It is called without the click event.
   */
  onRemove?: () => void
  /**
   * The accessible name of the remove button, which shows only an icon.
   */
  removeLabel?: string
}

export function Badge({
  kind = 'status',
  tone = kind === 'data' ? 'flat' : 'neutral',
  size = 'sm',
  icon,
  dot = false,
  onRemove,
  removeLabel = '',
  className,
  children,
  ...rest
}: BadgeProps) {
  // Returns before anything else is drawn, so icon, children and remove button are dropped even
  // for a filter.
  if (dot) return <span className={classNames('ks-badge-dot', `ks-badge-dot--${tone}`, className)} {...rest} />
  const isFilter = kind === 'filter'
  return (
    <span
      className={classNames(
        'ks-badge',
        `ks-badge--${kind}`,
        !isFilter && `ks-badge--${tone}`,
        `ks-badge--${size}`,
        className,
      )}
      {...rest}
    >
      {icon && (
        <span className="ks-badge__icon" aria-hidden>
          {icon}
        </span>
      )}
      <span className="ks-badge__text">{children}</span>
      {isFilter && onRemove && (
        <IconButton
          variant="ghost"
          size="xs"
          className="ks-badge__remove"
          aria-label={removeLabel}
          icon={<CloseIcon size="sm" />}
          onClick={() => onRemove()}
        />
      )}
    </span>
  )
}
