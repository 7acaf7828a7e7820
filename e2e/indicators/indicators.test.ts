/*
 * Tests the way from finding an indicator to keeping it: search and keyboard, settings with undo,
 * presets, templates, and touch on a phone. Actions go through the visible page, while results are
 * often read from the workspace state with indicatorsOf, which returns a copy as of that moment.
 * So a change that takes time is polled or awaited on the page, and one expected at once is read
 * directly. Some tests change the state through workspaceState, to see the page follow.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openTabBeside, untilOpen } from '#e2e/start/visitor.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { addAndEdit, indicatorsOf, openPicker, rowOf } from './indicatorJourney.ts'

test('pinyin and Enter add an indicator, the arrows reach the next, and a star keeps it', async () => {
  const page = await openWorkbench('/', { language: 'zh-CN' })
  await openPicker(page)
  // These are the first letters of the syllables bu lin dai, the pinyin of 布林带. Nothing is clicked
  // first, so the search field must have the focus once the picker is open.
  await page.keyboard.type('bld')
  await rowOf(page).getByText('BOLL 布林带').waitFor()
  // The arrow has to go on from the row that was just added, so the second Enter adds BBW and
  // doesn't take BOLL away.
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect((await indicatorsOf(page)).map(({ type }) => type)).toEqual(['BOLL', 'BBW'])
  await rowOf(page).getByRole('button', { name: '加入收藏' }).click()
  await page.getByRole('button', { name: /^收藏\s*1$/ }).click()
  await expect.poll(() => page.locator('.indicator-row__name').allInnerTexts()).toEqual(['BOLL 布林带'])
})

test('the arrows go on into the scripts, and Enter does nothing while an input method composes', async () => {
  const page = await openWorkbench()
  const search = await openPicker(page)
  // An input method uses Enter to accept its text. The event is made by hand, since a plain key
  // press wouldn't be marked as composing.
  await search.dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  expect(await indicatorsOf(page)).toEqual([])

  const lastScript = page.locator('.script-row').last()
  await lastScript.waitFor()
  const rowCount = await page.locator('.indicator-row').count()
  // One press per ten rows, rounded up: 95 rows get ten presses. This reaches the end if a press
  // moves by at least ten rows and stops at the last one.
  for (let row = 0; row < rowCount; row += 10) await page.keyboard.press('PageDown')
  await page.keyboard.press('Enter')
  await lastScript.locator('.indicator-row__toggle[aria-pressed="true"]').waitFor()
})

test('each edit acts at once and is one undo step, and the popup follows', async () => {
  const page = await openWorkbench()
  const settings = await addAndEdit(page, 'boll')
  const boll = async () => (await indicatorsOf(page))[0]!
  const period = settings.getByRole('textbox', { name: 'Period' })
  // The popup gets the focus first, so that the keys mean the undo of the workspace and not that
  // of the text field.
  const undo = async () => {
    await page.locator('.indicator-popup').focus()
    await page.keyboard.press('Control+z')
  }

  const slider = settings.getByRole('slider').first()
  // The popup may still be on its way to its place. Hovering waits until it is there.
  await slider.hover()
  // Measured after the hover, since a box taken while the popup still moves would send the mouse
  // to the wrong place.
  const track = (await slider.boundingBox())!
  await page.mouse.move(track.x + 20, track.y + track.height / 2)
  await page.mouse.down()
  // The drag passes through many values, yet the one undo below has to bring back 20.
  await page.mouse.move(track.x + 200, track.y + track.height / 2, { steps: 30 })
  await page.mouse.up()
  expect((await boll()).params['period']).toBeGreaterThan(200)
  await undo()
  await expect.poll(() => period.inputValue()).toBe('20')

  await period.selectText()
  // Typed digit by digit, it passes 9 and 99, which are within 2 to 500, before 999 and 9999 are
  // refused. The undo has to take back those values in between as well.
  await page.keyboard.type('9999')
  expect(await settings.getByRole('alert').innerText()).toBe('Enter a number from 2 to 500')
  await undo()
  await expect.poll(() => period.inputValue()).toBe('20')

  await settings.getByRole('button', { name: 'Optimize' }).click()
  await page
    .getByText(/past bars/)
    .first()
    .waitFor()

  await settings.getByRole('tab', { name: 'Style' }).click()
  // Kept for two checks: that only the second color changes, and that restoring the defaults
  // brings all of them back.
  const before = (await boll()).style.colors
  await settings
    .getByRole('group', { name: 'Upper' })
    .getByRole('button', { name: /Choose a color/ })
    .click()
  await page.getByRole('button', { name: '#089981' }).click()
  expect((await boll()).style.colors).toEqual(before.with(1, '#089981'))

  await settings.getByRole('tab', { name: 'Visibility' }).click()
  await settings.getByText('All timeframes').click()
  await settings.getByText('Choose at least one timeframe').waitFor()
  // Choosing no timeframe shows the message but isn't saved. The indicator still has no list of
  // timeframes until "Daily" makes it one.
  expect((await boll()).visibleTimeframes).toBeUndefined()
  await settings.getByText('Daily').click()
  expect((await boll()).visibleTimeframes).toEqual(['1d'])

  await settings.getByRole('button', { name: 'Restore defaults' }).click()
  expect(await boll()).toMatchObject({ params: { period: 20, stdDev: 2 }, style: { colors: before } })
  // Restoring touches parameters, colors and timeframes together, and one undo brings the
  // timeframes back.
  await undo()
  expect((await boll()).visibleTimeframes).toEqual(['1d'])

  // Removed from outside the popup, which must not stay open for an indicator that is gone.
  await page.evaluate(() => workspaceState().removeIndicator('BOLL'))
  await settings.waitFor({ state: 'detached' })
})

test('a period can be typed through one that the list has, and presets are saved', async () => {
  const page = await openWorkbench()
  const settings = await addAndEdit(page, 'ma')
  const periods = async () => (await indicatorsOf(page))[0]!.params['periods']
  await settings.getByRole('textbox', { name: 'Period 4' }).selectText()
  // On its way to 100 the text is 10 for a moment, which the list already has as its second
  // period. If equal periods were merged while typing, the fourth field would be lost.
  await page.keyboard.type('100')
  expect(await periods()).toEqual([5, 10, 20, 100])

  await settings.getByRole('button', { name: 'Save as preset' }).click()
  await page.keyboard.type('Dropped')
  // Escape gives up the preset's name. The last line of this test checks that none was saved.
  await page.keyboard.press('Escape')
  await settings.getByRole('button', { name: 'Save as preset' }).click()
  // The line break is typed as Enter and confirms the name.
  await page.keyboard.type('Mine\n')
  await settings.getByRole('button', { name: 'Short term' }).click()
  expect(await periods()).toEqual([5, 10, 20])
  await settings.getByRole('button', { name: 'Mine', exact: true }).click()
  expect(await periods()).toEqual([5, 10, 20, 100])
  expect(await settings.getByText('Dropped').count()).toBe(0)
})

test('a template is saved from the legend, and loaded after a reload', async () => {
  const page = await openWorkbench()
  await (await openPicker(page)).fill('boll')
  for (const key of ['Enter', 'Escape', 'Escape']) await page.keyboard.press(key)
  const name = page.getByRole('button', { name: 'Open the settings of Bollinger Bands' })
  await name.hover()
  await page.getByRole('button', { name: 'Save as template' }).click()
  await page.keyboard.type('Swing\n')
  // Saving gives the focus back to a button of the legend. Waiting for it means that the name's
  // field is done before the next click.
  await page.locator('.indicator-panel__header button:focus').waitFor()
  await name.click()
  // Moves the period from 20 to 21, so the indicator differs from its template and the update is
  // offered.
  await page.getByRole('button', { name: 'Increase Period' }).click()
  await page.getByRole('button', { name: 'Update the template Swing' }).waitFor()

  await page.reload()
  await waitForSeries(page)
  await name.hover()
  await page.getByRole('button', { name: 'Indicator templates' }).click()
  await page.locator('.indicator-templates').waitFor()
  await photograph(page, 'indicators/templates', { animations: 'disabled' })
  await page.getByRole('button', { name: 'Swing', exact: true }).click()
  await page.getByRole('button', { name: 'Load template' }).click()
  // Loading the template has to bring back its 20 in place of the 21 from before the reload.
  await expect.poll(() => indicatorsOf(page)).toMatchObject([{ type: 'BOLL', params: { period: 20 } }])

  await page.evaluate(() => workspaceState().updateIndicator('BOLL', { params: { period: 21, stdDev: 2 } }))
  const update = page.getByRole('button', { name: 'Update the template Swing' })
  await update.click()
  // The offer goes away once template and indicator agree again.
  await update.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Indicator templates' }).click()
  await page.getByRole('button', { name: 'Delete the template Swing' }).click()
  await page.getByRole('button', { name: 'Delete template', exact: true }).click()
  await page.locator('.indicator-template-badge').waitFor({ state: 'detached' })
  // Deleting the template leaves the indicator as it is, with the period of 21.
  expect(await indicatorsOf(page)).toMatchObject([{ type: 'BOLL', params: { period: 21 } }])
})

test('two tabs each save a template, and both stay', async () => {
  const page = await openWorkbench()
  const tab = await openTabBeside(page)
  await untilOpen(tab)
  // Adds an indicator in the given tab and saves the newest entry of the legend as a template. It
  // returns only when the badge shows, so the second tab saves after the first is done.
  async function saveIn(saver: Page, text: string): Promise<void> {
    await (await openPicker(saver)).fill(text)
    for (const key of ['Enter', 'Escape', 'Escape']) await saver.keyboard.press(key)
    await saver
      .getByRole('button', { name: /^Open the settings of/ })
      .last()
      .hover()
    await saver.getByRole('button', { name: /^Save as/ }).click()
    await saver.keyboard.type(`My ${text}\n`)
    await saver.locator('.indicator-template-badge', { hasText: `My ${text}` }).waitFor()
  }
  await saveIn(page, 'boll')
  await saveIn(tab, 'sma')

  // The badge from the other tab has to arrive here first. The list must then still have the
  // template saved here, which a tab writing its own older list would have dropped.
  await page.locator('.indicator-template-badge', { hasText: 'My sma' }).hover()
  await page.getByRole('button', { name: 'Indicator templates' }).click()
  await page.locator('.indicator-templates').getByText('My boll').waitFor()
})

test('on a phone a scroll or a long press toggles nothing, and back closes one layer at a time', async () => {
  const page = await openWorkbench('/', PHONE)
  const search = await openPicker(page)
  const touch = await page.context().newCDPSession(page)
  // An end of touch is sent without a position, as no finger is left on the screen.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 120, y }] : [] })
  // The analyses, which come first, can't be favorites.
  const row = page.locator('.indicator-tab-row:has(.indicator-star)').first()
  // A trial tap touches nothing. It waits until the row is in place and can be tapped, so that the
  // box read next is right.
  await row.tap({ trial: true })
  await send('touchStart', (await row.boundingBox())!.y + 20)
  // The finger stays down until the menu appears, which makes it a long press. Lifting it
  // afterwards must not count as a tap on the row.
  await page.getByRole('menuitem', { name: 'Add to favorites' }).waitFor()
  await send('touchEnd')
  await page.getByRole('menuitem', { name: 'Add to favorites' }).tap()
  await row.tap({ trial: true })
  // Sent without waiting for the answers in between, so the finger moves on at once from 600 to
  // 440 and doesn't rest long enough for a long press.
  await Promise.all([send('touchStart', 600), ...[560, 500, 440].map((y) => send('touchMove', y)), send('touchEnd')])
  expect(await indicatorsOf(page)).toEqual([])
  // The favorite comes from the menu's tap, while neither gesture has added an indicator.
  expect(await page.evaluate(() => workspaceState().favoriteIndicators)).toHaveLength(1)

  const settings = await addAndEdit(page, 'macd', search)
  // The picker is hidden beneath the settings, not closed. The first step back removes the
  // settings and makes the search field usable again, and the second closes the picker.
  await search.waitFor({ state: 'hidden' })
  await page.goBack()
  await settings.waitFor({ state: 'detached' })
  await search.tap({ trial: true })
  await page.goBack()
  await search.waitFor({ state: 'detached' })
})
