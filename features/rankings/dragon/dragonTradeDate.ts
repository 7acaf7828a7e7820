// How a mark on a chart asks the dragon-tiger list for its day. The list may not have been opened yet.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

let listener: ((date: string) => void) | undefined
let waitingDate: string | undefined
onStartFresh(() => (listener = waitingDate = undefined))

/** YYYY-MM-DD. */
export function requestDragonTradeDate(date: string): void {
  if (listener) listener(date)
  else waitingDate = date
}

/** A request that has waited is handed over at once. */
export function subscribeDragonTradeDate(onRequest: (date: string) => void): Release {
  listener = onRequest
  if (waitingDate) onRequest(waitingDate)
  waitingDate = undefined
  return () => {
    if (listener === onRequest) listener = undefined
  }
}
