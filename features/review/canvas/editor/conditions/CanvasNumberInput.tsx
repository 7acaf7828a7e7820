/*
 * Wraps the shared number field so that valid typing commits at once, while anything else waits
 * until the field settles.
 */
import { useNumberField } from '#app/kit/form/field/NumberInput.tsx'
import { clamp } from '#packages/core/math/clamp.ts'
import './conditions.css'

interface CanvasNumberInputProps {
  value: number
  onCommit: (value: number) => void
  label: string
  width?: 'md' | 'sm'
  min?: number
  max?: number
  /** 1 for whole numbers. */
  step?: number | 'any'
}

/** A number takes effect while it is typed, as far as it is one and within its bounds. */
export function CanvasNumberInput(props: CanvasNumberInputProps) {
  const { value, onCommit, label, width = 'md', min = -Infinity, max = Infinity, step = 'any' } = props
  const field = useNumberField({
    value,
    min,
    max,
    step,
    onType(number) {
      // With bounds of 1 to 50, typing 80 commits nothing yet; settling then commits 50.
      const isTaken = number !== null && number >= min && number <= max && fitsStep(number, step)
      if (isTaken && number !== value) onCommit(number)
    },
    onSettle(number) {
      // An empty field returns to the current value. Rounding comes before clamping, so 12.6 with
      // a step of 1 becomes 13.
      const settled = clamp(step === 1 ? Math.round(number ?? value) : (number ?? value), min, max)
      if (settled !== value) onCommit(settled)
    },
  })
  return <input {...field} className="canvas-number" data-width={width} aria-label={label} />
}

/**
 * Steps other than 1 are not checked.
 */
function fitsStep(number: number, step: number | 'any'): boolean {
  return step !== 1 || Number.isInteger(number)
}
