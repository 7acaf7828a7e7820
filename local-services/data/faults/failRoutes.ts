/*
 * Middleware that delays or refuses a request when a route fault matches its path, and otherwise
 * hands it on.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { MiddlewareHandler } from 'hono'
import { Refusal } from '#local-services/data/requests/Refusal.ts'
import type { Faults } from './Faults.ts'

export function failRoutes(faults: Faults): MiddlewareHandler {
  return async (context, next) => {
    // Striking counts the occurrence before the delay, so requests that arrive during the wait
    // already see one fewer left.
    const fault = faults.strike('route', ({ path }) => path === context.req.path)
    if (fault?.delayMs) await wait(fault.delayMs, undefined, { ref: false })
    if (!fault?.status) return next()
    const { status, code = status === 429 ? 'rate_limited' : 'requested_fault', retryAfterSeconds } = fault
    return new Refusal(status, code, 'A test asked for this failure.').toResponse(
      retryAfterSeconds === undefined ? {} : { 'Retry-After': String(retryAfterSeconds) },
    )
  }
}
