import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { delay } from '#packages/core/lifetime/abort.ts'

/** The main window takes one round trip to renew the token. */
const FRESH_TOKEN_WAIT_MS = 1500

/**
 * A detached chart window has a user and no token. It sends its requests to the data service without one, and the
 * desktop host adds it.
 */
export function usesLentToken(): boolean {
  return isDetachedChartWindow()
}

/** Call it after a refusal. The host has seen that too, and asks the main window for a fresh token. */
export function whenLentTokenIsFresh(signal?: AbortSignal | null): Promise<void> {
  return delay(FRESH_TOKEN_WAIT_MS, signal)
}
