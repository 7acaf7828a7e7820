/*
 * Drives the chart with mouse, wheel and touch and checks the outcome through the page's status
 * readouts and the viewport. Many checks follow one bar: its index is noted at a position, the
 * gesture is made, and the same index is looked for where it should have gone. The helpers wait
 * for drawing after each movement, so a readout belongs to the latest one. Steps within a test
 * build on each other, including the running count of ended pans.
 */
import { expect, test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

type Spot = [x: number, y: number]

const reported = ({ page }: ChartPage, label: string) => page.getByRole('status', { name: label }).textContent()
/**
 * The x is in the chart's own pixels, which differ from the mouse's when the page is zoomed.
 */
const barAt = ({ chart }: ChartPage, x: number) => chart.evaluate((chart, x) => chart.getViewport().xToIndex(x), x)
const isCoasting = ({ chart }: ChartPage) => chart.evaluate((chart) => chart.getViewport().isInertiaActive())
const cursorOf = ({ canvas }: ChartPage) => canvas.getByRole('img').evaluate((main) => main.style.cursor)

async function moveMouse(opened: ChartPage, ...spots: Spot[]): Promise<void> {
  for (const spot of spots) {
    await opened.page.mouse.move(...spot)
    await opened.drawn()
  }
}

/** Drags in a single move, so that the chart measures no speed and does not coast. */
async function dragMouse(opened: ChartPage, from: Spot, to: Spot): Promise<void> {
  await moveMouse(opened, from)
  await opened.page.mouse.down()
  await moveMouse(opened, to)
  await opened.page.mouse.up()
}

/** Real touches: the browser follows them with its own mouse events and menus. */
async function fingersOn(opened: ChartPage) {
  const session = await opened.page.context().newCDPSession(opened.page)
  return async (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...spots: Spot[]) => {
    // A finger's id is its place in the list, so callers must keep the order from one event to the
    // next. An end or cancel is sent without spots and lifts all the fingers.
    await session.send('Input.dispatchTouchEvent', { type, touchPoints: spots.map(([x, y], id) => ({ x, y, id })) })
    await opened.drawn()
  }
}

test('the mouse pans past the chart’s edge, zooms around the pointer, scales the axes and resets', async () => {
  const opened = await openChartPage()
  const { page, chart, drawn } = opened
  const held = await barAt(opened, 300)
  await moveMouse(opened, [300, 300])
  await page.mouse.down()
  await moveMouse(opened, [1200, 300])
  expect(await cursorOf(opened)).toBe('grabbing')
  // A right press in the middle of a drag must neither end the pan nor open the menu; the count of
  // one pan and the empty menu below confirm it.
  await page.mouse.down({ button: 'right' })
  await page.mouse.up({ button: 'right' })
  await moveMouse(opened, [500, 300])
  // The pointer went far beyond the chart and came back to 500, and the bar grabbed at 300 is
  // under it again.
  expect(await reported(opened, 'Pointer')).toContain(`bar ${held},`)
  await page.mouse.up()
  // The range noted next would be out of date if the chart were still coasting.
  await expect.poll(() => isCoasting(opened)).toBe(false)
  expect([await reported(opened, 'Pans ended'), await reported(opened, 'Menu')]).toEqual(['1', '--'])

  const [range, anchor] = [await reported(opened, 'Visible range'), await barAt(opened, 500)]
  await page.mouse.wheel(0, -400)
  await expect.poll(() => reported(opened, 'Zoom')).toBe('146 %')
  // The pointer rests at 500, so zooming must leave the bar there in place; turning the wheel back
  // by the same amount restores the range.
  expect(await barAt(opened, 500)).toBe(anchor)
  await page.mouse.wheel(0, 400)
  await expect.poll(() => reported(opened, 'Visible range')).toBe(range)

  // This drag is on the price axis, and stretching it by hand switches automatic scaling off.
  await dragMouse(opened, [950, 200], [950, 220])
  expect([await cursorOf(opened), await chart.evaluate((chart) => chart.isPriceAutoScale())]).toEqual([
    'ns-resize',
    false,
  ])
  // This one is on the time axis, where 40 pixels to the right widen the bars to 110 %.
  await dragMouse(opened, [400, 790], [440, 790])
  expect([await cursorOf(opened), await reported(opened, 'Zoom')]).toEqual(['ew-resize', '110 %'])
  await page.mouse.dblclick(400, 300)
  await drawn()
  // The double click undoes the scrolling too: the bar from the start of the test is back at 300.
  expect({ zoom: await reported(opened, 'Zoom'), held: await barAt(opened, 300) }).toEqual({ zoom: '100 %', held })

  await page.mouse.click(400, 300, { button: 'right' })
  await moveMouse(opened, [1200, 300])
  expect([await reported(opened, 'Menu'), await reported(opened, 'Pointer')]).toEqual(['chart', '--'])
})

test('on a zoomed page the bars keep pace with the mouse, and the oldest ones ask for more', async () => {
  const opened = await openChartPage({ bars: '1000' })
  await opened.page.evaluate(() => (document.documentElement.style.zoom = '1.25'))
  await opened.drawn()
  await opened.chart.evaluate((chart) => chart.scrollToIndex(100))
  // At a zoom of 1.25, mouse position 100 is chart position 80, and the drag's end at 600 is 480.
  const held = await barAt(opened, 80)
  expect(await reported(opened, 'Asked for earlier bars')).toBe('0')
  await dragMouse(opened, [100, 300], [600, 300])
  expect(await barAt(opened, 480)).toBe(held)
  expect(await reported(opened, 'Asked for earlier bars')).not.toBe('0')
})

test('calls from the page move the chart', async () => {
  const opened = await openChartPage({ bars: '1000' })
  await opened.press('Centre a bar')
  expect(await reported(opened, 'Visible range')).toBe('455 to 545')
  for (let step = 0; step < 5; step++) await opened.press('Replay step')
  expect(await reported(opened, 'Replay cursor')).toBe('550, followed')
  await opened.press('Other range')
  expect(await reported(opened, 'Visible range')).toBe('370 to 460')
  await opened.press('Other crosshair')
  // The bar is the middle of the range just set: halfway between 370 and 460 is 415.
  expect(await opened.chart.evaluate((chart) => chart.getContext().mousePosition?.index)).toBe(415)
})

test.each(THEME_IDS)('a range is picked and an arrow flashes in %s', async (theme) => {
  const invert = theme.startsWith('eye') ? 'on' : 'off'
  // The clock is installed before the page runs, so that its timers and frames can be paused and
  // stepped later.
  const opened = await openChartPage({ theme, invert }, { prepare: (page) => page.clock.install() })
  const { page } = opened
  await opened.press('Pick a range')
  await dragMouse(opened, [300, 300], [150, 320])
  expect(await reported(opened, 'Picked range')).toMatch(/^16 bars/)

  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  // The press helper would wait for animation frames, which do not come while the clock is paused,
  // so the click is dispatched directly.
  await page.getByRole('button', { name: 'Flash bullish' }).dispatchEvent('click')
  // Runs the flash for 140 ms and holds it there for the picture. After 1440 ms in all the marker
  // must still be set.
  await page.clock.runFor(140)
  await photograph(page, `chart/input-${theme}`)
  await page.clock.runFor(1300)
  expect(await opened.chart.evaluate((chart) => chart.getContext().patternArrowMarker?.direction)).toBe('bullish')
})

// `at` turns a point of the chart into one of the screen. Upright, `at(100)` is 100, 150; sideways
// it is 240, 100, so the same gestures serve both cases.
test.each([
  { name: 'upright', landscape: 'off', at: (x: number, y = 150): Spot => [x, y] },
  { name: 'sideways', landscape: 'on', at: (x: number, y = 150): Spot => [390 - y, x] },
])('on a phone held $name, fingers pan, pinch, hold and tap', async ({ name, landscape, at }) => {
  const opened = await openChartPage({ mobile: 'on', landscape }, PHONE)
  const touch = await fingersOn(opened)
  await opened.drawn()
  // The distance between two neighbouring bars, in which the pan below is measured: with bars 8
  // apart, the finger travels 80.8.
  const step = await opened.chart.evaluate((chart) => chart.getViewport().indexToX(1) - chart.getViewport().indexToX(0))
  const held = await barAt(opened, 100)
  // The events are sent together, or a busy machine would turn them into a long press.
  await Promise.all([touch('touchStart', at(100)), touch('touchMove', at(100 + 10.1 * step))])
  expect(await barAt(opened, 100)).toBe(held - 10)
  // Ends the first pan without a lift; it still counts as one of the two pans reported after the
  // pinch.
  await touch('touchCancel')

  await touch('touchStart', at(100), at(200))
  // The fingers start 100 apart and finish 200 apart, at 50 and 250, which doubles the zoom.
  for (const spread of [15, 30, 50]) await touch('touchMove', at(100 - spread), at(200 + spread))
  await touch('touchEnd')
  expect([await reported(opened, 'Zoom'), await reported(opened, 'Pans ended')]).toEqual(['200 %', '2'])

  await touch('touchStart', at(150))
  // The finger stays still until the long press shows the crosshair. From then on moving it moves
  // the crosshair and not the bars.
  await expect.poll(() => reported(opened, 'Pointer')).not.toBe('--')
  await touch('touchMove', at(220, 120))
  await touch('touchEnd')
  expect(await reported(opened, 'Pointer')).toContain(`bar ${await barAt(opened, 220)},`)
  await photograph(opened.page, `chart/input-phone-${name}`)

  await opened.page.touchscreen.tap(...at(150))
  // After a hold the crosshair remains when the finger is lifted, and a single tap removes it.
  await expect.poll(() => reported(opened, 'Pointer')).toBe('--')
  await expect
    .poll(async () => {
      // The four events of a double tap are sent in order without waiting in between, so that the
      // two taps stay close together. If the zoom has not been reset, the next poll taps again.
      await Promise.all([1, 2].flatMap(() => [touch('touchStart', at(150)), touch('touchEnd')]))
      return reported(opened, 'Zoom')
    })
    .toBe('100 %')
  // The browser's clicks after each tap would have counted as pans.
  expect([await reported(opened, 'Pans ended'), await reported(opened, 'Menu')]).toEqual(['2', '--'])
})
