/*
 * Drives the rendered dialog in a browser by roles, pointer and keys. Before each test the setup
 * puts RSI and MACD on the chart and toggles BOLL as a favorite, and the tests then change that
 * same workspace and wait for the list to follow. The community test replaces `fetch`, so its rows
 * come from data given here.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { IndicatorModal } from './IndicatorModal.tsx'
import { toggleFavorite } from './usePickerItems.ts'

/**
 * Shared by the whole file. The settings test compares the full list of calls, so another test
 * that opens settings could add to it.
 */
const onEdit = vi.fn<(type: string) => void>()

// Language and workspace come first, since the indicators and the favorite are written into the
// opened workspace. The wait at the end matters to tests that query the document directly, without
// retrying.
beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
  for (const type of ['RSI', 'MACD']) workspace().addIndicator(createIndicatorInstance(type))
  toggleFavorite('BOLL')
  await render(<IndicatorModal isOpen onClose={() => {}} setEditingIndicator={onEdit} />)
  await expect.element(page.getByRole('dialog')).toBeVisible()
})

test('each category counts the rows that it lists', async () => {
  // Collected once: the buttons have stable keys, so the same elements live through all the clicks
  // below.
  const categories = [...document.querySelectorAll<HTMLElement>('.indicator-modal__category')]
  const counted: Record<string, string> = {}
  const listed: Record<string, string> = {}
  for (const category of categories) {
    // The children are the icon, the name and the count, in the order in which
    // `PickerCategoryButton` draws them.
    const [, name, count] = [...category.children].map(({ textContent }) => textContent)
    if (name === 'Community') continue
    // It lists all that it has, and not only what was looked for.
    await page.getByRole('textbox').fill('average')
    // Clears the typed text as well as choosing the category, so the rows are counted without a
    // search.
    category.click()
    await expect.poll(() => category.ariaPressed).toBe('true')
    counted[name!] = count!
    listed[name!] = String(document.querySelectorAll('.indicator-row').length)
  }
  expect(listed).toEqual(counted)
  // Two empty records would be equal too. This proves that something was counted: the one favorite
  // is BOLL.
  expect(counted).toMatchObject({ Favorites: '1' })
})

test('a row tells where its indicator is drawn, explains it, and opens its settings', async () => {
  await page.getByRole('textbox').fill('RSI')
  // The anchor keeps out the settings button, whose name holds the same words after "Settings of".
  const row = page.getByRole('button', { name: /^Relative strength index/ })
  await expect.element(row).toHaveTextContent(/Pane$/)
  await row.hover()
  await expect.element(page.getByRole('tooltip')).toHaveTextContent(INDICATOR_INFO_TEXTS.get('RSI')!.usage)
  await page.getByRole('button', { name: /^Settings of Relative strength index/ }).click()
  expect(onEdit.mock.calls).toEqual([['RSI']])
})

test('among the active ones, the mark goes on from a row that Enter has removed', async () => {
  workspace().addIndicator(createIndicatorInstance('BOLL'))
  await page.getByRole('button', { name: /^On the chart/ }).click()
  const active = () => Array.from(document.querySelectorAll('.indicator-row__toggle'), ({ textContent }) => textContent)
  await expect.poll(active).toHaveLength(3)
  const [first] = active()
  // Enter toggles the marked row only from the search field, and the click on the category took
  // the focus away.
  await page.getByRole('textbox').click()
  // With rows A, B and C, the arrow moves from A to B and Enter removes B. The mark is then on C,
  // so the next Enter leaves A.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.poll(active).toHaveLength(2)
  await userEvent.keyboard('{Enter}')
  await expect.poll(active).toEqual([first])
})

test('a community indicator tells who wrote it and how it is liked, and Enter would add it', async () => {
  const shared = {
    id: 'a',
    kind: 'indicator',
    title: 'Midline',
    description: '',
    author: { id: 'ada', username: 'ada' },
  }
  // One open script, one closed by another author, and one closed by the user who is signed in
  // below.
  const data = [
    { ...shared, installs: 12, avgRating: 4.5, isFavorited: true, sourceVisible: true },
    { ...shared, id: 'b', title: 'Sealed', installs: 0, avgRating: 0, isFavorited: false, sourceVisible: false },
    { ...shared, id: 'c', title: 'Own', author: { id: 'bob' }, installs: 0, avgRating: 0, sourceVisible: false },
  ]
  // Must precede the click on Community, since the market is searched only while that category is
  // chosen.
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data, pagination: {} }))
  onTestFinished(() => void vi.unstubAllGlobals())
  adoptCredentials('bob', 'token')
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'bob' } as never })
  await page.getByRole('button', { name: 'Community' }).click()
  await expect
    .element(page.getByRole('button', { name: /^Midline/ }))
    .toHaveTextContent('Midlineada · 12 installs · ★4.5Community')
  await expect.element(page.getByRole('status')).toHaveTextContent('Enter adds Midline')
  await expect.element(page.getByRole('button', { name: 'Remove from favorites' })).toBeVisible()
  const closed = page.getByRole('button', { name: /^Sealed/ })
  await expect.element(closed).toHaveAttribute('title', "The author has closed this script's code")
  await expect.element(page.getByRole('button', { name: /^Own/ })).toHaveAttribute('title', 'Add to chart')
  await page.getByRole('textbox').click()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('status')).toHaveTextContent("The author has closed this script's code")
})

test('an empty category says which one it is', async () => {
  // The volume row counts among the active ones while the chart shows volume, so it has to go as
  // well.
  workspace().updateChartSettings({ showVolume: false })
  for (const type of ['RSI', 'MACD']) workspace().removeIndicator(type)
  // A second toggle takes back the one from the setup.
  toggleFavorite('BOLL')
  const told = { 'On the chart': 'No indicators on the chart', Favorites: 'No favorites yet' }
  for (const [category, text] of Object.entries(told)) {
    await page.getByRole('button', { name: category }).click()
    await expect.element(page.getByText(text)).toBeVisible()
  }
})
