/*
 * Exercises the chart's engine through the test page: moving and resizing the view, live bars,
 * extreme prices and the look of the candles. Most checks compare the main canvas as a data URL,
 * so any changed pixel counts as a difference. Where numbers matter, the viewport is read
 * directly.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

const viewOf = ({ chart }: ChartPage) =>
  chart.evaluate((chart) => {
    const viewport = chart.getViewport()
    const { startTime, endTime } = viewport.getRange()
    const { length, close } = viewport.getAllCandles()
    return { startTime, endTime, length, lastClose: close.at(-1), width: viewport.getConfig().width }
  })

const pictureOf = ({ canvas }: ChartPage) =>
  canvas.getByRole('img').evaluate((main: HTMLCanvasElement) => main.toDataURL())

test('the candles follow scrolling, zooming, new bars and a new size', async () => {
  const opened = await openChartPage()
  const { press, choose } = opened
  const atStart = await viewOf(opened)
  expect(atStart.length).toBe(100_000)

  // The set grows only if a picture differs from all those before it, so five entries mean that
  // each of the four steps changed the drawing.
  const pictures = new Set([await pictureOf(opened)])
  const steps = ['Append a bar', 'Earlier', 'Zoom out', 'First bar']
  for (const step of steps) {
    await press(step)
    pictures.add(await pictureOf(opened))
  }
  expect(pictures.size).toBe(steps.length + 1)

  await press('Later')
  const { startTime, endTime } = await viewOf(opened)
  await press('Prepend history')
  // The range is compared by time, since prepending shifts the indices. The length is 100000 bars,
  // one appended and 1000 prepended.
  expect(await viewOf(opened)).toMatchObject({ startTime, endTime, length: 101_001 })

  await choose('Size', 'half')
  await expect.poll(async () => (await viewOf(opened)).width).toBe(atStart.width / 2)
})

test('the last bar lives, and a chart that stands still asks for no frames', async () => {
  const opened = await openChartPage({ live: 'on' })
  const { page } = opened
  const picture = await pictureOf(opened)
  await expect.poll(async () => (await pictureOf(opened)) === picture).toBe(false)

  await page.getByLabel('Live').uncheck()
  // Counts the frames that the page asks for while ten pass. The loop waits with the original
  // function, so its own requests are not counted, and the original is put back before the next
  // poll.
  const framesAskedForInAWhile = () =>
    page.evaluate(async () => {
      const request = window.requestAnimationFrame.bind(window)
      let asked = 0
      window.requestAnimationFrame = (callback) => (asked++, request(callback))
      for (let frame = 0; frame < 10; frame++) await new Promise(request)
      window.requestAnimationFrame = request
      return asked
    })
  // Polled because work begun before the box was unchecked may still ask for a few frames.
  await expect.poll(framesAskedForInAWhile).toBe(0)
})

test('odd prices and very few bars show candles on every scale', async () => {
  const opened = await openChartPage({ bars: '0' })
  const { page, choose } = opened
  // With no bars this is the picture without candles; the cases below must each differ from it.
  const blank = await pictureOf(opened)
  const cases = { tiny: '1000', huge: '2', negative: '1000', flat: '50', coin: '1' }
  for (const [sample, bars] of Object.entries(cases)) {
    await choose('Instrument', sample)
    await choose('Bar count', bars)
    for (const scale of ['log', 'percent', 'linear']) {
      await choose('Scale', scale)
      // A click toggles, and three scales per sample is an odd number, so a scale that is inverted
      // for one sample is upright for the next.
      await page.getByLabel('Inverted').click()
      await opened.drawn()
      // Comparing to a boolean keeps two long data URLs out of the failure message.
      expect((await pictureOf(opened)) === blank, `${sample} on the ${scale} scale`).toBe(false)
    }
  }
})

test.each([1, 1.5, 2])('pictures of candles at a pixel ratio of %d', async (deviceScaleFactor) => {
  const { canvas, choose, page } = await openChartPage({ sample: 'a-share', timeframe: '1d' }, { deviceScaleFactor })
  for (const theme of ['classic-light', 'eye-dark', 'eye-light', 'classic-dark']) {
    await choose('Theme', theme)
    await photograph(canvas, `chart/candles-${theme}@${deviceScaleFactor}`)
  }
  // The page still has the last theme of the loop, so these pictures are in classic-dark.
  await choose('Instrument', 'coin')
  await choose('Timeframe', '1m')
  await photograph(page, `chart/page@${deviceScaleFactor}`)
  await choose('Candle width', '1')
  await photograph(canvas, `chart/thinnest@${deviceScaleFactor}`)
})

test('pictures of highlights at the edges of the plot', async () => {
  const { canvas, choose } = await openChartPage()
  // One chart serves for the four pictures, each choice replacing the one before.
  for (const place of ['first', 'last', 'highest', 'lowest']) {
    await choose('At the bar', place)
    await photograph(canvas, `chart/highlight-${place}`)
  }
})
