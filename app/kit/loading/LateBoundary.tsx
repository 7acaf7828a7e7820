import { Suspense, type ReactNode } from 'react'
import type { LazyComponent } from './lazyWithRetry.tsx'

interface LateBoundaryProps {
  /** The component among the children whose code may still be on its way. */
  screen: Pick<LazyComponent<object>, 'useIsReady'>
  /** Before this, the code isn't asked for. */
  mayLoad?: boolean
  fallback?: ReactNode
  children: ReactNode
}

/** Shows the fallback until the code of the screen has loaded, and then its children without delay. */
export function LateBoundary({ screen, mayLoad = true, fallback, children }: LateBoundaryProps) {
  const isReady = screen.useIsReady(mayLoad)
  return isReady ? <Suspense fallback={fallback}>{children}</Suspense> : fallback
}
