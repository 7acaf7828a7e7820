/*
 * Checks over the services' routes that a `requestId` sent twice has one effect. The first test
 * takes a table of routes and compares counts of everything before and after, the second does the
 * same for script versions, and the third deletes the thing between the two sendings and expects a
 * new one. Each test starts its own services and registers its own users, so the counts don't mix.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { COMMUNITY_ROOT, type CommunityScript, type CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { SKILLS_ROOT } from '#packages/core/wire/communitySkills.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { Ticket } from '#packages/core/wire/support.ts'

const TICKETS = OPERATIONS_ROUTES.tickets
const SCRIPT = { title: 'Cross', code: 'indicator("Cross")\nplot(close)' }
const TICKET = { subject: 'Hello', content: 'World', category: 'bug' }

/**
 * These ids exist only once the test has made its data, which is why each `path` in the table is a
 * function.
 */
interface Ids {
  script: string
  ticket: string
  author: string
}

// `effect` is a key of what `count` returns: that figure must grow by one and the others must
// stay.
test.each([
  { path: () => TICKETS, body: TICKET, effect: 'tickets' },
  { path: ({ ticket }: Ids) => `${TICKETS}/${ticket}/reply`, body: { content: 'More' }, effect: 'replies' },
  { path: () => `${COMMUNITY_ROOT}/my/scripts`, body: SCRIPT, effect: 'scripts' },
  { path: () => SKILLS_ROOT, body: { name: 'Skill', text: 'Look' }, effect: 'skills' },
  {
    path: ({ script }: Ids) => `${COMMUNITY_ROOT}/scripts/${script}/comments`,
    body: { content: 'A' },
    effect: 'comments',
  },
  {
    path: ({ script }: Ids) => `${COMMUNITY_ROOT}/scripts/${script}/favorite`,
    body: { favorited: true },
    effect: 'stars',
  },
  {
    path: ({ author }: Ids) => `${COMMUNITY_ROOT}/authors/${author}/follow`,
    body: { following: true },
    effect: 'followers',
  },
])('a request that is sent twice makes one more of: $effect', async ({ path, body, effect }) => {
  const services = await startTestServices()
  const author = await services.register()
  const { token } = await services.register()
  // Without a body this is a GET. It speaks for the second user unless `as` names another.
  const call = async <Data>(route: string, sent?: object, as = token) => {
    const response = await services.ask(route, { method: sent ? 'POST' : 'GET', body: sent, token: as })
    return (await response.json()) as { data: Data }
  }
  // The script belongs to `author`, so the comment, the star and the follow come from somebody
  // else.
  const { id: script } = (await call<CommunityScript>(`${COMMUNITY_ROOT}/my/scripts`, SCRIPT, author.token)).data
  const { id: ticket } = (await call<Ticket>(TICKETS, TICKET)).data
  // Asks for all figures again on each call. Followers are read with the author's token, the rest
  // with the caller's.
  const count = async (): Promise<Record<string, number>> => {
    const detail = (await call<CommunityScriptDetail>(`${COMMUNITY_ROOT}/scripts/${script}`)).data
    const own = await call<{ followers: number }>(`${COMMUNITY_ROOT}/my/scripts/stats`, undefined, author.token)
    return {
      tickets: (await call<{ total: number }>(TICKETS)).data.total,
      replies: (await call<Ticket>(`${TICKETS}/${ticket}`)).data.replies.length,
      scripts: (await call<unknown[]>(`${COMMUNITY_ROOT}/my/scripts`)).data.length,
      skills: (await call<unknown[]>(`${SKILLS_ROOT}/mine`)).data.length,
      comments: detail.comments.length,
      stars: detail.favoriteCount,
      followers: own.data.followers,
    }
  }

  const before = await count()
  const request = { ...body, requestId: 'once' }
  const route = path({ script, ticket, author: author.id })
  const first = await call(route, request)
  // The whole answer must be equal, not just its id, so the repeat has to read the thing back as
  // it was first returned.
  expect(await call(route, request)).toEqual(first)
  // Comparing the full record also catches side effects elsewhere, such as a reply that opens
  // another ticket.
  expect(await count()).toEqual({ ...before, [effect]: before[effect]! + 1 })
})

test('new code that is sent twice is one new version', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  const own = `${COMMUNITY_ROOT}/my/scripts`
  const { id } = await services.call<CommunityScript>(own, { token, body: SCRIPT })
  const code = { code: SCRIPT.code, changelog: 'Faster' }
  // The new script is version 1, the two requests called 'once' make version 2 together, and
  // 'later' makes 3. The code is the same each time, so only the `requestId` tells them apart.
  for (const requestId of ['once', 'once', 'later']) {
    await services.ask(`${own}/${id}/code`, { method: 'PUT', token, body: { ...code, requestId } })
  }
  const [script] = await services.call<CommunityScript[]>(own, { token })
  expect(script?.version).toBe('3')
})

test('what was deleted after a lost answer is made anew', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  // The answer to a DELETE is parsed too, so it must be JSON as well.
  const send = async (method: 'POST' | 'DELETE', route: string, body?: object) => {
    const response = await services.ask(route, { method, body, token })
    return ((await response.json()) as { data: { id: string } }).data
  }
  const own = `${COMMUNITY_ROOT}/my/scripts`
  const { id: script } = await send('POST', own, SCRIPT)
  // Each row holds the route that creates, the route under which the id is deleted, and the body.
  // They differ for comments, which are created under their script.
  for (const [route, one, body] of [
    [`${COMMUNITY_ROOT}/scripts/${script}/comments`, `${COMMUNITY_ROOT}/comments`, { content: 'A' }],
    [own, own, SCRIPT],
    [SKILLS_ROOT, SKILLS_ROOT, { name: 'Skill', text: 'Look' }],
  ] as const) {
    // `answerOnce` looks an id up without regard to the route, so each row gets an id of its own.
    const request = { ...body, requestId: route }
    const lost = await send('POST', route, request)
    await send('DELETE', `${one}/${lost.id}`)
    const made = await send('POST', route, request)
    // `route` isn't compared; it shows in a failure which row broke. The `?.` lets an answer
    // without data fail in the comparison instead of throwing before it.
    expect({ route, made, isNew: made?.id !== lost.id }).toMatchObject({
      made: { id: expect.any(String) },
      isNew: true,
    })
  }
})
