// The day's question at the desk and one of the trader's own on the phone, with all that can be made of them.
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { QuestionWatch } from '#e2e/training/QuestionWatch.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { arrive, closeWithEscape, DAY_TIMEOUT_MS } from './anyDay.ts'
import type { Trader } from './Trader.ts'

/** Far from midnight, when the day's questions change. */
const NOON_MS = Date.parse('2026-03-05T12:00+08:00')
/**
 * Entered with the result of the arena, and looked for on the podium by findPlace.
 */
const BOARD_NAME = 'Mirabel'

test(
  'Thursday: two questions are trained on, and nothing names their instruments too early',
  async () => {
    const stage = await OwnStage.open({ timeMs: NOON_MS })
    const account = await stage.registerAccount()
    const atDesk = await arrive(stage, { day: 'thursday', language: 'en', device: 'desktop', account })
    // Begins before the training is opened, so that the lobby is watched as well as the question.
    const watch = await QuestionWatch.begin(atDesk.page)
    // The result is kept as text. It is how findPlace knows the entry on the leaderboard, and
    // openLastQuestion the record of the day after.
    const result = await playArena(atDesk, watch)
    await savePoster(atDesk)
    await reviewSecretQuestion(atDesk)
    await findPlace(atDesk, result)
    await watch.stop()

    const onPhone = await arrive(stage, { day: 'thursday', language: 'en', device: 'phone', account })
    await playOwnQuestion(onPhone)

    // Moves the stage to noon of March 6, past the midnight at which the questions change.
    await stage.setTime(NOON_MS + DAY_MS)
    const name = await openLastQuestion(atDesk, result)
    // The name can be learned only now, so what was watched the day before is searched for it
    // afterwards.
    expect(await watch.placesThatTold(name)).toEqual([])
  },
  DAY_TIMEOUT_MS,
)

/**
 * Plays the question of the day to its end, puts the result on the board under BOARD_NAME, and
 * returns the result's text. The watch looks once during the question and once after it, because
 * here the end must not tell the name either.
 */
async function playArena(trader: Trader, watch: QuestionWatch): Promise<string> {
  const { page } = trader
  await trader.row('training').click()
  await trader.press("Today's Arena")
  await trader.look('lobby')
  await trader.press('Start question {no}')
  await trade(trader)
  await trader.look('question')
  await watch.look()
  await endQuestion(trader)
  await trader.find('textbox', 'Board name').fill(BOARD_NAME)
  await trader.press('Save')
  await page.locator('.drill-reveal').getByText('#1 today').waitFor()
  await trader.look('result')
  await watch.look()
  return page.locator('.drill-reveal > strong').innerText()
}

/**
 * Buys with half of the account and plays two days. The question's end then closes the position, also where a price that
 * is locked at its limit would refuse a sale.
 */
async function trade(trader: Trader): Promise<void> {
  const { page } = trader
  await page.getByText(/^Day 0 of /).waitFor()
  // Half of the account, which the text "Long 50%" confirms after the purchase.
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  await trader.press('Buy {size}%')
  await page.getByText(/^Long 50% · /).waitFor()
  for (const day of [1, 2]) {
    await trader.press('Step forward')
    // Waits for each day before the next step, so no press is lost. The "of" behind the number
    // keeps Day 1 from matching Day 10.
    await page.getByText(new RegExp(`^Day ${day} of `)).waitFor()
  }
}

async function endQuestion(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.press('End question')
  // The confirmation repeats the words of the button, so it is pressed inside the dialog,
  // whichever of the two roles that has.
  await trader.press('End question', page.getByRole('alertdialog').or(page.getByRole('dialog')))
  await page.locator('.drill-reveal').waitFor()
}

async function savePoster(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.press('Poster')
  await trader.find('img', 'Poster preview').waitFor()
  await trader.look('poster')
  // Listens before the button is pressed, so that a quick download isn't missed.
  const download = page.waitForEvent('download')
  await trader.press('Save image')
  expect((await download).suggestedFilename()).toMatch(/^kestrune-poster-\d+\.png$/)
  await trader.press('Close', page.getByRole('dialog'))
}

/** Until the day is over, the review too has only the question's number. */
async function reviewSecretQuestion(trader: Trader): Promise<void> {
  const { page } = trader
  await trader.press('Review', page.locator('.training-dock'))
  await page.locator('.drill-review__title', { hasText: /^Question \d+$/ }).waitFor()
  await page.getByText('1 round', { exact: true }).waitFor()
  await trader.look('review')
  await trader.press('Close review')
  // Leaving the review must give the chart its own instrument back.
  await waitForSeries(page, { code: '600519' })
}

async function findPlace(trader: Trader, result: string): Promise<void> {
  const { page } = trader
  const hub = trader.find('dialog', 'Training')
  await trader.row('training').click()
  await trader.press('Leaderboard', page.locator('.training-lobby__body'))
  await hub.getByText('#1 for now').waitFor()
  await hub.locator('.podium').getByText(BOARD_NAME).waitFor()
  await hub.locator('.podium').getByText(result).waitFor()
  await trader.look('board')
  // The leaderboard lies over the lobby, so it is closed first.
  await closeWithEscape(hub)
  await closeWithEscape(page.locator('.training-lobby'))
}

/**
 * Plays a question outside the arena. Its name may be told as soon as it ends, so the watch stops
 * before that, and the name read from the review is then searched for in what was watched.
 */
async function playOwnQuestion(trader: Trader): Promise<void> {
  const { page } = trader
  const watch = await QuestionWatch.begin(page)
  await pressRow(page, 'training')
  // The arena was played at the desk, and its place has to show on the phone of the same account.
  await page.locator('.training-lobby__body').getByText('#1 today').waitFor()
  await trader.look('lobby')
  // Without the exact match, the name would also fit a longer one that begins with Start.
  await page.getByRole('button', { name: 'Start', exact: true }).click()
  await trade(trader)
  await trader.look('question')
  await watch.stop()
  await endQuestion(trader)
  await trader.look('result')
  await trader.press('Review', page.locator('.training-dock'))
  // Passes over a headline that still has the question's number, so the wait ends at the real
  // name.
  const name = page.locator('.instrument-headline strong', { hasNotText: 'Question' })
  await name.waitFor()
  await trader.look('review')
  expect(await watch.placesThatTold(await name.innerText())).toEqual([])
}

/** The next day, the records name the instrument of the question. Returns that name. */
async function openLastQuestion(trader: Trader, result: string): Promise<string> {
  const { page } = trader
  await trader.row('training').click()
  await trader.press('My records')
  const records = page.locator('.session-record', { hasText: 'Arena, question 1' })
  // The pattern minds capitals: "Arena, question 1" passes, while a record still titled "Question
  // 1" is left out. The click therefore waits until the record has its instrument's name.
  await records.filter({ hasText: result, hasNotText: /Question \d/ }).click()
  const name = page.locator('.quick-review h3')
  await name.waitFor()
  await trader.look('next-day')
  // Cuts off the last word, so a heading such as "Lanchuan Spirits 600519" gives "Lanchuan
  // Spirits". With the code attached, a place that told the name alone would not be found.
  return (await name.innerText()).replace(/ \S+$/, '')
}
