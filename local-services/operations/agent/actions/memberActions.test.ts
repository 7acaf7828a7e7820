import { expect, test } from 'vitest'
import { chartOf, openAgent, question, type AgentClient } from '#local-services/operations/agent/agent.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'

function asking(agent: AgentClient, text: string, fields: Partial<TurnRequest> = {}): TurnRequest {
  return question({ question: text, origin: 'typed', context: chartOf(agent.services, 'BTC/USDT'), ...fields })
}

/** What each step would do, and whether it waits for a click. */
function look(turn: Turn): string[] {
  return turnActions(turn).map((action) => {
    const { alertProposal: alert, watchlistChange: list, settingsChange: settings } = action
    const did = [
      alert && `${alert.symbol} ${alert.condition} ${alert.price}`,
      list && `${list.op} ${list.items.map(({ displaySymbol }) => displaySymbol).join()}`,
      settings && JSON.stringify(settings.ops),
    ]
    return [action.requiresConfirmation && 'waits:', ...did].filter(Boolean).join(' ')
  })
}

test.each<[string, string[]]>([
  ['Tell me when BTC/USDT rises above 900,000', ['waits: BTC/USDT price_above 900000']],
  ['Alert me when it falls below 1000', ['waits: BTC/USDT price_below 1000']],
  ['600519涨到 9000 元提醒我', ['waits: 600519.SH price_above 9000']],
  ['BTC/USDT 跌破 1萬 時通知我', ['waits: BTC/USDT price_below 10000']],
  ['AAPLが9000ドルを上回ったら知らせて', ['waits: AAPL price_above 9000']],
  ['AAPL가 9000달러를 넘으면 알려줘', ['waits: AAPL price_above 9000']],
  ['Watch AAPL', ['add AAPL']],
  ['Add AAPL and 00700.HK to my watchlist', ['add AAPL,00700.HK']],
  ['把AAPL加入自选', ['add AAPL']],
  ['Add this to my watchlist', ['add BTC/USDT']],
  ['Use the light theme', ['[{"setting":"theme","theme":"classic-light"}]']],
  ['切换到浅色主题', ['[{"setting":"theme","theme":"classic-light"}]']],
  [
    'Tell me when BTC/USDT rises above 900,000, watch AAPL and use the light theme',
    ['waits: BTC/USDT price_above 900000', 'add AAPL', '[{"setting":"theme","theme":"classic-light"}]'],
  ],
])('"%s"', async (text, did) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual(did)
})

test.each([
  'When did it rise above 900?',
  "Don't alert me at 900",
  'Which alerts do I have?',
  'What is my watchlist doing?',
])('"%s" changes nothing', async (text) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual([])
})
