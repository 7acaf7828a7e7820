/*
 * Checks that lack of width puts nothing out of reach in the right panel, in the table of closed
 * positions and on a phone. The test opens its own stage, because furnishing the ledger sets the
 * stage's clock, and then opens two workbenches for the same account. The checks in the first one
 * list elements that are cut off and accept sideways scrolling. The check on the phone accepts no
 * sideways overflow at all.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { ask } from '#e2e/agent/agentJourney.ts'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { beijing } from '#local-services/data/dataService.testing.ts'
import { furnishLedger } from './furnishLedger.ts'

/**
 * The columns, buttons and icons that somebody can't see whole, however they scroll. Those that scroll away with a list
 * count as seen.
 */
function cutOffIn(region: Locator): Promise<string[]> {
  // Runs inside the page, so it can use nothing from this module, and it returns texts because
  // elements can't be handed back.
  return region.evaluate((root) => {
    const isCutOff = (element: Element) => {
      // Walks up through the boxes around the element. A cell from 500 to 600 px in a scrolling
      // box from 0 to 360 takes on the box's edges, and counts as seen if that box is in sight. In
      // a box that hides its overflow, the same cell is cut off.
      let { left, right } = element.getBoundingClientRect()
      for (let box = element.parentElement; box; box = box.parentElement) {
        const { overflowX } = getComputedStyle(box)
        const frame = box.getBoundingClientRect()
        if (overflowX === 'auto' || overflowX === 'scroll') ({ left, right } = frame)
        // Half a pixel may be lost to rounding.
        else if (overflowX !== 'visible' && (left < frame.left - 1 || right > frame.right + 1)) return true
      }
      // Whatever no box has clipped must still lie within the window.
      return left < 0 || right > innerWidth
    }
    // An icon without text is named by the start of its markup, so that a failed check tells which
    // one it was.
    return [...root.querySelectorAll('th, td, button, svg')]
      .filter((element) => element.checkVisibility() && isCutOff(element))
      .map((element) => element.textContent || element.outerHTML.slice(0, 80))
  })
}

test('in a small window, each column of the sold holdings and the name of a long conversation are in reach', async () => {
  const stage = await OwnStage.open({ timeMs: beijing('03-06 19:40') })
  const account = await stage.registerAccount()
  const client = operationsClient(stage.address)
  await furnishLedger({
    stage,
    // Adapts the arguments that the ledger's functions pass to the client's options, and adds the
    // account's token.
    call: (path, body, method = 'PUT') => client.call(path, { token: account.token, method, body }),
  })
  const page = await openWorkbench('/', { account }, (path, options) => stage.openProduct(path, options))
  await page.locator('.right-panel__grip').press('Home')

  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  await ask(panel, 'How did the price of Lanchuan Spirits develop since the beginning of the year, and why?')
  await photograph(page, 'narrow/conversation')
  expect(await cutOffIn(page.locator('.right-panel'))).toEqual([])

  await page.locator('[data-row="review"]').click()
  const review = page.locator('#review-floating-window')
  await review.getByRole('radio', { name: 'Steps' }).click()
  await review.locator('.review-nav__stop', { hasText: 'Holdings' }).click()
  const sold = review.getByRole('table', { name: 'Closed positions' })
  await sold.scrollIntoViewIfNeeded()
  await photograph(page, 'narrow/closed')
  expect(await cutOffIn(sold)).toEqual([])

  // A phone shows no scroll bar that would tell of further columns.
  const smallPhone = { ...PHONE, viewport: { width: 360, height: 740 } }
  const phone = await openWorkbench('/', { account, ...smallPhone }, (path, options) =>
    stage.openProduct(path, options),
  )
  await pressRow(phone, 'watchlist')
  await phone.getByRole('tab', { name: 'Holdings' }).click()
  await phone.getByRole('button', { name: 'Show all figures' }).click()
  // evaluateAll doesn't wait for elements, so the table must be there first.
  await phone.locator('.closed-positions').waitFor()
  // The width that could only be reached by scrolling, for each box. Two zeros also prove that
  // both boxes were found.
  const outOfSightPx = await phone
    .locator('.holdings-view, .closed-positions')
    .evaluateAll((boxes) => boxes.map(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth))
  expect(outOfSightPx).toEqual([0, 0])
})
