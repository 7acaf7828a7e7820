/*
 * Pans a chart quickly and checks, in pictures taken from the screen, that a drawing stays on its
 * bar. The worker draws the bar and the page draws the line, so only the composed picture tells
 * whether they move together. `openChart` paints one bar magenta and anchors a cyan line at its
 * time. `recordScreen` collects pictures while the test pans, and `middleOf` then finds both
 * colours in each of them.
 */
import { expect, onTestFinished, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { memorySettings } from '#chart/drawings/style/memorySettings.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { workerParts } from './ChartWorkerBridge.ts'

const SIZE = { width: 500, height: 250 }
/**
 * With the right edge set to 295, this bar starts 15 bars inside it, which leaves room for the
 * pan.
 */
const MARKED_BAR = 280
const MAGENTA = { r: 255, g: 0, b: 255 }
const CYAN = { r: 0, g: 255, b: 255 }
/**
 * The limit for the differences of the three channels added up. Against magenta, (230, 20, 240)
 * gives 25 + 20 + 15 = 60 and counts, while (200, 40, 255) gives 95 and does not.
 */
const COLOR_TOLERANCE = 90
const MIN_PANS = 3
/** A busy machine shows only some of the frames, so it gets more pans to show the bar in as many places. */
const MAX_PANS = 60
/**
 * Without this minimum, a chart that never moved would pass.
 */
const MIN_PLACES = 6

/** The parts of the browser's debugging protocol that give each picture as it reaches the screen. */
interface Screencast {
  on(event: 'Page.screencastFrame', listener: (frame: { data: string; sessionId: number }) => void): void
  send(method: string, options?: object): Promise<unknown>
}

/** Returns the top left of each picture, as large as the chart. */
async function recordScreen(during: (pictures: readonly string[]) => Promise<unknown>): Promise<ImageData[]> {
  const screen = cdp() as unknown as Screencast
  const pictures: string[] = []
  await screen.send('Page.enable')
  screen.on('Page.screencastFrame', ({ data, sessionId }) => {
    pictures.push(data)
    // The browser holds back further pictures until earlier ones are acknowledged.
    void screen.send('Page.screencastFrameAck', { sessionId })
  })
  await screen.send('Page.startScreencast', { format: 'png' })
  // The callback gets the live array, so it can count the pictures while more arrive.
  await during(pictures)
  await screen.send('Page.stopScreencast')
  return Promise.all(pictures.map(decode))
}

async function decode(png: string): Promise<ImageData> {
  const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0))
  const ctx = new OffscreenCanvas(SIZE.width, SIZE.height).getContext('2d', { willReadFrequently: true })!
  // Drawn unscaled from the corner, so whatever lies beyond the chart's size is cut off.
  ctx.drawImage(await createImageBitmap(new Blob([bytes])), 0, 0)
  return ctx.getImageData(0, 0, SIZE.width, SIZE.height)
}

/** The middle between the leftmost and the rightmost pixel of about this colour, or NaN without any. */
function middleOf({ data, width }: ImageData, { r, g, b }: Record<'r' | 'g' | 'b', number>): number {
  // If no pixel matches, these stay as they are, and Infinity + -Infinity gives the NaN.
  let [left, right] = [Infinity, -Infinity]
  for (let i = 0; i < data.length; i += 4) {
    const distance = Math.abs(data[i]! - r) + Math.abs(data[i + 1]! - g) + Math.abs(data[i + 2]! - b)
    if (distance > COLOR_TOLERANCE) continue
    // Four bytes make a pixel: at a width of 500, byte 2004 is pixel 501, so x is 1.
    const x = (i / 4) % width
    left = Math.min(left, x)
    right = Math.max(right, x)
  }
  return (left + right) / 2
}

async function countPlaces(pictures: readonly string[]): Promise<number> {
  const shown = await Promise.all(pictures.map(decode))
  // A Set treats NaN as equal to itself, so all pictures without the bar add one place at most.
  return new Set(shown.map((picture) => middleOf(picture, MAGENTA))).size
}

function openChart() {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `position: fixed; top: 0; left: 0; width: ${SIZE.width}px; height: ${SIZE.height}px`
  const bars = generateBars({ count: 300 })
  const parts = { ...indicatorParts(), ...workerParts() }
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME, useWorker: true, parts })
  onTestFinished(() => {
    chart.destroy()
    container.remove()
  })
  const context = chart.getContext()
  chart.setTimeframe('1m')
  chart.setCandles(bars)
  context.viewport.setRightEdgeWithCandleWidth(295, 9)
  context.renderers.candlestickRenderer.setScriptBarcolors(bars.map((_, i) => (i === MARKED_BAR ? 'magenta' : null)))
  const manager = new DrawingManager(context, memorySettings())
  context.adoptPart('drawingManager', manager)
  // The line takes its time from the marked bar itself, so any gap between them on screen comes
  // from the drawing.
  const { time, close: price } = bars[MARKED_BAR]!
  const style = { lineColor: '#00ffff', lineWidth: 3 }
  manager.importDrawings([{ id: 'line', type: 'verticalLine', points: [{ time, price }], style }])
  return context
}

const nextFrame = () => new Promise(requestAnimationFrame)

test('a line lies on its bar in each picture of a fast pan, and when the worker draws again after it', async () => {
  const { viewport, workerBridge, renderPipeline } = openChart()
  await nextFrame()
  await workerBridge!.capture()
  const pictures = await recordScreen(async (shown) => {
    // The first three rounds skip the costly decoding, because the count is reached only after
    // `MIN_PANS`.
    const isEnough = async (pans: number) =>
      pans >= MAX_PANS || (pans >= MIN_PANS && (await countPlaces(shown)) >= MIN_PLACES)
    for (let pan = 0; !(await isEnough(pan)); pan++) {
      for (let step = 0; step < 30; step++) {
        await nextFrame()
        // Fifteen steps of 7 go 105 pixels one way and fifteen bring the view back, so each round
        // starts from the same place.
        viewport.pan(step < 15 ? 7 : -7)
        renderPipeline.renderSync()
      }
      await expect.poll(() => renderPipeline.workerStandIn.isShowing).toBe(false)
      for (let frame = 0; frame < 5; frame++) await nextFrame()
    }
  })
  const places = pictures.map((picture) => ({ bar: middleOf(picture, MAGENTA), line: middleOf(picture, CYAN) }))
  expect(new Set(places.map(({ bar }) => bar)).size).toBeGreaterThanOrEqual(MIN_PLACES)
  // Written as a negated `<=` because a comparison with NaN is false. A picture that lacks the bar
  // or the line is thus reported too, which `> 1` would let through.
  expect(places.filter(({ bar, line }) => !(Math.abs(bar - line) <= 1))).toEqual([])
})
