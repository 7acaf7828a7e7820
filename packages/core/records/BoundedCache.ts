/** When full it drops its oldest quarter at once, which spares every hit the bookkeeping of "recently used". */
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
