import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { addHolding } from '#e2e/holdings/addHolding.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { closeLayers, LAYERS } from '#e2e/everyButton/frameButtons.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { settle } from '#e2e/everyScreen/tours.ts'

const IPHONE =
  'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Version/17.0 Mobile/15E148 Safari/604.1'
/** The chart's own modes have a button that ends them. */
const MODES = /^(Replay|Training)/
/**
 * These steps do no more than point at a control of the chart. What another one opens may come a moment after its control has
 * been pointed at, while its code is still loading.
 */
const POINTING_STEPS = /^(?:Draw a trend line|Replay the past|Run a template)/

/** What opens at the one is shown at the other, too. */
const ZOOMS = [100, 150]
/** Their controls that open a sheet say so. Some that open a dialog don't, and are named here with their tab. */
const PAGES: Record<string, { tab?: string; dialogs?: string[] }> = {
  chart: {},
  agent: {},
  alerts: { dialogs: ['New alert'] },
  watchlist: { tab: 'Holdings', dialogs: ['Add holding', 'Capital and cash'] },
}
const OPENERS = '[aria-haspopup]:not(:disabled, [data-guide-target="more-btn"]):visible'

/** A tap that follows sooner belongs to a double tap, which must not act on what the first one has opened. */
const DOUBLE_TAP_MS = 400

/** Stands in a place for a chart that lies on its side. */
const TURNED = 'turned'
/** The menu in a sheet scrolls, and so may be longer than the screen. */
const OUTERMOST = ':not([role="dialog"] [role="menu"])'

/**
 * The page's address, and what lies over it, the topmost last. Only the letters of a name count, because it may show a live
 * price.
 */
function placeOf(page: Page): Promise<string[]> {
  return page.evaluate(
    ([layers, turned]) => {
      const shown = [...document.querySelectorAll(layers)].filter(
        (layer) => layer.checkVisibility() && layer.role !== 'menu',
      )
      const names = shown.map((layer) => (layer.ariaLabel ?? layer.textContent).replace(/[^\p{L} ]/gu, '').slice(0, 30))
      return [location.pathname, ...(document.querySelector('[data-forced-landscape]') ? [turned] : []), ...names]
    },
    [LAYERS, TURNED] as const,
  )
}

/** Waits until all of the topmost layer lies within the screen, at each interface zoom. */
async function expectOnScreen(page: Page, name: string): Promise<void> {
  const { width, height } = page.viewportSize()!
  const beyond = async () => {
    const box = await page.locator(LAYERS).and(page.locator(OUTERMOST)).locator('visible=true').last().boundingBox()
    return box && Math.max(-box.x, -box.y, box.x + box.width - width, box.y + box.height - height)
  }
  for (const percent of ZOOMS) {
    await page.evaluate((zoom) => workspaceState().setUiZoom(zoom), percent)
    await expect.poll(beyond, { message: `CSS px of "${name}" beyond the screen at ${percent} %` }).toBeLessThan(1)
  }
}

/** Opens everything that the controls within `scope` open, except for what is in `opened`, and adds it there. */
async function openAllIn(scope: Locator, opened: Set<string>): Promise<void> {
  const openers = scope.locator(OPENERS)
  for (let index = 0; index < (await openers.count()); index++) {
    const control = openers.nth(index)
    const name = await control.evaluate((button) => button.ariaLabel ?? button.textContent)
    if (!opened.has(name)) {
      opened.add(name)
      await openAndReturn(control, opened)
    }
  }
}

/** Presses the control, and then back, which must close no more than the topmost thing that has opened. */
async function openAndReturn(control: Locator, opened: Set<string>): Promise<void> {
  const page = control.page()
  const name = (await control.textContent())!
  const before = await placeOf(page)
  await control.tap()
  const hasOpened = async () =>
    (POINTING_STEPS.test(name) && (await page.locator('.guide-ring').count()) > 0) ||
    !['/chart', before.join()].includes((await placeOf(page)).join())
  await expect.poll(hasOpened, { message: `"${name}" opened nothing` }).toBe(true)
  await settle(page)
  const [path, ...layers] = await placeOf(page)
  if (layers.length === 0 && path === '/chart') return
  if (layers.some((layer) => layer !== TURNED)) await expectOnScreen(page, name)
  await openAllIn(
    layers.length > 0 ? page.locator(LAYERS).locator('visible=true').last() : page.locator('body'),
    opened,
  )
  // One of them may have led to another page, which closes the layers of this one.
  if ((await placeOf(page)).join() !== [path, ...layers].join()) return
  await page.goBack()
  const expected = layers.length > 0 ? [path, ...layers.slice(0, -1)] : before.slice(0, 1)
  await expect.poll(() => placeOf(page), { message: `back from "${name}"` }).toEqual(expected)
}

async function returnToChart(page: Page): Promise<void> {
  await closeLayers(page)
  await pressRow(page, 'chart')
}

async function returnFromMenu(page: Page, opened: Set<string>): Promise<void> {
  const more = page.locator('[data-guide-target="more-btn"]')
  await more.tap()
  const items = page.locator('.menu-sheet [role^="menuitem"]')
  await items.first().waitFor()
  const names = await items.allTextContents()
  for (const [index, name] of names.entries()) {
    if (MODES.test(name)) continue
    if (!(await items.first().isVisible())) await more.tap()
    await openAndReturn(items.nth(index), opened)
    await returnToChart(page)
  }
}

async function returnFromPages(page: Page, opened: Set<string>): Promise<void> {
  for (const [row, { tab, dialogs = [] }] of Object.entries(PAGES)) {
    await pressRow(page, row)
    await settle(page)
    await openAllIn(page.locator('body'), opened)
    if (tab) await page.getByRole('tab', { name: tab }).tap()
    for (const name of dialogs) await openAndReturn(page.getByRole('button', { name }), opened)
    await pressRow(page, 'chart')
  }
}

async function returnFromSteps(page: Page, opened: Set<string>): Promise<void> {
  const openSteps = async () => {
    await pressRow(page, 'help')
    await page.getByRole('menuitem', { name: /^First steps/ }).tap()
    await page.waitForTimeout(DOUBLE_TAP_MS)
  }
  await openSteps()
  const steps = page.locator('.first-steps__task')
  await steps.first().waitFor()
  expect(await steps.filter({ hasText: 'Review the day' }).count()).toBe(0)
  const count = await steps.count()
  for (let index = 0; index < count; index++) {
    if (index > 0) await openSteps()
    await openAndReturn(steps.nth(index), opened)
    await returnToChart(page)
  }
}

/** The three ways don't depend on each other, so each has a phone of its own. What one has opened, the others leave out. */
test('what opens lies within the screen at every interface zoom, and back closes only the topmost sheet, page or step', async () => {
  const opened = new Set<string>()
  const walks = [returnFromMenu, returnFromPages, returnFromSteps]
  await Promise.all(
    walks.map(async (walk) => walk(await openWorkbench('/', { ...PHONE, reducedMotion: 'reduce' }), opened)),
  )
})

test('back closes the pointer at the share button, and the wide view of the holdings', async () => {
  const page = await openWorkbench('/?install=1', { ...PHONE, userAgent: IPHONE })
  const returnFrom = async (layer: string, path: string) => {
    await page.locator(layer).waitFor()
    await page.goBack()
    await page.locator(layer).waitFor({ state: 'detached' })
    expect(new URL(page.url()).pathname).toBe(path)
  }
  await returnFrom('.share-pointer', '/chart')
  await pressRow(page, 'watchlist')
  await addHolding(page, '600519')
  await page.getByRole('button', { name: 'Show all figures' }).tap()
  await returnFrom('.holdings-panel', '/watchlist')
})

test('a sheet that a reload has closed takes no step back', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'watchlist')
  await pressRow(page, 'chart')
  await page.locator('[data-guide-target="more-btn"]').tap()
  await page.locator('.menu-sheet').waitFor()
  await page.reload()
  await waitForSeries(page)
  await page.goBack()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/watchlist')
})

test('back asks each time before it closes an editor with changes', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'alerts')
  await page.getByRole('button', { name: 'New alert' }).tap()
  await page.getByRole('button', { name: 'Add MACD' }).tap()
  for (const answer of ['Keep editing', 'Keep editing', 'Discard']) {
    await page.goBack()
    // A tap so soon after the last one, in the same place, would be the second half of a double tap, which answers nothing.
    await page.getByRole('button', { name: answer }).dispatchEvent('click')
    // A step back in the moment of the answer would still belong to the question.
    await page.locator('.ks-dialog__confirm-dialog').waitFor({ state: 'detached' })
  }
  await page.locator('.alert-editor').waitFor({ state: 'detached' })
  await page.locator('.alerts-panel').waitFor()
})

test('the offer to install the page does not come back after it was closed', async () => {
  const page = await openWorkbench('/', {
    ...PHONE,
    userAgent: IPHONE,
    async prepare(opened) {
      await opened.clock.install()
      await opened.addInitScript(() => localStorage.setItem('ks_pwa_install', '{"visits":5}'))
    },
  })
  const offer = page.locator('.install-bar')
  await page.clock.fastForward(40_000)
  await offer.getByRole('button', { name: 'Close' }).tap()
  await offer.waitFor({ state: 'detached' })
  for (let minute = 0; minute < 2; minute++) await page.clock.fastForward(60_000)
  await settle(page)
  expect(await offer.count()).toBe(0)
})

test('back leaves an open branch of the rankings, and a stock of theirs returns to the list it was found in', async () => {
  const page = await openWorkbench('/', PHONE)
  await pressRow(page, 'auction')
  await page.getByRole('tab', { name: 'Branches' }).tap()
  const search = page.getByRole('search').getByRole('textbox')
  await search.fill('路')
  await search.press('Enter')
  await page.locator('li > .rank-row').first().tap()
  const stocks = page.locator('.branch-stocks button')
  await stocks.first().tap()
  await expect.poll(() => new URL(page.url()).pathname).toBe('/chart')
  await page.goBack()
  await stocks.first().waitFor()
  await page.goBack()
  await page.locator('li > .rank-row').first().waitFor()
  expect({ path: new URL(page.url()).pathname, search: await search.inputValue() }).toEqual({
    path: '/auction',
    search: '',
  })
})

test.each([
  { list: 'Branches', row: 'li > .rank-row', opened: '.branch-stocks' },
  { list: 'Sectors', row: '.rank-row__name > button', opened: '.rankings-board' },
])('back to the $list of the rankings leads to where it was', async ({ list, row, opened }) => {
  const page = await openWorkbench('/', { ...PHONE, viewport: { width: 390, height: 500 } })
  await pressRow(page, 'auction')
  await page.getByText(list, { exact: true }).tap()
  const last = page.locator(row).last()
  await last.tap()
  await page.locator(opened).waitFor()
  await page.goBack()
  await page.locator(opened).waitFor({ state: 'detached' })
  await last.waitFor()
  expect(await last.evaluate((element) => element.closest('.rankings-list')!.scrollTop)).toBeGreaterThan(0)
})
