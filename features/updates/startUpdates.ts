// Starts what detects a new version, and applies one. The page loads this after its first chart.
import { tabStore } from '#app/platform/browserStores.ts'
import { flushBeforeExit } from '#features/account/exit/guardedExit.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { env } from '#services/config/env.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { navigateTo } from '#services/links/openLinks.ts'
import { appVersionApi, AppVersionWatcher } from '#services/updates/AppVersionWatcher.ts'
import { ServiceWorkerUpdater } from '#services/updates/ServiceWorkerUpdater.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import type { UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'
import {
  reloadForWebUpgrade,
  scheduleUpgradeReloadRetry,
  startWebUpgradeReload,
} from '#state/notices/webUpgradeReload.ts'
import { hostUpdaterBridge } from './HostUpdaterBridge.ts'

/** Holds the announcement for which this tab has last reloaded by itself, so that it cannot do so in a loop. */
const REFRESHED_KEY = 'ks_upgrade_refreshed'

const log = createLogger('Updates')

let serviceWorkerUpdater: ServiceWorkerUpdater | undefined

/** The detectors live as long as the page. */
export function startUpdates(): AppVersionWatcher {
  const entry = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  // The development server's page has no built script, and no worker.
  if (entry?.startsWith('/assets/') && 'serviceWorker' in navigator && !isDesktopHost() && !isNativeShell()) {
    serviceWorkerUpdater = new ServiceWorkerUpdater(navigator.serviceWorker, entry)
  }
  hostUpdaterBridge.start()
  startWebUpgradeReload(autoRefreshForUpgrade)
  return new AppVersionWatcher({
    baseline: env.APP_VERSION,
    platform: platform(),
    window,
    getLatestVersion: appVersionApi.getLatestVersion,
    onPoll: () => void serviceWorkerUpdater?.check(),
  })
}

/** Rejects while the services are down, when a reload would trade a working page for an error page. */
export async function performAppUpgrade(detail: UpgradeAvailableDetail): Promise<void> {
  if (detail.manualDownloadRequired) return void navigateTo('/download/')
  if (isNativeShell()) return log.warn('The phone app is updated through its app store.')
  if (await hostUpdaterBridge.applyUpdate()) return
  await appVersionApi.getLatestVersion(platform())
  await Promise.all([flushBeforeExit(), serviceWorkerUpdater?.applyUpdate()])
  await reloadForWebUpgrade(detail)
}

/** Decides in a page that shows no prompt, such as one that has fallen back to its recovery screen. */
function autoRefreshForUpgrade(detail: UpgradeAvailableDetail): void {
  const key = [detail.currentVersion, detail.newVersion, detail.newBuildId, detail.forced].join('|')
  if (tabStore.get(REFRESHED_KEY) === key) return
  if (!detail.forced && (unsavedContentRegistry.hasAny() || BusyWorkRegistry.hasAny()))
    return scheduleUpgradeReloadRetry(detail)
  tabStore.set(REFRESHED_KEY, key)
  performAppUpgrade(detail).catch(() => {
    tabStore.remove(REFRESHED_KEY)
    scheduleUpgradeReloadRetry(detail)
  })
}

function platform() {
  return isDesktopHost() ? 'desktop' : 'web'
}
