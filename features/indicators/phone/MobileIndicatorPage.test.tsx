/*
 * Mounts the phone's indicator page in a browser, drives it with clicks and typed text, and
 * compares what the DOM and the stores hold afterwards. Each test first fills the workspace,
 * template or script store, then calls `openPage`, then presses its way through sheets, menus and
 * questions. The helpers find elements by role and English name, so the language has to be set
 * before anything is rendered. Reads of the DOM through `querySelectorAll` do not wait, which is
 * why they are polled or follow an awaited element.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import '#app/kit/theme/theme.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { INDICATOR_INFO_TEXTS } from '#chart/indicators/catalogue/indicatorTexts.ts'
import { useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { toggleFavorite } from '#features/indicators/picker/usePickerItems.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { MobileIndicatorPage } from './MobileIndicatorPage.tsx'

const instances = (...types: string[]) => types.map((type) => createIndicatorInstance(type))
/**
 * With `exact`, a string has to be the whole name, so "Scripts" does not match a longer name that
 * contains it. A pattern is for a button whose name goes on after the known part, such as a
 * template's name followed by its count.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const menuItem = (name: string) => page.getByRole('menuitem', { name, exact: true })
const menuItems = () => [...document.querySelectorAll('[role="menuitem"]')].map(({ textContent }) => textContent)

beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
})

/**
 * The page's own markup has no `ConfirmDialog`, so it is mounted beside it. The tests press the
 * answers to the questions there.
 */
async function openPage(): Promise<void> {
  await render(
    <>
      <MobileIndicatorPage />
      <ConfirmDialog />
    </>,
  )
}

test("a template is replaced with the chart's indicators, and the others keep theirs", async () => {
  const { saveTemplate } = IndicatorTemplatesStore.getState()
  // `types.slice(2)` gives Calm no script ids and gives Quick one, "KDJ". Quick therefore counts 3
  // indicators + 1 script = 4 items, which shows that scripts are counted too.
  for (const [name, types] of Object.entries({ Calm: ['SMA'], Quick: ['RSI', 'MACD', 'KDJ'] }))
    saveTemplate(name, { indicators: instances(...types), scriptCatalogIds: types.slice(2) })
  for (const indicator of instances('BOLL', 'ATR')) workspace().addIndicator(indicator)
  await openPage()
  await button('Templates').click()
  await button('Actions for Calm').click()
  await menuItem('Replace with the chart').click()
  const question = 'The template takes over the indicators that are on the chart now.'
  await expect.element(page.getByText(question)).toBeVisible()
  await button('Replace with the chart').click()
  const rows = () => [...document.querySelectorAll('.indicator-items__row')].map(({ textContent }) => textContent)
  // The name and the count are separate elements, so their texts join without a space. Calm was
  // saved first but stands second, and replacing it does not move it. Its count goes from 1 to 2,
  // for BOLL and ATR.
  await expect.poll(rows).toEqual(['Quick4 indicators', 'Calm2 indicators'])
  const held = IndicatorTemplatesStore.getState().templates.map(({ name, indicators }) => [
    name,
    ...indicators.map(({ type }) => type),
  ])
  expect(held).toEqual([
    ['Quick', 'RSI', 'MACD', 'KDJ'],
    ['Calm', 'BOLL', 'ATR'],
  ])
  await button(/^Quick/).click()
  await button('Load template').click()
  // Applying a template closes the sheet, and its rows go with it.
  await expect.poll(rows).toEqual([])
})

test('a long press explains an indicator, and offers to add it with its settings open', async () => {
  // An analysis that is hidden counts as off, as in the research menu.
  for (const [type, visible] of Object.entries({ SMC: true, CHANLUN: false }))
    workspace().addIndicator({ ...createIndicatorInstance(type), visible })
  await openPage()
  const pressed = () => [...document.querySelectorAll<HTMLElement>('[aria-pressed="true"] .indicator-row__name')]
  expect(pressed().map(({ textContent }) => textContent)).toEqual(['Smart money'])
  // Further down, RSI is expected alone on the chart at index 0, so what was added above must be
  // gone before it is added.
  workspace().setIndicators('SMC', [])
  await page.getByRole('textbox').fill('RSI')
  // A right click stands in for the long press where there is no finger.
  const row = button(/^Relative strength index/)
  await row.click({ button: 'right' })
  await expect.element(page.getByText(INDICATOR_INFO_TEXTS.get('RSI')!.usage)).toBeVisible()
  await expect.poll(menuItems).toEqual(['Add and open settings', 'Add to favorites'])
  await menuItem('Add and open settings').click()
  expect({
    onChart: workspace().indicators.map(({ type }) => type),
    editing: useIndicatorScreens.getState().editing,
  }).toEqual({ onChart: ['RSI'], editing: { type: 'RSI', chartIndex: 0 } })
  await row.click({ button: 'right' })
  // The same row now offers its settings instead of adding, because RSI is on the chart.
  await expect.poll(menuItems).toEqual(['Settings', 'Add to favorites'])
})

test('each category counts the rows that it lists, and a second press on it leaves it', async () => {
  toggleFavorite('BOLL')
  await openPage()
  // Both helpers query the document again at each call, because the chips exist only while the
  // categories are open.
  const opener = () => document.querySelector<HTMLElement>('.indicator-list__bar button[aria-haspopup]')!
  const chips = () => [...document.querySelectorAll<HTMLElement>('.indicator-categories button')]
  const counted: Record<string, number> = {}
  const listed: Record<string, number> = {}
  // Opens the categories, presses the chip at `position`, and records under its name the count
  // that it showed and the rows then listed. Waiting for the chips to go makes sure that the
  // choice was taken before the rows are counted.
  async function choose(position: number): Promise<void> {
    opener().click()
    await expect.poll(() => chips().length).toBeGreaterThan(position)
    // Splits at the space before the final digits, so a name may itself hold spaces: "Smart money
    // 3" would give "Smart money" and "3". The lookahead leaves the digits in the second part.
    const [name, count] = chips()[position]!.textContent.split(/ (?=\d+$)/)
    chips()[position]!.click()
    await expect.poll(() => chips().length).toBe(0)
    counted[name!] = Number(count)
    listed[name!] = document.querySelectorAll('.indicator-tab-row, .script-row').length
  }

  // The first one, "All", lists the analyses apart from the others.
  const positions = Array.from({ length: 9 }, (_, index) => index + 1)
  for (const position of positions) await choose(position)
  expect(listed).toEqual(counted)
  expect(counted).toMatchObject({ Favorites: 1, Advanced: expect.any(Number) })
  // The loop ended on this category, so pressing it once more leaves it. This also writes to both
  // records again, which does no harm after they have been compared.
  await choose(positions.at(-1)!)
  expect(opener().textContent).toBe('All')
  await choose(1)
  await page.getByRole('textbox').fill('zzz')
  await expect.element(page.getByText('No matching indicators')).toBeVisible()
})

test('of the scripts, an own one is deleted, and one that others wrote is uninstalled', async () => {
  const code = 'indicator("x")\nplot(close)'
  const own: SavedScript = {
    id: 'own',
    title: 'Alpha',
    kind: 'indicator',
    code,
    language: 'pine',
    createdAt: 1,
    updatedAt: 1,
  }
  const library = useScriptStore.getState()
  library.addScript(own)
  library.installScript('community_other', {
    title: 'Beta',
    code,
    kind: 'indicator',
    language: 'pine',
    description: '',
    tags: [],
  })
  await openPage()
  const titles = () => [...document.querySelectorAll('.script-row .indicator-row__name')].map((row) => row.textContent)
  // Just the first two rows are compared, so other scripts after them would not matter.
  expect(titles().slice(0, 2)).toEqual(['Alpha', 'Beta'])
  await button('Scripts').click()
  const offered: Record<string, unknown> = {}
  for (const [title, answer] of Object.entries({ Beta: 'Uninstall', Alpha: 'Delete script' })) {
    await button(`Actions for ${title}`).click()
    // `menuItems` reads at once, so the menu has to be visible before its texts are recorded.
    await expect.element(menuItem('Add to favorites')).toBeVisible()
    offered[title] = menuItems()
    // The action that removes comes last in both menus. It opens a question, whose button is then
    // found by its role: "Uninstall" names both a menu item and a button.
    await menuItem(menuItems().at(-1)!).click()
    await button(answer).click()
    // The row has to be gone before the next round opens another menu. The order of the rounds
    // does not affect the final comparison, since `toEqual` ignores the order of keys.
    await expect.element(button(`Actions for ${title}`)).not.toBeInTheDocument()
  }
  expect(offered).toEqual({
    Alpha: ['Add to favorites', 'Edit script', 'Delete'],
    Beta: ['Add to favorites', 'Uninstall'],
  })
})
