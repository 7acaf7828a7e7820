import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openPicker } from '#e2e/indicators/indicatorJourney.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { COMMUNITY_ROOT, type CommunityScript } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const MARKER = 'secretLength'
const CODE = `//@version=5\nindicator("Midline")\n${MARKER} = 7\nplot(ta.sma(close, ${MARKER}))`
const MARKUP = '<img src=x onerror=alert(1)> <a href="javascript:alert(1)">x</a>'

const press = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true }).click()

async function openGallery(page: Page, tab: string): Promise<Locator> {
  await chooseFromMenu(page, 'strategy', 'Script gallery')
  await page.getByRole('tab', { name: tab }).click()
  return page.locator('.script-gallery')
}

test('a script goes from its author to a second account by a link, until the author closes its code', async () => {
  const [alice, bob] = [await registerAccount(), await registerAccount()]
  const scripts = [{ localId: 'midline', title: 'Midline', code: CODE, kind: 'indicator' }]
  await operationsClient().call(OPERATIONS_ROUTES.scriptsSync, { token: alice.token, body: { scripts } })
  const author = await openWorkbench('/', { account: alice, permissions: ['clipboard-read', 'clipboard-write'] })
  const own = await openGallery(author, 'My scripts')
  await press(own, 'Publish to the community')
  await own.getByLabel(/^Contact/).fill(MARKUP)
  await press(own, 'Publish')
  await press(own, 'Copy the link to Midline')
  await own.getByText('Copied').waitFor()
  const link = new URL(await author.evaluate(() => navigator.clipboard.readText()))
  expect(link.origin).toBe(new URL(author.url()).origin)

  // Signed out, the link waits for the sign-in that it opens.
  const reader = await openWorkbench(link.pathname + link.search, { account: undefined })
  await reader.locator('.account-modal [name=account]').fill(bob.username)
  await reader.locator('.account-modal [name=password]').fill(bob.password)
  await reader.keyboard.press('Enter')
  const seen = reader.locator('.script-gallery')
  await seen.getByText(MARKER).waitFor()
  await seen.getByText(`Contact: ${MARKUP}`).waitFor()
  await seen.getByLabel('Your comment').fill(MARKUP)
  await reader.keyboard.press('Enter')
  await seen.locator('.comment').getByText(MARKUP).waitFor()
  await press(seen, 'Add to favorites')
  await seen.getByText(/Favorites 1/).waitFor()
  const counted = reader.waitForResponse(/\/install$/)
  await press(seen, 'Install')
  await counted

  await press(own, 'Manage')
  await own.getByText('Show the code').click()
  await press(own, 'Save')
  await author.getByText('Changes saved').waitFor()
  await press(own, 'Back')
  await own.getByText(/v1 · Installs 1/).waitFor()

  await openGallery(reader, 'Favorites')
  await press(seen, 'View Midline')
  await seen.getByText('The code of this indicator is closed').waitFor()
  expect(await seen.innerHTML()).not.toContain(MARKER)
  await press(seen, 'Close')

  // The installed copy is still the reader's.
  await (await openPicker(reader)).fill('Midline')
  await reader.locator('.script-row .indicator-row__toggle').click()
  await reader.locator('.chart-container').getByText('Midline').first().waitFor()
})

test('the picker installs a community indicator onto the chart', async () => {
  const { token, username: title } = await registerAccount()
  const post = <Data>(path: string, body?: object) =>
    operationsClient().call<Data>(`${COMMUNITY_ROOT}/${path}`, { token, method: 'POST', body })
  await post<CommunityScript>('my/scripts', { title, code: CODE })
  const page = await openWorkbench('/', { account: 'fresh' })
  const search = await openPicker(page)
  await page.locator('.indicator-modal').getByRole('button', { name: 'Community' }).click()
  await search.fill(title)
  await page.locator('.script-row').waitFor()
  await search.press('Enter')
  await page.locator('.script-row .indicator-row__toggle[aria-pressed=true]').waitFor()
})

test('a link whose id names another route calls nothing, and says that the script is not there', async () => {
  const paths: string[] = []
  const page = await openWorkbench('/app/?script=../../users/me/export', {
    account: 'fresh',
    prepare: async (page) => page.on('request', (request) => paths.push(new URL(request.url()).pathname)),
  })
  await page.getByText('This script was removed, or is not shared with you').first().waitFor()
  expect(paths.filter((path) => path.startsWith('/api/') && path.includes('export'))).toEqual([])
})
