import { createLogger } from '#packages/core/logging/createLogger.ts'

export type Release = () => void

/** What can be owned: a release function, or something with a lifetime of its own. */
export type Releasable = Release | { dispose(): void }

const log = createLogger('Owner')

let tracked: Set<Owner> | undefined

/**
 * The base class of everything with a lifetime. Pass each subscription, timer or child to `own`; `dispose` then
 * releases them all, in reverse order. Disposing twice does nothing.
 */
export class Owner {
  #owned: Releasable[] | undefined = []

  constructor() {
    tracked?.add(this)
  }

  get isDisposed(): boolean {
    return !this.#owned
  }

  /**
   * Keeps something until disposal, and returns it. After disposal it is released at once, so that a late asynchronous
   * step leaks nothing.
   */
  own<Owned extends Releasable>(owned: Owned): Owned {
    if (this.#owned) this.#owned.push(owned)
    else release(owned)
    return owned
  }

  dispose(): void {
    const owned = this.#owned
    if (!owned) return
    this.#owned = undefined
    tracked?.delete(this)
    owned.reverse().forEach(release)
  }
}

/** A release that fails is reported and does not keep the others from running. */
export function release(owned: Releasable): void {
  try {
    if (typeof owned === 'function') owned()
    else owned.dispose()
  } catch (error) {
    log.error('A release failed', error)
  }
}

/** Combines several releases into one, which runs them in reverse order. It suits an effect that needs no class. */
export function releaseAll(...owned: Releasable[]): Release {
  return () => owned.toReversed().forEach(release)
}

/** For leak checks: the returned function ends the tracking and lists the owners made since that are still alive. */
export function trackOwners(): () => Owner[] {
  const alive = new Set<Owner>()
  tracked = alive
  return () => {
    tracked = undefined
    return [...alive]
  }
}
