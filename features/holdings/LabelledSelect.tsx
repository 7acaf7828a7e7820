/*
 * Puts a select inside its own label element, so the text names the field without an id, and hands
 * the caller the chosen value instead of the event.
 */
import { Select } from '#app/kit/form/field/Select.tsx'
import './LabelledSelect.css'

interface LabelledSelectProps<Value extends string> {
  label: string
  options: { value: Value; label: string }[]
  value: Value
  disabled?: boolean
  onChange: (value: Value) => void
}

export function LabelledSelect<Value extends string>({ label, onChange, ...select }: LabelledSelectProps<Value>) {
  return (
    <label className="labelled-select">
      {label}
      <Select fullWidth {...select} onChange={({ target }) => onChange(target.value as Value)} />
    </label>
  )
}
