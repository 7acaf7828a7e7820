import { Owner, release, type Releasable } from './Owner.ts'

/** Holds something that is replaced over time, such as a timer or a gesture, and releases the previous one. */
export class Slot<Held extends Releasable = Releasable> extends Owner {
  private held: Held | undefined

  constructor() {
    super()
    this.own(() => this.clear())
  }

  get current(): Held | undefined {
    return this.held
  }

  set(next: Held): void {
    if (next === this.held) return
    this.clear()
    if (this.isDisposed) release(next)
    else this.held = next
  }

  clear(): void {
    const previous = this.held
    this.held = undefined
    if (previous) release(previous)
  }
}
