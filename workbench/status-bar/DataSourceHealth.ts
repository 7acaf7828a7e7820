import { useEffect, useRef, useState } from 'react'
import { isStreamFlagSet, onRealtimeTransportChange } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { MarketStreamFreshnessStatus } from '#packages/core/wire/stream.ts'
import { fetchDataReadiness } from '#services/data/requestMarketData.ts'
import { eventBus, type PageEvents } from '#services/events/pageEvents.ts'

const READYZ_TIMEOUT_MS = 3000
const HARD_FAILURE_COUNT = 3
const HEALTHY_POLL_MS = 30_000
const DEGRADED_POLL_MS = 5000

type StreamHealth = PageEvents['market:stream-health']

/** "polling" is healthy, but without the stream. The two fallbacks say that the service does not answer. */
export type DataSourceMode = 'normal' | 'polling' | 'degraded' | 'fallback' | 'fallback-hard' | 'unknown'

export interface DataSourceStatus {
  mode: DataSourceMode
  streamStall?: StreamHealth
  freshness?: MarketStreamFreshnessStatus
}

/** What the monitor asks and hears. */
interface HealthSignals {
  /** Resolves with whether the service calls itself ready, and rejects when it gives no readable answer. */
  readReadiness: (signal: AbortSignal) => Promise<boolean>
  isPolling: () => boolean
  onFreshness: typeof realtimeDataManager.addFreshnessListener
  onTransportChange: typeof onRealtimeTransportChange
  onStreamLoss: (listener: () => void) => Release
}

const PAGE_SIGNALS: HealthSignals = {
  readReadiness,
  isPolling: () => !isStreamFlagSet(),
  onFreshness: (listener) => realtimeDataManager.addFreshnessListener(listener),
  onTransportChange: onRealtimeTransportChange,
  onStreamLoss: (listener) => realtimeDataManager.addStateListener((state) => state === 'connecting' && listener()),
}

/**
 * Judges the data source by three signals: a probe of the service, the freshness that the stream reports, and the notice
 * that the stream has fallen silent. It probes more often while anything is wrong. Only the newest probe counts.
 */
export class DataSourceHealth extends Owner {
  private status: DataSourceStatus | undefined
  private failureCount = 0
  private stall: StreamHealth | undefined
  private freshness: MarketStreamFreshnessStatus | undefined
  private inFlight: AbortController | undefined
  private readonly timer = new Timer()
  private dueAtMs = 0

  constructor(
    private readonly onStatus: (status: DataSourceStatus) => void,
    private readonly signals = PAGE_SIGNALS,
  ) {
    super()
    this.own(signals.onFreshness((freshness) => this.takeFreshness(freshness ?? undefined)))
    this.own(eventBus.on('market:stream-health', (health) => this.takeStreamHealth(health)))
    this.own(signals.onTransportChange(() => this.startOver()))
    // The chart says within seconds that it has lost the stream, and this must not stay green beside it.
    this.own(signals.onStreamLoss(() => this.hurry()))
    this.own(() => {
      this.timer.clear()
      this.inFlight?.abort()
    })
    const health = eventBus.getLastEvent('market:stream-health')
    if (health) this.takeStreamHealth(health)
    void this.probe()
  }

  /** Probes at once, and resolves with whether the source is healthy. */
  async probe(): Promise<boolean> {
    this.timer.clear()
    this.inFlight?.abort()
    const request = (this.inFlight = new AbortController())
    const timeout = setTimeout(() => request.abort(), READYZ_TIMEOUT_MS)
    const isReady = await this.signals.readReadiness(request.signal).catch(() => undefined)
    clearTimeout(timeout)
    if (this.isDisposed || request !== this.inFlight) return false

    this.failureCount = isReady === undefined ? this.failureCount + 1 : 0
    const status = isReady === undefined ? this.failedStatus() : this.answeredStatus(isReady)
    const isHealthy = status.mode === 'normal' || status.mode === 'polling'
    this.show(status)
    this.schedule(isHealthy ? HEALTHY_POLL_MS : DEGRADED_POLL_MS)
    return isHealthy
  }

  private failedStatus(): DataSourceStatus {
    return { ...this.status, mode: this.failureCount >= HARD_FAILURE_COUNT ? 'fallback-hard' : 'fallback' }
  }

  private answeredStatus(isReady: boolean): DataSourceStatus {
    if (this.signals.isPolling()) return { mode: isReady ? 'polling' : 'degraded' }
    return this.streamStatus() ?? { mode: isReady ? 'normal' : 'degraded' }
  }

  private streamStatus(): DataSourceStatus | undefined {
    const { stall, freshness } = this
    if (stall) return { mode: 'degraded', streamStall: stall }
    return freshness && { mode: freshness.state === 'live' ? 'normal' : 'degraded', freshness }
  }

  private takeFreshness(freshness: MarketStreamFreshnessStatus | undefined): void {
    this.freshness = freshness
    if (!freshness || this.signals.isPolling()) return
    if (freshness.state !== 'live') this.hurry()
    if (this.stall) return
    this.failureCount = 0
    this.show(this.streamStatus())
  }

  private takeStreamHealth(health: StreamHealth): void {
    if (this.signals.isPolling() || (!health.stalled && !this.stall)) return
    this.stall = health.stalled ? health : undefined
    this.show(this.streamStatus())
    if (health.stalled) this.hurry()
    else void this.probe()
  }

  private startOver(): void {
    this.stall = undefined
    this.freshness = undefined
    void this.probe()
  }

  private hurry(): void {
    if (this.timer.isPending && this.dueAtMs > Date.now() + DEGRADED_POLL_MS) this.schedule(DEGRADED_POLL_MS)
  }

  private schedule(delayMs: number): void {
    this.dueAtMs = Date.now() + delayMs
    this.timer.start(delayMs, () => void this.probe())
  }

  private show(status: DataSourceStatus | undefined): void {
    if (status) this.onStatus((this.status = status))
  }
}

/** Returns null until the first signal. `retry` probes at once, and resolves with whether the source is healthy. */
export function useDataSourceHealth(): { status: DataSourceStatus; retry: () => Promise<boolean> } | null {
  const [status, setStatus] = useState<DataSourceStatus>()
  const monitor = useRef<DataSourceHealth>(null)
  useEffect(() => {
    const health = (monitor.current = new DataSourceHealth(setStatus))
    return () => health.dispose()
  }, [])
  return status ? { status, retry: () => monitor.current!.probe() } : null
}

async function readReadiness(signal: AbortSignal): Promise<boolean> {
  const response = await fetchDataReadiness(signal)
  if (!response.ok) throw new Error(`The data service answered ${response.status}.`)
  const reply: unknown = await response.json()
  if (!isRecord(reply)) return false
  const data = isRecord(reply['dependencies']) ? reply['dependencies']['data'] : undefined
  return reply['status'] === 'ok' && (data ?? 'ok') === 'ok'
}
