/*
 * Shows a short notice with an icon, both styled by its tone, in a status region that screen
 * readers announce politely.
 */
import { CircleAlert, Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import './InlineNotice.css'

interface InlineNoticeProps {
  tone?: 'warning' | 'info' | 'neutral'
  /** Replaces the tone's own icon. */
  icon?: Glyph
  className?: string
  children: ReactNode
}

/**
 * Needs an entry for each tone, as the default icon is looked up here.
 */
const GLYPHS = { warning: TriangleAlert, info: Info, neutral: CircleAlert }

/**
 * Defaults are filled from left to right, so `tone` must precede `icon`. With neither given, the
 * icon is the warning triangle.
 */
export function InlineNotice({ tone = 'warning', icon = GLYPHS[tone], className, children }: InlineNoticeProps) {
  return (
    <div role="status" className={classNames('ks-inline-notice', `ks-inline-notice--${tone}`, className)}>
      <Icon icon={icon} size="sm" className="ks-inline-notice__icon" aria-hidden />
      <span className="ks-inline-notice__text">{children}</span>
    </div>
  )
}
