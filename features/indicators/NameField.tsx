import { useRef, useState, type KeyboardEvent } from 'react'
import { beforeNextKey } from '#app/kit/focus/beforeNextKey.ts'
import { findTabStops } from '#app/kit/focus/tabStops.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { INDICATOR_TEMPLATE_NAME_MAX } from '#state/indicators/IndicatorTemplate.ts'

interface NameFieldProps {
  label: string
  placeholder: string
  initialName?: string
  maxLength?: number
  className?: string
  /** Returns whether the name was taken. If not, the field stays. */
  onCommit: (name: string) => boolean
  onClose: () => void
}

/** Asks in place for the name of a template or preset. Enter and leaving the field save; Escape does not. */
export function NameField({
  label,
  placeholder,
  initialName = '',
  maxLength = INDICATOR_TEMPLATE_NAME_MAX,
  className,
  onCommit,
  onClose,
}: NameFieldProps) {
  const [name, setName] = useState(initialName)
  /** Removing a focused field blurs it, which must not save a second time. */
  const isDone = useRef(false)

  function close(): void {
    isDone.current = true
    onClose()
  }

  function commit(): void {
    if (!isDone.current && onCommit(name)) close()
  }

  function handleKey(event: KeyboardEvent): void {
    if (isComposingKeyEvent(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    focusSuccessorOf(event.currentTarget.closest('.ks-input-wrapper')!)
    if (event.key === 'Enter') commit()
    else close()
  }

  return (
    <Input
      size="sm"
      className={className}
      autoFocus
      aria-label={label}
      placeholder={placeholder}
      maxLength={maxLength}
      value={name}
      onChange={(event) => setName(event.target.value)}
      onFocus={(event) => event.target.select()}
      onKeyDown={handleKey}
      onBlur={() => (name.trim() ? commit() : close())}
    />
  )
}

/** If the field is gone with the next frame or key, the control that has taken its place gets the focus. */
function focusSuccessorOf(field: Element): void {
  const parent = field.parentElement!
  const earlierStops = findTabStops(parent).filter(
    (stop) => field.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_PRECEDING,
  )
  beforeNextKey(() => {
    if (document.activeElement !== document.body) return
    const stops = findTabStops(parent)
    const successor = stops[earlierStops.length] ?? stops.at(-1)
    successor?.focus()
  })
}
