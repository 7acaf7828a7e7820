/*
 * Compares the figures in the agent's answers with those worked out from the chart's own candles:
 * for the visible bars, for bars chosen by dragging, and at several points of a replay. `levelsOf`
 * reads what an answer claims, while `visibleBars` and `extremesOf` give what it is held against.
 * Other checks follow a reload in the middle of a question, a table that opens a stock, the source
 * of a quoted price, and a draft that outlives the closed panel.
 */
import { expect, test } from 'vitest'
import { answersIn, ask, dragOver, extremesOf, levelsOf, openAgent, visibleBars } from './agentJourney.ts'

test('an answer has the figures of the chart, of the chosen bars alone, and is there once after a reload', async () => {
  const { page, panel } = await openAgent()
  const answer = await ask(panel, 'Where are the high and the low?')
  const shown = await visibleBars(page)
  const levels = await levelsOf(answer)
  // The last bar of a living market may have reached further since.
  const [closed, living] = [
    await extremesOf(page, shown.start, shown.end - 1),
    await extremesOf(page, shown.start, shown.end),
  ]
  // The extremes are read after the answer, so the answer may lie between the two: with a closed
  // high of 100 and a living one of 103, 101 passes and 99 fails. For the low the order is
  // reversed.
  expect(levels['Range high']).toBeGreaterThanOrEqual(closed.high)
  expect(levels['Range high']).toBeLessThanOrEqual(living.high)
  expect(levels['Range low']).toBeLessThanOrEqual(closed.low)
  expect(levels['Range low']).toBeGreaterThanOrEqual(living.low)

  // Both ends count, hence 11 bars: with an end of 500 these are 470 to 480. They lie well before
  // the living bar, so the figures can be compared exactly.
  const [from, to] = [shown.end - 30, shown.end - 20]
  await panel.getByRole('button', { name: 'More tools' }).click()
  await page.getByRole('menuitem', { name: 'Choose bars' }).click()
  await dragOver(page, from, to)
  await panel.getByText('11 bars').waitFor()
  const { high, low } = await extremesOf(page, from, to)
  expect(await levelsOf(await ask(panel, 'Where are the high and the low?'))).toMatchObject({
    'Range high': high,
    'Range low': low,
  })

  await panel.locator('textarea').fill('Why did it fall?')
  await panel.locator('textarea').press('Enter')
  // The reload comes without waiting for the third answer. A count of three then shows that the
  // question was neither lost nor sent twice, and the empty composer that it isn't left as a
  // draft.
  await page.reload()
  await answersIn(panel).nth(2).waitFor()
  await panel.getByText('No language model is set here').waitFor()
  expect({ answers: await answersIn(panel).count(), typed: await panel.locator('textarea').inputValue() }).toEqual({
    answers: 3,
    typed: '',
  })
  const offered = panel.getByRole('list', { name: 'Go on with' }).getByRole('button').first()
  const question = await offered.textContent()
  await offered.click()
  await answersIn(panel).nth(3).getByText(question!).waitFor()
})

test('an answer brings its table, from which a stock opens, and its sources', async () => {
  const { page, panel } = await openAgent()
  // On some days there are none.
  const answer = await ask(panel, 'Which stocks were limit up on 2026-03-06?')
  await answer.getByRole('button', { name: 'Expand' }).click()
  const table = page.getByRole('dialog').getByRole('table')
  // Row 0 is the header.
  const [name, code] = await table.getByRole('row').nth(1).getByRole('cell').allTextContents()
  await table.getByRole('button', { name: `View ${name} on the chart` }).click()
  await table.waitFor({ state: 'detached' })
  // Six characters are enough: a cell with `600519.SH` fits a chart whose code is `600519` or
  // `600519.SH`.
  await page.waitForFunction((opened) => opened!.startsWith(hostedChart.session.symbol!.code.slice(0, 6)), code)

  const quoted = await ask(panel, 'What is the latest price?')
  await quoted.getByRole('button', { name: 'Source 1' }).click()
  await quoted.getByRole('row', { name }).waitFor()
  const shown = await quoted.getByRole('img', { name: /^Last / }).textContent()
  expect(await quoted.getByRole('row', { name }).textContent()).toContain(shown)
})

test('during a replay the agent knows only what the replay has shown', async () => {
  const { page, panel } = await openAgent()
  const cut = (await visibleBars(page)).end - 40
  await page.evaluate((bar) => {
    workspaceState().setReplayMode(true)
    workspaceState().setReplayIndex(bar)
  }, cut)
  await panel.getByText(/only market data and information before/).waitFor()
  for (const step of [0, 1, 7]) {
    await page.evaluate((bar) => workspaceState().setReplayIndex(bar), cut + step)
    // The question must wait until the chart has followed the replay, or the answer and the
    // extremes could belong to different bars. With a cut at 460, the rounds end at 460, 461 and
    // 467.
    await page.waitForFunction((bar) => hostedChart.controller.getViewport().getVisibleRange().end === bar, cut + step)
    const { start, end } = await visibleBars(page)
    const levels = await levelsOf(await ask(panel, 'Where are the high and the low?'))
    const { high, low } = await extremesOf(page, start, end)
    expect(levels, `after ${step} steps`).toMatchObject({ 'Range high': high, 'Range low': low })
  }
  await panel.locator('textarea').fill('And now?')
  await page.locator('.chart-container').focus()
  await page.keyboard.press('Alt+a')
  await panel.waitFor({ state: 'detached' })
  await page.keyboard.press('Alt+a')
  await expect.poll(() => panel.locator('textarea').inputValue()).toBe('And now?')
})
