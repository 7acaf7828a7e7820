// Reloads a browser page for a new version. Whether and when to do so is decided by the code that detects upgrades,
// which passes its decision to `startWebUpgradeReload` and calls back into the other two functions.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { leaveUnasked } from '#services/updates/unsavedContentRegistry.ts'

const RETRY_DELAY_MS = 30_000

type UpgradeDecision = (detail: UpgradeAvailableDetail) => void

const log = createLogger('WebUpgrade')

let running: { decide: UpgradeDecision; unsubscribe: Release; retryTimer?: ReturnType<typeof setTimeout> } | undefined

onStartFresh(stopWebUpgradeReload)

/** The desktop and the phone shell update themselves, so it does nothing there. */
export function startWebUpgradeReload(decide: UpgradeDecision): void {
  if (running || isDesktopHost() || isNativeShell()) return
  const unsubscribe = eventBus.on(
    'app:upgrade-available',
    (detail) => typeof detail.newVersion === 'string' && decide(detail),
  )
  running = { decide, unsubscribe }
  log.info('Web 自动刷新升级监听已启动')
}

/** The update prompt calls this when it mounts, and handles the announcements itself from then on. */
export function stopWebUpgradeReload(): void {
  running?.unsubscribe()
  clearTimeout(running?.retryTimer)
  running = undefined
}

/** Hands a postponed announcement to the decision again later. Only one retry is pending at a time. */
export function scheduleUpgradeReloadRetry(detail: UpgradeAvailableDetail): void {
  const current = running
  if (!current || current.retryTimer) return
  current.retryTimer = setTimeout(() => {
    current.retryTimer = undefined
    current.decide(detail)
  }, RETRY_DELAY_MS)
}

export async function reloadForWebUpgrade(
  detail: UpgradeAvailableDetail,
  reload = () => leaveUnasked(() => location.reload()),
): Promise<void> {
  log.warn('检测到新版本，Web 端自动刷新页面', detail)
  await persistenceManager.flushPendingWrites()
  reload()
}
