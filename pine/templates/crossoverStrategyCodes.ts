/*
 * Builds Pine strategies that trade when one series crosses another, or when a trend direction
 * flips. Each constant gives `strategyCode` a callback that receives `say` and returns the parts
 * of a script: a title, a body that computes the series, the entry and exit conditions, the
 * markers and sometimes a drawing. The parts are joined only by variable names inside strings, so
 * a name declared in `body` must match the one handed to `crossing` or `signTint`; TypeScript
 * can't catch a mismatch.
 */
import { crossing, signTint, strategyCode } from './strategySkeleton.ts'
import { colorNote, tints, type Say } from './templateCode.ts'

/**
 * Takes only the markers from `crossing`, because both conditions here also need `isValid`. With 9
 * and 21 it is true; with 21 and 9 neither condition can hold and the background stays blank.
 * Equal averages get the down tint.
 */
export const maCrossover = strategyCode((say) => ({
  title: say('均线交叉策略', 'Moving Average Crossover Strategy'),
  isOnPriceChart: true,
  body: `fastLength = input.int(9, "${say('快线周期', 'Fast length')}", minval=2)
slowLength = input.int(21, "${say('慢线周期', 'Slow length')}", minval=2)

// ${say('快线周期必须小于慢线周期，否则不交易', 'Nothing is traded unless the fast length is the shorter one')}
isValid = fastLength < slowLength
fast = ta.ema(close, fastLength)
slow = ta.ema(close, slowLength)
crossedUp = ta.crossover(fast, slow)
crossedDown = ta.crossunder(fast, slow)`,
  entry: 'isValid and crossedUp',
  exit: 'isValid and crossedDown',
  markers: crossing(say, 'fast', 'slow').markers,
  drawing: `plot(fast, "${say('快线', 'Fast MA')}", color=color.red, linewidth=2)
plot(slow, "${say('慢线', 'Slow MA')}", color=color.blue, linewidth=2)
${colorNote(say)}
bgcolor(not isValid or na(fast) or na(slow) ? na : fast > slow ? ${tints(94).up} : ${tints(94).down})`,
}))

/**
 * The two levels are only drawn. `crossing` receives just `k` and `d`, so a cross at 50 counts as
 * much as one at 15. The input bounds let the levels meet at 50 but never swap.
 */
export const stochasticCrossover = strategyCode((say) => ({
  title: say('Stochastic 随机振荡器策略', 'Stochastic Oscillator Strategy'),
  body: `${stochasticInputs(say, 14)}
oversold = input.int(20, "${say('超卖参考线', 'Oversold reference level')}", minval=5, maxval=50)
overbought = input.int(80, "${say('超买参考线', 'Overbought reference level')}", minval=50, maxval=95)

k = ta.sma(ta.stoch(close, high, low, kLength), kSmoothing)
d = ta.sma(k, dSmoothing)`,
  ...crossing(say, 'k', 'd'),
  drawing: `plot(k, "%K", color=color.blue, linewidth=2)
plot(d, "%D", color=color.orange, linewidth=2)
hline(overbought, "${say('超买', 'Overbought')}", color=color.new(color.gray, 40), linestyle=hline.style_dashed)
hline(oversold, "${say('超卖', 'Oversold')}", color=color.new(color.gray, 40), linestyle=hline.style_dashed)`,
}))

/**
 * `ta.macd` returns three values, so the tuple has to name `histogram` too, although only the two
 * lines are compared.
 */
export const macd = strategyCode((say) => ({
  title: say('MACD 信号交叉策略', 'MACD Signal Crossover Strategy'),
  isOnPriceChart: true,
  body: `fastLength = input.int(12, "${say('快线周期', 'Fast length')}", minval=1)
slowLength = input.int(26, "${say('慢线周期', 'Slow length')}", minval=1)
signalLength = input.int(9, "${say('信号线周期', 'Signal length')}", minval=1)

[macdLine, signalLine, histogram] = ta.macd(close, fastLength, slowLength, signalLength)`,
  ...crossing(say, 'macdLine', 'signalLine'),
}))

/**
 * Entry needs the step from 1 to -1, so a lasting -1 doesn't signal again. On the first bar
 * `direction[1]` is na, both comparisons fail and nothing fires. The markers are written out
 * because no two series cross here.
 */
export const superTrend = strategyCode((say) => ({
  title: say('SuperTrend 趋势策略', 'SuperTrend Trend Strategy'),
  isOnPriceChart: true,
  body: `atrLength = input.int(10, "${say('ATR 周期', 'ATR length')}", minval=1)
factor = input.float(3.0, "${say('因子', 'Factor')}", minval=0.5, step=0.1)

// ${say('方向为 -1 表示上升趋势，1 表示下降趋势', 'The direction is -1 in an uptrend and 1 in a downtrend')}
[trendLine, direction] = ta.supertrend(factor, atrLength)`,
  entry: 'direction < 0 and direction[1] >= 0',
  exit: 'direction > 0 and direction[1] <= 0',
  markers: {
    entry: [say('金叉信号', 'Bullish flip signal'), say('金', 'Up')],
    exit: [say('死叉信号', 'Bearish flip signal'), say('死', 'Dn')],
  },
}))

export const kdj = strategyCode((say) => ({
  title: say('KDJ 金叉死叉策略', 'KDJ Golden/Death Cross Strategy'),
  body: `${stochasticInputs(say, 9)}

[k, d, j] = ta.kdj(close, high, low, kLength, kSmoothing, dSmoothing)`,
  ...crossing(say, 'k', 'd'),
}))

export const obv = strategyCode((say) => ({
  title: say('OBV 能量潮策略', 'OBV On-Balance Volume Strategy'),
  body: `signalLength = input.int(20, "${say('信号线周期', 'Signal length')}", minval=2)

obv = ta.obv
signal = ta.sma(obv, signalLength)`,
  ...crossing(say, 'obv', 'signal'),
  drawing: signTint(say, 'obv', 'signal'),
}))

/**
 * The change is a percentage of the previous value: from 50 to 50.5 gives 1. A previous value of 0
 * gives 0, which avoids dividing by it.
 */
export const trix = strategyCode((say) => ({
  title: say('TRIX 三重指数策略', 'TRIX Triple Exponential Strategy'),
  body: `length = input.int(15, "${say('TRIX 周期', 'TRIX length')}", minval=2)
signalLength = input.int(9, "${say('信号线周期', 'Signal length')}", minval=1)

// ${say('三重均线尚未形成时 TRIX 为空，因此预热期不会交易', 'TRIX is empty until the triple average exists, so nothing is traded during the warm-up')}
triple = ta.ema(ta.ema(ta.ema(close, length), length), length)
trix = na(triple[1]) ? na : triple[1] != 0 ? (triple - triple[1]) / triple[1] * 100 : 0
signal = ta.sma(trix, signalLength)`,
  ...crossing(say, 'trix', 'signal'),
  drawing: signTint(say, 'trix', 'signal'),
}))

/**
 * `acceleration` serves as both the start and the increment: with the defaults the factor goes
 * 0.02, 0.04 and so on, and stops at 0.2.
 */
export const sar = strategyCode((say) => ({
  title: say('SAR 抛物线策略', 'SAR Parabolic Strategy'),
  isOnPriceChart: true,
  body: `acceleration = input.float(0.02, "${say('加速步长 step', 'Acceleration step')}", minval=0.01, step=0.01)
maximum = input.float(0.2, "${say('最大加速因子 max', 'Max acceleration')}", minval=0.1, step=0.01)

sar = ta.sar(acceleration, acceleration, maximum)`,
  ...crossing(say, 'close', 'sar'),
}))

/**
 * Declares `kLength`, `kSmoothing` and `dSmoothing`, which the bodies of both callers read by
 * these names. The text ends without a line break, so the caller adds its own.
 */
function stochasticInputs(say: Say, length: number): string {
  return `kLength = input.int(${length}, "${say('%K 周期', '%K length')}", minval=1)
kSmoothing = input.int(3, "${say('%K 平滑', '%K smoothing')}", minval=1)
dSmoothing = input.int(3, "${say('%D 平滑', '%D smoothing')}", minval=1)`
}
