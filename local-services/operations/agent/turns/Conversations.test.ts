/*
 * Drives conversations and projects through the agent's API and checks what the lists then show.
 * All but one of the tests begin with `open`, which starts an agent with a fixed answer and
 * returns helpers bound to its user. Conversations are made by asking, since the first question
 * creates one, and `titles` then shows both which are listed and in what order. Time moves only
 * where a test skips it or asks through `ask`, and the order of the list rests on that.
 */
import { expect, test } from 'vitest'
import { openAgent, openAnswer, question } from '#local-services/operations/agent/agent.testing.ts'
import type { AgentProject, ConversationSummary, Page } from '#packages/core/agent/conversations.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

async function open() {
  const agent = await openAgent(async (answering) => answering.write('Fine.'))
  const path = '/api/v1/chart-agent'
  const call = <Data>(method: string, route: string, body?: object) =>
    agent.services.call<Data>(path + route, { method, token: agent.token, body })
  // Gives the result as a text, "ok" or the status with its code, so that a refusal can be
  // compared like a value. `call` gives the body instead.
  const outcome = (method: string, route: string, body?: object) =>
    agent.services.outcome(path + route, { method, token: agent.token, body })
  const list = (query = '') => call<Page<ConversationSummary>>('GET', `/conversations${query}`)
  const titles = async (query = '') => (await list(query)).items.map(({ title }) => title)
  const ask = async (text: string, fields: object = {}) => {
    // Nobody asks twice in a millisecond, and the list tells conversations of one time apart by their random names.
    agent.services.skipTime(1)
    return (await agent.answer(question({ question: text, ...fields }))).conversationId
  }
  return { agent, call, outcome, list, titles, ask }
}

test('a conversation is found by its first question, keeps its place when renamed, and comes back from the bin', async () => {
  const { agent, outcome, titles, ask, call } = await open()
  const first = await ask('  **How** does\nit stand? ')
  await ask('Two')
  await outcome('PATCH', `/conversations/${first}`, { title: ' Renamed ' })
  // Renaming leaves latestTurnAt alone, so the newer question stays on top.
  expect(await titles()).toEqual(['Two', 'Renamed'])
  await ask('More', { conversationId: first })
  // A further question sets latestTurnAt and moves the conversation up. Its text does not become
  // the title, because addTurn uses the origin only for a new conversation.
  expect(await titles()).toEqual(['Renamed', 'Two'])

  expect(await outcome('DELETE', `/conversations/${first}`)).toBe('ok')
  expect({ list: await titles(), bin: await titles('?deleted=true') }).toEqual({ list: ['Two'], bin: ['Renamed'] })
  expect(await agent.result(question({ conversationId: first }))).toBe('404 CHART_AGENT_CONVERSATION_NOT_FOUND')
  expect(await outcome('GET', `/conversations/${first}`)).toContain('404')
  await call('POST', `/conversations/${first}/restore`)
  // Deleting only sets deletedAt, and restoring drops it again. The time of the last question is
  // untouched, so the old place comes back.
  expect(await titles()).toEqual(['Renamed', 'Two'])

  await call('DELETE', `/conversations/${first}`)
  // CONVERSATION_KEPT_DAYS has to stay below these 31 days. Otherwise listExpired would be empty
  // below although nothing had been erased.
  agent.services.skipTime(31 * DAY_MS)
  await agent.services.restart()
  await agent.signInAgain()
  expect(agent.services.operations.agent.store.conversations.listExpired()).toEqual([])
})

test('in a full account, a deletion ends the one before it, so that there is room again', async () => {
  const { agent, call, titles, ask } = await open()
  const ids = [await ask('One'), await ask('Two'), await ask('Three')]
  await call('DELETE', `/conversations/${ids[0]}`)
  const { database } = agent.services.operations
  const bytes = () => database.get<{ bytes: number }>('SELECT bytes FROM countedBytes')!.bytes
  // Stands for a full account: the counter is set by hand instead of writing that much.
  database.run('UPDATE countedBytes SET bytes = ?', 2 ** 31)
  await call('DELETE', `/conversations/${ids[1]}`)
  expect({ list: await titles(), bin: await titles('?deleted=true') }).toEqual({ list: ['Three'], bin: ['Two'] })
  // The second deletion makes its own document longer by deletedAt, so the fall has to come from
  // erasing the first conversation.
  expect(bytes()).toBeLessThan(2 ** 31)
})

test('a title keeps an emoji whole that consists of several', async () => {
  const { titles, ask } = await open()
  // The family is three emoji held together by zero-width joiners. The direction mark after it is
  // an invisible format character as well, but has to go, so dropping that whole class would break
  // the family apart.
  await ask('# 👨‍👩‍👧\u202E or me?')
  expect(await titles()).toEqual(['👨‍👩‍👧 or me?'])
})

test('every conversation stands on one page, also when others come meanwhile', async () => {
  const { list, ask } = await open()
  // Two more than a page holds. The first page has questions 32 to 3, and its cursor names
  // Question 3.
  for (let number = 1; number <= 32; number++) await ask(`Question ${number}`)
  const { items, nextCursor } = await list()
  // Pushes all entries down by one. A page counted by offset would now begin with Question 3
  // again, while the cursor goes on after it.
  await ask('New')
  // The cursor is a JSON list, whose quotes and brackets must be encoded in a query.
  const next = await list(`?cursor=${encodeURIComponent(nextCursor!)}`)
  expect({ first: items.length, rest: next.items.map(({ title }) => title), more: next.nextCursor }).toEqual({
    first: 30,
    rest: ['Question 2', 'Question 1'],
    more: undefined,
  })
})

test('a project lets its conversations go, and takes back those that nobody has moved', async () => {
  const { call, titles, ask, outcome } = await open()
  const create = async (title: string) =>
    (await call<{ project: AgentProject }>('POST', '/projects', { title })).project
  const [oil, gold] = [await create('Oil'), await create('Gold')]
  // Only A's id is kept. The two are asked one after the other, so B is the newer.
  const [a] = [await ask('A', { projectId: oil.projectId }), await ask('B', { projectId: oil.projectId })]
  await ask('C')
  await call('DELETE', `/conversations/${await ask('In the bin', { projectId: oil.projectId })}`)
  expect(await titles(`?projectId=${oil.projectId}`)).toEqual(['B', 'A'])
  expect(await titles('?unassigned=true')).toEqual(['C'])
  // Lets three conversations go, the one in the bin included, but counts only the two that are
  // listed.
  const change = await call<{ affectedConversationCount: number }>('DELETE', `/projects/${oil.projectId}`)
  // A has a project again before Oil returns, so restoring Oil passes it over. B and the one in
  // the bin are taken back, and only B is counted.
  await call('PATCH', `/conversations/${a}`, { projectId: gold.projectId })
  const back = await call<{ affectedConversationCount: number }>('POST', `/projects/${oil.projectId}/restore`)
  expect([change.affectedConversationCount, back.affectedConversationCount]).toEqual([2, 1])
  expect([await titles(`?projectId=${oil.projectId}`), await titles(`?projectId=${gold.projectId}`)]).toEqual([
    ['B'],
    ['A'],
  ])
  expect(await outcome('PATCH', `/conversations/${a}`, { projectId: 'gone' })).toContain('PROJECT_NOT_FOUND')
})

test('a project may be called half an emoji, as a text is that was cut', async () => {
  const { call } = await open()
  // The emoji takes two UTF-16 units, so this leaves a lone surrogate. It has no UTF-8 form and
  // survives only as a JSON escape; written out directly, it would turn into a replacement
  // character.
  const title = '🎉'.slice(0, 1)
  await call('POST', '/projects', { title })
  expect(await call<Page<AgentProject>>('GET', '/projects')).toMatchObject({ items: [{ title }] })
})

test('an object leads to its conversation, and lists refuse what they cannot tell', async () => {
  const { agent, titles, ask, outcome, list } = await open()
  const entry = { scene: 'news.item', intent: 'custom', dispatch: 'fill', key: 'news:1' }
  await ask('About news', { entry })
  expect(await titles('?entryKey=news%3A1')).toEqual(['About news'])
  expect(await titles('?entryKey=news%3A2')).toEqual([])
  // Each list is one condition, so two filters at once are refused rather than one of them being
  // ignored.
  expect(await outcome('GET', '/conversations?unassigned=true&deleted=true')).toContain('INVALID_FILTER')
  expect(await outcome('GET', '/conversations?cursor=x')).toContain('INVALID_CURSOR')
  const other = await agent.other()
  expect((await other.call<Page<unknown>>('/conversations')).items).toEqual([])
  // Shows that the other user's empty list is due to the owner, and not to a lost conversation.
  expect((await list()).items).toHaveLength(1)
})

test('nothing moves a conversation while an answer is written into it', async () => {
  const { answerer, writer } = openAnswer()
  const agent = await openAgent(answerer)
  // Not awaited, as the answer stays open until the writer is closed.
  const stream = agent.ask(question())
  await writer.write('Well')
  // The conversation is listed while its first answer is still being written, which is how its id
  // is known here.
  const { items } = await agent.call<Page<ConversationSummary>>('/conversations')
  const path = `/api/v1/chart-agent/conversations/${items[0]!.conversationId}`
  const remove = () => agent.services.outcome(path, { method: 'DELETE', token: agent.token })
  expect(await remove()).toContain('CHART_AGENT_CONVERSATION_BUSY')
  await writer.close()
  // Closing the writer is not enough: the turn has to have ended before the deletion is tried
  // again.
  await stream
  expect(await remove()).toBe('ok')
})

test('what a user thinks of an answer stays with it', async () => {
  const { agent, call } = await open()
  const { id } = await agent.answer(question())
  await call('POST', `/turns/${id}/feedback`, { rating: 'up' })
  await call('POST', `/turns/${id}/feedback`, { rating: 'down', reasons: ['wrong'], comment: 'No.' })
  // The second rating takes the place of the first, so one turn has one feedback.
  expect(await call('GET', `/turns/${id}`)).toMatchObject({ feedback: { rating: 'down', reasons: ['wrong'] } })
})
