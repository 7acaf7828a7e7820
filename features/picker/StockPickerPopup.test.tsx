/*
 * Drives the real picker in a browser against a catalog that is faked at the API, with the
 * workspace state as the second thing to check. Before each test the mocks are set, language and
 * workspace are made ready, and the picker is opened for the chart and rendered. The tests then
 * click and type as a user would, and read either the rows on the page or the watchlist, groups
 * and current symbol in the workspace.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { PickerCatalogItem } from '#market-data/instruments/categories/pickerCategories.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { StockPickerPopup } from './StockPickerPopup.tsx'

const item = (
  code: string,
  market: StockInfo['market'],
  name: string,
  pickerSubcategoryLabel: string,
): PickerCatalogItem => {
  const type = market === 'US' ? 'stock' : 'index'
  return { code, market, name, type, pickerSubcategoryLabel, productKindLabel: '', localizedNames: {} }
}
/**
 * Both have the code `ABC`, so only market, name and label tell the two rows apart.
 */
const FOUND = {
  'hk-stock': [item('ABC', 'HK', 'Alpha Index', 'Indices')],
  'global:us': [item('ABC', 'US', 'Alpha Corp', 'US stocks')],
}
const SHARES = [item('ONE', 'US', 'One', 'Main board'), item('TWO', 'US', 'Two', 'Growth board')]

/**
 * The name must match whole, as a part of it could also fit other buttons.
 */
const chip = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Joins the texts of a row's direct children with spaces and leaves out empty ones, so an icon
 * without text adds no gap.
 */
const rows = () =>
  page
    .getByRole('option')
    .elements()
    .map((row) => [...row.children].flatMap(({ textContent }) => textContent || []).join(' '))

async function search(): Promise<void> {
  await page.getByRole('combobox').fill('ABC')
  // Waiting for the chip makes sure that the results have arrived. The plus comes from the one
  // group that says it has more.
  await expect.element(chip('All 2+')).toBeVisible()
}

beforeEach(async () => {
  // Any other word gets the same groups without items, which is how a search without a hit is
  // played.
  vi.spyOn(marketDataApi, 'searchPickerCatalogGroups').mockImplementation(async ({ keyword }) =>
    Object.entries(FOUND).map(([key, items]) => ({
      key,
      items: keyword === 'ABC' ? items : [],
      hasMore: key === 'global:us',
    })),
  )
  // Outside `a-stock` the only item is named after the category and coded after the subcategory
  // asked for, so the row itself shows which request was made.
  vi.spyOn(marketDataApi, 'fetchPickerCatalog').mockImplementation(async ({ category = '', subcategory = 'all' }) => ({
    items: category === 'a-stock' ? SHARES : [item(subcategory.toUpperCase(), 'US', `First of ${category}`, '')],
    total: 1,
    meta: { source: '', generatedAt: 0, category, subcategory, keyword: undefined },
  }))
  // Registered for each test, so the real API methods come back even when the test fails.
  onTestFinished(() => void vi.restoreAllMocks())
  await Promise.all([speak('en'), openWorkspace()])
  workspace().openStockPicker('chart-override')
  await render(<StockPickerPopup />)
})

test('a search shows each row whole, counts the markets, and shows one of them alone', async () => {
  await search()
  // Sorted before comparing, since the order of the markets isn't what is tested here.
  await expect.poll(() => rows().toSorted()).toEqual(['ABC Alpha Corp US stocks', 'ABC.HK Alpha Index Indices'])
  await chip('US stocks 1+').click()
  // With a single market chosen, the label of the market is no longer shown in the row.
  await expect.poll(rows).toEqual(['ABC Alpha Corp'])
  await chip('All 2+').click()
  await expect.poll(rows).toHaveLength(2)
})

test('a word that finds nothing is named, beside others that can be searched for at a click', async () => {
  const field = page.getByRole('combobox')
  await field.fill('ABD')
  await expect.element(page.getByText(/ABD/)).toBeVisible()
  await page.getByRole('group', { name: 'Try' }).getByRole('button', { name: '510300' }).click()
  await expect.element(field).toHaveValue('510300')
})

test('each part of a category lists its own, and the chosen one stays', async () => {
  await chip('Global').click()
  // `US stocks` comes last on purpose of the final check: it is the part still chosen when the
  // test leaves for `Futures` and returns.
  for (const [name, code] of Object.entries({ Forex: 'FOREX', Crypto: 'CRYPTO', 'US stocks': 'US' })) {
    await chip(name).click()
    await expect.poll(rows).toEqual([`First of global ${code}`])
  }
  await chip('Futures').click()
  await chip('Global').click()
  await expect.poll(rows).toEqual(['First of global US'])
})

test('with groups of their own, users choose the group at the star, which then shows it', async () => {
  workspace().addWatchlistGroup('Swing')
  await search()
  // The last star belongs to the last of the two rows found. Both have the code `ABC`, so the
  // checks by code below hold for either.
  await chip('Add to a watchlist group').last().click()
  const group = page.getByRole('menuitemcheckbox', { name: 'Swing' })
  await group.click()
  await expect.element(group).toBeChecked()
  // The state is read anew after the click, as an object taken earlier might not show the change.
  const { watchlist, watchlistGroups, watchlistGroupAssign } = workspace()
  const { id } = watchlistGroups.find(({ name }) => name === 'Swing')!
  expect({
    isWatched: watchlist.some(({ code }) => code === 'ABC'),
    groups: Object.values(watchlistGroupAssign),
  }).toEqual({
    isWatched: true,
    groups: [[id]],
  })
  // `Ungrouped` only takes the instrument out of its groups. It leaves the watchlist with the
  // separate item below, after which the menu is gone too.
  await page.getByRole('menuitemcheckbox', { name: 'Ungrouped' }).click()
  await expect.element(group).not.toBeChecked()
  expect(Object.values(workspace().watchlistGroupAssign).flat()).toEqual([])
  await page.getByRole('menuitem', { name: 'Remove from watchlist' }).click()
  await expect.element(group).not.toBeInTheDocument()
  expect(workspace().watchlist.some(({ code }) => code === 'ABC')).toBe(false)
})

test('a category ranks its instruments, and what is picked there comes first among the recent ones', async () => {
  // Without a search the rows begin with their rank.
  await expect.poll(rows).toEqual(['1 ONE One Main board', '2 TWO Two Growth board'])
  for (const name of ['One', 'Two']) {
    workspace().openStockPicker('chart-override', 0)
    await page.getByRole('option', { name }).click()
    // A pick for the chart closes the picker. The test waits for that before opening it again, or
    // the next click could hit the old dialog.
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  }
  workspace().openStockPicker('chart-override', 0)
  const recent = () => [...document.querySelectorAll('[aria-label="Recent"] .picker-chips__row button')]
  // `Two` was picked last and so stands first, and it is also the symbol that the chart ends up
  // with.
  await expect.poll(() => recent().map(({ textContent }) => textContent)).toEqual(['Two', 'One'])
  await expect.poll(() => workspace().currentSymbol?.code).toBe('TWO')
})

test('a pick for the watchlist joins the group that is open there', async () => {
  workspace().addWatchlistGroup('Swing')
  const { id } = workspace().watchlistGroups.find(({ name }) => name === 'Swing')!
  // The group must be the active one before the pick, as nothing in the pick itself names a group.
  workspace().setWatchlistActiveGroup(id)
  workspace().openStockPicker('watchlist')
  await page.getByRole('option', { name: 'Two' }).click()
  await expect.poll(() => workspace().watchlist.some(({ code }) => code === 'TWO')).toBe(true)
  // Exactly one assignment with one group, so the pick has joined `Swing` and nothing else.
  expect(Object.values(workspace().watchlistGroupAssign)).toEqual([[id]])
})

test('where the picker stays open, what is typed after a click on a row is the next search', async () => {
  // The picker is already open for the chart, where a pick would close it. Opened for the
  // watchlist, it stays.
  workspace().openStockPicker('watchlist')
  await search()
  await page.getByRole('option', { name: 'Alpha Corp' }).click()
  await userEvent.keyboard('xyz')
  // The field still held `ABC` at the click. The typed text replaces it, where mere appending
  // would give `ABCxyz`, and it arrives although the field wasn't clicked again.
  await expect.element(page.getByRole('combobox')).toHaveValue('xyz')
})
