/*
 * Checks sheets on a phone page against the browser's history, touch gestures and the keyboard.
 * Tests get their page and helpers from openPhone. The value read by entry identifies the layer to
 * which the current history entry belongs, so comparing it around a close shows whether an entry
 * was left behind. History steps finish later than the call that starts them, so tests poll before
 * they take the next one.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, PHONE } from '#e2e/harness/openPage.ts'
import { button, expectFocus } from './locate.ts'

async function openPhone() {
  const page = await openShowcase('kit?phone=1', { ...PHONE, reducedMotion: 'reduce' })
  const sheets = page.locator('.m-sheet')
  return {
    page,
    sheets,
    expectSheets: (count: number) => expect.poll(() => sheets.count()).toBe(count),
    // Undefined when the current history entry belongs to no layer.
    entry: () => page.evaluate(() => (history.state as { __ksOverlay?: string } | null)?.__ksOverlay),
  }
}

/** The events carry their own times, so a busy machine cannot change the finger's speed. */
async function pull(page: Page, from: Locator, { dx = 0, dy, ms }: { dx?: number; dy: number; ms: number }) {
  // Playwright's touchscreen only taps, so the drag goes through the browser's protocol.
  const tools = await page.context().newCDPSession(page)
  const box = (await from.boundingBox())!
  const startS = Date.now() / 1000
  // The share is the part of the gesture done so far. With dy 100 and ms 900, a share of 0.6 is a
  // touch 60 pixels down, stamped 540 ms after the start.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share: number) =>
    tools.send('Input.dispatchTouchEvent', {
      type,
      timestamp: startS + (share * ms) / 1000,
      touchPoints: type === 'touchEnd' ? [] : [{ x: box.x + 60 + dx * share, y: box.y + box.height / 2 + dy * share }],
    })
  await touch('touchStart', 0)
  for (const share of [0.6, 1]) await touch('touchMove', share)
  // The end carries the same time as the last move, so the finger does not seem to rest before it
  // lifts.
  await touch('touchEnd', 1)
  await page.evaluate(() => new Promise(requestAnimationFrame))
}

test('back closes stacked sheets one by one, and a sheet closed by its button leaves no entry', async () => {
  const { page, sheets, expectSheets, entry } = await openPhone()
  await button(page, 'Sheet').tap()
  // Three more sheets open on top of the first, which makes four, with the newest at index 3.
  for (const depth of [0, 1, 2]) await button(sheets.nth(depth), 'One more').tap()
  await expectFocus(sheets.nth(3))
  expect(await sheets.evaluateAll((all) => all.map((sheet) => getComputedStyle(sheet).zIndex))).toEqual([
    '210',
    '230',
    '250',
    '270',
  ])
  await page.goBack()
  await expectSheets(3)
  const third = await entry()
  await button(sheets.last(), 'Done').tap()
  // A close by button also has to step back in the history. Going back before that has finished
  // could act on the entry of the closed sheet.
  await expect.poll(entry).not.toBe(third)
  await expectSheets(2)
  await page.goBack()
  await expectSheets(1)
  await page.touchscreen.tap(100, 20)
  await expectSheets(0)
  await expect.poll(entry).toBeUndefined()
})

test('back declines a question before it closes the sheet that asked, and an answer leaves no entry', async () => {
  const { page, sheets, expectSheets, entry } = await openPhone()
  const question = page.locator('.ks-dialog__confirm-dialog')
  await button(page, 'Sheet').tap()
  await expect.poll(entry).toBeDefined()
  const sheetEntry = await entry()
  // Going back uses up the question's own entry, while "Cancel" leaves it to the page to remove.
  // Both have to end on the sheet's entry.
  for (const answer of [() => page.goBack(), () => button(question, 'Cancel').tap()]) {
    await button(sheets, 'Confirmation').tap()
    await expectFocus(button(question, 'Delete alert'))
    await answer()
    await question.waitFor({ state: 'detached' })
    await expect.poll(entry).toBe(sheetEntry)
    await expectSheets(1)
  }
})

test('after a reload with a sheet open, the first press of back closes the next sheet', async () => {
  const { page, expectSheets, entry } = await openPhone()
  await button(page, 'Sheet').tap()
  await expect.poll(entry).toBeDefined()
  // The state of an entry survives a reload. This mark lets the wait below tell the old entry from
  // the one written for the next sheet.
  await page.evaluate(() => history.replaceState({ ...history.state, isOld: true }, ''))
  await page.reload()
  await button(page, 'Sheet').tap()
  await expectSheets(1)
  // The page first steps back from the entry that the closed sheet has left, and then writes one for the next.
  await page.waitForFunction(() => history.state?.__ksOverlay && !history.state.isOld)
  await page.goBack()
  await expectSheets(0)
  // Back has not left the page.
  await button(page, 'Sheet').waitFor()
})

// The flick covers 30 pixels in 40 ms, or 0.75 per ms, and closes by speed. The pulls of 900 ms
// are slow, so distance decides: 100 pixels close, 60 do not. The sideways swipe has the same dy
// of 100, but its dx of 120 is larger.
test.each([
  { name: 'a flick on the content closes', from: '.m-sheet__body', dy: 30, ms: 40, left: 0 },
  { name: 'a long pull on the content closes', from: '.m-sheet__body', dy: 100, ms: 900, left: 0 },
  { name: 'a slow short pull snaps back', from: '.m-sheet__body', dy: 60, ms: 900, left: 1 },
  { name: 'a sideways swipe does nothing', from: '.m-sheet__body', dx: 120, dy: 100, ms: 900, left: 1 },
  { name: 'scrolled content scrolls', from: '.m-sheet__body', dy: 100, ms: 900, scrollTop: 300, left: 1 },
  {
    name: 'the header closes over scrolled content',
    from: '.m-sheet__header',
    dy: 90,
    ms: 900,
    scrollTop: 300,
    left: 0,
  },
])('$name', async ({ from, scrollTop = 0, left, ...gesture }) => {
  const { page, sheets, expectSheets } = await openPhone()
  await button(page, 'Compact sheet').tap()
  await page.locator('.m-sheet-backdrop--open').waitFor()
  await page.locator('.m-sheet__body').evaluate((body, top) => body.scrollTo({ top }), scrollTop)
  await pull(page, page.locator(from), gesture)
  await expectSheets(left)
  // A sheet that stays must have dropped the inline transform of the drag.
  expect(await sheets.evaluateAll((all) => all.filter((sheet) => sheet.style.transform).length)).toBe(0)
})

test('a sheet rides above the keyboard', async () => {
  const { page, sheets } = await openPhone()
  await button(page, 'Sheet').tap()
  await page.evaluate(() => {
    // An own property hides the getter of the prototype and plays a keyboard of 300 pixels.
    // Nothing really changes size, so the event is sent by hand.
    Object.defineProperty(visualViewport, 'height', { value: innerHeight - 300 })
    visualViewport!.dispatchEvent(new Event('resize'))
  })
  await expect.poll(() => sheets.evaluate((sheet) => innerHeight - sheet.getBoundingClientRect().bottom)).toBe(300)
})
