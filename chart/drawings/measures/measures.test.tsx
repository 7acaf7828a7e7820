/*
 * Checks the measuring drawings on a test chart: how positions are laid out, dragged, labelled and
 * sized, and what is computed from bars for the VWAP, the volume region and the regression. The
 * bar tests change the chart step by step and compare the results with those of newly imported
 * drawings. Smaller cases at the end cover dragged box corners and the wording of time spans.
 */
import { describe, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { fitCloses, type RegressionTrendDrawing } from '#chart/drawings/channels/RegressionTrendDrawing.ts'
import { formatTimeDiff } from '#app/i18n/time/dateTexts.ts'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import type { DrawingPoint } from '#chart/drawings/model/geometry.ts'
import type { AnchoredVwapDrawing } from './AnchoredVwapDrawing.ts'
import type { PositionDrawing } from './PositionDrawing.ts'
import { computePositionQuantity, DEFAULT_POSITION_CONFIG, sizingForLot } from './positionSizing.ts'
import type { VolumeProfileRegionDrawing } from './VolumeProfileRegionDrawing.ts'

/**
 * A position in px on the chart, not a time and a price.
 */
const ENTRY = { x: 200, y: 220 }

describe('a position', () => {
  const pricesOf = ({ points }: PositionDrawing) => points.map(({ price }) => price) as [number, number, number]

  test.each([
    { tool: 'longPosition', isInverted: false, side: 1 },
    { tool: 'longPosition', isInverted: true, side: 1 },
    { tool: 'shortPosition', isInverted: false, side: -1 },
  ])('$tool is laid out by one press (inverted: $isInverted)', ({ tool, isInverted, side }) => {
    const { draw, chart, settle } = openDrawingChart()
    chart.setInvertScale(isInverted)
    settle()
    // The press gives only the entry and the target. The stop comes from the default ratio, which
    // is why 2 is expected below.
    const [entry, target, stop] = pricesOf(draw(tool, ENTRY) as PositionDrawing)
    expect(Math.sign(target - entry)).toBe(side)
    expect((target - entry) / (entry - stop)).toBeCloseTo(2)
  })

  test('the entry takes target and stop along, and the ratio handle slides between them', () => {
    const { draw, mouse } = openDrawingChart()
    const position = draw('longPosition', ENTRY) as PositionDrawing
    // Plain copies, so that the drag cannot change the values it is compared with.
    const before = position.points.map(({ x, y }) => ({ x, y }))
    mouse.drag(before[0]!, { x: before[0]!.x + 50, y: before[0]!.y + 20 })
    expect(position.points).toMatchObject(
      before.map(({ x, y }) => ({ x: expect.closeTo(x + 50), y: expect.closeTo(y + 20) })),
    )

    const [, target, stop, handle] = position.getControlPoints()
    // Midway between target and stop, profit and loss are equally large, so the ratio becomes 1,
    // here within 0.05.
    mouse.drag(handle!, { x: handle!.x, y: (target!.y + stop!.y) / 2 })
    expect(position.config.riskRewardRatio).toBeCloseTo(1, 1)
    // Exact equality holds because only the entry is replaced, and prices already on their proper
    // side pass through unchanged.
    expect(pricesOf(position).slice(1)).toEqual([target!.price, stop!.price])
  })

  test.each([0, 80])(
    'all five labels show left of value tags of %s px, where the plot cuts the box off',
    async (tagWidth) => {
      await speak('en')
      const { draw, manager, context } = openDrawingChart()
      // A box of up to 230 px does not fit here. When less than 115 px of it is visible, the ratio
      // and the quantity move to the left of the box.
      draw('longPosition', { ...ENTRY, x: manager.scene.plot.width - 100 })
      const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
      const tagsLeft = manager.scene.plot.x + manager.scene.plot.width - tagWidth
      if (tagWidth > 0) context.labelBoxes = [{ x: tagsLeft, y: 0, width: tagWidth, height: 500 }]
      const texts = recordTexts(ctx, () => manager.render(ctx))
      expect(texts.filter(({ x, width }) => x + width > tagsLeft)).toEqual([])
      // The order is that of painting. Only the words before the colon count, so prices may vary.
      expect(texts.map(({ text }) => text.split(':')[0])).toEqual([
        'Entry',
        'Take profit',
        'Stop loss',
        'Risk/reward',
        'Qty',
      ])
    },
  )

  test('a typed ratio moves the stop, a target on the wrong side is mirrored, and unusable settings are ignored', () => {
    const { manager, bars } = openDrawingChart()
    // A long target of 94 lies 6 below the entry and is mirrored to 106. With a ratio of 3 the
    // stop then stands 6 / 3 = 2 below the entry, at 98.
    const points = [100, 94].map((price, i) => ({ time: bars[280 + i]!.time, price }))
    manager.importDrawings([{ id: 'p', type: 'longPosition', points }])
    manager.updatePositionConfigById('p', { riskRewardRatio: 3 })
    expect(pricesOf(manager.getDrawings()[0] as PositionDrawing)).toEqual([100, 106, 98])
    expect(manager.updatePositionConfigById('p', { accountSize: 0, riskPercent: -5, riskRewardRatio: NaN })).toBe(false)
  })

  // The risk is 1000 in the first case, 2000 × 0.5. In the second, 1.1 − 1 is slightly more than
  // 0.1 in floating point, so plain rounding down to lots of 100 would give 9900. In the third,
  // the risk would allow 10,000 units, but the margin stops at 2000. For a distance of 7, 142
  // units risk 994.
  test.each([
    { name: 'the risk limits it', config: { lotSize: 100 }, entry: 10, stop: 9.5, quantity: 2000 },
    { name: 'rounding loses no lot', config: { lotSize: 100 }, entry: 1.1, stop: 1, quantity: 10_000 },
    { name: 'the margin limits it', config: { leverage: 2 }, entry: 100, stop: 99.9, quantity: 2000 },
    { name: 'a cheap coin has one', config: { accountSize: 1 }, entry: 2e-8, stop: 1e-8, quantity: 1_000_000 },
    { name: 'a coin is bought in parts', config: sizingForLot(1e-5), entry: 90_000, stop: 88_000, quantity: 0.5 },
    { name: 'it never exceeds the risk', config: { lotSize: 0.01 }, entry: 300, stop: 293, quantity: 142 },
    { name: 'there is none without a risk', config: {}, entry: 10, stop: 10 - 1e-8, quantity: null },
  ])('quantity: $name', ({ config, entry, stop, quantity }) => {
    expect(computePositionQuantity({ ...DEFAULT_POSITION_CONFIG, ...config }, entry, stop)).toBe(quantity)
  })
})

describe('what is computed from the bars', () => {
  const BARS = generateBars({ count: 400 })

  function open({ fromBar = 350 } = {}) {
    // Leaves out the first 100 bars and the last one, which the tests add later. Until the first
    // ones are prepended, a chart index is 100 less than the index in `BARS`.
    const opened = openDrawingChart({ bars: BARS.slice(100, -1) })
    const { manager, settle } = opened
    // The wide price band takes in the full volume of the bars. The VWAP ignores its anchor's
    // price.
    const points = [
      { time: BARS[fromBar]!.time, price: 1 },
      { time: BARS.at(-1)!.time, price: 1000 },
    ]
    const records = ['anchoredVwap', 'volumeProfileRegion', 'regressionTrend'].map((type, i) => ({
      id: type,
      type,
      points: i === 0 ? points.slice(0, 1) : points,
    }))
    const results = () => {
      // The figures are written on projection, so the chart has to settle before they are read.
      settle()
      const [vwap, region, regression] = manager.getDrawings() as [
        AnchoredVwapDrawing,
        VolumeProfileRegionDrawing,
        RegressionTrendDrawing,
      ]
      return { vwap: vwap.getLastValue(), volume: region.vpResult?.totalVolume, fit: regression.fit }
    }
    manager.importDrawings(records)
    return { ...opened, results, fresh: () => (manager.importDrawings(records), results()) }
  }

  test('equals a fresh computation after a tick, a new bar, earlier bars and a correction', () => {
    const { chart, results, fresh } = open()
    // The steps build on each other: a tick on bar 398, then bar 399, then the 100 earlier bars,
    // then a corrected bar 360 within the range. Prepending alters neither price nor volume, but
    // shifts the index at which the regression starts.
    const changes = [
      () => chart.updateLatestCandles([{ ...BARS.at(-2)!, close: BARS.at(-2)!.low, volume: 1e6 }]),
      () => chart.appendCandle(BARS.at(-1)!),
      () => chart.prependCandles(BARS.slice(0, 100)),
      () => chart.setCandles(BARS.with(360, { ...BARS[360]!, close: BARS[360]!.high, volume: 5e6 })),
    ]
    for (const change of changes) {
      const before = results()
      change()
      expect(results()).not.toEqual(before)
      // The left side has to be evaluated first, because `fresh` imports the drawings anew and so
      // ends the run of updates under test.
      expect(results()).toEqual(fresh())
    }
  })

  test('has no figures before all bars of its range are there', () => {
    // Bar 50 is older than the first loaded bar, which is bar 100.
    const { chart, results } = open({ fromBar: 50 })
    expect(results()).toMatchObject({ volume: undefined, fit: null })
    chart.prependCandles(BARS.slice(0, 100))
    expect(results()).toMatchObject({ volume: expect.any(Number), fit: { first: 50 } })
  })

  test('has figures where the series begins within the range, as soon as the chart knows it', () => {
    const { chart, results } = open({ fromBar: 50 })
    results()
    chart.markNoMoreHistory()
    // With no more history to come, the range begins at the first bar of the chart, index 0,
    // instead of waiting for bar 50.
    expect(results()).toMatchObject({ volume: expect.any(Number), fit: { first: 0 } })
  })

  test('the magnet finds the VWAP at its handle, not the price that was clicked once', () => {
    const { manager, viewport, results } = open()
    results()
    // The record was imported at a price of 1. The projection has since moved the handle onto the
    // line.
    const [{ x, y }] = manager.getDrawings()[0]!.points as [DrawingPoint]
    const [anchor] = manager.getDrawingSnapCandidates(x, y)
    expect(viewport.priceToY(anchor!.price)).toBeCloseTo(y)
  })

  test('stops at the cursor of a replay', () => {
    const { chart, results } = open()
    // Index 259 is bar 359, as the chart starts at bar 100. From bar 350 on that leaves ten known
    // bars.
    chart.setReplayClipIndex(259)
    const known = BARS.slice(350, 360)
    const volume = known.reduce((sum, bar) => sum + bar.volume, 0)
    const vwap = known.reduce((sum, bar) => sum + ((bar.high + bar.low + bar.close) / 3) * bar.volume, 0) / volume
    expect(results()).toMatchObject({
      vwap: expect.closeTo(vwap, 8),
      volume: expect.closeTo(volume, 3),
      fit: { count: 10 },
    })
  })

  test('a regression keeps its digits far into a long history', () => {
    // Ten equal closes at high indices. Sums over the raw indices would grow so large that
    // rounding errors could show as a slope or a spread.
    expect(fitCloses(new Float64Array(99_010).fill(0.1), 99_000, 99_009)).toMatchObject({
      r: 0,
      sigma: 0,
      lastPrice: 0.1,
    })
    // The 9 lies outside the range. The closes 1, 3 and 2 have a mean of 2 and a slope of 0.5, so
    // the line runs from 1.5 to 2.5. The residuals −0.5, 1 and −0.5 have squares that add up to
    // 1.5, and 1.5 / 3 is 0.5.
    expect(fitCloses([9, 1, 3, 2], 1, 3)).toMatchObject({
      r: 0.5,
      firstPrice: 1.5,
      lastPrice: 2.5,
      sigma: Math.sqrt(0.5),
    })
  })
})

test.each(['dateAndPriceRange', 'rectangle'])(
  'a pulled corner of a %s leaves a rise a rise, and may turn the box over',
  (tool) => {
    const { draw, mouse } = openDrawingChart()
    const box = draw(tool, { x: 200, y: 300 }, { x: 400, y: 150 })
    const [first, second] = box.points
    // The second corner crosses to the left of the first but stays above it. The points must keep
    // their order instead of being sorted by time.
    mouse.drag(second!, { x: first!.x - 100, y: 140 })
    expect(box.points).toMatchObject([first!, { x: expect.closeTo(first!.x - 100), y: expect.closeTo(140) }])
  },
)

// Rounding must carry over properly: 119.8 minutes read as 2 h, not as 1 h 60 min, and a day and a
// half is rounded up to 2 d.
test.each([
  [59.67, '60 min'],
  [90, '1 h 30 min'],
  [119.8, '2 h'],
  [36 * 60, '2 d'],
])('%d minutes read "%s"', async (minutes, text) => {
  await speak('en')
  expect(formatTimeDiff(minutes * 60_000)).toBe(text)
})
