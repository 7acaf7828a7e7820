/*
 * Draws a row of buttons that show by `aria-pressed` whether they are on. The filter is a thin
 * layer over the toggles: it passes its one value as a list of one and drops clicks that would
 * change nothing. Neither keeps any state, so a chip changes only when the owner renders it with
 * new props.
 */
import type { ReactNode } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import type { ControlSize } from '#app/kit/button/ControlSize.ts'
import { classNames } from '#app/kit/classNames.ts'
import './Chips.css'

interface ChipOption<Value extends string = string> {
  /**
   * Also the React key, so no two options of a row may share it.
   */
  value: Value
  label: ReactNode
  count?: number
  disabled?: boolean
}

interface ChipRowProps<Value extends string> {
  options: readonly ChipOption<Value>[]
  size?: ControlSize
  className?: string
  'aria-label'?: string
}

interface FilterChipsProps<Value extends string> extends ChipRowProps<Value> {
  value: Value
  onChange: (value: Value) => void
}

interface ToggleChipsProps<Value extends string> extends ChipRowProps<Value> {
  /**
   * The order doesn't matter, and a value without a chip has no effect.
   */
  pressed: readonly Value[]
  onToggle: (value: Value) => void
}

/** Exactly one chip is on. */
export function FilterChips<Value extends string>({ value, onChange, ...row }: FilterChipsProps<Value>) {
  // With "b" on, a click on "b" ends here, while one on "d" calls `onChange` with "d".
  return <ToggleChips {...row} pressed={[value]} onToggle={(chosen) => chosen !== value && onChange(chosen)} />
}

/** Any number of chips are on; the owner adds or removes the one that was clicked. */
export function ToggleChips<Value extends string>({
  options,
  pressed,
  onToggle,
  size = 'xs',
  className,
  ...naming
}: ToggleChipsProps<Value>) {
  return (
    <div role="group" className={classNames('ks-filter-chips', className)} {...naming}>
      {options.map(({ value, label, count, disabled }) => (
        <Button
          key={value}
          variant="ghost"
          size={size}
          className="ks-filter-chip"
          aria-pressed={pressed.includes(value)}
          disabled={disabled}
          onClick={() => onToggle(value)}
        >
          {label}
          {count !== undefined && <span className="ks-filter-chip__count"> {count}</span>}
        </Button>
      ))}
    </div>
  )
}
