/*
 * Frames the browser's own select with a chevron: `size`, `fullWidth` and `className` style the
 * wrapper, and whatever else the caller passes reaches the select itself.
 */
import { ChevronDown } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import './field.css'
import './Select.css'

interface SelectOption {
  /**
   * Must be unique in the list, since it is also the React key. A change event reports it as text:
   * 5 comes back as "5".
   */
  value: string | number
  label: string
  disabled?: boolean
}

/**
 * The native `size` is a number of visible rows, so it is left out to make room for the named
 * sizes.
 */
interface SelectProps extends Omit<ComponentProps<'select'>, 'size' | 'children'> {
  options: readonly SelectOption[]
  size?: 'sm' | 'md' | 'lg'
  fullWidth?: boolean
}

export function Select({ options, size = 'md', fullWidth = false, className, ...rest }: SelectProps) {
  return (
    <div
      className={classNames(
        'ks-select-wrapper',
        `ks-select-wrapper--${size}`,
        fullWidth && 'ks-select-wrapper--full',
        className,
      )}
    >
      <div className="ks-select__container">
        <select className="ks-select" {...rest}>
          {options.map(({ value, label, disabled }) => (
            <option key={value} value={value} disabled={disabled}>
              {label}
            </option>
          ))}
        </select>
        <Icon icon={ChevronDown} size="sm" className="ks-select__chevron" aria-hidden />
      </div>
    </div>
  )
}
