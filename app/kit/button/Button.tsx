/*
 * Draws a native button whose look comes from class names built from `variant` and `size`. Other
 * button props reach the element through `rest`, while `loading` swaps the click handler for
 * `swallowClick` and adds a spinner.
 */
import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import type { ControlSize } from './ControlSize.ts'
import './Button.css'

type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant
  size?: ControlSize
  /** Ignores clicks, but unlike `disabled` keeps the focus. The width stays as it is. */
  loading?: boolean
  icon?: ReactNode
  iconRight?: ReactNode
  fullWidth?: boolean
}

/**
 * `type` defaults to 'button' because a plain HTML button inside a form would submit it.
 */
export function Button({
  variant = 'secondary',
  size = 'md',
  type = 'button',
  loading = false,
  icon,
  iconRight,
  fullWidth,
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  // The order of the props matters: `rest` may override what stands before it, but the ARIA state
  // of `loading` and the click handler come after it and win.
  return (
    <button
      type={type}
      className={classNames(
        'ks-btn',
        `ks-btn--${variant}`,
        `ks-btn--${size}`,
        fullWidth && 'ks-btn--full',
        loading && 'ks-btn--loading',
        className,
      )}
      {...rest}
      {...(loading && { 'aria-busy': true, 'aria-disabled': true })}
      onClick={loading ? swallowClick : onClick}
    >
      {icon && (
        <span className="ks-btn__icon" aria-hidden>
          {icon}
          {loading && <BusySign />}
        </span>
      )}
      {isShown(children) && <span className="ks-btn__label">{children}</span>}
      {iconRight && (
        <span className="ks-btn__icon" aria-hidden>
          {iconRight}
        </span>
      )}
      {loading && !icon && <BusySign />}
    </button>
  )
}

/**
 * With a left `icon` the spinner sits in that icon's span, otherwise it is the button's last
 * child.
 */
function BusySign() {
  return <Spinner size="sm" decorative className="ks-btn__spinner" />
}

/** Also keeps a submit button from sending its form, and a clickable row around it from acting. */
function swallowClick(event: MouseEvent): void {
  // A loading button is not natively disabled, so its click still has a default action and still
  // bubbles.
  event.preventDefault()
  event.stopPropagation()
}
