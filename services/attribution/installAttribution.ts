// Remembers how this visit began, and ties that to an account once, right after the account was created.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { deviceStore, tabStore } from '#app/platform/browserStores.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { httpOriginOf } from '#services/config/address.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { isSignInPath, readGrowthContext, updateStoredAttribution } from './storedAttribution.ts'
import { classifyTrafficSource } from './trafficSource.ts'

const LANDING_KEY = 'ks_landing'
const PENDING_KEY = 'ks_attribution_pending'
const INSTALL_KEY_PREFIX = 'ks_install_attribution:'

const log = createLogger('Attribution')

export function captureLandingAttribution(): void {
  if (!isAttributablePage() || isSignInPath(location.pathname)) return
  const { pathname, search, hostname } = location
  updateStoredAttribution(pathname, search, document.referrer)
  if (tabStore.get(LANDING_KEY)) return
  tabStore.set(LANDING_KEY, JSON.stringify(classifyTrafficSource(pathname, search, document.referrer, hostname)))
}

/** Says that the account which is about to be signed in is new. */
export function markAttributionPending(): void {
  tabStore.set(PENDING_KEY, '1')
}

/** Returns whether a record was written or, on the desktop, is being written. */
export function recordInstallAttribution({ id }: { id: string }): boolean {
  if (!(isDesktopHost() || isAttributablePage()) || !id || tabStore.get(PENDING_KEY) !== '1') return false
  if (deviceStore.get(INSTALL_KEY_PREFIX + id)) return keep(id, undefined)
  if (!isDesktopHost()) return keep(id, { ...tabStore.getRecord(LANDING_KEY), ...readGrowthContext() })

  const { getInstallSource } = getDesktopBridge()
  getInstallSource?.().then(
    (source) => keep(id, isRecord(source) && !isIpcErrorReply(source) ? source : undefined),
    (failure: unknown) => log.debug('The host did not tell its install source:', messageOf(failure)),
  )
  return getInstallSource !== undefined
}

/** Clears the pending flag in any case, so that the next person who signs in here is not taken for a new user. */
function keep(userId: string, source: Record<string, unknown> | undefined): boolean {
  tabStore.remove(PENDING_KEY)
  if (!source || Object.keys(source).length === 0) return false
  const record = { ...source, recordedAt: new Date().toISOString() }
  return deviceStore.set(INSTALL_KEY_PREFIX + userId, JSON.stringify(record))
}

/** An embedded chart is a visit to somebody else's page. */
function isAttributablePage(): boolean {
  if (isDesktopHost() || isNativeShell() || !httpOriginOf(location.origin)) return false
  return new URLSearchParams(location.search).get('mode') !== 'embed'
}
