import { Suspense, type ReactNode } from 'react'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import type { LateComponent } from './lazyWithRetry.tsx'

interface LateBoundaryProps {
  /** The component among the children whose code may still be on its way. It must not change without the `key`. */
  screen: Pick<LateComponent, 'useIsReady'>
  /** Before this, the code isn't asked for. */
  mayLoad?: boolean
  fallback?: ReactNode
  /**
   * Closes an open dialog when Escape, or back on a phone, is pressed while its code is loading. Without it, the dialog
   * would open by itself afterwards. Once loaded, a dialog answers them itself.
   */
  onEscape?: (() => void) | undefined
  children: ReactNode
}

const useIsAlwaysReady = () => true

/** Shows the fallback until the code of the screen has loaded, and then its children without delay. */
export function LateBoundary({ screen, mayLoad = true, fallback, onEscape, children }: LateBoundaryProps) {
  const { useIsReady = useIsAlwaysReady } = screen
  const isReady = useIsReady(mayLoad)
  const waiting = onEscape ? <Dismissible onEscape={onEscape}>{fallback}</Dismissible> : fallback
  return isReady ? <Suspense fallback={waiting}>{children}</Suspense> : waiting
}

function Dismissible({ onEscape, children }: { onEscape: () => void; children: ReactNode }) {
  useEscapeClose(onEscape, true, undefined, { capture: true })
  usePhoneBackClose(true, onEscape)
  return children
}
