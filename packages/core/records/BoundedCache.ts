/**
 * A cache with a size limit. When it is full it drops its oldest quarter at once, so that a hit needs no bookkeeping of
 * recent use.
 */
export class BoundedCache<Value> {
  private readonly entries = new Map<string, Value>()

  constructor(private readonly limit: number) {}

  get(key: string): Value | undefined {
    return this.entries.get(key)
  }

  set(key: string, value: Value): Value {
    if (this.entries.size >= this.limit) this.evict()
    this.entries.set(key, value)
    return value
  }

  private evict(): void {
    for (const key of this.entries.keys()) {
      if (this.entries.size <= this.limit * 0.75) return
      this.entries.delete(key)
    }
  }
}
