// The page opens although something fails, or says what does.
import type { Page, Route } from 'playwright'
import { expect, test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { openProduct, photograph, reportedErrors } from '#e2e/harness/openPage.ts'
import { ENGLISH, expectUser, openAccountDialog, untilOpen } from './visitor.ts'

const recovery = (page: Page) => page.getByRole('heading', { name: 'This view could not be shown' })

test('a catalogue whose file fails once arrives with the second try', async () => {
  const page = await openProduct('/?login', {
    language: 'ja',
    // Only the first request is cut off. The second goes through, and the Japanese heading below
    // shows that the catalogue arrived.
    prepare: (page) => page.route('**/assets/ja-*', (route) => route.abort(), { times: 1 }),
  })
  await page.getByRole('heading', { name: 'ログイン', exact: true }).waitFor()
})

// The handler that hangs neither fulfils nor aborts its route, so the request stays pending
// instead of failing.
test.each<{ name: string; answer: (route: Route) => unknown }>([
  { name: 'hang', answer() {} },
  { name: 'answer 500', answer: (route) => route.fulfill({ status: 500 }) },
  { name: 'cut the line', answer: (route) => route.abort() },
])('the page opens with what is stored while both services $name', async ({ answer }) => {
  const account = await registerAccount()
  const page = await openProduct('/', {
    ...ENGLISH,
    account,
    // Matches a path segment that is "api" or "v" with one digit, so both /api/users and /v1/users
    // are caught.
    prepare: (page) => page.route(/\/(api|v\d)\//, answer),
  })
  // No matching request gets a usable answer, so the name has to come from what the page has
  // stored.
  await expectUser(page, account.username)
})

test.each([
  {
    name: 'forbidden',
    // Each damage function is sent to the browser as text and runs before the page's own scripts,
    // so it cannot use variables from this module. Here merely reading the property throws, before
    // any method could be called on it.
    damage: () => {
      for (const name of ['localStorage', 'sessionStorage', 'indexedDB']) {
        Object.defineProperty(window, name, {
          get() {
            throw new DOMException('Denied', 'SecurityError')
          },
        })
      }
    },
  },
  {
    name: 'full',
    // Replacing the method on the prototype affects localStorage and sessionStorage alike. Reads
    // still work.
    damage: () => {
      Storage.prototype.setItem = () => {
        throw new DOMException('Full', 'QuotaExceededError')
      }
    },
  },
  {
    name: 'broken under every key',
    // Hands out cut-off JSON even for keys that were never written, so each reader that parses has
    // to cope with it.
    damage: () => {
      Storage.prototype.getItem = () => '{"broken'
    },
  },
  { name: 'written by a newer version', damage: () => localStorage.setItem('kestrune___web__:_schemaVersion', '99') },
])('the page opens on storage that is $name', async ({ damage }) => {
  const page = await openProduct('/', { prepare: (page) => page.addInitScript(damage) })
  await openAccountDialog(page)
})

test('a workspace that cannot be read shows the recovery screen, whose retry loads it', async () => {
  const page = await openProduct('/', {
    ...ENGLISH,
    expectedErrors: /Unreadable/,
    prepare: (page) =>
      page.addInitScript(() => {
        // Keeps the original method before it is replaced. It is called with the current `this`
        // below, so it still reads from whichever storage was asked.
        const read = Reflect.get(Storage.prototype, 'getItem')
        Storage.prototype.getItem = function (key) {
          // Only keys ending in ":watchlist" fail. The switch is window.name because the test can
          // set it from outside without touching the storage under test.
          if (key.endsWith(':watchlist') && window.name !== 'mended') throw new Error('Unreadable')
          return read.call(this, key)
        }
      }),
  })
  await recovery(page).waitFor()
  // The heading being in the document does not prove that the skeleton has gone, so that is
  // awaited separately.
  await page.locator('#app-skeleton').waitFor({ state: 'detached' })
  // Set without a reload, so the retry button itself has to read the workspace again.
  await page.evaluate(() => (window.name = 'mended'))
  await page.getByRole('button', { name: 'Try again' }).click()
  await untilOpen(page)
})

test('a root that fails in its first render is reported, shown without the skeleton, and can be tried again', async () => {
  const page = await openProduct('/', {
    ...ENGLISH,
    expectedErrors: /No width/,
    permissions: ['clipboard-read', 'clipboard-write'],
    prepare: (page) =>
      page.addInitScript(() =>
        Object.defineProperty(window, 'innerWidth', {
          // Throws on each read until the page is marked as mended, then gives a plain desktop
          // width.
          get() {
            if (window.name !== 'mended') throw new Error('No width')
            return 1280
          },
        }),
      ),
  })
  await recovery(page).waitFor()
  await page.locator('#app-skeleton').waitFor({ state: 'detached' })
  // Pressed while the fault is still there, so the render fails a second time. That is why two
  // reports are expected next.
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(() => reportedErrors(page)).toEqual(['No width', 'No width'])

  // The button says so for two seconds.
  const copied = page.getByRole('button', { name: 'Copied' })
  // The wait starts together with the click, so a slow click cannot use up the short time in which
  // the label shows.
  await Promise.all([copied.waitFor(), page.getByRole('button', { name: 'Copy details' }).click()])
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^Message: No width\nType: Error\n\nCall/)
  await page.getByRole('button', { name: 'Show details' }).click()
  await photograph(page, 'start/recovery')

  await page.evaluate(() => (window.name = 'mended'))
  await page.getByRole('button', { name: 'Try again' }).click()
  await untilOpen(page)
})

test('a recovery screen that fails itself still leaves a way to reload', async () => {
  const page = await openProduct('/', {
    ...ENGLISH,
    expectedErrors: /No icons/,
    // The surface has icons, and so has the recovery screen.
    prepare: (page) =>
      page.addInitScript(() => {
        // SVG elements are made with this method, while ordinary HTML elements come from
        // createElement and still work. The surface fails first and then the recovery screen,
        // which leaves the plain button of the boot screen.
        document.createElementNS = () => {
          throw new Error('No icons')
        }
      }),
  })
  // Listens for the load event before clicking, since a quick reload could otherwise be over
  // before the wait began.
  await Promise.all([page.waitForEvent('load'), page.locator('.boot-screen > button').click()])
})

test('an account dialog whose code cannot be loaded says so within the window', async () => {
  const page = await openProduct('/?login', {
    expectedErrors: /AccountModal/,
    // Without a `times` limit each attempt is cut off, so trying again cannot hide the failure.
    prepare: (page) => page.route('**/assets/AccountModal-*', (route) => route.abort()),
  })
  // The text is Chinese because this page is opened without ENGLISH. The check is on the lower
  // edge: a box at y 300 with height 100 ends at 400, which has to lie above the bottom of the
  // window.
  const { y, height } = (await page.locator('.ks-lazy-error', { hasText: '账号中心' }).boundingBox())!
  expect(y + height).toBeLessThan(page.viewportSize()!.height)
})

test('whatever is rejected or thrown and never caught is reported once', async () => {
  const page = await openProduct('/', { expectedErrors: /undefined|plain text|no text form|thrown late/ })
  await untilOpen(page)
  await page.evaluate(() => {
    // The timer moves the failures out of the evaluate call, which would otherwise reject in the
    // test itself when the error is thrown.
    setTimeout(() => {
      // These reasons are not Error objects, and the last has no prototype, so turning it into a
      // string throws as well.
      for (const reason of [undefined, 'plain text', Object.create(null)]) void Promise.reject(reason)
      throw new Error('thrown late')
    })
  })
  // Sorting makes the order of arrival irrelevant. Comparing the whole list shows a double report
  // as a fifth entry.
  await expect
    .poll(async () => (await reportedErrors(page)).sort())
    .toEqual(['A value was thrown that has no text form.', 'plain text', 'thrown late', 'undefined'])
})
