import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

interface Wish {
  size: number
  settle: (isGranted: boolean) => void
}

/** A number of places, or of bytes, which are given out in the order in which they were asked for. */
export class Room {
  private taken = 0
  private readonly waiting = new Set<Wish>()

  constructor(
    private readonly size: number,
    private readonly maxWaiting = Infinity,
  ) {}

  /**
   * Returns what gives the places back, or nothing when the client has left or too many are waiting. Then the one that
   * has waited longest is sent away, so that a crowd which never leaves can't keep everybody else out.
   */
  async take(size: number, hangUp?: AbortSignal): Promise<Release | undefined> {
    if (hangUp?.aborted) return undefined
    const wish: Wish = { size: Math.min(size, this.size), settle: () => {} }
    const isGranted = new Promise<boolean>((resolve) => (wish.settle = resolve))
    const stopListening = hangUp && listen(hangUp, 'abort', () => this.refuse(wish))
    this.waiting.add(wish)
    this.grant()
    if (this.waiting.size > this.maxWaiting) this.refuse(this.waiting.values().next().value!)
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
    for (const wish of this.waiting) {
      if (this.taken + wish.size > this.size) return
      this.taken += wish.size
      this.waiting.delete(wish)
      wish.settle(true)
    }
  }

  private refuse(wish: Wish): void {
    if (this.waiting.delete(wish)) wish.settle(false)
  }
}
