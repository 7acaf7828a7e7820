/*
 * Measures how long the trade list takes to open with 10,000 trades compared with 100, and reports
 * the ratio of the two medians. Sample reports are built once, then each opening mounts TradesView
 * in a fresh root inside a box of fixed height, stops the clock after layout and unmounts it
 * again.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { buildTradeMarkerShapes } from '#scripts/backtest/tradeMarkers.ts'
import '#scripts/report/report.css'
import { reportFormatFor } from '#scripts/report/reportFormat.ts'
import { sampleReport } from '#scripts/report/sampleReport.testing.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { TradesView } from './TradesView.tsx'

const OPENINGS = 30
const ORDERS = 'strategy.entry("E", bar_index % 2 == 0 ? strategy.long : strategy.short, qty=1)'

await speak('en')
const box = document.body.appendChild(document.createElement('div'))
box.style.height = '300px'

/**
 * One bar more than trades, since the orders switch sides from bar to bar and a trade needs a
 * later bar to close on.
 */
const reportWith = (tradeCount: number) =>
  sampleReport({
    closes: Array.from({ length: tradeCount + 1 }, (_, bar) => 100 + (bar % 7)),
    orders: ORDERS,
    config: { initialCapital: 1e6 },
  })

/** The measure ends with the layout of the rows in view. */
async function timeOpenings(nextResult: () => BacktestReport): Promise<number> {
  const times: number[] = []
  for (let i = 0; i < OPENINGS; i++) {
    const result = nextResult()
    const format = reportFormatFor(result.symbol, result.timeframe)
    // A run is drawn on the chart before its report is shown.
    buildTradeMarkerShapes(result, 0)
    const root = createRoot(box)
    await new Promise(requestAnimationFrame)
    const startMs = performance.now()
    flushSync(() =>
      root.render(
        <TradesView
          result={result}
          viewStartIndex={0}
          viewEndIndex={result.equity.length - 1}
          displayMode="percent"
          format={format}
        />,
      ),
    )
    // Asking for the box forces the browser to lay out the rows now, within the measured time.
    box.getBoundingClientRect()
    times.push(performance.now() - startMs)
    if (!box.querySelector('tr[tabindex]')) throw new Error('The list shows no trade')
    root.unmount()
  }
  return median(times)
}

const [long, short] = [reportWith(10_000), reportWith(100)]
// A warm-up whose result is dropped, so that the first measured case does not pay for code that
// has not run yet.
await timeOpenings(() => short)
// TradesView keeps its rows by the identity of the result. A copy therefore has them grouped anew,
// while the same object finds them from the second opening on.
for (const [when, take] of [
  ['for a new run', (result: BacktestReport) => ({ ...result })],
  ['again', (result: BacktestReport) => result],
] as const) {
  const [longMs, shortMs] = [await timeOpenings(() => take(long)), await timeOpenings(() => take(short))]
  reportFigure({
    name: `opening 10,000 trades ${when}, against 100 (${longMs.toFixed(1)} ms against ${shortMs.toFixed(1)} ms)`,
    value: longMs / shortMs,
    goal: 1.5,
    unit: '×',
  })
}
