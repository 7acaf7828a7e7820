/*
 * Tests the community's routes through requests to a service started for each case, mostly by
 * comparing what different accounts get for the same script. `openCommunity` starts the service
 * and registers an author and a reader, and `join` adds further accounts, each with helpers that
 * send its own token. The cases cover who may see, take and change a script, how lists and
 * comments behave, which input is refused, and where the limits lie. Several of them depend on the
 * order of their requests, because each request changes what the next one finds.
 */
import { expect, test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { COMMUNITY_LIMITS, COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import type * as Wire from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * The titles and descriptions used here do not contain this word, so a reply that holds it has
 * given away code.
 */
const MARKER = 'marker_in_the_code'
const CODE = `//@version=5\nstrategy("Cross")\n${MARKER} = 1\nplot(${MARKER})`

async function openCommunity() {
  const services = await startTestServices()
  async function join() {
    const account = await services.register()
    /** `route` is a method and a path, such as "GET scripts". */
    async function ask(route: string, body?: object, token = account.token) {
      const [method, path] = route.split(' ')
      const response = await services.ask(`${COMMUNITY_ROOT}/${path}`, { method, body, token })
      const text = await response.text()
      return { status: response.status, text, reply: JSON.parse(text) }
    }
    // Unwraps `data` without looking at the status, so tests of a refusal use `ask`.
    const call = async <Data>(route: string, body?: object) => (await ask(route, body)).reply.data as Data
    return {
      account,
      ask,
      call,
      titles: async (path: string) => (await call<Wire.CommunityScript[]>(`GET ${path}`)).map(({ title }) => title),
      detail: (id: string) => call<Wire.CommunityScriptDetail>(`GET scripts/${id}`),
      publish: async (fields: object = {}) =>
        (await call<Wire.CommunityScript>('POST my/scripts', { title: 'Cross', code: CODE, ...fields })).id,
    }
  }
  return { services, join, author: await join(), reader: await join() }
}

// `sees` lists the roles for which the script exists at all. A closed script is seen by the same
// roles as a public one, since closing it hides only the code.
test.each([
  { state: 'public', sees: ['author', 'viewer', 'removed', 'stranger'] },
  { state: 'closed', sees: ['author', 'viewer', 'removed', 'stranger'] },
  { state: 'private', sees: ['author', 'viewer'] },
  { state: 'unpublished', sees: ['author'] },
  { state: 'deleted', sees: [] },
])('every route of a $state script answers each caller by one rule', async ({ state, sees }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { author, reader: viewer, join } = await openCommunity()
  // The author comes last because the author's round ends with deleting the script. In any earlier
  // place, the callers after it would get 404 for everything.
  const callers = { viewer, removed: await join(), stranger: await join(), author }
  const id = await author.publish()
  const own = `my/scripts/${id}`
  // The comment, the viewers and the favorites are made while the script is still public.
  // Afterwards some of the callers could no longer reach it.
  const comment = await author.call<{ id: string }>(`POST scripts/${id}/comments`, { content: 'First' })
  for (const { account } of [viewer, callers.removed])
    await author.ask(`POST ${own}/viewers`, { account: account.username })
  // The removed viewer and the stranger keep this favorite when the script turns private, which
  // shows below that an old favorite does not bring a hidden script back into `my/favorites`.
  for (const caller of Object.values(callers)) await caller.ask(`POST scripts/${id}/favorite`)
  await author.ask(`DELETE ${own}/viewers/${callers.removed.account.id}`)
  await author.ask(`PUT ${own}`, { sourceVisible: state !== 'closed' })
  await author.ask(`PUT ${own}`, { visibility: state === 'private' ? 'private' : 'public' })
  if (state === 'unpublished') await author.ask(`PUT ${own}/unpublish`)
  if (state === 'deleted') await author.ask(`DELETE ${own}`)

  // One body serves every route that is not a GET, each of which reads the fields it needs.
  const body = { content: 'Hello', reason: 'spam', code: CODE, account: viewer.account.username }
  const routes = {
    reading: [
      ...['', '/user-status', '/versions'].map((tail) => `GET scripts/${id}${tail}`),
      ...['report', 'favorite', 'comments'].map((tail) => `POST scripts/${id}/${tail}`),
      `POST comments/${comment.id}/like`,
      `GET authors/${author.account.id}`,
      `POST authors/${author.account.id}/follow`,
    ],
    taking: [`POST scripts/${id}/install`, `POST scripts/${id}/fork`],
    owning: [
      `PUT ${own}`,
      `GET ${own}/code`,
      `PUT ${own}/code`,
      `GET ${own}/viewers`,
      `POST ${own}/viewers`,
      `DELETE ${own}/viewers/${viewer.account.id}`,
      `PUT ${own}/unpublish`,
      `DELETE ${own}`,
    ],
  }
  // The reply for an id that never existed. A hidden script must give the same text, or the
  // difference would reveal that it exists.
  const missing = (await viewer.ask('GET scripts/no-such-script')).text
  for (const [role, caller] of Object.entries(callers)) {
    const isSeen = sees.includes(role)
    const getsCode = isSeen && (state !== 'closed' || role === 'author')
    // The lists are read before the routes run, because the favorite route would take the caller's
    // favorite away again. In order, the expected results are: favorites hold the script if the
    // caller sees it, the public list if a stranger does, the shared list only for the viewer of a
    // private script, and a search for a word of the code never.
    const lists = await Promise.all(['my/favorites', 'scripts', 'my/shared', `scripts?q=${MARKER}`].map(caller.titles))
    expect(
      lists.map(({ length }) => length > 0),
      role,
    ).toEqual([isSeen, sees.includes('stranger'), state === 'private' && role === 'viewer', false])
    // For a closed script the viewer gets 200 for reading, 403 for install and fork, and 404 for
    // the author's routes, which do not admit that the script is there.
    const statuses = { reading: 200, taking: getsCode ? 200 : 403, owning: role === 'author' ? 200 : 404 }
    let heard = (await caller.ask('GET scripts')).text
    for (const group of ['reading', 'taking', 'owning'] as const) {
      for (const route of routes[group]) {
        const sent = route.startsWith('GET') ? undefined : body
        const { status, text } = await caller.ask(route, sent)
        expect(status, `${role}: ${route}`).toBe(isSeen ? statuses[group] : 404)
        if (status === 404) expect(text).toBe(missing)
        // An empty token stands for somebody who is not signed in. The answer is 401 even where
        // the script is hidden or already deleted, so it tells nothing about the script.
        expect((await caller.ask(route, sent, '')).status, `nobody: ${route}`).toBe(401)
        heard += text
      }
    }
    // All replies to this caller are searched together, refusals included, so code that slips into
    // an unexpected route is found too.
    expect({ role, code: heard.includes(MARKER), address: heard.includes('@kestrune') }).toEqual({
      role,
      code: getsCode,
      address: false,
    })
  }
})

test('lists filter, sort and page, count each account once, and outlive a restart', async () => {
  const { services, author, reader, join } = await openCommunity()
  const old = await author.publish({ title: 'Old hit', tags: ['Trend'] })
  const recent = await author.publish({ title: 'Recent' })
  await author.publish({
    title: 'Bands',
    description: 'Four simple averages',
    code: 'indicator("B")\nplot(close)',
  })
  // Twenty installs by one account, sent at once, count as one. With the author's own install this
  // makes the 2 in the statistics below.
  await Promise.all(Array.from({ length: 20 }, () => reader.ask(`POST scripts/${old}/install`)))
  await author.ask(`POST scripts/${old}/install`)
  expect((await reader.ask(`POST scripts/${recent}/favorite`)).reply).toEqual({ success: true, favorited: true })
  expect(await reader.titles('scripts')).toEqual(['Old hit', 'Recent', 'Bands'])
  expect(await author.call('GET my/scripts/stats')).toEqual({ scripts: 3, installs: 2, favorites: 1, followers: 0 })

  // After 31 days the two installs no longer lift "Old hit" in the trending order, but they still
  // count when sorting by installs.
  services.skipTime(31 * DAY_MS)
  // What follows is answered from storage, as the new process has nothing else to know the scripts
  // and marks from.
  await services.restart()
  const later = await join()
  await later.ask(`POST scripts/${recent}/favorite`)
  const queries = [
    'sort=trending',
    'sort=installs',
    'sort=newest&pageSize=2&page=2',
    'kind=indicator',
    'q=TREND',
    'q=rsi',
  ]
  // Ties go to the newer script: "Bands" precedes "Recent" by installs, as both have none. Page 2
  // of three scripts by two holds the oldest one. `TREND` matches the tag "Trend" in spite of its
  // case, while `rsi` finds nothing although "version" in the code contains it, so code is not
  // searched.
  expect(await Promise.all(queries.map((query) => later.titles(`scripts?${query}`)))).toEqual([
    ['Recent', 'Bands', 'Old hit'],
    ['Old hit', 'Bands', 'Recent'],
    ['Old hit'],
    ['Bands'],
    ['Old hit'],
    [],
  ])
  // Favoriting is a switch, so the second request of the same account takes the favorite back.
  expect((await later.ask(`POST scripts/${recent}/favorite`)).reply.favorited).toBe(false)
})

test('a reply to a reply joins the thread, and a deleted comment stays as long as its replies', async () => {
  const { author, reader, join } = await openCommunity()
  const stranger = await join()
  const id = await author.publish()
  const post = async (content: string, parentId?: string) =>
    (await reader.call<{ id: string }>(`POST scripts/${id}/comments`, { content, parentId })).id
  const root = await post('Root')
  const reply = await post('Reply', root)
  // The parent sent is the reply, but the one expected below is the root: threads are one level
  // deep.
  await post('Reply to the reply', reply)
  // The reader likes twice and the author once, which makes 2. A second like neither counts again
  // nor takes the first one back.
  for (const caller of [reader, reader, author]) await caller.ask(`POST comments/${reply}/like`)
  // The root was written by the reader. A stranger may not delete it, but the author of the script
  // may, even without having written it.
  expect((await stranger.ask(`DELETE comments/${root}`)).status).toBe(403)
  await author.ask(`DELETE comments/${root}`)
  expect((await stranger.detail(id)).comments).toMatchObject([
    {
      content: '',
      deletedAt: expect.any(String),
      replies: [
        { content: 'Reply', likes: 2 },
        { content: 'Reply to the reply', parentId: root },
      ],
    },
  ])
  const [deleted] = (await author.detail(id)).comments
  // The emptied root stays only for its replies, so deleting the last of them takes the root away
  // as well.
  for (const comment of deleted!.replies) await author.ask(`DELETE comments/${comment.id}`)
  expect((await stranger.detail(id)).comments).toEqual([])
})

test('an account that has filled a script with comments keeps nobody else from commenting, and can go on after deleting', async () => {
  const { author, reader } = await openCommunity()
  const id = await author.publish()
  const post = (caller: typeof reader) => caller.ask(`POST scripts/${id}/comments`, { content: 'x' })
  // Starting from 1 leaves room for exactly one more comment, and `last` fills it. Its id is
  // needed for the deletion below.
  for (let i = 1; i < COMMUNITY_LIMITS.commentsOfAccount; i++) await post(reader)
  const last = await post(reader)
  expect({ more: (await post(reader)).status, another: (await post(author)).status }).toEqual({
    more: 409,
    another: 200,
  })
  await reader.call(`DELETE comments/${last.reply.data.id}`)
  expect((await post(reader)).status).toBe(200)
})

test('new code is a new version, and bad input is refused by its field and changes nothing', async () => {
  const { author, reader } = await openCommunity()
  const id = await author.publish()
  // Each row spoils one field of a body that is otherwise valid, so the refusal can only name that
  // field.
  const refusals: [route: string, field: string, value: unknown][] = [
    ['POST my/scripts', 'title', ' '],
    ['POST my/scripts', 'title', 'x'.repeat(51)],
    ['POST my/scripts', 'tags', ['1', '2', '3', '4', '5', '6']],
    ['POST my/scripts', 'code', 'plot(close'],
    [`PUT my/scripts/${id}`, 'sourceVisible', 'false'],
    [`PUT my/scripts/${id}/code`, 'code', ''],
    [`POST scripts/${id}/comments`, 'content', '  '],
    [`POST scripts/${id}/comments`, 'parentId', 'elsewhere'],
  ]
  for (const [route, field, value] of refusals) {
    const { status, reply } = await author.ask(route, { title: 'T', code: CODE, content: 'C', [field]: value })
    expect({ status, field: reply.error.details.field }).toEqual({ status: 400, field })
  }
  await author.ask(`PUT my/scripts/${id}/code`, { code: 'plot(open)', changelog: 'Simpler' })
  // One title shows two things: the refused posts left no script behind, and the refused edit did
  // not change "Cross" to "T".
  expect(await author.titles('my/scripts')).toEqual(['Cross'])
  // The first code was a strategy and the new one declares nothing, so the kind changes along with
  // the version.
  expect(await reader.detail(id)).toMatchObject({ kind: 'indicator', version: '2', script: { code: 'plot(open)' } })
  expect(await reader.call(`GET scripts/${id}/versions`)).toMatchObject({
    versions: [{ version: 2, changelog: 'Simpler' }, { version: 1 }],
  })
})

test('a long script, which is parsed in a thread, is judged like a short one', async () => {
  const { author } = await openCommunity()
  // Adds 2,000 lines of 12 characters each, line break included, so about 24,000 characters. The
  // valid and the broken script are both long, so that both outcomes come back from the thread.
  const code = CODE + '\nplot(close)'.repeat(2000)
  expect((await author.detail(await author.publish({ code }))).kind).toBe('strategy')
  expect((await author.ask('POST my/scripts', { title: 'Broken', code: `${code} +* (` })).status).toBe(400)
})

test("closed code is in nobody else's export, not even of somebody who installed it while it was open", async () => {
  const { services, author, reader } = await openCommunity()
  const id = await author.publish()
  // All three happen while the code is open. The export has to go by the setting at the time of
  // exporting, not by what was allowed then.
  for (const deed of ['install', 'fork', 'favorite']) await reader.ask(`POST scripts/${id}/${deed}`)
  await author.ask(`PUT my/scripts/${id}`, { sourceVisible: false })
  const exported = await services.call(OPERATIONS_ROUTES.dataExport, { method: 'POST', token: reader.account.token })
  expect(JSON.stringify(exported)).not.toContain(MARKER)
})

test('an account publishes 200 scripts at most, also when it sends more at once', async () => {
  const { author } = await openCommunity()
  const publish = () => author.ask('POST my/scripts', { title: 'Cross', code: CODE })
  // Each request has its code parsed before its scripts are counted, so many are under way
  // together. A count taken before that wait would let all 203 through.
  const replies = await Promise.all(Array.from({ length: 203 }, publish))
  const refusals = replies.flatMap(({ reply }) => reply.error?.code ?? [])
  expect(refusals).toEqual(Array(3).fill('COMMUNITY_LIMIT_REACHED'))
})

test("a viewer's address is answered like a name that nobody has", async () => {
  const { author, reader } = await openCommunity()
  // Each call publishes a script of its own, so the first attempt cannot influence the second. The
  // whole text is compared, since a different message would confirm that the address has an
  // account.
  const add = async (account: string) =>
    (await author.ask(`POST my/scripts/${await author.publish()}/viewers`, { account })).text
  expect(await add(reader.account.email)).toBe(await add('nobody_at_all'))
})
