/*
 * Checks the TPO, VPVR and CHIPDIST indicators through `calculate`. Two tests hold a rolling
 * result against one worked out afresh for each window, so leftovers of departed bars show. The
 * others pin worked levels, or bound results at prices so small that a fixed amount would dwarf
 * them.
 */
import { expect, test } from 'vitest'
import { computeVolumeProfile } from '#chart/engine/volume-profile/computeVolumeProfile.ts'
import { barsOf, calculate, walkingCandles } from '#chart/indicators/calculators/bars.testing.ts'

// `levels` lists the point of control, then the top and bottom of the value area. In the "fuller
// side" case, prices 1 to 6 are touched 1, 1, 3, 2, 2 and 1 times, 10 in all. A share of 70 %
// needs 7: 3 at price 3, then 2 each at 4 and 5.
test.each([
  {
    name: 'counts no level too many for a price that divides badly',
    ranges: [[10.03, 10.03]],
    tickSize: 0.01,
    levels: [10.03, 10.03, 10.03],
  },
  {
    name: 'gives a tie to the older bar and steps over untouched levels',
    ranges: [
      [8, 9],
      [1, 2],
    ],
    tickSize: 1,
    levels: [8, 8, 1],
  },
  {
    name: 'grows towards the fuller side',
    ranges: [
      [1, 6],
      [3, 5],
      [3, 3],
    ],
    tickSize: 1,
    levels: [3, 5, 3],
  },
  {
    name: 'takes nothing from a bar of more than 2,000 ticks among smaller ones',
    ranges: [
      [0, 2001],
      [3, 4],
    ],
    tickSize: 1,
    levels: [3, 4, 3],
  },
  {
    name: 'takes a larger tick where every bar spans more than 2,000',
    ranges: [
      [60000, 63000],
      [62990, 66000],
    ],
    tickSize: 0.01,
    levels: [62990, 64200, 60000],
  },
  {
    name: 'keeps the larger tick when a narrow bar begins',
    ranges: [
      [60000, 63000],
      [62990, 66000],
      [62990, 62991],
    ],
    tickSize: 0.01,
    levels: [62990, 64190, 60000],
  },
])('TPO $name', ({ ranges, tickSize, levels }) => {
  const bars = barsOf(ranges.map(([low, high]) => ({ low: low!, high: high! })))
  const values = calculate('TPO', bars, { sessionBars: ranges.length, tickSize })
  // A level times its tick carries rounding error, hence the fixed decimals.
  expect(Object.values(values).map((series) => series.at(-1)!.toFixed(6))).toEqual(
    levels.map((level) => level.toFixed(6)),
  )
})

test('TPO keeps nothing of the bars that left its window', () => {
  const candles = walkingCandles(120).with(60, { time: 0, open: 99, high: 130, low: 99, close: 99, volume: 1 })
  const rolling = calculate('TPO', barsOf(candles), { sessionBars: 10 })
  for (let end = 10; end <= candles.length; end++) {
    const alone = calculate('TPO', barsOf(candles.slice(end - 10, end)), { sessionBars: 10 })
    // Counts are whole numbers, so exact equality can be asked for.
    for (const name of ['poc', 'vah', 'val']) expect(rolling[name]![end - 1]).toBe(alone[name]!.at(-1))
  }
})

test('VPVR equals the volume profile of each window, through a spike, hairline bars and a stretch without volume', () => {
  // Subtracting the spike from the rows would leave rounding larger than normal volumes. The 59
  // bars without volume outlast the lookback of 30, so the windows ending at bars 230 to 259 hold
  // none and must give NaN.
  const volumeAt = (i: number, usual: number) => (i === 100 ? 1e15 : i > 200 && i < 260 ? 0 : usual)
  const bars = barsOf(walkingCandles(400).map((candle, i) => ({ ...candle, volume: volumeAt(i, candle.volume) })))
  for (let i = 300; i < 400; i += 7) bars.high[i] = bars.close[i] = bars.low[i]! + (i % 2) * 1e-13
  const { poc, vah, val } = calculate('VPVR', bars, { lookback: 30 })
  for (let end = 29; end < bars.length; end++) {
    const profile = computeVolumeProfile(bars, { rowCount: 50, start: end - 29, end })
    const expected = profile.totalVolume > 0 ? [profile.poc, profile.vahPrice, profile.valPrice] : [NaN, NaN, NaN]
    expect([poc![end], vah![end], val![end]], `bar ${end}`).toEqual(expected)
  }
})

test('VPVR stays near a tiny coin that has stood at one price', () => {
  const values = calculate('VPVR', barsOf([0.00002, 0.00002]), { lookback: 2 })
  // Dividing by the price makes the tolerance relative, here 5 %; an absolute one would accept
  // nearly anything at this scale.
  for (const series of Object.values(values)) expect(series[1]! / 0.00002).toBeCloseTo(1, 1)
})

test('CHIPDIST is not swamped by the padding of a first bar without range', () => {
  const { avgCost } = calculate('CHIPDIST', barsOf([0.00002, 0.000021, 0.000022]))
  expect(avgCost!.at(-1)! / 0.000021).toBeCloseTo(1, 2)
})

test('CHIPDIST uses at least ten bins, and gives nothing for none', () => {
  const bars = barsOf([{ low: 0, high: 10, close: 5 }])
  // Five bins become ten, each 1 wide. The peak price (10 + 0 + 2 * 5) / 4 = 5 falls in the bin
  // from 5 to 6, whose middle is 5.5.
  expect(calculate('CHIPDIST', bars, { bins: 5 }).poc).toEqual([5.5])
  expect(calculate('CHIPDIST', bars, { bins: 0 }).poc).toEqual([NaN])
})
