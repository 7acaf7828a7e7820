/*
 * Renders the group menu in a browser for several states and checks its accessible name, its
 * entries with their checked state, and what each click reports.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { WatchlistGroupMenu } from './WatchlistGroupMenu.tsx'

/**
 * The ids are the names in lower case, which the expected clicks below rely on.
 */
const GROUPS = ['Coins', 'Rates'].map((name) => ({ id: name.toLowerCase(), name, color: 'gray' }))

test.each([
  {
    name: 'Change groups',
    state: { isWatched: true, selectedGroupIds: ['rates'] },
    items: ['Ungrouped false', 'Coins false', 'Rates true', 'Remove from watchlist'],
  },
  {
    name: 'Change groups',
    state: { isWatched: true },
    items: ['Ungrouped true', 'Coins false', 'Rates false', 'Remove from watchlist'],
  },
  { name: 'Choose a group', state: { isWatched: false }, items: ['Ungrouped false', 'Coins false', 'Rates false'] },
  {
    name: 'Choose a group',
    state: { isWatched: true, selectedGroupIds: ['rates'], selectionOnly: true },
    items: ['Ungrouped', 'Coins', 'Rates'],
  },
])('“$name” offers what can be done for $state', async ({ name, state, items }) => {
  await speak('en')
  const chosen: string[] = []
  await render(
    <WatchlistGroupMenu
      {...state}
      anchorRef={{ current: document.body }}
      isOpen
      onClose={() => {}}
      groups={GROUPS}
      onSelectGroup={(id) => chosen.push(id)}
      onRemove={() => chosen.push('removed')}
    />,
  )
  const menu = page.getByRole('menu', { name })
  await expect.element(menu).toBeVisible()
  // The prefix matches both menuitem and menuitemcheckbox, so plain and checkable entries are
  // collected in the order shown.
  const buttons = [...menu.element().querySelectorAll<HTMLElement>('[role^="menuitem"]')]
  // An entry without aria-checked gives null, which the filter drops, whereas the string 'false'
  // stays. Hence 'Ungrouped' when only choosing, but 'Ungrouped false' otherwise.
  expect(buttons.map(({ textContent, ariaChecked }) => [textContent, ariaChecked].filter(Boolean).join(' '))).toEqual(
    items,
  )
  for (const button of buttons) button.click()
  // The clicks can run in a row because isOpen is fixed and onClose does nothing. With three
  // entries, the slice cuts 'removed' from the expected list.
  expect(chosen).toEqual(['default', 'coins', 'rates', 'removed'].slice(0, items.length))
})
