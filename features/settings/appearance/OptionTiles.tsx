/*
 * Draws a set of options as tiles that behave as one radio group. The caller owns the value and
 * renders the content of a tile; a click or a navigation key reports the new value through
 * onChange.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import './appearance.css'

interface OptionTilesProps<Value extends string> {
  label: string
  values: readonly Value[]
  /**
   * Must be one of the values: its tile alone has tabIndex 0 and can be reached with Tab.
   */
  value: Value
  disabled?: boolean
  onChange: (value: Value) => void
  children: (value: Value) => ReactNode
}

/** A radio group whose options are too rich for a segmented control. */
export function OptionTiles<Value extends string>({
  label,
  values,
  value,
  disabled = false,
  onChange,
  children,
}: OptionTilesProps<Value>) {
  function moveByKey(event: KeyboardEvent<HTMLElement>): void {
    // Up and down count as vertical and other keys as horizontal, so both pairs of arrows move
    // through the tiles.
    const orientation = ['ArrowUp', 'ArrowDown'].includes(event.key) ? 'vertical' : 'horizontal'
    const next = nextNavIndex(values.indexOf(value), values.length, event.key, { orientation })
    if (next === undefined) return
    event.preventDefault()
    // The index fits because the buttons stand in the order of values, so a tile's content must
    // hold no button of its own.
    event.currentTarget.querySelectorAll('button')[next]!.focus()
    onChange(values[next]!)
  }
  return (
    <div role="radiogroup" className="option-tiles" aria-label={label} aria-disabled={disabled} onKeyDown={moveByKey}>
      {values.map((option) => (
        <button
          key={option}
          type="button"
          role="radio"
          aria-checked={option === value}
          tabIndex={option === value ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(option)}
        >
          {children(option)}
        </button>
      ))}
    </div>
  )
}
