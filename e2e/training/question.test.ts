import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openProduct, type PageOptions } from '#e2e/harness/openPage.ts'
import { exposeChart, openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** The dates of a running question lie before this, and those of the simulated market after it. */
const FIRST_TRUE_TIME = Date.UTC(2005, 0)

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function startQuestion(page: Page): Promise<void> {
  await pressRow(page, 'training')
  await button(page, 'Start').click()
  await page.getByText(/of 20$/).waitFor()
}

async function buyHalf(page: Page): Promise<void> {
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  await button(page, 'Buy 50%').click()
  await page.getByText(/^Long 50% · /).waitFor()
}

async function endQuestion(page: Page): Promise<void> {
  await button(page, 'End question').click()
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
  await button(page, 'Reveal').waitFor()
}

/** Everything that somebody could read in the page without asking a service. */
function readPage(page: Page): Promise<string> {
  return page.evaluate(() => {
    const stores = [localStorage, sessionStorage].map((store) => JSON.stringify(Object.entries(store)))
    return [document.documentElement.outerHTML, document.title, location.href, ...stores].join('\n')
  })
}

/**
 * Which words the text tells that it did not tell before. The watchlist may hold the instrument that a question is about,
 * and that tells nothing. Nor do a code's digits within a longer number.
 */
function toldWords(words: string[], text: string, before: string): string[] {
  const tells = (said: string, word: string) => new RegExp(`(?<!\\d|\\d\\.)${word}(?!\\d)`).test(said)
  return words.filter((word) => tells(text, word) && !tells(before, word))
}

test('a question goes on after a reload, and tells neither its instrument nor a date before it has ended', async () => {
  const heard: Promise<string>[] = []
  let review: Promise<{ data: DrillReview }> | undefined
  const page = await openChart()
  const drills = OPERATIONS_ROUTES.drills
  page.on('response', (response) => {
    if (!response.url().includes(drills)) return
    if (/\/sessions\/[^/]+$/.test(response.url()) && !response.url().endsWith('active')) {
      review = response.json()
    } else if (!response.url().endsWith('/finish')) {
      // The reload gives up what is still on its way.
      heard.push(response.text().catch(() => ''))
    }
  })
  const before = await readPage(page)
  await startQuestion(page)
  await buyHalf(page)
  await page.keyboard.press('ArrowRight')
  await page.getByText('Day 1 of 20').waitFor()
  const read = [await readPage(page)]

  await page.reload()
  await waitForSeries(page)
  await startQuestion(page)
  await page.getByText('Day 1 of 20').waitFor()
  await button(page, 'Close position').click()
  await page.getByRole('group', { name: 'Last trade' }).waitFor()
  await page.keyboard.press('ArrowRight')
  await page.getByText('Day 2 of 20').waitFor()
  const served = (await Promise.all(heard)).join()
  // Among thousands of prices and volumes, some number may well be the code.
  const servedTexts = served.replaceAll(/(?<=[:,[])-?[\d.]+(?=[,\]}])/g, '')
  read.push(await readPage(page), servedTexts)

  await endQuestion(page)
  await button(page, 'Reveal').click()
  await page.getByText('Hide again').waitFor()
  const { code, name } = (await review!).data.symbol
  const times = served.match(/\b\d{12,13}\b/g)!
  expect(toldWords([code, name], read.join('\n'), before)).toEqual([])
  expect(times.filter((time) => Number(time) > FIRST_TRUE_TIME)).toEqual([])

  await button(page, 'Leave training').last().click()
  await waitForSeries(page, { code: '600519' })
  await startQuestion(page)
  await buyHalf(page)
  await page.keyboard.press('Space')
  await page.getByText('Day 1 of 20').waitFor()
})

test('nothing on the page names the instrument of a visitor, whose question ends with the same choices', async () => {
  const options: PageOptions = { language: 'en', prepare: (opened) => opened.addInitScript(exposeChart) }
  const page = await openProduct('/', options)
  await waitForSeries(page)
  const before = await readPage(page)
  await startQuestion(page)
  await buyHalf(page)
  const { code, name } = await page.evaluate(() => workspaceState().currentSymbol!)
  const read: string[] = []
  for (const pane of ['News', 'Alerts', 'Watchlist', 'Training']) {
    await page
      .locator('.rail')
      .getByRole('button', { name: new RegExp(`^${pane}`) })
      .click()
    await page.locator('.pane').getByRole('heading', { name: pane }).first().waitFor()
    read.push(await page.evaluate(() => document.documentElement.outerHTML + document.title + location.href))
  }
  expect(toldWords([code, name], read.join('\n'), before)).toEqual([])
  await endQuestion(page)
  await button(page, 'Reveal').click()
  await page.locator('.instrument-button').filter({ hasNotText: 'Question' }).waitFor()
})
