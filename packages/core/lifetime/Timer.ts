/** A timeout stands still while the computer sleeps, so a long wait looks at the clock this often. */
const LONGEST_STEP_MS = 2 * 60_000

/** A timeout of which at most one is pending: starting it again replaces the earlier one. */
export class Timer {
  private handle: ReturnType<typeof setTimeout> | undefined

  /** Already false while the callback runs. */
  get isPending(): boolean {
    return this.handle !== undefined
  }

  start(delayMs: number, run: () => void): void {
    this.clear()
    this.handle = setTimeout(() => {
      this.handle = undefined
      run()
    }, delayMs)
  }

  /** Runs at an instant, however long that is off. */
  startAt(timeMs: number, run: () => void): void {
    const leftMs = Math.max(0, timeMs - Date.now())
    if (leftMs <= LONGEST_STEP_MS) this.start(leftMs, run)
    else this.start(LONGEST_STEP_MS, () => this.startAt(timeMs, run))
  }

  clear(): void {
    clearTimeout(this.handle)
    this.handle = undefined
  }
}
