/*
 * Checks that a replay gives nothing away of the bars after its position. Two pages show the same
 * stock with all analyses and a script, but from FORK_MS on their prices differ by a factor. Both
 * are put into a replay that stops before the fork, and their charts must then be equal to the
 * pixel, as any difference could only come from later bars.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { ADVANCED_INDICATOR_CATALOG } from '#chart/indicators/catalogue/advancedIndicatorCatalog.ts'
import { EVERY_OVERLAY_OUTPUT } from '#chart/indicators/scripts/everyOutput.testing.ts'
import { countDifferences } from '#e2e/harness/countDifferences.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWithScripts } from '#e2e/scripts/scriptJourney.ts'
import { addAnalyses, SATURDAY_MS } from './analysesJourney.ts'

/** From this time on, the two pages get different bars. */
const FORK_MS = Date.parse('2025-11-01T00:00+08:00')

test('in a replay, no analysis and no script shows what the later bars are', async () => {
  const stage = await OwnStage.open({ timeMs: SATURDAY_MS })
  // A factor of 1 leaves the first page's prices as they are.
  const pages = await Promise.all([1, 1.4].map((factor) => openWithEverything(stage, factor)))
  const onBoth = <Value>(read: (page: Page) => Promise<Value>) => Promise.all(pages.map(read))
  // Makes sure that the fork took effect. With equal bars in both pages the comparison below would
  // prove nothing.
  const [one, other] = await onBoth((page) => page.evaluate(() => hostedChart.session.candles.at(-5)!.close))
  expect(other).not.toBe(one)

  for (const barsBeforeFork of [1, 30]) {
    await onBoth((page) => stepTo(page, barsBeforeFork))
    const differences = async () => {
      const [first, second] = await onBoth((page) => page.locator('.chart-container').screenshot())
      return countDifferences(pages[0]!, first!, second!)
    }
    // Polled, since the two pages finish drawing at different moments.
    await expect.poll(differences, { interval: 500 }).toBe(0)
  }
})

async function openWithEverything(stage: OwnStage, laterPriceFactor: number): Promise<Page> {
  // The function is sent to the page as text and cannot see this module's constants, so the time
  // and the factor go along as an argument.
  const prepare = (page: Page) => page.addInitScript(scaleLaterBars, { fromMs: FORK_MS, factor: laterPriceFactor })
  const scripts = { 'Every output': EVERY_OVERLAY_OUTPUT }
  const page = await openWithScripts(await stage.registerAccount(), scripts, { prepare }, stage.openProduct.bind(stage))
  await page.evaluate(() =>
    workspaceState().setCurrentSymbol({ code: '600519', market: 'SH', type: 'stock', name: '' }),
  )
  await waitForSeries(page, { code: '600519' })
  await showTimeframe(page, '1d')
  await addAnalyses(page, ...ADVANCED_INDICATOR_CATALOG.map(({ type }) => type))
  await waitForResults(page)
  return page
}

async function stepTo(page: Page, barsBeforeFork: number): Promise<void> {
  await page.evaluate(
    ({ forkMs, bars }) => {
      const { replayMode, setReplayMode, setReplayIndex } = workspaceState()
      if (!replayMode) setReplayMode(true)
      // Counts back from the first bar at or after the fork: if that is bar 500, 30 bars before it
      // gives 470.
      setReplayIndex(hostedChart.session.candles.findIndex(({ time }) => time >= forkMs) - bars)
    },
    { forkMs: FORK_MS, bars: barsBeforeFork },
  )
  // This note shows that the page has taken up the replay. Without it, results from before the
  // step could pass for new ones.
  await page.getByText('Not for this timeframe or a replay').waitFor()
  await waitForResults(page)
}

/** Two charts that show nothing yet would be equal too. */
async function waitForResults(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const chart = hostedChart.controller.getContext()
    const results = [chart.smcResult, chart.mainForceResult, chart.chanlunResult, chart.patternOverlay]
    const lists = [chart.divergenceRecords, chart.scriptTables]
    // The index confirmation needs the reference index's bars as well, so it is awaited besides
    // the result itself.
    return results.every(Boolean) && lists.every(({ length }) => length > 0) && chart.dowTheoryResult?.indexConfirmation
  })
}

/** An init script. It changes every reply that holds bars, those of Dow theory's reference index too. */
function scaleLaterBars({ fromMs, factor }: { fromMs: number; factor: number }): void {
  function scale(reply: { bars?: Record<string, number>[] } | null) {
    for (const bar of Array.isArray(reply?.bars) ? reply.bars : []) {
      // All four prices get the same factor, so a bar keeps its shape: with 1.4, a close of 10
      // becomes 14. Earlier bars stay untouched.
      if (bar['start_ms']! >= fromMs) for (const field of ['open', 'high', 'low', 'close']) bar[field]! *= factor
    }
    return reply
  }
  // Keeps hold of the built-in function, which the replacement would otherwise call itself for
  // without end.
  const parse = JSON.parse.bind(JSON)
  JSON.parse = (text, reviver) => scale(parse(text, reviver))
  // The built-in json() does not go through JSON.parse, so it is led there to have its bars scaled
  // too.
  Response.prototype.json = async function (this: Response) {
    return JSON.parse(await this.text())
  }
}
