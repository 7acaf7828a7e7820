import { useState, type ComponentProps } from 'react'
import { DateInput } from '#app/kit/form/field/DateInput.tsx'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'

/** While a year is being typed, the field reports dates such as 0202-12-15. */
const EARLIEST_DATE = '1990-12-19'

interface WholeDateInputProps extends Pick<ComponentProps<typeof DateInput>, 'label' | 'aria-label' | 'className'> {
  value: string
  min?: string | undefined
  max?: string | undefined
  /** Then it can be emptied, too. */
  isOptional?: boolean
  onCommit: (date: string) => void
}

/** Keeps what is being typed to itself until it is a date that can be meant. */
export function WholeDateInput(props: WholeDateInputProps) {
  const { value, min = EARLIEST_DATE, max, isOptional = false, onCommit, ...rest } = props
  const [typed, setTyped] = useState<string | null>(null)

  function take(date: string): void {
    const isPossible = !Number.isNaN(dayOfDateKey(date)) && date >= min && (!max || date <= max)
    const isWhole = isPossible || (isOptional && date === '')
    setTyped(isWhole ? null : date)
    if (isWhole && date !== value) onCommit(date)
  }
  return (
    <DateInput
      {...rest}
      size="sm"
      min={min}
      max={max}
      value={typed ?? value}
      onType={take}
      onBlur={() => setTyped(null)}
    />
  )
}
