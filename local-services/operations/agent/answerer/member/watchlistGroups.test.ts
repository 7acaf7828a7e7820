// Without a language model, the agent knows the groups of the user's watchlist by their names.
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { toStoredForm } from '#packages/core/storage/storedForm.ts'

/**
 * One server and one account serve the whole file, so the tests share the stored documents and
 * depend on their order.
 */
const services = await TestServices.open()
const account = await services.register()
const agent = new AgentClient(services, account)
afterAll(() => services.close())

const docs = services.operations.documentsOf(account.id)
/**
 * Several names also mean something else in a request: "Daily" and "日线" are chart intervals,
 * "Alerts" is a subject of its own, "不要卖" begins like a prohibition, and "Oil and natural gas"
 * holds the word that joins two groups.
 */
const groups = [
  { id: 'grp-1', name: 'Drinks' },
  { id: 'grp-2', name: 'Oil and natural gas' },
  { id: 'grp-3', name: 'Daily' },
  { id: 'grp-4', name: '日线' },
  { id: 'grp-5', name: 'Alerts' },
  { id: 'grp-6', name: '不要卖' },
]
// The cases below delete and rename the same groups again and again. That works because they look
// only at the action an answer proposes, and the stored groups stay as they are put here.
docs.put('store', 'watchlistGroups', toStoredForm('watchlistGroups', groups, Date.now()))
const entry = (symbol: string, groupIds: string[]) => ({ symbol, stockName: symbol, groupIds })
// Two instruments, of which only 600519.SH is in a group. The answers about counts, membership and
// news further down rest on this.
docs.put('watchlist', 'list', { entries: [entry('600519.SH', ['grp-1']), entry('AAPL', [])], hasRemoved: false })

const chartDisplay = { chartType: 'candle', scale: 'linear', volumePane: true, magnet: 'off', switches: {}, panels: [] }
/**
 * Every question is asked from a BTC/USDT chart, which is what "it" can fall back to. Pass the
 * conversationId of an earlier answer to ask a follow-up.
 */
const ask = (text: string, conversationId?: string) =>
  agent.answer(question({ question: text, origin: 'typed', context: chartOf(services, 'BTC/USDT'), conversationId }))

// Where a name ends is the hard part. "Coal and steel" stays whole, but in "Tech and put AAPL in
// it" the name stops before the "and", because a new command follows. A comma ends a bare name, as
// in "Banks, but keep my alerts", and belongs to a quoted one, as in "Gold, silver".
test.each([
  ['Remove 600519 from the Drinks group of my watchlist', { op: 'move', direction: 'out', groupId: 'grp-1' }],
  ['从自选的Drinks里删除600519', { op: 'move', direction: 'out', groupId: 'grp-1' }],
  ['Add AAPL to the Drinks group of my watchlist', { op: 'move', direction: 'in', groupId: 'grp-1' }],
  ['在自选里新建一个分组叫银行', { op: 'create', name: '银行' }],
  ['관심종목에 은행 그룹 만들어 줘', { op: 'create', name: '은행' }],
  ['搞一个“妖股”分组', { op: 'create', name: '妖股' }],
  ['Make a group for REITs', { op: 'create', name: 'REITs' }],
  ['Remove the Drinks group from my watchlist', { op: 'delete', groupId: 'grp-1' }],
  ['删除Drinks分组', { op: 'delete', groupId: 'grp-1' }],
  ['Create a group called Tech and put AAPL in it', { op: 'create', name: 'Tech', items: [{ displaySymbol: 'AAPL' }] }],
  ['新建分组币圈，把比特币放进去', { op: 'create', name: '币圈', items: [{ displaySymbol: 'BTC/USDT' }] }],
  ['Rename the Drinks group to Spirits', { op: 'rename', groupId: 'grp-1', name: 'Spirits' }],
  ['グループ「買い」を作って', { op: 'create', name: '買い' }],
  ['Add a group called Coal to my watchlist', { op: 'create', name: 'Coal' }],
  ['Put AAPL in the Drinks group and BTC in the Daily group', { groupId: 'grp-1', items: [{ displaySymbol: 'AAPL' }] }],
  ['把Drinks组改名叫白酒', { op: 'rename', groupId: 'grp-1', name: '白酒' }],
  // Names are neither cut nor read as words, and nothing around them belongs to them.
  ['Create a group called Banks, but keep my alerts', { op: 'create', name: 'Banks' }],
  ['Create a group called Coal and steel', { op: 'create', name: 'Coal and steel' }],
  ['Create a group called "Gold, silver"', { op: 'create', name: 'Gold, silver' }],
  ['创建一个叫“核心，备选”的分组', { op: 'create', name: '核心，备选' }],
  ['新建分组“别动，备选”并把AAPL放进去', { op: 'create', name: '别动，备选', items: [{ displaySymbol: 'AAPL' }] }],
  ['新建分组核心，谢谢你', { op: 'create', name: '核心' }],
  ['Create a group called Banks thanks a lot!', { op: 'create', name: 'Banks' }],
  ['Rename Drinks to Spirits and pin AAPL', { op: 'rename', groupId: 'grp-1', name: 'Spirits' }],
  ['Add AAPL to my Oil and natural gas group', { op: 'move', direction: 'in', groupId: 'grp-2' }],
  ['Add AAPL to my Daily group', { op: 'move', direction: 'in', groupId: 'grp-3' }],
  ['Delete my Oil and natural gas group', { op: 'delete', groupId: 'grp-2' }],
  ['Rename the Drinks group to Spirits for me', { op: 'rename', groupId: 'grp-1', name: 'Spirits' }],
  ['把Drinks组改名为核心吧', { op: 'rename', groupId: 'grp-1', name: '核心' }],
  ['Drinksグループをチップに改名して', { op: 'rename', groupId: 'grp-1', name: 'チップ' }],
  ['Change the name of the Drinks group to Spirits', { op: 'rename', groupId: 'grp-1', name: 'Spirits' }],
  ['Rename my Drinks group to "Big Tech" and add AAPL to it', { op: 'rename', groupId: 'grp-1', name: 'Big Tech' }],
  ['把 Drinks 群組改名為酒類，麻煩了', { op: 'rename', groupId: 'grp-1', name: '酒類' }],
  ['New group: «Tin, steel & coal»', { op: 'create', name: 'Tin, steel & coal' }],
  ['철강과 석탄이라는 그룹을 만들어 주세요', { op: 'create', name: '철강과 석탄' }],
  ['Make a group called Weekly. Add AAPL to it.', { op: 'create', name: 'Weekly', items: [{ displaySymbol: 'AAPL' }] }],
  ['Delete Drinks', { op: 'delete', groupId: 'grp-1' }],
  ['Delete the group called Drinks', { op: 'delete', groupId: 'grp-1' }],
  ['把Drinks分组改名为芯片，并把AAPL放进去', { op: 'rename', groupId: 'grp-1', name: '芯片' }],
  ['把AAPL加到不要卖分组', { op: 'move', direction: 'in', groupId: 'grp-6' }],
  ['Rename Alerts to Signals', { op: 'rename', groupId: 'grp-5', name: 'Signals' }],
  ['Clear my Drinks group', { op: 'move', direction: 'out', groupId: 'grp-1' }],
])('%s', async (text, change) => {
  // Only the first action is compared, and only in the fields a row lists. A sentence with two
  // wishes, such as the one about Drinks and Daily, is therefore checked for its first.
  const [action] = turnActions(await ask(text))
  expect(action?.watchlistGroupChange).toMatchObject(change)
})

// The turn before put AAPL into grp-2, so "it", "that group" or no group at all must lead there,
// and not to the first group or to the chart.
test.each([
  ['Rename it to Spirits', { op: 'rename', groupId: 'grp-2', name: 'Spirits' }],
  ['改名为酒类', { op: 'rename', groupId: 'grp-2', name: '酒类' }],
  ['把AAPL也放进去', { op: 'move', direction: 'in', groupId: 'grp-2' }],
  ['Delete that group', { op: 'delete', groupId: 'grp-2' }],
  // Another one is named.
])('"%s" is about the group of the change before', async (text, change) => {
  // Each case starts a conversation of its own, so no earlier follow-up can change which group was
  // spoken of last.
  const { conversationId } = await ask('Put AAPL in the Oil and natural gas group')
  const turn = await ask(text, conversationId)
  // Its name is no contract that was left out.
  expect({ ...turnActions(turn)[0]?.watchlistGroupChange, told: turn.answer!.interpretation }).toMatchObject({
    ...change,
    told: '',
  })
})

// The first turn leaves 000001.SZ as the latest instrument. "My stocks" must not be taken for it,
// so the answer asks back instead of giving its dividends.
test('a question about the own stocks is not about the instrument that was spoken of before', async () => {
  const { conversationId } = await ask('How is 000001.SZ doing?')
  const { answer } = await ask('When will my stocks pay dividends?', conversationId)
  expect(answer!.interpretation).toMatch(/^It is not clear which instrument/)
})

// Here all actions count, with their number and order. AAPL moves from Drinks without being in it,
// so only the "in" is left, and an exception such as "except the first" leads to no deletion at
// all.
test.each([
  // It is not in the first one.
  ['Move AAPL from Drinks to Oil and natural gas', ['in grp-2']],
  ['Delete the groups Drinks and Daily', ['delete grp-1', 'delete grp-3']],
  ['DrinksとDailyのグループを削除して', ['delete grp-1', 'delete grp-3']],
  ['Create a group called Banks and a group called Chips', ['create Banks', 'create Chips']],
  ['Delete all my groups', groups.map(({ id }) => `delete ${id}`)],
  ['Delete all groups except the first', []],
])('"%s" is about all of them', async (text, changes) => {
  // Gives each change a short label: a move shows its direction, others their op, followed by the
  // group's id or, for a new group, its name. An action of another kind becomes undefined and
  // fails the comparison.
  const made = turnActions(await ask(text)).map(({ watchlistGroupChange: change }) => {
    return change && `${change.direction ?? change.op} ${change.groupId ?? change.name}`
  })
  expect(made).toEqual(changes)
})

// These are answered in words alone: questions, groups that don't exist, and wishes that would
// change nothing or are unclear. "日线怎么样" must not be answered about the group of that name, and
// the news on Drinks must stop after one headline where the whole watchlist gives two.
test.each([
  ['Is AAPL on my watchlist?', /^Yes, /],
  ['Is BTC on my watchlist?', /^No, /],
  ['How many stocks are in my watchlist?', /^Instruments in your watchlist: 2\./],
  ['How is my Drinks group doing?', /group "Drinks"/],
  ['How are Drinks and Oil and natural gas doing?', /group "Drinks"[^]+group "Oil and natural gas"/],
  ['What are my alerts?', /^No alert is running/],
  ['日线怎么样', /^(?!.*分组)/],
  ['Which stocks are in my Drinks group?', /group "Drinks"/],
  ['Check my Drinks group', /group "Drinks"/],
  ['Is AAPL in my Drinks group?', /^No, .* is not in the group "Drinks"/],
  ["What's the news on my watchlist?", /^Lanchuan Spirits · .+\n\nQiaomo Software · /],
  ['我的自选有什么新闻', /^Lanchuan Spirits · .+\n\nQiaomo Software · /],
  ["What's the news on my Drinks group?", /^Lanchuan Spirits · [^·]+$/],
  ['What is the news on my holdings?', /^Your ledger holds nothing/],
  ['Which of my stocks rose most today?', /The strongest: /],
  ['Which of my stocks are on the Dragon-Tiger list?', /^(?:None o|O)f your stocks/],
  ['When will my stocks pay dividends?', /^It is not clear which instrument/],
  ['Add AAPL to the Banks group', /no such group/],
  ['Delete the Banks group', /no such group/],
  ['Rename my group to Chips', /^You have several groups/],
  // The chart's instrument is in no group, and the group stays.
  ['Remove it from the Drinks group', /^Nothing has changed, since it isn't in your watchlist/],
  ['把AAPL加到银行组', /没有这个分组|no such group/],
  ['Keep only AAPL in my watchlist', /^Nothing has changed/],
  ['Keep AAPL in my watchlist', /^Nothing has changed/],
  ['自选里只留AAPL', /没有改动|^Nothing has changed/],
  ['Add NOPE to my watchlist and alert me when it falls below 40', /^It is not clear which instrument/],
])('%s', async (text, told) => {
  const turn = await ask(text)
  expect(turn.answer!.interpretation).toMatch(told)
  // A fitting sentence isn't enough, as the turn must not propose a change beside it.
  expect(turnActions(turn)).toEqual([])
})

test.each([
  ['Unwatch AAPL', ['AAPL']],
  ['AAPL不看了，从自选里去掉', ['AAPL']],
])('%s', async (text, symbols) => {
  // Without a change the fallbacks give no op and an empty list, so a failure shows as a readable
  // difference.
  const { op, items = [] } = turnActions(await ask(text))[0]?.watchlistChange ?? {}
  expect({ op, symbols: items.map(({ displaySymbol }) => displaySymbol) }).toEqual({ op: 'remove', symbols })
})

// Groups called "Daily" and "日线" are both stored, yet switching to them must still move the chart
// from 1h to 1d.
test('a group may be called what means something else in other requests', async () => {
  const context = chartOf(services, 'BTC/USDT', { interval: '1h' })
  for (const text of ['Switch to daily', '切到日线']) {
    const { action } = await agent.answer(question({ question: text, origin: 'typed', context, chartDisplay }))
    expect(action?.chartOps).toMatchObject([{ kind: 'view', interval: '1d' }])
  }
})

// Reading only the verb and the symbol here would remove AAPL, the one instrument that is to stay.
test('what is to stay is asked back about, and nothing is removed', async () => {
  for (const text of ['Take everything but AAPL off my watchlist', '除了AAPL，自选里的都删掉']) {
    expect(turnActions(await ask(text))).toEqual([])
  }
})

// The digits are left open in the pattern, so it checks that the group is named and its moves are
// counted, not how the prices went.
test('an instrument goes to the top, and the check of a group is about that group', async () => {
  expect(turnActions(await ask('把自选里的AAPL置顶'))[0]?.watchlistReorder).toMatchObject({ position: 'first' })
  const { answer } = await ask('Check my watchlist group Drinks')
  expect(answer!.interpretation).toMatch(/group "Drinks", \d rose and \d fell/)
})

// With several groups the same wish is asked back about, as "Rename my group to Chips" is above.
// The new name is in Japanese script in all three sentences and must come through unchanged.
test.each(['グループの名前をチップに変えて', '그룹 이름을 チップ로 바꿔 줘', 'Rename the group to チップ'])(
  '"%s" needs no name for the only group',
  async (text) => {
    // Overwrites the shared list with Drinks alone, and nothing restores it. A test that needs the
    // other groups has to stand before this one.
    docs.put('store', 'watchlistGroups', toStoredForm('watchlistGroups', groups.slice(0, 1), Date.now()))
    const [action] = turnActions(await ask(text))
    expect(action?.watchlistGroupChange).toMatchObject({ op: 'rename', groupId: 'grp-1', name: 'チップ' })
  },
)
