/*
 * Computes oscillator series directly from their definitions, favouring plain formulas over speed,
 * for comparison with the production calculators. Each entry of OSCILLATORS pairs default
 * parameters with a function that turns bars into named series, built by chaining the series
 * operators of the notation module. The helpers above the table hold steps that several entries
 * share, or that have to walk the bars with state. The test compares series names in their order,
 * lengths and entries, so renaming or reordering a returned key counts as a difference. It runs
 * the calculators without parameters, so the defaults here must equal theirs.
 */
import {
  ago,
  at,
  atr,
  change,
  ema,
  formula,
  from,
  highest,
  hl2,
  hlc3,
  lowest,
  mean,
  midpoint,
  minus,
  orZero,
  over,
  percent,
  plus,
  positive,
  rateOfChange,
  ratio,
  recur,
  roll,
  rsi,
  scale,
  sma,
  smooth,
  stdev,
  strictEma,
  sum,
  total,
  trueRange,
  weighted,
  wma,
  zip,
  type Bars,
  type Series,
} from './notation.testing.ts'

/** Where a value stands between two bounds, in percent. */
const position = (x: Series, low: Series, high: Series, ifFlat = NaN) =>
  percent(minus(x, low), minus(high, low), ifFlat)
/**
 * Places the close within the low-to-high range of the last p bars: with a low of 10, a high of 20
 * and a close of 15 it gives 50.
 */
const stochastic = ({ h, l, c }: Bars, p: number, ifFlat = NaN) => position(c, lowest(l, p), highest(h, p), ifFlat)
/**
 * Running average that gives the new value a weight of 1/n and treats a missing predecessor as 50.
 * With n = 3 a first value of 80 gives (50 * 2 + 80) / 3 = 60.
 */
const fromFifty = (x: Series, n: number) =>
  recur(x, (previous, value) => ((Number.isNaN(previous) ? 50 : previous) * (n - 1) + value) / n)
/**
 * Distance of the latest typical price from the window's mean, in units of 0.015 mean absolute
 * deviations. The window 1, 2, 3 has mean 2 and deviation 2/3, so the result is 1 / 0.01 = 100.
 */
const cci = (bars: Bars, p: number) =>
  roll(hlc3(bars), p, (w) => over(w.at(-1)! - mean(w), 0.015 * mean(w.map((value) => Math.abs(value - mean(w))))))
const energy = (up: Series, down: Series, p: number) => percent(sum(positive(up), p), sum(positive(down), p), 200)
/**
 * Numerator and denominator get the same double smoothing, and just the numerator keeps the sign
 * of the moves. Opposite moves therefore cancel above but add up below, which holds the result
 * between -100 and 100.
 */
const strength = (c: Series, long: number, short: number, ifZero: number) =>
  percent(ema(ema(change(c), long), short), ema(ema(change(c).map(Math.abs), long), short), ifZero)
const awesome = (bars: Bars, fast: number, slow: number) => minus(sma(hl2(bars), fast), sma(hl2(bars), slow))

/**
 * The window holds p + 1 bars, oldest first, so index p is the current bar. A current bar that
 * equals the maximum scores 100; otherwise the oldest of equal highs counts. With p = 4 the window
 * 5, 9, 7, 9, 6 gives index 1 and thus 25. For the down line callers pass negated lows.
 */
function aroon(x: Series, p: number): Series {
  return roll(x, p + 1, (w) => (100 * (w[p] === Math.max(...w) ? p : w.indexOf(Math.max(...w)))) / p)
}

/** The band that trails a smoothed RSI. Bands and trend begin as `start` and `firstTrend`. */
function trailingBand(m: Series, width: Series, start: number, firstTrend: number): Series {
  const [long, short]: [Series, Series] = [[], []]
  let trend = firstTrend
  return m.map((now, i) => {
    // The fallback to `start` applies before the first bar, where the arrays have no entry. A
    // stored NaN is not replaced by it.
    const [before, l, s] = [at(m, i - 1), long[i - 1] ?? start, short[i - 1] ?? start]
    // Both bands are carried over first, so a bar whose value or width is NaN leaves them
    // unchanged for the next one.
    long[i] = l
    short[i] = s
    if (!Number.isNaN(now + width[i]!)) {
      // While the line stays above the long band, the band may rise but not fall; otherwise it
      // restarts at one width below. From 40 with width 10, a value of 55 lifts it to 45, a value
      // of 52 keeps 45, and 44 resets it to 34.
      long[i] = before > l && now > l ? Math.max(l, now - width[i]!) : now - width[i]!
      short[i] = before < s && now < s ? Math.min(s, now + width[i]!) : now + width[i]!
      // A negative product means that the line changed sides between the previous bar and this
      // one, each measured against the band of the bar before it. Merely touching a band gives
      // zero and keeps the trend, as does a NaN.
      if ((before - at(short, i - 2)) * (now - s) < 0) trend = 1
      else if ((at(long, i - 2) - before) * (l - now) < 0) trend = -1
    }
    return Number.isNaN(now) ? NaN : (trend === 1 ? long : short)[i]!
  })
}

/** Lows of price against lows of the oscillator; highs are the same upside down. */
function divergences(price: Series, oscillator: Series, left: number, right: number, distance: number): Series {
  // Equal neighbours still allow a pivot, so a flat stretch can yield several. A NaN anywhere in
  // the window fails the comparison, which keeps out the oscillator's warm-up.
  const isPivot = (x: Series, s: number) => x.slice(s - left, s + right + 1).every((value) => value >= x[s]!)
  // With no earlier pivot the distance is infinite, so the first pivot fails that test before
  // price[p] is read.
  let p = -Infinity
  return price.map((_, s) => {
    // The bounds come first because a negative start would make `slice` count from the end, and a
    // window cut off on the right would pass with too few neighbours.
    if (s < left || s >= price.length - right || !isPivot(price, s) || !isPivot(oscillator, s)) return NaN
    const diverges = s - p <= distance && price[s]! < price[p]! && oscillator[s]! > oscillator[p]!
    // Each shared pivot becomes the next reference, whether or not it diverged or lay within the
    // distance.
    p = s
    return diverges ? oscillator[s]! : NaN
  })
}

export const OSCILLATORS = {
  RSI: formula({ period: 14 }, ({ c }, { period }) => ({ rsi: rsi(c, period) })),
  KDJ: formula({ period: 9, kPeriod: 3, dPeriod: 3 }, (bars, p) => {
    // A flat range counts as the middle, 50, which is also where both averages begin.
    const k = fromFifty(stochastic(bars, p.period, 50), p.kPeriod)
    const d = fromFifty(k, p.dPeriod)
    // This is 3k - 2d, which can leave the range from 0 to 100: k = 90 and d = 70 give 130.
    return { k, d, j: plus(scale(k, 3), d, -2) }
  }),
  SLOWKD: formula({ period: 9, kPeriod: 3, dPeriod: 3 }, (bars, p) => {
    const k = fromFifty(fromFifty(stochastic(bars, p.period, 50), p.kPeriod), p.kPeriod)
    return { k, d: fromFifty(k, p.dPeriod) }
  }),
  CCI: formula({ period: 20 }, (bars, { period }) => ({ cci: cci(bars, period) })),
  WILLR: formula({ period: 14 }, (bars, { period }) => ({
    willr: stochastic(bars, period).map((value) => value - 100),
  })),
  ROC: formula({ period: 12 }, ({ c }, { period }) => ({ roc: rateOfChange(c, period, 0) })),
  BIAS: formula({ period: 6 }, ({ c }, { period }) => ({ bias: percent(minus(c, sma(c, period)), sma(c, period), 0) })),
  STOCHRSI: formula({ period: 14, kPeriod: 3, dPeriod: 3 }, ({ c }, p) => {
    const raw = roll(rsi(c, p.period), p.period, (w) => {
      const [low, high] = [Math.min(...w), Math.max(...w)]
      // The spread is judged relative to the high, because rounding can leave tiny differences in
      // an RSI that is really flat, and dividing by them would turn noise into values up to 100.
      // If both bounds are 0 the test also holds, avoiding 0 / 0.
      return high - low <= 1e-9 * high ? NaN : (100 * (w.at(-1)! - low)) / (high - low)
    })
    return { K: sma(raw, p.kPeriod), D: sma(sma(raw, p.kPeriod), p.dPeriod) }
  }),
  MFI: formula({ period: 14 }, (bars, { period }) => {
    // Sums price times volume over the bars whose typical price moved in the direction of `sign`.
    // An unchanged price counts for neither side.
    const flow = (sign: number) =>
      sum(
        zip([change(hlc3(bars)), hlc3(bars), bars.v], (move, price, volume) => (move * sign > 0 ? price * volume : 0)),
        period,
      )
    // Flows of 300 up and 100 down give 100 - 100 / 4 = 75. Without any down flow the result is
    // 100, even if the up flow is zero too.
    return { mfi: zip([flow(1), flow(-1)], (up, down) => (down === 0 ? 100 : 100 - 100 / (1 + up / down))) }
  }),
  STOCH: formula({ kPeriod: 14, kSmooth: 3, dSmooth: 3 }, (bars, p) => {
    const K = sma(stochastic(bars, p.kPeriod), p.kSmooth)
    return { K, D: sma(K, p.dSmooth) }
  }),
  CMO: formula({ period: 14 }, ({ c }, { period }) => ({
    cmo: percent(sum(change(c), period), sum(change(c).map(Math.abs), period)),
  })),
  MOM: formula({ period: 10 }, ({ c }, { period }) => ({ mom: change(c, period) })),
  PSY: formula({ period: 12 }, ({ c }, { period }) => ({
    psy: roll(change(c), period, (w) => (100 * w.filter((move) => move > 0).length) / period),
  })),
  CR: formula({ period: 26, ma1: 10, ma2: 20, ma3: 40, ma4: 62 }, (bars, p) => {
    // Measures how far highs and lows reach beyond the previous bar's typical price, where ARBR
    // uses the open or the previous close.
    const cr = energy(minus(bars.h, ago(hlc3(bars))), minus(ago(hlc3(bars)), bars.l), p.period)
    return { cr, ma1: sma(cr, p.ma1), ma2: sma(cr, p.ma2), ma3: sma(cr, p.ma3), ma4: sma(cr, p.ma4) }
  }),
  ARBR: formula({ period: 26 }, ({ o, h, l, c }, { period }) => ({
    ar: energy(minus(h, o), minus(o, l), period),
    br: energy(minus(h, ago(c)), minus(ago(c), l), period),
  })),
  SROC: formula({ smoothPeriod: 13, rocPeriod: 21 }, ({ c }, p) => ({
    sroc: rateOfChange(strictEma(c, p.smoothPeriod), p.rocPeriod),
  })),
  ULTOSC: formula({ period1: 7, period2: 14, period3: 28 }, (bars, p) => {
    // Buying pressure is the close's height above the lower of this low and the previous close. It
    // needs a previous close, so the true range below is taken from bar 1 as well.
    const pressure = minus(bars.c, zip([bars.l, ago(bars.c)], Math.min))
    const share = (period: number) => ratio(sum(pressure, period), sum(from(1, trueRange(bars)), period), 0)
    return {
      ult: zip([share(p.period1), share(p.period2), share(p.period3)], (a, b, c) => ((4 * a + 2 * b + c) / 7) * 100),
    }
  }),
  PPO: formula({ fast: 12, slow: 26, signal: 9 }, ({ c }, p) => {
    const ppo = percent(minus(ema(c, p.fast), ema(c, p.slow)), ema(c, p.slow))
    return { ppo, signal: ema(ppo, p.signal), histogram: minus(ppo, ema(ppo, p.signal)) }
  }),
  FISHER: formula({ period: 10 }, (bars, { period }) => {
    const price = hl2(bars)
    // The place is centred to run from -0.5 to 0.5 and blended with the previous result, a missing
    // one counting as 0. A price that stays at the top adds 0.33 each time and tends to 0.33 / (1
    // - 0.67) = 1, where the logarithm below has no finite value; hence the cap at 0.999.
    const x = recur(position(price, lowest(price, period), highest(price, period), 50), (previous, place) => {
      const next = 0.66 * (place / 100 - 0.5) + 0.67 * (previous || 0)
      return Math.abs(next) > 0.99 ? 0.999 * Math.sign(next) : next
    })
    const fisher = recur(x, (previous, value) => 0.5 * Math.log((1 + value) / (1 - value)) + 0.5 * (previous || 0))
    return { fisher, trigger: ago(fisher) }
  }),
  CONNORSRSI: formula({ rsiLen: 3, streakLen: 2, pctRankLen: 100 }, ({ c }, p) => {
    // Signed length of the current run of rises or falls. Two rises, a fall and an unchanged close
    // give 1, 2, -1, 0.
    const streak = recur(orZero(change(c)), (previous, move) => Math.sign(move) + (previous * move > 0 ? previous : 0))
    // The window has one bar more than pctRankLen and includes the current one, which is at most
    // equal to itself; subtracting 1 removes that match. If 40 of the 100 earlier changes are no
    // larger, the rank is 40.
    const rank = roll(
      rateOfChange(c, 1),
      p.pctRankLen + 1,
      (w) => (100 * (w.filter((value) => value <= w.at(-1)!).length - 1)) / p.pctRankLen,
    )
    return { crsi: zip([rsi(c, p.rsiLen), rsi(streak, p.streakLen), rank], (...parts) => mean(parts)) }
  }),
  TSI: formula({ long: 25, short: 13, signal: 7 }, ({ c }, p) => {
    const tsi = strength(c, p.long, p.short, 0)
    return { tsi, signal: ema(tsi, p.signal) }
  }),
  SMIERGODIC: formula({ period: 20, smooth: 5, signal: 5 }, ({ c }, p) => {
    const smi = strength(c, p.period, p.smooth, NaN)
    return { smi, signal: ema(smi, p.signal) }
  }),
  RVI: formula({ period: 10 }, ({ o, h, l, c }, { period }) => {
    const rounded = (x: Series) => weighted(x, [1, 2, 2, 1])
    const rvi = ratio(sum(rounded(minus(c, o)), period), sum(rounded(minus(h, l)), period), 0)
    return { rvi, signal: rounded(rvi) }
  }),
  QQE: formula({ rsiLen: 14, qqeFactor: 4.236, smoothing: 5 }, ({ c }, p) => {
    const m = ema(rsi(c, p.rsiLen), p.smoothing)
    // An ema over 2n - 1 bars weighs new values by 2 / 2n = 1/n, Wilder's factor, so an rsiLen of
    // 14 becomes 27.
    const width = scale(ema(ema(change(m).map(Math.abs), 2 * p.rsiLen - 1), 2 * p.rsiLen - 1), p.qqeFactor)
    // Comparisons with a NaN start are false, so the first bands are simply the line plus or minus
    // its width.
    return { qqeLine: m, qqeUpper: trailingBand(m, width, NaN, 1) }
  }),
  QQE_MOD: formula(
    {
      rsiLenP: 6,
      rsiSmoothP: 5,
      qqeFactorP: 3,
      rsiLenS: 6,
      rsiSmoothS: 5,
      qqeFactorS: 1.61,
      threshS: 3,
      bbLen: 50,
      bbMult: 0.35,
    },
    ({ c }, p) => {
      const line = (length: number, smoothing: number, factor: number) => {
        const m = ema(rsi(c, length), smoothing)
        // Unlike QQE, the width is smoothed once and the bands start at 0. A first trend of 0
        // selects the short band until the line first crosses a band.
        const band = trailingBand(m, scale(ema(change(m).map(Math.abs), 2 * length - 1), factor), 0, 0)
        // Subtracting 50 moves the RSI's middle to zero, so the thresholds and zero crossings
        // below can work with signs.
        return [m.map((value) => value - 50), band.map((value) => value - 50)] as const
      }
      const [primaryRsi, primaryTrend] = line(p.rsiLenP, p.rsiSmoothP, p.qqeFactorP)
      const [secondary, secondaryTrend] = line(p.rsiLenS, p.rsiSmoothS, p.qqeFactorS)
      const bbBasis = sma(primaryTrend, p.bbLen)
      const bbUpper = plus(bbBasis, stdev(primaryTrend, p.bbLen), p.bbMult)
      const bbLower = plus(bbBasis, stdev(primaryTrend, p.bbLen), -p.bbMult)
      // A signal needs both lines: the secondary beyond its threshold and the primary outside the
      // band around its own trend.
      return {
        secondaryTrend,
        upSignal: zip([secondary, primaryRsi, bbUpper], (s, m, band) => (s > p.threshS && m > band ? s : NaN)),
        downSignal: zip([secondary, primaryRsi, bbLower], (s, m, band) => (s < -p.threshS && m < band ? s : NaN)),
        secondaryHist: secondary.map((s) => (Math.abs(s) > p.threshS ? s : NaN)),
        primaryRsi,
        primaryTrend,
        bbUpper,
        bbLower,
        bbBasis,
        primaryCrossUp: zip([ago(primaryRsi), primaryRsi], (before, now) => (before <= 0 && now > 0 ? 1 : NaN)),
        primaryCrossDown: zip([ago(primaryRsi), primaryRsi], (before, now) => (before >= 0 && now < 0 ? 1 : NaN)),
      }
    },
  ),
  NORMDIST: formula({ period: 20 }, ({ c }, { period }) => {
    const zscore = ratio(minus(c, sma(c, period)), stdev(c, period))
    // Polynomial approximation of the standard normal distribution, where q is the tail beyond
    // |z|. At z = 0, t is 1 and q comes to about 0.5, so the probability is 50. Negative z takes
    // the tail itself, by symmetry.
    const probability = zscore.map((z) => {
      const t = 1 / (1 + 0.2316419 * Math.abs(z))
      const q =
        0.3989422804 *
        Math.exp(-(z ** 2) / 2) *
        t *
        (0.3193815 + t * (-0.3565638 + t * (1.781478 + t * (-1.821256 + t * 1.330274))))
      return 100 * (z >= 0 ? 1 - q : q)
    })
    return { zscore, probability }
  }),
  BOP: formula({ smooth: 14 }, ({ o, h, l, c }, p) => ({ bop: sma(ratio(minus(c, o), minus(h, l), 0), p.smooth) })),
  CHOPPINESS: formula({ period: 14 }, (bars, { period }) => ({
    chop: ratio(sum(from(1, trueRange(bars)), period), minus(highest(bars.h, period), lowest(bars.l, period))).map(
      (x) => (100 * Math.log10(x)) / Math.log10(period),
    ),
  })),
  SMI: formula({ period: 10, kSmooth: 3, dSmooth: 3 }, (bars, p) => {
    const twice = (x: Series) => ema(ema(x, p.kSmooth), p.dSmooth)
    // The distance from the midpoint is at most half the range, so the factor 200 maps it to -100
    // to 100. A close 5 above the middle of a range of 10 gives 5 / 10 * 200 = 100, before
    // smoothing.
    const smi = scale(
      ratio(
        twice(minus(bars.c, midpoint(bars, p.period))),
        twice(minus(highest(bars.h, p.period), lowest(bars.l, p.period))),
      ),
      200,
    )
    return { smi, signal: ema(smi, p.dSmooth) }
  }),
  PMO: formula({ period1: 35, period2: 20, signal: 10 }, ({ c }, p) => {
    // The factor is 2 / period, not the 2 / (period + 1) of an ordinary ema, so `ema` cannot stand
    // in here.
    const pmo = smooth(scale(smooth(rateOfChange(c, 1, 0), p.period1, 2 / p.period1), 10), p.period2, 2 / p.period2)
    return { pmo, signal: ema(pmo, p.signal) }
  }),
  WOODIES_CCI: formula({ period: 14, turbo: 6 }, (bars, p) => ({
    cci: cci(bars, p.period),
    turboCCI: cci(bars, p.turbo),
  })),
  RCI: formula({ period: 9 }, ({ c }, { period: n }) => ({
    rci: roll(c, n, (w) => {
      // Reversing gives the newest bar time rank 0, and sorting gives the highest price rank 0.
      // The sort is stable, so of equal prices the newer ranks first. Steadily rising prices have
      // no rank differences and score 100; three falling ones sum to 8 and score (1 - 48 / 24) *
      // 100 = -100.
      const byPrice = w
        .toReversed()
        .map((price, timeRank) => ({ price, timeRank }))
        .sort((a, b) => b.price - a.price)
      return (
        (1 - (6 * total(byPrice.map(({ timeRank }, priceRank) => (timeRank - priceRank) ** 2))) / (n * (n * n - 1))) *
        100
      )
    }),
  })),
  MACDV: formula({ fast: 12, slow: 26, signal: 9, atrPeriod: 14 }, (bars, p) => {
    // Divides by the average true range where PPO divides by the slow average, so the scale
    // follows volatility.
    const macdv = percent(minus(ema(bars.c, p.fast), ema(bars.c, p.slow)), atr(bars, p.atrPeriod))
    return { macdv, signal: ema(macdv, p.signal), histogram: minus(macdv, ema(macdv, p.signal)) }
  }),
  SCHAFF: formula({ period: 10, fast: 23, slow: 50 }, ({ c }, { period, fast, slow }) => {
    // One pass places the series within its own recent range and smooths that. The second pass
    // below does the same to the first one's result.
    const pass = (x: Series) => ema(position(x, lowest(x, period), highest(x, period), 50), period)
    return { stc: pass(pass(minus(ema(c, fast), ema(c, slow)))) }
  }),
  WAVETREND: formula({ chLen: 10, avgLen: 21 }, (bars, p) => {
    const distance = minus(hlc3(bars), ema(hlc3(bars), p.chLen))
    const wt1 = ema(ratio(distance, scale(ema(distance.map(Math.abs), p.chLen), 0.015), 0), p.avgLen)
    return { wt1, wt2: sma(wt1, 4) }
  }),
  VORTEX: formula({ period: 14 }, (bars, { period }) => {
    // Spans this bar's `a` and the previous bar's `b`; swapping high and low gives the opposite
    // direction.
    const movement = (a: Series, b: Series) =>
      ratio(sum(minus(a, ago(b)).map(Math.abs), period), sum(trueRange(bars), period), 0)
    return { viPlus: movement(bars.h, bars.l), viMinus: movement(bars.l, bars.h) }
  }),
  KST: formula(
    { roc1: 10, roc2: 15, roc3: 20, roc4: 30, sma1: 10, sma2: 10, sma3: 10, sma4: 15, signal: 9 },
    ({ c }, p) => {
      const part = (bars: number, period: number) => sma(rateOfChange(c, bars), period)
      const kst = zip(
        [part(p.roc1, p.sma1), part(p.roc2, p.sma2), part(p.roc3, p.sma3), part(p.roc4, p.sma4)],
        (a, b, c, d) => a + 2 * b + 3 * c + 4 * d,
      )
      return { kst, kstSignal: sma(kst, p.signal) }
    },
  ),
  AROON: formula({ period: 25 }, ({ h, l }, { period }) => ({
    aroonUp: aroon(h, period),
    aroonDown: aroon(scale(l, -1), period),
  })),
  AROON_OSC: formula({ period: 25 }, ({ h, l }, { period }) => ({
    osc: minus(aroon(h, period), aroon(scale(l, -1), period)),
  })),
  COPPOCK: formula({ longRoc: 14, shortRoc: 11, wma: 10 }, ({ c }, p) => ({
    coppock: wma(plus(rateOfChange(c, p.longRoc), rateOfChange(c, p.shortRoc)), p.wma),
  })),
  AO: formula({ fast: 5, slow: 34 }, (bars, p) => ({ ao: awesome(bars, p.fast, p.slow) })),
  ACC: formula({ fast: 5, slow: 34, smooth: 5 }, (bars, p) => ({
    ac: minus(awesome(bars, p.fast, p.slow), sma(awesome(bars, p.fast, p.slow), p.smooth)),
  })),
  BULLBEAR: formula({ period: 13 }, ({ h, l, c }, { period }) => ({
    bull: minus(h, ema(c, period)),
    bear: minus(l, ema(c, period)),
  })),
  DIVERGENCE: formula({ rsiPeriod: 14, pivotLeft: 5, pivotRight: 5, lookback: 30 }, ({ h, l, c }, p) => {
    const line = rsi(c, p.rsiPeriod)
    // A lookback below 5 is raised to 5.
    const find = (price: Series, oscillator: Series) =>
      divergences(price, oscillator, p.pivotLeft, p.pivotRight, Math.max(5, p.lookback))
    // For highs both inputs are negated, which turns peaks into lows. The result is an oscillator
    // value, so it has to be negated back.
    return { rsi: line, bull: find(l, line), bear: scale(find(scale(h, -1), scale(line, -1)), -1) }
  }),
}
