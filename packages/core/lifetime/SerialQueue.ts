/** Runs tasks one at a time, in the order in which they were given. A task that fails holds up no other. */
export class SerialQueue {
  private last: Promise<unknown> = Promise.resolve()

  run<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    const result = this.last.then(task)
    this.last = result.catch(() => {})
    return result
  }
}
