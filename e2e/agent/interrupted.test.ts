/*
 * Has a scripted model carry out one action after another on a page with two charts, and checks
 * that Undo brings back the state from before although the user has meanwhile worked on the other
 * chart and in another pane. A snapshot of the workspace is taken before each action, must differ
 * after it, and must match again after the undo. The rounds share one page, so each relies on the
 * previous one having been undone completely. A last part changes the instrument of a chart while
 * an action on it still waits to be applied.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { cellOf } from '#e2e/workbench/openWorkbench.ts'
import { waitForCharts } from '#e2e/workbench/grid.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { ask, openAgent } from './agentJourney.ts'

interface Asked {
  tool: string
  args: object
  /** The chart that the action is about. The user works on the other one meanwhile. */
  chartIndex?: 0 | 1
}

/**
 * The actions run in this order. One without chartIndex is taken to concern chart 0, and where the
 * arguments name chart-1 the index has to say 1, or the snapshot would read the wrong timeframe
 * and the user would work on the very chart that is being changed.
 */
const ACTIONS: Asked[] = [
  { tool: 'set_chart_indicator', args: { op: 'open', indicatorId: 'MACD' } },
  { tool: 'set_research_tool', args: { op: 'open', tool: 'SMC' } },
  { tool: 'draw_on_chart', args: { shapes: [{ type: 'horizontalLine', points: [{ price: 1500 }] }] } },
  { tool: 'set_chart_view', args: { op: 'set_timeframe', timeframe: '1w', chartId: 'chart-1' }, chartIndex: 1 },
  { tool: 'set_chart_view', args: { op: 'set_timeframe', timeframe: 'intraday' } },
  { tool: 'set_workspace', args: { change: { what: 'chart_type', chartType: 'line' } } },
  { tool: 'set_workspace', args: { change: { what: 'grid', grid: '1x1' } } },
  { tool: 'set_workspace', args: { change: { what: 'panel', panel: 'alerts' } } },
  {
    tool: 'switch_chart_symbol',
    args: { instrumentId: 'global.crypto-spot.binance.btcusdt', chartId: 'chart-1' },
    chartIndex: 1,
  },
  { tool: 'change_watchlist', args: { op: 'add', instrumentIds: ['global.crypto-spot.binance.ethusdt'] } },
  { tool: 'manage_watchlist_group', args: { op: 'create', name: 'Chips' } },
  { tool: 'change_settings', args: { theme: 'classic-light' } },
]

/** Whatever an action may change. The other chart's timeframe is the user's. */
function look(page: Page, chartIndex: number) {
  // The function runs inside the page, so it can't see the test's variables: the index goes in as
  // an argument, and only plain values such as codes, types and counts come back.
  return page.evaluate((own) => {
    const state = workspaceState()
    const { chartLayout, chartOverrides, chartTimeframeOverrides, indicators, chartSettings, watchlist } = state
    return {
      chartLayout,
      theme: document.documentElement.dataset['themeId'],
      second: chartOverrides[1]?.code,
      timeframe: own === 0 ? state.timeframe : chartTimeframeOverrides[1],
      indicators: indicators.map(({ type }) => type),
      chartType: chartSettings.chartType,
      watched: watchlist.map(({ code }) => code),
      groups: state.watchlistGroups.length,
      drawings: gridCharts[0]!.status.getState().drawings?.manager.getDrawings().length,
      pane: state.rightPanelActiveTab,
    }
  }, chartIndex)
}

/** Looks at the other chart in another timeframe, and at another pane, and comes back to the agent. */
async function workElsewhere(page: Page, { chartIndex = 0 }: Asked, timeframe: string): Promise<void> {
  // Turns 0 into 1 and 1 into 0. Once the grid action has left a single cell, the count of 1 is
  // not above the other index 1, so the click is skipped, while the timeframe is still set by the
  // chart's id.
  const other = 1 - chartIndex
  if ((await page.locator('.chart-cell').count()) > other) await cellOf(page, other).click()
  await page.evaluate(
    ([id, wanted]) => workspaceState().setChartSessionTimeframe(id!, wanted!),
    [`chart-${other}`, timeframe],
  )
  // The detour over the watchlist takes the user away from the agent's pane, and the second click
  // returns to it, so the card has to be usable after the pane was left.
  await page.locator('[data-row="watchlist"]').click()
  await page.locator('[data-row="agent"]').click()
}

const cardIn = (place: Locator, state: string) => place.locator(`.action-card[data-state="${state}"]`)

test('whatever the agent has done goes back, although the user has worked elsewhere in between', async () => {
  const model = await openModelServer()
  const settings = { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'Oracle' }
  // The model's address reaches the product through the stage's settings, so the model server has
  // to be open before the stage.
  const stage = await OwnStage.open({ settings })
  const { page, panel } = await openAgent({}, (path, options) => stage.openProduct(path, options))
  await page.evaluate(() => {
    const { setChartLayout, setChartSymbolAt, setChartTimeframeOverride } = workspaceState()
    const moutai = { code: '600519', market: 'SH', type: 'stock', name: 'A', instrumentId: 'cn.stock.sse.600519' }
    const ether = {
      code: 'ETH/USDT',
      market: 'FX',
      type: 'crypto',
      name: 'B',
      instrumentId: 'global.crypto-spot.binance.ethusdt',
    }
    // The layout comes first, so that there is a second chart to take the second instrument and
    // its timeframe. At 4h, the later change of that chart to 1w is a real one.
    setChartLayout({ rows: 1, cols: 2 })
    for (const [index, stock] of [moutai, ether].entries()) setChartSymbolAt(index, stock as never)
    setChartTimeframeOverride(1, '4h')
  })
  await waitForCharts(page, ['600519', 'ETH/USDT'])
  // The list that a page begins with spells its codes in another way than the service's.
  await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
  // Until the code of the drawings has loaded, a chart can't tell how many it has.
  await page.waitForFunction(() => gridCharts[0]!.status.getState().drawings)

  for (const asked of ACTIONS) {
    const { tool, args, chartIndex = 0 } = asked
    // The round before has left the other cell selected, so chart 0 is chosen again before the
    // snapshot is taken.
    await cellOf(page, 0).click()
    const before = await look(page, chartIndex)
    // Two replies are queued for one question: the first calls the tool, and the second is the
    // text that ends the answer. They must be in place before the question is sent.
    model.follow({ calls: [[tool, args]] }, { text: 'As you like.' })
    const answer = await ask(panel, `Try ${tool}`)
    await workElsewhere(page, asked, '1h')
    // What only marks the answer's own chart is there already. All else waits, since no words have asked for it.
    const confirm = cardIn(answer, 'awaiting_confirmation').locator('.action-card__buttons button').first()
    const undo = answer.getByRole('button', { name: 'Undo', exact: true })
    // An action shows either a button to confirm or, if it is done already, Undo. Waiting for
    // whichever comes first keeps the next line from looking too early.
    await confirm.or(undo).first().waitFor()
    if (await confirm.isVisible()) await confirm.click()
    // This has to come before the agent's pane is opened again. For the action that opens the
    // alerts, the pane is the difference to be seen, and going back first would wipe it out.
    await expect.poll(() => look(page, chartIndex), { message: tool }).not.toEqual(before)
    if (!(await panel.isVisible())) await page.locator('[data-row="agent"]').click()
    await undo.waitFor()
    // The second detour sets the other chart to 4h after the 1h of the first one, so the user's
    // work lies both before the action is confirmed and between the action and its undo.
    await workElsewhere(page, asked, '4h')
    await undo.click()
    await undo.waitFor({ state: 'detached' })
    // The snapshot is polled, because the button may vanish before all of the state is back.
    await expect.poll(() => look(page, chartIndex), { message: tool }).toEqual(before)
  }

  // A change of a chart that shows another instrument by now says so, and waits until that is over.
  const open = (code: string) =>
    page.evaluate((wanted) => {
      // Builds the id from the code: BTC/USDT becomes global.crypto-spot.binance.btcusdt.
      const instrumentId = `global.crypto-spot.binance.${wanted.toLowerCase().replace('/', '')}`
      const stock = { code: wanted, market: 'FX', type: 'crypto', name: wanted, instrumentId }
      workspaceState().setChartSymbolAt(1, stock as never)
    }, code)
  // Chart 1 shows ETH/USDT again by now, as the switch of its symbol was undone in the loop. The
  // question is asked for that chart, and only then does BTC/USDT take its place.
  model.follow({ calls: [['set_chart_view', { op: 'set_timeframe', timeframe: '1w', chartId: 'chart-1' }]] }, {})
  const answer = await ask(panel, 'Try it again')
  await open('BTC/USDT')
  const apply = answer.getByRole('button', { name: 'Apply' })
  await apply.click()
  await answer.getByText('Go back to it').waitFor()
  await open('ETH/USDT')
  // The same button is pressed a second time, so the refused attempt must have left the card ready
  // to be applied.
  await apply.click()
  await answer.getByRole('button', { name: 'Undo', exact: true }).waitFor()
})
