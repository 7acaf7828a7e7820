import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import './StatusLine.css'

interface StatusLineProps {
  /** Something has gone wrong. It is read aloud when it appears. */
  isFailure?: boolean
  action: (Omit<ButtonProps, 'children' | 'size' | 'variant'> & { label: string }) | false
  children: ReactNode
}

/** Stands below a panel's header, and says what the panel lacks at present and how to get it. */
export function StatusLine({ isFailure = false, action, children }: StatusLineProps) {
  return (
    <div
      role={isFailure ? 'alert' : undefined}
      className={classNames('ks-status-line', isFailure && 'ks-status-line--failure')}
    >
      <span>{children}</span>
      {action && <Action {...action} />}
    </div>
  )
}

function Action({ label, ...button }: Exclude<StatusLineProps['action'], false>) {
  return (
    <Button size="xs" variant="ghost" {...button}>
      {label}
    </Button>
  )
}
