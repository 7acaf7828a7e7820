/*
 * Renders the optimizer's panels in a real browser and compares the text that a user would see,
 * mostly as whole lists, so that a figure in the wrong column or under the wrong label fails.
 * Fixtures hold just the fields that the panels need and are cast to the full types. Callbacks are
 * mocks where a test checks what a panel reports, and empty functions elsewhere. Most expectations
 * are polled or retried, since the page may settle after the render.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { closeAskAiMenu, getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { BacktestStatistics } from '#pine/backtest/BacktestResult.ts'
import { readParamRows, type ParamRow } from '#scripts/optimizer/inputs/paramRows.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import { subjectOf } from '#scripts/optimizer/sweepSubject.testing.ts'
import type { WalkForwardResult, WalkForwardWindowResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { OptimizerParamPanel } from './OptimizerParamPanel.tsx'
import { OptimizerResultsPanel } from './OptimizerResultsPanel.tsx'
import { WalkForwardPanel } from './WalkForwardPanel.tsx'

/**
 * From 5 to 10 in steps of 5 gives two values, the same two that `rows` holds. `minval` and
 * `maxval` are the limits set by the script, kept apart from the range to try.
 */
const LENGTH = { title: 'Length', min: 5, max: 10, step: 5, isWhole: true, minval: 1, maxval: 100 }
const figures = (totalReturnPct: number, sharpeRatio: number) =>
  ({ totalReturnPct, sharpeRatio, winRate: 55, maxDrawdownPct: 8, totalTrades: 30 }) as BacktestStatistics
/**
 * Already in descending order of return, as the panel does not sort. The returns differ in sign,
 * so both signs are covered by the expected text.
 */
const rows = [
  { params: { Length: 5 }, ...figures(12, 1.5) },
  { params: { Length: 10 }, ...figures(-4, 0.25) },
]
/**
 * Has neither subject nor notices; tests that need them spread this object and add their own.
 */
const sweep = { paramRanges: [LENGTH], rows } as Partial<Sweep> as Sweep

// The expected texts below are English, so the language is set before each test.
beforeEach(() => speak('en'))

/**
 * Joins the direct children of each figure with a space, giving `Return +12.00%`. Text nested
 * inside one child stays together, which is why a score reads `61/100`.
 */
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
      isBusy={false}
      walkForward={undefined}
      onSort={onSort}
      onApplyBestParams={onApply}
      onAsked={() => {}}
    />,
  )
  // Both parts are read in one function, so each poll compares a fresh snapshot of the figures and
  // the table together.
  const shown = () => ({ best: labelled(), rows: figuresIn(page.getByRole('table').element()) })
  await expect.poll(shown).toEqual({
    best: ['Return +12.00%', 'Sharpe 1.50', 'Win rate 55.0%', 'Trades 30'],
    rows: [
      '# Length Return Win rate Drawdown Sharpe Trades',
      '1 5 +12.00% 55.0% 8.00% 1.50 30',
      '2 10 −4.00% 55.0% 8.00% 0.25 30',
    ],
  })
  // Clicks the metrics in column order, so the recorded keys must come out in that same order.
  // `sortKey` never changes here, because the mock does not feed a new one back.
  for (const name of ['Return', 'Win rate', 'Drawdown', 'Sharpe', 'Trades']) {
    await page.getByRole('button', { name: `Sort by ${name}` }).click()
  }
  await page.getByRole('button', { name: 'Apply' }).click()
  // `flat` lists the arguments of all calls, so a handler that passed anything beyond the key
  // would fail as well. The applied value is the `params` object alone, without the metrics of the
  // row.
  expect({ sorts: onSort.mock.calls.flat(), applied: onApply.mock.calls }).toEqual({
    sorts: ['totalReturnPct', 'winRate', 'maxDrawdownPct', 'sharpeRatio', 'totalTrades'],
    applied: [[{ Length: 5 }]],
  })
})

test('the check on unseen bars keeps its figures apart from those of the bars that chose the values', async () => {
  // The two parts of a window get opposite returns and different ratios, so columns that mixed
  // them up would show. The windows differ from each other in `Length` alone.
  const windowOf = (length: number): Partial<WalkForwardWindowResult> => ({
    bestParams: { Length: length },
    inSampleMetrics: figures(12, 1.5),
    outOfSampleMetrics: figures(-4, 0.25),
    outOfSampleTrades: 30,
    sharpDecay: 0.83,
  })
  // The mean decay of 0.5 differs from the 0.83 of each window, which shows that the panel prints
  // the given mean rather than working one out from the rows. The scores 61 and 72 fall on either
  // side of the limit for a good one.
  const result: Partial<WalkForwardResult> = {
    windows: [windowOf(5), windowOf(10)] as WalkForwardWindowResult[],
    aggregatedOOSMetrics: figures(-4, 0.25),
    avgSharpeDecay: 0.5,
    consistencyScore: 61,
    paramStability: 72,
    efficiencyRatio: 0.4,
  }
  const asked = { ...sweep, subject: subjectOf('plot(close)'), notices: [] }
  await render(
    <WalkForwardPanel
      sweep={asked}
      result={result as WalkForwardResult}
      resultCurrent
      isBusy={false}
      onAsked={() => {}}
    />,
  )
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
      '2 Length=10 +12.00% −4.00% 1.50 0.25 83.0%',
    ],
  })
  // The last window's values are those that would be traded next.
  await page.getByRole('button', { name: /Ask AI/ }).click()
  // Has to be read before the menu is closed on the next line. The state is reached through a
  // module function and not through the rendered panel, so closing it keeps it from reaching the
  // next test.
  const { values } = getAskAiMenuState()!
  closeAskAiMenu()
  // The question has its own number format: the in-sample return carries no plus sign, and the
  // decay has two decimals where the panel shows `50.0%`.
  expect(values).toMatchObject({
    best: 'Length=10',
    samples: 'IS return 12.00%, OOS return −4.00%, Mean Sharpe decay 50.00%, Consistency 61/100',
  })
})

test('the names of the inputs keep the width that they were given', async () => {
  const panel = (
    <OptimizerParamPanel
      parsed
      paramRanges={[LENGTH]}
      selectedParams={new Set()}
      isOptimizing={false}
      optimizationProgress={0}
      runSummary={undefined}
      onParse={() => {}}
      onOptimize={() => {}}
      onCancel={() => {}}
      onRangeChange={() => {}}
      onToggleParam={() => {}}
    />
  )
  // The first panel is removed and a second one mounted below, so the width can survive only if it
  // is kept outside the component.
  const { unmount } = await render(panel)
  // A locator looks the element up at each use, so the same one also finds the separator of the
  // second panel.
  const handle = page.getByRole('separator')
  ;(handle.element() as HTMLElement).focus()
  // Two steps right and one left leave one step to the right: 240, 250, 260, 250. A press that was
  // lost or ignored its direction would end elsewhere.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowLeft}')
  await unmount()
  await render(panel)
  await expect.element(handle).toHaveAttribute('aria-valuenow', '250')
  // A double click returns to the default of 240, which also leaves no changed width behind for
  // later tests.
  await handle.dblClick()
  await expect.element(handle).toHaveAttribute('aria-valuenow', '240')
})

test('each field changes the range of its own input, and the last run tells how it went', async () => {
  // `Slow` has a default of 20 above its own `maxval` of 15, and the render below sets its `max`
  // to 20 as well, which brings up the message about the limit. `Filter` is a boolean, so its
  // options are listed instead of a range.
  const declared = ['input.int(10, "Fast")', 'input.int(20, "Slow", maxval=15)', 'input.bool(true, "Filter")']
  const paramRanges = readParamRows(`strategy("x")\n${declared.map((call, at) => `v${at} = ${call}`).join('\n')}`)!
  const [onRangeChange, onToggleParam] = [vi.fn<(rows: ParamRow[]) => void>(), vi.fn<(title: string) => void>()]
  // The counts add up: 1195 + 3 + 2 = 1200 done out of 1500, which fits a run that was cancelled.
  const counts = { done: 1200, total: 1500, succeeded: 1195, noSignal: 3, failed: 2 }
  const summary = { ...counts, firstError: 'Broke', cancelled: true, notStrategy: false }
  await render(
    <OptimizerParamPanel
      parsed
      paramRanges={paramRanges.with(1, { ...paramRanges[1]!, max: 20 } as ParamRow)}
      selectedParams={new Set(['Slow'])}
      isOptimizing={false}
      optimizationProgress={0}
      runSummary={summary}
      onParse={() => {}}
      onOptimize={() => {}}
      onCancel={() => {}}
      {...{ onRangeChange, onToggleParam }}
    />,
  )
  // Fills 7, 8 and 9 into the three fields. The `paramRanges` prop stays the same throughout, so
  // each change is reported against the original row and is checked for its one field.
  for (const [index, edge] of ['from', 'to', 'step'].entries()) {
    await page.getByRole('spinbutton', { name: `Slow: ${edge}` }).fill(String(index + 7))
  }
  await page.getByRole('checkbox', { name: 'Vary Filter' }).click()
  // The callback receives the whole list of rows, and index 1 is `Slow`.
  expect(onRangeChange.mock.calls.map(([rows]) => rows[1])).toMatchObject([{ min: 7 }, { max: 8 }, { step: 9 }])
  expect(onToggleParam.mock.calls).toEqual([['Filter']])
  // `querySelectorAll` returns matches in document order whatever the order of the selectors, so
  // the expected list also fixes where each message stands on the page.
  const texts = [...document.querySelectorAll('[role="alert"], .optimizer-params__options, .optimizer__run p')]
  expect(texts.map(({ textContent }) => textContent)).toEqual([
    'The script allows no more than 15',
    'All 2 options: false / true',
    'Correct the marked range',
    'Stopped after 1,200 of 1,500 · 3 without trades · 2 failed',
    'First error: Broke',
  ])
})

test('results of an older script or chart say so, and no question is asked about them', async () => {
  // The sweep itself is complete; `resultCurrent` being false is what makes the panel treat it as
  // outdated.
  const outdated = { ...sweep, subject: subjectOf('plot(close)'), notices: [] }
  await render(
    <OptimizerResultsPanel
      sortedResults={rows}
      bestResult={rows[0]}
      sortKey="totalReturnPct"
      sortAsc={false}
      sweep={outdated}
      resultCurrent={false}
      isBusy={false}
      walkForward={undefined}
      onSort={() => {}}
      onApplyBestParams={() => {}}
      onAsked={() => {}}
    />,
  )
  await expect.element(page.getByText('Optimize again to update them')).toBeVisible()
  await expect.element(page.getByRole('button', { name: /Ask AI/ })).toBeDisabled()
})
