/*
 * Numbers the started questions with a counter in a ref, so a slow lookup learns through
 * `isCurrent` that a later one has replaced it.
 */
import { useCallback, useEffect, useRef, useState } from 'react'

type Start = (isCurrent: () => boolean) => Promise<void> | undefined

/** Of several questions that must look something up first, only the latest counts. `busyKey` names it meanwhile. */
export function useLatestAsk(): { busyKey: string | undefined; run: (key: string, start: Start) => void } {
  const [busyKey, setBusyKey] = useState<string>()
  const latest = useRef<{ run: number; key?: string | undefined }>({ run: 0 })
  useEffect(() => {
    const { current } = latest
    // Unmounting raises the counter too, so a lookup that ends afterwards sets no state.
    return () => {
      current.run++
    }
  }, [])
  const run = useCallback((key: string, start: Start) => {
    if (latest.current.key === key) return
    const settle = (pendingKey: string | undefined) => {
      latest.current.key = pendingKey
      setBusyKey(pendingKey)
    }
    const number = ++latest.current.run
    const isCurrent = () => number === latest.current.run
    const pending = start(isCurrent)
    // Without a promise nothing is pending, and the key is cleared at once.
    settle(pending && key)
    const end = () => isCurrent() && settle(undefined)
    void pending?.then(end, end)
  }, [])
  return { busyKey, run }
}
