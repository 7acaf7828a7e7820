/*
 * Has a scripted model answer a fixed set of questions, then opens the answers in the page and
 * holds what is told of them to the account in `answersTold.txt`. The questions are put during the
 * setup given to `openAccustomed`, through a client and not through the panel, so the test finds
 * finished conversations in the history. The keys of `ANSWERS` join the two halves: each is the
 * question asked, the name of its conversation and the label passed to `hear`.
 */
import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { RESTING_MS } from '#e2e/harness/ToldScreens.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { AgentClient, CHART_DISPLAY, question } from '#local-services/operations/agent/agent.testing.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import type { ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { SHARE_CHART } from './furnishAgent.ts'

/**
 * Goes long when the close crosses above its 20-bar average and leaves when it crosses below, so
 * it never holds a short position. The average needs 20 bars, so no trade can come before that.
 */
const CROSSINGS = `strategy("Crossings")
average = ta.sma(close, 20)
if ta.crossover(close, average)
    strategy.entry("Long", strategy.long)
if ta.crossunder(close, average)
    strategy.close("Long")`

/** Each question with what the model reads for its answer. */
const ANSWERS: Record<string, [ToolName, object][]> = {
  Prices: [
    ['read_realtime_quote', { instrumentIds: ['AAPL', '600519.SH', '000001.SZ'] }],
    ['compare_instruments', { instrumentIds: ['AAPL', '600519.SH', '000001.SZ'], days: 20 }],
    ['calculate_summary', { bars: 20 }],
    ['read_timeframes', {}],
  ],
  Indicators: [
    ['read_indicator', { indicatorId: 'RSI' }],
    ['read_indicator', { indicatorId: 'MACD', instrumentId: 'AAPL', interval: '1w' }],
    ['read_report', {}],
    ['read_trend_line', {}],
  ],
  Patterns: [
    ['read_chart_patterns', {}],
    ['read_wyckoff_structure', {}],
    ['read_resonance_score', {}],
    ['read_order_book', {}],
  ],
  Structure: [['analyze_structure', { timeframes: ['1h', '1d', '1w'], primary: '1d' }]],
  Company: [
    ['read_stock_reference', { topic: 'chips' }],
    ['read_stock_reference', { topic: 'dragon_tiger' }],
    ['read_company_financials', {}],
    ['read_news_evidence', {}],
    ['read_announcements', {}],
  ],
  Backtest: [['run_backtest', { code: CROSSINGS, range: '1y' }]],
  Datasets: [
    ['discover_research_datasets', {}],
    ['read_research_dataset', { dataset: 'daily_basic' }],
    ['read_research_dataset', { dataset: 'dividend' }],
    ['read_research_dataset', { dataset: 'cn_cpi' }],
    ['read_research_dataset', { dataset: 'moneyflow_hsgt' }],
  ],
  Market: [
    ['read_market_overview', { market: 'CN', leaders: 5 }],
    ['read_market_overview', { market: 'US' }],
    ['read_daily_brief', {}],
    ['read_market_news', { region: 'cn' }],
  ],
  Boards: [
    ['read_sector', { kind: 'industry' }],
    ['read_sector', { kind: 'concept' }],
    ['read_sector', { board: 'Banks' }],
    ['screen_stocks', { where: { all: [{ field: 'pctChg', op: '>', value: 3 }] } }],
  ],
  Lists: [
    ['read_limit_pool', { side: 'up' }],
    ['read_limit_pool', { side: 'down' }],
    ['read_limit_pool', { side: 'opened' }],
    ['read_dragon_tiger_market', {}],
  ],
}

test('the answers of the agent tell what is written down of them', async () => {
  // Has to be open before `openAccustomed`, because the settings passed there carry its address.
  const model = await openModelServer()
  const { page, hear, hearChoices } = await openAccustomed(
    'e2e/agent/answersTold.txt',
    async ({ stage, user }) => {
      // The answers tell of prices that stand still. The page asks nobody what they think of answers that are so old.
      await stage.setTime(RESTING_MS - 2 * HOUR_MS)
      // The client acts for the same user as the page, which is why the conversations appear in
      // the page's history.
      const agent = new AgentClient(operationsClient(stage.address), user)
      await agent.signInAgain()
      // The questions go one after another: the replies laid down by `follow` are meant for the
      // next question, and two at once could take each other's.
      for (const [asked, calls] of Object.entries(ANSWERS)) {
        // The model first asks for the tools and then closes with the same text each time, so what
        // differs between the answers comes from the tools. For `Structure` that is one call, for
        // `Company` five.
        model.follow({ calls }, { text: 'As follows.' })
        await agent.answer(question({ question: asked, context: SHARE_CHART, chartDisplay: CHART_DISPLAY }))
      }
    },
    { settings: { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'Oracle' } },
  )
  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  await panel.getByRole('button', { name: /^Conversations/ }).click()
  await hear('history')
  for (const asked of Object.keys(ANSWERS)) {
    // Without `exact` a name matches as a part of a longer one, so `Prices` would also find a
    // button called `Actions for Prices`.
    await page.getByRole('dialog', { name: 'Conversations' }).getByRole('button', { name: asked, exact: true }).click()
    const answer = panel.getByRole('article', { name: asked })
    // Waiting for the article that bears this question keeps `hear` from telling of the one opened
    // before.
    await answer.waitFor()
    await hear(asked)
    // The direct children of the answer without its `turn__tools` part, so the choices in that
    // part are left out.
    await hearChoices(asked, answer.locator('> :not(.turn__tools)'))
    // Each round begins with the list of conversations open, so it is opened again for the next
    // one.
    await panel.getByRole('button', { name: /^Conversations/ }).click()
  }
})
