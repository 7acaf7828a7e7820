import { useRef, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react'
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import './TrainingSlider.css'

/** What a pointer lands on. The keys take single steps. */
const SNAP = 5
const PAGE_STEP = 25
/** How far into a closed stretch a press still counts as one on its edge. */
const EDGE_TOLERANCE = 3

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

export interface SliderRange {
  min: number
  max: number
}

export interface TrainingSliderProps {
  value: number
  onChange: (value: number) => void
  /** The whole rail. */
  scale: SliderRange
  /** What can be chosen. The rest of the rail is closed. */
  range?: SliderRange
  /** From here to the value, the rail is filled. */
  origin: number
  /** What is held now. */
  current?: number | undefined
  ticks: readonly number[]
  tickLabel: (tick: number) => string
  ariaLabel: string
  ariaValueText: string
  bubbleText?: string | undefined
  disabled?: boolean
  onDragStart?: () => void
  onDragEnd?: () => void
}

/** Chooses a share of the account, by the pointer, the keys or a press on a tick. */
export function TrainingSlider({
  value,
  onChange,
  scale,
  range = scale,
  origin,
  current = value,
  ticks,
  tickLabel,
  ariaLabel,
  ariaValueText,
  bubbleText,
  disabled = false,
  onDragStart,
  onDragEnd,
}: TrainingSliderProps) {
  const railRef = useRef<HTMLDivElement>(null)
  const drag = usePointerDrag()
  const length = scale.max - scale.min
  const isOpen = (wanted: number, tolerance = 0) => wanted >= range.min - tolerance && wanted <= range.max + tolerance
  const choose = (wanted: number, before = value) => {
    const next = clamp(wanted, range.min, range.max)
    if (next !== before) onChange(next)
    return next
  }

  function press(event: PointerEvent): void {
    const { left, width } = railRef.current!.getBoundingClientRect()
    if (disabled || event.button !== 0 || width === 0) return
    const isOnThumb = (event.target as Element).closest('.training-slider__thumb') !== null
    // A press beside the thumb's middle must not make it jump.
    const pressed = scale.min + ((event.clientX - left) / width) * length
    if (!isOnThumb && !isOpen(pressed, EDGE_TOLERANCE)) return
    const start = isOnThumb ? value : pressed
    // The drag keeps this function, and with it the value from before the press.
    let chosen = value
    const moveTo = (wanted: number) => void (chosen = choose(Math.round(wanted / SNAP) * SNAP, chosen))
    const onMove = ({ x }: { x: number }) => moveTo(start + (x / railRef.current!.offsetWidth) * length)
    if (!drag.start(event, { onMove, onEnd: () => onDragEnd?.() })) return
    onDragStart?.()
    if (!isOnThumb) moveTo(start)
  }

  function step(event: KeyboardEvent): void {
    const change = KEY_STEPS[event.key]
    if (change === undefined || disabled || hasCommandModifier(event) || event.shiftKey) return
    event.preventDefault()
    event.stopPropagation()
    choose(value + change)
  }

  const shareOf = (from: number, to: number) => `${((to - from) / length) * 100}%`
  const placeOf = (place: number) => shareOf(scale.min, place)
  const stretch = (from: number, to: number): CSSProperties => ({ left: placeOf(from), width: shareOf(from, to) })
  return (
    <div className="training-slider" data-disabled={disabled || undefined}>
      <div className="training-slider__body" onPointerDown={press}>
        <div ref={railRef} className="training-slider__rail">
          <div className="training-slider__open" style={stretch(range.min, range.max)} />
          {scale.min < 0 && <div className="training-slider__origin" style={{ left: placeOf(0) }} />}
          <div className="training-slider__fill" style={stretch(Math.min(origin, value), Math.max(origin, value))} />
          {current !== value && <div className="training-slider__current" style={{ left: placeOf(current) }} />}
          <div
            role="slider"
            tabIndex={disabled ? -1 : 0}
            className="training-slider__thumb"
            style={{ left: placeOf(value) }}
            aria-label={ariaLabel}
            aria-valuemin={range.min}
            aria-valuemax={range.max}
            aria-valuenow={value}
            aria-valuetext={ariaValueText}
            aria-disabled={disabled}
            onKeyDown={step}
          />
          {bubbleText && (
            <output className="training-slider__bubble" style={{ left: placeOf(value) }} data-align={alignOf(value)}>
              {bubbleText}
            </output>
          )}
        </div>
      </div>
      <div className="training-slider__ticks">
        {ticks.map((tick) => (
          // The slider itself serves the keyboard.
          <button
            key={tick}
            type="button"
            tabIndex={-1}
            disabled={disabled || !isOpen(tick)}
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

/** Near an end, a centred bubble would leave the panel. */
function alignOf(value: number): 'start' | 'center' | 'end' {
  return value <= 12 ? 'start' : value >= 88 ? 'end' : 'center'
}
