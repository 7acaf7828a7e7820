import type { ReactNode } from 'react'

/** Whether React draws anything for it. Unlike a test for truth, this shows the number 0. */
export function isShown(content: ReactNode): boolean {
  return content !== undefined && content !== null && typeof content !== 'boolean' && content !== ''
}
