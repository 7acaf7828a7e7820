/** Lets work that shares a key run one after the other, in the order in which it was given. Other work runs beside it. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>()

  run<Result>(keys: readonly string[], work: () => Promise<Result>): Promise<Result> {
    const earlier = keys.flatMap((key) => this.last.get(key) ?? [])
    const result = Promise.all(earlier).then(work)
    const ended = result.then(
      () => {},
      () => {},
    )
    for (const key of keys) this.last.set(key, ended)
    void ended.then(() => {
      for (const key of keys) if (this.last.get(key) === ended) this.last.delete(key)
    })
    return result
  }

  /** Resolves when nothing is under way that has begun before. */
  async ended(): Promise<void> {
    await Promise.all(this.last.values())
  }
}
