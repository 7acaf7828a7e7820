/*
 * Turns a bar series into one smart-money result. After checking the input, it walks the bars once
 * through a swing and an internal `MarketStructure`, then reads their final state: events, blocks,
 * pivots and the last high and low. Gaps and equal levels are found separately from the same bars.
 * The display switches in the parameters decide which lists are filled, but `trend` is reported
 * regardless.
 */
import { normalizeSmcParams, type SmcParams } from '#packages/core/analysis/smcParams.ts'
import type { SmcPivot, SmcPremiumDiscountZone, SmcResult } from '#packages/core/analysis/SmcResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { runningAtr } from '#packages/core/indicators/series/prices.ts'
import { labelOf } from './labels.ts'
import { findEqualLevels, findFairValueGaps } from './liquidity.ts'
import { MarketStructure } from './MarketStructure.ts'

/**
 * A `swingLength` of 50 thus needs at least 60 bars.
 */
const BARS_BEYOND_SWING_LENGTH = 10
const VOLATILITY_ATR_PERIOD = 200

/**
 * The smart-money analysis: market structure on a swing and an internal level with its order blocks, open gaps, equal
 * highs and lows, and the range in which price now trades. It keeps nothing between calls. Too few bars, or a single
 * bar with a missing number, give the empty result.
 */
export class SmcCalculator {
  calculate(bars: BarColumns, givenParams?: Partial<SmcParams>): SmcResult {
    const params = normalizeSmcParams(givenParams)
    // A NaN has to be stopped here: comparisons with it are false, so the steps below would go on
    // and give wrong answers without failing.
    if (bars.length < params.swingLength + BARS_BEYOND_SWING_LENGTH || !areAllValid(bars)) return emptyResult()

    const averageRange = runningAtr(bars, VOLATILITY_ATR_PERIOD)
    const swing = new MarketStructure(bars, params, averageRange)
    const internal = new MarketStructure(bars, params, averageRange, swing)
    // At each bar the internal level compares its pivots with the swing level's last high and low.
    // In the other order it would see those of the bar before, and could report a break that
    // belongs to the swing level.
    for (let i = 0; i < bars.length; i++) {
      swing.step(i)
      internal.step(i)
    }

    const { trend } = swing
    const top = trailExtreme(swing.lastHigh, bars, params)
    const bottom = trailExtreme(swing.lastLow, bars, params)
    // Zero matches neither side below, so all four strong and weak ends become null. With a trend
    // of 1 the bottom is the strong end and the top the weak one; with -1 it is the reverse.
    const shownTrend = params.showStrongWeakHL ? trend : 0
    // The limit applies to each level by itself. The clamp matters when there are fewer blocks
    // than allowed: with 3 blocks and a limit of 5, `slice(-2)` would lose the oldest.
    const newestBlocks = ({ orderBlocks }: MarketStructure) =>
      orderBlocks.slice(Math.max(0, orderBlocks.length - params.orderBlockCount))
    return {
      structures: [
        ...(params.showSwingStructure ? swing.events : []),
        ...(params.showInternalStructure ? internal.events : []),
      ].sort((a, b) => a.endIndex - b.endIndex || a.startIndex - b.startIndex),
      orderBlocks: [...newestBlocks(swing), ...newestBlocks(internal)].sort((a, b) => a.startIndex - b.startIndex),
      fairValueGaps: params.showFVG ? findFairValueGaps(bars, params) : [],
      equalHLs: params.showEqualHL ? findEqualLevels(bars, params) : [],
      swingPoints: (params.showSwingPoints ? [...swing.pivots, ...internal.pivots] : [])
        .map((pivot) => ({ ...pivot, broken: false }))
        .sort((a, b) => a.confirmedIndex - b.confirmedIndex || a.index - b.index),
      premiumDiscountZone: params.showPremiumDiscount && trend !== 0 ? zoneOf(top, bottom, swing, bars) : null,
      trend,
      strongHigh: shownTrend === -1 ? top : null,
      weakHigh: shownTrend === 1 ? top : null,
      strongLow: shownTrend === 1 ? bottom : null,
      weakLow: shownTrend === -1 ? bottom : null,
    }
  }
}

/**
 * Builds new arrays at each call, so that no two results share them.
 */
function emptyResult(): SmcResult {
  return {
    structures: [],
    orderBlocks: [],
    fairValueGaps: [],
    equalHLs: [],
    swingPoints: [],
    premiumDiscountZone: null,
    trend: 0,
    strongHigh: null,
    weakHigh: null,
    strongLow: null,
    weakLow: null,
  }
}

/**
 * Volume is not looked at, so a missing volume does not empty the result. Infinite values count as
 * invalid, like NaN.
 */
function areAllValid({ time, open, high, low, close }: BarColumns): boolean {
  return [time, open, high, low, close].every((column) => column.every(Number.isFinite))
}

/** Returns one end of the trailing range: the last swing pivot, or the bar that has gone furthest beyond it since. */
function trailExtreme(pivot: SmcPivot | undefined, bars: BarColumns, params: SmcParams): SmcPivot | null {
  if (!pivot) return null
  const { bias } = pivot
  // A high pivot has the bias -1, since price is expected to turn down from it.
  const prices = bias === -1 ? bars.high : bars.low
  let { index, confirmedIndex } = pivot
  // The bars between the pivot and its confirmation did not reach its price, so the search can
  // begin at the confirming bar. With a high of 100 and a later bar at 103, -103 < -100 moves the
  // end to that bar. An equal price keeps the earlier bar.
  for (let i = pivot.confirmedIndex; i < bars.length; i++) {
    if (bias * prices[i]! < bias * prices[index]!) index = confirmedIndex = i
  }
  // The end is named as the extreme of the range, whatever type the pivot itself had.
  const type = bias === -1 ? 'HH' : 'LL'
  const label = labelOf(type, params)
  return { ...pivot, index, confirmedIndex, time: bars.time[index]!, price: prices[index]!, type, label }
}

function zoneOf(
  top: SmcPivot | null,
  bottom: SmcPivot | null,
  swing: MarketStructure,
  bars: BarColumns,
): SmcPremiumDiscountZone | null {
  if (!top || !bottom || top.price <= bottom.price) return null
  // Ends at 110 and 100 put the equilibrium at 105. A swing pivot must exist here, because both
  // ends were derived from one.
  return {
    top: top.price,
    bottom: bottom.price,
    equilibrium: (top.price + bottom.price) / 2,
    startIndex: swing.pivots.at(-1)!.index,
    endIndex: bars.length - 1,
  }
}
