/*
 * Three journeys drive the tour window in a real browser: a registered newcomer who reloads at
 * each step, a trader who signs in to add a watchlist, and a guest who signs in midway. Each opens
 * the workbench, finds the window by its class, moves on by pressing its buttons and checks which
 * screen is shown. A locator looks its element up again at each use, so a single `tour` serves
 * through reloads and while the window is away.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog, untilOpen } from '#e2e/start/visitor.ts'
import { chooseFromMenu, openWorkbench, pickInstrument } from '#e2e/workbench/openWorkbench.ts'

const tourOf = (page: Page) => page.locator('.first-minute')
/**
 * A string matches a part of the button's name in either case, and the click fails if two buttons
 * match. The patterns with `^` pin the start of a longer name.
 */
const press = (tour: Locator, name: string | RegExp) => tour.getByRole('button', { name }).click()

/** The window is away while the form shows. */
async function signIn(page: Page, username: string, password: string): Promise<void> {
  const dialog = page.locator('.account-modal')
  await tourOf(page).waitFor({ state: 'detached' })
  await dialog.locator('[name=account]').fill(username)
  await enterText(dialog.locator('[name=password]'), password)
}

/** The window names itself after its screen. */
async function expectScreen(page: Page, name: string): Promise<void> {
  await page.getByRole('region', { name }).waitFor()
}

test('a newcomer takes the tour with a reload at each step, and it never opens by itself again', async () => {
  const page = await openWorkbench('/', { account: await operationsClient().register() })
  const tour = tourOf(page)
  // The first check makes sure that the step has been reached before the reload. The second proves
  // that the reload came back to it.
  const expectAfterReload = async (screen: string) => {
    await expectScreen(page, screen)
    await page.reload()
    await untilOpen(page)
    await expectScreen(page, screen)
  }
  await press(tour, /^Show me around/)

  await expectAfterReload('Pick what you want to see')
  await pickInstrument(tour.getByRole('button', { name: 'Search' }), 'eth')

  await expectAfterReload('Let the Agent read the chart')
  await press(tour, 'Read the chart')

  await expectAfterReload('Put its levels on the chart')
  await press(tour, 'Show me where')
  const mark = page.getByRole('button', { name: 'Mark on chart' })
  // How far the window reaches over the lower of the two controls. If the mark ends at 400, the
  // composer at 620 and the window begins at 640, the result is 620 - 640 = -20, so both are free.
  // The poll gives the layout time to settle.
  const coveredHeight = async () => {
    const parts = [mark, page.locator('.agent-panel textarea'), tour]
    const [marked, composer, window] = await Promise.all(parts.map((part) => part.boundingBox()))
    return Math.max(marked!.y + marked!.height, composer!.y + composer!.height) - window!.y
  }
  await expect.poll(coveredHeight).toBeLessThan(0)
  await mark.click()

  await expectAfterReload('Keep it in view')
  await page.locator('.guide-pointer', { hasText: 'Start here' }).waitFor()
  await page.getByRole('button', { name: 'Add Ether' }).click()

  await expectAfterReload('That was the tour')
  await press(tour, 'See more')
  await press(tour, 'Alerts')
  await press(tour, 'Open')
  await page.getByRole('complementary', { name: 'Alerts' }).waitFor()
  await page.getByRole('button', { name: 'Tour' }).click()
  await press(tour, 'Market')
  await press(tour, 'Open')
  await page.locator('.market-tab').waitFor()
  await page.getByRole('button', { name: 'Tour' }).click()
  await press(tour, 'Done')
  await tour.waitFor({ state: 'detached' })

  await page.reload()
  await untilOpen(page)
  await chooseFromMenu(page, 'help', 'Take the tour')
  await expectScreen(page, 'One chart, one minute')
  await expect.poll(() => tour.evaluate((window) => window.contains(document.activeElement))).toBe(true)
})

test('a trader brings their watchlist along, and signs in before it is added', async () => {
  const { username, password } = await operationsClient().register()
  const page = await openWorkbench('/', { account: undefined })
  await chooseFromMenu(page, 'help', 'Take the tour')
  const tour = tourOf(page)
  await press(tour, /^I know/)
  await tour.getByRole('textbox').fill('SPX, 岚川酒业, nonsense')
  await press(tour, 'Sign in to add')
  await signIn(page, username, password)
  await press(tour, 'Add to watchlist')
  await tour.getByRole('status').filter({ hasText: 'Not found: nonsense' }).waitFor()
  // Only the entry that wasn't found stays in the box. `inputValue` reads once, so the status has
  // to be awaited first.
  expect(await tour.getByRole('textbox').inputValue()).toBe('nonsense')
  // The window may lie over the whole list.
  await press(tour, 'Close')
  await page.getByRole('complementary', { name: 'Watchlist' }).getByText('S&P 500').waitFor()
})

test('a guest signs in at the second step, and the tour goes on there with the reading that they asked for', async () => {
  const { username, password } = await operationsClient().register()
  const page = await openWorkbench('/', { account: undefined })
  await chooseFromMenu(page, 'help', 'Take the tour')
  const tour = tourOf(page)
  await press(tour, /^Show me around/)
  await press(tour, /^Keep/)
  await press(tour, 'Sign in')
  await signIn(page, username, password)
  // Signing in has carried out the second step too: the third screen comes without a press on
  // "Read the chart".
  await expectScreen(page, 'Put its levels on the chart')

  const account = await openAccountDialog(page)
  await account.getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('dialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click()
  await page.locator('[data-row="sign-in"]').waitFor()
  // `count` doesn't wait. The sign-in row shows that signing out is over, so the tour must be gone
  // by now.
  expect(await tour.count()).toBe(0)
})
