/*
 * Exercises the indicator manager through a whole chart. Results go in through `setAllIndicators`
 * or the `show` helper, and the checks read what the context stores, the price range or the drawn
 * pixels. Many tests supply results that do not fit the loaded bars in length, window, instrument
 * or timeframe, and two remove panels in the middle of a mouse drag.
 */
import { expect, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { mouseOn } from '#chart/engine/input/hands.testing.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { addIndicatorPainters } from '#chart/indicators/addIndicatorPainters.ts'
import { lateIndicatorParts } from '#chart/indicators/lateIndicatorParts.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import { INK, overlayOf } from '#chart/indicators/overlays/overlays.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const HISTORY = generateBars({ count: 500 })

/**
 * Loads bars 200 to 499, which leaves 200 older ones for the tests that prepend history.
 */
function open() {
  const opened = openIndicatorChart({ bars: HISTORY.slice(200) })
  const { context } = opened
  return {
    ...opened,
    // Finds a series by name as the chart keeps it, in the overlays first and then in the panels;
    // undefined if no stored result has it.
    stored: (name: string) =>
      [...context.overlayIndicators, ...context.subIndicators].map(({ result }) => result.values[name]).find(Boolean),
  }
}

// With 300 bars loaded, VWAP is cut from 310 values to 300, while a shorter series keeps its
// length. ICHIMOKU may keep 326, since its lines reach 26 bars beyond the last one.
test.each([
  { type: 'VWAP', given: 310, kept: 300 },
  { type: 'VWAP', given: 290, kept: 290 },
  { type: 'ICHIMOKU', given: 326, kept: 326 },
])('of $given values of $type, $kept are kept and none is infinite', ({ type, given, kept }) => {
  const { chart, stored } = open()
  const line = new Float64Array(given).fill(100).with(5, -Infinity)
  chart.setAllIndicators([{ type, values: { line } }], [])
  // The stored copy has NaN where the given line still has -Infinity, which shows that the
  // caller's array is not written to.
  expect([stored('line')!.length, stored('line')![5], line[5]]).toEqual([kept, NaN, -Infinity])
})

test('what is unchanged stays the same object, and costs no frame', () => {
  const { chart, context, clock, compute, show } = open()
  const [boll, rsi] = [compute('BOLL'), compute('RSI')]
  // 100 values more than there are bars, so the stored result cannot be the given one, and the
  // second call must still recognise it as unchanged.
  const tooLong = { type: 'VWAP', values: { vwap: new Float64Array(400).fill(100) } }
  const give = () => chart.setAllIndicators([compute('BOLL'), tooLong, { type: 'MA', values: {} }], [compute('RSI')])
  give()
  clock.settle()
  const { overlayIndicators, subIndicators, subPanels } = context
  // Spied on only after the first call has settled, so that only frames caused by the repetition
  // count.
  const requestFrame = vi.spyOn(clock, 'requestFrame')
  give()
  chart.setShowVolumeProfile(false)
  chart.setVolumeProfileParams({ rowCount: 24 })
  expect(requestFrame).not.toHaveBeenCalled()
  expect(context.overlayIndicators).toBe(overlayIndicators)
  expect(overlayIndicators[0]!.result).toBe(boll.result)

  // Only the overlay's colour differs here, so the lists of panels must remain the very same
  // objects.
  show({ ...boll, colors: [INK] }, rsi)
  expect(context.subIndicators).toBe(subIndicators)
  expect(context.subPanels).toBe(subPanels)
})

test('a new colour reaches the price pane, and new values of a panel reach the panel', () => {
  const { chart, context, compute, show, boundsOf, pixels, settle } = open()
  const sma = compute('SMA', { style: { colors: [], lineWidth: 3 } })
  show(sma, 'RSI')
  // The values are the same as before; the colour alone has to cause the redraw.
  show({ ...sma, colors: [INK] }, 'RSI')
  expect(boundsOf(INK)!.width).toBeGreaterThan(600)

  const shown = pixels()
  chart.setAllIndicators(context.overlayIndicators, [compute('RSI', { params: { period: 5 } })])
  settle()
  expect(countDifferences(shown, pixels())).toBeGreaterThan(0)
})

// The stop at 120 must count, so the maximum exceeds 120. A direction of -1 taken for a price
// would pull the minimum below 80, and either hidden 500 would push the maximum past 130.
test('prices widen the range; directions, hidden overlays and hidden lines do not', () => {
  const { viewport, show } = open()
  const withoutFarLine = { style: { colors: [], lineWidth: 1, lineVisibility: [true, false] } }
  show(
    overlayOf('VOLSTOP', { stop: 120, direction: -1 }),
    overlayOf('SMA', { sma: 500 }, [], { visible: false }),
    overlayOf('MA', { ma5: 110, ma250: 500 }, [], withoutFarLine),
  )
  const { minPrice, maxPrice } = viewport.getRange()
  expect([minPrice > 80, maxPrice > 120 && maxPrice < 130]).toEqual([true, true])
})

test('bars that come before the results of an overlay leave room for its value tags', () => {
  const { chart, viewport, compute, show } = openIndicatorChart()
  const boll = compute('BOLL')
  // An overlay that is present but has no values yet, as when the bars arrive before its
  // calculation is done.
  chart.setAllIndicators([{ ...boll, result: { type: 'BOLL', values: {} } }], [])
  chart.setCandles(HISTORY)
  const lastBarX = () => viewport.indexToX(HISTORY.length - 1)
  const before = lastBarX()
  show('BOLL')
  const withTags = lastBarX()
  show()
  // The last bar stays put when the values come, because the room was reserved already; it moves
  // right only when the overlay is removed.
  expect([withTags, lastBarX() > before]).toEqual([before, true])
})

test('lines and the price range stay on their bars when history arrives before the new results', () => {
  const { chart, viewport, compute, show, stored, settle } = open()
  const shown = [compute('BOLL'), compute('ICHIMOKU'), compute('RSI')]
  // Computed on the 300 bars but shown only after 200 more were prepended, so it has to be aligned
  // on arrival.
  const late = compute('SMA')
  show(...shown)
  const range = viewport.getRange()

  chart.prependCandles(HISTORY.slice(100, 200))
  chart.prependCandles(HISTORY.slice(0, 100))
  settle()
  expect(viewport.getRange()).toMatchObject({ minPrice: range.minPrice, maxPrice: range.maxPrice })
  // Two prepends of 100 bars shift the old values by 200 places.
  expect(stored('rsi')!.subarray(200)).toEqual(shown[2]!.result.values.rsi)
  // The displacement is a single number and not a series by bar, so it must not be padded.
  expect([...stored('displacement')!]).toEqual([26])

  show(late)
  expect(stored('sma')!.subarray(200)).toEqual(late.result.values.sma)
})

test('a result follows its bars into a later window, and leaves the chart with its instrument', () => {
  const { chart, viewport, compute, show, stored } = open()
  const sma = compute('SMA')
  show(sma)
  chart.setCandles(HISTORY.slice(230), true)
  // The new window begins at bar 230 instead of 200, so the first 30 values fall away.
  expect(stored('sma')).toEqual(sma.result.values.sma!.subarray(30))

  chart.setCandles(generateBars({ count: 300, price: 1 }))
  // Shows the old result once more on bars priced around 1; it must be refused and must not
  // stretch the range.
  show(sma)
  expect([stored('sma'), viewport.getRange().maxPrice < 2]).toEqual([undefined, true])
})

test('a result leaves the chart with its timeframe, though the first of its bars opens a longer one', () => {
  const { chart, compute, show, stored } = open()
  show(compute('SMA'))
  // Every fifth bar includes number 200, the first bar of the result, so matching that one time
  // alone would wrongly keep the result.
  chart.setCandles(HISTORY.filter((_, i) => i % 5 === 0))
  expect(stored('sma')).toBeUndefined()
})

test('a result waits for bars that wait for a size, and one after the end changes nothing', () => {
  // With no width, the bars wait until `setSize`, and the result given in between has to wait with
  // them.
  const { chart, context, setSize } = openIndicatorChart({ width: 0 })
  const { result } = overlayOf('VWAP', { vwap: 100 })
  chart.setAllIndicators([result], [])
  setSize(800, 500)
  expect(context.overlayIndicators[0]!.result).toBe(result)

  // After `destroy`, a further call must leave the stored list untouched.
  chart.destroy()
  const { overlayIndicators } = context
  chart.setAllIndicators([overlayOf('SMA', { sma: 1 })], [])
  expect(context.overlayIndicators).toBe(overlayIndicators)
})

test('a drag stays with its panel when another one goes, and ends when its own does', () => {
  const opened = openIndicatorChart({ height: 700, showVolume: false })
  const { context, show } = opened
  const mouse = mouseOn(opened)
  show('MACD', 'RSI', 'KDJ')
  // Takes hold of the second panel, RSI, just below its top edge.
  const grip = { x: 300, y: context.subPanels[1]!.top + 12 }
  mouse.down(grip)
  mouse.move({ ...grip, y: grip.y + 6 })
  expect(context.subPanelDragging).toEqual({ panelIndex: 1 })

  // RSI moves from index 1 to 0 when MACD goes, and the drag has to follow it.
  show('RSI', 'KDJ')
  expect(context.subPanelDragging).toEqual({ panelIndex: 0 })
  show('KDJ')
  expect(context.subPanelDragging).toBeNull()
  // The mouse is still down, but its drag has ended, so this movement must not disturb the
  // remaining panel.
  mouse.move({ ...grip, y: grip.y + 200 })
  mouse.up()
  expect(context.subPanels.map(({ type }) => type)).toEqual(['KDJ'])
})

test('a divider that is being dragged survives the panel below it', () => {
  const opened = openIndicatorChart({ height: 700, showVolume: false })
  const { context, show, settle } = opened
  const mouse = mouseOn(opened)
  show('MACD', 'RSI')
  // The second divider, with the RSI panel below it; that panel disappears while the divider is
  // held.
  const grip = { x: 300, y: context.subPanelDividers[1]!.y + 2 }
  mouse.down(grip)
  expect(context.subPanelResizing).not.toBeNull()
  show('MACD')
  mouse.move({ ...grip, y: grip.y + 30 })
  mouse.up()
  settle()
  expect([context.subPanels.map(({ type }) => type), context.subPanelResizing]).toEqual([['MACD'], null])
})

test('a chart without painters loads them with its first indicator, and then draws it', async () => {
  // The loader answers through a promise, so the painters cannot be there yet when the first
  // indicator is shown.
  const { compute, show, boundsOf, settle } = openIndicatorChart({
    parts: lateIndicatorParts(async () => addIndicatorPainters),
  })
  show(compute('SMA', { style: { colors: [INK], lineWidth: 3 } }))
  expect(boundsOf(INK)).toBeUndefined()
  // Each attempt settles the clock first, so that a frame requested after loading gets drawn
  // before the pixels are read.
  await expect.poll(() => (settle(), boundsOf(INK)?.width)).toBeGreaterThan(200)
})
