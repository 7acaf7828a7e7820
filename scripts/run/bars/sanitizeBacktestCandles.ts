import { t, type PageText } from '#app/i18n/i18n.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

const MINOR_ABOVE_BARS = 5
const SEVERE_ABOVE_SHARE = 0.5

interface SanitizedCandles {
  /** As many as were given, in their order. */
  candles: Candle[]
  /** One line for each repaired bar, and then `degradedWarning`. */
  warnings: PageText[]
  repairedCount: number
  /** Many bars have no real high and low. */
  degradedWarning?: PageText
}

/** Repairs the bars that would break the broker. The given ones are not changed. */
export function sanitizeBacktestCandles(given: readonly Candle[]): SanitizedCandles {
  const candles: Candle[] = []
  const warnings: PageText[] = []
  const firstPrice = given.find((bar) => !faultOf(bar))?.open ?? 1
  for (const [index, bar] of given.entries()) {
    const fault = faultOf(bar)
    const { high, low } = bar
    if (fault) warnings.push(() => t(fault, { index }))
    else if (high < low) warnings.push(() => t('scriptingUi.backtest.barHighLowSwapped', { index, high, low }))
    candles.push(fault ? flatCopy(bar, candles.at(-1), firstPrice) : withSoundRange(bar))
  }
  const repairedCount = warnings.length
  const degradedWarning = describeDegradedShare(candles)
  if (degradedWarning) warnings.push(degradedWarning)
  return { candles, warnings, repairedCount, degradedWarning }
}

/** Returns the key of the warning for a bar whose prices are of no use. */
function faultOf({ open, high, low, close }: Candle): string | undefined {
  if (!Number.isFinite(open + high + low + close)) return 'scriptingUi.backtest.barNan'
  return Math.min(open, high, low, close) <= 0 ? 'scriptingUi.backtest.barNegative' : undefined
}

/** Any other price than the previous close would fill orders at a price that the script has seen go by. */
function flatCopy(bar: Candle, previous: Candle | undefined, firstPrice: number): Candle {
  const price = previous?.close ?? firstPrice
  return { ...(previous ?? bar), time: bar.time, open: price, high: price, low: price, close: price, volume: 0 }
}

function withSoundRange(bar: Candle): Candle {
  const { open, high, low, close, volume } = bar
  const isVolumeSound = volume === undefined || (Number.isFinite(volume) && volume >= 0)
  return {
    ...bar,
    high: Math.max(open, high, low, close),
    low: Math.min(open, high, low, close),
    volume: isVolumeSound ? volume : 0,
  }
}

function describeDegradedShare(candles: readonly Candle[]): PageText | undefined {
  const total = candles.length
  const degraded = candles.filter((bar) => bar._degradedOhlc || (bar.high === bar.low && bar.volume > 0)).length
  const pct = ((degraded / total) * 100).toFixed(1)
  const tell = (key: string) => () => t(key, { pct, degraded, total })
  if (degraded / total > SEVERE_ABOVE_SHARE) return tell('scriptingUi.backtest.degradedSevere')
  return degraded > MINOR_ABOVE_BARS ? tell('scriptingUi.backtest.degradedMinor') : undefined
}
