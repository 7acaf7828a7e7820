import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'

/** How long each toast stays. */
const SHOWN_MS = {
  migration: 8000,
  noRoom: 8000,
  adjustment: 6000,
  scriptLimit: 8000,
  scriptAuth: 6000,
  script: 5000,
}
/** A fault that lasts is told again after this long. */
const REPEAT_AFTER_MS = 60_000
/** Twice the longest window. An entry older than this can hold nothing back any more. */
const PRUNE_AGE_MS = 120_000
const MAX_UNPRUNED_ENTRIES = 16

/** A warning with one of these codes is not repeated within its window. Any other is always shown. */
const DATA_WARNING_WINDOWS_MS = new Map(
  Object.entries({
    PERMISSION_DENIED: 60_000,
    AUTH_REQUIRED: 60_000,
    SOURCE_DEGRADED: 10_000,
    KLINE_WARMING: 10_000,
    KLINE_REPAIR_EXHAUSTED: 10_000,
    HK_MINUTE_DATA_UNAVAILABLE: 10_000,
    SOURCE_RESTRICTED: 10_000,
    SERVER_ERROR: 10_000,
    RATE_LIMITED: 10_000,
  }),
)

interface ScriptSyncError {
  /** "limit", "auth", or any other reason. */
  reason: string
  code?: string
  message: string
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** A script could not be synced. The message is for the user. */
    'script:sync-error': ScriptSyncError
  }
}

/** Both map what was shown to the time at which it was last shown. */
const dataWarnings = new Map<string, number>()
const syncErrors = new Map<string, number>()

onStartFresh(() => {
  dataWarnings.clear()
  syncErrors.clear()
})

/** Shows as toasts the events by which stores and services tell the user something. Call it before they start. */
export function startNotices(): Release {
  return releaseAll(
    eventBus.on('store:toast', ({ type, message }) => queuedToast[type](message)),
    eventBus.on('persistence:migration-warning', ({ message }) => queuedToast.warning(message, SHOWN_MS.migration)),
    eventBus.on('data:warning', ({ type, message }) => {
      if (type === 'adjustment_failed') queuedToast.warning(message, SHOWN_MS.adjustment)
    }),
    eventBus.on('script:sync-error', showScriptSyncError),
    eventBus.on('operations:no-room', showNoRoom),
    eventBus.on('auth:login', resetDataWarningThrottle),
    eventBus.on('auth:logout', resetDataWarningThrottle),
  )
}

/** Whoever displays a data warning asks here first. A yes counts as shown. */
export function shouldShowDataWarning(code: string, nowMs = Date.now()): boolean {
  const windowMs = DATA_WARNING_WINDOWS_MS.get(code)
  return windowMs === undefined || passThrottle(dataWarnings, code, windowMs, nowMs)
}

export function resetDataWarningThrottle(): void {
  dataWarnings.clear()
}

function showScriptSyncError({ reason, code = 'none', message }: ScriptSyncError): void {
  if (!passThrottle(syncErrors, `${reason}:${code}`, REPEAT_AFTER_MS, Date.now())) return
  if (reason === 'limit') queuedToast.error(message, SHOWN_MS.scriptLimit)
  else queuedToast.warning(message, reason === 'auth' ? SHOWN_MS.scriptAuth : SHOWN_MS.script)
}

function showNoRoom({ isDiskFull }: { isDiskFull: boolean }): void {
  const textKey = isDiskFull ? 'stateUi.persistence.diskFull' : 'residualUi.http.accountFull'
  if (passThrottle(syncErrors, textKey, REPEAT_AFTER_MS, Date.now())) queuedToast.error(t(textKey), SHOWN_MS.noRoom)
}

function passThrottle(shownAt: Map<string, number>, key: string, windowMs: number, nowMs: number): boolean {
  if (nowMs - (shownAt.get(key) ?? -Infinity) < windowMs) return false
  shownAt.set(key, nowMs)
  if (shownAt.size > MAX_UNPRUNED_ENTRIES) {
    for (const [other, atMs] of shownAt) if (nowMs - atMs > PRUNE_AGE_MS) shownAt.delete(other)
  }
  return true
}
