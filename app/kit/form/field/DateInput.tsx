import { useEffect, useRef, type ComponentProps, type SyntheticEvent } from 'react'
import { Input } from './Input.tsx'

/** Stands for a date of which only a part is typed. The browser reports such a field as empty. */
export const HALF_TYPED_DATE = 'half-typed'

interface DateInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'ref' | 'onChange' | 'onKeyUp'> {
  value: string
  /** Receives a date, the empty text, or `HALF_TYPED_DATE`, which then comes back as the value. */
  onType: (date: string) => void
}

/** For a date that may be left out: it tells a half-typed one from none. */
export function DateInput({ value, onType, onBlur, ...rest }: DateInputProps) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    // Whoever has left a half-typed date would else see it stand there as if it counted.
    if (value === '' && field.current !== document.activeElement) field.current!.value = ''
  }, [value])

  function report({ currentTarget: { validity, value: shown } }: SyntheticEvent<HTMLInputElement>): void {
    const typed = validity.badInput ? HALF_TYPED_DATE : shown
    if (typed !== value) onType(typed)
  }
  return (
    <Input
      {...rest}
      ref={field}
      type="date"
      value={value === HALF_TYPED_DATE ? '' : value}
      onChange={report}
      // No change is reported when the rest of a half-typed date is erased.
      onKeyUp={report}
      onBlur={(event) => {
        report(event)
        onBlur?.(event)
      }}
    />
  )
}
