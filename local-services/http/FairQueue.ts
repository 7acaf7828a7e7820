/** A queue whose owners take turns, so that one with a thousand items holds up another by one item only. */
export class FairQueue<Item> {
  /** Whoever has been served joins the end again. */
  private readonly lines = new Map<string, Item[]>()
  private lastServed: string | undefined

  get isEmpty(): boolean {
    return this.lines.size === 0
  }

  push(owner: string, item: Item): void {
    const line = this.lines.get(owner)
    if (line) line.push(item)
    else this.lines.set(owner, [item])
  }

  /** Whether an owner waits who is ready. */
  has(isReady: (owner: string) => boolean): boolean {
    return [...this.lines.keys()].some(isReady)
  }

  /** Passes over owners who are not ready. */
  shift(isReady: (owner: string) => boolean = () => true): Item | undefined {
    // With a line that had become empty, the owner who was served last may stand first again.
    let again: string | undefined
    for (const owner of this.lines.keys()) {
      if (!isReady(owner)) continue
      if (owner !== this.lastServed) return this.serve(owner)
      again = owner
    }
    return again === undefined ? undefined : this.serve(again)
  }

  private serve(owner: string): Item | undefined {
    this.lastServed = owner
    const line = this.lines.get(owner)!
    const item = line.shift()
    this.lines.delete(owner)
    if (line.length > 0) this.lines.set(owner, line)
    return item
  }
}
