/*
 * Photographs the drawing tools in states that take several steps to reach: menus, text editor,
 * panel, phone sheets and lines in different looks. The first two tests get there with mouse or
 * finger, while the third puts its lines straight into the drawing manager. All three wait for
 * untilDrawable and use the function it returns to turn points on the canvas into points in the
 * window. The steps can't be reordered freely, since a picture shows what the ones before it left
 * open.
 */
import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { untilDrawable } from './drawingJourney.ts'

const [A, B] = [
  { x: 80, y: 320 },
  { x: 300, y: 210 },
]
/**
 * This point is a fifth of the way from A to B: 80 + 220 / 5 = 124 and 320 - 110 / 5 = 298. It
 * must be worked out again when A or B changes, or the clicks miss the line.
 */
const ON_LINE = { x: 124, y: 298 }

// Language, theme and scale change together, so three runs show three of each without trying every
// combination.
test.each([
  { language: 'en', theme: 0, deviceScaleFactor: 1.5 },
  { language: 'zh-CN', theme: 1, deviceScaleFactor: 1 },
  { language: 'ja', theme: 3, deviceScaleFactor: 2 },
] as const)('the bar, the panel, the editor and the menu in $language', async ({ theme, ...options }) => {
  const page = await openChart('/', options)
  const shoot = (name: string) => photograph(page, `drawings/${options.language}-${name}`, { animations: 'disabled' })
  const at = await untilDrawable(page)
  await page.locator('[data-row="theme"]').click()
  // Entries are picked by position, because their names change with the language.
  await page.getByRole('menuitemradio').nth(theme).click()
  await page.keyboard.press('Escape')
  await page.locator('[data-guide-target="trendline-btn"]').click()
  await page.getByRole('menuitemradio').first().hover()
  await shoot('flyout')
  await page.getByRole('menuitemradio').first().click()
  // While the menu is still there it could take the clicks meant for the canvas.
  await page.getByRole('menu').waitFor({ state: 'detached' })
  for (const place of [A, B]) await page.mouse.click(...at(place))
  await page.mouse.dblclick(...at(ON_LINE))
  await page.locator('.inline-text-editor textarea').fill('Support 支撑')
  await shoot('editor')
  await page.keyboard.press('Control+Enter')
  await page.locator('.drawing-panel__tools > button').last().click()
  await page.locator('.drawing-panel__tools > button').first().click()
  await shoot('style')
  await page.locator('.ks-color-field button').nth(5).click()
  for (const tab of [1, 2, 3]) {
    await page.locator('.drawing-panel').getByRole('tab').nth(tab).click()
    await photograph(page.locator('.drawing-panel'), `drawings/${options.language}-tab${tab}`, {
      animations: 'disabled',
    })
  }
  await page.mouse.click(...at(ON_LINE), { button: 'right' })
  // The entry with aria-haspopup opens a submenu, so the picture has both levels.
  await page.locator('.chart-context-menu [aria-haspopup]').click()
  await shoot('menu')
})

test('the sheets of a phone', async () => {
  const page = await openChart('/', { ...PHONE, deviceScaleFactor: 1.5 })
  const shoot = (name: string) => photograph(page, `drawings/phone-${name}`, { animations: 'disabled' })
  const at = await untilDrawable(page)
  await page.getByRole('button', { name: 'Drawing tools' }).tap()
  await page.getByRole('button', { name: 'All drawing tools' }).tap()
  await shoot('catalog')
  // Going back in the history leaves the catalogue and shows the sheet it was opened from.
  await page.goBack()
  await shoot('sheet')
  await page.getByRole('button', { name: 'Trend line' }).tap()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  for (const place of [A, B]) await page.touchscreen.tap(...at(place))
  await shoot('line')
  await page.getByRole('button', { name: 'Properties' }).tap()
  await shoot('properties')
})

test('plain, hovered, selected, locked and faint lines on an inverted scale', async () => {
  const page = await openChart('/', { deviceScaleFactor: 2, viewport: { width: 800, height: 500 } })
  const at = await untilDrawable(page)
  await page.evaluate(() => workspaceState().updateChartSettings({ invertScale: true }))
  // The lines below are placed by pixel, so the scale has to be inverted before their prices are
  // worked out.
  await page.waitForFunction(() => hostedChart.controller.getViewport().getInvertScale())
  await page.evaluate(async () => {
    await new Promise(requestAnimationFrame)
    const { manager } = hostedChart.status.getState().drawings!
    const looks = [
      { lineWidth: 1 },
      {},
      {},
      { lineStyle: 'dashed' },
      { lineStyle: 'dotted', extendRight: true },
      { timeframeVisibility: { '*': false } },
    ]
    const added = manager.addExternalDrawings(
      looks.map((style, row) => {
        // Each line falls 30 pixels from left to right, and each row starts 40 pixels below the
        // last. Row 2 goes from y = 100 + 80 + 10 = 190 at x = 100 to 220 at x = 400.
        const points = [100, 400].map((x) => manager.scene.pointUnder({ x, y: 100 + 40 * row + x / 10 }))
        return { id: `line${row}`, type: 'trendLine', points, style, locked: row === 1 }
      }),
    )
    manager.selectDrawing(added[2]!)
    // The last of the six lines is switched off for '*' in its timeframes. This setting brings it
    // into the picture as the faint one.
    hostedChart.controller.setDrawingPeekHiddenOnTimeframe(true)
  })
  // At x = 300, row 1 is at y = 100 + 40 + 30 = 170, so the pointer rests on the locked line. Row
  // 2 is the selected one.
  await page.mouse.move(...at({ x: 300, y: 170 }))
  await page.waitForFunction(() => hostedChart.controller.getDrawingManager()?.getHoveredDrawing())
  await photograph(page, 'drawings/states')
})
