/*
 * Computes trend indicators from their definitions, as named series that the reference test
 * compares with the production calculators. Simple entries chain series operators, while stops,
 * bands and counters walk the bars with `recur`, each step building on the previous result. SAR,
 * VOLSTOP and RENKO_IND also change variables outside that callback, so their bars have to be
 * visited once and in order. The histogram of MACD depends on the market edition as well as on the
 * bars.
 */
import { byEdition } from '#packages/core/markets/edition.ts'
import {
  ago,
  at,
  atr,
  change,
  earlyWilder,
  ema,
  fitLine,
  formula,
  from,
  highest,
  hl2,
  last,
  lowest,
  midpoint,
  minus,
  ohlc4,
  onlyIf,
  percent,
  plus,
  present,
  rateOfChange,
  recur,
  roll,
  scale,
  sma,
  stdev,
  strictEma,
  trueRange,
  wilder,
  zip,
  type Bars,
  type Series,
} from './notation.testing.ts'

/**
 * On each bar just the larger of the high's rise and the low's fall counts, and it must be
 * positive; equal moves count for neither side. A high up 3 with a low down 1 gives 3 and 0. The
 * adx smooths the gap between both indices relative to their sum, so 30 against 10 enters as 50.
 */
function directionalMovement(bars: Bars, period: number) {
  const [up, down] = [change(bars.h), scale(change(bars.l), -1)]
  const index = (a: Series, b: Series) =>
    percent(
      wilder(
        zip([a, b], (x, y) => (x > y && x > 0 ? x : 0)),
        period,
      ),
      atr(bars, period),
      0,
    )
  const [pdi, mdi] = [index(up, down), index(down, up)]
  return { pdi, mdi, adx: wilder(percent(minus(pdi, mdi).map(Math.abs), plus(pdi, mdi), 0), period) }
}

const JAWS = { jawPeriod: 13, teethPeriod: 8, lipsPeriod: 5 }
/**
 * Shifts the three averages by 8, 5 and 3 bars, whatever periods are chosen.
 */
const alligator = (bars: Bars, p: typeof JAWS) => ({
  jaw: ago(wilder(hl2(bars), p.jawPeriod), 8),
  teeth: ago(wilder(hl2(bars), p.teethPeriod), 5),
  lips: ago(wilder(hl2(bars), p.lipsPeriod), 3),
})

export const TREND = {
  MACD: formula({ fast: 12, slow: 26, signal: 9 }, ({ c }, p) => {
    const dif = minus(ema(c, p.fast), ema(c, p.slow))
    const dea = strictEma(dif, p.signal)
    // The cn edition draws the histogram at twice the difference: 0.3 becomes 0.6 there and stays
    // 0.3 in the global one.
    return { dif, dea, histogram: scale(minus(dif, dea), byEdition({ cn: 2, global: 1 })) }
  }),
  DMI: formula({ period: 14 }, (bars, { period }) => directionalMovement(bars, period)),
  ADX: formula({ period: 14 }, (bars, { period }) => ({ adx: directionalMovement(bars, period).adx })),
  SAR: formula({ step: 0.02, max: 0.2 }, ({ h, l, c }, { step, max }) => {
    // The first two closes choose the starting side, and equal closes start short.
    let isLong = at(c, 1) > c[0]!
    let [extreme, factor] = [at(isLong ? h : l, 1), step]
    const sar = recur(from(1, c), (previous, _, i) => {
      // Bar 1 has no earlier stop, so it starts from bar 0's low when long and from its high when
      // short.
      const start = i === 1 ? (isLong ? l : h)[0]! : previous
      let stop = start + factor * (extreme - start)
      // A pierced stop jumps to the old extreme, or to this bar's if that lies further out. This
      // must happen before the side flips and `extreme` is overwritten with the new side's.
      if (isLong ? stop > l[i]! : stop < h[i]!) {
        stop = isLong ? Math.max(h[i]!, extreme) : Math.min(l[i]!, extreme)
        isLong = !isLong
        extreme = (isLong ? h : l)[i]!
        factor = step
      } else if (i > 1 && (isLong ? h[i]! > extreme : l[i]! < extreme)) {
        extreme = (isLong ? h : l)[i]!
        // Acceleration grows with each new extreme up to `max`. Bar 1 is exempt because it
        // supplied the first extreme.
        factor = Math.min(factor + step, max)
      }
      // The stop may not enter the range of the two bars before this one. At bar 1 there is just
      // one, so missing entries are dropped.
      return isLong ? Math.min(stop, ...present(last(l, i - 1, 2))) : Math.max(stop, ...present(last(h, i - 1, 2)))
    })
    return { sar }
  }),
  ICHIMOKU: formula({ tenkan: 9, kijun: 26, senkou: 52, displacement: 26 }, (bars, p) => {
    const [tenkan, kijun] = [midpoint(bars, p.tenkan), midpoint(bars, p.kijun)]
    // Puts `displacement` empty entries in front, which makes the senkou spans longer than the
    // bars: 100 bars give 126 entries by default.
    const ahead = (x: Series) => [...last([], 0, p.displacement), ...x]
    return {
      tenkan,
      kijun,
      senkouA: ahead(scale(plus(tenkan, kijun), 0.5)),
      senkouB: ahead(midpoint(bars, p.senkou)),
      chikou: ago(bars.c, -p.displacement),
      displacement: [p.displacement],
    }
  }),
  SUPERTREND: formula({ period: 10, multiplier: 3 }, (bars, { period, multiplier }) => {
    const { c } = bars
    const basic = (times: number) => plus(hl2(bars), wilder(trueRange(bars), period), times)
    // The upper band may fall but not rise until a close has gone above it. From 100, a new band
    // of 102 is ignored after a close of 99 and taken after a close of 101.
    const upper = recur(basic(multiplier), (previous, band, i) =>
      band >= previous && c[i - 1]! <= previous ? previous : band,
    )
    const lower = recur(basic(-multiplier), (previous, band, i) =>
      band <= previous && c[i - 1]! >= previous ? previous : band,
    )
    // A downtrend ends with a close above the upper band, an uptrend with one below the lower.
    // Without a previous direction the result is -1.
    const direction = recur(upper, (previous, _, i) => {
      if (previous === -1) return c[i]! > upper[i]! ? 1 : -1
      return previous === 1 && c[i]! >= lower[i]! ? 1 : -1
    })
    return { supertrend: zip([direction, lower, upper], (way, below, above) => (way === 1 ? below : above)), direction }
  }),
  UTBOT: formula({ keyValue: 1, atrPeriod: 10 }, (bars, { keyValue, atrPeriod }) => {
    const { c } = bars
    const distance = onlyIf(c.length >= atrPeriod + 2, scale(wilder(trueRange(bars), atrPeriod), keyValue))
    // While two closes in a row lie on the same side, the stop moves only towards the price.
    // Otherwise it is set anew at distance `d` from the close, which also covers the first bar,
    // where comparisons with NaN fail.
    const stop = recur(distance, (s, d, i) => {
      if (c[i]! > s && c[i - 1]! > s) return Math.max(s, c[i]! - d)
      if (c[i]! < s && c[i - 1]! < s) return Math.min(s, c[i]! + d)
      return c[i]! <= s ? c[i]! + d : c[i]! - d
    })
    return { stop, direction: recur(stop, (_, __, i) => (c[i]! <= at(stop, i - 1) ? -1 : 1)) }
  }),
  VOLSTOP: formula({ atrPeriod: 20, multiplier: 2 }, (bars, { atrPeriod: p, multiplier }) => {
    const { c } = bars
    // Begins as an empty series that the callback below fills in while it computes the stop.
    const direction = onlyIf(false, c)
    let [way, extreme] = [at(c, p) > at(c, p - 1) ? 1 : -1, at(c, p - 1)]
    const stop = recur(onlyIf(c.length >= p + 2, scale(wilder(trueRange(bars), p), multiplier)), (previous, d, i) => {
      const further = way === 1 ? Math.max : Math.min
      extreme = further(extreme, c[i]!)
      let level = further(...present([previous, extreme - way * d]))
      // A close beyond the level reverses the side and restarts the extreme from that close. Long
      // with a level of 95, a close of 94 and a distance of 4 turns short with a stop at 98.
      if (i >= p && (c[i]! - level) * way < 0) {
        way = -way
        extreme = c[i]!
        level = extreme - way * d
      }
      direction[i] = way
      return level
    })
    return { stop, direction }
  }),
  ALLIGATOR: formula(JAWS, alligator),
  GATOR: formula(JAWS, (bars, p) => {
    const { jaw, teeth, lips } = alligator(bars, p)
    return { gatorUp: minus(jaw, teeth).map(Math.abs), gatorDown: minus(teeth, lips).map((gap) => -Math.abs(gap)) }
  }),
  DMA: formula({ fast: 10, slow: 50, signal: 10 }, ({ c }, p) => {
    const dma = minus(sma(c, p.fast), sma(c, p.slow))
    return { dma, ama: sma(dma, p.signal) }
  }),
  LINREGSLOPE: formula({ period: 20 }, ({ c }, { period }) => ({ slope: roll(c, period, (w) => fitLine(w).slope) })),
  DPO: formula({ period: 20 }, ({ c }, { period }) => ({
    dpo: minus(c, ago(sma(c, period), Math.floor(period / 2) + 1)),
  })),
  TRIX: formula({ period: 15 }, ({ c }, { period }) => ({
    trix: rateOfChange(ema(ema(ema(c, period), period), period), 1),
  })),
  RENKO_IND: formula({ brickSize: 0, atrPeriod: 14, atrMultiplier: 1 }, (bars, p) => {
    const average = earlyWilder(trueRange(bars), p.atrPeriod)
    const trend = onlyIf(false, bars.c)
    let way = 0
    const level = recur(bars.c, (reference, close, i) => {
      if (i === 0) return close
      // A brickSize of 0 means a size taken from the average range; if that is zero or missing,
      // the size is 1.
      const size = p.brickSize || average[i]! * p.atrMultiplier || 1
      // Rounding before truncation keeps whole boxes whole: 0.3 / 0.1 is slightly below 3 in
      // floating point and would otherwise count as 2.
      const boxes = Math.trunc(Number(((close - reference) / size).toFixed(6)))
      // Turning against the current direction takes two boxes, going on takes one. With size 1 and
      // a rising level of 10, a close of 9 changes nothing and 8 moves the level to 8.
      const moves = Math.abs(boxes) >= (boxes * way < 0 ? 2 : 1)
      if (moves) way = Math.sign(boxes)
      trend[i] = way
      return moves ? reference + boxes * size : reference
    })
    const side = (wanted: number) => zip([level, trend], (price, direction) => (direction === wanted ? price : NaN))
    return { renkoUp: side(1), renkoDown: side(-1) }
  }),
  HEIKIN_ASHI: formula({}, (bars) => {
    const haClose = ohlc4(bars)
    // Averages the previous averaged open and close. If either is missing or not positive, as on
    // the first bar, this bar's own open and close are used.
    const haOpen = recur(
      bars.o,
      (previous, open, i) => (previous > 0 && haClose[i - 1]! > 0 ? previous + haClose[i - 1]! : open + bars.c[i]!) / 2,
    )
    return {
      haOpen,
      haHigh: zip([bars.h, haOpen, haClose], Math.max),
      haLow: zip([bars.l, haOpen, haClose], Math.min),
      haClose,
    }
  }),
  WADDAH: formula(
    { sensitivity: 150, fast: 20, slow: 40, bbLen: 20, bbMult: 2, atrPeriod: 100, deadZoneMultiplier: 3.7 },
    (bars, p) => ({
      trend: scale(change(minus(strictEma(bars.c, p.fast), strictEma(bars.c, p.slow))), p.sensitivity),
      explosion: scale(stdev(bars.c, p.bbLen), 2 * p.bbMult),
      deadZone: scale(wilder(trueRange(bars), p.atrPeriod), p.deadZoneMultiplier),
    }),
  ),
  SQUEEZE: formula({ bbLen: 20, kcLen: 20, bbMult: 2, kcMult: 1.5 }, (bars, p) => {
    const { c } = bars
    const sqzOn = zip(
      [
        sma(c, p.bbLen),
        scale(stdev(c, p.bbLen), p.bbMult),
        sma(c, p.kcLen),
        scale(sma(trueRange(bars), p.kcLen), p.kcMult),
      ],
      (basis, band, middle, channel) => Number(basis - band > middle - channel && basis + band < middle + channel),
    )
    // Subtracts the mean of the range's midpoint and the moving average from the close.
    const source = plus(c, plus(midpoint(bars, p.bbLen), sma(c, p.bbLen)), -0.5)
    return { momentum: roll(source, p.bbLen, (w) => fitLine(w).end), sqzOn, sqzOff: sqzOn.map((on) => 1 - on) }
  }),
  HALFTREND: formula({ atrPeriod: 100, amplitude: 2, channelDeviation: 2 }, (bars, p) => {
    const [high, low, range] = [
      highest(bars.h, p.amplitude),
      lowest(bars.l, p.amplitude),
      wilder(trueRange(bars), p.atrPeriod),
    ]
    // Breaking the previous highs is tested first, so a bar that breaks out both ways turns the
    // trend up. Without any break the trend is kept, or starts as 1.
    const trend = recur(high, (previous, _, i) =>
      bars.h[i]! > at(high, i - 1) ? 1 : bars.l[i]! < at(low, i - 1) ? -1 : previous || 1,
    )
    const line = recur(trend, (previous, way, i) => {
      // The old level binds the new one while the trend lasts. On a turn it is dropped, otherwise
      // the line would stay stuck on the wrong side of the price.
      const kept = way === trend[i - 1] ? [previous] : []
      return way === 1 ? Math.max(low[i]!, ...kept) : Math.min(high[i]!, ...kept)
    })
    const side = (wanted: number) => zip([line, trend, range], (level, way) => (way === wanted ? level : NaN))
    return {
      up: side(1),
      down: side(-1),
      atrHigh: plus(line, range, p.channelDeviation / 2),
      atrLow: plus(line, range, -p.channelDeviation / 2),
    }
  }),
  RANGEFILTER: formula({ period: 100, multiplier: 3 }, ({ c }, { period, multiplier }) => {
    const range = scale(strictEma(strictEma(change(c).map(Math.abs), period), 2 * period - 1), multiplier)
    // The filter stays put while the close is within `r` of it, then follows at that distance.
    // From 100 with a range of 3, a close of 102 leaves it at 100 and one of 105 moves it to 102.
    const filt = recur(range, (f, r, i) =>
      Number.isNaN(f) ? c[i]! : c[i]! > f ? Math.max(f, c[i]! - r) : Math.min(f, c[i]! + r),
    )
    return { filt, hband: plus(filt, range), lband: minus(filt, range) }
  }),
  NINE_TURN: formula({ lookback: 4, count: 9, showFrom: 1 }, ({ h, l, c }, p) => {
    // Counts bars in a row whose close lies beyond the one `lookback` bars earlier. Counts past
    // `count` are hidden but go on, so a long run does not start again at 1.
    const counts = (sign: number) =>
      recur(change(c, p.lookback), (previous, move) => (move * sign > 0 ? (previous || 0) + 1 : 0)).map((n) =>
        n >= p.showFrom && n <= p.count ? n : NaN,
      )
    const [up, down] = [counts(1), counts(-1)]
    // Multiplying by 0 adds nothing to the price but passes on NaN, so an anchor exists just where
    // its count is shown.
    return { up, down, upAnchor: plus(h, up, 0), downAnchor: plus(l, down, 0) }
  }),
  RS: formula({ period: 52, signalPeriod: 10 }, ({ c }, p) => {
    const rs = zip([c, sma(c, p.period)], (close, m) => (m > 0 ? (close / m - 1) * 100 : NaN))
    return { rs, signal: ema(rs, p.signalPeriod) }
  }),
}
