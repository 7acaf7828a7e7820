import type { CSSProperties, Key, ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import './FadeContent.css'

interface FadeContentProps {
  show?: boolean
  blur?: boolean
  /** The duration in seconds. */
  duration?: number
  /** The delay in seconds. */
  delay?: number
  /** A new key mounts the content anew, and the fade plays again. */
  contentKey?: Key
  className?: string
  children: ReactNode
}

export function FadeContent({
  show = true,
  blur = true,
  duration = 0.3,
  delay = 0,
  contentKey,
  className,
  children,
}: FadeContentProps) {
  if (!show) return null
  const timing = { '--ks-fade-duration': `${duration}s`, '--ks-fade-delay': `${delay}s` } as CSSProperties
  return (
    <div
      key={contentKey}
      className={classNames('ks-fade-content', blur && 'ks-fade-content--blur', className)}
      style={timing}
    >
      {children}
    </div>
  )
}
