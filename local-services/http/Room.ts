import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

interface Wish {
  size: number
  settle: (isGranted: boolean) => void
}

/**
 * A number of places, or of bytes. Those who ask stand in lines, which take turns, so that a long one holds nobody else
 * up. Within a line they are served in the order in which they have asked.
 */
export class Room {
  private taken = 0
  private waiting = 0
  /** The line that has been served joins the end again. */
  private readonly lines = new Map<string, Set<Wish>>()

  constructor(
    private readonly size: number,
    private readonly maxWaiting = Infinity,
  ) {}

  /** How many places must become free before the next one who waits gets any. */
  get missing(): number {
    return this.waiting > 0 ? this.taken + 1 - this.size : 0
  }

  /**
   * Returns what gives the places back, or nothing when the client has left or too many are waiting. Then the one in the
   * longest line that has waited longest is sent away, so that a crowd which never leaves can't keep everybody else out.
   */
  async take(
    size: number,
    { hangUp, line = '' }: { hangUp?: AbortSignal | undefined; line?: string } = {},
  ): Promise<Release | undefined> {
    if (hangUp?.aborted) return undefined
    const wish: Wish = { size: Math.min(size, this.size), settle: () => {} }
    const isGranted = new Promise<boolean>((resolve) => (wish.settle = resolve))
    const stopListening = hangUp && listen(hangUp, 'abort', () => this.refuse(line, wish))
    this.lines.set(line, (this.lines.get(line) ?? new Set()).add(wish))
    this.waiting++
    this.grant()
    if (this.waiting > this.maxWaiting) this.refuseOldest()
    const release = (await isGranted) ? () => this.free(wish.size) : undefined
    stopListening?.()
    return release
  }

  /** For what can't wait any more: it takes places even when there are none left. */
  occupy(size: number): Release {
    this.taken += size
    return () => this.free(size)
  }

  private free(size: number): void {
    this.taken -= size
    this.grant()
  }

  private grant(): void {
    for (const [name, line] of this.lines) {
      const [wish] = line
      if (this.taken + wish!.size > this.size) return
      this.taken += wish!.size
      this.leave(name, wish!)
      // A map visits a key again that is added anew, so this goes on until the room is full or nobody waits.
      if (this.lines.delete(name)) this.lines.set(name, line)
      wish!.settle(true)
    }
  }

  private refuseOldest(): void {
    const [name, line] = [...this.lines].reduce((longest, other) => (other[1].size > longest[1].size ? other : longest))
    this.refuse(name, line.values().next().value!)
  }

  private refuse(name: string, wish: Wish): void {
    if (this.leave(name, wish)) wish.settle(false)
  }

  private leave(name: string, wish: Wish): boolean {
    const line = this.lines.get(name)
    if (!line?.delete(wish)) return false
    this.waiting--
    if (line.size === 0) this.lines.delete(name)
    return true
  }
}
