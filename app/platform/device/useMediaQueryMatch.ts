/*
 * Reads a media query during render and renders the component again when the browser reports that
 * its result has changed.
 */
import { useCallback, useSyncExternalStore } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'

/** `query` must stay the same text. */
export function useMediaQueryMatch(query: string): boolean {
  const watch = useCallback((onChange: () => void) => listen(matchMedia(query), 'change', onChange), [query])
  return useSyncExternalStore(watch, () => matchMedia(query).matches)
}
