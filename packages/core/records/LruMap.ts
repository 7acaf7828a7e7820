/** A map that drops its least recently used entry when it outgrows its capacity. */
export class LruMap<Key, Value> {
  /** A `Map` keeps insertion order, so the first key is the least recently used. */
  private readonly map = new Map<Key, Value>()

  constructor(private readonly capacity: number) {}

  get size(): number {
    return this.map.size
  }

  /** Reading an entry makes it the most recently used. */
  get(key: Key): Value | undefined {
    const value = this.map.get(key)
    if (value !== undefined) this.set(key, value)
    return value
  }

  set(key: Key, value: Value): void {
    this.map.delete(key)
    this.map.set(key, value)
    if (this.map.size > this.capacity) this.map.delete(this.map.keys().next().value!)
  }

  /** Does not count as a use. */
  findKey(matches: (value: Value) => boolean): Key | undefined {
    for (const [key, value] of this.map) if (matches(value)) return key
    return undefined
  }

  delete(key: Key): void {
    this.map.delete(key)
  }

  deleteWhere(matches: (key: Key) => boolean): void {
    for (const key of this.map.keys()) if (matches(key)) this.map.delete(key)
  }

  clear(): void {
    this.map.clear()
  }
}
