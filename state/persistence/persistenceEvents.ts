import { localeStore, startLocaleCatalogLoad, t } from '#app/i18n/i18n.ts'
import { eventBus } from '#services/events/pageEvents.ts'

export interface PersistenceWarning {
  key: string
  reason: 'failed' | 'oversized' | 'unavailable' | 'full'
  /** Meant to be shown to the user as it is. */
  message: string
  details: Record<string, unknown>
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Something could not be loaded, moved or kept, and the user should know. */
    'persistence:migration-warning': PersistenceWarning
    /** A value has been stored that came from the cloud, from another tab, or from outside the screen that holds it. */
    'persistence:cloud-written': { key: string }
    'drawing-style-store-changed': { key: string }
  }
}

/** Storage can fail before the texts have loaded. The warning then waits for them, or it would show its key. */
export function warnUser(messageKey: string, warning: Omit<PersistenceWarning, 'message'>): void {
  const params = { count: Number(warning.details['count']) }
  const emit = () => eventBus.emit('persistence:migration-warning', { ...warning, message: t(messageKey, params) })
  if (localeStore.getState().catalogReady) emit()
  else void startLocaleCatalogLoad().then(emit, emit)
}

export function announceCloudWrite(key: string): void {
  eventBus.emit('persistence:cloud-written', { key })
  if (key.startsWith('drawing-style') || key === 'drawing-fib-level-defaults') {
    eventBus.emit('drawing-style-store-changed', { key })
  }
}
