/*
 * Ties a code input, its label and its message together through one generated id, so that the
 * message can serve as the input's description.
 */
import { useId, type ComponentProps, type ReactNode } from 'react'
import { AuthFieldMessage } from './AuthFieldMessage.tsx'
import { OtpCodeInput } from './OtpCodeInput.tsx'

interface CodeFieldProps extends ComponentProps<typeof OtpCodeInput> {
  label: string
  sendButton: ReactNode
  error?: string | undefined
  hint?: string | null
}

/** A verification code with its label, the button that sends it and its message. */
export function CodeField({ label, sendButton, error, hint, ...input }: CodeFieldProps) {
  // The caller's props are spread last, so an id among them would replace this one and leave the
  // label without its input.
  const id = useId()
  return (
    <div className="code-field">
      <label htmlFor={id}>{label}</label>
      <OtpCodeInput id={id} aria-describedby={`${id}-message`} invalid={Boolean(error)} {...input} />
      {sendButton}
      <AuthFieldMessage id={`${id}-message`} error={error} hint={hint ?? undefined} />
    </div>
  )
}
