/*
 * Measures what training adds to the chart, in two comparisons that each set the work with
 * training beside similar work without it. The first pans a chart that carries a plan and trade
 * marks beside a bare one; the second opens a review beside merely feeding and drawing its bars.
 * All steps run in order as the module loads, and both comparisons share the same bars, played
 * rounds and bare chart. The second replaces the bare chart's candles, so it has to follow the
 * first.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { HostedChartContext, type HostedChart } from '#chart/host/HostedChart.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun, createTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { attachDrillFeed, detachDrillFeed } from './feed/externalChartFeed.ts'
import { PlanLines, type PlanLine } from './plan/PlanLines.tsx'
import { TrainingTradeOverlay } from './plan/TrainingTradeOverlay.tsx'
import { aggregateBarsToTimeframe } from './session/barBuckets.ts'
import { exitDrillReview, REVIEW_CHART_ID, startDrillReview } from './review/drillReviewSession.ts'

// Awaited first, so that loading texts does not fall into the rendering or the measured time.
await startLocaleCatalogLoad()

const ROUNDS = 100
const BARS_PER_ROUND = 10
const QUARTER_MS = 15 * 60_000
const stock: StockInfo = { code: '600000', name: 'Stock', market: 'SH', type: 'stock' }
/**
 * One bar more than there are steps: 100 rounds of 10 steps make 1000 moves, which need 1001 bars
 * counting the one where the first round begins.
 */
const bars = generateBars({ count: ROUNDS * BARS_PER_ROUND + 1, intervalMs: QUARTER_MS, price: 100, tickSize: 0.01 })
/**
 * Has to stand below `stock` and `bars`, which the function reads as soon as it is called.
 */
const runs = playRounds()

/**
 * Both get the same bars, size and position, so that the plan and the marks are the only
 * difference.
 */
const [bare, traded] = [openPanningChart(), openPanningChart()]
showPlan(traded.host)
await compareSpeed({
  name: `a pan step over ${bars.length} bars with a plan and ${2 * ROUNDS} marks, beside one without`,
  goal: 1.3,
  subject: traded.panStep,
  baseline: bare.panStep,
})

// What the service would add later is not part of it.
globalThis.fetch = () => new Promise(() => {})
/**
 * Built once, outside the measured functions, so that summarizing the rounds is not part of the
 * time.
 */
const review = reviewOf(runs)
await compareSpeed({
  name: `opening the review of ${ROUNDS} rounds, beside showing its bars`,
  goal: 2,
  // Leaving the review at the end lets each run open it anew. The throw keeps a review that did
  // not open from passing as a fast one.
  subject: () => {
    if (!startDrillReview({ review, mode: 'static' })) throw new Error('no review')
    bare.showSession()
    exitDrillReview()
  },
  // Joining the bars into days is measured here too. `showSession` is called on both sides, so
  // drawing the candles weighs on both, and detaching clears the chart for the next run.
  baseline: () => {
    const candles = aggregateBarsToTimeframe(bars, '1d')
    const fed = { symbol: stock, timeframe: '1d', candles, cursorIndex: candles.length - 1 }
    if (!attachDrillFeed(REVIEW_CHART_ID, fed, { replays: false })) throw new Error('no chart')
    bare.showSession()
    detachDrillFeed(REVIEW_CHART_ID)
  },
})

/** Each round buys at its first bar and sells at its last. */
function playRounds(): TrainingRun[] {
  const source = { symbol: stock, timeframe: '15m', candles: bars, dataRevision: '1', adjust: 'none' }
  const played: TrainingRun[] = []
  let run: TrainingRun | null = createTrainingRun('run', 'ada', source, 0)
  // Reads the sequence from the current run each time, because every command replaces `run` and
  // the next one has to name the sequence that it expects.
  const apply = (action: Partial<DrillCommand>) => {
    const { sequence } = run!
    const command = { ...action, id: `${sequence}`, expectedSequence: sequence } as DrillCommand
    run = applyTrainingCommand(run!, command).run
  }
  // Also ends early if the run cannot be continued, so there may be fewer than `ROUNDS` results.
  while (run && played.length < ROUNDS) {
    // Prices in a plan are whole numbers, scaled by the source. With a scale of 100, a close of
    // 100.37 becomes 10037.
    const entryCents = Math.round(bars[run.cursor]!.close * run.source.priceScale)
    apply({ type: 'set_plan', plan: { side: 'long', entryCents, stopCents: 0, targetCents: 0, entryMode: 'market' } })
    for (let bar = 0; bar < BARS_PER_ROUND; bar++) apply({ type: 'advance' })
    apply({ type: 'finish' })
    played.push(run)
    // Carries the finished run on into the next round, so the rounds follow one another over the
    // same bars.
    run = continueTrainingRun(run, run.source)
  }
  return played
}

function reviewOf(played: readonly TrainingRun[]): DrillReview {
  // The last round stands for the run as a whole. Its source is left out, because the review
  // carries the bars and the price scale itself, while the start index is put back below.
  const { source, startIndex, ...run } = played.at(-1)!
  const records = played.map((round, index) => ({
    ...summarizeTrainingRound(round, []),
    roundNo: index + 1,
    plan: round.plan,
    events: round.events,
  }))
  return {
    id: 'review',
    status: 'finished',
    questionNo: 1,
    official: false,
    market: 'SH',
    symbol: { ...stock, market: 'SH' },
    timeframe: '15m',
    adjust: 'none',
    priceScale: source.priceScale,
    startIndex: 0,
    bars: { from: 0, items: bars },
    run: { ...run, startIndex },
    futureBars: [],
    records,
    finishedAt: 0,
    durationMs: 0,
  }
}

function openPanningChart() {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `position: relative; width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const controller = new ChartController({ container, theme: CLASSIC_DARK_THEME, showVolume: true })
  controller.setSymbol('600000', 'Stock', 'SH', 'stock')
  controller.setTimeframe('15m')
  controller.setCandles(bars)
  const { viewport, renderPipeline } = controller.getContext()
  // Begins at the newest bar, with the candle width set to 1, so that many bars are in view.
  viewport.setRightEdgeWithCandleWidth(bars.length - 1, 1)
  let steps = 0
  const panStep = () => {
    // Fifty steps one way and fifty back cancel out, so the view stays near its start however many
    // steps are measured.
    viewport.pan(steps++ % 100 < 50 ? 2 : -2)
    renderPipeline.renderSync()
  }
  // Nothing here ties a chart to the review's session, so its candles are handed to this chart and
  // drawn at once.
  const showSession = () => {
    controller.setCandles(useAppStore.getState().getChartSession(REVIEW_CHART_ID).candles)
    renderPipeline.renderSync()
  }
  // Holds just the controller and the container, which the cast hides from the type check. An
  // overlay that comes to need more of the host has to be given it here.
  return { panStep, showSession, host: { controller, container } as unknown as HostedChart }
}

function showPlan(host: HostedChart): void {
  const run = runs.at(-1)!
  // Takes a share of the last close and scales it: for a close of 100 and a scale of 100, 0.99
  // gives 9900.
  const cents = (ofClose: number) => Math.round(bars.at(-1)!.close * run.source.priceScale * ofClose)
  const line = (key: 'entry' | 'stop' | 'target', ofClose: number): PlanLine => ({
    key,
    cents: cents(ofClose),
    tone: key,
    name: key,
    detail: '',
    isWaiting: true,
    isEditable: true,
  })
  const layer = host.container.appendChild(document.createElement('div'))
  // React would otherwise render later, and the first pan steps could be measured without the plan
  // and the marks.
  flushSync(() =>
    createRoot(layer).render(
      <HostedChartContext value={host}>
        <PlanLines
          lines={[line('entry', 1), line('stop', 0.99), line('target', 1.01)]}
          zones={[
            { tone: 'target', fromCents: cents(1), toCents: cents(1.01) },
            { tone: 'stop', fromCents: cents(1), toCents: cents(0.99) },
          ]}
          priceScale={run.source.priceScale}
          heightsRef={{ current: new Map() }}
        />
        <TrainingTradeOverlay run={run} pastRuns={runs.slice(0, -1)} />
      </HostedChartContext>,
    ),
  )
}
