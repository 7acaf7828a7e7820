// Hands a prepared alert from any screen to the alert dialog, which may not have loaded yet.
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

export type AlertPrefill = Record<string, unknown>

const listeners = new Listeners<[]>('alert prefill', createLogger('AlertPrefill'))
let waiting: AlertPrefill | null = null

onStartFresh(takeAlertPrefill)

export function setAlertPrefill(prefill: AlertPrefill): void {
  waiting = prefill
  listeners.emit()
}

/** Empties the slot, so that a prefill is used once at most. */
export function takeAlertPrefill(): AlertPrefill | null {
  const prefill = waiting
  waiting = null
  return prefill
}

export function subscribeAlertPrefill(listener: () => void): Release {
  return listeners.add(listener)
}
