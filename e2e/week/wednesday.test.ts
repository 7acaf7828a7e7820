// An evening with the market: from the whole of it to one share, which must have the same figures on every screen.
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openPicker, pickerOf, rowOf } from '#e2e/watchlist/locate.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS } from './anyDay.ts'
import { expectFigures, readChart, type Figures } from './figures.ts'
import { Keyboard } from './Keyboard.ts'
import type { Trader } from './Trader.ts'

/** After the lists and the money flows of the day are out. */
const EVENING_MS = Date.parse('2026-03-04T19:30+08:00')
/** It closed at its price limit, so the dragon-tiger list and the news tell of it. */
const SHARE = { code: '000183', board: '电力设备' }

// The chart's figures are the measure for all other screens. The steps after the chart follow one
// another without opening the market panel again: readCompany opens it, and the two after it go on
// from there.
test('Wednesday', { timeout: DAY_TIMEOUT_MS }, async () => {
  const stage = await OwnStage.open({ timeMs: EVENING_MS })
  const account = await stage.registerAccount()
  const trader = await arrive(stage, { day: 'wednesday', language: 'zh-CN', device: 'desktop', account })
  await readBrief(trader)
  const listed = await openFromBoard(trader)
  const figures = await readChart(trader)
  // The board was read before the chart was open, so its texts were kept and are compared now.
  await expectFigures(listed, figures)
  await readCompany(trader, figures)
  await readDragonList(trader, figures)
  await readRankings(trader, figures)
  await readNews(trader, figures)
})

// Goes a similar way without the mouse. The usual pattern is to reach a list first and then move
// within it by arrow keys to the one entry that is chosen.
test('Wednesday by keyboard alone', { timeout: DAY_TIMEOUT_MS }, async () => {
  const stage = await OwnStage.open({ timeMs: EVENING_MS })
  const account = await stage.registerAccount()
  const trader = await arrive(stage, { day: 'wednesday-by-keys', language: 'zh-CN', device: 'desktop', account })
  const { page } = trader
  const keyboard = new Keyboard(page)
  await page.locator('.watchlist-row').first().waitFor()

  await keyboard.choose(trader.row('daily-brief'))
  const brief = trader.find('dialog', 'Daily brief')
  await brief.getByRole('img').first().waitFor()
  await closeWithEscape(brief)
  await keyboard.expectPlace()

  const picker = pickerOf(page)
  // Opens the picker by its key, so no button has to be reached for it.
  await page.keyboard.press('F7')
  // The button lies before the place where the focus starts, so the search goes backwards.
  await keyboard.choose(trader.find('button', 'Sectors', picker), 'Shift+Tab')
  await keyboard.reach(picker.locator('.board-item'))
  await keyboard.choose(picker.locator('.board-item', { hasText: SHARE.board }), 'ArrowDown')
  // Limited to members with a tabindex, which are those that can take the focus.
  await keyboard.reach(picker.locator('.board-member[tabindex]'))
  await keyboard.choose(picker.locator('.board-member', { hasText: SHARE.code }), 'ArrowDown')
  await waitForSeries(page, { code: SHARE.code })
  await trader.look('board')
  await closeWithEscape(picker)
  await keyboard.expectPlace()

  await keyboard.reach(page.locator('.rail button'))
  await keyboard.choose(trader.row('market'), 'ArrowDown')
  await keyboard.reach(page.locator('.market-tab [role="tab"]'))
  await keyboard.reach(trader.find('tab', 'Trading'), 'ArrowRight')
  await keyboard.choose(trader.find('button', 'Show the whole list'))
  await page.locator('.listing').first().waitFor()
  await keyboard.expectPlace()
  await keyboard.reach(page.locator('.listing__name'))
  await keyboard.choose(page.locator('.listing__name').nth(1), 'ArrowDown')
  await trader.look('dragon-list')

  // The rail comes before the list in the order of the page, hence the way back.
  await keyboard.reach(page.locator('.rail button'), 'Shift+Tab')
  await keyboard.choose(trader.row('news'), 'ArrowDown')
  await keyboard.reach(page.locator('.news-item__head'))
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  // Enter has to unfold the item, which the attribute tells without regard to its looks.
  await page.locator('.news-item__head[aria-expanded="true"]').waitFor()
  await trader.look('news')
})

async function readBrief(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.row('daily-brief').click()
  const brief = trader.find('dialog', 'Daily brief')
  // The dialog is there before its pictures, so the photograph waits for the first of them.
  await brief.getByRole('img').first().waitFor()
  await trader.look('brief')
  await closeWithEscape(brief)
  await page.locator('.watchlist-row').first().waitFor()
}

/** Stars the share on the way, and returns its texts in the board's list. */
async function openFromBoard(trader: Trader): Promise<string> {
  const { page } = trader
  const picker = pickerOf(page)
  await openPicker(page)
  await trader.press('Sectors', picker)
  await picker.locator('.board-item', { hasText: SHARE.board }).click()
  const member = picker.locator('.board-member', { hasText: SHARE.code })
  // The row can be there before its figures. Read too early, its text would have nothing to
  // compare.
  await member.getByText('%').waitFor()
  await trader.look('board')
  const texts = (await member.textContent())!
  // The button within the row is the star, and the row itself opens the chart. Starring comes
  // first because the watchlist needs a row for the share, which is compared with the chart below.
  await member.getByRole('button').click()
  await member.click()
  await waitForSeries(page, { code: SHARE.code })
  await closeWithEscape(picker)
  await expectFigures(rowOf(page, SHARE.code), await readChart(trader))
  return texts
}

async function readCompany(trader: Trader, figures: Figures): Promise<void> {
  const { page } = trader
  await trader.row('market').click()
  await expectFigures(page.locator('.market-hero'), figures)
  await trader.look('company')
  await trader.find('tab', 'Results').click()
  await trader.see('Earnings flash')
  await trader.look('earnings')
  await trader.find('tab', 'Flow').click()
  // Only the price is compared, since the other figures aren't asked of this place.
  await expectFigures(page.locator('.order-book__last'), { price: figures.price })
  await trader.look('flow')
}

/**
 * Compares the share's summary with the whole list. Both must have the day's change as on the
 * chart, and the same net amount, which the chart doesn't have.
 */
async function readDragonList(trader: Trader, figures: Figures): Promise<void> {
  const { page } = trader
  await trader.find('tab', 'Trading').click()
  const summary = trader.find('region', 'Dragon-Tiger list')
  await expectFigures(summary, { change: figures.change })
  // Takes the first signed amount in 万 or 亿, such as +1.25亿. A change like +10.00% is passed over
  // because a percent sign follows its digits. Without such an amount there is no match, and the
  // test fails here.
  const [net] = /[+−][\d.]+[万亿]/.exec(await summary.innerText())!
  await trader.look('listing')
  await trader.press('Show the whole list', summary)
  // Chosen by the code, as the list has other shares too.
  const listing = page.locator('.listing', { hasText: SHARE.code })
  await expectFigures(listing, { change: figures.change })
  expect(await listing.textContent()).toContain(net)
  await trader.look('dragon-list')
}

async function readRankings(trader: Trader, figures: Figures): Promise<void> {
  const { page } = trader
  // Narrows the rankings to the Chinese market, where the row of the share is then compared in
  // full.
  await trader.find('radio', 'CN').click()
  await expectFigures(page.locator('.market-row', { hasText: SHARE.code }), figures)
  await trader.look('rankings')
}

async function readNews(trader: Trader, { price }: Figures): Promise<void> {
  const { page } = trader
  await trader.row('news').click()
  await page.locator('.news').getByRole('tab').last().click()
  // Looks for the price as the chart writes it, so a news item that rounds it differently would
  // not be found.
  await page.locator('.news-item', { hasText: price }).first().waitFor()
  await trader.look('news')
}
