/*
 * Tests the member tools through a whole turn of the agent: a scripted answerer calls one tool,
 * and the test looks at the digest or the refusal as text. The cases cover whose data is read,
 * what is marked as others' words, what a replay holds back and what the help search finds. Each
 * test opens its own agent and fills the first user's account before it reads.
 */
import { expect, test } from 'vitest'
import { chartOf, openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import type { ToolOutcome } from '#local-services/operations/agent/answerer/Answering.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { storeSomeOfEverything } from './member.testing.ts'

/** Two users, of whom the first has some of everything. `read` runs a tool for one of them. */
async function openMember() {
  // These three variables link `read` with the answerer below: `read` sets the call, the answerer
  // leaves the outcome. They are shared, so reads must be awaited one by one.
  let call: [tool: string, args: object] = ['', {}]
  let outcome: ToolOutcome | undefined
  let hasOthersWords = false
  const agent = await openAgent(async (answering) => {
    outcome = await answering.call(...call)
    hasOthersWords = answering.hasOthersWords
    answering.write('Done.')
  })
  const ticketId = await storeSomeOfEverything(agent, 'BTC/USDT')

  const read = async (tool: string, args: object = {}, request: Partial<TurnRequest> = {}, user = agent) => {
    call = [tool, args]
    await user.answer(question(request))
    // A refusal gives its reason instead of a digest, so a test can look for words such as "no
    // such ticket" in the same way.
    const digest = outcome!.ok ? outcome!.digest : outcome!.reason
    return { text: JSON.stringify(digest), hasOthersWords }
  }
  return { agent, read, ticketId, other: await agent.other() }
}

test('the tools read what belongs to their user, and nobody else', async () => {
  const { agent, read, ticketId, other } = await openMember()
  const context = chartOf(agent.services, 'BTC/USDT')
  const leaveGroup = { op: 'remove', instrumentIds: ['cn.stock.sse.600519'], groupId: 'g' }
  // Each row holds the tool, its arguments, a piece of text for the owner and one for the other
  // user.
  const expected: [tool: string, args: object, holds: string, ofOther: string][] = [
    ['list_alerts', {}, '"name":"own"', '"count":0'],
    ['read_watchlist', {}, '"groupId":"g","name":"Drinks","count":1', '"count":0'],
    ['change_watchlist', leaveGroup, '"groupName":"Drinks","direction":"out"', 'no such group'],
    ['read_member_drawings', {}, '"text":"Support"', '"count":0'],
    ['read_script_library', { text: 'line' }, '"title":"Mine"', '"count":0'],
    ['read_tickets', { ticketId }, '"content":"Please"', 'no such ticket'],
    ['read_notifications', {}, '"title":"Help me"', '"count":0'],
  ]
  // Both users send the same arguments. The second therefore asks for the first one's ticket and
  // group by their real ids, and must be refused.
  for (const [tool, args, holds, ofOther] of expected) {
    expect((await read(tool, args, { context })).text, tool).toContain(holds)
    expect((await read(tool, args, { context }, other)).text, `${tool} of another user`).toContain(ofOther)
  }
})

test('what other people may have written is marked', async () => {
  const { read } = await openMember()
  const marks: Record<string, boolean> = {}
  for (const tool of [
    'list_alerts',
    'read_watchlist',
    'read_script_library',
    'read_community_scripts',
    'read_tickets',
  ]) {
    // The mark is taken anew in each read, so one tool's result doesn't carry over to the next.
    marks[tool] = (await read(tool)).hasOthersWords
  }
  // The stored alert waits for a price and not on a script, so the list of alerts stays unmarked.
  expect(marks).toEqual({
    list_alerts: false,
    read_watchlist: false,
    read_script_library: true,
    read_community_scripts: true,
    read_tickets: true,
  })
})

test('a published script whose author hides its code is shown without', async () => {
  const { read } = await openMember()
  const { text } = await read('read_community_scripts', { text: 'public' })
  // `read` returns only text, so the id is cut out of the JSON for the second call.
  const scriptId = /"scriptId":"([^"]+)"/.exec(text)![1]!
  expect((await read('read_community_scripts', { scriptId })).text).toContain('"code":null')
})

test('a replay hides drawings on later bars', async () => {
  const { agent, read } = await openMember()
  // The cutoff lies four weeks before the drawing's only point, on 1 March.
  const context = chartOf(agent.services, 'BTC/USDT', { replayCutoffMs: Date.parse('2026-02-01T00:00:00Z') })
  expect((await read('read_member_drawings', {}, { context })).text).toContain('"count":0')
})

test('a replay tells of no alert that was made later, and not whether one has stopped since', async () => {
  const { agent, read } = await openMember()
  const listIn = async (replayCutoffMs: number) => {
    return (await read('list_alerts', {}, { context: chartOf(agent.services, 'BTC/USDT', { replayCutoffMs }) })).text
  }
  expect(await listIn(Date.parse('2026-02-01T00:00:00Z'))).toContain('"count":0')
  // A cutoff at the present moment still includes the alert, as the limit itself counts as known.
  // It remains a replay, though, so the status must be missing.
  const now = await listIn(agent.services.clock.now())
  expect(now).toContain('"name":"own"')
  // The pattern has no closing quote, so it covers both `status` and `statusReason`.
  expect(now).not.toContain('"status')
})

// The language of the answer and that of the question may differ, as in the row that asks in
// Chinese and expects an English title.
test.each([
  { language: 'en', asked: 'How do I add something to my watchlist?', first: 'Add to watchlist', keys: 'Alt+W' },
  { language: 'zh-CN', asked: '怎么画趋势线', first: '趋势线', keys: 'Alt+T' },
  { language: 'zh-CN', asked: '怎么改涨跌颜色', first: 'K 线配色', keys: '' },
  { language: 'ja', asked: 'アラートを作成するには', first: 'アラート', keys: '' },
  { language: 'en', asked: '布林帶怎麼用', first: 'Bollinger squeeze', keys: '' },
  { language: 'ko', asked: '전체 화면으로 보려면', first: '전체 화면', keys: 'Shift+F' },
])('help is found in $language', async ({ language, asked, first, keys }) => {
  const { read } = await openMember()
  const { text } = await read('search_help', { question: asked }, { responseLanguage: language })
  // The title must stand near the start, which tests the ranking; the keys may stand anywhere.
  expect(text.slice(0, 400)).toContain(first)
  expect(text).toContain(keys)
})
