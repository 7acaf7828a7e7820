/*
 * Turns one bar into the finished texts of the information panel: header lines, label and value
 * rows, and the flag that picks the direction colour. `describeBar` builds the rows that are
 * present for any bar and appends those of `activityRows`, which leaves out a row when its figure
 * is missing or not usable. Both only read the context and draw nothing, so the panel can measure
 * and place the result as plain strings.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatAverageTradeText, formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatPercent2 } from '#app/i18n/numbers/percent.ts'
import { barTimeReaderOf } from '#chart/engine/axes/time/BarTimeReader.ts'
import { blindTimeLabel } from '#chart/engine/axes/time/trainingBlind.ts'
import { instrumentOf } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { barChange } from '#chart/engine/legend/readouts/barReadouts.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { headerLines } from './barTimeTexts.ts'
import { lookupDailyBasicForBar } from './dailyBasic.ts'

interface InfoRow {
  label: string
  value: string
  /** True when the value is coloured by the bar's direction. */
  isChange?: boolean
}

/** The texts that the information panel shows for a bar. */
export interface BarDescription {
  header: string[]
  rows: InfoRow[]
  isUp: boolean
}

/**
 * A non-empty blind label replaces the whole header, so the bar's real time does not appear beside
 * it.
 */
export function describeBar(context: PassContext, bar: Candle, previous: Candle | undefined): BarDescription {
  const { open, high, low, close } = bar
  const { isUp, amount, percent } = barChange(context, bar, previous)
  const blindLabel = blindTimeLabel(context, bar.time)
  // Where the close lies between low and high, in percent: low 10, high 20 and close 18 give 80. A
  // bar with high equal to low would divide zero by zero, so it counts as the middle, 50.
  const rangePosition = high === low ? 50 : ((close - low) / (high - low)) * 100
  return {
    header: blindLabel ? [blindLabel] : headerLines(barTimeReaderOf(context), bar.time),
    isUp,
    rows: [
      { label: t('renderUi.chart.ohlcOpen'), value: formatPrice(context, open) },
      { label: t('renderUi.chart.ohlcHigh'), value: formatPrice(context, high) },
      { label: t('renderUi.chart.ohlcLow'), value: formatPrice(context, low) },
      { label: t('renderUi.chart.ohlcClose'), value: formatPrice(context, close) },
      { label: t('renderUi.chart.change'), value: `${amount} (${percent})`, isChange: true },
      { label: t('renderUi.chart.amplitude'), value: low > 0 ? formatPercent2(((high - low) / low) * 100) : '-' },
      { label: t('renderUi.chart.rangePosition'), value: `${rangePosition.toFixed(1)}%` },
      ...activityRows(context, bar),
    ],
  }
}

/**
 * The order of the calls to `add` is the order on screen. Without any usable figure the list is
 * empty and the panel ends with the range position.
 */
function activityRows(context: PassContext, bar: Candle): InfoRow[] {
  const { currentMarket: market, currentSymbolCode: symbolCode, viewport } = context
  // The empty object makes both figures fall back to 0, which hides volume, turnover and average
  // trade together. The trade count is read from the bar itself, so it can still show.
  const { volume = 0, turnover = 0 } = hasNoCentralizedVolume({ symbolCode }) ? {} : bar
  const { tradeCount = 0 } = bar
  // In replay the lookup also gets the time of the last bar already revealed, as the limit of what
  // may be known. A lookup without a result leaves both ratios undefined, and their rows drop out
  // below.
  const { turnoverRate, volumeRatio } =
    lookupDailyBasicForBar(context.dailyBasicIndex, {
      instrument: instrumentOf(context),
      timeframe: context.currentTimeframe,
      barTime: bar.time,
      knowledgeTime: context.isReplay ? viewport.getAllCandles().time[lastKnownIndex(viewport)] : undefined,
    }) ?? {}

  const rows: InfoRow[] = []
  const add = (label: string, value: string) => rows.push({ label, value })
  if (volume > 0) add(t('renderUi.chart.volume'), formatVolumeByAsset(volume, market, symbolCode))
  if (turnover > 0) add(t('renderUi.chart.turnover'), formatTurnoverText(turnover))
  if (isFiniteNumber(turnoverRate)) add(t('renderUi.chart.turnoverRate'), formatPercent2(turnoverRate))
  if (isFiniteNumber(volumeRatio)) add(t('renderUi.chart.volumeRatio'), volumeRatio.toFixed(2))
  if (tradeCount > 0) add(t('renderUi.chart.tradeCount'), formatCount(tradeCount))
  // Both parts must be positive, which also rules out a division by zero: a turnover of 5000 over
  // 20 trades gives 250.
  if (tradeCount > 0 && turnover > 0) add(t('renderUi.chart.avgTrade'), formatAverageTradeText(turnover / tradeCount))
  return rows
}
