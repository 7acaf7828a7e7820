import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

interface BusyWork {
  reason: string
  description: string
  /** The time of the last registration, in milliseconds. */
  since: number
}

const log = createLogger('BusyWorkRegistry')

const entries = new Map<string, BusyWork>()

/** Work that an automatic reload would destroy, such as a backtest. The updates wait while anything is registered. */
export const BusyWorkRegistry = {
  register(reason: string, description: string): void {
    if (!reason) return
    entries.set(reason, { reason, description, since: Date.now() })
    log.debug('注册 busy', { reason, description })
  },

  unregister(reason: string): void {
    if (entries.delete(reason)) log.debug('注销 busy', { reason })
  },

  hasAny: (): boolean => entries.size > 0,

  /** Returns the work in the order in which it was first registered. */
  list: (): BusyWork[] => [...entries.values()],

  reset: (): void => entries.clear(),
}

/** Registers the work of a store for as long as the store says that it runs. */
export function followBusyWork<State>(
  store: { subscribe: (listener: (state: State, before: State) => void) => unknown },
  isRunning: (state: State) => boolean,
  { reason, describe }: { reason: string; describe: () => string },
): void {
  store.subscribe((state, before) => {
    if (!isRunning(state)) BusyWorkRegistry.unregister(reason)
    else if (!isRunning(before)) BusyWorkRegistry.register(reason, describe())
  })
}

onStartFresh(BusyWorkRegistry.reset)
