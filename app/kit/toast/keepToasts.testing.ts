import { onTestFinished } from 'vitest'
import { toastStore } from './toastStore.ts'

/** Toasts stay until they are closed. On a busy machine, one would go before the test has reached its button. */
export function keepToasts(): void {
  const stop = toastStore.subscribe(({ toasts, change }) => {
    for (const { id, duration } of toasts) if (duration > 0) change(id, { duration: 0 })
  })
  onTestFinished(stop)
}
