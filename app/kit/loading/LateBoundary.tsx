import { Suspense, type ReactNode } from 'react'
import type { LateComponent } from './lazyWithRetry.tsx'

interface LateBoundaryProps {
  /** The component among the children whose code may still be on its way. It must not change without the `key`. */
  screen: Pick<LateComponent, 'useIsReady'>
  /** Before this, the code isn't asked for. */
  mayLoad?: boolean
  fallback?: ReactNode
  children: ReactNode
}

const useIsAlwaysReady = () => true

/** Shows the fallback until the code of the screen has loaded, and then its children without delay. */
export function LateBoundary({ screen, mayLoad = true, fallback, children }: LateBoundaryProps) {
  const { useIsReady = useIsAlwaysReady } = screen
  const isReady = useIsReady(mayLoad)
  return isReady ? <Suspense fallback={fallback}>{children}</Suspense> : fallback
}
