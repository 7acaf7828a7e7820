import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { EventBus } from './EventBus.ts'

/**
 * Every event of the page with its payload. The owner of an event adds its row beside its own code:
 *
 *     declare module '#services/events/pageEvents.ts' {
 *       interface PageEvents {
 *         'auth:logout': { timestamp: number }
 *       }
 *     }
 *
 * Only rows that many send stand here.
 */
export interface PageEvents {
  /** Asks the shell to show a toast. */
  'store:toast': { type: 'info' | 'success' | 'warning' | 'error'; message: string }
  /** A sign-in or a restored hand-off has finished, and the signed-in state is applied. */
  'auth:login': undefined
}

const STICKY_KEYS = ['market:data-visible', 'market:stream-health']

export const eventBus = new EventBus<PageEvents>(STICKY_KEYS)
onStartFresh(() => eventBus.forgetPayloads())
