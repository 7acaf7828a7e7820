/*
 * Renders the gallery's tabs in a browser and checks what the user can read there and which
 * requests go out. `fetch` is stubbed where a tab talks to the community, and the stub is taken
 * away when its test ends. Every test first sets the language to English, since buttons and
 * messages are found by their English text. The tests of the remote lists share one script and one
 * reply, which the last test overrides in part.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { CommunityTab, FavoritesTab } from './communityTabs.tsx'
import { MyCustomScriptsTab } from './MyCustomScriptsTab.tsx'
import { PublishedTab } from './PublishedTab.tsx'

const MESSAGE = 'Failed to load the list'
/**
 * Holds just the fields that these tests need, hence the cast.
 */
const SCRIPT = { id: 'a', kind: 'indicator', title: 'Midline', author: {}, installs: 0 } as CommunityScript
const ANSWER = { success: true, data: [SCRIPT], pagination: { page: 1, pageSize: 20, total: 1, totalPages: 1 } }

// `answered` is the number of requests that succeed before the rest fail. With 0 the list never
// gets a row; with 1 the first load fills it and the load after the tab's return fails.
test.each([
  { name: 'an empty list tells of its failed load itself', answered: 0, told: { inList: 1, byToast: 0 } },
  { name: 'a toast tells of it while the rows of the same page stay', answered: 1, told: { inList: 0, byToast: 1 } },
])('$name', async ({ answered, told }) => {
  await speak('en')
  // The mock has already recorded the current call when this runs. With `answered` at 1, the first
  // call compares 1 > 1 and gets the rows, the second compares 2 > 1 and gets status 400.
  const fetch = vi.fn(async () =>
    fetch.mock.calls.length > answered ? new Response('{}', { status: 400 }) : Response.json(ANSWER),
  )
  vi.stubGlobal('fetch', fetch)
  onTestFinished(() => void vi.unstubAllGlobals())
  const tab = (isShown: boolean) => (
    <>
      <FavoritesTab isShown={isShown} onViewDetail={() => {}} onStartPublishing={() => {}} />
      <ToastHost />
    </>
  )
  const { rerender } = await render(tab(true))
  // Without this wait the tab could be hidden before its first answer is rendered, and the case
  // would no longer be about rows that stay.
  if (answered) await expect.element(page.getByText(SCRIPT.title)).toBeVisible()
  // Covering the tab and showing it again is what makes the list load a second time.
  await rerender(tab(false))
  await rerender(tab(true))
  await expect.element(page.getByText(MESSAGE).first()).toBeVisible()
  const count = (selector: string) =>
    [...document.querySelectorAll(selector)].filter(({ textContent }) => textContent?.includes(MESSAGE)).length
  // Both places are compared at once, so a message told twice, or in the list and by a toast,
  // fails the test.
  expect({ inList: count('.error-state'), byToast: count('.ks-toast') }).toEqual(told)
})

test('the community is asked for the kind, the order and the word that are chosen', async () => {
  await speak('en')
  const asked: URLSearchParams[] = []
  vi.stubGlobal('fetch', async (request: RequestInfo) => {
    asked.push(new URL(new Request(request).url).searchParams)
    return Response.json(ANSWER)
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await render(<CommunityTab isShown onViewDetail={() => {}} onStartPublishing={() => {}} />)
  await page.getByRole('radio', { name: 'Indicator' }).click()
  await page.getByRole('combobox').selectOptions('Most installed')
  await page.getByRole('textbox').fill('midline')
  // The choices cause requests of their own and the typed word follows after a pause, so the
  // newest request is polled until it carries the three values. Its page and page size are left
  // out of the comparison.
  await expect
    .poll(() => Object.fromEntries(asked.at(-1)!))
    .toMatchObject({ kind: 'indicator', sort: 'installs', q: 'midline' })
})

test('the own scripts are counted by kind, and each deletes itself', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const saved = (title: string, kind: SavedScript['kind']): SavedScript => {
    // The title serves as the id too, so the scripts are distinct without generated ids.
    return { id: title, title, kind, code: 'plot(close)', language: 'pine', createdAt: 1, updatedAt: 1 }
  }
  const savedScripts = [saved('Alpha', 'strategy'), saved('Beta', 'indicator'), saved('Gamma', 'indicator')]
  for (const script of savedScripts) useScriptStore.getState().addScript(script)
  await render(
    <>
      <MyCustomScriptsTab onPublish={() => {}} />
      <ConfirmDialog />
    </>,
  )
  await expect.element(page.getByText('1 strategy · 2 indicators')).toBeVisible()
  const lastSyncAt = '2024-03-02T12:00:00Z'
  const inCloud = useScriptStore.getState().savedScripts.map((script) => ({ ...script, cloudId: script.id }))
  // The states add up, because `setState` merges. The third still has the `lastSyncAt` of the
  // second, which is where its date comes from, and the fourth shows that an error outweighs
  // scripts that are all in the cloud.
  for (const [state, told] of [
    [{}, 'On this device only'],
    [{ lastSyncAt }, 'Some scripts are on this device only'],
    [{ savedScripts: inCloud }, 'Synced · Mar 2, 2024'],
    [{ cloudSyncStatus: 'error' }, 'Sync failed'],
  ] as const) {
    useScriptStore.setState(state)
    await expect.poll(() => document.querySelector('.gallery-summary')!.lastElementChild!.textContent).toBe(told)
  }
  await page.getByRole('button', { name: /^Delete script.*Beta/ }).click()
  // Names match in part by default, so without `exact` this would also find the "Delete script"
  // buttons of the rows behind the dialog.
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  const titles = () => [...document.querySelectorAll('.gallery-row__title')].map(({ textContent }) => textContent)
  await expect.poll(titles).toEqual(['Alpha', 'Gamma'])
})

test('the published scripts show their state and figures, and are asked for by the state that is chosen', async () => {
  await speak('en')
  // Removed and private at once, so that one row shows both badges. Being removed, it must also
  // lack the button that copies a link.
  const published = {
    ...SCRIPT,
    kind: 'strategy',
    status: 'removed',
    visibility: 'private',
    version: '3',
    installs: 1200,
  }
  const stats = { scripts: 1, installs: 1300, favorites: 40, followers: 5 }
  const asked: (string | null)[] = []
  vi.stubGlobal('fetch', async (request: RequestInfo) => {
    const { pathname, searchParams } = new URL(new Request(request).url)
    // Answered before anything is recorded, so `asked` holds the requests for the list and none
    // for the totals.
    if (pathname.endsWith('/stats')) return Response.json({ success: true, data: stats })
    asked.push(searchParams.get('status'))
    return Response.json({ ...ANSWER, data: [{ ...published, updatedAt: '2024-03-02T12:00:00Z' }] })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await render(<PublishedTab isShown onViewDetail={() => {}} onStartPublishing={() => {}} onManage={() => {}} />)
  await expect.element(page.getByText('Installs 1,300 · Favorites 40 · Followers 5')).toBeVisible()
  const row = () => document.querySelector<HTMLElement>('.gallery-row')?.innerText.split('\n').filter(Boolean)
  await expect
    .poll(row)
    .toEqual(['Midline', 'Strategy', 'Unpublished', 'Private', 'v3 · Installs 1,200 · Mar 2, 2024', 'Manage'])
  // The list starts unfiltered, which accounts for the leading null. "Live" then asks for `active`
  // and "Unpublished" for `removed`; the exact comparison also rules out superfluous requests.
  for (const name of ['Live', 'Unpublished']) await page.getByRole('radio', { name }).click()
  await expect.poll(() => asked).toEqual([null, 'active', 'removed'])
})
