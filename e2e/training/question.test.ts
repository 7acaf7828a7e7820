/*
 * Plays questions while looking for anything that would give their instrument or dates away. The
 * first test keeps a watch over a question and its reload, and compares what was gathered with the
 * true name once that is revealed. The second reads the page with one pane after another open, and
 * searches it for the symbol that the page's own state holds.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openProduct, type PageOptions } from '#e2e/harness/openPage.ts'
import { exposeChart, openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { button, buyHalf, endQuestion, playTo } from './finishQuestion.ts'
import { namesInstrument, QuestionWatch, readPage } from './QuestionWatch.ts'

/** The dates of a running question lie before this, and those of the simulated market after it. */
const FIRST_TRUE_TIME = Date.UTC(2005, 0)

/**
 * Serves to begin a question and to return to one: after a reload the same presses lead back to
 * the day that was reached.
 */
async function startQuestion(page: Page): Promise<void> {
  await pressRow(page, 'training')
  await button(page, 'Start').click()
  await page.getByText(/of 20$/).waitFor()
}

test('a question goes on after a reload, and tells neither its instrument nor a date before it has ended', async () => {
  const page = await openChart()
  const watch = await QuestionWatch.begin(page)
  await startQuestion(page)
  const day = await buyHalf(page)
  await playTo(page, day + 1)
  await watch.look()

  await page.reload()
  await waitForSeries(page)
  await startQuestion(page)
  await page.getByText(`Day ${day + 1} of 20`).waitFor()
  await playTo(page, day + 2)
  await watch.stop()

  await endQuestion(page)
  await button(page, 'Reveal').click()
  const name = page.locator('.instrument-button strong', { hasNotText: 'Question' })
  expect(await watch.placesThatTold(await name.innerText())).toEqual([])
  // Numbers of 12 or 13 digits are taken for times in milliseconds; those of 12 end in September
  // 2001. `FIRST_TRUE_TIME` is 1104537600000, so a later one would be a true date. Without a
  // single match the test fails here, so an empty record cannot pass.
  const times = (await watch.readAnswers()).match(/\b\d{12,13}\b/g)!
  expect(times.filter((time) => Number(time) > FIRST_TRUE_TIME)).toEqual([])

  await button(page, 'Leave training').last().click()
  await waitForSeries(page, { code: '600519' })
  await startQuestion(page)
  const nextDay = await buyHalf(page)
  // Space starts the playing. With `nextDay` at 3, the pattern below refuses "Day 3 of 20" but
  // takes "Day 4 of 20" or "Day 13 of 20".
  await page.keyboard.press('Space')
  // The playing goes on, and shows no day for long.
  await page.getByText(new RegExp(`^Day (?!${nextDay} )\\d+ of 20$`)).waitFor()
})

test('nothing on the page names the instrument of a visitor, whose question ends with the same choices', async () => {
  const options: PageOptions = { language: 'en', prepare: (opened) => opened.addInitScript(exposeChart) }
  const page = await openProduct('/', options)
  await waitForSeries(page)
  // Read before the question starts, so a name that stood on the page already does not count as
  // told by it.
  const before = Object.values(await readPage(page)).join('\n')
  await startQuestion(page)
  await buyHalf(page)
  const symbol = await page.evaluate(() => workspaceState().currentSymbol!)
  const read: string[] = []
  for (const pane of ['News', 'Alerts', 'Watchlist', 'Training']) {
    await page
      .locator('.rail')
      .getByRole('button', { name: new RegExp(`^${pane}`) })
      .click()
    await page.locator('.pane').getByRole('heading', { name: pane }).first().waitFor()
    // The title and the address are added because either could name the instrument too.
    read.push(await page.evaluate(() => document.documentElement.outerHTML + document.title + location.href))
  }
  // The watchlist may hold the instrument, and that tells nothing.
  expect(namesInstrument(read.join('\n'), symbol) && !namesInstrument(before, symbol)).toBe(false)
  await endQuestion(page)
  await button(page, 'Reveal').click()
  await page.locator('.instrument-button').filter({ hasNotText: 'Question' }).waitFor()
})
