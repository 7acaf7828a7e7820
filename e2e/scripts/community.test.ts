/*
 * Follows scripts through the community gallery in real browsers: publishing, links, installing,
 * favorites, viewers, new versions, forks, reports and withdrawal. Most journeys set two accounts
 * side by side in separate pages, so that what the author does in one has to reach the reader in
 * the other through the service. Scripts are put in place by direct calls where publishing by hand
 * is not the point. The helpers at the top return or take the gallery's locator, which goes on
 * working after the gallery has been closed and opened again.
 */
import type { Locator, Page, Response } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openPicker } from '#e2e/indicators/indicatorJourney.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { exportedTrades, runFirstBacktest, TWO_AVERAGES } from './studioJourney.ts'

/**
 * Stands in the code as a variable's name, so finding it in a page means that the code itself has
 * got there.
 */
const MARKER = 'secretLength'
const CODE = `//@version=5\nindicator("Midline")\n${MARKER} = 7\nplot(ta.sma(close, ${MARKER}))`
/**
 * Used as a contact and as a comment. Searching for it as text succeeds only if the tags are shown
 * as written; taken as elements, they would leave no such text.
 */
const MARKUP = '<img src=x onerror=alert(1)> <a href="javascript:alert(1)">x</a>'

/**
 * There is no first() here, so a click fails when two buttons in the given scope share the name.
 * That is why callers pass the narrowest scope they can.
 */
const press = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true }).click()

async function openGallery(page: Page, tab: string): Promise<Locator> {
  await chooseFromMenu(page, 'strategy', 'Script gallery')
  await page.getByRole('tab', { name: tab }).click()
  return page.locator('.script-gallery')
}

/** Ends once the service knows which script was published. Other browsers of the author's read that as they open. */
async function publish(gallery: Locator): Promise<void> {
  // postData() is null for a request without a body, which then counts as no match.
  const isTold = (response: Response) => response.request().postData()?.includes('publishedId') ?? false
  // The wait is set up before the click, so a quick response cannot slip by unseen.
  await Promise.all([gallery.page().waitForResponse(isTold), press(gallery, 'Publish')])
}

/** Finds a published script by its title, and opens its page. */
async function openFound(gallery: Locator, title: string): Promise<void> {
  await gallery.getByRole('tab', { name: 'Community' }).click()
  await gallery.getByLabel('Search title, description or tag').fill(title)
  // The click waits until the search has brought up a row with exactly this title.
  await press(gallery, `View ${title}`)
}

async function signInByForm(page: Page, { username, password }: TestAccount): Promise<void> {
  // No button is pressed in here: entering the password, which comes last, has to set off the
  // sign-in.
  await page.locator('.account-modal [name=account]').fill(username)
  await enterText(page.locator('.account-modal [name=password]'), password)
}

// Other journeys may install what is published here, since all share their services.
test('a script goes from its author to a second account by a link, until the author closes its code', async () => {
  const [alice, bob] = [await registerAccount(), await registerAccount()]
  const scripts = [{ localId: 'midline', title: 'Midline', code: CODE, kind: 'indicator' }]
  // Synced before the page opens, so the script is already among the author's own when the gallery
  // shows them.
  await operationsClient().call(OPERATIONS_ROUTES.scriptsSync, { token: alice.token, body: { scripts } })
  // The permissions let the test read the copied link back from the clipboard.
  const author = await openWorkbench('/', { account: alice, permissions: ['clipboard-read', 'clipboard-write'] })
  const own = await openGallery(author, 'My scripts')
  await press(own, /^Publish to the community/)
  await own.getByLabel(/^Contact/).fill(MARKUP)
  await publish(own)
  // The button says so for two seconds.
  await Promise.all([own.getByText('Copied').waitFor(), press(own, /^Copy the link to Midline/)])
  // The URL constructor throws on a relative address, so this also demands a complete link.
  const link = new URL(await author.evaluate(() => navigator.clipboard.readText()))
  expect(link.origin).toBe(new URL(author.url()).origin)

  // Another browser of the author's knows it too.
  const elsewhere = await openWorkbench('/', { account: alice })
  await (await openGallery(elsewhere, 'My scripts')).locator('.ks-badge', { hasText: 'Published' }).waitFor()

  // Signed out, the link waits for the sign-in that it opens.
  const reader = await openWorkbench(link.pathname + link.search, { account: undefined })
  await signInByForm(reader, bob)
  const seen = reader.locator('.script-gallery')
  // Proves that the code is readable while it is open. Without this, its absence later on would
  // prove little.
  await seen.getByText(MARKER).waitFor()
  await seen.getByText(`Contact: ${MARKUP}`).waitFor()
  await enterText(seen.getByLabel('Your comment'), MARKUP)
  await seen.locator('.comment').getByText(MARKUP).waitFor()
  await press(seen, 'Add to favorites')
  // Accepts one or more and refuses zero, as an exact number could be changed by others.
  await seen.getByText(/Favorites [1-9]/).waitFor()
  // Created before the click and awaited after it, so that the installation has been answered
  // before the author looks at the count.
  const counted = reader.waitForResponse(/\/install$/)
  await press(seen, 'Install')
  await counted

  await press(own, 'Manage')
  // Switches the code's visibility off, which takes effect with Save.
  await own.getByText('Show the code', { exact: true }).click()
  await press(own, 'Save')
  await author.getByText('Changes saved').waitFor()
  await press(own, 'Back')
  await own.getByText(/v1 · Installs [1-9]/).waitFor()

  // Opens the script afresh from the favorites, since the reader's page still holds the open code
  // from before.
  await openGallery(reader, 'Favorites')
  await press(seen, 'View Midline')
  // Has to come before the check below, which reads the page once and does not retry. On a page
  // still loading, the marker would be missing for the wrong reason.
  await seen.getByText('The code of this indicator is closed').waitFor()
  expect(await seen.innerHTML()).not.toContain(MARKER)
  await press(seen, 'Close')

  // The installed copy is still the reader's.
  await (await openPicker(reader)).fill('Midline')
  await reader.locator('.script-row .indicator-row__toggle').click()
  await reader.locator('.chart-container').getByText('Midline').first().waitFor()
  // Its star is the gallery's.
  await reader.locator('.script-row .indicator-star[aria-pressed=true]').click()
  // Closes the picker, so that the gallery can be opened from the menu again.
  await reader.keyboard.press('Escape')
  await openGallery(reader, 'Favorites')
  await seen.getByText('No favorites yet').waitFor()
})

test('a private script gets a viewer and a new version, is forked and reported, and is gone once unpublished', async () => {
  const [alice, bob] = [await registerAccount(), await registerAccount()]
  const body = { title: 'Midline', code: CODE, visibility: 'private' }
  await operationsClient().call(`${COMMUNITY_ROOT}/my/scripts`, { token: alice.token, body })
  const author = await openWorkbench('/', { account: alice })
  const own = await openGallery(author, 'Templates')
  // Loading a template closes the gallery, hence the wait for it to go and the second opening. The
  // loaded code becomes the new version further down.
  await own.getByRole('button', { name: 'Load' }).first().click()
  await own.waitFor({ state: 'detached' })
  await openGallery(author, 'Published')
  await press(own, 'Manage')
  await own.getByLabel('Exact username').fill(bob.username)
  await press(own, 'Add')
  await own.getByText('1 added').waitFor()
  await press(own, 'Update code')
  // Relies on the first template being the one with MACD in its name.
  await own.getByText(/in the studio now: .*MACD/).waitFor()
  // The reader looks for this very text on the script's page.
  await own.getByLabel('What has changed').fill('Now a strategy')
  // The form must not send new code out under a protection that is only shown.
  await own.getByText('Show the code', { exact: true }).click()
  await own.getByText('take effect when you save').waitFor()
  // isDisabled() answers at once without waiting, so the notice above must have appeared first.
  expect(await own.getByRole('button', { name: 'Publish version' }).isDisabled()).toBe(true)
  // The second click puts the protection back as it was, and with nothing left unsaved the version
  // can be published.
  await own.getByText('Show the code', { exact: true }).click()
  await press(own, 'Publish version')
  await own.getByText('Code · v2').waitFor()

  const reader = await openWorkbench('/', { account: bob })
  const seen = await openGallery(reader, 'Shared with me')
  await press(seen, 'View Midline')
  await seen.getByText('Now a strategy').waitFor()
  await press(seen, 'Fork')
  await reader.getByText('Script forked').first().waitFor()
  await press(seen, 'Report')
  // The choices of the report are sought on the whole page, while the button that opens them is in
  // the gallery.
  await press(reader, /^Misleading/)
  await press(reader, 'Send report')
  await seen.getByText('Reported').waitFor()
  await press(seen, alice.username)
  await seen.getByText(`@${alice.username}`).waitFor()
  await press(seen, 'Follow')
  await seen.getByText(/Followers [1-9]/).waitFor()

  await press(own, 'Unpublish')
  // The dialog repeats the button's name, so the second click is confined to the dialog.
  await press(author.getByRole('dialog', { name: 'Unpublish this script?' }), 'Unpublish')
  await own.locator('.gallery-row').getByText('Unpublished').waitFor()
  // The reader still has the author's page open from before the withdrawal. The first Back leads
  // to the script, now gone, and the second to the list.
  await press(seen, 'Back')
  await seen.getByText('This script was removed').waitFor()
  await press(seen, 'Back')
  await seen.getByText('Nothing has been shared with you').waitFor()
  await seen.getByRole('tab', { name: 'My scripts' }).click()
  // The fork was made after the update, so it carries the strategy's code under the old title.
  // This search finds it by code and in capitals.
  await seen.getByLabel('Search title or code').fill('TA.MACD')
  await press(seen, 'Open Midline (copy)')
  await seen.waitFor({ state: 'detached' })
})

test('a strategy trades for whoever loads it as for its author, whose other browser has its badge and its star', async () => {
  const [alice, bob] = [await registerAccount(), await registerAccount()]
  // The username makes the title unique among scripts that other journeys publish to the same
  // service.
  const title = `Averages of ${alice.username}`
  const scripts = [{ localId: 'averages', title, code: TWO_AVERAGES, kind: 'strategy' }]
  await operationsClient().call(OPERATIONS_ROUTES.scriptsSync, { token: alice.token, body: { scripts } })
  const author = await openWorkbench('/', { account: alice })
  const own = await openGallery(author, 'My scripts')
  await press(own, /^Publish to the community/)
  await publish(own)
  await own.locator('.gallery-row').getByText('Live').waitFor()
  await openFound(own, title)
  await press(own, 'Add to favorites')
  await own.getByText(/Favorites [1-9]/).waitFor()
  await press(own, 'Back')
  await own.getByRole('tab', { name: 'My scripts' }).click()
  await press(own, `Open ${title}`)
  await runFirstBacktest(author)

  const reader = await openWorkbench('/', { account: bob })
  const seen = await openGallery(reader, 'Community')
  await openFound(seen, title)
  await press(seen, 'Load')
  await runFirstBacktest(reader)
  // The last one may be open, at a price that moves.
  const trades = (await exportedTrades(author)).slice(0, -1)
  // Two empty lists would be equal too, so there must be something to compare.
  expect(trades.length).toBeGreaterThan(0)
  // The reader's list is cut to the author's length. If the author has 12 trades, 11 are kept, and
  // the reader's first 11 must match them.
  expect((await exportedTrades(reader)).slice(0, trades.length)).toEqual(trades)

  // A page opened after the fact has neither the publication nor the star in memory, so both must
  // come from the service.
  const elsewhere = await openWorkbench('/', { account: alice })
  const there = await openGallery(elsewhere, 'My scripts')
  await there.locator('.ks-badge', { hasText: 'Published' }).waitFor()
  await there.getByRole('tab', { name: 'Favorites' }).click()
  await there.getByRole('button', { name: `View ${title}` }).waitFor()
})

test('signed out, the community calls nothing and asks for a sign-in, which leads back to it', async () => {
  const account = await registerAccount()
  const page = await openWorkbench('/', { account: undefined })
  const paths: string[] = []
  // Listens from here on, which takes in the opening of the gallery.
  page.on('request', (request) => paths.push(new URL(request.url()).pathname))
  const gallery = await openGallery(page, 'Community')
  await gallery.getByText('Sign in to use the community').waitFor()
  // Checked once the request to sign in is showing, when the gallery has settled on what to do
  // without an account.
  expect(paths.filter((path) => /community\/(scripts|my)/.test(path))).toEqual([])
  await press(gallery, 'Sign in')
  // The message goes away by itself, on a busy machine before the gallery has loaded.
  const told = page.getByText('Signed in', { exact: true }).waitFor()
  await signInByForm(page, account)
  await Promise.all([told, gallery.getByLabel('Search title, description or tag').waitFor()])
  // Polls because the form may take a moment to go after the sign-in has succeeded.
  await expect.poll(() => page.locator('.account-modal').count()).toBe(0)
})

test('the picker installs a community indicator onto the chart', async () => {
  // The username doubles as the title, so the search below finds this one script.
  const { token, username: title } = await registerAccount()
  // So long that the built service parses it in its thread.
  const body = { title, code: CODE + '\n// A remark.'.repeat(1000) }
  await operationsClient().call(`${COMMUNITY_ROOT}/my/scripts`, { token, body })
  const page = await openWorkbench('/', { account: 'fresh' })
  const search = await openPicker(page)
  await page.locator('.indicator-modal').getByRole('button', { name: 'Community' }).click()
  await search.fill(title)
  // Enter must not be pressed before the row is there, since it acts on what the search has found.
  await page.locator('.script-row').waitFor()
  await search.press('Enter')
  await page.locator('.script-row .indicator-row__toggle[aria-pressed=true]').waitFor()
})

test('a link whose id names another route calls nothing, and says that the script is not there', async () => {
  const paths: string[] = []
  // Put into a request path as it stands, this id would climb out of the community's routes with
  // its dots and end at users/me/export.
  const page = await openWorkbench('/app/?script=../../users/me/export', {
    account: 'fresh',
    // Passed along as prepare, not attached afterwards, because the requests in question belong to
    // the opening of the page.
    prepare: async (page) => page.on('request', (request) => paths.push(new URL(request.url()).pathname)),
  })
  await page.getByText('This script was removed, or is not shared with you').first().waitFor()
  expect(paths.filter((path) => path.startsWith('/api/') && path.includes('export'))).toEqual([])
})
