/*
 * Checks the frame around the phone's pages: which page an address or a swipe leads to, what the
 * back button undoes, and the hint for installing. The tests compare the address with what is on
 * the screen, because tabs, pages and sheets share one browser history. `expectPath` ties them
 * together by waiting until the app has settled on a path, which can be later than the tap or step
 * that caused it.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { dragFinger } from './gestures.ts'

const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Version/17.0 Mobile/15E148 Safari/604.1'

const pathOf = (page: Page) => new URL(page.url()).pathname
const expectPath = (page: Page, path: string) => expect.poll(() => pathOf(page)).toBe(path)

/** What each row of "Me" leads to. */
const SETTINGS = { theme: 'Appearance', language: 'Language', 'chart-settings': 'Chart' }

test('the phone starts on the last tab, every address leads to a page, and so does each row of "Me"', async () => {
  const page = await openWorkbench('/', PHONE)
  await expectPath(page, '/chart')
  await pressRow(page, 'watchlist')
  await page.locator('.watchlist').waitFor()
  // The bare address names no page, so it must lead to the tab used last: the watchlist now, where
  // the first start showed the chart.
  await page.goto(new URL('/app/', page.url()).href)
  await expectPath(page, '/watchlist')
  // The chart is created behind the first page.
  await waitForSeries(page)

  // Maps an address to the path it must end on. An unknown one falls back to the last tab. The
  // link to an instrument stands last, because the wait after the loop expects its chart to be the
  // open one.
  for (const [path, shown] of Object.entries({
    '/home': '/watchlist',
    '/nowhere': '/watchlist',
    '/alerts': '/alerts',
    '/?symbol=AAPL&market=US&type=stock': '/chart',
  })) {
    await page.goto(new URL(path, page.url()).href)
    await expectPath(page, shown)
  }
  await waitForSeries(page, { code: 'AAPL' })

  await pressRow(page, 'agent')
  await expectPath(page, '/ai')
  // Swipes left along the top of the page, from x 385 to x 185, which leads from the agent to the
  // tab after it.
  await dragFinger(page, { x: 385, y: 24 }, { x: -200 })
  await expectPath(page, '/me')
  for (const [row, tab] of Object.entries(SETTINGS)) {
    await page.locator(`.me-tab [data-row="${row}"]`).tap()
    await page.getByRole('tab', { name: tab, selected: true }).waitFor()
    await page.goBack()
    // The dialog covers the rows, so the next one can't be tapped before it has gone.
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  await page.locator('.me-tab [data-row="education"]').tap()
  await expectPath(page, '/education')
})

test('back takes each step of a long way: sheet, menu, page, tab', async () => {
  const page = await openWorkbench('/', { ...PHONE, reducedMotion: 'reduce' })
  const sheets = page.locator('.m-sheet--open')
  // The history is measured before the walk: three rows may add three entries, not six, although a
  // sheet can lie between two pages.
  const entries = await page.evaluate(() => history.length)
  const way = ['watchlist', 'chart', 'alerts']
  for (const row of way) {
    await pressRow(page, row)
    await expectPath(page, `/${row}`)
  }
  // It took over the entry of the sheet that led to it.
  expect(await page.evaluate(() => history.length)).toBe(entries + way.length)
  await pressRow(page, 'chart-type')
  // The menu lies on the sheet it was opened from, and both count as open sheets. Each step back
  // must take just the upper one.
  await expect.poll(() => sheets.count()).toBe(2)

  await page.goBack()
  await expect.poll(() => sheets.count()).toBe(1)
  await page.goBack()
  await expect.poll(() => sheets.count()).toBe(0)
  // The way in reverse, ending on the chart the phone began with.
  for (const row of ['alerts', 'chart', 'watchlist', 'chart']) {
    await page.goBack()
    await expectPath(page, `/${row}`)
  }
})

test('a link that asks to install the page shows an iPhone where its share button is', async () => {
  // The hint depends on the browser, so the page has to pass for Safari on an iPhone to be shown
  // the pointer at the bottom centre.
  const page = await openWorkbench('/?install=1', { ...PHONE, userAgent: IPHONE })
  const pointer = page.locator('.share-pointer[data-placement="bottom-center"]')
  await pointer.getByRole('button').press('Enter')
  await pointer.waitFor({ state: 'detached' })
  // The request to install leaves the address once it has been answered, so a reload would not
  // carry it again.
  expect(new URL(page.url()).search).toBe('')
})
