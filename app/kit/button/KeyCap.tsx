import type { ComponentProps } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './KeyCap.css'

/** One key of the keyboard, wherever a text names it. */
export function KeyCap({ className, ...rest }: ComponentProps<'kbd'>) {
  return <kbd className={classNames('ks-key', className)} {...rest} />
}
