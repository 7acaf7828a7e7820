import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'

const STREAM_HEALTH = {
  checkEveryMs: 10_000,
  /** An open market ticks every few seconds, but a thinly traded instrument may not. */
  stallThresholdMs: 60_000,
  recoveryCapMs: 600_000,
  /** How often a client that has given up is started again. */
  reviveEveryMs: 60_000,
}

const log = createLogger('RealtimeDataManager')

interface WatchedStream {
  /** `serverNowMs` is the service's time, by which the markets open. */
  hasOpenSubscribedMarket(serverNowMs: number): boolean
  isConnected(): boolean
  hasGivenUp(): boolean
  forceResync(reason: string): void
  reconnect(reason: string): void
}

/**
 * Notices what the market client cannot: a connection that is alive but brings no data although a subscribed market
 * is open. It first subscribes anew, then reconnects, at growing intervals. It also subscribes anew when a market
 * opens, and revives a client that has given up, whether a market is open or not. It runs while there is demand.
 */
export class StreamHealthWatch {
  private readonly timer = new Timer()
  private sessionOpenAtLastCheck: boolean | undefined
  private lastStreamDataAt = 0
  private streamWatchSince = 0
  private stallRecoveryAttempts = 0
  private nextStallRecoveryAt = 0
  private nextRevivalAt = 0
  private serverClockOffsetMs = 0
  private isStalled = false

  constructor(private readonly stream: WatchedStream) {}

  ensureRunning(): void {
    if (this.timer.isPending) return
    this.streamWatchSince = Date.now()
    this.scheduleCheck()
  }

  stop(): void {
    this.timer.clear()
    this.sessionOpenAtLastCheck = undefined
    this.markHealthy()
  }

  recordStreamData(serverTimeMs: number): void {
    this.lastStreamDataAt = Date.now()
    if (serverTimeMs > 0) this.serverClockOffsetMs = serverTimeMs - this.lastStreamDataAt
    this.markHealthy()
  }

  private scheduleCheck(): void {
    this.timer.start(STREAM_HEALTH.checkEveryMs, () => {
      this.scheduleCheck()
      this.checkStreamHealth(Date.now())
    })
  }

  private checkStreamHealth(now: number): void {
    if (this.stream.hasGivenUp() && now >= this.nextRevivalAt) {
      this.nextRevivalAt = now + STREAM_HEALTH.reviveEveryMs
      this.stream.reconnect('gave_up')
    }
    const isOpen = this.stream.hasOpenSubscribedMarket(now + this.serverClockOffsetMs)
    const isOpening = isOpen && this.sessionOpenAtLastCheck === false
    this.sessionOpenAtLastCheck = isOpen
    if (!isOpen) return this.markHealthy()
    if (isOpening) {
      log.info('market session opened, resubscribing realtime stream')
      this.streamWatchSince = now
      return this.stream.forceResync('session_open')
    }
    const silentMs = now - Math.max(this.lastStreamDataAt, this.streamWatchSince)
    if (silentMs >= STREAM_HEALTH.stallThresholdMs) this.handleStall(now, silentMs)
  }

  private handleStall(now: number, silentMs: number): void {
    this.isStalled = true
    eventBus.emit('market:stream-health', { stalled: true, silentMs })
    if (now < this.nextStallRecoveryAt) return
    const recovery = this.stallRecoveryAttempts++
    const { stallThresholdMs, recoveryCapMs } = STREAM_HEALTH
    this.nextStallRecoveryAt = now + Math.min(stallThresholdMs * 2 ** recovery, recoveryCapMs)
    if (recovery === 0 && this.stream.isConnected()) this.stream.forceResync('data_stall')
    else this.stream.reconnect('data_stall')
    eventBus.emit('realtime:reconnected', { timestamp: now, reason: 'stream-stall' })
  }

  /**
   * Data ends a stall at once, but its back-off only ends with the session or after a long time without a stall.
   * Each recovery makes the service repeat its quotes, so a suspended stock would otherwise cause one every minute.
   */
  private markHealthy(): void {
    const isLongHealthy = this.lastStreamDataAt > this.nextStallRecoveryAt + STREAM_HEALTH.recoveryCapMs
    if (!this.sessionOpenAtLastCheck || isLongHealthy) this.stallRecoveryAttempts = this.nextStallRecoveryAt = 0
    if (!this.isStalled) return
    this.isStalled = false
    eventBus.emit('market:stream-health', { stalled: false, silentMs: 0 })
  }
}
