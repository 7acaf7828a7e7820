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

  shift(): Item | undefined {
    for (const [owner, line] of this.lines) {
      // With a line that had become empty, this owner may stand first again.
      if (owner === this.lastServed && this.lines.size > 1) continue
      this.lastServed = owner
      const item = line.shift()
      this.lines.delete(owner)
      if (line.length > 0) this.lines.set(owner, line)
      return item
    }
    return undefined
  }
}
