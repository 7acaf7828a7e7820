// The state of a screen's own requests, for data that no store holds.
import { useEffect, useRef, useState } from 'react'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

interface Answer<Value> {
  /** The last one stays while the next is loading, and when `load` has answered before and now fails. */
  value?: Value | undefined
  /** The value is what an earlier `load` has answered. */
  isOutdated: boolean
  error?: string | undefined
  isLoading: boolean
  reload: () => void
  /** Replaces the value with a newer one that another request has returned. */
  replace: (value: Value) => void
}

/** Asks when the component mounts and whenever `load` is another function. An overtaken answer is dropped. */
export function useAnswer<Value>(load: () => Promise<Value>): Answer<Value> {
  const [attempt, setAttempt] = useState(0)
  const [last, setLast] = useState<{ load: unknown; attempt: number; value?: Value; error?: string }>()
  useEffect(
    () =>
      readThroughOutage(
        () => load(),
        (value) => setLast({ load, attempt, value }),
        (failure) =>
          setLast((before) => ({
            ...(before?.load === load && before),
            load,
            attempt,
            error: messageOf(failure),
          })),
      ),
    [load, attempt],
  )
  const isLoading = last?.load !== load || last.attempt !== attempt
  return {
    value: last?.value,
    isOutdated: last !== undefined && last.load !== load,
    error: isLoading ? undefined : last.error,
    isLoading,
    reload: () => setAttempt((count) => count + 1),
    replace: (value) => setLast({ load, attempt, value }),
  }
}

/** Runs one piece of work at a time, so a double click sends one request, and keeps the message of its failure. */
export function useAction(): { run: (work: () => Promise<unknown>) => void; isRunning: boolean; error?: string } {
  const isBusy = useRef(false)
  const [state, setState] = useState<{ isRunning: boolean; error?: string }>({ isRunning: false })
  function run(work: () => Promise<unknown>): void {
    if (isBusy.current) return
    isBusy.current = true
    setState({ isRunning: true })
    void work()
      .then(() => undefined, messageOf)
      .then((error) => {
        isBusy.current = false
        setState({ isRunning: false, error })
      })
  }
  return { ...state, run }
}
