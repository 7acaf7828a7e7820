import type { ComponentProps } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './ErrorLine.css'

/** Says why a form or an action was refused, and is read aloud when it appears. A single field has its own `error`. */
export function ErrorLine({ className, ...props }: ComponentProps<'p'>) {
  return <p role="alert" className={classNames('ks-error-line', className)} {...props} />
}
