// A script with every kind of output beside built-in indicators, the picker's scripts, and the editor.
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { EVERY_OVERLAY_OUTPUT, EVERY_PANEL_OUTPUT } from '#chart/indicators/scripts/everyOutput.testing.ts'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { drawnPlots, openPicker, openWithScripts, scriptRow, writeCode } from './scriptJourney.ts'

/**
 * The test below compares its screen with this very object, so a copy with the same sizes would
 * not count as a laptop.
 */
const LAPTOP = { viewport: { width: 1440, height: 900 } }

test.each([
  { theme: 'classic-dark', language: 'en', screen: LAPTOP },
  { theme: 'classic-light', language: 'zh-CN', screen: LAPTOP },
  { theme: 'eye-dark', language: 'ja', screen: PHONE },
  { theme: 'eye-light', language: 'en', screen: PHONE },
] as const)('$theme, $language', async ({ theme, language, screen }) => {
  const scripts = { 'Every output': EVERY_OVERLAY_OUTPUT, 'Small values': EVERY_PANEL_OUTPUT }
  // The scripts belong to a newly registered account, so no other run's scripts can appear in the
  // picker.
  const page = await openWithScripts(await registerAccount(), scripts, { ...screen, language })
  const shoot = (name: string) => photograph(page, `own-scripts/${theme}-${name}`, { animations: 'disabled' })
  // The indicator is made here in the test and handed over as data, since the function in the page
  // cannot reach the test's imports.
  await page.evaluate(
    (look) => [workspaceState().setTheme(look.theme), workspaceState().addIndicator(look.indicator)],
    { theme, indicator: createIndicatorInstance('EMA', { params: { periods: [60] } }) },
  )
  await openPicker(page)
  // The row goes by a translated title, so the pattern covers the Latin and the Japanese spelling.
  await scriptRow(page, /Stoch|ストキャ/)
    .locator('.indicator-row__toggle')
    .click()
  // The pointer rests on the row while the picture is taken, so the picture shows the row as it
  // looks when hovered.
  await scriptRow(page, 'Small').hover()
  await shoot('picker')

  // A phone has a plain field in the editor's place.
  if (screen === LAPTOP) {
    await scriptRow(page, 'Small').locator('.script-row__tools button').nth(1).click()
    // The added line has an operator without its right-hand value, which gives the editor
    // something to underline.
    await writeCode(page, `${EVERY_PANEL_OUTPUT}plot(1 +* 2)\n`)
    // Typing, unlike setting the text, brings up the suggestions after the dot.
    await page.keyboard.type('x = ta.')
    await page.locator('.suggest-widget.visible').waitFor()
    await page.locator('.squiggly-error').waitFor()
    await shoot('editor')
    // The suggestions are closed first, so that they do not cover the word to be hovered.
    await page.keyboard.press('Escape')
    await page.locator('.view-line').getByText('plotcandle').hover()
    await page.locator('.monaco-hover:not(.hidden)').waitFor()
    await shoot('hover')
  }

  await page.reload()
  // While the page is reloading, asking for the plots can fail. Such a failure counts as no plots
  // yet, and the poll goes on for up to 30 seconds.
  await expect.poll(() => drawnPlots(page).catch(() => []), { timeout: 30_000 }).toContain('Change')
  // The picture waits for the worker's capture to finish. The result is dropped, so nothing has to
  // be carried from the page to the test; without a bridge there is nothing to wait for.
  await page.evaluate(() =>
    hostedChart.controller
      .getContext()
      .workerBridge?.capture()
      .then(() => {}),
  )
  await shoot('chart')
})
