/*
 * Draws a row of buttons that act as one radio group, with a single tab stop and arrow keys that
 * move focus and choice together. The owner holds the chosen value. Clicks and keys both end in
 * `select`, which moves the focus and then reports a value that differs from the current one.
 */
import { Fragment, useRef, type AriaAttributes, type KeyboardEvent, type ReactNode } from 'react'
import type { ControlSize } from '#app/kit/button/ControlSize.ts'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './Segmented.css'

interface SegmentedOption<Value extends string = string> {
  value: Value
  label: ReactNode
  icon?: ReactNode
  /** Shown as a tooltip; also the name of an option without a label. */
  title?: string
  disabled?: boolean
}

interface SegmentedProps<Value extends string> extends Pick<AriaAttributes, 'aria-label' | 'aria-labelledby'> {
  options: readonly SegmentedOption<Value>[]
  /**
   * Undefined, like a value that no option has, leaves every option unchecked; Tab then reaches
   * the first enabled one.
   */
  value: Value | undefined
  onChange: (value: Value) => void
  size?: ControlSize
  fullWidth?: boolean
  className?: string
}

/** For each key, the position that it moves to among the enabled options. The result may lie one beyond either end. */
const KEY_MOVES = new Map<string, (position: number) => number>([
  ['ArrowRight', (position) => position + 1],
  ['ArrowDown', (position) => position + 1],
  ['ArrowLeft', (position) => position - 1],
  ['ArrowUp', (position) => position - 1],
  ['Home', () => 0],
  ['End', () => -1],
])

export function Segmented<Value extends string>({
  options,
  value,
  onChange,
  size = 'sm',
  fullWidth = false,
  className,
  ...naming
}: SegmentedProps<Value>) {
  const group = useRef<HTMLDivElement>(null)
  const enabled = options.filter((option) => !option.disabled)
  // A disabled button cannot take the focus, even when it is the chosen one.
  const tabStop = enabled.find((option) => option.value === value) ?? enabled[0]

  function select(option: SegmentedOption<Value> | undefined) {
    if (!option || option.disabled) return
    // The buttons are rendered in the order of `options`, disabled ones included, so the index
    // must come from the full list and not from `enabled`. The focus moves even when the value
    // stays the same.
    group.current?.querySelectorAll<HTMLElement>('[role="radio"]')[options.indexOf(option)]?.focus()
    if (option.value !== value) onChange(option.value)
  }

  function moveFrom(option: SegmentedOption<Value>, event: KeyboardEvent) {
    const move = KEY_MOVES.get(event.key)
    if (!move) return
    // Arrow keys, Home and End would otherwise scroll the page too.
    event.preventDefault()
    // The remainder wraps a step past the end, and `at` counts negative positions from the back.
    // With three enabled options, ArrowRight from position 2 gives 3 % 3 = 0, the first, and
    // ArrowLeft from 0 gives -1, the last. An option that isn't enabled counts as position 0.
    select(enabled.at(move(Math.max(0, enabled.indexOf(option))) % enabled.length))
  }

  return (
    <div
      ref={group}
      role="radiogroup"
      className={classNames('ks-segmented', `ks-segmented--${size}`, fullWidth && 'ks-segmented--full', className)}
      {...naming}
    >
      {options.map((option) => {
        const isOn = option.value === value
        // An `aria-label` would replace the visible text as the button's name, so the title serves
        // as the name only where no label is shown.
        const hasLabel = isShown(option.label)
        const item = (
          <button
            type="button"
            role="radio"
            aria-checked={isOn}
            aria-label={hasLabel ? undefined : option.title}
            disabled={option.disabled}
            tabIndex={option === tabStop ? 0 : -1}
            className={classNames('ks-segmented__item', isOn && 'ks-segmented__item--on')}
            onClick={() => select(option)}
            onKeyDown={(event) => moveFrom(option, event)}
          >
            {option.icon && (
              <span className="ks-segmented__icon" aria-hidden>
                {option.icon}
              </span>
            )}
            {hasLabel && <span className="ks-segmented__label">{option.label}</span>}
          </button>
        )
        return (
          <Fragment key={option.value}>
            {option.title ? <Tooltip content={option.title}>{item}</Tooltip> : item}
          </Fragment>
        )
      })}
    </div>
  )
}
