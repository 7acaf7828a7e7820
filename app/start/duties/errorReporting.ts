/*
 * Sets up the error reporter and feeds it with uncaught errors and unhandled rejections from the
 * window. Starting it also subscribes to the auth store, so that records follow the user who is
 * signed in. The handlers are a separate hook that listens while its component is mounted. Both
 * listeners turn what they receive into an Error, log it and pass it to one guarded call.
 */
import { useEffect } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { env } from '#services/config/env.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { resolveErrorReportEndpoint } from '#services/reporting/ErrorReporter.ts'
import { getErrorReporter, initErrorReporter, toError } from '#services/reporting/reporterSlot.ts'

const CONSOLE_METHODS = ['log', 'info', 'debug', 'warn', 'error', 'trace'] as const

const log = createLogger('GlobalError')

/** Sets the reporter up, and from now on files its records under whoever is signed in. */
export function startErrorReporting(): Release {
  if (import.meta.env.PROD) silenceConsole()
  const reporter = initErrorReporter({
    enabled: true,
    environment: import.meta.env.MODE,
    release: env.APP_VERSION,
    platform: isDesktopHost() ? 'desktop' : isNativeShell() ? 'mobile' : 'web',
    endpoint: resolveErrorReportEndpoint(),
  })
  return useAuthStore.subscribe(({ user }, before) => {
    // The store also changes for other reasons, and only a different id matters here. On sign-out
    // the id becomes undefined, which passes this check and clears the user and the namespace.
    if (user?.id === before.user?.id) return
    reporter.setUser(user && { id: user.id })
    reporter.setNamespace(user?.id)
  })
}

/** Reports the errors and rejections that nobody caught. */
export function useGlobalErrorHandlers(): void {
  useEffect(
    () => releaseAll(listen(window, 'unhandledrejection', reportRejection), listen(window, 'error', reportError)),
    [],
  )
}

function silenceConsole(): void {
  // Replaces these methods for the whole page, so code that looks them up on the console later
  // prints nothing in production.
  for (const method of CONSOLE_METHODS) console[method] = () => {}
}

function reportRejection(event: PromiseRejectionEvent): void {
  // Keeps the browser from printing its own message for the rejection, which is logged below.
  event.preventDefault()
  const error = toError(event.reason)
  log.error('Unhandled rejection:', error.message, error.stack)
  report(error, { source: 'unhandledrejection' })
}

function reportError({ error, message, filename, lineno, colno }: ErrorEvent): void {
  log.error('Uncaught error:', message, filename, lineno, colno)
  // The event's error can be null or any thrown value, such as a string. In that case the message
  // is wrapped, and the position from the event tells where it happened.
  report(error instanceof Error ? error : new Error(message), { source: 'onerror', filename, lineno, colno })
}

/** A failure that left this function would come back to it as an uncaught error. */
function report(error: Error, context: Record<string, unknown>): void {
  try {
    getErrorReporter().captureException(error, context)
  } catch (failure) {
    log.warn('The error could not be reported.', failure)
  }
}
