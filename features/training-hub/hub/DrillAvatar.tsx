/*
 * Shows a player's picture at a given size, with the first letter of the name as its fallback, or
 * "?" when the name is empty. It is hidden from screen readers, so the name has to stand beside it
 * as text.
 */
import type { CSSProperties } from 'react'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { AvatarImg } from '#features/account/AvatarImg.tsx'
import { normalizeAvatarUrl } from '#services/auth/api/authReplies.ts'

interface DrillAvatarProps {
  name: string
  src?: string | null | undefined
  /** CSS px. */
  size?: number
}

/** A player's picture, or the first letter of the name. */
export function DrillAvatar({ name, src, size = 28 }: DrillAvatarProps) {
  return (
    <span className="drill-avatar" style={{ '--size': `${size}px` } as CSSProperties} aria-hidden>
      <AvatarImg
        src={normalizeAvatarUrl(src)}
        fallback={firstGrapheme(name).toUpperCase() || '?'}
        imgProps={{ draggable: false, loading: 'lazy' }}
      />
    </span>
  )
}
