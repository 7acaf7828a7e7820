/*
 * Renders the community's pages, panels and menus in a real browser and checks them by the text a
 * user reads and the requests they send. A stubbed fetch answers from one table of fixtures, keyed
 * by path, and records what is not a GET. Both the stub and the record are set up anew before each
 * test. The signed-in user is not: a test whose result depends on the account sets it before
 * rendering.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import type {
  AuthorPage,
  CommunityComment,
  CommunityPerson,
  CommunityScript,
  CommunityScriptDetail,
  CommunityVersions,
  ScriptViewer,
} from '#packages/core/wire/community.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { GalleryScriptRow } from '#scripts/gallery/PagedScriptList.tsx'
import { FavoriteStrategiesMenu } from '#scripts/studio/bar/FavoriteStrategiesMenu.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useCommunityStore } from './CommunityStore.ts'
import { useCommunityMarket, useStarredScripts } from './useCommunityMarket.ts'
import { ReportScriptDialog } from './detail/ReportScriptDialog.tsx'
import { ScriptDetail } from './detail/ScriptDetail.tsx'
import { PublishScriptPage } from './publishing/PublishScriptPage.tsx'
import { ScriptViewersPanel } from './publishing/ScriptViewersPanel.tsx'

/**
 * Each id equals the username, so a name in an expected path or text can be traced straight to its
 * person.
 */
const [ada, bob, cleo]: CommunityPerson[] = ['ada', 'bob', 'cleo'].map((username) => ({ id: username, username }))
/** Noon, so that the day is the same in most time zones. */
const noonOn = (day: number) => `2026-03-0${day}T12:00:00Z`

/**
 * Sets userId from the user, because the right to delete is decided by userId and not by the
 * nested person. The details come last and replace the defaults.
 */
function comment(id: string, user: CommunityPerson, details: Partial<CommunityComment> = {}): CommunityComment {
  return { id, userId: user.id, user, content: `Says ${id}`, createdAt: noonOn(1), likes: 0, replies: [], ...details }
}

/**
 * The base that the lists and the gallery row below copy with changes. Its three top-level
 * comments cover a liked one with a reply, a plain one, and a deleted one, which must show a
 * notice and no buttons.
 */
const DETAIL: CommunityScriptDetail = {
  id: 'midline',
  kind: 'indicator',
  language: 'pine',
  title: 'Midline',
  description: 'The middle of each bar.',
  authorContact: 'ada@example.com',
  tags: ['Trend', 'Smooth'],
  visibility: 'private',
  sourceVisible: true,
  license: 'attribution',
  author: ada!,
  status: 'active',
  version: '2',
  installs: 1200,
  favoriteCount: 34,
  forkCount: 5,
  avgRating: 0,
  ratingCount: 0,
  isFavorited: true,
  updatedAt: noonOn(2),
  script: { code: 'plot(hl2)' },
  comments: [
    comment('first', bob!, { likes: 7, replies: [comment('answer', ada!)] }),
    comment('second', cleo!),
    comment('third', bob!, { deletedAt: noonOn(3), content: '' }),
  ],
}
/**
 * The empty changelog of version 1 is there to bring up the "No notes" text.
 */
const VERSIONS: CommunityVersions = {
  versions: [
    { id: 'b', version: 2, createdAt: noonOn(2), changelog: 'Smoother' },
    { id: 'a', version: 1, createdAt: noonOn(1), changelog: '' },
  ],
  currentVersion: 2,
}
const AUTHOR: AuthorPage = { author: { ...ada!, isFollowing: false, followers: 3 }, scripts: [] }
/**
 * The index sets the day: bob is added on March 1 and cleo on March 2.
 */
const VIEWERS: ScriptViewer[] = [bob!, cleo!].map(({ id }, index) => ({
  userId: id,
  displayName: id,
  addedAt: noonOn(index + 1),
}))
/**
 * Keyed by the path after "/community/", without the query, so a search or another page gets the
 * same answer. The scripts of the public list are unstarred here, while "my/favorites" holds the
 * starred ones.
 */
const REPLIES: Record<string, unknown> = {
  'scripts/midline': DETAIL,
  'scripts/midline/versions': VERSIONS,
  'scripts/midline/user-status': { isFavorited: true, hasReported: false },
  'authors/ada': AUTHOR,
  'my/scripts/midline/viewers': VIEWERS,
  scripts: [
    { ...DETAIL, isFavorited: false },
    { ...DETAIL, id: 'bands', title: 'Bands', description: 'Two lines.', author: bob, isFavorited: false },
  ],
  'my/favorites': [DETAIL, { ...DETAIL, id: 'crossing', title: 'Crossing', kind: 'strategy' }],
}

/** What the page has sent, as "METHOD path body". */
let sent: string[]

beforeEach(async () => {
  sent = []
  // Building a Request fills in the method, which is GET when none is given, and lets the body be
  // read as text however the caller passed it.
  vi.stubGlobal('fetch', async (input: RequestInfo, init?: RequestInit) => {
    const request = new Request(input, init)
    const path = new URL(request.url).pathname.split('/community/')[1]!
    // A request without a body still leaves the space after its path, which is why some expected
    // strings end in a blank.
    if (request.method !== 'GET') sent.push(`${request.method} ${path} ${await request.text()}`)
    // A path that is not in the table, as for a write, succeeds with an empty object. One page in
    // total keeps a list from having more to load.
    return Response.json({ success: true, data: REPLIES[path] ?? {}, pagination: { page: 1, totalPages: 1 } })
  })
  // Registered per test, so the real fetch comes back even after a failure.
  onTestFinished(() => void vi.unstubAllGlobals())
  // The expected texts and button names are the English ones.
  await speak('en')
})

/** The text as it is read, without the hours, which depend on the time zone. */
const textOf = (element: Element) =>
  (element as HTMLElement).innerText
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/, \d+:\d+ [AP]M/g, '')
    .trim()

/**
 * Who is signed in decides which delete buttons appear and whether the author can be followed. The
 * user is cast because the id alone is given.
 */
async function openDetail(userId: string): Promise<void> {
  useAuthStore.setState({ isLoggedIn: true, user: { id: userId } as never })
  await render(
    <ScriptDetail
      scriptId="midline"
      isInstalling={false}
      onInstall={() => {}}
      onViewAuthor={() => {}}
      onBack={() => {}}
    />,
  )
}

test("a script's page tells all about it, its versions, and its comments in their order", async () => {
  await openDetail('bob')
  // Joined with blanks and compared with the page's whole text, so a part that is missing, added
  // or out of order fails the test.
  const told = [
    'Midline Indicator Private',
    'A ada Follow Installs 1,200 · Favorites 34 · Forks 5 · Reuse with credit',
    'The middle of each bar. Trend · Smooth Contact: ada@example.com',
    'Install Fork Copy link Report plot(hl2)',
    'Versions · now v2 v2 Latest Smoother Mar 2, 2026 v1 No notes Mar 1, 2026',
    'Comments · 3 Post',
    // Bob may delete his own alone.
    'B bob Mar 1, 2026 Says first 7 Reply Delete',
    'A ada Mar 1, 2026 Says answer Reply',
    'C cleo Mar 1, 2026 Says second Reply',
    'B bob Mar 1, 2026 This comment was deleted',
  ]
  // Polls because the script, its versions and its author come from separate requests.
  await expect.poll(() => textOf(document.querySelector('.community-page')!)).toBe(told.join(' '))
  // Counted from 0 in page order: "first" has the first Like button and its reply "answer" the
  // second.
  await page.getByRole('button', { name: 'Like' }).nth(1).click()
  await expect.poll(() => sent).toEqual(['POST comments/answer/like '])
  // The Reply buttons belong to "first", "answer" and "second" in turn, so index 2 is cleo's
  // comment.
  await page.getByRole('button', { name: 'Reply' }).nth(2).click()
  await expect.element(page.getByText('Replying to cleo')).toBeVisible()
  await page.getByRole('textbox', { name: 'Your reply' }).fill('Yes')
  // The composer stands above the list and its own button now reads Reply as well, so the first
  // exact match is the one that sends.
  await page.getByRole('button', { name: 'Reply', exact: true }).first().click()
  // The like was sent[0]. The parentId shows that the answer goes under cleo's comment.
  await expect.poll(() => sent[1]).toMatch(/^POST scripts\/midline\/comments .*"content":"Yes","parentId":"second"/)
})

test("a script's author may delete each comment under it, and cannot follow herself", async () => {
  await openDetail('ada')
  // The author's line comes first, then the buttons of the comments in page order. A like button
  // without likes has no text, hence the empty strings, and the deleted comment adds nothing.
  const namesOf = () => [...document.querySelectorAll('.script-detail__author, .comment button')].map(textOf)
  const buttons = ['Reply', 'Delete']
  await expect.poll(namesOf).toEqual(['A ada', '7', ...buttons, '', ...buttons, '', ...buttons])
  // Waits until the author is loaded. Before that the Follow button could be absent for that
  // reason alone, and the next check would prove nothing.
  await expect.poll(() => useCommunityStore.getState().authorProfile?.id).toBe('ada')
  expect(page.getByRole('button', { name: 'Follow' }).elements()).toEqual([])
})

test('the viewers of a private script are listed with the day on which each was added, and one is removed alone', async () => {
  await render(<ScriptViewersPanel scriptId="midline" />)
  const rows = () => [...document.querySelectorAll('li')].map(textOf)
  await expect.poll(rows).toEqual(['B bob Added Mar 1, 2026', 'C cleo Added Mar 2, 2026'])
  await expect.element(page.getByText('2 added')).toBeVisible()
  await page.getByRole('button', { name: 'Remove cleo' }).click()
  // The stub would still list both viewers, so the row is gone because the panel drops it, not
  // because of a new answer.
  await expect.poll(rows).toEqual(['B bob Added Mar 1, 2026'])
  expect(sent).toEqual(['DELETE my/scripts/midline/viewers/cleo '])
})

test('what an author fills in is sent under its own name', async () => {
  const code = 'indicator("x")\nplot(close)'
  const script: SavedScript = {
    id: 'own',
    title: '',
    kind: 'indicator',
    code,
    language: 'pine',
    createdAt: 1,
    updatedAt: 1,
  }
  await render(<PublishScriptPage script={script} onPublished={() => {}} onBack={() => {}} />)
  const texts = { Title: 'Midline', Description: 'The middle.', Contact: 'ada@example.com', Tags: 'Trend' }
  for (const [name, text] of Object.entries(texts)) await page.getByRole('textbox', { name }).fill(text)
  await page.getByRole('radio', { name: 'Private' }).click()
  await page.getByRole('combobox', { name: 'License' }).selectOptions('Free to use')
  // The click turns the option off: the request below is expected to carry sourceVisible false.
  await page.getByText('Show the code', { exact: true }).click()
  await page.getByRole('button', { name: 'Publish', exact: true }).click()
  await expect.poll(() => sent[0]).toMatch(/^POST my\/scripts /)
  // Strips the method and path to get the JSON body. toMatchObject lets the body hold further
  // fields.
  expect(JSON.parse(sent[0]!.replace('POST my/scripts ', ''))).toMatchObject({
    title: 'Midline',
    description: 'The middle.',
    authorContact: 'ada@example.com',
    tags: ['Trend'],
    visibility: 'private',
    license: 'free-use',
    sourceVisible: false,
    code,
  })
})

test('a report names the reason that was chosen, and what was written to it', async () => {
  await render(<ReportScriptDialog scriptId="midline" scriptTitle="Midline" onClose={() => {}} />)
  await page.getByRole('button', { name: /^Copied/ }).click()
  await page.getByRole('textbox').fill('It is mine')
  await page.getByRole('button', { name: 'Send report' }).click()
  await expect.poll(() => sent).toEqual(['POST scripts/midline/report {"reason":"copied","description":"It is mine"}'])
})

test('a row of the gallery tells how often its script was installed, and how many have rated it', async () => {
  // The fixture has no ratings, so the copy brings an average of 4.5 from 6 people.
  const script = { ...DETAIL, avgRating: 4.5, ratingCount: 6 }
  await render(<GalleryScriptRow script={script} onViewDetail={() => {}} />)
  await expect.element(page.getByText('Installs 1,200')).toHaveTextContent('ada · Installs 1,200 · ★4.5 (6)')
})

test("the studio's list of favorites names the kind of each, and takes back one of them", async () => {
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'bob' } as never })
  await render(<FavoriteStrategiesMenu />)
  await page.getByRole('button', { name: /Favorites/ }).click()
  const items = () => [...document.querySelectorAll<HTMLElement>('.studio-favorite')].map(textOf)
  await expect.poll(items).toEqual(['Midline Indicator', 'Crossing Strategy'])
  await page.getByRole('menuitem', { name: 'Remove Crossing from favorites' }).click()
  // Crossing copies isFavorited true from the fixture, so taking it back sends false.
  await expect.poll(() => sent).toEqual(['POST scripts/crossing/favorite {"favorited":false}'])
})

/**
 * Puts the results of both hooks into one sentence, so that a single text check covers the total,
 * the trending titles and the starred ones.
 */
function Found({ query }: { query: string }) {
  const trending = useCommunityMarket('indicator', true, query)
  const starred = useStarredScripts('indicator', true, query)
  const titlesOf = (scripts: CommunityScript[]) => scripts.map(({ title }) => title).join()
  return (
    <p>{`${trending.totalFromCloud} trending: ${titlesOf(trending.scripts)}; starred: ${titlesOf(starred.scripts)}.`}</p>
  )
}

// The stub ignores the query, so the narrowing happens in the page, and the total stays 2
// throughout. " TWO lines" finds the description "Two lines." despite its blank and capitals.
// "ada" finds Midline by its author but not Bands, which is bob's though it still carries ada's
// contact. Crossing never shows among the starred, being a strategy.
test.each([
  { query: '', found: '2 trending: Midline,Bands; starred: Midline.' },
  { query: ' TWO lines', found: '2 trending: Bands; starred: .' },
  { query: 'ada', found: '2 trending: Midline; starred: Midline.' },
])('the picker finds trending and starred scripts by title, description and author: "$query"', async (asked) => {
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'bob' } as never })
  await render(<Found query={asked.query} />)
  await expect.element(page.getByText(/starred/)).toHaveTextContent(asked.found)
})
