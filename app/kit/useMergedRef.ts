/*
 * Hands one element to two refs, be they callbacks or objects, and releases both through the
 * cleanup that React runs.
 */
import { useCallback, type Ref, type RefCallback } from 'react'

/** One reference for an element that both a control and its caller need. */
export function useMergedRef<Target>(
  first: Ref<Target> | undefined,
  second: Ref<Target> | undefined,
): RefCallback<Target> {
  // Stays the same while both refs do. A callback written inline changes in every render, and
  // React then detaches and attaches both anew.
  return useCallback(
    (element) => {
      const releases = [attach(first, element), attach(second, element)]
      return () => releases.forEach((release) => release())
    },
    [first, second],
  )
}

function attach<Target>(ref: Ref<Target> | undefined, element: Target | null): () => void {
  if (typeof ref === 'function') {
    const release = ref(element)
    return typeof release === 'function' ? release : () => void ref(null)
  }
  if (!ref) return () => {}
  ref.current = element
  return () => void (ref.current = null)
}
