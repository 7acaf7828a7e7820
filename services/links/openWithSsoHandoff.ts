import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { currentSessionEpoch } from '#services/auth/credentials.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { navigateTo, openBlankWindow, openExternalUrl, openUrlWithoutReferrer } from './openLinks.ts'
import { buildSiteUrl } from './siteLinks.ts'

/** The parts of the site that show the visitor's own account. */
const HANDOFF_PATHS = /^\/(app|account)(\/|$)/

const log = createLogger('Links')

/** Opens a page of the official site with the user signed in. A change of account on the way abandons it. */
export async function openWithSsoHandoff(target: string): Promise<boolean> {
  const isBrowser = !isNativeShell() && !isDesktopHost()
  const { origin, pathname } = new URL(buildSiteUrl(target))
  if (isBrowser && (origin === location.origin || !HANDOFF_PATHS.test(pathname))) return navigateTo(target)

  // A browser opens a window only while the user's click still counts, which is before the token has arrived.
  const blank = isBrowser ? openBlankWindow() : undefined
  if (blank === null) return false
  const sessionEpoch = currentSessionEpoch()
  const isStillWanted = () => sessionEpoch === currentSessionEpoch()
  let isOpened = false
  try {
    const address = buildSiteUrl(target, (await authApi.fetchSsoHandoff()).token)
    if (!blank) return await openExternalUrl(address, isStillWanted)
    isOpened = isStillWanted() && !blank.closed && openUrlWithoutReferrer(blank, address)
  } catch (failure) {
    log.warn('No hand-off token could be had:', messageOf(failure))
  }
  if (!isOpened) blank?.close()
  return isOpened
}
