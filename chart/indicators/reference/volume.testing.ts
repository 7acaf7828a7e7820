/*
 * Computes reference values for indicators built on volume: running totals, ratios of rising to
 * falling volume, session and anchored averages, volume profiles and wave analysis. Each entry of
 * the exported table turns the bars into named output series. The helpers at the top are shared:
 * the flow volume feeds the accumulation entries, the session starts serve VWAP and OPENRANGE, and
 * the floored range serves the two effort studies. Simple entries are single expressions, while
 * the profiles and waves step through bars with state local to the call, where the order of the
 * updates matters.
 */
import {
  ago,
  at,
  change,
  cumulate,
  DAY_MS,
  earlyWilder,
  ema,
  formula,
  from,
  highest,
  hl2,
  hlc3,
  HOUR_MS,
  last,
  mean,
  minus,
  onlyIf,
  orZero,
  over,
  percent,
  plus,
  present,
  ratio,
  recur,
  scale,
  sma,
  sum,
  total,
  trueRange,
  zip,
  type Bars,
  type Series,
} from './notation.testing.ts'

const times = (a: Series, b: Series) => zip([a, b], (x, y) => x * y)
/**
 * Weights volume by where the close sits in the bar: a close of 108 in a range of 100 to 110 gives
 * (8 - 2) / 10, so 0.6 of the volume counts as inflow. A bar without range counts as 0.
 */
const flowVolume = ({ h, l, c, v }: Bars) => times(ratio(minus(minus(c, l), minus(h, c)), minus(h, l), 0), v)
/** `x` on the bars whose close moved in the direction of `sign`, else 0. */
const where = ({ c }: Bars, sign: number, x: Series) =>
  zip([change(c), x], (move, value) => (Math.sign(move) === sign ? value : 0))

/** The first bar of each bar's session. The test bars begin with two that are one spacing apart. */
function sessionStarts(t: Series): Series {
  const spacing = at(t, 1) - t[0]!
  // Only bars spaced under a day have sessions. A gap must reach six hours and also exceed the
  // normal spacing, or every 8-hour bar would open a session. Otherwise the start carries on, so
  // daily bars form one session from index 0.
  return recur(t, (start, time, i) =>
    spacing < DAY_MS && time - at(t, i - 1) >= 6 * HOUR_MS && time - at(t, i - 1) > spacing ? i : start || 0,
  )
}

function flooredRange(bars: Bars): Series {
  // Callers divide by this range, so it must not be 0. A close of 100 sets a floor of 0.2, and the
  // last fallback replaces both 0 and NaN.
  return zip(
    [earlyWilder(trueRange(bars), 14), bars.c],
    (range, close) => Math.max(range, Math.abs(close) * 0.002) || 1e-9,
  )
}

export const VOLUME = {
  VOL: formula({}, ({ o, c, v }) => ({ volume: v, colors: minus(c, o).map((body) => (body >= 0 ? 1 : -1)) })),
  NETVOL: formula({}, ({ o, c, v }) => ({
    netVol: zip([minus(c, o), v], (body, volume) => (body >= 0 ? volume : -volume)),
  })),
  OBV: formula({}, ({ c, v }) => ({ obv: cumulate(times(orZero(change(c)).map(Math.sign), v)) })),
  AD: formula({}, (bars) => ({ ad: cumulate(flowVolume(bars)) })),
  CMF: formula({ period: 20 }, (bars, { period }) => ({
    cmf: ratio(sum(flowVolume(bars), period), sum(bars.v, period), 0),
  })),
  CHAIKIN: formula({ fast: 3, slow: 10 }, (bars, p) => ({
    chaikin: minus(ema(cumulate(flowVolume(bars)), p.fast), ema(cumulate(flowVolume(bars)), p.slow)),
  })),
  PVT: formula({}, ({ c, v }) => ({ pvt: cumulate(times(orZero(ratio(change(c), ago(c))), v)) })),
  ELDERFORCE: formula({ period: 13 }, ({ c, v }, { period }) => ({ efi: ema(times(change(c), v), period) })),
  KLINGER: formula({ fast: 34, slow: 55, signal: 13 }, ({ h, l, c, v }, p) => {
    const trend = zip([change(plus(plus(h, l), c))], (move) => (move > 0 ? 1 : -1))
    const dm = from(1, minus(h, l))
    // Ranges add up while the trend keeps its direction, and a flip starts again from this bar's
    // range alone.
    const cm = recur(dm, (previous, range, i) => (trend[i] === trend[i - 1] ? previous + range : range))
    // A range of 2 in a run of 8 gives |4 / 8 - 1| = 0.5, so a volume of 1000 in an uptrend
    // becomes a force of 50,000. A run of 0 would divide by zero and gives no force.
    const force = zip([v, dm, cm, trend], (volume, range, run, way) =>
      run === 0 ? 0 : volume * Math.abs((2 * range) / run - 1) * way * 100,
    )
    const kvo = minus(ema(force, p.fast), ema(force, p.slow))
    return { kvo, signal: ema(kvo, p.signal) }
  }),
  VOLOSC: formula({ fast: 5, slow: 10 }, ({ v }, p) => ({
    vo: percent(minus(ema(v, p.fast), ema(v, p.slow)), ema(v, p.slow), 0),
  })),
  EOM: formula({ period: 14, divisor: 1e8 }, (bars, p) => ({
    eom: sma(ratio(change(hl2(bars)), ratio(scale(bars.v, 1 / p.divisor), minus(bars.h, bars.l), 0), 0), p.period),
  })),
  EMV: formula({ period: 14, signalPeriod: 9 }, ({ h, l, v }, p) => {
    const raw = times(
      times(percent(change(plus(h, l)), plus(h, l)), ratio(sma(v, p.period), v)),
      ratio(minus(h, l), sma(minus(h, l), p.period)),
    )
    return { emv: sma(raw, p.period), maemv: sma(sma(raw, p.period), p.signalPeriod) }
  }),
  ASI: formula({ limit: 0 }, ({ o, h, l, c }, { limit }) => {
    const swing = zip([o, h, l, c, ago(o), ago(c)], (open, high, low, close, openBefore, closeBefore) => {
      const [a, b, range] = [Math.abs(high - closeBefore), Math.abs(low - closeBefore), high - low]
      const r =
        (a >= b && a >= range ? a + b / 2 : b >= range ? b + a / 2 : range) + Math.abs(closeBefore - openBefore) / 4
      // Take an open of 102, high 106, low 101 and close 105 after a bar that opened at 98 and
      // closed at 100. Then r is 6 + 0.5 + 0.5 = 7, and the swing is 50 * 7 / 7 * 6 / 5 = 60. A
      // limit of 0 is replaced by the bar's range, but at least 1.
      return (
        (over(50 * (close - closeBefore + (close - open) / 2 + (closeBefore - openBefore) / 4), r, 0) *
          Math.max(a, b)) /
        (limit || Math.max(range, 1))
      )
    })
    return { asi: cumulate(orZero(swing)) }
  }),
  ADR: formula({ period: 14 }, ({ h, l }, { period }) => ({
    adr: sma(minus(h, l), period),
    adrPct: sma(
      zip([h, l], (high, low) => (low > 0 ? (100 * (high - low)) / low : 0)),
      period,
    ),
  })),
  POCKETVOL: formula({ maLength: 50, ppvLookback: 10, dryFraction: 0.2 }, ({ o, c, v }, p) => {
    const volSma = sma(v, p.maLength)
    const isUp = (i: number) => (i === 0 ? c[0]! >= o[0]! : c[i]! > c[i - 1]!)
    const downVolume = v.map((volume, i) => (c[i]! < (i === 0 ? o[0]! : c[i - 1]!) ? volume : 0))
    // Shifted by a bar, so that a bar's volume is compared with the down volume before it and not
    // with its own.
    const heaviestDown = ago(highest(downVolume, p.ppvLookback))
    // The first matching test wins, so a pocket pivot (4) outranks dry volume (1). With an average
    // of 1000 and the default fraction, 150 gives 1, 600 gives 0, and 1500 gives 3 on an up bar or
    // 2 otherwise.
    const volType = v.map((volume, i) => {
      if (isUp(i) && heaviestDown[i]! > 0 && volume > heaviestDown[i]!) return 4
      if (volume < volSma[i]! * p.dryFraction) return 1
      return volume > volSma[i]! ? (isUp(i) ? 3 : 2) : 0
    })
    return { volume: v, volType, volSma }
  }),
  NVI_PVI: formula({ emaPeriod: 255 }, ({ c, v }, { emaPeriod }) => {
    // With sign -1 the index follows price only on bars where volume fell, with 1 only where it
    // rose; unchanged volume moves neither. From 1000, a close going from 100 to 102 on lower
    // volume takes `nvi` to 1020 and leaves `pvi`.
    const index = (sign: number) =>
      recur(c, (previous, close, i) =>
        i === 0 ? 1000 : (v[i]! - v[i - 1]!) * sign > 0 ? previous * over(close, c[i - 1]!, 1) : previous,
      )
    return { nvi: index(-1), pvi: index(1), nviEma: ema(index(-1), emaPeriod), pviEma: ema(index(1), emaPeriod) }
  }),
  RELVOL_TIME: formula({ lookback: 20 }, ({ t, v }, { lookback }) => ({
    relVol: v.map((volume, i) => {
      // Keeps earlier bars a whole number of days away, which means the same time of day, and of
      // those the latest `lookback`.
      const earlier = v.filter((_, k) => k < i && (t[i]! - t[k]!) % DAY_MS === 0).slice(-lookback)
      return earlier.length > 0 ? over(volume, mean(earlier), 0) : NaN
    }),
  })),
  VR: formula({ period: 26, maPeriod: 6 }, (bars, p) => {
    // Volume of unchanged closes is split evenly between the sides. With 300 up, 100 down and 200
    // flat the ratio is 400 / 200, or 200 percent.
    const side = (sign: number) => sum(plus(where(bars, sign, bars.v), where(bars, 0, bars.v), 0.5), p.period)
    const vr = percent(side(1), side(-1), 999)
    return { vr, mavr: sma(vr, p.maPeriod) }
  }),
  CVD: formula({ smoothing: 1 }, (bars, { smoothing }) => ({
    cvd: cumulate(ema(flowVolume(bars), smoothing)),
    delta: ema(flowVolume(bars), smoothing),
  })),
  MKTBREADTH: formula({ emaPeriod: 19 }, (bars, { emaPeriod }) => {
    const net = orZero(change(bars.c)).map(Math.sign)
    const upToDown = (x: Series) => ratio(sum(orZero(where(bars, 1, x)), 20), sum(orZero(where(bars, -1, x)), 20), 0)
    // The one series stands in for a market: each bar is an advance or a decline. Twelve up bars
    // against eight give 1.5, and with three times as much volume on the up side `trin` is 0.5.
    return {
      adLine: cumulate(net),
      mcClellan: minus(ema(net, emaPeriod), ema(net, 2 * emaPeriod + 1)),
      trin: ratio(upToDown(net.map(() => 1)), upToDown(bars.v), 1),
    }
  }),
  VWAP: formula({}, (bars) => {
    const traded = times(hlc3(bars), bars.v)
    return {
      vwap: sessionStarts(bars.t).map((start, i) =>
        over(total(traded.slice(start, i + 1)), total(bars.v.slice(start, i + 1))),
      ),
    }
  }),
  OPENRANGE: formula({ minutes: 30 }, ({ t, h, l }, { minutes }) => {
    const starts = sessionStarts(t)
    const edge = (x: Series, pick: typeof Math.max) =>
      starts.map((start) => {
        if (!(at(t, 1) - t[0]! < DAY_MS)) return x[0]!
        const session = x.filter((_, i) => starts[i] === start)
        const opening = x.filter((_, i) => starts[i] === start && t[i]! < t[start]! + minutes * 60_000)
        // All bars of a session share its finished opening range, even those inside the opening. A
        // past session with no bar after the opening gets NaN, while the latest one shows its
        // range while it is still forming.
        return opening.length < session.length || start === starts.at(-1) ? pick(...opening) : NaN
      })
    return { orHigh: edge(h, Math.max), orLow: edge(l, Math.min) }
  }),
  AVWAP: formula({ anchorBars: 0, lookback: 60, stdDevBands: 2 }, (bars, p) => {
    const { h, l, c, v } = bars
    const peak = (x: Series, first: number) => x.indexOf(Math.max(...x.slice(first)), first)
    const [high, low] = [peak(h, Math.floor(0.67 * c.length)), peak(scale(l, -1), Math.floor(0.67 * c.length))]
    // The anchor is chosen in three steps, each overriding the one before: the recent extreme
    // farther from the last close, then the heaviest bar of the lookback, then a fixed number of
    // bars back. With the defaults the second decides.
    let anchor = Math.abs(h[high]! - c.at(-1)!) > Math.abs(c.at(-1)! - l[low]!) ? high : low
    if (p.lookback > 0) anchor = peak(v, Math.max(0, c.length - p.lookback))
    if (p.anchorBars > 0 && p.anchorBars < c.length) anchor = c.length - 1 - p.anchorBars
    // Bars without volume weigh 1, so the average exists even where no volume is reported.
    const weights = v.map((volume) => volume || 1)
    const average = (x: Series, i: number) =>
      total(times(x, weights).slice(anchor, i + 1)) / total(weights.slice(anchor, i + 1))
    const price = hlc3(bars)
    const avwap = price.map((_, i) => average(price, i))
    // The spread is measured anew at each bar around that bar's own average, over all prices since
    // the anchor.
    const sigma = avwap.map((middle, i) =>
      Math.sqrt(
        average(
          price.map((value) => (value - middle) ** 2),
          i,
        ),
      ),
    )
    const band = (k: number) => onlyIf(p.stdDevBands >= Math.abs(k), plus(avwap, sigma, k))
    return { avwap, upper1: band(1), lower1: band(-1), upper2: band(2), lower2: band(-2) }
  }),
  TPO: formula({ sessionBars: 48, tickSize: 0.01, valueAreaPct: 70 }, ({ h, l }, p) => {
    // Rounding removes floating-point noise before the floor and ceiling: 0.07 / 0.01 comes out
    // just above 7 and would otherwise reach up to tick 8.
    const ticks = (price: number) => Number((price / p.tickSize).toFixed(6))
    const profiles = h.map((_, i) => {
      const counts = new Map<number, number>()
      // A window that would begin before the first bar ends the loop at once, so the profile stays
      // empty and its point of control is NaN until `sessionBars` bars exist.
      for (let k = i - p.sessionBars + 1; k >= 0 && k <= i; k++) {
        const [first, end] = [Math.floor(ticks(l[k]!)), Math.ceil(ticks(h[k]!))]
        for (let level = first; level <= end && end - first <= 2000; level++)
          counts.set(level, (counts.get(level) ?? 0) + 1)
      }
      const most = Math.max(...counts.values())
      // Map keys keep insertion order, so among equally visited levels the one met first wins,
      // which need not be the lowest.
      const poc = [...counts.keys()].find((level) => counts.get(level) === most) ?? NaN
      const levels = [...counts.keys()].sort((a, b) => a - b)
      const count = (k: number) => counts.get(at(levels, k)) ?? -1
      let [low, high, missing] = [
        levels.indexOf(poc),
        levels.indexOf(poc),
        total([...counts.values()]) * (p.valueAreaPct / 100) - most,
      ]
      // Grows by one level at a time towards the busier neighbour, and downwards on a tie. Counts
      // of 1, 3 and 2 with 70 percent need 4.2, so the 3 and the 2 suffice.
      while (missing > 0 && high - low + 1 < levels.length)
        missing -= count(low - 1) >= count(high + 1) ? count(--low) : count(++high)
      return { poc, vah: at(levels, high), val: at(levels, low) }
    })
    return Object.fromEntries(
      (['poc', 'vah', 'val'] as const).map((name) => [name, profiles.map((profile) => profile[name] * p.tickSize)]),
    )
  }),
  VPVR: formula({ lookback: 100, bins: 50 }, ({ h, l, c, v }, { lookback, bins }) => {
    const [poc, vah, val] = [onlyIf(false, c), onlyIf(false, c), onlyIf(false, c)]
    for (let i = lookback - 1; i < c.length; i++) {
      const bottom = Math.min(...last(l, i, lookback))
      const step = (Math.max(...last(h, i, lookback)) - bottom || 1) / bins
      const inRow = (k: number) => (high: number, low: number, close: number, volume: number) => {
        if (high === low)
          return Math.min(bins - 1, Math.floor(Number(((close - bottom) / step).toFixed(6)))) === k ? volume : 0
        // Spreads volume evenly over the bar's range: a bar from 10 to 14 with a volume of 400
        // gives 100 to a row from 11 to 12.
        return (
          (volume * Math.max(0, Math.min(high, bottom + (k + 1) * step) - Math.max(low, bottom + k * step))) /
          (high - low)
        )
      }
      const [highs, lows, closes, volumes] = [
        last(h, i, lookback),
        last(l, i, lookback),
        last(c, i, lookback),
        last(v, i, lookback),
      ]
      // Rounded, so that rows which the same bars cover tie as they do on paper.
      const rows = Array.from({ length: bins }, (_, k) =>
        Number(total(zip([highs, lows, closes, volumes], inRow(k))).toPrecision(10)),
      )
      if (total(rows) === 0) continue
      const top = rows.indexOf(Math.max(...rows))
      let [low, high, missing] = [top, top, total(rows) * 0.7 - rows[top]!]
      // The unequal fallbacks matter at the edges. Past the bottom, -1 loses even to an empty row
      // above; past the top, 0 still lets an empty row below be taken.
      while (missing > 0) missing -= (rows[low - 1] ?? -1) >= (rows[high + 1] ?? 0) ? rows[--low]! : rows[++high]!
      poc[i] = bottom + (top + 0.5) * step
      vah[i] = bottom + (high + 1) * step
      val[i] = bottom + low * step
    }
    return { poc, vah, val }
  }),
  CHIPDIST: formula(
    { decayFactor: 0.15, bins: 80, lookback: 100 },
    ({ h, l, c, v }, { decayFactor, bins, lookback }) => {
      const padding = h[0]! > l[0]! ? 0 : Math.abs(l[0]!) * 0.005 || 0.01
      let [low, high, chips] = [l[0]! - padding, h[0]! + padding, orZero(last([], 0, bins))]
      const binOf = (price: number) =>
        Math.max(0, Math.min(bins - 1, Math.floor(Number(((price - low) / ((high - low) / bins)).toFixed(6)))))
      const centres = () => chips.map((_, k) => low + ((k + 0.5) * (high - low)) / bins)
      const [poc, costCenter, avgCost]: [Series, Series, Series] = [[], [], []]
      v.forEach((volume, i) => {
        // The centres depend on `low` and `high`, so they must be read before the grid widens, or
        // the old weights would be moved from the wrong prices.
        const [oldCentres, old] = [centres(), chips]
        low = Math.min(low, l[i]!)
        high = Math.max(high, h[i]!)
        // Heavier trading wears off old holdings faster. Twice the average volume gives 0.15 * 0.2
        // = 0.03, and the rate cannot exceed `decayFactor`.
        const rate =
          decayFactor * Math.max(0.01, Math.min(1, over(volume, mean(present(last(v, i, lookback))), 0) / 10))
        chips = old.map(() => 0)
        old.forEach((weight, k) => (chips[binOf(oldCentres[k]!)]! += weight * (1 - rate)))
        const [first, end, peak] = [binOf(l[i]!), binOf(h[i]!), binOf((h[i]! + l[i]! + 2 * c[i]!) / 4)]
        const shares = chips.map((_, k) =>
          k < first || k > end ? 0 : Math.max(0.01, 1 - Math.abs(k - peak) / (end - first + 1)),
        )
        // Dividing by the sum of the shares makes this bar add exactly its volume, whatever the
        // number of bins it covers.
        chips = plus(chips, shares, volume / total(shares))
        const top = chips.indexOf(Math.max(...chips))
        const centreOf = (weights: Series) => over(total(times(weights, centres())), total(weights))
        poc.push(total(chips) > 0 ? centres()[top]! : NaN)
        costCenter.push(centreOf(chips.map((weight, k) => (Math.abs(k - top) <= 2 ? weight : 0))))
        avgCost.push(centreOf(chips))
      })
      return { poc, costCenter, avgCost }
    },
  ),
  WEIS_WAVE: formula({ mode: 0, mult: 1, pct: 1.5 }, (bars, p) => {
    const { c, v } = bars
    const range = flooredRange(bars)
    const [volume, dir, waveEnd, effort] = [onlyIf(false, c), onlyIf(false, c), onlyIf(false, c), onlyIf(false, c)]
    let [start, way, x] = [0, 0, 0]
    const paint = (end: number) => {
      for (let i = start; i <= end; i++) [volume[i], dir[i]] = [total(v.slice(start, i + 1)), way || 1]
    }
    for (let i = 1; i < c.length; i++) {
      way ||= Math.sign(c[i]! - c[0]!)
      if ((c[i]! - c[x]!) * way >= 0) x = i
      else if (Math.abs(c[x]! - c[i]!) >= (p.mode ? (p.pct / 100) * Math.abs(c[x]!) : p.mult * range[x]!)) {
        paint(x)
        waveEnd[x] = 1
        // Reads the volume that `paint` has just written, and must run before `start` moves on. A
        // wave of 6000 that travelled 3 with a range of 1.5 covers two ranges, so the effort is
        // 3000.
        effort[x] = over(volume[x]!, Math.abs(c[x]! - c[Math.max(0, start - 1)]!) / range[x]!)
        start = x + 1
        way = -way
        // Bars since the old extreme already belong to the new wave, so its own extreme is looked
        // for among them, the latest one on a tie.
        x = c.lastIndexOf((way === 1 ? Math.max : Math.min)(...c.slice(start, i + 1)), i)
      }
    }
    // The unfinished wave is filled in too, but gets no end mark or effort.
    paint(c.length - 1)
    return { volume, dir, waveEnd, effort }
  }),
  EFFORT_RESULT: formula({ hiVol: 1.8, loVol: 0.6, narrow: 0.7, wide: 1.2 }, (bars, p) => {
    const { o, h, l, c, v } = bars
    // The bar itself is left out of its average, so a spike does not dampen its own reading.
    const relVol = v.map((volume, i) => (i === 0 ? 0 : over(volume, mean(present(last(v, i - 1, 20))), 0)))
    const spread = ratio(minus(h, l), flooredRange(bars))
    // A volume ratio of 2 with a spread of 0.5 is class 1: much effort, little result. A bar
    // without range is class 4, whatever its volume.
    const cls = zip([relVol, spread], (effort, result) => {
      if (result === 0) return 4
      if (effort >= p.hiVol && result <= p.narrow) return 1
      if (effort >= p.hiVol && result >= p.wide) return 2
      return effort <= p.loVol && result <= p.narrow ? 3 : 0
    })
    // A bar without range opens and closes at one price, so its direction is taken from the
    // previous close instead.
    return {
      relVol,
      spread,
      cls,
      up: c.map((close, i) => Number(close >= (cls[i] === 4 ? (c[i - 1] ?? close) : o[i]!))),
    }
  }),
}
