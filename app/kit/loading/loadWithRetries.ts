import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

const PAUSE_STEP_MS = 1000

const log = createLogger('lazyWithRetry')

export type LoadOutcome<Value> = { ok: true; value: Value } | { ok: false; failure: unknown }

interface RetryOptions {
  /** Names the load in the log. */
  tag: string
  retries: number
  /** Returns true for a failure that a retry cannot fix. */
  isHopeless(failure: unknown): boolean
}

/** Tries again after 1 s, 2 s, 3 s and so on. */
export async function loadWithRetries<Value>(
  load: () => Promise<Value>,
  options: RetryOptions,
): Promise<LoadOutcome<Value>> {
  const { tag, retries } = options
  for (let tries = 1; ; tries++) {
    try {
      return { ok: true, value: await load() }
    } catch (failure) {
      if (tries > retries || options.isHopeless(failure)) {
        log.error(`[${tag}] 加载彻底失败:`, failure)
        return { ok: false, failure }
      }
      log.warn(`[${tag}] 加载失败，${tries}/${retries} 次重试...`, messageOf(failure))
      await new Promise((resolve) => setTimeout(resolve, tries * PAUSE_STEP_MS))
    }
  }
}

/**
 * Detects an import that failed because the development server rebuilt its modules. The built product can run at the
 * same address, and there the import must be retried.
 */
export function isStaleDevModule(failure: unknown, isDevServer = import.meta.env.DEV): boolean {
  const message = messageOf(failure)
  return isDevServer && message.includes('Failed to fetch') && /localhost|127\.0\.0\.1/.test(message)
}
