import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import './QuietSelect.css'

interface QuietSelectProps<Value extends string> {
  label: string
  value: Value
  options: readonly { value: Value; label: string }[]
  onChange: (value: Value) => void
  /** What is shown in place of the chosen option's label. */
  children?: ReactNode
}

/** A choice that reads like a word of its line. The browser's own list opens on a click or a key. */
export function QuietSelect<Value extends string>({
  label,
  value,
  options,
  onChange,
  children,
}: QuietSelectProps<Value>) {
  return (
    <span className="quiet-select">
      <span aria-hidden>{children ?? options.find((option) => option.value === value)?.label ?? value}</span>
      <Icon icon={ChevronDown} size="sm" aria-hidden />
      <select aria-label={label} value={value} onChange={({ target }) => onChange(target.value as Value)}>
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </span>
  )
}
