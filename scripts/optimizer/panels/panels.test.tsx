import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult, WalkForwardWindowResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { OptimizerResultsPanel } from './OptimizerResultsPanel.tsx'
import { WalkForwardPanel } from './WalkForwardPanel.tsx'

const LENGTH = { title: 'Length', min: 5, max: 10, step: 5, isWhole: true, minval: 1, maxval: 100 }
const figures = (totalReturnPct: number, sharpeRatio: number) =>
  ({ totalReturnPct, sharpeRatio, winRate: 55, maxDrawdownPct: 8, totalTrades: 30 }) as BacktestStatistics
const rows = [
  { params: { Length: 5 }, ...figures(12, 1.5) },
  { params: { Length: 10 }, ...figures(-4, 0.25) },
]
const sweep = { paramRanges: [LENGTH], rows } as Partial<Sweep> as Sweep

beforeEach(() => speak('en'))

const labelled = () =>
  [...document.querySelectorAll('.optimizer-figure')].map(({ children }) =>
    [...children].map(({ textContent }) => textContent).join(' '),
  )

test('each combination shows its own figures in their columns, and the best one is written into the script', async () => {
  const [onSort, onApply] = [vi.fn<(key: string) => void>(), vi.fn<(params: object) => void>()]
  await render(
    <OptimizerResultsPanel
      sortedResults={rows}
      bestResult={rows[0]}
      sortKey="totalReturnPct"
      sortAsc={false}
      sweep={sweep}
      resultCurrent
      walkForward={undefined}
      onSort={onSort}
      onApplyBestParams={onApply}
      onAsked={() => {}}
    />,
  )
  const shown = () => ({ best: labelled(), rows: figuresIn(page.getByRole('table').element()) })
  await expect.poll(shown).toEqual({
    best: ['Return +12.00%', 'Sharpe 1.50', 'Win rate 55.0%', 'Trades 30'],
    rows: [
      '# Length Return Win rate Drawdown Sharpe Trades',
      '1 5 +12.00% 55.0% 8.00% 1.50 30',
      '2 10 −4.00% 55.0% 8.00% 0.25 30',
    ],
  })
  for (const name of ['Return', 'Win rate', 'Drawdown', 'Sharpe', 'Trades']) {
    await page.getByRole('button', { name: `Sort by ${name}` }).click()
  }
  await page.getByRole('button', { name: 'Apply' }).click()
  expect({ sorts: onSort.mock.calls.flat(), applied: onApply.mock.calls }).toEqual({
    sorts: ['totalReturnPct', 'winRate', 'maxDrawdownPct', 'sharpeRatio', 'totalTrades'],
    applied: [[{ Length: 5 }]],
  })
})

test('the check on unseen bars keeps its figures apart from those of the bars that chose the values', async () => {
  const window: Partial<WalkForwardWindowResult> = {
    bestParams: { Length: 5 },
    inSampleMetrics: figures(12, 1.5),
    outOfSampleMetrics: figures(-4, 0.25),
    outOfSampleTrades: 30,
    sharpDecay: 0.83,
  }
  const result: Partial<WalkForwardResult> = {
    windows: [window as WalkForwardWindowResult],
    aggregatedOOSMetrics: figures(-4, 0.25),
    avgSharpeDecay: 0.5,
    consistencyScore: 61,
    paramStability: 72,
    efficiencyRatio: 0.4,
  }
  await render(<WalkForwardPanel sweep={sweep} result={result as WalkForwardResult} resultCurrent onAsked={() => {}} />)
  const shown = () => ({ figures: labelled(), windows: figuresIn(page.getByRole('table').element()) })
  await expect.poll(shown).toEqual({
    figures: [
      'Consistency 61/100',
      'Stability of values 72/100',
      'Efficiency 0.40',
      'Mean Sharpe decay 50.0%',
      'Return −4.00%',
      'Sharpe 0.25',
      'Win rate 55.0%',
      'Max drawdown 8.00%',
      'Trades 30',
    ],
    windows: [
      '# Best values in sample (IS) IS return OOS return IS Sharpe OOS Sharpe Decay',
      '1 Length=5 +12.00% −4.00% 1.50 0.25 83.0%',
    ],
  })
})
