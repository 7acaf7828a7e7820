import { CircleAlert, CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import './fields.css'

/** The first kind that has a text is shown. */
const KINDS = ['error', 'pending', 'success', 'hint'] as const

const MARKS = {
  error: <Icon icon={CircleAlert} size="sm" />,
  pending: <Spinner size="sm" />,
  success: <Icon icon={CircleCheck} size="sm" />,
  hint: null,
}

type AuthFieldMessageProps = { [Kind in (typeof KINDS)[number]]?: string | false | undefined } & {
  /** The field names this id in its `aria-describedby`. */
  id?: string
  action?: ReactNode
}

/** The line under a field. It takes its room even when it is empty, so the form does not jump. */
export function AuthFieldMessage({ id, action, ...texts }: AuthFieldMessageProps) {
  const kind = KINDS.find((candidate) => texts[candidate])
  return (
    <p id={id} className="auth-field-message" data-kind={kind} aria-live="polite">
      {kind && (
        <>
          {MARKS[kind]}
          <span>{texts[kind]}</span>
          {action}
        </>
      )}
    </p>
  )
}
