/*
 * Photographs the drawing tools on a showcase page in several themes, then the screens around them
 * on a real chart, and last the list of objects on a phone. The showcase takes its look from the
 * query string and marks its body when it is ready, while the chart tests wait for untilDrawable.
 * The second test is one long walk: its pictures build on the drawings and panels left by earlier
 * steps, so a step moved or dropped changes those after it.
 */
import { test } from 'vitest'
import { openShowcase, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { pickTool, untilDrawable } from './drawingJourney.ts'

const STILL = { animations: 'disabled' } as const

test.each([
  { theme: 'classic-dark', lang: 'en', state: 'plain', deviceScaleFactor: 1 },
  { theme: 'classic-light', lang: 'zh-CN', state: 'selected', deviceScaleFactor: 1 },
  { theme: 'eye-dark', lang: 'zh-CN', state: 'hovered', deviceScaleFactor: 1 },
  { theme: 'eye-light', lang: 'en', state: 'plain', deviceScaleFactor: 2 },
])('every kind, $state, in $theme', async ({ deviceScaleFactor, ...query }) => {
  const viewport = { width: 2000, height: 1550 }
  // The scale goes to the browser and the rest of the row into the address, as in
  // drawings?theme=eye-light&lang=en&state=plain.
  const page = await openShowcase(`drawings?${new URLSearchParams(query)}`, { viewport, deviceScaleFactor })
  await page.locator('body[data-ready]').waitFor()
  await photograph(page.locator('#icons > div'), `drawing-tools/${query.theme}-icons`)
  // One view doesn't hold all the figures, so the page scrolls to numbers 0, 25 and 50 in turn.
  // The step of 25 goes with the size of the viewport and has to change with it.
  for (const part of [0, 1, 2]) {
    await page
      .locator('figure')
      .nth(25 * part)
      .evaluate((figure) => figure.scrollIntoView())
    await photograph(page, `drawing-tools/${query.theme}-${part}`)
  }
})

test('the screens around the tools', async () => {
  const page = await openChart('/', { language: 'en' })
  const shoot = (name: string) => photograph(page, `drawing-tools/${name}`, STILL)
  const at = await untilDrawable(page)
  await page.getByRole('button', { name: 'Search drawing tools' }).click()
  await page.keyboard.type('fib')
  for (const row of [0, 1])
    await page
      .getByRole('menuitemcheckbox', { name: /to favorites$/ })
      .nth(row)
      .click()
  await shoot('search')
  await page.getByRole('menuitemradio').first().click()
  // The search must be gone before the clicks, or it would take them in place of the canvas.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  for (const place of [
    { x: 450, y: 330 },
    { x: 700, y: 150 },
  ])
    await page.mouse.click(...at(place))
  await page.getByRole('button', { name: 'Properties', exact: true }).click()
  await shoot('levels')
  await page.getByRole('button', { name: 'Drawing objects' }).click()
  await page.locator('[data-guide-target="drawing-measurement"]').click()
  await page.getByRole('menuitemradio', { name: 'Long' }).click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
  // This picture is taken with the tool chosen and no point set yet, while the guide still asks
  // for one.
  await shoot('guide')
  // One click is enough to place this tool, unlike the two points above.
  await page.mouse.click(...at({ x: 720, y: 300 }))
  await page.getByRole('button', { name: 'Properties', exact: true }).click()
  await shoot('position')
  // With Shift held, the last row joins the selection and doesn't replace it.
  await page
    .locator('.drawing-objects__name')
    .last()
    .click({ modifiers: ['Shift'] })
  await shoot('objects')
  await page.getByRole('tab', { name: 'Sets' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await pickTool(page, 'Text and notes', 'Callout')
  await page.mouse.click(...at({ x: 450, y: 420 }))
  await shoot('compositions')
})

test('the objects on a phone', async () => {
  const page = await openChart('/', { ...PHONE, language: 'zh-CN' })
  await untilDrawable(page)
  await page.evaluate(() => {
    const { manager } = hostedChart.status.getState().drawings!
    for (const tool of ['horizontalLine', 'longPosition']) {
      // Both tools press at the same point. The first drawing is deselected before the next tool
      // starts, so that the press makes a new drawing and doesn't act on the old one.
      manager.selectDrawing(null)
      manager.setCurrentTool(tool)
      manager.handleMouseDown(manager.scene.pointUnder({ x: 60, y: 160 }))
      manager.handleMouseUp()
    }
  })
  await page.locator('[data-row="drawing-tools"]').click()
  // The page is opened in zh-CN, so the button has its Chinese name.
  await page.getByRole('button', { name: '绘图对象' }).click()
  await photograph(page, 'drawing-tools/phone', STILL)
})
