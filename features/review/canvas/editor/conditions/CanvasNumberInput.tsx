import { useState } from 'react'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'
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
  const [typed, setTyped] = useState({ value, text: String(value) })
  // "3." is the same number as "3", and stays while the user goes on.
  const text = typed.value === value || parseTypedNumber(typed.text) === value ? typed.text : String(value)

  function type(next: string): void {
    const number = parseTypedNumber(next)
    const isTaken = number !== null && number >= min && number <= max && fitsStep(number, step)
    setTyped({ value: isTaken ? number : value, text: next })
    if (isTaken && number !== value) onCommit(number)
  }
  function settle(): void {
    const number = parseTypedNumber(text) ?? value
    const settled = clamp(step === 1 ? Math.round(number) : number, min, max)
    setTyped({ value: settled, text: String(settled) })
    if (settled !== value) onCommit(settled)
  }
  return (
    <input
      type="text"
      inputMode="decimal"
      autoComplete="off"
      className="canvas-number"
      data-width={width}
      aria-label={label}
      value={text}
      onChange={({ target }) => type(target.value)}
      onBlur={settle}
      onKeyDown={(event) => {
        if (event.key === 'Enter' && !isComposingKeyEvent(event)) settle()
      }}
    />
  )
}

function fitsStep(number: number, step: number | 'any'): boolean {
  return step !== 1 || Number.isInteger(number)
}
