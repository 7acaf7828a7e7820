import { useState, type ComponentProps } from 'react'
import { DateInput } from '#app/kit/form/field/DateInput.tsx'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'

/** While a year is being typed, the field reports dates such as 0202-12-15. */
const EARLIEST_DATE = '1990-12-19'

interface WholeDateInputProps extends Pick<ComponentProps<typeof DateInput>, 'label' | 'aria-label' | 'className'> {
  value: string
  max?: string
  /** Then it can be emptied, too. */
  isOptional?: boolean
  onCommit: (date: string) => void
}

/** Keeps what is being typed to itself until it is a date that can be meant. */
export function WholeDateInput({ value, max, isOptional = false, onCommit, ...rest }: WholeDateInputProps) {
  const [typed, setTyped] = useState<string | null>(null)

  function take(date: string): void {
    const isPossible = !Number.isNaN(dayOfDateKey(date)) && date >= EARLIEST_DATE && (!max || date <= max)
    const isWhole = isPossible || (isOptional && date === '')
    setTyped(isWhole ? null : date)
    if (isWhole && date !== value) onCommit(date)
  }
  return (
    <DateInput
      {...rest}
      size="sm"
      min={EARLIEST_DATE}
      max={max}
      value={typed ?? value}
      onType={take}
      onBlur={() => setTyped(null)}
    />
  )
}
