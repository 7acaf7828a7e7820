/*
 * Finds out that a newer version of the running app exists and emits it on the event bus. Two
 * sources, a chain of timed polls and messages on the window, end in the same check, which
 * compares the announcement with the baseline and with the last one emitted. Each poll schedules
 * the next when it has finished, so polls never overlap. Disposal stops the chain and silences an
 * answer that is still on its way.
 */
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import type { UpgradeAvailableDetail } from './upgradeEvents.ts'

const FIRST_POLL_MS = 10 * SECOND_MS
const POLL_INTERVAL_MS = 5 * MINUTE_MS
const RETRY_DELAY_MS = MINUTE_MS
const TIMEOUT_MS = 3 * SECOND_MS
/** What a service answers before any version has been published. */
const PLACEHOLDER_VERSION = '0.0.0'

const log = createLogger('AppVersionWatcher')

type Platform = 'desktop' | 'web'

interface WatcherOptions {
  /** The running version. It also stands for the running build's id. */
  baseline: string
  platform: Platform
  window: Window
  getLatestVersion: (platform: Platform) => Promise<unknown>
  /**
   * Called after each answer that was handled, even if it held nothing new, but not after a failed
   * request.
   */
  onPoll?: () => void
}

/**
 * Does without the request layer's retry, because the watcher repeats a failed poll itself after a
 * minute.
 */
export const appVersionApi = {
  getLatestVersion: (platform: Platform) =>
    apiRequest(`${OPERATIONS_ROUTES.appVersion}?platform=${platform}`, {
      requireAuth: false,
      noRetry: true,
      skipThrottle: true,
      timeoutMs: TIMEOUT_MS,
    }),
}

/** Polls the service for its newest version, listens for its announcements, and tells the page once about each. */
export class AppVersionWatcher extends Owner {
  private timer: ReturnType<typeof setTimeout> | undefined
  /**
   * Identifies the last announcement emitted, from either source, so a poll and a message with the
   * same news lead to one event.
   */
  private lastEmittedKey = ''

  constructor(private readonly options: WatcherOptions) {
    super()
    this.own(listen(options.window, 'ws:app-message', (event) => this.takeMessage(event)))
    // Reads the field at disposal, since every poll replaces the timer.
    this.own(() => clearTimeout(this.timer))
    this.pollAfter(FIRST_POLL_MS)
  }

  private pollAfter(delayMs: number): void {
    // A poll may finish after disposal. Without this check it would set a timer that nothing
    // clears.
    if (!this.isDisposed) this.timer = setTimeout(() => void this.poll(), delayMs)
  }

  private async poll(): Promise<void> {
    const { getLatestVersion, platform, onPoll } = this.options
    try {
      this.emitIfNew(fieldsOf(await getLatestVersion(platform)), 'poll')
      onPoll?.()
      this.pollAfter(POLL_INTERVAL_MS)
    } catch (failure) {
      log.warn('轮询应用版本失败，将延后重试', messageOf(failure))
      this.pollAfter(RETRY_DELAY_MS)
    }
  }

  private takeMessage(event: Event): void {
    const { type, payload } = fieldsOf(event instanceof CustomEvent && event.detail)
    const { platform } = fieldsOf(payload)
    // A message that names no platform is dropped.
    if (type === 'app:upgrade' && (platform === 'both' || platform === this.options.platform))
      this.emitIfNew(fieldsOf(payload), 'ws')
  }

  private emitIfNew(announced: Record<string, unknown>, source: 'poll' | 'ws'): void {
    const { baseline, platform } = this.options
    const { version } = announced
    const newVersion = typeof version === 'number' ? String(version) : trimmedText(version)
    // Checked here as well, because an answer can arrive after disposal.
    if (this.isDisposed || !newVersion || newVersion === PLACEHOLDER_VERSION) return
    const newBuildId = trimmedText(announced['buildId'])
    const forced = announced['forced'] === true
    const forcedReason = trimmedText(announced['forcedReason'])
    const minSupportedVersion = trimmedText(announced['minSupportedVersion'])

    // On the web a build id takes the version's place, so a new build of the same version is
    // noticed.
    const candidate = (platform === 'web' && newBuildId) || newVersion
    // False when no minimum is given or either side cannot be compared.
    const isBelowMinimum = compareVersions(minSupportedVersion, baseline) === 1
    // What cannot be compared counts as newer, unless it is the very same text.
    const order = compareVersions(candidate, baseline)
    // A forced announcement may be older than the baseline if the baseline is below the minimum:
    // with 3.2.39 running and a minimum of 3.3.0, a forced 3.2.30 passes. An unforced one must not
    // be equal or older, whatever the minimum.
    const isStale = forced ? order === -1 && !isBelowMinimum : order === 0 || order === -1
    // The same version is told again once it becomes forced, or when the reason for forcing it
    // changes.
    const key = forced ? `forced|${candidate}|${forcedReason}` : `normal|${candidate}`
    if ((candidate === baseline && !isBelowMinimum) || isStale || key === this.lastEmittedKey) return
    this.lastEmittedKey = key

    const detail: UpgradeAvailableDetail = {
      newVersion,
      currentVersion: baseline,
      source,
      isHotfix: Boolean(announced['isHotfix']),
      releaseAt: trimmedText(announced['releaseAt']),
      ...(newBuildId && { newBuildId, currentBuildId: baseline }),
      ...(forced && { forced }),
      ...(forcedReason && { forcedReason }),
      ...(minSupportedVersion && { minSupportedVersion }),
    }
    log.info('检测到应用新版本', detail)
    eventBus.emit('app:upgrade-available', detail)
  }
}

/** Returns undefined when either text is not a version of dotted numbers. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 | undefined {
  // Accepts a leading "v", so "v3.2.100" becomes [3, 2, 100]. Empty text and suffixes such as
  // "-beta" do not match.
  const [left, right] = [a, b].map((text) => /^v?(\d+(?:\.\d+)*)$/i.exec(text.trim())?.[1]?.split('.').map(Number))
  if (!left || !right) return undefined
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  return 0
}
