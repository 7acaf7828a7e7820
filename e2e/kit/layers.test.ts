/*
 * Puts dialogs, menus, popovers and a floating panel through keys, mouse and raw input events, and
 * checks where the focus goes and which layers remain. Tests that need dialogs go through
 * openDialogs, which nests them and waits for the focus at each depth, so that the next key lands
 * in the newest layer. Opening, closing and moving take effect with a delay, so a changed state is
 * polled for before the next step builds on it.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'
import { button, expectFocus } from './locate.ts'

/**
 * The zoom test computes its limits from this size, and the long menu has to fit into its 560
 * pixels of height.
 */
const SMALL = { viewport: { width: 640, height: 560 }, reducedMotion: 'reduce' } as const

/**
 * With a count of 3 this presses "Dialog" on the page, then "One more" in the first and in the
 * second dialog. The returned locator is evaluated anew at each use, so its count falls and its
 * last() moves as dialogs close.
 */
async function openDialogs(page: Page, count: number): Promise<Locator> {
  const dialogs = page.locator('.ks-dialog__content')
  for (let depth = 0; depth < count; depth++) {
    await button(depth === 0 ? page : dialogs.last(), depth === 0 ? 'Dialog' : 'One more').press('Enter')
    // Without this wait, dialogs.last() could still be the previous dialog on the next pass, and
    // its button would be pressed twice.
    await expectFocus(dialogs.nth(depth).getByLabel('Name'))
  }
  return dialogs
}

const WAYS_OUT = {
  Escape: (page: Page) => page.keyboard.press('Escape'),
  'the back gesture': (page: Page) => page.evaluate('closeTopMobileOverlay()'),
  'the browser’s back button': (page: Page) => page.goBack(),
}

test.each(Object.entries(WAYS_OUT))('%s takes three dialogs and a menu one by one', async (way, leave) => {
  // The key 'Escape' in WAYS_OUT also selects the address here, so renaming it would move that
  // case to the phone page.
  const page = await openShowcase(way === 'Escape' ? 'kit' : 'kit?phone=1')
  const dialogs = await openDialogs(page, 3)
  await button(dialogs.last(), 'Menu').press('Enter')
  await page.getByRole('tooltip').waitFor()
  // Ordered from the top layer down. Each button opened the layer that is closed at its step, and
  // has to get the focus back.
  const openers = [
    button(dialogs.nth(2), 'Menu'),
    button(dialogs.nth(1), 'One more'),
    button(dialogs.nth(0), 'One more'),
    button(page, 'Dialog'),
  ]
  for (const [step, opener] of openers.entries()) {
    await leave(page)
    await expectFocus(opener)
    // Step 0 closes just the menu, so 3 dialogs stay. Step 3 closes the first dialog and leaves 3
    // - 3 = 0.
    await expect.poll(() => dialogs.count()).toBe(3 - step)
  }
  expect(await page.locator('[role="menu"], [role="tooltip"]').count()).toBe(0)
  expect(await page.evaluate(() => document.body.style.overflow)).toBe('')
})

test('Tab walks through a popover and out of menus, and never leaves the top dialog', async () => {
  const page = await openShowcase('kit')
  const top = (await openDialogs(page, 2)).last()
  const surfaces = page.locator('[data-dropdown-portal]')
  const tabTo = async (target: Locator, key = 'Tab') => {
    await page.keyboard.press(key)
    await expectFocus(target)
  }

  await button(top, 'Popover').press('Enter')
  await expectFocus(surfaces.getByLabel('Period'))
  await tabTo(surfaces.getByLabel('Note'))
  // The popover's last field leads on to the button after the popover's opener, and the popover
  // closes on the way.
  await tabTo(button(top, 'One more'))
  await expect.poll(() => surfaces.count()).toBe(0)

  await button(top, 'Menu').press('Enter')
  await page.getByRole('menuitem', { name: 'Move to group' }).click()
  await expectFocus(page.getByRole('menuitem', { name: 'Stocks' }))
  // One Tab from inside the submenu has to leave both menus and land on the button after "Menu".
  await tabTo(button(top, 'Popover'))
  await expect.poll(() => surfaces.count()).toBe(0)

  // "Save" is the last stop and "Close" the first, so Tab wraps here. Shift+Tab from the dialog
  // element itself has to wrap the other way.
  await button(top, 'Save').focus()
  await tabTo(button(top, 'Close'))
  await top.focus()
  await tabTo(button(top, 'Save'), 'Shift+Tab')
})

test('Escape that drops a candidate of the input method closes nothing', async () => {
  const page = await openShowcase('kit')
  const dialogs = await openDialogs(page, 1)
  const tools = await page.context().newCDPSession(page)
  // Playwright's keyboard cannot start a composition, so the protocol does. The offsets put the
  // caret behind both characters.
  await tools.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 })
  await page.keyboard.press('Escape')
  expect(await dialogs.getAttribute('class')).toContain('--enter')
  // This commits the text and ends the composition, so the next Escape is an ordinary key that
  // closes the dialog.
  await tools.send('Input.insertText', { text: '日本' })
  await page.keyboard.press('Escape')
  await dialogs.waitFor({ state: 'detached' })
})

test('a held Enter does not confirm what it has just asked', async () => {
  const page = await openShowcase('kit')
  await button(page, 'Confirmation').focus()
  await page.keyboard.down('Enter')
  await expectFocus(button(page, 'Delete alert'))
  // A second down without an up between them arrives as a key repeat. It must not press "Delete
  // alert", which has the focus by now.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await page.getByRole('dialog').getAttribute('class')).toContain('--enter')
})

test('a menu of 500 items scrolls inside the window, and the keys reach its end', async () => {
  const page = await openShowcase('kit', SMALL)
  await button(page, '500 items').press('Enter')
  await expectFocus(page.getByRole('menuitem').first())
  // ArrowUp on the first item wraps around, so a single key reaches item 500.
  await page.keyboard.press('ArrowUp')
  await expectFocus(page.getByRole('menuitem').last())
  const isInWindow = async () => {
    const { y, height } = (await page.getByRole('menuitem').last().boundingBox())!
    return y > 0 && y + height < SMALL.viewport.height
  }
  await expect.poll(isInWindow).toBe(true)
  await photograph(page, 'kit/long-menu')
})

test.each([80, 125, 150])('at zoom %i a dragged panel stays under the mouse and inside the window', async (zoom) => {
  const page = await openShowcase(`kit?zoom=${zoom}`, SMALL)
  const { width, height } = SMALL.viewport
  // The margin of 8 pixels grows with the zoom, to 10 at 125 and 12 at 150, because boxes and
  // mouse positions are measured in window pixels.
  const margin = (8 * zoom) / 100
  await button(page, 'Floating panel').click()
  const panel = page.getByRole('dialog')
  const start = (await panel.boundingBox())!
  // Polls the distance between the panel's corner and the wanted point. The tolerance of 1.5
  // pixels absorbs rounding at fractional zooms.
  const expectAt = (x: number, y: number) =>
    expect
      .poll(async () => {
        const box = (await panel.boundingBox())!
        return Math.hypot(box.x - x, box.y - y)
      })
      .toBeLessThan(1.5)
  await expectAt((width - start.width) / 2, (height - start.height) / 2)

  const grip = { x: start.x + 40, y: start.y + 20 * (zoom / 100) }
  await page.mouse.move(grip.x, grip.y)
  await page.mouse.down()
  await page.mouse.move(grip.x + 30, grip.y + 20)
  await expectAt(start.x + 30, start.y + 20)
  // Unlimited, the panel would follow the mouse to a negative position, since it is held 40 pixels
  // from its left edge.
  await page.mouse.move(0, 0)
  await expectAt(margin, margin)
  await page.mouse.move(width - 1, height - 1)
  await expectAt(width - start.width - margin, height - start.height - margin)
  // The button is still down. Narrowing the window from 640 to 500 has to pull the panel 140
  // pixels to the left without a mouse move.
  await page.setViewportSize({ width: 500, height })
  await expectAt(500 - start.width - margin, height - start.height - margin)

  // Escape comes in the middle of the drag, so closing also has to remove the inline styles of the
  // body.
  await page.keyboard.press('Escape')
  await panel.waitFor({ state: 'detached' })
  expect(await page.evaluate(() => document.body.style.cssText)).toBe('')
})

test('a dialog follows its header at any zoom and through a change of theme, but not its buttons', async () => {
  const page = await openShowcase('kit?zoom=125', { reducedMotion: 'reduce' })
  const dialog = await openDialogs(page, 1)
  const start = (await dialog.boundingBox())!
  await button(dialog, 'Close').hover()
  await page.mouse.down()
  await page.mouse.move(start.x + 100, start.y + 30)
  await page.mouse.up()
  expect(await dialog.boundingBox()).toEqual(start)

  // The mouse still rests at (100, 30) inside the dialog, on its header. Moving it to (50, 70)
  // gives the expected shift of -50 and +40.
  await page.mouse.down()
  // The choice is made while the drag is on. The force option skips Playwright's checks, which
  // could refuse a select behind an open dialog.
  await page.getByLabel('Theme').selectOption('eye-light', { force: true })
  await page.mouse.move(start.x + 50, start.y + 70)
  await expect.poll(() => dialog.boundingBox()).toEqual({ ...start, x: start.x - 50, y: start.y + 40 })
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await dialog.waitFor({ state: 'detached' })
})

test('layers open, update and close while the browser’s translation rewrites their texts', async () => {
  const page = await openShowcase('kit')
  await page.evaluate(() => {
    const translate = () => {
      // The nodes are collected first, because replacing the walker's current node would cut the
      // walk short.
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      const found: Text[] = []
      while (texts.nextNode()) found.push(texts.currentNode as Text)
      // Texts already inside a font element are skipped. Otherwise each replacement would wake the
      // observer and cause another, without end.
      for (const text of found.filter((node) => !node.parentElement!.closest('font, textarea, option'))) {
        text.replaceWith(Object.assign(document.createElement('font'), { textContent: text.data }))
      }
    }
    new MutationObserver(translate).observe(document.body, { childList: true, subtree: true })
  })
  for (let count = 0; count < 7; count++) await button(page, 'Working').dispatchEvent('click')
  await expect.poll(() => page.locator('.ks-toast__stack-count').textContent()).toBe('+3')
  const dialog = await openDialogs(page, 1)
  await button(dialog, 'Menu').click()
  await page.getByRole('menuitemcheckbox').last().click()
  await button(dialog, 'Save').click()
  await dialog.waitFor({ state: 'detached' })
})
