/*
 * Follows a shared indicator over the phone's pages: a newly registered account publishes it
 * through the API, the phone finds it among the community's scripts and puts it on the chart, and
 * the set is saved, renamed and deleted as a template. After that the settings are opened twice,
 * once to come back to the list and once to go on to the agent. The address and the depth of
 * layers kept in `history.state` tell when a step has ended, since a step back taken too early
 * would lead elsewhere.
 */
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'

const SHARED = {
  title: 'Halfway',
  description: 'The middle of each bar, smoothed.',
  tags: ['Trend'],
  code: '//@version=5\nindicator("Halfway", overlay=true)\nplot(ta.sma(hl2, 20))',
}

test('a shared indicator goes onto the chart, the set becomes a template, and settings lead back to the list or to the agent', async () => {
  const author = await registerAccount()
  await operationsClient().call(`${COMMUNITY_ROOT}/my/scripts`, { token: author.token, body: SHARED })
  // A tap on a sheet that is still rising can land beside its button.
  const page = await openWorkbench('/', { ...PHONE, reducedMotion: 'reduce' })
  const path = () => new URL(page.url()).pathname
  // Reads how many layers the app has noted in the current history entry. The address alone can't
  // tell this, as layers open and close without changing it.
  const layersInHistory = () => page.evaluate(() => (history.state as { __ksOverlayDepth: number }).__ksOverlayDepth)
  await pressRow(page, 'indicators')
  await page.getByRole('button', { name: 'Scripts' }).tap()
  await page.getByRole('tab', { name: 'Community' }).tap()
  await page.getByPlaceholder('Search scripts').fill('halfway')
  await page
    .getByRole('button', { name: /^Halfway/ })
    .first()
    .tap()
  await page.getByRole('tab', { name: 'Library' }).tap()
  // The switch in the library shows that the tap in the community list has put the script on the
  // chart, not merely opened it.
  await expect.poll(() => page.getByRole('switch', { name: 'Show Halfway' }).isChecked()).toBe(true)
  await page.goBack()

  // On the chart, where a step too far would lead, buttons with nearly these names ask for the name elsewhere.
  await page.getByRole('button', { name: 'Templates', exact: true }).tap()
  await page.getByRole('button', { name: 'Save as template' }).tap()
  await enterText(page.getByRole('textbox', { name: 'Template name' }), 'Mornings')
  // The pressed state means that the new template counts as the one in use. Renaming must keep
  // that, so the same is asked of "Evenings" below.
  await page.getByRole('button', { name: /^Mornings/, pressed: true }).waitFor()
  await page.getByRole('button', { name: 'Actions for Mornings' }).tap()
  await page.getByRole('menuitem', { name: 'Rename' }).tap()
  await enterText(page.getByRole('textbox', { name: 'Template name' }), 'Evenings')
  await page.getByRole('button', { name: /^Evenings/, pressed: true }).waitFor()
  await page.getByRole('button', { name: 'Actions for Evenings' }).tap()
  await page.getByRole('menuitem', { name: 'Delete' }).tap()
  await page.getByRole('button', { name: 'Delete template' }).tap()
  await page.getByRole('button', { name: /^Evenings/ }).waitFor({ state: 'detached' })
  // The question takes a step back of its own, and another one meanwhile would be lost.
  await expect.poll(layersInHistory).toBe(1)
  // With a depth of 1 there is one layer left to close, and this step takes it, so the list of
  // indicators can be tapped again.
  await page.goBack()

  await page
    .getByRole('button', { name: /^Bollinger/ })
    .first()
    .tap()
  const search = page.locator('.indicator-list input')
  // Typed for the sake of the way back: the text must still be there after the settings have led
  // to the chart and returned.
  await search.fill('boll')
  await page.locator('.indicator-tab-row [aria-label^="Settings of"]').first().tap()
  // The settings open over the chart and not over the list, so leaving them is a change of page,
  // and one step back has to restore `/indicator`.
  await expect.poll(path).toBe('/chart')
  await page.locator('.m-sheet--open').waitFor()
  await page.goBack()
  await expect.poll(path).toBe('/indicator')
  await expect.poll(() => search.inputValue()).toBe('boll')

  await page.locator('.indicator-tab-row [aria-label^="Settings of"]').first().tap()
  await page
    .locator('.m-sheet--open')
    .getByRole('button', { name: /^Ask AI/ })
    .tap()
  await page.getByRole('menuitem', { name: 'Write your own question' }).tap()
  await expect.poll(path).toBe('/ai')
  // The user writes on after the name of what it is about.
  await expect.poll(() => page.locator('.agent-panel textarea').inputValue()).toMatch(/^The indicator .+:\s*$/)
  await expect.poll(() => page.locator('.m-sheet--open').count()).toBe(0)
  // The sheet and its menu have left no entries between the agent and the chart, so a single step
  // is enough.
  await page.goBack()
  await expect.poll(path).toBe('/chart')
})
