import type { ServerResponse } from 'node:http'
import { resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { EVERY_OVERLAY_OUTPUT } from '#chart/indicators/scripts/everyOutput.testing.ts'
import { ask } from '#e2e/agent/agentJourney.ts'
import { addAnalyses } from '#e2e/analyses/analysesJourney.ts'
import { RARELY } from '#e2e/liveChart/liveChart.ts'
import { openWithScripts } from '#e2e/scripts/scriptJourney.ts'
import { NINE_INSTRUMENTS, showGrid } from '#e2e/workbench/grid.ts'
import { readModelSettings } from '#local-services/operations/agent/model/server/ModelSettings.ts'
import { modelEvent, openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareHoldings, measureHoldings, startFastMarkets } from './fastMarkets.ts'
import { trial } from './trial.ts'

const DURATION_MS = 10 * MINUTE_MS
const WARM_UP_MS = MINUTE_MS
const ALLOWED_GROWTH = 1.1
const WORDS = 100
const WORD_PAUSE_MS = 50
const INDICATORS = ['BOLL', 'MACD']
const SCRIPTS = {
  'Every output': EVERY_OVERLAY_OUTPUT,
  Strength: 'indicator("Strength")\nplot(ta.rsi(close, 14), "Strength")',
}
/** A coin's market is open whenever the trial ends. */
const COIN_CHART = NINE_INSTRUMENTS.findIndex((text) => text.endsWith('crypto'))

trial('Nine charts with analyses follow fast markets while the agent writes', async ({ scaled, figures }) => {
  const server = await openModelServer()
  server.follow((response) => void writeSlowly(response))
  const model = readModelSettings({ KESTRUNE_MODEL_URL: server.url.href, KESTRUNE_MODEL_NAME: 'Oracle' })
  const { account, openProduct } = await startFastMarkets(resolve('dist/page'), { model })
  const page = await openWithScripts(account, SCRIPTS, { viewport: { width: 1920, height: 1080 } }, openProduct)
  await page.evaluate(() => workspaceState().setTimeframe('15m'))
  await addAnalyses(page, ...INDICATORS, ...ADVANCED_INDICATOR_CATALOG.map(({ type }) => type))
  await showGrid(page, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  await expect.poll(() => chartsWithoutResults(page), RARELY).toEqual([])
  // Votes and divergences begin with code that loads by itself. Its pool of workers must not count as growth.
  await expect
    .poll(() => page.workers().some((worker) => worker.url().includes('/indicator.worker')), RARELY)
    .toBe(true)
  const endsAtMs = Date.now() + scaled(DURATION_MS)
  const firstBarCount = await countBars(page)

  const [before, answers] = await Promise.all([
    wait(scaled(WARM_UP_MS)).then(() => measureHoldings(page)),
    keepAsking(page, endsAtMs),
  ])
  const after = await measureHoldings(page)
  const newBars = (await countBars(page)) - firstBarCount
  Object.assign(figures, compareHoldings(before, after), { 'new bars': newBars, 'answers written': answers })

  // A page that has stopped working would not grow either.
  await expect.poll(() => chartsWithoutResults(page), RARELY).toEqual([])
  const strength = await lastStrength(page)
  await expect.poll(() => lastStrength(page), RARELY).not.toBe(strength)
  for (const name of ['heapKb', 'listeners', 'timers', 'workers'] as const) {
    expect.soft(after[name], name).toBeLessThanOrEqual(before[name] * ALLOWED_GROWTH)
  }
})

/** Each question begins a conversation, since one that grows may hold more at the end. Resolves to their number. */
async function keepAsking(page: Page, untilMs: number): Promise<number> {
  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  let count = 0
  for (; Date.now() < untilMs; count++) {
    const answer = await ask(panel, 'How calm is it?')
    await panel.getByRole('button', { name: 'New chat' }).click()
    await answer.waitFor({ state: 'detached' })
  }
  return count
}

async function writeSlowly(response: ServerResponse): Promise<void> {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  for (let word = 1; word <= WORDS; word++) {
    response.write(modelEvent({ content: word % 20 === 0 ? 'close.\n\n' : 'calm ' }))
    await wait(WORD_PAUSE_MS)
  }
  response.end('data: [DONE]\n\n')
}

function chartsWithoutResults(page: Page): Promise<number[]> {
  return page.evaluate(() =>
    gridCharts.flatMap(({ controller }, index) => {
      const { scriptPlotOverlays, chanlunResult, smcResult } = controller.getContext()
      return scriptPlotOverlays.length > 0 && chanlunResult && smcResult ? [] : index
    }),
  )
}

function countBars(page: Page): Promise<number> {
  return page.evaluate(() => gridCharts.reduce((sum, { session }) => sum + session.candles.length, 0))
}

function lastStrength(page: Page) {
  return page.evaluate(
    (index) => gridCharts[index]!.controller.getContext().scriptPlotSubPanels[0]?.plot.values.at(-1),
    COIN_CHART,
  )
}
