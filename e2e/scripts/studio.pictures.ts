// The studio from its empty state to a report: the large editor, the settings, and a script that the engine half knows.
import { test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { closeEditor, editInStudio, openStudio, studioOf, TWO_AVERAGES } from './studioJourney.ts'

const LAPTOP = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 1 }

test.each([
  { theme: 'classic-dark', language: 'en', screen: LAPTOP },
  { theme: 'classic-light', language: 'zh-CN', screen: LAPTOP },
  { theme: 'eye-dark', language: 'en', screen: { ...PHONE, deviceScaleFactor: 1 } },
] as const)('$theme, $language', async ({ theme, language, screen }) => {
  const page = await openWorkbench('/', { ...screen, language })
  // The theme in the name keeps the pictures of the three cases apart.
  const shoot = (name: string) => photograph(page, `studio/${theme}-${name}`, { animations: 'disabled' })
  await page.evaluate((id) => workspaceState().setTheme(id), theme)
  await openStudio(page)
  await shoot('empty')

  const editor = await editInStudio(page, TWO_AVERAGES)
  await editor.locator('[aria-pressed]').first().click()
  await editor.locator('[data-guide-target="run-btn"]').click()
  // The first run of a strategy asks for its settings, and it starts only when that dialog is
  // submitted below.
  await page.locator('.run-config').waitFor()
  await shoot('settings')
  await page.locator('.ks-dialog__footer [type="submit"]').click()
  // The success entry need only exist in the document. The default would also wait for it to be
  // visible.
  await editor.locator('[data-level="success"]').waitFor({ state: 'attached' })
  await shoot('editor')
  await closeEditor(page)
  await shoot('report')

  // An indicator runs without the settings dialog, so Run is pressed below with nothing to
  // confirm.
  await editInStudio(page, 'indicator("Half known")\nplot(ta.rsi(close, 14))\nplot(request.dividends("AAPL"))')
  await closeEditor(page)
  await studioOf(page).locator('[data-guide-target="run-btn"]').click()
  await studioOf(page).locator('.script-compatibility > button').click()
  // The list of compatibility notes is opened first, and the picture waits until the status has
  // left "running", so that it does not catch a run halfway.
  await studioOf(page).locator('.script-status:not([data-status="running"])').waitFor()
  await shoot('indicator')
})
