/*
 * Takes a finished question to its poster, photographs that before and after a board name is set,
 * and saves it. The name must be accepted before the last photograph and the download, which both
 * show the named state.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { button, finishQuestion } from './finishQuestion.ts'

test('the result of a question is saved as a picture under the name that its player chose', async () => {
  const page = await openChart('/', { viewport: { width: 1440, height: 1000 }, deviceScaleFactor: 2 })
  await finishQuestion(page)
  await button(page, 'Poster').click()
  const poster = page.getByRole('img', { name: 'Poster preview' })
  await poster.waitFor()
  await photograph(page, 'poster/unnamed')
  await button(page, 'Set board name').click()
  const name = page.getByRole('textbox', { name: 'Board name' })
  // One character is below the least of 2, so the field stays open for the second try, whose 9
  // characters fit.
  await name.fill('a')
  await button(page, 'Save').click()
  await page.getByText('Use 2 to 16 characters.').waitFor()
  await photograph(page, 'poster/name')
  await name.fill('Chart_Ada')
  await button(page, 'Save').click()
  await button(page, 'Change your board name').waitFor()
  await poster.waitFor()
  await photograph(page, 'poster/named')

  // Listening begins before the click, since the download may start at once.
  const download = page.waitForEvent('download')
  await button(page, 'Save image').click()
  expect((await download).suggestedFilename()).toMatch(/^kestrune-poster-\d+\.png$/)
})
