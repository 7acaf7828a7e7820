import { useEffect, useEffectEvent, useRef } from 'react'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'

/**
 * Reads again when the service is back, for a screen that knows only whether its last read has failed. Pass undefined
 * while it reads.
 */
export function useReturnRetry(hasFailed: boolean | undefined, readAgain: () => void): void {
  const retry = useRef<ReturnRetry>(undefined)
  const ask = useEffectEvent(readAgain)
  useEffect(() => {
    const own = (retry.current = new ReturnRetry(() => ask()))
    return () => own.dispose()
  }, [])
  useEffect(() => {
    if (hasFailed) retry.current?.wait()
    else if (hasFailed === false) retry.current?.reset()
  }, [hasFailed])
}
