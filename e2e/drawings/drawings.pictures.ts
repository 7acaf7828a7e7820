import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { untilDrawable } from './drawingJourney.ts'

const [A, B] = [
  { x: 80, y: 320 },
  { x: 300, y: 210 },
]
const ON_LINE = { x: 124, y: 298 }

test.each([
  { language: 'en', colorScheme: 'dark', deviceScaleFactor: 1.5 },
  { language: 'zh-CN', colorScheme: 'light', deviceScaleFactor: 1 },
] as const)('the bar, the panel, the editor and the menu in $language', async (options) => {
  const page = await openChart('/', options)
  const shoot = (name: string) => photograph(page, `drawings/${options.language}-${name}`, { animations: 'disabled' })
  const at = await untilDrawable(page)
  await page.locator('[data-guide-target="trendline-btn"]').click()
  await page.getByRole('menuitemradio').first().hover()
  await shoot('flyout')
  await page.getByRole('menuitemradio').first().click()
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
  await page.locator('.chart-context-menu [aria-haspopup]').click()
  await shoot('menu')
})

test('the sheets of a phone', async () => {
  const page = await openChart('/', { ...PHONE, deviceScaleFactor: 1.5, colorScheme: 'dark' })
  const shoot = (name: string) => photograph(page, `drawings/phone-${name}`, { animations: 'disabled' })
  const at = await untilDrawable(page)
  await page.getByRole('button', { name: 'Drawing tools' }).tap()
  await page.getByRole('menuitemradio').first().waitFor()
  await shoot('sheet')
  await page.getByRole('menuitemradio').first().tap()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  for (const place of [A, B]) await page.touchscreen.tap(...at(place))
  await shoot('line')
  await page.getByRole('button', { name: 'Properties' }).tap()
  await shoot('properties')
})
