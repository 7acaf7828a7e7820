import { useEffect, useRef, useState } from 'react'

/** Longer than a held key takes from one item to the next. */
const REST_MS = 250

/**
 * Whether the user stays at what the key names. The first change counts at once. Those that follow it closely wait, so
 * that running through a list asks for its first and its last item only.
 */
export function useIsResting(key: string): boolean {
  const [rested, setRested] = useState(key)
  const changedAt = useRef(-REST_MS)
  useEffect(() => {
    const isHurried = performance.now() - changedAt.current < REST_MS
    changedAt.current = performance.now()
    const timer = setTimeout(() => setRested(key), isHurried ? REST_MS : 0)
    return () => clearTimeout(timer)
  }, [key])
  return rested === key
}
