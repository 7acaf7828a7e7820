/*
 * Tests the skill routes over HTTP against freshly started services. `openSkills` registers an
 * author and hands out `join` for further users, each with a token of their own. One test follows
 * a skill through votes, delisting and relisting; the other covers length limits, ownership and
 * repeated actions.
 */
import { expect, test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import {
  SKILL_LIMITS,
  SKILLS_ROOT,
  type CommunitySkill,
  type SkillVoteReply,
} from '#packages/core/wire/communitySkills.ts'

async function openSkills() {
  const services = await startTestServices()
  async function join() {
    const { token } = await services.register()
    /** `route` is a method and the path below that of the skills. */
    return async <Data>(route: string, body?: object): Promise<{ code: string | undefined; data: Data }> => {
      // A bare `GET` leaves the path empty and so asks for the root of the skills; in `GET
      // ?tab=downvoted` the query follows the root directly.
      const [method, path = ''] = route.split(' ')
      const reply = await (await services.ask(SKILLS_ROOT + path, { method, body, token })).json()
      return { code: reply.error?.code, data: reply.data }
    }
  }
  const author = await join()
  const share = async (fields: object = {}) =>
    (await author<CommunitySkill>('POST', { name: 'Morning', text: 'How did [instrument] open?', ...fields })).data
  return { join, author, share }
}

test('five dislikes take a skill off the lists, and a changed text brings it back without votes', async () => {
  const { join, author, share } = await openSkills()
  const { id } = await share()
  const dislike = { vote: 'down', reason: 'unclear' }
  const readers = await Promise.all(Array.from({ length: 5 }, join))
  // This reader has not used the skill yet, and only a use opens the vote.
  expect((await readers[0]!(`POST /${id}/vote`, dislike)).code).toBe('COMMUNITY_SKILL_VOTE_REFUSED')
  const replies: SkillVoteReply[] = []
  // Readers vote one after the other, so that the replies come in a known order.
  for (const reader of readers) {
    await reader(`POST /${id}/use`)
    // The second tab repeats the vote of the first.
    for (let tab = 0; tab < 2; tab++) replies.push((await reader<SkillVoteReply>(`POST /${id}/vote`, dislike)).data)
  }
  // There are ten replies, two per reader. The third from the end is the fourth reader's repeated
  // vote, so it still counts four dislikes.
  expect(replies.at(-3)).toEqual({ status: 'active', likes: 0, dislikes: 4, vote: 'down' })
  expect(replies.at(-1)).toEqual({ status: 'downvoted', likes: 0, dislikes: 5, vote: 'down' })
  expect((await author<CommunitySkill[]>('GET')).data).toEqual([])
  expect((await author<CommunitySkill[]>('GET ?tab=downvoted')).data).toMatchObject([{ delistedReason: 'unclear' }])

  expect((await author(`PATCH /${id}`, { name: 'Noon', relist: true })).code).toBe('INVALID_REQUEST')
  await author(`PATCH /${id}`, { text: 'Where did [instrument] open?', relist: true })
  // Uses outlast the new round while dislikes start again at zero, so the reader may vote at once
  // without another use.
  expect((await readers[0]!<CommunitySkill[]>('GET')).data).toMatchObject([
    { name: 'Morning', uses: 5, dislikes: 0, viewer: { vote: 'none', canVote: true } },
  ])
})

test('nobody changes, counts twice or votes on what is not theirs to', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { join, author, share } = await openSkills()
  const reader = await join()
  // In UTF-16 units this text is twice as long as the limit, yet in characters it is exactly at
  // it.
  const { id } = await share({ text: '🚀'.repeat(SKILL_LIMITS.text) })
  expect((await author('POST', { name: 'Long', text: '🚀'.repeat(SKILL_LIMITS.text + 1) })).code).toBe(
    'INVALID_REQUEST',
  )
  for (const route of [`PATCH /${id}`, `DELETE /${id}`])
    expect((await reader(route, { name: 'Mine', text: 'x' })).code).toBe('COMMUNITY_SKILL_NOT_FOUND')
  // The author's own use counts, which makes two uses below, but it opens no vote.
  await author(`POST /${id}/use`)
  expect((await author(`POST /${id}/vote`, { vote: 'up' })).code).toBe('COMMUNITY_SKILL_VOTE_REFUSED')
  for (const action of ['save', 'save', 'use', 'use', 'report'])
    expect((await reader(`POST /${id}/${action}`, { reason: 'spam' })).code).toBeUndefined()
  expect((await reader<CommunitySkill>(`GET /${id}`)).data).toMatchObject({
    saves: 1,
    uses: 2,
    viewer: { saved: true, reported: true, isAuthor: false },
  })
  expect((await reader('GET /mine')).data).toEqual([])
  await author(`DELETE /${id}`)
  expect((await reader(`POST /${id}/save`)).code).toBe('COMMUNITY_SKILL_NOT_FOUND')
})
