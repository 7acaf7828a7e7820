import { LruMap } from '#packages/core/records/LruMap.ts'

/** Lets each key through at most once in a cooldown. It remembers only the keys that were used last. */
export class CooldownGate {
  private readonly admittedAt: LruMap<string, number>

  constructor(
    private readonly cooldownMs: number,
    maxEntries: number,
  ) {
    if (!Number.isFinite(cooldownMs) || cooldownMs <= 0)
      throw new RangeError('cooldownMs must be a positive finite number')
    if (!Number.isInteger(maxEntries) || maxEntries <= 0) throw new RangeError('maxEntries must be a positive integer')
    this.admittedAt = new LruMap(maxEntries)
  }

  /** With `force` the key is let through in any case. Every admission starts the key's cooldown. */
  admit(key: string, { force = false } = {}): boolean {
    const now = Date.now()
    if (!force && now - (this.admittedAt.get(key) ?? -Infinity) < this.cooldownMs) return false
    this.admittedAt.set(key, now)
    return true
  }

  clear(): void {
    this.admittedAt.clear()
  }
}
