/*
 * Leads the instrument picker through its states, on a wide screen and then on a phone, and hands
 * each state under a name to `hear`, `hearChoices` or `walk`. Both tests start from the same
 * furnished watchlist, but with a text file of their own. A `walk` takes named actions that build
 * on those before them, so moving, adding or leaving out an action changes what the later ones
 * meet. The names are part of what is told, too.
 */
import { test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { furnishWatchlist } from '#e2e/watchlist/furnishWatchlist.ts'
import { openPicker, pickerOf, resultsOf } from '#e2e/watchlist/locate.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { cellOf } from '#e2e/workbench/openWorkbench.ts'
import { showGrid } from '#e2e/workbench/grid.ts'

test('the picker tells what is written down of it', async () => {
  const { page, hear, hearChoices, walk } = await openAccustomed('e2e/picker/told.txt', ({ call }) =>
    furnishWatchlist(call),
  )
  const picker = pickerOf(page)
  const field = picker.getByRole('combobox').first()
  const categories = picker.locator('.picker__tabs > button')
  const boards = picker.locator('.board-item')
  // Members without a `tabindex` are left out, so the numbers given to `nth` below count just
  // those that can take the focus.
  const member = picker.locator('.board-member[tabindex]')
  // A layer that is `inert` can still be in the DOM, and its stars would shift the count. Rows are
  // counted from 0, so `star(1)` is the second.
  const star = (row: number) => picker.locator('.picker__layer:not([inert]) .picker-rows__star button').nth(row).click()
  // The prefix also matches entries with a check or radio role. They are looked for in the whole
  // page and not within the picker.
  const choose = (name: string) => page.locator('[role^="menuitem"]').filter({ hasText: name }).first().click()

  await openPicker(page)
  await resultsOf(page).first().waitFor()
  await hear('picker')
  for (const category of await categories.all()) {
    const name = (await category.textContent())!
    await category.click()
    await hear(`picker > ${name}`)
    // The sectors have controls of their own, which the walk below goes through. Here their first
    // state is enough.
    if (name === 'Sectors') continue
    // Asked for after the category was clicked, since the parts belong to it. Some are radios and
    // some plain buttons, hence the two selectors.
    for (const part of await picker.locator('.picker-products [role="radio"], .picker-products button').all()) {
      await part.click()
      await hear(`picker > ${name} > ${await part.textContent()}`)
    }
  }

  await categories.filter({ hasText: 'Sectors' }).click()
  const order = picker.getByLabel('Sort sectors by')
  await walk('sectors', {
    'largest outflow': () => order.selectOption('Largest outflow'),
    'most members': () => order.selectOption('Most members'),
    'by name': () => order.selectOption('By name'),
    'five days': () => picker.getByRole('radio', { name: '5 days' }).click(),
    concepts: () => picker.getByRole('radio', { name: 'Concept' }).click(),
    // Opens the first board, and the next action closes it with the same click, so the two must
    // stay next to each other.
    members: () => boards.first().click(),
    'no members': () => boards.first().click(),
    industries: () => picker.getByRole('radio', { name: 'Industry' }).click(),
    'other members': () => boards.filter({ hasText: 'Power equipment' }).click(),
    'groups of a member': () => member.nth(1).getByRole('button').click(),
    'a member starred': () => choose('Banks'),
  })
  // Takes away the menu of groups that the last choice has left open. The picker itself stays, as
  // the next walk goes on in it.
  await page.keyboard.press('Escape')
  await walk('sectors', {
    'a member opened': () => member.nth(2).click(),
    'a member searched for': () => picker.getByLabel('Find a sector or a member').fill('600526'),
    // The typed code is also the text by which the board is found, so this relies on the search
    // just before it.
    located: () => boards.filter({ hasText: '600526' }).click(),
    'a sector searched for': () => picker.getByLabel('Find a sector or a member').fill('bank'),
  })

  // Back to the first category, because the search that follows is not meant for the sectors.
  await categories.first().click()
  await walk('search', {
    'by the begin of a code': () => field.fill('600'),
    'by letters': () => field.fill('a'),
    'of one market': () => picker.locator('.picker-scopes button, .picker-scopes [role="radio"]').nth(1).click(),
    'of another': () => picker.locator('.picker-scopes button, .picker-scopes [role="radio"]').nth(2).click(),
    'by a number': () => field.fill('000001'),
    'groups of a watched one': () => star(1),
    'one group less': () => choose('Banks'),
  })
  await page.keyboard.press('Escape')
  await walk('search', {
    'groups of another': () => star(0),
    'added to one': () => choose('Abroad'),
  })
  await page.keyboard.press('Escape')
  await walk('search', {
    // Opens a result with the keys alone. The next action then types at the page and not into the
    // field, so it tells whether the focus is where typing continues the search.
    opened: async () => {
      await field.press('ArrowDown')
      await field.press('Enter')
    },
    'the next name': () => page.keyboard.type('bank'),
    'another opened': () => field.press('Enter'),
    nothing: () => field.fill('zzz'),
    // An empty field brings back the recent searches, whose chips are told and then cleared below.
    recent: () => field.fill(''),
  })
  await hearChoices('recent', picker.locator('.picker-chips'))
  await picker.locator('.picker-chips__clear').click()
  await hear('recent > cleared')
  await page.keyboard.press('Escape')

  // With two charts side by side, the picker is opened from the second, which is cell 1 counted
  // from 0.
  await showGrid(page, { rows: 1, cols: 2 }, ['600519 SH stock', '600526 SH stock'])
  await walk('grid', {
    'the picker of the second chart': () => cellOf(page, 1).locator('.chart-cell__instrument').click(),
    'opened there': () => resultsOf(page).nth(2).click(),
  })
})

test('on a phone the picker tells what is written down of it', async () => {
  const { page, hear, walk } = await openAccustomed(
    'e2e/picker/told-phone.txt',
    ({ call }) => furnishWatchlist(call),
    PHONE,
  )
  const picker = pickerOf(page)
  const field = picker.getByRole('combobox').first()
  const categories = picker.locator('.picker__tabs > button')
  const boards = picker.locator('.board-item')
  await openPicker(page)
  await resultsOf(page).first().waitFor()
  await hear('picker')
  await walk('picker', {
    'searched for': () => field.fill('600'),
    // Opening a result ends the search, so the picker has to be opened again before its chips can
    // offer the keyword used here.
    opened: () => resultsOf(page).nth(1).tap(),
    again: () => openPicker(page),
    'a keyword of before': () => picker.locator('.picker-chips__row button').first().tap(),
    'nothing typed': () => field.fill(''),
    sectors: () => categories.filter({ hasText: 'Sectors' }).tap(),
    members: () => boards.nth(1).tap(),
    'back to the sectors': () => picker.locator('.boards__back').tap(),
  })
})
