import type { ChartClock } from '#chart/engine/context/ChartClock.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/** This is about two seconds, enough for a layout to settle. A chart in a hidden tab waits for its resize instead. */
const MAX_RETRY_FRAMES = 120

const log = createLogger('ChartDataManager')

/** A series that came while the container had no size. Calls `retry` once per frame until it is disposed or gives up. */
export class HeldBackBars extends Owner {
  private retryCount = 0
  private readonly retryFrame = this.own(new Slot())

  constructor(
    public candles: readonly Candle[],
    readonly keepPosition: boolean,
    private readonly clock: ChartClock,
    private readonly retry: () => void,
  ) {
    super()
    this.schedulePendingRetry()
  }

  prepend(older: readonly Candle[]): void {
    const firstTime = this.candles[0]?.time ?? Infinity
    this.candles = older.filter(({ time }) => time < firstTime).concat(this.candles)
  }

  private schedulePendingRetry(): void {
    if (this.retryCount >= MAX_RETRY_FRAMES) return log.warn('容器尺寸持续为 0，放弃 rAF 轮询，等待 ResizeObserver')
    this.retryFrame.set(
      this.clock.requestFrame(() => {
        this.retryCount++
        this.retry()
        if (!this.isDisposed) this.schedulePendingRetry()
      }),
    )
  }
}
