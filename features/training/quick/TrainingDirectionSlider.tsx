/*
 * Turns pointer, keyboard and tick clicks into one number from −100 to 100, whose sign is the
 * direction. The parent holds the value, and each kind of input ends in choose, which clamps it.
 * Drawing uses the same scale: placeOf maps a direction to a place on the rail for the thumb, the
 * fill, the ticks and the marker of the current position.
 */
import { useRef, type KeyboardEvent, type PointerEvent } from 'react'
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { sideOf, type Direction } from './quickMoves.ts'
import './TrainingDirectionSlider.css'

const LIMIT = 100
/** What a pointer lands on. The keys take single steps. */
const SNAP = 5
const PAGE_STEP = 25
const TICKS = [-100, -50, 0, 50, 100]

/**
 * Home and End rely on the clamp in choose, which turns the infinities into −100 and 100.
 */
const KEY_STEPS: Record<string, number> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageUp: PAGE_STEP,
  PageDown: -PAGE_STEP,
  Home: -Infinity,
  End: Infinity,
}

interface TrainingDirectionSliderProps {
  value: Direction
  onChange: (value: Direction) => void
  /** What is held now. */
  current: Direction
  ariaLabel: string
  ariaValueText: string
  tickLabel: (tick: Direction) => string
  disabled?: boolean
}

/** Chooses a position, from a whole account short over none to a whole account long. */
export function TrainingDirectionSlider({
  value,
  onChange,
  current,
  ariaLabel,
  ariaValueText,
  tickLabel,
  disabled = false,
}: TrainingDirectionSliderProps) {
  const railRef = useRef<HTMLDivElement>(null)
  const drag = usePointerDrag()
  const choose = (wanted: number) => {
    const next = clamp(wanted, -LIMIT, LIMIT)
    if (next !== value) onChange(next)
  }

  function press(event: PointerEvent): void {
    // Measured on the rail, since the body that takes the press may be larger. A rail without
    // width would make the division below meaningless.
    const { left, width } = railRef.current!.getBoundingClientRect()
    if (disabled || event.button !== 0 || width === 0) return
    const isOnThumb = (event.target as Element).closest('.training-direction__thumb') !== null
    // A press beside the thumb's middle must not make it jump.
    const pressed = ((event.clientX - left) / width) * 2 * LIMIT - LIMIT
    // On a rail 400 px wide that begins at 100, a press at 360 gives 260 / 400 × 200 − 100 = 30.
    const start = isOnThumb ? value : pressed
    // Only the result is snapped, not the start, so small movements add up: from 33, a move worth
    // 1 gives 34 and lands on 35.
    const moveTo = (wanted: number) => choose(Math.round(wanted / SNAP) * SNAP)
    if (!isOnThumb) moveTo(start)
    // The distance since the press is added to the start. On a 400 px rail, 40 px are worth 20.
    drag.start(event, { onMove: ({ x }) => moveTo(start + (x / railRef.current!.offsetWidth) * 2 * LIMIT) })
  }

  function step(event: KeyboardEvent): void {
    const change = KEY_STEPS[event.key]
    // Combinations with Shift or a command key pass through untouched for other handlers.
    if (change === undefined || disabled || hasCommandModifier(event) || event.shiftKey) return
    event.preventDefault()
    // Arrow and page keys must neither scroll the page nor reach key handlers further up.
    event.stopPropagation()
    // Keys do not snap, so PageUp leads from 33 to 58.
    choose(value + change)
  }

  // −100 lies at 0%, none at 50% and 50 at 75%.
  const placeOf = (direction: Direction) => `${(direction + LIMIT) / 2}%`
  // The fill spans from the middle to the value. For −40 it begins at 30% and is 20% wide.
  const [from, to] = [Math.min(0, value), Math.max(0, value)]
  // React would write a false data attribute out as text, so undefined is what leaves
  // data-disabled off.
  return (
    <div className="training-direction" data-tone={sideOf(value) ?? 'flat'} data-disabled={disabled || undefined}>
      <div className="training-direction__body" onPointerDown={press}>
        <div ref={railRef} className="training-direction__rail">
          <div className="training-direction__fill" style={{ left: placeOf(from), width: `${(to - from) / 2}%` }} />
          {current !== value && <div className="training-direction__current" style={{ left: placeOf(current) }} />}
          <div
            role="slider"
            tabIndex={disabled ? -1 : 0}
            className="training-direction__thumb"
            style={{ left: placeOf(value) }}
            aria-label={ariaLabel}
            aria-valuemin={-LIMIT}
            aria-valuemax={LIMIT}
            aria-valuenow={value}
            aria-valuetext={ariaValueText}
            aria-disabled={disabled}
            onKeyDown={step}
          />
        </div>
      </div>
      <div className="training-direction__ticks">
        {TICKS.map((tick) => (
          // The slider itself serves the keyboard.
          <button
            key={tick}
            type="button"
            tabIndex={-1}
            disabled={disabled}
            style={{ left: placeOf(tick) }}
            onClick={() => choose(tick)}
          >
            {tickLabel(tick)}
          </button>
        ))}
      </div>
    </div>
  )
}
