import { holdWeakly, readHeld } from '#packages/core/lifetime/holdWeakly.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const MAX_RECENT = 50

const log = createLogger('EventBus')

type Handler<Payload> = (payload: Payload) => unknown

interface RecentEvent<Events> {
  key: keyof Events
  /** Undefined also once the payload has gone from memory. */
  event: Events[keyof Events] | undefined
  time: number
}

/**
 * Synchronous publish and subscribe. `Events` maps each key to its payload, `undefined` for none. The bus can keep the
 * last payload of a key for late subscribers, and it records recent events for diagnosis.
 */
export class EventBus<Events> {
  private readonly handlers = new Map<keyof Events, Set<Handler<never>>>()
  private readonly lastStickyEvents = new Map<keyof Events, unknown>()
  /** `held` is what `holdWeakly` has made of the payload, which may be the whole result of a script. */
  private readonly recentEvents: { key: keyof Events; held: unknown; time: number }[] = []

  /** The last payload of a sticky key is kept for subscribers that come late. */
  constructor(private readonly stickyKeys: readonly string[] = []) {}

  on<Key extends keyof Events>(key: Key, handler: Handler<Events[Key]>): Release {
    const handlers = this.handlers.get(key) ?? new Set()
    this.handlers.set(key, handlers.add(handler))
    return () => void handlers.delete(handler)
  }

  once<Key extends keyof Events>(key: Key, handler: Handler<Events[Key]>): Release {
    const remove = this.on(key, (payload) => {
      remove()
      handler(payload)
    })
    return remove
  }

  /** Removes every handler of the key. */
  off(key: keyof Events): void {
    this.handlers.get(key)?.clear()
  }

  emit<Key extends keyof Events & string>(
    key: Key,
    ...[payload]: undefined extends Events[Key] ? [Events[Key]?] : [Events[Key]]
  ): void {
    this.recentEvents.push({ key, held: holdWeakly(payload), time: Date.now() })
    if (this.recentEvents.length > MAX_RECENT) this.recentEvents.shift()
    if (this.stickyKeys.includes(key)) this.lastStickyEvents.set(key, payload)

    const handlers = this.handlers.get(key)
    if (!handlers) return
    // The loop runs over a copy, or a handler that subscribes again while it runs would be called without end.
    for (const handler of Array.from(handlers)) {
      try {
        if (handlers.has(handler)) handler(payload as never)
      } catch (error) {
        log.error(`Handler error for "${key}":`, error)
      }
    }
  }

  getLastEvent<Key extends keyof Events>(key: Key): Events[Key] | undefined {
    return this.lastStickyEvents.get(key) as Events[Key] | undefined
  }

  /** Returns the recent events, oldest first. */
  getRecentEvents(key?: keyof Events): RecentEvent<Events>[] {
    return this.recentEvents
      .filter((entry) => key === undefined || entry.key === key)
      .map(({ key, held, time }) => ({ key, event: readHeld(held) as Events[keyof Events] | undefined, time }))
  }

  /** Forgets what was sent. The handlers stay, since some modules subscribe only once, when they are loaded. */
  forgetPayloads(): void {
    this.lastStickyEvents.clear()
    this.recentEvents.length = 0
  }

  /** Forgets handlers and sticky payloads; the recent events stay, for diagnosis. */
  clear(): void {
    for (const handlers of this.handlers.values()) handlers.clear()
    this.lastStickyEvents.clear()
  }
}
