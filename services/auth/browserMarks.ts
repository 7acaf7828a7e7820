// The desktop and the phone send no cookies, so they keep here what a browser has in one: the marks by which the service
// tells a device that has signed in before from a stranger's. They belong to the device, and outlast every session.
import { deviceStore } from '#app/platform/browserStores.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_HEADERS, SIGN_IN_PATH } from '#packages/core/wire/operationsRoutes.ts'
import { usesCookieSessions } from './credentials.ts'

const STORAGE_KEY = 'ks_browser_marks'

/** The reply to a sign-in names marks only when they have changed. */
export function keepBrowserMarks(reply: Record<string, unknown>): void {
  const marks = trimmedText(reply['browserMarks'])
  if (marks && !usesCookieSessions()) deviceStore.set(STORAGE_KEY, marks)
}

/** A code is good only for requests with the marks that it was asked for with, so all of these calls carry them. */
export function browserMarksHeaders(path: string): Record<string, string> {
  const marks = !usesCookieSessions() && SIGN_IN_PATH.test(path) && deviceStore.get(STORAGE_KEY)
  return marks ? { [OPERATIONS_HEADERS.browserMarks]: marks } : {}
}
