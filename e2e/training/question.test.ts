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

test('a question goes on after a reload, and tells neither its instrument nor a date before it has ended', async () => {
  const heard: Promise<string>[] = []
  let review: DrillReview | undefined
  const page = await openChart()
  const drills = OPERATIONS_ROUTES.drills
  page.on('response', (response) => {
    if (!response.url().includes(drills)) return
    if (/\/sessions\/[^/]+$/.test(response.url()) && !response.url().endsWith('active')) {
      void response.json().then(({ data }: { data: DrillReview }) => (review = data))
    } else if (!response.url().endsWith('/finish')) {
      heard.push(response.text())
    }
  })
  // The watchlist may hold the instrument that the question is about, and that tells nothing.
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
  read.push(await readPage(page), served)

  await endQuestion(page)
  await button(page, 'Reveal').click()
  await page.getByText('Hide again').waitFor()
  const { code, name } = review!.symbol
  const said = read.join('\n')
  const times = served.match(/\b\d{12,13}\b/g)!
  const told = [code, name].filter((word) => said.includes(word) && !before.includes(word))
  expect(told).toEqual([])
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
  const said = read.join('\n')
  expect({ code: said.includes(code), name: said.includes(name) }).toEqual({ code: false, name: false })
  await endQuestion(page)
  await button(page, 'Reveal').click()
  await page.locator('.instrument-button').filter({ hasNotText: 'Question' }).waitFor()
})
