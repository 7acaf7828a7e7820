/*
 * Renders the backtest report in a real browser and checks what a reader sees and what the page is
 * told. Most tests build a report from a few closing prices and a short script, so that each
 * expected figure can be worked out by hand. The report then goes through show, and the assertions
 * read its text, the script store, the event bus or the calls made on the canvas. The console and
 * the report of an indicator are rendered on their own. Workspace, language, symbol and timeframe
 * are set anew before each test, as the report and the stores depend on them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { closeAskAiMenu, getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { ScriptConsole } from '#scripts/studio/log/ScriptLog.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { BacktestReportView } from './BacktestReportView.tsx'
import { IndicatorRunReport } from './indicator/IndicatorRunReport.tsx'
import { holding, sampleReport, SHARE } from './sampleReport.testing.ts'

/** Trades of +20 and −30, and a position that stays open. */
const twoTrades = () =>
  sampleReport({ closes: [10, 11, 12, 12, 10, 9, 9, 9], orders: holding(10, [0, 2], [3, 5], [6]) })

// The workspace is opened first, and the symbol and timeframe are set on top of it. The expected
// texts are English, so the language is fixed as well.
beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  useAppStore.setState({ currentSymbol: SHARE, timeframe: '1d' })
})

/** The report is as wide as three columns need, and scaled down into the test's window. */
function show(result: BacktestReport, width = 1000) {
  // The box is laid out at its full width and only drawn at 0.4 of it, so the report chooses its
  // layout by the width given and not by the size on the screen.
  return render(
    <div style={{ display: 'flex', width, height: 320, scale: 0.4, transformOrigin: '0 0' }}>
      <BacktestReportView result={result} isRunning={false} isOutdated={false} console={null} logCount={0} />
    </div>,
  )
}

/**
 * What eventBus.on returns ends the subscription, so handing it to onTestFinished keeps a listener
 * from hearing later tests.
 */
function listenTo(name: 'chart:scrollToBar' | 'chart:set-range') {
  const heard = vi.fn<(payload: unknown) => void>()
  onTestFinished(eventBus.on(name, heard))
  return heard
}

/**
 * A function, since the locator is wanted afresh in each test, after its report is rendered.
 */
const summary = () => page.getByRole('region', { name: 'Result' })

test('custom dates narrow the whole report, and dates that make no window leave it alone', async () => {
  const setRange = listenTo('chart:set-range')
  // The dates are stored while the range is still "all", so the first figures cover the whole run:
  // 1000 + 20 - 30 = 990.
  useScriptStore.getState().setBacktestWindow('all', { start: '2024-01-01', end: '2024-01-08' })
  await show(twoTrades())
  await expect.element(summary()).toHaveTextContent('Capital ¥1,000 → Equity ¥990')

  await page.getByRole('button', { name: 'Custom' }).click()
  // The chart gets whole days in the exchange's time zone: from the first midnight to the last
  // millisecond of the end day.
  expect(setRange).toHaveBeenCalledWith({
    chartIndex: 0,
    startTime: Date.parse('2024-01-01T00:00+08:00'),
    endTime: Date.parse('2024-01-08T23:59:59.999+08:00'),
  })
  await page.getByLabelText('Start date').fill('2024-01-04')
  // By 4 January the first trade has already brought its 20, so the narrowed report starts from
  // 1,020 and not from the initial capital.
  await expect.element(summary()).toHaveTextContent('Start ¥1,020 → End ¥990')
  await expect.element(page.getByRole('tab', { name: 'Trades 1' })).toBeVisible()
  // Only the second trade closes within the dates. The row is looked for after the tab's count has
  // changed, as it would still be there before.
  await expect.element(page.getByRole('row', { name: 'Trade 1' })).not.toBeInTheDocument()

  // An end before the start of 4 January makes no window. The field keeps what was typed, but the
  // store must go on holding the last valid end.
  await page.getByLabelText('End date').fill('2024-01-02')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Enter a start on or before the end')
  await page.getByLabelText('End date').fill('2024-01-03')
  // Waits until the field has taken the second invalid date, so that the store is not read too
  // early.
  await expect.element(page.getByLabelText('End date')).toHaveValue('2024-01-03')
  expect(useScriptStore.getState().backtestComputeEndDate).toBe('2024-01-08')
})

test('amounts take the place of percentages, and each direction, month and size of return has its own figures', async () => {
  // The short sells 10 at 12 on bar 3 and buys them back at 9 on bar 5, which earns 30. With the
  // long trade's 20 that makes the 50 expected below.
  const short = [
    'if bar_index == 3\n    strategy.entry("S", strategy.short, qty=10)',
    'if bar_index == 5\n    strategy.close("S")',
  ]
  const orders = [holding(10, [0, 2]), ...short].join('\n')
  await show(sampleReport({ closes: [10, 11, 12, 12, 10, 9, 9, 9], orders }))
  await page.getByRole('radio', { name: '¥' }).click()
  await expect.element(summary()).toHaveTextContent('+¥50')
  await expect.element(page.getByRole('row', { name: 'Trade 2, show' })).toHaveTextContent('+¥30')

  // Reads the children of the first element that matches, so each selector has to lead to the
  // wanted row first.
  const textsIn = (row: string) => [...document.querySelector(row)!.children].map(({ textContent }) => textContent)
  await page.getByRole('tab', { name: 'Statistics' }).click()
  // The average win is (20 + 30) / 2 = 25. In percent the long trade made 2 / 10 = 20 and the
  // short 3 / 12 = 25, hence 22.50. A cell holds amount and percentage, whose texts run together
  // here.
  expect({ heads: textsIn('.report-stats thead tr'), wins: textsIn('.report-stats tbody tr:nth-child(7)') }).toEqual({
    heads: ['Metric', 'All', 'Long', 'Short'],
    wins: ['Average win', '25.00 CNY22.50%', '20.00 CNY20.00%', '30.00 CNY25.00%'],
  })
  await page.getByRole('tab', { name: 'Monthly' }).click()
  const months = textsIn('.report-heatmap tbody tr')
  // The year, January and February come first, and the year's total last. A month without bars
  // shows a dash, not a zero.
  expect([...months.slice(0, 3), months.at(-1)]).toEqual(['2024', '5.0', '—', '5.0%'])
  await page.getByRole('tab', { name: 'Distribution' }).click()
  // The long trade's return is exactly 20%, so this also checks that the bound belongs to the top
  // group.
  expect(textsIn('.report-distribution__row')).toEqual(['≥+20%', '', '100%', '2'])
})

test('a finished report and the settings of the next run stay as they are when the chart shows another timeframe', async () => {
  useScriptStore.getState().setBacktestWindow('3y')
  await show(twoTrades())
  await page.getByRole('button', { name: 'Custom' }).click()
  await page.getByLabelText('Start date').fill('2024-01-04')
  await page.getByLabelText('End date').fill('2024-01-08')
  await expect.element(summary()).toHaveTextContent('Start ¥1,020 → End ¥990')

  // The timeframe changes while the report is mounted. A report that took its dates or bars from
  // the chart's current state would change with it.
  useAppStore.setState({ timeframe: '1m' })
  await expect.element(page.getByRole('button', { name: 'Custom' })).toHaveAttribute('aria-pressed', 'true')
  await expect.element(summary()).toHaveTextContent('Start ¥1,020 → End ¥990')
  // The store is read last, as a reset on the change of timeframe would show up here.
  expect(useScriptStore.getState()).toMatchObject({
    backtestComputeRange: 'custom',
    backtestComputeStartDate: '2024-01-04',
  })
})

test('an addition counts as open only while its position is', async () => {
  const add = (bar: number) => `if bar_index == ${bar}\n    strategy.order("More", strategy.long, qty=1)`
  // The first position opens on bar 0, is added to on bar 1 and ends with close_all on bar 3. The
  // second opens on bar 4 and is added to on bar 5, and nothing closes it.
  const orders = [holding(1, [0], [4]), add(1), add(5), 'if bar_index == 3\n    strategy.close_all()'].join('\n')
  const report = sampleReport({ closes: [10, 11, 12, 12, 10, 9, 9, 9], orders })
  await show(report)
  await expect.element(page.getByRole('row', { name: 'Addition' })).not.toHaveTextContent('Still open')
  // The entry of bar 4 and the addition of bar 5 are both still open, so there are two such rows.
  expect(page.getByRole('row', { name: 'Open position' }).elements()).toHaveLength(2)
  for (const name of ['Addition', 'Open position']) {
    // Two rows share the name of the open position, so the first has to be picked.
    await page
      .getByRole('button', { name: `Show the fills of ${name}` })
      .first()
      .click()
  }
  // The last child of a fill tells its reason.
  const reasons = [...document.querySelectorAll('.report-trades__fill div > :last-child')]
  expect(reasons.map(({ textContent }) => textContent)).toEqual(['Addition', 'Not closed'])
})

test('trades that end as they began count as neither won nor lost, and a year goes from its first month to its last', async () => {
  // Bars 2 to 39 close at 11 and bar 40 at 12. The trades therefore make +10, 0 and +10, and the
  // last ends on 10 February, in a second month.
  const closes = [10, 11, ...Array<number>(38).fill(11), 12]
  await show(sampleReport({ closes, orders: holding(10, [0, 1], [2, 3], [39, 40]) }))
  // The flat trade counts among the 3 but not in the win rate, which is 2 of 2. Without a loss,
  // the profit factor has nothing to divide by and is shown as infinite.
  expect(figuresIn(summary().element()).slice(2, 5)).toEqual([
    'Win rate of 2 won or lost 100.0%',
    'Profit factor ∞',
    'Trades 2 won · 0 lost · 1 flat 3',
  ])
  await page.getByRole('tab', { name: 'Monthly' }).click()
  // February makes 10 on 1,010, which rounds to 1.0. The ten months after it have no bars, yet
  // keep their columns.
  expect(figuresIn(document.querySelector('.report-heatmap tbody')!)).toEqual(['2024 1.0 1.0 — — — — — — — — — — 2.0%'])
})

test('a tap on the equity curve shows its point until the next press elsewhere', async () => {
  const { container } = await show(twoTrades())
  const canvas = page.getByRole('img', { name: 'Equity curve' }).element()
  // The related target lies outside the canvas, which is what tells React that the pointer has
  // left it.
  const touch = (type: string, target: Element) =>
    target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: 'touch', relatedTarget: document.body }))
  // React makes its "leave" of an "out" that goes elsewhere.
  for (const type of ['pointerdown', 'pointerup', 'pointerout']) touch(type, canvas)
  await expect.poll(() => container.querySelector('.report-tip')).not.toBeNull()
  // Lifting the finger left the tip in place, and only a press outside the canvas takes it away.
  touch('pointerdown', document.body)
  await expect.poll(() => container.querySelector('.report-tip')).toBeNull()
})

test('the curves name their levels, days and deepest fall, colour each trade by its result, and tell of the point under the pointer', async () => {
  // Collects the texts and dots in the order in which the canvas is asked to draw them. Nothing of
  // them is painted, as the mocks replace the real methods.
  const drawn: string[] = []
  vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText').mockImplementation((text) => void drawn.push(text))
  // Needs a function of its own and not an arrow, since the colour is read from the context that
  // arc is called on.
  vi.spyOn(CanvasRenderingContext2D.prototype, 'arc').mockImplementation(function (this) {
    drawn.push(`dot ${this.fillStyle as string}`)
  })
  // The mocks sit on the prototype, which all canvases share, so they have to go when the test
  // ends.
  onTestFinished(() => void vi.restoreAllMocks())
  const { container } = await show(twoTrades())
  const theme = getComputedStyle(document.documentElement)
  // A canvas returns its fill style in a normalised form. Passing the theme's colour through one
  // makes it comparable with the recorded colour, however the theme spells it.
  const dotOf = (name: string) => {
    const pen = document.createElement('canvas').getContext('2d')!
    pen.fillStyle = theme.getPropertyValue(`--ks-ds-s-${name}`).trim()
    return `dot ${pen.fillStyle}`
  }
  await expect
    .poll(() => drawn.slice(-8))
    .toEqual(['−1%', '0%', '1%', '2%', '2024-01-01', '2024-01-08', dotOf('price-up-text'), dotOf('price-down-text')])

  const canvas = page.getByRole('img', { name: 'Equity curve' }).element()
  /** Presses from end to end of the curve, and returns what was told on the way. */
  async function pointEverywhere(): Promise<string[]> {
    // A set drops repeats and keeps the order of insertion, so many presses on one point leave one
    // entry, and the list still runs from left to right.
    const told = new Set<string>()
    // clientWidth takes no account of the scaling, but the rectangle does, so the presses go on
    // beyond the drawn right edge. They are dispatched on the canvas itself and reach it all the
    // same.
    for (let x = 50; x < canvas.clientWidth; x += 4) {
      const clientX = canvas.getBoundingClientRect().left + x
      canvas.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, clientX }))
      // React applies the update of a press in a microtask. Without this pause the tip would still
      // show the point before.
      await Promise.resolve()
      const tip = container.querySelector<HTMLElement>('.report-tip')!
      const side = tip.classList.contains('report-tip--left') ? 'left' : 'right'
      told.add(`${side}: ${tip.innerText.replaceAll(/\s+/g, ' ')}`)
    }
    return [...told]
  }
  // The tip changes sides halfway, which is why 4 January is told twice. A trade's tip joins the
  // plain one on the day of its exit: 2 / 10 = +20% for the first, and -3 / 12 = -25% for the
  // second.
  await expect
    .poll(pointEverywhere)
    .toEqual([
      'right: Return +0.00%',
      'right: Return +0.00% 2024-01-01',
      'right: Return +1.00% 2024-01-02',
      'right: Return +2.00% 2024-01-03',
      'right: Trade 1 Profit Total so far +2.00% Net P&L +¥20 Return +20.00% Held 2 bars 2024-01-03',
      'right: Return +2.00% 2024-01-04',
      'left: Return +2.00% 2024-01-04',
      'left: Return +0.00% 2024-01-05',
      'left: Return −1.00% 2024-01-06',
      'left: Trade 2 Loss Total so far −1.00% Net P&L −¥30 Return −25.00% Held 2 bars 2024-01-06',
      'left: Return −1.00% 2024-01-07',
      'left: Return −1.00% 2024-01-08',
    ])

  await page.getByRole('radio', { name: '¥' }).click()
  // The same four levels as before, now as equity on a capital of 1,000.
  await expect.poll(() => drawn.slice(-8, -4)).toEqual(['990', '1,000', '1,010', '1,020'])

  await page.getByRole('tab', { name: 'Drawdown' }).click()
  // The deepest fall is from 1,020 to 990: 30 / 1020 = 2.9%.
  await expect.poll(() => drawn.slice(-2)).toEqual(['0%', '−2.9%'])
})

test('a question about the result has the figures and the trades of the chosen dates alone', async () => {
  const symbol = { ...SHARE, instrumentId: 'cn.stock.sse.600519' }
  useScriptStore.getState().setBacktestWindow('all', { start: '2024-01-04', end: '2024-01-07' })
  useAppStore.setState({ currentSymbol: symbol })
  // No position stays open here, so the second trade is the only one that falls into the dates.
  const report = sampleReport({ closes: [10, 11, 12, 12, 10, 9, 9, 9], orders: holding(10, [0, 2], [3, 5]), symbol })
  await show(report)
  await page.getByRole('button', { name: 'Custom' }).click()
  await expect.element(summary()).toHaveTextContent('Start ¥1,020 → End ¥990')
  await summary().getByRole('button').click()
  // The state is read before the menu is closed.
  const { values, data } = getAskAiMenuState()!
  closeAskAiMenu()
  // Both percentages are 30 / 1020, as the chosen dates begin with an equity of 1,020. The trade
  // keeps its number 2 from the whole run although it is the only one left.
  expect({ values, data }).toMatchObject({
    values: { returnRate: '−2.94%', maxDrawdown: '2.94%', trades: '1' },
    data: {
      range: { effectiveFrom: '2024-01-04', effectiveTo: '2024-01-07', bars: 4 },
      trades: { total: 1, rows: [{ n: 2, entryPrice: 12, exitPrice: 9 }] },
    },
  })
})

test('a row takes the chart to its entry, and its button only shows the fills', async () => {
  const scrollToBar = listenTo('chart:scrollToBar')
  await show(twoTrades())
  await expect.element(page.getByRole('row', { name: 'Open position' })).toHaveTextContent('Still open')

  // The button lies within a row that moves the chart. Pressing Enter on it must show the fills
  // without the row acting as well.
  page.getByRole('button', { name: 'Show the fills of Trade 2' }).element().focus()
  await userEvent.keyboard('{Enter}')
  const exit = page.getByRole('row', { name: 'Trade 2, fill S' })
  await expect.element(exit).toHaveTextContent('2024-01-06 @9.00 × 10')
  // Checked once the fills are visible, so the key press has been dealt with by then.
  expect(scrollToBar).not.toHaveBeenCalled()

  await page.getByRole('row', { name: 'Trade 2, show' }).click()
  await exit.click()
  const { up, down } = readChartTheme()
  // The arrays must be of equal length, so these are the only two moves: the row leads to the
  // entry on bar 3, and the fill to the exit on bar 5.
  expect(scrollToBar.mock.calls.flat()).toMatchObject([
    { chartIndex: 0, time: Date.parse('2024-01-04T00:00+08:00'), flashDirection: 'bullish', flashColor: up },
    { time: Date.parse('2024-01-06T00:00+08:00'), flashDirection: 'bearish', flashColor: down },
  ])
})

test('the result names its figures and what was tested, and each fill tells why it was made', async () => {
  // The stop sells at 9.5 what was bought at 10, a loss of 5, and the limit sells at 12 what was
  // bought at 11, a gain of 10.
  const orders = [
    'if bar_index == 0 or bar_index == 3\n    strategy.entry("L", strategy.long, qty=10)',
    'strategy.exit("X", "L", limit=12, stop=9.5)',
  ].join('\n')
  await show(sampleReport({ closes: [10, 11, 12, 11, 10, 10], orders }))
  await expect.element(page.getByText('Lanchuan Spirits · Daily · 6 bars')).toBeVisible()
  // The gain of 10 over the loss of 5 gives the profit factor of 2, and the first loss takes 5 of
  // 1,000, a drawdown of 0.50%.
  expect(figuresIn(summary().element())).toEqual([
    'Profit +¥5',
    'Max drawdown 0.50%',
    'Win rate 50.0%',
    'Profit factor 2.00',
    'Trades 1 won · 1 lost 2',
    'Sharpe ratio 3.51',
    'Annualized 35.5%',
  ])
  for (const index of [1, 2]) {
    await page.getByRole('button', { name: `Show the fills of Trade ${index}`, exact: true }).click()
  }
  const fills = [...document.querySelectorAll<HTMLElement>('.report-trades__fill')]
  // Both exits are filled at the price of their order and not at the bar's close: bar 1 closes at
  // 11, yet the stop sells at 9.50.
  expect(fills.map(({ innerText }) => innerText.replaceAll(/\s+/g, ' ').trim())).toEqual([
    'Buy B 2024-01-01 @10.00 × 10 Signal',
    'Sell S 2024-01-02 @9.50 × 10 Stop loss',
    'Buy B 2024-01-04 @11.00 × 10 Signal',
    'Sell S 2024-01-05 @12.00 × 10 Take profit',
  ])
})

test('a long list scrolls to its last trade past an expanded row, with few rows mounted', async () => {
  // Each bar's entry reverses the position before it, so 501 bars make 500 closed trades and one
  // that stays open.
  const closes = Array.from({ length: 501 }, (_, bar) => 10 + (bar % 3))
  await show(
    sampleReport({ closes, orders: 'strategy.entry("E", bar_index % 2 == 0 ? strategy.long : strategy.short, 1)' }),
  )
  // The exact name is needed here, as Trade 2 is also the beginning of Trade 20 and Trade 200.
  await page.getByRole('button', { name: 'Show the fills of Trade 2', exact: true }).click()
  const scroller = document.querySelector('.report-trades')!
  // Measured with the row expanded. If the heights assumed for unmounted rows differed from the
  // real ones, the total would change on the way down, and the scroll would miss the end.
  const heightPx = scroller.scrollHeight
  scroller.scrollTop = heightPx
  await expect.element(page.getByRole('row', { name: 'Trade 500,' })).toBeInViewport()
  expect(scroller.scrollHeight).toBe(heightPx)
  expect(page.getByRole('row').elements().length).toBeLessThan(30)
})

test('a report that may know the future opens with a warning and gets no grade, also when narrow', async () => {
  await show({ ...twoTrades(), hasUnsafeLookahead: true }, 600)
  await expect.element(page.getByText('This script may read prices before they were known')).toBeVisible()
  // At this width the result is found as a tab panel, so the summary locator, which looks for a
  // region, is not used.
  const grade = page.getByRole('tabpanel', { name: 'Result' }).getByText('No grade')
  await grade.hover()
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('The script may read prices before they were known')
})

test('the console leaves out the levels that are switched off, and can be emptied', async () => {
  // Both entries are in the store before the console is rendered, one for each level.
  useScriptStore.getState().addOutputLog({ level: 'info', message: 'Began' }, { level: 'error', message: 'Broke' })
  await render(<ScriptConsole />)
  const log = page.getByRole('log')
  // The pattern fixes only the beginning of the button's name.
  await page.getByRole('button', { name: /^Info/ }).click()
  await expect.element(log).not.toHaveTextContent('Began')
  await expect.element(log).toHaveTextContent('Broke')
  await page.getByRole('button', { name: 'Clear log' }).click()
  await expect.element(page.getByText('Nothing logged yet')).toBeVisible()
})

test('a lost account is told above the report, and a lesser notice only behind its button', async () => {
  // The lesser notice comes first, so being shown above the report cannot depend on the position
  // in the list.
  const notices = [
    { kind: 'repairedBars', message: 'One bar repaired' },
    { kind: 'capitalLost', message: 'Nothing left' },
  ] as const
  // The constant is read-only, so the report gets a copy of the list.
  await show({ ...twoTrades(), notices: [...notices] })
  await expect.element(page.getByText('Nothing left')).toBeVisible()
  await expect.element(page.getByText('One bar repaired')).not.toBeInTheDocument()
})

test("the rules are the run's, whatever is set now", async () => {
  // The store now allows long trades only, while the report was made with both directions. The
  // dialog must take its text from the report.
  useScriptStore.setState({ tradeDirection: 'long_only' })
  await show(twoTrades())
  await page.getByRole('button', { name: 'Rules' }).click()
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Long and short')
})

test("an indicator's report counts what is drawn, and lists the latest values", async () => {
  // The first plot has values on bars 0 to 2 and none afterwards, so its latest value is that of
  // bar 2. The shape appears on bars 0 and 1, which makes two signals.
  const result = runScript(`indicator("Two")
plot(bar_index < 3 ? 0.0023 : na, "Early")
plot(close, "Hidden", display=display.none)
hline(1)
plotshape(bar_index < 2)`)
  await render(
    <div style={{ width: 1000 }}>
      <IndicatorRunReport result={result} console={null} logCount={0} />
    </div>,
  )
  await expect.element(summary()).toHaveTextContent('Plots and drawings2Shape signals2')
  // The locator accepts a single row only, so this also proves that the hidden plot and the line
  // are not listed.
  await expect.element(page.getByRole('row')).toHaveTextContent('Early3 values0.0023')
})

test('the arrows move through the trades, and Tab leaves the list after one row', async () => {
  await show(twoTrades())
  // Selects rows by having the attribute, whatever its value, since only one row at a time should
  // be a stop for Tab.
  const rows = document.querySelectorAll<HTMLElement>('.report-trades tr[tabindex]')
  rows[0]!.focus()
  await userEvent.keyboard('{ArrowDown}')
  expect(document.activeElement).toBe(rows[1])
  // The first Tab may still stop at a control within the row. The second must be out of the list,
  // not on the next trade.
  await userEvent.keyboard('{Tab}{Tab}')
  expect(document.activeElement?.closest('.report-trades')).toBeNull()
})
