/*
 * Uses the analyses as a visitor does, through menus, settings, labels on the chart and the
 * indicator list, and then compares what the page shows with the state the chart's controller
 * holds. Each test opens a page of its own with openEther, so none depends on what another
 * switched on. Results arrive some time after a click, which is why nearly every step waits for a
 * condition.
 */
import { expect, test } from 'vitest'
import { showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { addAnalyses, clickChanLunPoint, clickMark, openEther } from './analysesJourney.ts'

test('a ChanLun point explains itself, until the timeframe changes', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'ChanLun')
  await clickChanLunPoint(page)
  // The pattern starts inside the word, so an upward and a downward turn both match, and [^]* also
  // runs across line breaks.
  expect(await page.locator('.chanlun-explain').innerText()).toMatch(
    /ward turn, type \d[^]*Known since[^]*Why it stands/,
  )

  await page.locator('.chanlun-explain dd', { hasText: '…' }).waitFor({ state: 'detached' })
  await showTimeframe(page, '1h')
  await page.locator('.chanlun-explain').waitFor({ state: 'detached' })

  await showTimeframe(page, '4h')
  // In a narrow window the same point is explained in a dialog, so it is looked up by role and
  // name there.
  await page.setViewportSize({ width: 390, height: 844 })
  await clickChanLunPoint(page)
  await page
    .getByRole('dialog', { name: /ward turn, type \d/ })
    .getByText('Why it stands')
    .waitFor()
})

test('the lamp follows the votes, keeps its settings through a reload, and goes with its entry', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'Resonance')
  const panel = page.getByRole('region', { name: 'Resonance' })
  await panel.getByText('3 of 3 must agree.').waitFor()
  // The choice of 60% must reach the chart as 0.6, which is checked only after the reload, so it
  // also proves that the setting was stored.
  await panel.getByText('60%').click()
  await panel.getByText('Markers at the bars').locator('..').locator('label').click()
  await page.waitForFunction(
    () => hostedChart.controller.getContext().resonanceBars.at(-1)?.totalEnabledIndicators === 3,
  )

  await page.reload()
  await waitForSeries(page)
  await page.getByRole('meter').waitFor()
  await page.waitForFunction(() => hostedChart.controller.getContext().resonanceThreshold === 0.6)
  // The tally and the lamp are read in one go inside the page, because a tick between two separate
  // reads could change the votes. With 2 long and 1 short, the lamp's text has to end in ": 2
  // long, 1 short".
  await page.waitForFunction(() => {
    const tally = hostedChart.controller.getContext().resonanceBars.at(-1)
    const lamp = document.querySelector('[role="meter"]')
    return tally && lamp?.ariaValueText?.endsWith(`: ${tally.longVotes} long, ${tally.shortVotes} short`)
  })

  await page.evaluate(() => workspaceState().removeIndicator('RESONANCE'))
  await page.getByRole('meter').waitFor({ state: 'detached' })
  await page.waitForFunction(() => hostedChart.controller.getContext().resonanceBars.length === 0)
})

test('Dow theory introduces itself once, and 12 can be typed where the least is 2', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'Dow theory')
  for (const name of ['Next', 'Next', 'Show ChanLun'])
    await page.getByRole('dialog').getByRole('button', { name }).click()
  // The guide's last button adds ChanLun beside Dow theory, so both results are awaited.
  await page.waitForFunction(
    () => hostedChart.controller.getChanLunResult() && hostedChart.controller.getDowTheoryResult(),
  )

  const field = page.getByRole('spinbutton', { name: 'Minimum swing bars' })
  await field.selectText()
  // Typed key by key, because the field passes through 1, which is below the least. Were that
  // corrected to 2 at once, the next key would make it 22.
  await field.pressSequentially('12')
  await page.waitForFunction(() => hostedChart.controller.getContext().dowTheoryParams.primaryMinBars === 12)
})

test.each([
  { type: 'PATTERNS', overlay: 'patternOverlay', panel: 'Patterns', term: 'Known since' },
  { type: 'WYCKOFF', overlay: 'wyckoffOverlay', panel: 'Wyckoff', term: 'Resistance' },
] as const)('a click on a label of $type opens its card', async ({ type, overlay, panel, term }) => {
  const page = await openEther()
  await addAnalyses(page, type)
  await clickMark(page, overlay)
  await page.getByRole('region', { name: panel }).getByText(term, { exact: true }).waitFor()
})

test('in a narrow window the list offers the analyses, and a held stepper runs down to its bound', async () => {
  const page = await openEther({ viewport: { width: 390, height: 844 } })
  await page.locator('[data-row="indicators"]').click()
  await page.locator('.indicator-list').getByText('Main force', { exact: true }).click()
  await page.waitForFunction(() => hostedChart.controller.getMainForceResult())
  await page.locator('.indicator-list').getByText('Divergences', { exact: true }).click()

  const stepper = page.getByRole('group', { name: 'Opacity' })
  await stepper.getByRole('button', { name: 'Decrease' }).hover()
  // Pressed and held rather than clicked, so the value has to keep falling by itself. The button
  // is released only once 10% shows, which is 0.1 in the chart.
  await page.mouse.down()
  await stepper.getByText('10%').waitFor()
  await page.mouse.up()
  await page.waitForFunction(() => hostedChart.controller.getContext().divergenceIdleAlpha === 0.1)
})
