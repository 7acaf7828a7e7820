/*
 * Fills a test stage with conversations and skills over the service's own HTTP routes, so that a
 * test can open an agent which already has a past. One half asks questions while it moves the
 * stage's clock forward, then renames, files and deletes some of the latest conversations. The
 * other half registers further people, shares skills and casts votes on them, and finally writes
 * the user's own skill list through the sync route. Both act for the account they are given, and
 * the order of their calls decides which titles, ages and votes a test finds later.
 */
import { operationsClient } from '#e2e/harness/accounts.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { AgentProject } from '#packages/core/agent/conversations.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { SKILLS_ROOT, type DislikeReason } from '#packages/core/wire/communitySkills.ts'

/** The daily chart of a mainland share. */
export const SHARE_CHART: AgentChartContext = {
  chartId: 'chart-0',
  instrumentId: 'cn.stock.sse.600519',
  interval: '1d',
  adjustment: 'raw',
  visibleFromMs: Date.parse('2026-01-05T00:00:00Z'),
  visibleToMs: Date.parse('2026-02-28T00:00:00Z'),
}

/**
 * Together these spread the questions over the days: the clock moves before questions 4, 8 and 12,
 * so 1 to 3 keep the stage's time, 4 to 7 fall on day 1, 8 to 11 on day 2, and 12 on day 3.
 */
const CONVERSATIONS = 12
const CONVERSATIONS_A_DAY = 4

/** Conversations of several days, some in projects, some deleted, and one project deleted. */
export async function furnishConversations(stage: OwnStage, user: TestAccount, startMs: number): Promise<void> {
  const client = operationsClient(stage.address)
  const agent = new AgentClient(client, user)
  // The token is read from the agent at the moment of the call, so a change made after passDays
  // goes out with what signInAgain has left there.
  const change = (path: string, body: unknown, method: string) =>
    client.call(CHART_AGENT_ROOT + path, { token: agent.token, body, method })
  // Days count from startMs and not from the previous call, so a later call needs a larger number
  // to move the clock forward. Signing in again belongs to the move, since the calls that follow
  // use the agent's token.
  const passDays = async (days: number) => {
    await stage.setTime(startMs + days * DAY_MS)
    await agent.signInAgain()
  }
  const addProject = async (title: string) =>
    (await agent.call<{ project: AgentProject }>('/projects', { title })).project.projectId
  // The awaits in the list run one after another, so the projects are created in the order Oil,
  // Banks, Empty.
  const [oil, banks, empty] = [await addProject('Oil'), await addProject('Banks'), await addProject('Empty')]
  const ids: string[] = []
  for (let number = 1; number <= CONVERSATIONS; number++) {
    if (number % CONVERSATIONS_A_DAY === 0) await passDays(number / CONVERSATIONS_A_DAY)
    const { conversationId } = await agent.answer(question({ question: `Question ${number}`, context: SHARE_CHART }))
    ids.push(conversationId)
  }
  // With 12 conversations these are Questions 7 to 12. The cast holds only while CONVERSATIONS is
  // at least 6, and told.test.ts relies on the numbers, for it restores Question 10, the fourth
  // here.
  const [first, second, third, fourth, fifth, sixth] = ids.slice(-6) as [string, string, string, string, string, string]
  await change(`/conversations/${first}`, { title: 'Oil and gas', projectId: oil }, 'PATCH')
  await change(`/conversations/${second}`, { projectId: oil }, 'PATCH')
  await change(`/conversations/${third}`, { projectId: banks }, 'PATCH')
  await change(`/conversations/${fourth}`, undefined, 'DELETE')
  // Question 10 was deleted on day 3 and Question 11 goes on day 4, so the two deletions have
  // different ages.
  await passDays(4)
  await change(`/conversations/${fifth}`, undefined, 'DELETE')
  await change(`/conversations/${sixth}`, { title: 'Renamed' }, 'PATCH')
  await change(`/projects/${empty}`, { title: 'Still empty' }, 'PATCH')
}

/** Skills of the user and of others, used, saved, liked, and one that five people have voted down. */
export async function furnishSkills(stage: OwnStage, user: TestAccount): Promise<void> {
  const client = operationsClient(stage.address)
  const people = await Promise.all(Array.from({ length: 6 }, () => client.register()))
  // The first of the six becomes the author, and the other five vote.
  const [author, ...readers] = people as [TestAccount, ...TestAccount[]]
  await client.call(ROUTES.me, { token: author.token, body: { name: 'Lin' }, method: 'PATCH' })
  const share = async ({ token }: TestAccount, name: string, text: string, summary = '') =>
    (await client.call<{ id: string }>(SKILLS_ROOT, { token, body: { name, text, summary } })).id
  const levels = await share(author, 'Levels', 'Where are the key levels?', 'Prices to watch')
  const steps = await share(author, 'Morning check', '1. How does it stand?\n2. What is the latest news?')
  const worse = await share(author, 'Tomorrow', 'What will it cost tomorrow?', 'Tells the future')
  const own = await share(user, 'Volume', 'How was the volume?', 'Of the last days')
  const ownWorse = await share(user, 'Guess', 'Guess the close.')
  // With five readers, Levels ends with 5 votes up and Morning check with 3. Volume gets one up
  // and one down. Tomorrow gets 3 times misleading and twice useless, Guess 4 times unclear and
  // once duplicate, so these two have five votes down each.
  for (const [index, reader] of readers.entries()) {
    await act(client, reader, levels, 'up')
    if (index < 3) await act(client, reader, steps, 'up')
    if (index < 2) await act(client, reader, own, index === 0 ? 'up' : 'unclear')
    await act(client, reader, worse, index < 3 ? 'misleading' : 'useless')
    await act(client, reader, ownWorse, index < 4 ? 'unclear' : 'duplicate')
  }
  await client.call(`${SKILLS_ROOT}/${levels}/use`, { token: user.token, body: {} })
  // The three entries differ in their origin: sharedId points to the user's own shared skill,
  // sourceId to the one taken from Lin, and Evening check has neither. Guess is shared but missing
  // from this list.
  const skills = [
    { id: 'a', name: 'Volume', text: 'How was the volume?', updatedAt: 3, sharedId: own },
    { id: 'b', name: 'Evening check', text: '1. How does it stand?\n2. Where are the key levels?', updatedAt: 2 },
    { id: 'c', name: 'Levels', text: 'Where are the key levels?', updatedAt: 1, sourceId: levels },
  ]
  const data = { state: { skills }, version: 1 }
  await client.call(ROUTES.sync, { token: user.token, body: { stores: { 'agent-skills-storage': { data } } } })
}

/**
 * Each opinion counts as a use as well, because the skill is used before it is voted on. A vote up
 * carries no reason, while any other opinion is itself the reason of a vote down.
 */
async function act(client: TestClient, { token }: TestAccount, skill: string, opinion: 'up' | DislikeReason) {
  const vote = opinion === 'up' ? { vote: 'up' } : { vote: 'down', reason: opinion }
  await client.call(`${SKILLS_ROOT}/${skill}/use`, { token, body: {} })
  await client.call(`${SKILLS_ROOT}/${skill}/vote`, { token, body: vote })
}
