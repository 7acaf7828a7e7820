import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('ChartController')

/**
 * Calls a host's callback. These run in the middle of gestures and frames, so a failure is logged and returns false.
 */
export function callGuarded<Result>(name: string, call: () => Result): Result | false {
  try {
    return call()
  } catch (error) {
    log.error(`${name} failed:`, error)
    return false
  }
}

/** Returns a copy of the record in which every `on…` callback is guarded. */
export function guardCallbacks<Callbacks extends object>(callbacks: Callbacks): Callbacks {
  const guarded = Object.entries(callbacks)
    .filter(([name, callback]) => name.startsWith('on') && typeof callback === 'function')
    .map(([name, callback]) => [name, (...args: unknown[]) => callGuarded(name, () => callback(...args))])
  return { ...callbacks, ...Object.fromEntries(guarded) }
}
