import type { Logger } from '#packages/core/logging/createLogger.ts'
import type { Release } from './Owner.ts'

/** Listeners that are called in the order of their registration. One that throws is logged, and the others still run. */
export class Listeners<Values extends unknown[]> {
  /** Replaced rather than changed, so that a listener may add or remove others while `emit` walks the list. */
  private entries: readonly { listener: (...values: Values) => unknown; isRemoved: boolean }[] = []

  /** The `name` stands in the log line of a failure: "bar listener failed". */
  constructor(
    private readonly name: string,
    private readonly log: Logger,
  ) {}

  add(listener: (...values: Values) => unknown): Release {
    const entry = { listener, isRemoved: false }
    this.entries = [...this.entries, entry]
    return () => {
      entry.isRemoved = true
      this.entries = this.entries.filter((other) => other !== entry)
    }
  }

  get isEmpty(): boolean {
    return this.entries.length === 0
  }

  emit(...values: Values): void {
    for (const { listener, isRemoved } of this.entries) {
      try {
        if (!isRemoved) listener(...values)
      } catch (error) {
        this.log.warn(`${this.name} listener failed`, error)
      }
    }
  }

  clear(): void {
    for (const entry of this.entries) entry.isRemoved = true
    this.entries = []
  }
}
