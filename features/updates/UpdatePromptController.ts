import { createStore } from 'zustand'
import { tabStore } from '#app/platform/browserStores.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { DAY_MS, HOUR_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { PENDING_VERSION, type UpgradeAvailableDetail } from '#services/updates/upgradeEvents.ts'

const COUNTDOWN_SEC = 30
const FORCED_COUNTDOWN_SEC = 5
const SNOOZE_MS = HOUR_MS
/** One countdown each, for a day: a backtest's report and a replay stay for as long as somebody looks at them. */
const MAX_BUSY_DEFERRALS = DAY_MS / SECOND_MS / COUNTDOWN_SEC
const UPGRADE_FALLBACK_RELOAD_MS = 8000
/** A page that is still there this long after its reload was asked for has been kept by its user. */
const RELOAD_WAIT_MS = 10_000
const SNOOZE_KEY = 'ks_upgrade_snooze'

const log = createLogger('UpdatePrompt')

export type PromptState =
  | { status: 'idle'; detail?: undefined }
  | {
      status: 'counting'
      detail: UpgradeAvailableDetail
      remainingSec: number
      /** The work for which the upgrade will wait once more when the countdown ends. */
      busyDescriptions: string[]
    }
  | { status: 'blocked'; detail: UpgradeAvailableDetail; unsavedDescriptions: string[] }
  | { status: 'upgrading' | 'manual'; detail: UpgradeAvailableDetail }

interface PromptActions {
  performUpgrade: (detail: UpgradeAvailableDetail) => Promise<void>
  /** Reloads the page, for when an upgrade hangs. */
  reload: () => void
}

/**
 * Decides when an announced upgrade is applied. A normal one counts down, waits for unsaved content for as long as it
 * takes and for busy work up to a day, and can be put off. A forced one does none of that.
 */
export class UpdatePromptController {
  readonly store = createStore<PromptState>(() => ({ status: 'idle' }))
  /** Each status has at most one thing to wait for. */
  private timer: ReturnType<typeof setTimeout> | undefined
  private deferrals = 0

  constructor(private readonly actions: PromptActions) {}

  start(): Release {
    return releaseAll(
      eventBus.on('app:upgrade-available', (detail) => this.receive(detail)),
      () => clearTimeout(this.timer),
    )
  }

  applyNow(): void {
    const { status, detail } = this.store.getState()
    if (status === 'manual') void this.actions.performUpgrade(detail)
    else if (detail && status !== 'upgrading' && !this.blockIfUnsaved(detail)) void this.upgrade(detail)
  }

  snoozeLater(): void {
    const { detail } = this.store.getState()
    if (!detail || detail.forced) return
    tabStore.set(SNOOZE_KEY, JSON.stringify({ version: detail.newVersion, until: Date.now() + SNOOZE_MS }))
    this.enter({ status: 'idle' }, () => this.receive(detail), SNOOZE_MS)
  }

  private receive(detail: UpgradeAvailableDetail): void {
    // The desktop can do nothing before its updater has the package, or knows that it cannot get it. A normal upgrade
    // waits in the title bar until the user wants it: nobody would see it counting down here.
    const isActionable = detail.source === 'host-updater' && (detail.readyToInstall || detail.manualDownloadRequired)
    if (isDesktopHost() && !(isActionable && detail.forced)) return
    const current = this.store.getState().detail
    const isRepeated = current?.forced && current.newVersion === detail.newVersion
    if (detail.forced ? isRepeated : current || isSnoozed(detail.newVersion)) return
    tabStore.remove(SNOOZE_KEY)
    if (detail.manualDownloadRequired) this.enter({ status: 'manual', detail })
    else this.begin(detail)
  }

  private begin(detail: UpgradeAvailableDetail): void {
    this.deferrals = 0
    if (!this.blockIfUnsaved(detail)) this.countDown(detail, detail.forced ? FORCED_COUNTDOWN_SEC : COUNTDOWN_SEC)
  }

  private countDown(detail: UpgradeAvailableDetail, remainingSec: number): void {
    const isBusy = this.isDeferred(detail)
    const busyDescriptions = isBusy ? BusyWorkRegistry.list().map(({ description }) => description) : []
    const tick = () => {
      // The prompt has named the work in place of the seconds. Its user now sees all of them.
      if (isBusy && !this.isDeferred(detail)) this.countDown(detail, COUNTDOWN_SEC)
      else if (remainingSec > 1) this.countDown(detail, remainingSec - 1)
      else this.endCountdown(detail)
    }
    this.enter({ status: 'counting', detail, remainingSec, busyDescriptions }, tick, SECOND_MS)
  }

  private endCountdown(detail: UpgradeAvailableDetail): void {
    if (this.blockIfUnsaved(detail)) return
    if (!this.isDeferred(detail)) return void this.upgrade(detail)
    this.deferrals++
    this.countDown(detail, COUNTDOWN_SEC)
  }

  private isDeferred({ forced }: UpgradeAvailableDetail): boolean {
    return !forced && BusyWorkRegistry.hasAny() && this.deferrals < MAX_BUSY_DEFERRALS
  }

  /** Once the content is saved, a whole countdown begins. */
  private blockIfUnsaved(detail: UpgradeAvailableDetail): boolean {
    if (detail.forced || !unsavedContentRegistry.hasAny()) return false
    const unsavedDescriptions = unsavedContentRegistry.list().map(({ description }) => description)
    this.enter({ status: 'blocked', detail, unsavedDescriptions }, () => this.begin(detail), SECOND_MS)
    return true
  }

  private async upgrade(detail: UpgradeAvailableDetail): Promise<void> {
    const reload = () => {
      this.actions.reload()
      this.awaitReload(detail)
    }
    this.enter({ status: 'upgrading', detail }, reload, UPGRADE_FALLBACK_RELOAD_MS)
    const isCurrent = () => this.store.getState().detail === detail
    try {
      await this.actions.performUpgrade(detail)
      if (isCurrent()) this.awaitReload(detail)
    } catch (failure) {
      log.warn('升级回调失败，回退到 idle 让用户重新触发', messageOf(failure))
      if (isCurrent()) this.enter({ status: 'idle' })
    }
  }

  /** The browser may ask before the page goes, and its user may stay. Then the next announcement counts again. */
  private awaitReload(detail: UpgradeAvailableDetail): void {
    this.enter({ status: 'upgrading', detail }, () => this.enter({ status: 'idle' }), RELOAD_WAIT_MS)
  }

  private enter(state: PromptState, next?: () => void, delayMs?: number): void {
    clearTimeout(this.timer)
    if (next) this.timer = setTimeout(next, delayMs)
    this.store.setState(state, true)
  }
}

/** The service worker finds the same upgrade as the poll, but cannot name its version. */
function isSnoozed(newVersion: string): boolean {
  const { version, until } = tabStore.getRecord(SNOOZE_KEY) ?? {}
  return Number(until) > Date.now() && (version === newVersion || [version, newVersion].includes(PENDING_VERSION))
}
