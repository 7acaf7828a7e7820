/*
 * Computes reference values for volatility bands, channels, stops and pivots, each written as a
 * formula over whole series. An entry of the exported table pairs default parameters with a
 * function that turns the bars into named output series. Data runs from the bars through the
 * shared notation helpers, then through the small builders at the top, which several entries
 * reuse. Those builders are pure expressions; the zigzag is the one entry that walks the bars with
 * changing state, and that state lives inside the call.
 */
import {
  ago,
  atr,
  change,
  cumulate,
  deviation,
  ema,
  fitLine,
  formula,
  from,
  highest,
  hlc3,
  last,
  lowest,
  mean,
  midpoint,
  minus,
  onlyIf,
  orZero,
  over,
  percent,
  plus,
  present,
  rateOfChange,
  ratio,
  recur,
  roll,
  scale,
  sma,
  stdev,
  strictEma,
  sum,
  total,
  trueRange,
  wilder,
  zip,
  type Bars,
  type Series,
} from './notation.testing.ts'

/**
 * Both edges lie equally far from the middle because the lower one adds the width with a negated
 * factor: middle 100, width 3 and times 2 give 106 and 94.
 */
const bands = (middle: Series, width: Series, times: number) => ({
  upper: plus(middle, width, times),
  lower: plus(middle, width, -times),
})
const bollinger = (c: Series, p: { period: number; stdDev: number }) => ({
  middle: sma(c, p.period),
  ...bands(sma(c, p.period), stdev(c, p.period), p.stdDev),
})
/**
 * A close that is zero, negative or NaN fails the comparison and yields NaN, so callers either
 * drop those bars with `present` or count them as 0 with `orZero`.
 */
const logReturns = (c: Series) =>
  zip([ago(c), c], (before, now) => (before > 0 && now > 0 ? Math.log(now / before) : NaN))
const firstStops = (bars: Bars, { period, multiplier }: { period: number; multiplier: number }) => ({
  longStop: plus(highest(bars.h, period), atr(bars, period), -multiplier),
  shortStop: plus(lowest(bars.l, period), atr(bars, period), multiplier),
})

export const VOLATILITY = {
  BOLL: formula({ period: 20, stdDev: 2 }, ({ c }, p) => bollinger(c, p)),
  BBW: formula({ period: 20, stdDev: 2 }, ({ c }, p) => ({
    bbw: percent(scale(stdev(c, p.period), 2 * p.stdDev), sma(c, p.period)),
  })),
  BBP: formula({ period: 20, stdDev: 2 }, ({ c }, p) => {
    const { upper, lower } = bollinger(c, p)
    // Places the close between the edges: 104 between 94 and 106 gives 10 / 12, about 0.83. Values
    // outside 0 to 1 mean a close beyond a band, and 0.5 stands in when the bands have no width.
    return { bbp: ratio(minus(c, lower), minus(upper, lower), 0.5) }
  }),
  ATR: formula({ period: 14 }, (bars, { period }) => ({ atr: atr(bars, period) })),
  KELTNER: formula({ period: 20, multiplier: 1.5 }, (bars, { period, multiplier }) => {
    const middle = strictEma(bars.c, period)
    const { upper, lower } = bands(middle, wilder(trueRange(bars), period), multiplier)
    return { upper, middle, lower }
  }),
  ENVELOPE: formula({ period: 20, percent: 2.5 }, ({ c }, p) =>
    bands(sma(c, p.period), sma(c, p.period), p.percent / 100),
  ),
  MAC: formula({ period: 20, offset: 2 }, ({ c }, { period, offset }) => {
    const mid = sma(c, period)
    return { upper: scale(mid, 1 + offset / 100), mid, lower: scale(mid, 1 - offset / 100) }
  }),
  PRICECHANNEL: formula({ period: 20 }, (bars, { period }) => ({
    upper: highest(bars.h, period),
    mid: midpoint(bars, period),
    lower: lowest(bars.l, period),
  })),
  DONCHIAN: formula({ period: 20 }, (bars, { period }) => ({
    upper: highest(bars.h, period),
    middle: midpoint(bars, period),
    lower: lowest(bars.l, period),
  })),
  STARC: formula({ period: 15, multiplier: 1.33 }, (bars, { period, multiplier }) => {
    const mid = from(period, sma(bars.c, period))
    const { upper, lower } = bands(mid, atr(bars, period), multiplier)
    return { upper, mid, lower }
  }),
  CHANDELIER: formula({ period: 22, multiplier: 3 }, firstStops),
  CHANDEKROLL: formula({ period: 10, multiplier: 1, stopLen: 9 }, (bars, p) => {
    // Second pass over the first stops, taking the highest long stop and the lowest short stop of
    // the last `stopLen` bars. With the defaults it starts at index 17, where the nine stops from
    // index 9 on fill the window.
    const extreme = (x: Series, pick: typeof Math.max) =>
      recur(from(p.period + p.stopLen - 2, x), (_, __, i) => pick(...present(last(x, i, p.stopLen))))
    const { longStop, shortStop } = firstStops(bars, p)
    return { longStop: extreme(longStop, Math.max), shortStop: extreme(shortStop, Math.min) }
  }),
  LINEARREG: formula({ period: 20, stdDev: 2 }, ({ c }, { period, stdDev }) => {
    const mid = roll(c, period, (w) => fitLine(w).end)
    const { upper, lower } = bands(
      mid,
      roll(c, period, (w) => Math.sqrt(fitLine(w).squaredError / period)),
      stdDev,
    )
    return { upper, mid, lower }
  }),
  STDERRBANDS: formula({ period: 20, multiplier: 2 }, ({ c }, { period, multiplier }) => {
    const mid = roll(c, period, (w) => fitLine(w).end)
    // Dividing by `period - 2` allows for the slope and intercept taken from the same closes. A
    // squared error of 72 over 20 bars gives a width of 2, against about 1.9 with LINEARREG's
    // division by 20. The period must exceed 2.
    return {
      mid,
      ...bands(
        mid,
        roll(c, period, (w) => Math.sqrt(fitLine(w).squaredError / (period - 2))),
        multiplier,
      ),
    }
  }),
  WEEKHIGHLOW: formula({ period: 252 }, ({ h, l }, { period }) => ({
    high52: highest(h, period),
    low52: lowest(l, period),
  })),
  NADARAYA: formula({ bandwidth: 8, multiplier: 3 }, (bars, { bandwidth, multiplier }) => {
    // Each bar is smoothed with bars on both sides of it, so a new bar also changes earlier
    // values. The weight falls to about 0.61 at one bandwidth's distance and is cut to 0 beyond
    // the larger of 100 bars and 8 bandwidths.
    const nw = bars.c.map((_, h) => {
      const weights = bars.c.map((_, p) =>
        Math.abs(h - p) <= Math.max(8 * bandwidth, 100) ? Math.exp(-0.5 * ((h - p) / bandwidth) ** 2) : 0,
      )
      return total(weights.map((weight, p) => weight * bars.c[p]!)) / total(weights)
    })
    return { nw, ...bands(nw, atr(bars, Math.max(14, Math.round(bandwidth))), multiplier) }
  }),
  STDDEV: formula({ period: 20 }, ({ c }, { period }) => ({ stddev: stdev(c, period) })),
  ZSCORE: formula({ period: 20 }, ({ c }, { period }) => ({
    zscore: ratio(minus(c, sma(c, period)), stdev(c, period), 0),
  })),
  HISTVOL: formula({ period: 20 }, ({ c }, { period }) => ({
    hv: roll(c, period + 1, (w) => {
      const returns = present(logReturns(w))
      // The factor n / (n - 1) corrects the variance for a small sample, and fewer than two
      // returns would make it divide by zero. Twenty returns with a deviation of 0.01 give about
      // 16.29.
      return returns.length < 2
        ? NaN
        : 100 * deviation(returns) * Math.sqrt((252 * returns.length) / (returns.length - 1))
    }),
  })),
  CHAIKINVOL: formula({ period: 10, rocPeriod: 10 }, ({ h, l }, p) => ({
    cv: rateOfChange(ema(minus(h, l), p.period), p.rocPeriod),
  })),
  MASSINDEX: formula({ period: 25 }, ({ h, l }, { period }) => ({
    mass: sum(ratio(ema(minus(h, l), 9), ema(ema(minus(h, l), 9), 9)), period),
  })),
  HURST: formula({ period: 100 }, ({ c }, { period }) => ({
    hurst: roll(c, period, (w) => {
      const returns = present(logReturns(w))
      if (returns.length < 4) return NaN
      const average = mean(returns)
      // Taking the average off first makes the walk end where it began, so its range measures
      // swings and not drift. A range of 10 deviations over 99 returns gives ln 10 / ln 99, about
      // 0.50. Flat closes have no range and also report 0.5, which avoids the logarithm of 0.
      const walk = cumulate(returns.map((value) => value - average))
      const rescaled = over(Math.max(...walk) - Math.min(...walk), deviation(returns), 0)
      return rescaled > 0 ? Math.log(rescaled) / Math.log(returns.length) : 0.5
    }),
  })),
  PIVOT: formula({}, (bars) => {
    const [pp, h, l] = [ago(hlc3(bars)), ago(bars.h), ago(bars.l)]
    // The levels come from the bar before. A high of 110, low of 100 and close of 105 give a pivot
    // of 105, resistances 110, 115 and 120, and supports 100, 95 and 90.
    return {
      pp,
      r1: minus(scale(pp, 2), l),
      r2: plus(pp, minus(h, l)),
      r3: plus(h, minus(pp, l), 2),
      s1: minus(scale(pp, 2), h),
      s2: minus(pp, minus(h, l)),
      s3: plus(l, minus(h, pp), -2),
    }
  }),
  ZIGZAG: formula({ deviation: 5 }, ({ h, l, c }, p) => {
    const zigzag = onlyIf(false, c)
    if (c.length < 2) return { zigzag }
    let [isRising, extreme, bar] = [c[1]! >= c[0]!, c[0]!, 0]
    zigzag[0] = extreme
    for (let i = 1; i < c.length; i++) {
      // The extreme is extended before the reversal test, so the test measures from this bar's own
      // high or low. In a rising leg with an extreme of 100 and a deviation of 5, a low under 95
      // ends the leg.
      if (isRising ? h[i]! > extreme : l[i]! < extreme) [extreme, bar] = [(isRising ? h : l)[i]!, i]
      if (isRising ? l[i]! < extreme * (1 - p.deviation / 100) : h[i]! > extreme * (1 + p.deviation / 100)) {
        // The turn is written on the bar of the extreme, which can lie well before the bar that
        // confirms it.
        zigzag[bar] = extreme
        isRising = !isRising
        extreme = (isRising ? h : l)[i]!
        bar = i
      }
    }
    // The last extreme is written without confirmation, so later bars may move it.
    zigzag[bar] = extreme
    return { zigzag }
  }),
  FRACTAL: formula({ period: 5 }, ({ h, l }, { period }) => {
    const w = Math.floor(period / 2)
    const peaks = (x: Series) =>
      x.map((value, i) => (last(x, i + w, 2 * w + 1).every((other, k) => k === w || other < value) ? value : NaN))
    // Lows are found as peaks of the negated series. The comparison is strict, so two equal lows
    // within one window make no fractal.
    return { upFractal: peaks(h), downFractal: scale(peaks(scale(l, -1)), -1) }
  }),
  CHOPZONE: formula({ period: 30, emaPeriod: 34 }, (bars, p) => ({
    chopZone: zip(
      [change(ema(bars.c, p.emaPeriod)), hlc3(bars), highest(bars.h, p.period), lowest(bars.l, p.period)],
      (rise, price, high, low) => {
        const g = over(-rise, price) * over(25, high - low) * low
        // The arccosine gives only the size of the angle, so the sign is put back here: g = 1
        // becomes -45. With positive prices a falling average makes g positive, hence a negative
        // angle.
        return Math.round((180 * Math.acos(1 / Math.sqrt(1 + g * g))) / Math.PI) * (g > 0 ? -1 : 1)
      },
    ),
  })),
  TRENDSTRENGTH: formula({ period: 20 }, ({ o, c }, { period }) => ({
    tsi: from(
      period,
      roll(minus(c, o), period, (w) => (100 * w.filter((body) => body > 0).length) / period),
    ),
  })),
  RELVOLIDX: formula({ period: 10, smoothPeriod: 14 }, ({ c }, p) => {
    // `move > 0` is evaluated before `=== isUp`, so an unchanged close counts on the down side.
    const side = (isUp: boolean) =>
      wilder(
        zip([from(p.period, change(c)), stdev(c, p.period)], (move, spread) => (move > 0 === isUp ? spread : 0)),
        p.smoothPeriod,
      )
    return { rvi: percent(side(true), plus(side(true), side(false)), 50) }
  }),
  ULCER: formula({ period: 14 }, ({ c }, { period }) => ({
    ulcer: sma(
      percent(minus(c, highest(c, period)), highest(c, period), 0).map((drawdown) => drawdown ** 2),
      period,
    ).map(Math.sqrt),
  })),
  AUTOFIB: formula({ lookback: 100 }, ({ h, l }, { lookback }) => {
    const level = (share: number) =>
      roll(h, lookback, (highs, i) => {
        const lows = last(l, i, lookback)
        const [high, low] = [Math.max(...highs), Math.min(...lows)]
        if (high <= low) return NaN
        // The order of the extremes sets the direction. With a low of 100 and a high of 200, the
        // 0.236 level is 123.6 if the low came first, otherwise 176.4.
        return lows.indexOf(low) < highs.indexOf(high) ? low + (high - low) * share : high + (low - high) * share
      })
    return Object.fromEntries(
      [0, 236, 382, 500, 618, 786, 1000].map((perMille) => [`fib${perMille}`, level(perMille / 1000)]),
    )
  }),
  CORR: formula({ period: 20, lag: 1 }, ({ c }, { period, lag }) => {
    const returns = zip([ago(c), c], (before, now) => (before > 0 ? (now - before) / before : NaN))
    const corr = c.map((_, i) => {
      const [now, earlier] = [last(returns, i, period), last(returns, i - lag, period)]
      // Adding the other series times 0 keeps the values but carries over its NaN, so a pair with
      // one side missing leaves both lists and the rest stay matched.
      const [x, y] = [present(plus(now, earlier, 0)), present(plus(earlier, now, 0))]
      if (x.length < 3) return NaN
      const spread = deviation(x) * deviation(y)
      return Math.min(deviation(x), deviation(y)) >= 1e-12
        ? mean(zip([x, y], (a, b) => (a - mean(x)) * (b - mean(y)))) / spread
        : 0
    })
    // With the defaults this is index 21. Returns begin at index 1, so that is the first bar whose
    // lagged window holds 20 of them.
    return { corr: from(lag + period, corr) }
  }),
  BETA: formula({ period: 20, longPeriod: 60 }, ({ c }, p) => ({
    beta: from(
      p.longPeriod,
      zip([stdev(orZero(logReturns(c)), p.period), stdev(orZero(logReturns(c)), p.longPeriod)], (short, long) =>
        long > 1e-12 ? short / long : 1,
      ),
    ),
  })),
}
