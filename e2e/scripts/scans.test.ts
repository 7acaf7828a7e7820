/*
 * Checks that a ranked row and the report it opens agree to the digit, for one instrument and
 * across several. The tests start a scan, read a row's cells, click it and poll the studio's
 * summary until the same figures are there. They repeat this after a reload, other timeframes,
 * other price adjustment and a replay. A last test follows favourite strategies from two accounts
 * into the studio's menu. Choosing a scan again without starting it brings back the last ranking,
 * which several steps rely on.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { chooseScan, COIN, FUTURE, openStudioWithStrategies, rowsOf, startScan, STOCK } from './scansJourney.ts'
import { openStudio, studioOf, TWO_AVERAGES } from './studioJourney.ts'

/** Clicks the row, and waits until the studio's summary has its return, drawdown, win rate, Sharpe ratio and trades. */
async function expectStudioToRepeat(row: Locator): Promise<void> {
  const page = row.page()
  // Counted from the end, so columns in front may differ between the two scans. Of the last seven
  // cells the first five are compared; with ten cells these are the fourth to the eighth. They are
  // read before the click, since opening a row leaves the ranking.
  const [total, drawdown, winRate, sharpe, trades] = (await row.getByRole('cell').allInnerTexts()).slice(-7)
  await row.click()
  await expect.poll(() => readSummary(page)).toEqual({ total, drawdown, winRate, sharpe, trades })
}

/**
 * Does not wait: with no summary on the page the text is empty and every field is undefined. A
 * caller that expects a new result has to poll.
 */
async function readSummary(page: Page) {
  const text = (await page.locator('.report-summary').allInnerTexts()).join()
  // Takes the first word after the label. For trades the label may swallow a line between:
  // "Trades", "7 won, 5 lost", "12" on three lines gives 12, where the bare label would give 7.
  const after = (label: string) => new RegExp(`${label}\\s+(\\S+)`).exec(text)?.[1]
  return {
    total: /^\S+%/.exec(text)?.[0],
    drawdown: after('Max drawdown'),
    winRate: after('Win rate'),
    sharpe: after('Sharpe ratio'),
    trades: after('Trades(?:\\s+\\d+ won.*)?'),
  }
}

/** The direction and the range of the next run. With a new direction, stores it. */
async function readRunSettings(page: Page, direction?: string): Promise<string[]> {
  // The comboboxes are found by position, the range first and the direction second. The values are
  // read after the choice, so the result already holds a new direction.
  await studioOf(page).getByRole('button', { name: 'Run options' }).click()
  await page.getByRole('menuitem').click()
  const choices = page.getByRole('dialog').getByRole('combobox')
  if (direction) await choices.nth(1).selectOption(direction)
  const values = [await choices.nth(0).inputValue(), await choices.nth(1).inputValue()]
  await page.getByRole('button', { name: direction ? 'Save settings' : 'Cancel', exact: true }).click()
  return values
}

test('the rank names what it left out, outlasts a reload, and a row opens with its own digits', async () => {
  const page = await openStudioWithStrategies()
  // Long only is stored before the scan, to see later that opening a row leaves the user's own
  // settings alone.
  const settings = await readRunSettings(page, 'long_only')
  await chooseScan(page, 'single')
  await startScan(page)
  // The script that looks ahead gets dashes for a rank and stands last. The row is polled because
  // the table can be there before its final rows are.
  await expect.poll(() => rowsOf(page).last().innerText()).toMatch(/^--\s+Peeker\s+Look-ahead/)
  const ranking = await page.locator('.scan-result').innerText()
  expect(ranking).toMatch(/Script failed\s+Broken \(.+\)\s+No trades\s+.*Sleeper/)

  await expectStudioToRepeat(rowsOf(page).filter({ hasNotText: 'Follower' }).first())
  const summary = await readSummary(page)
  // The digits are read without polling after each change of the chart's timeframe: the open
  // result must not follow the chart.
  for (const timeframe of ['1h', '1d']) {
    await showTimeframe(page, timeframe)
    expect(await readSummary(page)).toEqual(summary)
  }
  await studioOf(page).getByText('Outdated', { exact: true }).waitFor({ state: 'detached' })
  expect(await readRunSettings(page)).toEqual(settings)

  await page.reload()
  await waitForSeries(page)
  await openStudio(page)
  await chooseScan(page, 'single')
  // No scan is started after the reload, so the same text can only come from a ranking that was
  // kept.
  await expect.poll(() => page.locator('.scan-result').innerText()).toBe(ranking)
})

test('a row keeps its digits after a change of price adjustment, and in a replay', async () => {
  const page = await openStudioWithStrategies()
  const follower = rowsOf(page).filter({ hasText: 'Follower' })
  // Ranks the one strategy alone, so `follower` matches a single row, and returns the text of its
  // last cell.
  const rankFollower = async () => {
    await chooseScan(page, 'single')
    await page.getByRole('button', { name: /Pick by hand/ }).click()
    await page.getByRole('checkbox', { name: 'Follower' }).check()
    await startScan(page)
    return follower.getByRole('cell').last().innerText()
  }
  const liveDates = await rankFollower()
  await page.keyboard.press('Escape')
  await page.locator('[data-row="settings"]').click()
  await page
    .getByRole('dialog')
    .getByRole('tab', { name: /^Chart/ })
    .click()
  await page.getByRole('combobox', { name: 'Adjusted prices' }).selectOption('none')
  await page.keyboard.press('Escape')
  // Only opens the ranking made before the adjustment was changed. Its row must still lead to the
  // digits it was ranked with.
  await chooseScan(page, 'single')
  await expectStudioToRepeat(follower)

  await page.locator('[data-row="replay"]').click()
  await page.getByText('Choose the bar to start from').waitFor()
  await page.locator('.chart-container').click({ position: { x: 400, y: 150 } })
  await page.locator('.replay-controls').waitFor()
  // A scan in the replay must give another last cell than the live one. If they were equal, the
  // replay's start would have had no effect on it.
  expect(await rankFollower()).not.toBe(liveDates)
  await expectStudioToRepeat(follower)
})

test('rows of a stock, a future and a coin on hourly bars open with their own digits', async () => {
  const page = await openStudioWithStrategies()
  await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
  await page.evaluate(
    (stocks) => stocks.forEach((stock) => workspaceState().addToWatchlist(stock)),
    [STOCK, FUTURE, COIN],
  )
  await chooseScan(page, 'cross')
  const dialog = page.getByRole('dialog')
  // Clears what is ticked beforehand, so that exactly the three below are scanned. Three
  // instruments with one strategy make the three rows awaited further down.
  await dialog.getByRole('button', { name: 'Clear' }).click()
  for (const name of [/600519/, /RB9999/i, /BTC\/USDT/]) await dialog.getByRole('checkbox', { name }).check()
  await dialog.getByRole('button', { name: /^1 ?h/ }).click()
  await dialog.getByRole('button', { name: /Pick by hand/ }).click()
  await dialog.getByRole('checkbox', { name: 'Follower' }).check()
  await startScan(page)
  await expect.poll(() => rowsOf(page).count()).toBe(3)

  for (const index of [0, 1, 2]) {
    await expectStudioToRepeat(rowsOf(page).nth(index))
    await chooseScan(page, 'cross')
    // Waiting for the third row means the whole list is back before the next index is used.
    await rowsOf(page).nth(2).waitFor()
  }
})

test('the favourites load an open script, refuse a closed one, and can be thinned out', async () => {
  const [author, reader] = [await registerAccount(), await registerAccount()]
  const post = (path: string, token: string, body = {}) =>
    operationsClient().call<{ id: string }>(`${COMMUNITY_ROOT}/${path}`, { token, body })
  // The entries are handled one after another, so both scripts are published and marked by the
  // reader before the page opens.
  for (const [title, sourceVisible] of Object.entries({ 'Open averages': true, 'Closed averages': false })) {
    const { id } = await post('my/scripts', author.token, { title, code: TWO_AVERAGES, sourceVisible })
    await post(`scripts/${id}/favorite`, reader.token)
  }
  const page = await openWorkbench('/', { account: reader })
  await openStudio(page)
  const favorites = studioOf(page).getByRole('button', { name: 'Favorite strategies' })
  const entry = (name: RegExp) => page.getByRole('menuitem', { name })

  await favorites.click()
  // The anchor matters: without it the pattern would also match the entry "Remove Closed
  // averages", and the click would fail on two matches.
  await entry(/^Closed averages/).click()
  await page.getByText('The author has not made the source public').first().waitFor()

  await favorites.click()
  await photograph(page, 'scans/favorites', { animations: 'disabled' })
  // Removing leaves the menu open, so the next script is chosen from it without another click on
  // the button.
  await entry(/^Remove Closed averages/).click()
  await entry(/^Closed averages/).waitFor({ state: 'detached' })
  await entry(/^Open averages/).click()
  await page
    .locator('.studio-script-name')
    .getByText(/averages/)
    .waitFor()
})
