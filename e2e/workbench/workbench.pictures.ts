/*
 * Takes pictures of the workbench on a desktop, in grids of several languages and on a phone. Each
 * test brings a page into a known state, waits until the menu, layer or list in question is there,
 * and then shoots. Layers are closed between shots, so that one does not show up in the next.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { showTimeframe } from '#e2e/liveChart/openChart.ts'
import { closeLayers, LAYERS } from '#e2e/everyButton/frameButtons.ts'
import { NINE_INSTRUMENTS, showGrid } from './grid.ts'
import { chooseFromMenu, openWorkbench } from './openWorkbench.ts'

const ETHER = '/?symbol=ETH/USDT'
const DESKTOP = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 }
const MENUS = ['timeframe-menu', 'chart-type', 'research', 'layout', 'display', 'theme', 'account']

const shoot = (page: Page, name: string) => photograph(page, `workbench/${name}`, { animations: 'disabled' })

/**
 * Waits for the instrument first, so that the timeframe and indicators are set on a chart that
 * already has its symbol.
 */
async function furnish(page: Page): Promise<void> {
  await page.waitForFunction(() => hostedChart.session.symbol?.code === 'ETH/USDT')
  await showTimeframe(page, '4h')
  const indicators = ['EMA', 'MACD'].map((type) => createIndicatorInstance(type))
  // The indicators are created here and handed over as data, because the function in the page
  // can't reach the import.
  await page.evaluate((list) => list.forEach((indicator) => workspaceState().addIndicator(indicator)), indicators)
  await page.evaluate(() => workspaceState().updateChartSettings({ showVolume: true }))
}

test('one chart in the four themes, and every menu', async () => {
  const page = await openWorkbench(ETHER, DESKTOP)
  await furnish(page)
  for (const theme of ['Warm light', 'Warm dark', 'Classic light', 'Classic dark']) {
    await chooseFromMenu(page, 'theme', theme)
    // Rests the pointer at one spot for all four themes, so that the pictures differ by theme and
    // not by hover.
    await page.mouse.move(730, 440)
    // Warm light becomes `warm-light`. Replacing the first space is enough, as each name has just
    // one.
    await shoot(page, theme.toLowerCase().replace(' ', '-'))
  }
  for (const id of MENUS) {
    await page.locator(`[data-row="${id}"]`).click()
    await page.locator('.ks-menu').waitFor()
    await shoot(page, `menu-${id}`)
    await page.keyboard.press('Escape')
  }
  await page.keyboard.press('Control+/')
  await page.getByRole('dialog').waitFor()
  await shoot(page, 'shortcuts')
})

test.each([
  { language: 'zh-CN', width: 1440, side: 2 },
  { language: 'en', width: 1440, side: 3 },
  { language: 'ja', width: 1024, side: 2 },
  { language: 'ko', width: 2560, side: 3 },
  { language: 'zh-TW', width: 800, side: 1 },
])('$side by $side charts in $language', async ({ language, width, side }) => {
  // The height follows from the width: 1440 gives 900, and 1024 gives 640.
  const page = await openWorkbench('/', { language, viewport: { width, height: Math.round(width / 1.6) } })
  // Names one instrument fewer than there are cells: three for 2 by 2, eight for 3 by 3, and none
  // for a single chart.
  await showGrid(page, { rows: side, cols: side }, NINE_INSTRUMENTS.slice(0, side * side - 1))
  await shoot(page, `grid-${language}`)
})

test('a phone, upright and turned', async () => {
  const page = await openWorkbench('/', PHONE)
  await showGrid(page, { rows: 1, cols: 1 }, ['ETH/USDT FX crypto Ether'])
  await furnish(page)
  await shoot(page, 'phone')
  for (const [name, button] of [
    ['more', '[data-guide-target="more-btn"]'],
    ['timeframes', '[data-row="timeframe-menu"]'],
  ] as const) {
    await page.locator(button).tap()
    await page.locator(LAYERS).first().waitFor()
    await shoot(page, `phone-${name}`)
    await closeLayers(page)
  }
  // Turned by size alone on the same page, so the chart keeps the instrument and indicators set
  // above.
  await page.setViewportSize({ width: 844, height: 390 })
  await page.locator('.instrument-headline').tap()
  await page.locator('.picker input').fill('6005')
  await page.getByRole('option').first().waitFor()
  await shoot(page, 'phone-turned')
})
