/*
 * Builds Pine strategies around a single oscillator. Those with levels trade when the series comes
 * back out of an outer zone; the others trade when it crosses zero. The helpers at the end write
 * the conditions, markers and tints from the series' name, passed as text. A body used with
 * `leavingZones` or `zoneTint` must itself declare `oversold` and `overbought`.
 */
import { crossing, signTint, strategyCode } from './strategySkeleton.ts'
import { colorNote, tints, type Say } from './templateCode.ts'

export const rsi = strategyCode((say) => ({
  title: say('RSI 超买超卖策略', 'RSI Overbought/Oversold Strategy'),
  body: `length = input.int(14, "${say('RSI 周期', 'RSI length')}", minval=2)
overbought = input.int(70, "${say('超买线', 'Overbought level')}", minval=50, maxval=95)
oversold = input.int(30, "${say('超卖线', 'Oversold level')}", minval=5, maxval=50)

rsi = ta.rsi(close, length)`,
  ...leavingZones(say, 'rsi'),
}))

export const cci = strategyCode((say) => ({
  title: say('CCI 超买超卖策略', 'CCI Overbought/Oversold Strategy'),
  body: `length = input.int(20, "${say('CCI 周期', 'CCI length')}", minval=2)
overbought = input.int(100, "${say('超买线', 'Overbought level')}", minval=50)
oversold = input.int(-100, "${say('超卖线', 'Oversold level')}", maxval=-50)

cci = ta.cci(hlc3, length)`,
  ...leavingZones(say, 'cci'),
  drawing: zoneTint(say, 'cci'),
}))

/**
 * The scale runs from 0 at the top of the range to -100 at the bottom: a high of 110, low of 100
 * and close of 108 give -20. A flat range gives na instead of a division by zero.
 */
export const williamsR = strategyCode((say) => ({
  title: say('WR 威廉指标策略', 'WR Williams %R Strategy'),
  body: `length = input.int(14, "${say('WR 周期', 'WR length')}", minval=2)
overbought = input.int(-20, "${say('超买线', 'Overbought level')}", minval=-100, maxval=0)
oversold = input.int(-80, "${say('超卖线', 'Oversold level')}", minval=-100, maxval=0)

highest = ta.highest(high, length)
lowest = ta.lowest(low, length)
wr = highest - lowest > 0 ? (highest - close) / (highest - lowest) * -100 : na`,
  ...leavingZones(say, 'wr'),
  drawing: zoneTint(say, 'wr'),
}))

/**
 * A close of 106 over an average of 100 gives 6, exactly the default upper level. The input bounds
 * keep the two levels on opposite sides of zero.
 */
export const bias = strategyCode((say) => ({
  title: say('BIAS 乖离率策略', 'BIAS Deviation Strategy'),
  body: `length = input.int(6, "${say('均线周期', 'MA length')}", minval=2)
overbought = input.float(6.0, "${say('超买乖离%', 'Overbought deviation %')}", minval=1, step=0.5)
oversold = input.float(-6.0, "${say('超卖乖离%', 'Oversold deviation %')}", maxval=-1, step=0.5)

average = ta.sma(close, length)
bias = (close - average) / average * 100`,
  ...leavingZones(say, 'bias'),
  drawing: zoneTint(say, 'bias'),
}))

/**
 * The share of bars that closed higher: 9 of 12 gives 75. An unchanged close counts as 0.
 */
export const psy = strategyCode((say) => ({
  title: say('PSY 心理线策略', 'PSY Psychological Line Strategy'),
  body: `length = input.int(12, "${say('PSY 周期', 'PSY length')}", minval=2)
overbought = input.int(75, "${say('超买线', 'Overbought level')}", minval=55, maxval=95)
oversold = input.int(25, "${say('超卖线', 'Oversold level')}", minval=5, maxval=45)

psy = ta.sma(close > close[1] ? 1 : 0, length) * 100`,
  ...leavingZones(say, 'psy'),
}))

export const roc = strategyCode((say) => ({
  title: say('ROC 变动率策略', 'ROC Rate of Change Strategy'),
  body: `length = input.int(12, "${say('ROC 周期', 'ROC length')}", minval=1)

roc = ta.roc(close, length)`,
  ...crossingZero(say, 'roc'),
}))

/**
 * `isSkipped` rules out the first bar and every zero divisor. A price sum going from 198 to 200,
 * half the average volume and 1.5 times the average range give 1 * 2 * 1.5 = 3.
 */
export const emv = strategyCode((say) => ({
  title: say('EMV 简易波动策略', 'EMV Ease of Movement Strategy'),
  body: `length = input.int(14, "${say('EMV 周期', 'EMV length')}", minval=1)

priceSum = high + low
barRange = high - low
averageRange = ta.sma(barRange, length)
averageVolume = ta.sma(volume, length)
isSkipped = na(priceSum[1]) or priceSum == 0 or volume == 0 or na(averageRange) or averageRange == 0 or na(averageVolume)
raw = isSkipped ? na : (priceSum - priceSum[1]) / priceSum * 100 * (averageVolume / volume) * (barRange / averageRange)
emv = ta.sma(raw, length)`,
  ...crossingZero(say, 'emv'),
}))

/**
 * Waits for the return from a zone, not the move into it: with levels of 30 and 70, going from 28
 * to 31 enters and from 72 to 69 exits.
 */
function leavingZones(say: Say, series: string): ReturnType<typeof crossing> {
  return {
    entry: `ta.crossover(${series}, oversold)`,
    exit: `ta.crossunder(${series}, overbought)`,
    markers: {
      entry: [say('超卖回升', 'Oversold recovery'), say('回升', 'Up')],
      exit: [say('超买回落', 'Overbought reversal'), say('回落', 'Dn')],
    },
  }
}

/**
 * Passes '0' as the second series. `markers` must come after the spread, so that the zero-axis
 * labels replace those from `crossing`.
 */
function crossingZero(say: Say, series: string): ReturnType<typeof crossing> & { drawing: string } {
  return {
    ...crossing(say, series, '0'),
    markers: {
      entry: [say('上穿零轴', 'Cross above zero'), say('上', 'Up')],
      exit: [say('下穿零轴', 'Cross below zero'), say('下', 'Dn')],
    },
    drawing: signTint(say, series, '0'),
  }
}

/**
 * Values between the levels, or equal to one, get no tint. `force_overlay` puts the tint on the
 * main chart even when the script has its own pane.
 */
function zoneTint(say: Say, series: string): string {
  const { up, down } = tints(90)
  return `${colorNote(say)}\nbgcolor(${series} > overbought ? ${up} : ${series} < oversold ? ${down} : na, force_overlay=true)`
}
