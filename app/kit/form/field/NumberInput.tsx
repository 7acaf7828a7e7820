import { useState, type ComponentProps, type KeyboardEvent } from 'react'
import { hasCommandModifier, isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'
import { Input } from './Input.tsx'

const STEPS: Partial<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1 }
/** Hides what is left over when fractions are added. */
const STEP_DECIMALS = 9

interface NumberFieldOptions {
  /** Null leaves the field empty. */
  value: number | null
  /** The limits of the arrow keys. What is typed beyond them is the owner's to judge. */
  min?: number | undefined
  max?: number | undefined
  step?: number | 'any'
  /**
   * Gets the number at each change, or null once the field is empty. For a text that can't be read it gets the value from
   * before the typing: of "2o", not even the 2 may count. The text itself stays until the field is left.
   */
  onType: (number: number | null) => void
  /** Gets what was typed when the field is left, or at Enter. */
  onSettle?: (number: number | null) => void
}

/** What the user has typed. It counts only while the value is the one that it left behind. */
interface Typed {
  text: string
  /** The value from before the first key. */
  before: number | null
  value?: number | null
}

/**
 * Props for an input that holds a number. One of the type "number" would drop a sign that it doesn't know: an input method
 * writes "1。5" for 1.5, and 15 would be left.
 */
export function useNumberField({ value, min, max, step = 1, onType, onSettle }: NumberFieldOptions) {
  const [typed, setTyped] = useState<Typed>()
  // By the first render after typing, the owner has made of the text what it will. A later change comes from elsewhere.
  if (typed && !('value' in typed)) setTyped({ ...typed, value })
  else if (typed && !Object.is(typed.value, value)) setTyped(undefined)
  const text = typed?.text ?? String(value ?? '')
  const before = typed ? typed.before : value
  const read = (next: string) => (next.trim() ? (parseTypedNumber(next) ?? before) : null)

  function type(next: string): void {
    setTyped({ text: next, before })
    onType(read(next))
  }
  function settle(): void {
    if (typed) onSettle?.(read(typed.text))
    setTyped(undefined)
  }
  function onKeyDown(event: KeyboardEvent): void {
    if (hasCommandModifier(event) || isComposingKeyEvent(event)) return
    if (event.key === 'Enter') return settle()
    const direction = STEPS[event.key]
    if (!direction) return
    event.preventDefault()
    const next = (parseTypedNumber(text) ?? value ?? 0) + direction * (step === 'any' ? 1 : step)
    type(String(clamp(roundTo(next, STEP_DECIMALS), min ?? -Infinity, max ?? Infinity)))
  }

  return {
    type: 'text',
    // An iPhone's keyboard for decimals has no minus.
    inputMode: min !== undefined && min >= 0 ? 'decimal' : undefined,
    autoComplete: 'off',
    value: text,
    onChange: ({ target }: { target: { value: string } }) => type(target.value),
    onBlur: settle,
    onKeyDown,
  } as const
}

type NumberInputProps = NumberFieldOptions & Omit<ComponentProps<typeof Input>, keyof NumberFieldOptions | 'onChange'>

export function NumberInput({ value, min, max, step, onType, onSettle, ...input }: NumberInputProps) {
  return (
    <Input
      role="spinbutton"
      aria-valuenow={value ?? undefined}
      aria-valuemin={min}
      aria-valuemax={max}
      {...input}
      {...useNumberField({ value, min, max, step, onType, onSettle })}
    />
  )
}
