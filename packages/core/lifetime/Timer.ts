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

  clear(): void {
    clearTimeout(this.handle)
    this.handle = undefined
  }
}
