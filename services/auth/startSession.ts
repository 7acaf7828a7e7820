import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { installCrossTabAuthSync } from './session/crossTabSync.ts'
import { followRecordedSession } from './session/recordedSession.ts'
import { restoreSession } from './session/restoreSession.ts'
import { installSessionLifecycleHandlers } from './session/sessionLifecycle.ts'
import { provideSessionHost, type SessionHost } from './SessionHost.ts'

/**
 * Starts the page's session, once. When it returns, the store is hydrated and names the recorded user; `isRestoring`
 * stays true until the service has confirmed them and their workspace is open.
 *
 * Call it before anything else reads the page's address, because it takes a hand-off token out of it. The page must
 * show the kit's confirmations and toasts above its boot screen: a hand-off waits there for the user's answer.
 */
export function startSession(host?: SessionHost): Release {
  provideSessionHost(host)
  if (isDetachedChartWindow()) return followRecordedSession()
  const release = releaseAll(installSessionLifecycleHandlers(), installCrossTabAuthSync())
  void restoreSession()
  return release
}
