/*
 * Writes out reference formulas for moving averages and related price lines, using the small
 * vocabulary of the notation module. Each entry pairs default parameters with a function from bars
 * to named series. Most are a single expression, in which missing values pass through as NaN and
 * leave the early bars empty. KAMA, MCGINLEY and MESA instead carry a value from bar to bar, so
 * their starting value matters.
 */
import {
  change,
  ema,
  fitLine,
  formula,
  from,
  hl2,
  hlc3,
  mean,
  minus,
  ohlc4,
  onlyIf,
  over,
  plus,
  ratio,
  recur,
  roll,
  scale,
  sma,
  strictEma,
  sum,
  weighted,
  wma,
  zip,
  type Series,
} from './notation.testing.ts'

/**
 * Names each line after its period: 5 and 10 give `ema5` and `ema10`. RAINBOW's defaults thus
 * yield `ema10` to `ema100` in steps of ten.
 */
const emaLines = (c: Series, periods: number[]) => Object.fromEntries(periods.map((p) => [`ema${p}`, strictEma(c, p)]))

/**
 * Entries built on `strictEma` stay empty when there are fewer bars than the period. T3 alone uses
 * the lenient `ema`, which starts a short series at its first value.
 */
export const AVERAGES = {
  MA: formula({}, ({ c }) => Object.fromEntries([5, 10, 20, 60].map((p) => [`ma${p}`, sma(c, p)]))),
  EMA: formula({}, ({ c }) => emaLines(c, [5, 10, 20, 60])),
  SMA: formula({ period: 20 }, ({ c }, { period }) => ({ sma: sma(c, period) })),
  WMA: formula({ period: 20 }, ({ c }, { period }) => ({ wma: wma(c, period) })),
  VWMA: formula({ period: 20 }, ({ c, v }, { period }) => ({
    vwma: ratio(
      sum(
        zip([c, v], (a, b) => a * b),
        period,
      ),
      sum(v, period),
    ),
  })),
  ALMA: formula({ period: 9, offset: 0.85, sigma: 6 }, ({ c }, { period, offset, sigma }) => ({
    alma: weighted(
      c,
      Array.from({ length: period }, (_, k) =>
        Math.exp(-((k - Math.floor(offset * (period - 1))) ** 2) / (2 * (period / sigma) ** 2)),
      ),
    ),
  })),
  DEMA: formula({ period: 20 }, ({ c }, { period }) => {
    const e1 = strictEma(c, period)
    // Twice the average minus the average of the average. For period 20 the second average exists
    // from bar 38, so 39 bars would give a value, but the whole line stays empty until there are
    // 40.
    return { dema: onlyIf(c.length >= 2 * period, minus(scale(e1, 2), strictEma(e1, period))) }
  }),
  TEMA: formula({ period: 20 }, ({ c }, { period }) => {
    const e1 = strictEma(c, period)
    const e2 = strictEma(e1, period)
    // Computes e3 + 3 * (e1 - e2). For period 20 the third average exists from bar 57, yet the
    // line stays empty below 60 bars.
    return { tema: onlyIf(c.length >= 3 * period, plus(strictEma(e2, period), minus(e1, e2), 3)) }
  }),
  HMA: formula({ period: 20 }, ({ c }, { period }) => ({
    hma: wma(
      minus(scale(wma(c, Math.max(1, Math.floor(period / 2))), 2), wma(c, period)),
      Math.round(Math.sqrt(period)),
    ),
  })),
  LSMA: formula({ period: 20 }, ({ c }, { period }) => ({ lsma: roll(c, period, (w) => fitLine(w).end) })),
  KAMA: formula({ period: 10, fast: 2, slow: 30 }, ({ c }, { period, fast, slow }) => {
    // Net movement divided by the path travelled: 1 for a straight run, near 0 for a zigzag. A
    // flat stretch would divide by zero and counts as 0.
    const efficiency = ratio(change(c, period).map(Math.abs), sum(change(c).map(Math.abs), period), 0)
    // With the defaults, efficiency 1 gives (2/3)² ≈ 0.444 and efficiency 0 gives (2/31)² ≈ 0.004,
    // so the line nearly stands still in a sideways market.
    const factor = efficiency.map((e) => (e * (2 / (fast + 1) - 2 / (slow + 1)) + 2 / (slow + 1)) ** 2)
    // `from` blanks the bars before `period - 1`, so the close of that bar is the seed. The next
    // bar is the first with a factor.
    const kama = recur(from(period - 1, c), (previous, close, i) =>
      i < period ? close : previous + factor[i]! * (close - previous),
    )
    return { kama: onlyIf(c.length > period, kama) }
  }),
  T3: formula({ period: 5, vFactor: 0.7 }, ({ c }, { period, vFactor: v }) => {
    // Applies `ema` the given number of times. With period 5 each pass costs four bars, so `e(6)`
    // normally starts at bar 24. With only 20 bars, the fourth pass leaves four values, and the
    // fifth and sixth start right there, at bar 16.
    const e = (times: number): Series => ema(times === 1 ? c : e(times - 1), period)
    // The four weights add up to 1, so a flat price is returned unchanged. For 0.7 they are
    // -0.343, 2.499, -6.069 and 4.913.
    return {
      t3: zip(
        [e(6), e(5), e(4), e(3)],
        (e6, e5, e4, e3) =>
          -(v ** 3) * e6 +
          (3 * v ** 2 + 3 * v ** 3) * e5 -
          (6 * v ** 2 + 3 * v + 3 * v ** 3) * e4 +
          (1 + 3 * v + v ** 3 + 3 * v ** 2) * e3,
      ),
    }
  }),
  MCGINLEY: formula({ period: 20 }, ({ c }, { period }) => ({
    mcginley: recur(c, (previous, close) =>
      previous ? previous + over(close - previous, period * (close / previous) ** 4, 0) : close,
    ),
  })),
  BBI: formula({ p1: 3, p2: 6, p3: 12, p4: 24 }, ({ c }, { p1, p2, p3, p4 }) => ({
    bbi: zip([sma(c, p1), sma(c, p2), sma(c, p3), sma(c, p4)], (...means) => mean(means)),
  })),
  VEGAS: formula({}, ({ c }) => emaLines(c, [12, 144, 169, 576, 676])),
  GMMA: formula({}, ({ c }) => emaLines(c, [3, 5, 8, 10, 12, 15, 30, 35, 40, 45, 50, 60])),
  RAINBOW: formula({ basePeriod: 10, count: 10 }, ({ c }, { basePeriod, count }) =>
    emaLines(
      c,
      Array.from({ length: count }, (_, k) => (k + 1) * basePeriod),
    ),
  ),
  MACROSS: formula({ fastPeriod: 9, slowPeriod: 21 }, ({ c }, p) => ({
    fast: sma(c, p.fastPeriod),
    slow: sma(c, p.slowPeriod),
  })),
  EMACROSS: formula({ fastPeriod: 9, slowPeriod: 21 }, ({ c }, p) => ({
    fast: strictEma(c, p.fastPeriod),
    slow: strictEma(c, p.slowPeriod),
  })),
  MAEMACROSS: formula({ maPeriod: 10, emaPeriod: 10 }, ({ c }, p) => ({
    ma: sma(c, p.maPeriod),
    ema: strictEma(c, p.emaPeriod),
  })),
  HAMMING: formula({ period: 20 }, ({ c }, { period }) => ({
    hamming: weighted(
      c,
      Array.from({ length: period }, (_, j) => 0.54 - 0.46 * Math.cos((2 * Math.PI * j) / (period - 1))),
    ),
  })),
  AVGPRICE: formula({}, (bars) => ({ avgPrice: ohlc4(bars) })),
  MEDPRICE: formula({}, (bars) => ({ medPrice: hl2(bars) })),
  TYPPRICE: formula({}, (bars) => ({ typPrice: hlc3(bars) })),
  TWAP: formula({ period: 20 }, (bars, { period }) => ({ twap: sma(hlc3(bars), period) })),
  MESA: formula({ fastLimit: 0.5, slowLimit: 0.05 }, (bars, { fastLimit, slowLimit }) => {
    const price = hl2(bars)
    const zeros = () => price.map(() => 0)
    // Zeros rather than NaN, because the filters read up to six bars back, and one NaN would
    // spread through the recursion to all later bars.
    const [smoothed, detrender, i1, q1] = [zeros(), zeros(), zeros(), zeros()]
    const [mama, fama] = [onlyIf(false, price), onlyIf(false, price)]
    let [period, phase, i2, q2, re, im, m, f] = [0, 0, 0, 0, 0, 0, 0, 0]
    for (let i = 6; i < price.length; i++) {
      // Reads `period` as the previous bar left it, so every call must come before `period` is
      // updated below. At period 20 the last factor is 2.04.
      const filter = (x: Series) =>
        (0.0962 * x[i]! + 0.5769 * x[i - 2]! - 0.5769 * x[i - 4]! - 0.0962 * x[i - 6]!) * (0.075 * period + 0.54)
      smoothed[i] = (4 * price[i]! + 3 * price[i - 1]! + 2 * price[i - 2]! + price[i - 3]!) / 10
      detrender[i] = filter(smoothed)
      q1[i] = filter(detrender)
      i1[i] = detrender[i - 3]!
      // The products below pair this bar's values with the previous bar's, so the old ones are
      // saved before being overwritten.
      const [i2Before, q2Before, phaseBefore] = [i2, q2, phase]
      i2 = 0.2 * (i1[i]! - filter(q1)) + 0.8 * i2
      q2 = 0.2 * (q1[i]! + filter(i1)) + 0.8 * q2
      re = 0.2 * (i2 * i2Before + q2 * q2Before) + 0.8 * re
      im = 0.2 * (i2 * q2Before - q2 * i2Before) + 0.8 * im
      // A full turn divided by the angle turned per bar gives the cycle in bars: an angle of π/4
      // means 8. A zero angle gives Infinity, which the next line bounds.
      const measured = im !== 0 || re !== 0 ? (2 * Math.PI) / Math.atan2(im, re) : 0
      // From period 20 the new value may move to between 13.4 and 30, and never leaves 6 to 50. On
      // the first pass the period is 0, and the lower bound lifts it to 6.
      const bounded = Math.min(50, Math.max(6, 0.67 * period, Math.min(measured, 1.5 * period)))
      period = Math.min(50, Math.max(6, 0.2 * bounded + 0.8 * period))
      phase = (Math.atan2(q1[i]!, i1[i]!) * 180) / Math.PI
      // The faster the phase falls, the smaller the step. With the defaults, a drop of 5 degrees
      // gives 0.1, a drop of 20 is held at 0.05, and a drop of at most 1 or a rise gives 0.5.
      const alpha = Math.max(slowLimit, Math.min(fastLimit, fastLimit / Math.max(1, phaseBefore - phase)))
      // Zero means not yet started, so both lines begin at the price of bar 6.
      if (m === 0) m = f = price[i]!
      mama[i] = m = alpha * price[i]! + (1 - alpha) * m
      // Follows the `m` just updated, at half its step.
      fama[i] = f = 0.5 * alpha * m + (1 - 0.5 * alpha) * f
    }
    return { mama, fama }
  }),
}
