import { useEffect, useState } from 'react'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { describeFailure } from './describeFailure.ts'

interface KeptAnswer<Value> {
  /** The last good one of the same subject. It stays while the next is loading, and after a failure. */
  value: Value | undefined
  /** Empty for a failure that says nothing. Null without one. */
  error: string | null
  isLoading: boolean
  /** When the value arrived. */
  loadedAt: number
}

interface Settled<Value> {
  subject: string
  load: unknown
  value?: Value | undefined
  error: string | null
  loadedAt: number
}

/** Asks whenever `load` is another function, and rests without one. An overtaken answer is dropped. */
export function useKeptAnswer<Value>(load: (() => Promise<Value>) | undefined, subject = ''): KeptAnswer<Value> {
  const [settled, setSettled] = useState<Settled<Value>>({ subject, load: undefined, error: null, loadedAt: 0 })
  useEffect(() => {
    if (!load) return undefined
    return readThroughOutage(
      () => load(),
      (value) => setSettled({ subject, load, value, error: null, loadedAt: Date.now() }),
      (failure) =>
        setSettled((before) => ({
          ...(before.subject === subject ? before : { loadedAt: 0 }),
          subject,
          load,
          error: describeFailure(failure),
        })),
    )
  }, [load, subject])
  const isLoading = load !== undefined && settled.load !== load
  const isOwn = settled.subject === subject
  return {
    value: isOwn ? settled.value : undefined,
    error: isOwn && !isLoading ? settled.error : null,
    isLoading,
    loadedAt: isOwn ? settled.loadedAt : 0,
  }
}
