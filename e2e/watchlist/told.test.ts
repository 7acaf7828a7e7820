/*
 * Two long walks through the watchlist, one on a desktop by mouse and one on a phone by touch,
 * each over a page that `furnishWatchlist` has filled. The steps given to `walk` build on each
 * other: one opens a menu or a dialog, and the next acts in what was left open. So neither the
 * steps nor the walks can be reordered or dropped singly. Between walks, the code goes back to a
 * known tab or closes what is still open.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { furnishWatchlist } from './furnishWatchlist.ts'
import { rowOf } from './locate.ts'

const CODES = '600520 000015 600540.SH HK:00753 EURUSD 代码 1234567 xyz'

test('the watchlist tells what is written down of it', async () => {
  const { page, hear, hearChoices, walk } = await openAccustomed('e2e/watchlist/told.txt', ({ call }) =>
    furnishWatchlist(call),
  )
  const panel = page.locator('.watchlist')
  // Both roles are matched, so that `confirm` and the text fields work whichever of the two a
  // dialog has.
  const dialog = page.locator('[role="dialog"], [role="alertdialog"]')
  // Names match by substring unless `exact` is set, so a tab that merely contains "all" would be
  // found as well.
  const tab = (name: string) => panel.getByRole('tab', { name, exact: true })
  const button = (name: string | RegExp) => panel.getByRole('button', { name }).first()
  // The prefix also covers items with a check mark or a radio mark, such as the groups in a row's
  // menu.
  const choose = (name: string) => page.locator('[role^="menuitem"]').filter({ hasText: name }).first().click()
  const openMenu = () => panel.locator('.ks-panel-header [aria-haspopup="menu"]').click()
  const openRowMenu = (code: string) => rowOf(page, code).click({ button: 'right' })
  // A click needs exactly one match, so a dialog may show a danger button or a primary one, but
  // not both.
  const confirm = () => dialog.locator('.ks-btn--danger, .ks-btn--primary').click()
  const fromMenu = async (name: string) => {
    await openMenu()
    await choose(name)
  }

  // Once this row stands there, the list has been drawn and can be heard.
  await rowOf(page, 'DENQ').waitFor()
  await hear('watchlist')
  await hearChoices('watchlist', panel)
  await tab('All').click()
  // A step that undoes another presses the same control again: 'all again' clicks the side that
  // 'falling' clicked, and 'unfolded' the heading that 'a folded section' clicked.
  await walk('watchlist', {
    rising: () => panel.locator('.watchlist__side').first().click(),
    falling: () => panel.locator('.watchlist__side').last().click(),
    'all again': () => panel.locator('.watchlist__side').last().click(),
    'a folded section': () => button(/^A-shares/).click(),
    unfolded: () => button(/^A-shares/).click(),
    'more groups': () => button('More groups').click(),
    'a group of the menu': () => choose('Abroad'),
    'more groups again': () => button('More groups').click(),
    'an empty group': () => choose('Ideas'),
  })
  // The walk above ended in the group Ideas.
  await tab('All').click()
  await walk('menu', {
    opened: openMenu,
    'all folded': () => choose('Collapse all'),
    'when folded': openMenu,
    unfolded: () => choose('Expand all'),
    tags: () => fromMenu('Resonance tags'),
    'sorted by tags': () => button('Sort by long votes').click(),
    'in their own order': () => button('Stop sorting').click(),
    'without tags': () => fromMenu('Resonance tags'),
  })
  await walk('row', {
    menu: () => openRowMenu('600526.SH'),
    pinned: () => choose('Pin to top'),
    'another pinned': async () => {
      await openRowMenu('000001.SZ')
      await choose('Pin to top')
    },
    'menu of a pinned': () => openRowMenu('600526.SH'),
    unpinned: () => choose('Unpin'),
    'menu of another': () => openRowMenu('000001.SZ'),
    // The list of groups stays open after a choice, which is why the next two steps choose without
    // opening anything.
    groups: () => choose('Choose groups'),
    'one more group': () => choose('Abroad'),
    'one less group': () => choose('Banks'),
  })
  // Closes the list of groups, which would otherwise still be open at the next right click.
  await page.keyboard.press('Escape')
  await walk('row', {
    removed: async () => {
      await openRowMenu('AAPL')
      await choose('Remove from watchlist')
    },
    opened: () => rowOf(page, '00700.HK').click(),
  })
  // The items for renaming, clearing and deleting act on a group, so one must be the chosen tab.
  await tab('Banks').click()
  await walk('group', {
    menu: openMenu,
    renaming: () => choose('Rename group'),
    'a taken name': () => dialog.getByRole('textbox').fill('Abroad'),
    // The dialog still holds 'Abroad', which was never confirmed. `fill` replaces it instead of
    // adding to it.
    renamed: async () => {
      await dialog.getByRole('textbox').fill('Lenders')
      await confirm()
    },
    'before clearing': () => fromMenu('Clear group'),
    cleared: confirm,
    'before deleting': () => fromMenu('Delete group'),
    deleted: confirm,
    creating: () => fromMenu('New group'),
    created: async () => {
      await dialog.getByRole('textbox').fill('Later')
      await confirm()
    },
  })
  await tab('All').click()
  await fromMenu('Import codes')
  await hear('import')
  // 'cn' comes last because the codes are imported under the market that is left chosen when the
  // loop ends.
  for (const market of ['hk', 'us', 'futures', 'global', 'cn']) {
    await dialog.getByRole('combobox').first().selectOption(market)
    // Read anew after each change of market, since the second box may offer other options then.
    // `all` does not wait: it takes the options that are there at that moment.
    const assets = await dialog.getByRole('combobox').last().locator('option').all()
    for (const [index] of assets.entries()) {
      await dialog.getByRole('combobox').last().selectOption({ index })
      await hear(`import > ${market} ${index + 1}`)
    }
  }
  // The loop has left the last option of 'cn' chosen.
  await dialog.getByRole('combobox').last().selectOption('stock')
  await walk('import', {
    codes: () => dialog.getByRole('textbox').fill(CODES),
    imported: confirm,
  })
})

test('on a phone the watchlist tells what is written down of it', async () => {
  const { page, hear, hearChoices, walk } = await openAccustomed(
    'e2e/watchlist/told-phone.txt',
    ({ call }) => furnishWatchlist(call),
    PHONE,
  )
  const panel = page.locator('.watchlist')
  const sheet = page.getByRole('dialog')
  const choose = (name: string) => page.locator('[role^="menuitem"]').filter({ hasText: name }).first().tap()
  const title = (name: string) => panel.locator('.phone-watchlist__title').filter({ hasText: name })
  // A long press. The finger is lifted only after the menu has come, however long that takes;
  // lifted sooner, it would be no hold.
  const hold = async (target: Locator) => {
    await target.dispatchEvent('pointerdown', { pointerType: 'touch' })
    await page.locator('[role^="menuitem"]').first().waitFor()
    await target.dispatchEvent('pointerup', { pointerType: 'touch' })
  }
  /** Swipes a row aside, to the right when `travelPx` is above 0, and presses an action behind it. */
  const swipeAndPress = async (code: string, travelPx: number, action: string) => {
    // `evaluate` sends the function to the page as text, so `swipe` can use its two arguments and
    // the browser's globals, but nothing else of this module.
    await rowOf(page, code).evaluate(swipe, travelPx)
    // Only a row that the swipe has opened carries `data-open`, so the tap waits for that.
    await panel.locator(`[data-open] [data-action="${action}"]`).tap()
  }
  await page.locator('[data-row="watchlist"]').tap()
  await rowOf(page, '600526.SH').waitFor()
  await hear('watchlist')
  await hearChoices('watchlist', panel)
  await panel.getByRole('tab', { name: 'All', exact: true }).tap()
  await walk('section', {
    folded: () => title('A-shares').tap(),
    unfolded: () => title('A-shares').tap(),
    menu: () => hold(title('A-shares')),
    'moved up': () => choose('Move up'),
    'menu of the first': () => hold(title('A-shares')),
    'moved down': () => choose('Move down'),
  })
  await walk('row', {
    menu: () => hold(rowOf(page, '600519.SH')),
    pinned: () => choose('Pin to top'),
    // To the right lies the pin. The row was pinned in the step before, so the same action now
    // takes the pin off.
    unpinned: () => swipeAndPress('600519.SH', 100, 'pin'),
    'swiped aside': () => rowOf(page, '600526.SH').evaluate(swipe, -250),
    // Taps behind the row that 'swiped aside' left open, hence no swipe here.
    groups: () => panel.locator('[data-open] [data-action="group"]').tap(),
    'in another group': () => sheet.getByRole('button', { name: 'Abroad', exact: true }).tap(),
    'before deleting a group': () => sheet.getByRole('button', { name: 'Delete Ideas' }).tap(),
    'a group less': () => sheet.getByRole('button', { name: 'Delete now' }).tap(),
    renaming: () => sheet.getByRole('button', { name: 'Rename Banks' }).tap(),
    renamed: async () => {
      await sheet.getByRole('textbox', { name: 'Rename Banks' }).fill('Lenders')
      await page.keyboard.press('Enter')
    },
    'a taken name': () => sheet.getByRole('textbox', { name: 'New group' }).fill('Abroad'),
    'a group more': async () => {
      await sheet.getByRole('textbox', { name: 'New group' }).fill('Later')
      await page.keyboard.press('Enter')
    },
  })
  await page.keyboard.press('Escape')
  await walk('row', {
    'with its groups': () => sheet.waitFor({ state: 'detached' }),
    removed: () => swipeAndPress('600533.SH', -250, 'remove'),
  })
})

/** Runs in the page. */
function swipe(row: Element, travelPx: number): void {
  const { x, y, width } = row.getBoundingClientRect()
  const send = (type: string, movedPx?: number) => {
    const place = { clientX: x + width / 2 + (movedPx ?? 0), clientY: y + 5 }
    // An event lists the fingers still on the screen, so `touchend` has none. The test is for
    // undefined because `touchstart` passes 0, which must still count as a finger.
    const touches = movedPx === undefined ? [] : [new Touch({ identifier: 1, target: row, ...place })]
    row.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }))
  }
  send('touchstart', 0)
  // Several moves, as a finger makes them: for -250 the touch lies 50, 150 and then 250 pixels
  // left of its start.
  for (const part of [0.2, 0.6, 1]) send('touchmove', travelPx * part)
  send('touchend')
}
