import { useLayoutEffect } from 'react'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

const locks = new Set<symbol>()
let unlock: Release

/** Stops the page from scrolling until the last lock is released. */
export function lockBodyScroll(): Release {
  const lock = Symbol()
  if (locks.size === 0) unlock = freezeBody()
  locks.add(lock)
  return () => {
    if (locks.delete(lock) && locks.size === 0) unlock()
  }
}

export function useBodyScrollLock(isLocked: boolean): void {
  useLayoutEffect(() => (isLocked ? lockBodyScroll() : undefined), [isLocked])
}

function freezeBody(): Release {
  const { style } = document.body
  const { overflow, paddingRight } = style
  // Measured while the scroll bar is still there. Padding takes its room, so that nothing shifts.
  const scrollBarPx = (window.innerWidth - document.documentElement.clientWidth) / readZoomFactor()
  const paddingPx = Number.parseFloat(getComputedStyle(document.body).paddingRight) || 0
  style.overflow = 'hidden'
  if (scrollBarPx > 0) style.paddingRight = `${paddingPx + scrollBarPx}px`
  return () => void Object.assign(style, { overflow, paddingRight })
}
