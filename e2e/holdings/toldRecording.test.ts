/*
 * Records three days of holdings from pictures of a broker's screen, then looks at them in the
 * pane and in the table of all figures. The setup posts a picture for each day at a set time and
 * confirms the first two, so the page opens with the third as a draft. The test settles that
 * draft, records it, and visits its changes and the earlier days. At the end it deletes and hides
 * the rows of the pane until none is left, and shows the hidden ones again.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { beijing } from '#local-services/data/dataService.testing.ts'
import type { ShotAnswer } from '#packages/core/wire/holdingDays.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { photographPositions, type ShownPosition } from './brokerScreens.ts'
import { furnishSoldEarlier } from './furnishLedger.ts'
import { act, closeDialog, holdingRow } from './holdingRows.ts'

const DAYS = `${OPERATIONS_ROUTES.review}/holding-days`

const position = (name: string, code: string, quantity: number, cost: number, price: number): ShownPosition => {
  return { name, code, quantity, cost, price }
}
const SPIRITS = position('岚川酒业', '600519', 300, 1650.5, 2010.31)
const BANK = position('澄岳银行', '600526', 2000, 6.55, 6.12)
const MOTORS = position('砚禾汽车', '600547', 900, 28.4, 32.19)
const PHARMA = position('珩辰药业', '600540', 1500, 7.01, 7.36)
const MINING = position('璟衡矿业', '600575', 1000, 12.5, 11.9)
const WEDNESDAY = [SPIRITS, BANK, MOTORS]
/**
 * Against Wednesday, 600519 falls from 300 to 200, 600526 grows from 2000 to 2600 at a lower cost,
 * 600547 is gone, and two are new. So one day has a partial sale, a purchase, a full sale and new
 * holdings.
 */
const THURSDAY = [{ ...SPIRITS, quantity: 200 }, { ...BANK, quantity: 2600, cost: 6.5 }, PHARMA, MINING]
/** Nobody can tell which instrument the last one is. */
const FRIDAY = [{ ...BANK, quantity: 3000, cost: 6.4 }, PHARMA, position('无名公司', '', 100, 5, 6)]

test('the days that screenshots have recorded tell what is written down of them', async () => {
  const { page, hear, press } = await openAccustomed('e2e/holdings/toldRecording.txt', async ({ stage, call }) => {
    // Sets the stage's clock, draws the positions as a picture, sends it and returns the day that
    // the service made of it. The time serves as the request's id too, so no two shots may have
    // the same.
    const shoot = async (time: string, positions: ShownPosition[]) => {
      await stage.setTime(beijing(time))
      // The last day is drawn as a list and the others as cards, so both layouts have to be read.
      const layout = time.startsWith('03-06') ? 'list' : 'cards'
      const { buffer } = await photographPositions(stage.browser, { layout, language: 'zh', positions })
      const image = { mime: 'image/png', data: buffer.toString('base64') }
      return (await call<ShotAnswer>(`${DAYS}/shots`, { requestId: time, image })).day
    }
    for (const [time, positions] of [
      ['03-04 15:30', WEDNESDAY],
      ['03-05 15:30', THURSDAY],
    ] as const) {
      // The confirmation needs the revision from this answer, and a word on each holding that the
      // picture lacks. All of them are given as no longer held.
      const { day, revision, absent } = await shoot(time, positions)
      const sold = absent.map(({ symbol }) => ({ symbol, isHeld: false }))
      await call(`${DAYS}/${day}/confirm`, { revision, absent: sold })
    }
    // This day isn't confirmed, which leaves the draft that the page works on below.
    await shoot('03-06 15:30', FRIDAY)
    await furnishSoldEarlier(call)
  })
  await page.getByRole('tab', { name: 'Holdings' }).click()
  await hear('pane')
  await press('pane > Try again', page.getByRole('button', { name: 'Try again' }))
  await press('draft', page.getByRole('button', { name: 'Show all figures' }))
  const panel = page.locator('.holdings-panel')
  await press('draft > left out', panel.getByRole('button', { name: 'Leave out' }))
  await press('draft > some held', panel.getByRole('button', { name: 'Some are still held' }))
  await press('draft > held', panel.locator('.holding-pending li').first().getByRole('checkbox'))
  await press('recorded', panel.getByRole('button', { name: 'Record', exact: true }))
  await press('recorded > sold', panel.locator('.holdings-table__name', { hasText: 'Jingheng' }))
  await closeDialog(page)
  // The list is taken once, before the first press, and the text of each button is read before it
  // is pressed.
  for (const change of await panel.getByLabel('Changes').getByRole('button').all()) {
    await press(`recorded > ${await change.innerText()}`, change)
  }
  for (const index of [1, 2]) {
    // The list of days is opened anew for each choice.
    await press(`days before ${index}`, panel.getByRole('button', { name: 'Recorded days' }))
    await press(`days > ${index}`, panel.locator('.change-bar li button').nth(index))
  }
  for (const change of await panel.getByLabel('Changes').getByRole('button').all()) {
    await press(`days > 2 > ${await change.innerText()}`, change)
  }
  await press('days > today', panel.getByRole('button', { name: 'Back to today' }))
  await press('clear', panel.getByRole('button', { name: 'Clear the ledger' }))
  await press('clear > kept', page.getByRole('dialog').getByRole('button', { name: 'Cancel' }))

  await page.keyboard.press('Escape')
  await page.locator('.holdings-pane__section').click()
  for (const name of ['Jingheng', 'Qiaomo', 'Qiaowan']) {
    await act(holdingRow(page, name), 'Delete holding')
    // It would lie over the menus of the rows until it goes by itself. The one before may still be fading out.
    await page.locator('.ks-toast', { hasText: name }).locator('.ks-toast__close').click()
  }
  const rows = page.locator('.holdings-pane .holding-row:not(.holding-row--head)')
  // Hiding the first row moves the others up, so the row to wait for is the one at the last place.
  // With three rows, that is index 2, then 1, then 0. Without the wait, the next turn could act on
  // a row that is just leaving.
  for (let left = await rows.count(); left > 0; left--) {
    await act(rows.first(), 'Hide')
    await rows.nth(left - 1).waitFor({ state: 'detached' })
  }
  await hear('all hidden')
  await press('all hidden > shown', page.getByRole('button', { name: 'Show hidden' }))
})
