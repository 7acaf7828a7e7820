import type { ReactNode } from 'react'
import './field.css'

export interface FieldTexts {
  label?: ReactNode
  /** Tells the user what to enter. It is shown in place of the hint. */
  error?: ReactNode
  hint?: ReactNode
}

/** The message below a field, and the attributes that tie the control to it. Spread the caller's own after them. */
export function describeField(block: string, id: string, { error, hint }: FieldTexts) {
  const kind = error ? 'error' : hint ? 'hint' : undefined
  const messageId = kind && `${id}-${kind}`
  return {
    attributes: { id, 'aria-invalid': error ? true : undefined, 'aria-describedby': messageId },
    // The key makes the alert a new element, which screen readers announce.
    message: kind && (
      <div key={kind} id={messageId} className={`${block}__${kind}`} role={error ? 'alert' : undefined}>
        {error || hint}
      </div>
    ),
  }
}
