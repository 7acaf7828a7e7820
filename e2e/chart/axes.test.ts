/*
 * Checks what the chart writes beside and over its bars, partly by the texts it hands to the
 * canvas and partly by pictures. Canvas text leaves nothing in the DOM to query, so a recorder
 * goes in before the page loads and the tests drain it while they poll. The clock is fixed at one
 * instant, which keeps countdowns and pictures repeatable.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE, photograph, type PageOptions } from '#e2e/harness/openPage.ts'
import { openChartPage, type ChartPage } from './openChartPage.ts'

/** A Friday, 10:59:55 in Shanghai. */
const NOW = Date.UTC(2026, 5, 12, 2, 59, 55)

/** Keeps every text that the page draws on a canvas in `window.drawnTexts`. */
function recordTexts(page: Page) {
  // An init script takes effect from the next load and runs ahead of the page's own scripts, so it
  // must be added before navigation to catch the first drawing.
  return page.addInitScript(() => {
    const drawnTexts: string[] = []
    Object.assign(window, { drawnTexts })
    const { prototype } = CanvasRenderingContext2D
    prototype.fillText = new Proxy(Reflect.get(prototype, 'fillText'), {
      apply: (draw, surface, args: [string]) => (drawnTexts.push(args[0]), Reflect.apply(draw, surface, args)),
    })
  })
}

/**
 * Reading also empties the list, so each poll sees only what was drawn since the one before, and a
 * text from an earlier state cannot satisfy a later expectation.
 */
const takeTexts = ({ page }: ChartPage) => page.evaluate<string[]>('window.drawnTexts.splice(0)')

function openAt(settings: Record<string, string>, options: PageOptions = {}) {
  const prepare = async (page: Page) => {
    await page.clock.setFixedTime(NOW)
    await recordTexts(page)
  }
  // Later spreads win: a test can override the default settings, but a `prepare` of its own would
  // replace the fixed clock and the recorder.
  return openChartPage({ bars: '1000', countdown: 'on', language: 'en', ...settings }, { prepare, ...options })
}

/** At these shares of the price pane's width and height. */
async function pointAt({ page, chart, canvas, drawn }: ChartPage, across: number, down: number) {
  const { right, bottom } = await chart.evaluate((chart) => chart.getMainPaneInsets())
  const { x, y, width, height } = (await canvas.boundingBox())!
  // The insets of the axes are taken off first: in a box 1000 wide with 60 on the right, 0.5 lands
  // 470 from the left edge.
  await page.mouse.move(x + across * (width - right), y + down * (height - bottom))
  await drawn()
}

test('the bar under the pointer tells its values, in the language of the moment', async () => {
  const opened = await openAt({ sample: 'a-share', timeframe: '1d', daily: 'on' })
  await pointAt(opened, 0.5, 0.5)
  const close = await opened.chart.evaluate((chart) =>
    chart.getViewport().getAllCandles().close[chart.getContext().mousePosition!.index]!.toFixed(2),
  )
  await expect.poll(() => takeTexts(opened)).toEqual(expect.arrayContaining([close, 'Change', 'Turnover %']))

  await opened.choose('Language', 'zh-CN')
  // The same share across keeps the same bar under the pointer, so the close read earlier still
  // holds; the new height makes it a real move.
  await pointAt(opened, 0.5, 0.4)
  await expect.poll(() => takeTexts(opened)).toEqual(expect.arrayContaining([close, '涨跌', '换手']))
})

test('the countdown runs out with the bar and starts anew', async () => {
  const opened = await openAt({ timeframe: '1h' })
  // The hour ends five seconds after NOW. At 4500 ms half a second is left and shows as 00:00; at
  // 5500 ms the next bar has 59:59.5 to go, shown as 59:59.
  for (const [afterMs, text] of [
    [0, '00:05'],
    [4500, '00:00'],
    [5500, '59:59'],
  ] as const) {
    // Only the date is fixed. Timers go on running, so the page can redraw with the new time.
    await opened.page.clock.setFixedTime(NOW + afterMs)
    await expect.poll(() => takeTexts(opened)).toContain(text)
  }
})

test.each<{ name: string; settings: Record<string, string>; at: [number, number]; options?: PageOptions }>([
  { name: 'dark', settings: { timeframe: '1h' }, at: [0.68, 0.65] },
  {
    name: 'light-chinese',
    settings: { theme: 'eye-light', sample: 'a-share', timeframe: '1d', daily: 'on', language: 'zh-CN', scale: 'log' },
    at: [0.9, 0.97],
  },
  { name: 'levels', settings: { theme: 'eye-dark', levels: 'on', scale: 'percent', invert: 'on' }, at: [0.02, 0.03] },
  {
    name: 'tiny',
    settings: { theme: 'classic-light', sample: 'tiny', language: 'ja', timeframe: '5m' },
    at: [0.9, 0.08],
    options: { deviceScaleFactor: 1.25 },
  },
  {
    name: 'blind',
    settings: { sample: 'negative', blind: 'on', language: 'ko' },
    at: [0.02, 0.97],
    options: { deviceScaleFactor: 1 },
  },
  { name: 'phone', settings: { mobile: 'on', timeframe: '1h' }, at: [0.3, 0.3], options: PHONE },
])('picture: $name', async ({ name, settings, at, options }) => {
  // A case's own options come last, so 'tiny' is drawn at 1.25 and 'blind' at 1 instead of 2.
  const opened = await openAt(settings, { deviceScaleFactor: 2, ...options })
  await pointAt(opened, ...at)
  await photograph(opened.canvas, `chart/axes-${name}`)
})
