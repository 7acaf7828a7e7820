import { listen } from '#packages/core/lifetime/listen.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

/** No nonce could be had. */
export class NonceFetchError extends Error {}
/** Somebody wanted to sign in while none was held. */
export class NonceInvalidError extends Error {}

interface NonceOptions {
  fetchNonce: () => Promise<string>
  onNonce: (nonce: string) => void
  onError: (error: unknown) => void
  /** Shorter than the service's ten minutes, so that a nonce never expires while the provider's window is open. */
  refreshMs?: number
}

/** Holds a fresh single-use nonce of the service for one provider. */
export function createNonceManager({ fetchNonce, onNonce, onError, refreshMs = 5 * MINUTE_MS }: NonceOptions) {
  let nonce: string | undefined
  let fetchedAtMs = 0
  let generation = 0
  let isDisposed = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopListening = () => {}

  async function fetchNext(): Promise<string | undefined> {
    const own = ++generation
    const fetched = await fetchNonce()
    if (isDisposed || own !== generation) return undefined
    nonce = fetched
    fetchedAtMs = Date.now()
    clearTimeout(timer)
    timer = setTimeout(() => void refresh(), refreshMs)
    return fetched
  }

  async function refresh(): Promise<void> {
    try {
      const fetched = await fetchNext()
      if (fetched) onNonce(fetched)
    } catch (error) {
      if (isDisposed) return
      nonce = undefined
      clearTimeout(timer)
      onError(error)
    }
  }

  return {
    get nonce() {
      return nonce
    },
    /** A failure of the first fetch goes to the caller. */
    async start(): Promise<void> {
      const fetched = await fetchNext()
      if (!fetched) return
      stopListening = listen(document, 'visibilitychange', () => {
        if (!document.hidden && nonce && Date.now() - fetchedAtMs >= refreshMs) void refresh()
      })
      onNonce(fetched)
    },
    refresh,
    /** Call it after a sign-in: a nonce is good for one. */
    rotate(): Promise<void> {
      nonce = undefined
      return refresh()
    },
    dispose(): void {
      isDisposed = true
      nonce = undefined
      generation++
      clearTimeout(timer)
      stopListening()
    },
  }
}
