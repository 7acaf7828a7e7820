/*
 * Renders a native check box with the role of a switch inside its own label, so that a click on
 * the text toggles it without any `id`. Input props such as `checked` and `disabled` reach the
 * input, while `className` styles the outer label.
 */
import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './Switch.css'

interface SwitchProps extends Omit<ComponentProps<'input'>, 'size' | 'type'> {
  size?: 'sm' | 'md' | 'lg'
  label?: ReactNode
  labelPlacement?: 'right' | 'left'
}

export function Switch({ size = 'md', label, labelPlacement = 'right', className, ...rest }: SwitchProps) {
  return (
    <label
      className={classNames(
        'ks-switch-wrapper',
        `ks-switch-wrapper--${size}`,
        `ks-switch-wrapper--label-${labelPlacement}`,
        className,
      )}
    >
      <span className="ks-switch">
        <input type="checkbox" role="switch" className="ks-switch__input" {...rest} />
        <span className="ks-switch__track" aria-hidden />
      </span>
      {label && <span className="ks-switch__label">{label}</span>}
    </label>
  )
}
