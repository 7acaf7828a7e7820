/*
 * Renders the steps of a daily review in a real browser and checks what they show, and what a
 * click leaves in the review store. Most figures reach a step through the review cache, which a
 * test fills under the step's own key before it renders; last prices come from a stubbed fetch.
 * Small readers then flatten the page into lists of strings, so that one comparison covers
 * wording, order and colour together. Seeding has to come before the render or the click that asks
 * for it, and a first look at the page is retried until the step has drawn its figures.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { figuresIn, hintsIn } from '#agent/answers/blocks/blocks.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { resonanceConfigSignature } from '#packages/core/analysis/resonance.ts'
import { marketOverviewCacheKey } from '#market-data/end-of-day/endOfDayReaders.ts'
import { writeReviewCache } from '#market-data/end-of-day/reviewCache.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { MAX_RULE_TEMPLATES } from '#packages/core/review/records/ReviewPreferences.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { NO_CONVERGE_FACTS } from './data/convergeFacts.ts'
import { DragonStep } from './dragon/DragonStep.tsx'
import { GlobalMarketStep } from './global/GlobalMarketStep.tsx'
import { GlobalSectorStep } from './global/GlobalSectorStep.tsx'
import { MarketStep } from './market/MarketStep.tsx'
import { NewsStep } from './news/NewsStep.tsx'
import { openReviewEvening } from './reviewEvening.testing.ts'
import { BattlePlanRecap } from './plan/BattlePlanRecap.tsx'
import { SectorPane } from './sectors/SectorPane.tsx'
import { ConvergeItemRow } from './stocks/ConvergeItemRow.tsx'
import { AddWatchedStocks } from './stocks/AddWatchedStocks.tsx'
import { ConvergeRulesDialog } from './stocks/ConvergeRulesDialog.tsx'
import { StockStep } from './stocks/StockStep.tsx'
import { HoldingHistoryStep } from './window/holdings/HoldingHistoryStep.tsx'
import { notesOf, useReviewWorkflow, workflowOf } from './window/reviewDay.ts'
import { ReviewStepNav } from './window/ReviewStepNav.tsx'
import { WatchDock } from './window/WatchDock.tsx'

/**
 * The review day of the tests that set no other. It also goes into cache keys, so a step and its
 * seeded figures must agree on it to the letter.
 */
const DAY = '2026-03-03'
/**
 * The offset is written out, so the moment is the same in any time zone of the machine: 21:00 at
 * +08:00 is 13:00 UTC. Quotes carry it as their time, and a completed review as its stamp.
 */
const EVENING = Date.parse(`${DAY}T21:00+08:00`)

/**
 * Reads the store anew at each call. A state kept in a constant would still show what stood there
 * before a click.
 */
const review = () => useReviewWorkspaceStore.getState()
const watched = () => workflowOf(review()).watchItems

// Runs before the body of each test, so a test that needs another day or market sets it in the
// store afterwards, and before it renders.
beforeEach(() => openReviewEvening(DAY))

/** Puts final figures where the steps look before they ask the service. */
function know(key: string, value: unknown): void {
  // The empty list of failures goes in beside the value, which marks the figures as complete. The
  // key must match the one that the step builds: with a single part different the step does not
  // find the value, and the test ends in a poll that runs out of time.
  writeReviewCache(key, { value, failures: [] }, HOUR_MS)
}

/** The last prices of mainland stocks on that evening, each after a close of 100. Nothing else is ever answered. */
function settle(prices: Record<string, number>): void {
  // Comes before the render in the tests that need prices, as does the stub below, so that a
  // component finds both in place when it first asks.
  adoptCredentials('ann', 'ann')
  // Keys that look like whole numbers are walked in rising order and arrive as strings, so 600001
  // comes first however the prices were written.
  const quotes = Object.entries(prices).map(([code, last]) => {
    const day = { open: null, high: null, low: null, previousClose: 100, volume: null, turnover: null }
    // With a previous close of 100 the last price reads as a percentage: 101 shows as +1.00% and
    // 98 as −2.00%. The spread of the day brings in that close and leaves the other figures of the
    // day unknown.
    return { instrumentId: `cn.stock.sse.${code}`, state: 'ready', asOfMs: EVENING, last, ...day, revision: 1 }
  })
  // Both counts follow from the prices given, so the reply claims neither missing nor surplus
  // quotes.
  const counts = { requestedCount: quotes.length, returnedCount: quotes.length }
  const reply = { schemaVersion: 1, apiVersion: 'v3', state: 'ready', readiness: 'ready', asOfMs: EVENING, ...counts }
  // Each request for quotes gets a Response of its own, since a body can be read just once. Any
  // other request gets a promise that never settles: what was not seeded stays pending, and brings
  // up neither figures nor an error that a test would have to allow for.
  vi.stubGlobal('fetch', (url: string) =>
    url.endsWith(DATA_ROUTES.quotes) ? Promise.resolve(Response.json({ ...reply, quotes })) : new Promise(() => {}),
  )
}

/**
 * Puts one stock on the watch list for each source, numbered in the order of the arguments:
 * 'news', 'dragon' gives 600001.SH from the news and 600002.SH from the list. A source may be
 * repeated. The store holds the latest first, so those two stand there as Share 2, Share 1, and
 * the tests on rows and on the dock rely on that order.
 */
function watch(...sources: ('news' | 'dragon' | 'sector')[]): void {
  review().upsertWatchItems(
    sources.map((source, index) => ({
      symbol: `60000${index + 1}.SH`,
      name: `Share ${index + 1}`,
      market: 'SH',
      type: 'stock',
      source,
    })),
  )
}

/** The figures with a colour, as "up +1.00%", and the facts with a coloured dot. */
function tonesIn(root: ParentNode): string[] {
  // Finds an element once even if it has both a tone class and a dot, and returns the matches in
  // the order of the page. The dot wins over the class. The match can be asserted because an
  // element without a dot was selected for its class. Elements without text are dropped: flatMap
  // removes an empty array.
  const toned = root.querySelectorAll<HTMLElement>('[class*="review-tone-"], [data-dot]')
  return [...toned].flatMap(({ className, dataset, textContent }) =>
    textContent ? `${dataset['dot'] ?? /review-tone-(\w+)/.exec(className)![1]} ${textContent}` : [],
  )
}

/** What stands around the figures: titles, days, verdicts and notes. */
function wordsIn(root: ParentNode): string[] {
  // The sibling selector takes every span and strong after an h4 under the same parent, not just
  // the next one. A title is thus followed by its verdict and its day, as in 'Main force',
  // '−1.20B', 'Net outflow'. Buttons in the head of the page are left out.
  const parts = root.querySelectorAll(
    '.review-page__head > :not(.review-page__actions), h4, h4 ~ span, h4 ~ strong, summary, p',
  )
  // Text that is blank after trimming becomes an empty array, which flatMap removes. Text from
  // nested elements runs together without a gap, which is why 'Up 3,000Down 1,000' is expected as
  // one entry.
  return [...parts].flatMap(({ textContent }) => textContent.trim() || [])
}

// One full set of figures is seeded so that each shown number can be traced to its source. The
// expected lists are complete, so a figure that appears twice, moves or loses its colour fails the
// test as well as a wrong one.
test("the mainland's day tells each figure under its name and in its colour", async () => {
  // Shared by the three rows of the limit list, which override what differs. Its date is written
  // without dashes, unlike the other days in the same value, and still has to count as the same
  // day.
  const limit = { limit: 'U', tradeDate: '20260303', close: 11, pctChg: 10, fdAmount: 3e8 }
  // Net amounts of 30 and −12 make 18 over two days, shown as +1.80B, and 9 a day, shown as
  // +900.00M. The two limit-up rows make 600.00M of sealed orders; the limit-down row has 3e8 too,
  // but adds nothing. The first index appears as 'SSE Composite' instead of its seeded name, while
  // the second keeps its name and, being a day older, tells the day of its close.
  know(marketOverviewCacheKey(DAY), {
    tradeDate: DAY,
    up: 3000,
    down: 1000,
    isSample: false,
    floatMvYi: 900_000,
    fundFlows: [
      { tradeDate: '2026-03-02', netAmount: 30, buyElgAmount: 9 },
      { tradeDate: DAY, netAmount: -12, buyElgAmount: 4 },
    ],
    northFlows: [{ tradeDate: DAY, metric: 'net_flow', northMoney: 8 }],
    limitList: [
      { ...limit, tsCode: '600001.SH', name: 'One', limitTimes: 1 },
      { ...limit, tsCode: '600002.SH', name: 'Two', limitTimes: 3 },
      { ...limit, tsCode: '600003.SH', name: 'Three', limitTimes: 1, limit: 'D', pctChg: -10 },
    ],
    indices: [
      { code: '000001.SH', name: 'Rising', price: 3000, changePercent: 1, spark: [1, 2], asOfDate: DAY },
      { code: '399001.SZ', name: 'Falling', price: 9000, changePercent: -2, spark: [2, 1], asOfDate: '2026-03-02' },
    ],
  })
  // Two periods each, oldest first: the later one is shown and the earlier one gives the arrow.
  // GDP goes from 4.8 to 5, hence ↑0.2, and CPI from 0.2 to −0.3, hence ↓0.5. The monthly CPI is
  // shown without such a comparison.
  know('review:macro', {
    gdp: [
      { quarter: '2025Q3', gdpYoy: 4.8 },
      { quarter: '2025Q4', gdpYoy: 5 },
    ],
    cpi: [
      { month: '202601', ntYoy: 0.2, ntMom: 0.1 },
      { month: '202602', ntYoy: -0.3, ntMom: 0.4 },
    ],
  })
  const { container } = await render(<MarketStep />)
  // Figures and tones are polled as one object, so both must be right in the same pass. In the
  // sentiment rows the last number is what a part adds to the score. The share of rising stocks,
  // 3,000 of 4,000 or 75%, adds 45. The score cannot be read off as their sum: 45, 2, 2 and 3 make
  // 52, while the page says 71.
  await expect
    .poll(() => ({ figures: figuresIn(container).filter(Boolean), tones: tonesIn(container) }))
    .toEqual({
      figures: [
        'SSE Composite 3,000.00 +1.00%',
        'Falling 9,000.00 −2.00% Close of 2026-03-02',
        'Limit up 2',
        'Limit down 1',
        'Float market value 90.00T Whole market',
        'Northbound, net +800.00M',
        'Net of 2 days +1.80B',
        'Daily average +900.00M',
        'Largest orders +400.00M',
        'Days of outflow 1 day',
        'Two600002.SH 3 in a row +10.00% Watch',
        'One600001.SH +10.00% Watch',
        'Rising stocks 75% +45',
        'Limit up / down 2 / 1 0',
        'Northbound +800.00M +2',
        'Main force −1.20B 0',
        'Limit-up opened 0 0',
        'Sealed orders 600.00M +2',
        'Longest row 3 in a row +3',
        'Did an index break a key level on volume?',
        'Does the breadth support the index?',
        'Do the strong sectors follow through?',
        'Are there signs of risk?',
        'GDP 2025Q4, on the year ↑0.2 5.0%',
        'CPI 2026-02, on the year ↓0.5 −0.3%',
        'CPI, on the month 0.4%',
      ],
      tones: [
        'up Sentiment 71 · Bullish',
        'up 3,000 up · 1,000 down',
        'up 2 limit-up · 1 limit-down',
        'up Northbound +800.00M',
        'down Main force net outflow',
        'up +1.00%',
        'down −2.00%',
        'up Up 3,000',
        'down Down 1,000',
        'up 2',
        'down 1',
        'flat 90.00T',
        'up +800.00M',
        'down −1.20B',
        'up +1.80B',
        'up +900.00M',
        'up +400.00M',
        'up 1 day',
        'up +10.00%',
        'up +10.00%',
        'up 71 · Bullish',
        'up Most stocks rose',
        'down Main force net outflow 1.20B',
        'up 5.0%',
        'down −0.3%',
        'up 0.4%',
      ],
    })
  // Needs no retry, because the poll above has already seen the finished page. Long hints are
  // matched by their beginning, so their later wording may change freely. The last two belong to
  // the single days of the money flow: 30 reads as +3.00B there.
  expect({ words: wordsIn(container), hints: hintsIn(container).slice(0, 8) }).toEqual({
    words: [
      'The market',
      'Final figures of 2026-03-03',
      'BreadthMost stocks rose75% rose',
      'Up 3,000Down 1,000',
      'Main force',
      '−1.20B',
      'Net outflow',
      '2 days to 2026-03-03',
      'Limit-up stocks',
      'Sentiment',
      '71 · Bullish',
      'How the 0 to 100 is made',
      'Checklist 0/4',
      'Economy GDP / CPI',
    ],
    hints: [
      expect.stringMatching(/^Made from rising and falling stocks/),
      'Counted over the whole market at the close',
      'Limit-up list',
      'Limit-down list',
      'Stock Connect',
      expect.stringMatching(/^Net amount of large and very large orders/),
      '2026-03-02 +3.00B',
      '2026-03-03 −1.20B',
    ],
  })
  // The explanations sit in title attributes, which the readers of visible text pass over. Their
  // order is that of the seven sentiment rows, from the rising stocks to the longest row.
  const parts = Array.from(container.querySelectorAll<HTMLElement>('.sentiment-parts li'), ({ title }) => title)
  expect(parts).toEqual([
    '3,000 rose, 1,000 fell',
    '2 closed at the limit up, 1 at the limit down',
    'Net flow through Stock Connect',
    'Net flow of large orders over the whole market',
    'Stocks that fell back from the limit up press on the next day',
    'Orders that wait to buy at the limit up',
    'The most limit-ups in a row that a stock has',
  ])
  // Ticks one question of four and watches one of the listed stocks. The exact comparison below
  // shows that neither click touched anything else: the three other questions have no entry in the
  // checks.
  await page.getByRole('checkbox', { name: 'Do the strong sectors follow through?' }).click()
  await page.getByRole('button', { name: /Watch this stock.*One/ }).click()
  expect({ checks: workflowOf(review()).marketChecks, watched: watched().map(({ symbol }) => symbol) }).toEqual({
    checks: { sectorFollow: true },
    watched: ['600001.SH'],
  })
})

// Separates two cases that look alike: a figure that is unknown shows dashes, and one from an
// earlier day is shown with its date.
test('a past day tells which of its figures are missing, and which are older', async () => {
  const day = '2026-03-02'
  // The day of the notes moves along with the day of the review, so both point to the same past
  // day before the step renders.
  useReviewWorkspaceStore.setState({ reviewDate: day, notesDate: day })
  // Unknown counts are null and unknown series are empty lists. Neither may turn into a zero on
  // the page: the expected text is '--', or a sentence such as 'No index figures'.
  const missing = { up: null, down: null, isSample: false, floatMvYi: null, fundFlows: [], northFlows: [], indices: [] }
  // The list is from 2026-02-27, three days before the day on show. Its stock is still displayed,
  // under a title that names that date, but it does not enter the sentiment: 'Longest row' stays
  // '--' although the stock has 2 in a row.
  const listed = { limit: 'U', tradeDate: '20260227', close: 11, pctChg: 10, fdAmount: 3e8, limitTimes: 2 }
  const limitList = [{ ...listed, tsCode: '600001.SH', name: 'One' }]
  know(marketOverviewCacheKey(day), { ...missing, tradeDate: day, limitList })
  const { container } = await render(<MarketStep />)
  // Waits for a title that comes with the seeded figures, because the comparison below reads the
  // page once and does not retry.
  await expect.element(page.getByText('Limit-up stocks')).toBeVisible()
  // Twelve figures reach exactly to the end of the sentiment rows: four totals, one stock and
  // seven parts. An unknown share of rising stocks still adds 30, the other parts add 0, and the
  // score comes out at 50, neutral.
  expect({ words: wordsIn(container), figures: figuresIn(container).filter(Boolean).slice(0, 12) }).toEqual({
    words: [
      'The market',
      'The market of 2026-03-02',
      'No index figures',
      'Main force',
      'No money flows for this day',
      'Limit-up stocks List of 2026-02-27',
      'Sentiment',
      '50 · Neutral',
      'How the 0 to 100 is made',
      'Checklist of that day 0/4',
    ],
    figures: [
      'Limit up --',
      'Limit down --',
      'Float market value -- Not known',
      'Northbound turnover --',
      'One600001.SH 2 in a row +10.00% Watch',
      'Rising stocks -- +30',
      'Limit up / down -- 0',
      'Northbound -- 0',
      'Main force -- 0',
      'Limit-up opened -- 0',
      'Sealed orders -- 0',
      'Longest row -- 0',
    ],
  })
})

// Follows one set of seeded boards through two steps, first the market and then its sectors, and
// ends with a watched stock that remembers its board.
test("another market's day tells its indices, its breadth and its boards, the concepts too", async () => {
  useReviewWorkspaceStore.setState({ reviewMarket: 'US', reviewDate: '2026-03-02' })
  // The code equals the name, so a board can be recognised in a key, in a label and as a source.
  // What is passed as more comes last in the spread and therefore wins, as for Chips with 1 up and
  // 3 down.
  const board = (name: string, changePct: number, more: object = {}) => {
    return { code: name, name, changePct, rise: 7, fall: 2, turnover: 5e9, ...more }
  }
  // The two indices move in opposite directions, so the page has one best and one worst to name:
  // Old with +2.00% and Broad with −1.00%.
  know('review:global-index:US:2026-03-02', [
    { code: 'SPX', name: 'Broad', price: 6000, changePercent: -1, spark: [2, 1], asOfDate: '2026-03-02' },
    { code: 'DJI', name: 'Old', price: 40_000, changePercent: 2, spark: [1, 2], asOfDate: '2026-03-02' },
  ])
  // The key names market and language but no day. Metals is seeded before Banks, yet Banks with
  // +3.00% is expected first, so the step has to sort the leaders itself. The halted buckets, 2
  // and 1, appear as 'Suspended 3' and not as rows of the breadth. The time is 16:00 at −05:00,
  // and the page shows it in the market's own time.
  know('review:market-overview-remote:visitor:US:en', {
    market: 'US',
    lang: 'en',
    breadth: {
      rise: 300,
      fall: 100,
      flat: 5,
      buckets: { rise_more_than_ten: 9, fall_more_than_ten: 4, rise_two_to_three: 60, rise_halted: 2, fall_halted: 1 },
      asOfMs: Date.parse('2026-03-02T16:00-05:00'),
    },
    summary: 'A calm day.',
    leaders: [
      board('Metals', 1, { leaderName: 'Iron', leaderChangePct: 9 }),
      board('Banks', 3, { leaderName: 'Vault', leaderChangePct: 8 }),
    ],
    industries: [board('Metals', 1), board('Banks', 3)],
    concepts: [board('Robots', -4), board('Chips', 5, { rise: 1, fall: 3 })],
    meta: null,
  })
  const { container, rerender } = await render(<GlobalMarketStep />)
  await expect.element(page.getByText('A calm day.')).toBeVisible()
  await expect
    .poll(() => ({ figures: figuresIn(container).filter(Boolean).slice(0, 4), tones: tonesIn(container) }))
    .toEqual({
      figures: [
        'Broad 6,000.00 −1.00%',
        'Old 40,000.00 +2.00%',
        'Banks Leader Vault +8.00% 7 up, 2 down +3.00%',
        'Metals Leader Iron +9.00% 7 up, 2 down +1.00%',
      ],
      tones: [
        'down −1.00%',
        'up +2.00%',
        'up Up 300',
        'down Down 100',
        'up +3.00%',
        'up +1.00%',
        'flat 1 up · 1 down',
        'up Old +2.00%',
        'down Broad −1.00%',
        'flat Stocks: 300 up · 100 down',
      ],
    })
  // Joins the cells of each row with a blank. A cell without text still brings its own blank, so
  // two blanks in a row can stand for an empty cell. Of the size buckets just the two seeded ones
  // get a row, and a side that was not given counts as 0: '60  2~3%  0'.
  const sizes = Array.from(container.querySelectorAll('.breadth-bucket'), (row) =>
    Array.from(row.children, ({ textContent }) => textContent).join(' '),
  )
  expect({ words: wordsIn(container), sizes }).toEqual({
    words: [
      'United States',
      'Figures of 2026-03-02',
      'Indices',
      'Breadth As of 2026-03-02 16:00',
      'Up 300Flat 5 · Suspended 3Down 100',
      'Summary',
      'A calm day.',
      'Leading sectors',
      'Market',
      'Checklist 0/4',
    ],
    sizes: ['9  >10%  4', '60  2~3%  0'],
  })

  // Replaces the step inside the same container, so figuresIn keeps reading the right place
  // without a second render.
  await rerender(<GlobalSectorStep />)
  await page.getByRole('radio', { name: 'Concepts' }).click()
  // Each concept is expected twice. The first pair keeps the seeded order, Robots before Chips;
  // the second pair, with turnover and breadth, runs from the strongest to the weakest.
  await expect
    .poll(() => figuresIn(container))
    .toEqual([
      'Robots−4.00%',
      'Chips+5.00%',
      'ChipsTurnover 5.00B1 up, 3 down+5.00%',
      'RobotsTurnover 5.00B7 up, 2 down−4.00%',
    ])
  const member = (symbol: string, changePct: number) => ({ symbol, name: symbol, changePct })
  // Has to be in place before the next click, since opening Robots is what asks for its members.
  know('review:plate-members:Robots:en', { members: [member('AAA', 1), member('BBB', -2)] })
  // 'Turnover' in the pattern picks the row with the details; the name Robots alone would fit the
  // shorter entry above it too.
  await page.getByRole('button', { name: /^Robots.*Turnover/ }).click()
  await page.getByRole('button', { name: /Watch this stock.*BBB/ }).click()
  // The array must have this one element, and fields not named here are ignored. The board is kept
  // as the source of the stock, with the change that was shown for it.
  expect(watched()).toMatchObject([{ symbol: 'BBB', source: 'sector', sourceId: 'Robots', changePercent: -2 }])
})

// Price, change and inflow rank the three stocks differently from their names, so an order that
// was never changed cannot pass for a sorted one.
test('a sector tells of each stock, sorts by each head, and is marked by itself', async () => {
  const member = (code: string, price: number, changePercent: number, netInflow: number, tag: string) => ({
    stock: { code, name: `Share ${code}`, market: 'SH', type: 'stock' },
    price,
    changePercent,
    netInflow,
    limitTimes: 0,
    sealedAmount: null,
    tags: [tag],
    trader: null,
  })
  // The 5 and the kind in the key are the days and the kind given to the pane below, and b2 is the
  // code of its board. They have to be changed together.
  know(`review:board-detail-snapshot:v1:concept:b2:5:${DAY}:en`, {
    members: [
      member('600001', 9, 3, -1, 'first'),
      member('600002', 30, 1, 2, 'second'),
      member('600003', 20, 2, 1, 'third'),
    ],
    news: [],
    upRatio: 0.75,
    limitUpCount: 2,
    leaderLimitTimes: 3,
    sealedAmount: 3e8,
    tradeDate: DAY,
  })
  const board = { code: 'b2', name: 'Board', netBuyAmount: 7, netSellAmount: 4 }
  const { container } = await render(<SectorPane board={board} kind="concept" days={5} />)
  // One line gathers the board and its details: 7 in and 4 out come from the board that is passed
  // in, while the share of rising stocks, the limit-ups, the longest row and the sealed orders
  // come from the cached snapshot.
  await expect
    .poll(() => container.querySelector('.review-page__note')?.textContent)
    .toBe('In 700.00M · out 400.00M · 75% rose · 2 limit-up · 3 in a row · Sealed orders 300.00M')
  const rows = () => figuresIn(container)
  expect(rows()).toContain('Share 600001600001.SH · first 9.00−100.00M +3.00% Watch')
  // The digits are the last ones of the codes, from top to bottom. Names rise, numbers fall:
  // prices of 9, 30 and 20 give 2, 3, 1, and changes of 3, 1 and 2 give 1, 3, 2.
  for (const [head, order] of [
    ['Name', '123'],
    ['Price', '231'],
    ['Main force', '231'],
    ['Change', '132'],
  ] as const) {
    await page.getByRole('button', { name: `Sort by ${head}` }).click()
    // The name of the column stands in front of the digits on both sides, so a failed comparison
    // tells which column it was. The pattern takes the first code in a row, and so expects each
    // figure in the pane to be a stock.
    await expect
      .poll(
        () =>
          head +
          rows()
            .map((row) => /60000(\d)/.exec(row)![1])
            .join(''),
      )
      .toBe(head + order)
  }
  // The mark is stored under the code of the board and not under its name.
  await page.getByRole('button', { name: 'Key sector' }).click()
  expect(workflowOf(review()).sectorMarks).toEqual({ b2: 'focus' })
})

// Money and price point in opposite directions for both stocks, so a tone borrowed from the
// neighbouring figure would show.
test("a seat's buying and the list's own figures keep their sign, and a listed stock is watched with its source", async () => {
  // The net figure is derived here, so it agrees with its two sides: North has 6e7 − 1e7 = 5e7,
  // and South 0 − 2e7 = −2e7.
  const seat = (exalter: string, buy: number, sell: number) => {
    return { exalter, buy, sell, netBuy: buy - sell, subject: { entityType: 'branch', displayName: exalter } }
  }
  // Both stocks get the same two seats. A seat is therefore expected once with its sum, +100.00M
  // for North and −40.00M for South, and not once for each stock.
  const listed = (code: string, netBuy: number, pctChange: number) => ({
    entryId: `entry ${code}`,
    subject: { subjectId: code, symbol: code, displayName: `Share ${code}` },
    metrics: { netBuy, pctChange },
    reason: { displayName: `Reason of ${code}` },
    buySeats: [seat('North', 6e7, 1e7)],
    sellSeats: [seat('South', 0, 2e7)],
  })
  know(`review:dragon-step:${DAY}`, [listed('600001.SH', 3e7, -5), listed('600002.SH', -4e7, 6)])
  const { container } = await render(<DragonStep />)
  await expect
    .poll(() => tonesIn(container))
    .toEqual(['up +30.00M', 'down −5.00%', 'down −40.00M', 'up +6.00%', 'up +100.00M', 'down −40.00M'])
  // The last two hints belong to the seats and name the stocks that each of them traded, which
  // shows what the sums were made of.
  expect({ figures: figuresIn(container), seats: hintsIn(container).slice(-2) }).toEqual({
    figures: [
      'Share 600001.SH600001.SH · Reason of 600001.SH +30.00M −5.00% Watch',
      'Share 600002.SH600002.SH · Reason of 600002.SH −40.00M +6.00% Watch',
      'North +100.00M',
      'South −40.00M',
    ],
    seats: ['Share 600001.SH, Share 600002.SH', 'Share 600001.SH, Share 600002.SH'],
  })
  await page.getByRole('button', { name: /Watch this stock.*600002/ }).click()
  // The source id is the id of the list entry, which differs from the symbol, so a mix-up of the
  // two would be seen.
  expect(watched()).toMatchObject([{ symbol: '600002.SH', source: 'dragon', sourceId: 'entry 600002.SH' }])
})

// Three items are enough to tell the filters apart: one about a company, one about policy and one
// about the market.
test('each filter of the news shows its own kind, and a chosen item tells what belongs to it', async () => {
  // The title serves as the id too, so the stored actions and the ids of a watched stock's news
  // can be compared in plain words.
  const item = (title: string, more: object = {}) => {
    const feed = { source: 'sina', sourceLabel: 'Feed', datetime: '2026-03-03 10:00', topics: [] }
    return { id: title, title, content: `About ${title}`, ...feed, ...more }
  }
  const share = { type: 'stock', code: '600001.SH', name: 'Share 1' }
  // The second topic list names a stock as well as a concept, and the item still counts as
  // 'Market': it must not turn up under 'Companies'. The first item has no topics, so 'Policy' has
  // to follow from its words.
  know('review:news:cn:120', [
    item('国务院'),
    item('Share 1 wins an order', { topics: [share] }),
    item('Indices rise', {
      topics: [
        { type: 'concept', code: 'c', name: 'Concept' },
        { type: 'stock', code: '600002.SH', name: 'Share 2' },
      ],
    }),
  ])
  // The watch list has the bare code and the market apart, while the news writes 600001.SH. The
  // filter 'Watchlist' works if the two forms are brought together.
  const stock = { code: '600001', name: 'Share 1', market: 'SH', type: 'stock' } as const
  useAppStore.setState({ watchlist: [stock] })
  // Holding the stock of the third item makes that item 'Yours: Share 2', although it is not on
  // the watch list.
  const held = holdingOf([entry('buy 100 @10 2026-01-05')], { symbol: '600002.SH', name: 'Share 2', quantity: 100 })
  useReviewWorkspaceStore.setState({ holdings: [held] })
  const { container } = await render(<NewsStep />)
  // Takes the element with a language of its own inside each row's button, so the titles come
  // without the kind, time and score around them.
  const titles = () => Array.from(container.querySelectorAll('.news-row > button > [lang]'), (own) => own.textContent)
  await expect.poll(titles).toHaveLength(3)
  // 'All' comes last and shows that no filter left anything hidden. Its order differs from the
  // seeded one and agrees with the scores compared further down: 76, 57, 54. 'In the plan' is
  // empty because nothing has been followed yet.
  for (const [filter, shown] of [
    ['Watchlist', ['Share 1 wins an order']],
    ['Policy', ['国务院']],
    ['Companies', ['Share 1 wins an order']],
    ['In the plan', []],
    ['All', ['Share 1 wins an order', '国务院', 'Indices rise']],
  ] as const) {
    await page.getByRole('button', { name: filter, exact: true }).click()
    await expect.poll(titles).toEqual(shown)
  }
  await page.getByRole('button', { name: /^Share 1 wins/ }).click()
  const detail = page.getByRole('complementary', { name: 'News item' })
  await expect.element(detail).toHaveTextContent('About Share 1 wins an order')
  await detail.getByRole('button', { name: 'Ignore' }).click()
  // Ignoring an item does not block its stock. Both results are checked together: the item is
  // ignored, and the stock is watched with the item's id among its news.
  await detail.getByRole('button', { name: /Watch this stock/ }).click()
  expect({ actions: workflowOf(review()).newsActions, watched: watched() }).toMatchObject({
    actions: { 'Share 1 wins an order': 'ignored' },
    watched: [{ symbol: '600001.SH', source: 'news', newsEventIds: ['Share 1 wins an order'] }],
  })
  await expect.element(detail.getByRole('button', { name: 'No longer ignore' })).toBeVisible()
  await page.getByRole('button', { name: 'Follow in the plan · Indices rise' }).click()
  // Limited to the list, because the chosen item has figures of its own beside it. The ignored
  // item stays under 'All' with its score, marked as ignored.
  await expect
    .poll(() => figuresIn(container.querySelector('.news-list')!))
    .toEqual([
      'Share 1 wins an orderCompany · 03-03 10:00 · Yours: Share 1 · ★ Watchlist · Ignored Feed 76',
      '国务院Policy · 03-03 10:00 Feed 57',
      'Indices riseMarket · 03-03 10:00 · Yours: Share 2 · In the plan Feed 54',
    ])
  // An item that is ignored leaves the plan, but not the place where a second click would fall.
  await page.getByRole('button', { name: 'In the plan', exact: true }).click()
  await detail.getByRole('button', { name: 'Ignore' }).click()
  // An empty list proves that the ignore reached the one item that was followed. The details must
  // still be open, or the next click would have nothing to press.
  await expect.poll(titles).toEqual([])
  await detail.getByRole('button', { name: 'No longer ignore' }).click()
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await page.getByRole('button', { name: /^Indices rise/ }).click()
  await detail.getByRole('button', { name: 'Concept' }).click()
  // A concept among the topics leads to the sectors, with the kind and the code of that topic
  // already chosen.
  expect(review()).toMatchObject({ activeStep: 'sector', selectedSectorKind: 'concept', selectedSectorId: 'c' })
})

// The changes of the day, +1, −2 and +3, would give another order than the scores, so a list
// sorted by price cannot pass.
test('the watched stocks stand by their score, each with what speaks for and against it', async () => {
  watch('news', 'dragon', 'sector')
  settle({ 600001: 101, 600002: 98, 600003: 103 })
  const { config } = ResonancePanelStore.getState()
  const symbols = ['600001', '600002', '600003']
  // Built from the live settings with the function of the core, since it is part of the cache key.
  // A signature written out here would stop matching as soon as a default changed.
  const signature = resonanceConfigSignature(config.threshold, config.mountedIndicators)
  const { watchResonanceTimeframe } = workflowOf(review())
  // The net is 4 − 1 = 3, and neutral votes do not enter it. Together with the place on the
  // Dragon-Tiger list this makes the score of +4 for Share 2.
  const votes = { symbol: '600002', longVotes: 4, shortVotes: 1, neutralVotes: 2, netVotes: 3 }
  // The symbols are an array inside the joined one, so they end up with commas between them, after
  // parts that are set apart by blanks: '… 600001,600002,600003'. Share 1 gains 1 for its
  // limit-up. Share 3 loses 2: one for an outflow of 90,000 wan, shown as −900.00M, and one for
  // its P/E, where a negative value counts as high.
  know(`review:converge:${['CN', DAY, watchResonanceTimeframe, signature, symbols].join(' ')}`, {
    ...NO_CONVERGE_FACTS,
    resonance: new Map([['600002', votes]]),
    fundamentals: new Map([['600003', { peTtm: -5, pb: 1, turnoverRate: 1, volumeRatio: 1, industry: 'Metals' }]]),
    limitRows: new Map([['600001', { limit: 'U' }]]),
    dragonCodes: new Set(['600002']),
    latestMoneyflowWan: new Map([['600003', -90_000]]),
  })
  const { container } = await render(<StockStep hasTooMany />)
  // Reads the list alone, so figures elsewhere in the step do not disturb the expected order.
  const list = () => figuresIn(container.querySelector('.converge-list')!)
  await expect
    .poll(list)
    .toEqual([
      'Share 2600002.SH · Dragon-Tiger list4 long, 1 shortDragon-Tiger list +4 −2.00% Keep',
      'Share 1600001.SH · NewsLimit up +1 +1.00% Keep',
      'Share 3600003.SH · SectorMain force −900.00MHigh P/E −2 +3.00% Keep',
    ])
  expect({ tones: tonesIn(container), hints: hintsIn(container).slice(0, 3) }).toEqual({
    tones: ['down −2.00%', 'up +1.00%', 'down −900.00M', 'up +3.00%'],
    hints: [
      'Show Share 2 on the chart',
      'Indicator votes: 4 long, 1 short, 2 neutral',
      'Votes and signals, less warnings',
    ],
  })
  // The name must match in full, because other buttons also start with 'Keep'.
  await page.getByRole('button', { name: 'Keep Share 3', exact: true }).click()
  await expect.element(page.getByText('1 of 3 kept')).toBeVisible()
  // Eight is more than the three that are watched, so the button keeps all of them, the one with a
  // negative score included, and leaves the one already kept as it is.
  await page.getByRole('button', { name: 'Keep the best 8' }).click()
  await expect.element(page.getByText('3 of 3 kept')).toBeVisible()
})

function WatchedRows() {
  // Subscribes to the store, so the rows are drawn again after each click. Items handed over once
  // would keep their first stage, and the buttons their first words.
  const { watchItems } = useReviewWorkflow()
  return watchItems.map((item) => (
    <ConvergeItemRow key={item.id} item={item} metrics={undefined} votes={undefined} quote={undefined} result="match" />
  ))
}

test('a watched stock is kept, dropped and restored by the words on its button, and the star only keeps', async () => {
  watch('news', 'dragon')
  await render(<WatchedRows />)
  // The second row is Share 1, as the later stock stands first in the store. The labels in the
  // steps below depend on it.
  const second = page.getByRole('listitem').nth(1)
  const stages = () => watched().map(({ stage }) => stage)
  // A chain in which each step starts from the stage that the last one left: pool, kept, dropped,
  // pool, kept, pool. The order cannot be changed, since a button has its words in the right stage
  // and not before. The first stage stays 'pool' throughout, which shows that the other stock is
  // left alone.
  for (const [button, stage] of [
    ['Keep', 'kept'],
    ['Drop', 'dropped'],
    ['Restore', 'pool'],
    ['Keep Share 1', 'kept'],
    ['No longer keep Share 1', 'pool'],
  ] as const) {
    await second.getByRole('button', { name: button, exact: true }).click()
    await expect.poll(stages).toEqual(['pool', stage])
  }
})

test('each rule changes its own setting, and a reset takes all of them back', async () => {
  const screen = await render(<ConvergeRulesDialog onClose={() => {}} />)
  // Gathers what the dialog can change from two places: the preferences, and the workflow of the
  // day, which has the timeframe. A setting left out here would escape both checks of this test.
  const settings = () => {
    const { convergeRules, convergeTarget, resonanceDirection } = review().preferences
    const { watchResonanceTimeframe } = workflowOf(review())
    return { ...convergeRules, convergeTarget, resonanceDirection, watchResonanceTimeframe }
  }
  // Taken before any control is touched, because the search for miswired controls works on the
  // same live settings.
  const before = settings()
  // The base element is the whole body unless told otherwise, so controls are found even if the
  // dialog is drawn outside the container of the test.
  expect(await findMiswiredControls(screen.baseElement, settings)).toEqual([])
  // These two and the timeframe below live outside the rules themselves. A reset that restored
  // just the rules would leave them changed and fail the last comparison.
  review().updatePreferences({ convergeTarget: 5, resonanceDirection: 'short' })
  review().updateWorkflow((workflow) => ({ ...workflow, watchResonanceTimeframe: '15m' }))
  await page.getByRole('button', { name: 'Reset' }).click()
  expect(settings()).toEqual(before)
})

test('rules come back under the name that they were saved with, and those of another name stay', async () => {
  await render(<ConvergeRulesDialog onClose={() => {}} />)
  const limit = page.getByRole('spinbutton', { name: 'P/E up to' })
  // Saves two sets under two names. Waiting for the button of the first makes sure that it is
  // stored before the field is filled again.
  for (const [name, value] of [
    ['Calm', '20'],
    ['Bold', '90'],
  ] as const) {
    await limit.fill(value)
    await page.getByRole('textbox', { name: 'Name' }).fill(name)
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await expect.element(page.getByRole('button', { name, exact: true })).toBeVisible()
  }
  // The field still has 90 from the last save, so 'Calm' must really bring back 20. 'Bold' then
  // shows that loading one set did not overwrite the other.
  for (const [name, value] of [
    ['Calm', '20'],
    ['Bold', '90'],
  ] as const) {
    await page.getByRole('button', { name, exact: true }).click()
    await expect.element(limit).toHaveValue(value)
  }
  await page.getByRole('button', { name: 'Delete the rules Calm' }).click()
  // Compares the whole list of names, so the deletion has to hit Calm and spare Bold.
  await expect.poll(() => review().preferences.convergeRuleTemplates.map(({ name }) => name)).toEqual(['Bold'])
})

test('rules beyond the last place are refused under a name, until others have made room', async () => {
  const rules = (name: string) => ({ id: name, name, rules: review().preferences.convergeRules, updatedAt: 1 })
  // Fills every place whatever the limit is. The deletion further down presses 'Rules 7', so the
  // limit has to be at least 7 for this test to work.
  const convergeRuleTemplates = Array.from({ length: MAX_RULE_TEMPLATES }, (_, index) => rules(`Rules ${index + 1}`))
  review().updatePreferences({ convergeRuleTemplates })
  await render(<ConvergeRulesDialog onClose={() => {}} />)
  const refusal = page.getByText('There is no room for more')
  await page.getByRole('textbox', { name: 'Name' }).fill('One more')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // The refused name stays in its field. That is why the second save, after one set is deleted,
  // needs no typing.
  await expect.element(refusal).toBeVisible()
  await page.getByRole('button', { name: 'Delete the rules Rules 7' }).click()
  // Making room has to clear the message by itself, before anybody tries to save again.
  await expect.element(refusal).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.element(page.getByRole('button', { name: 'One more', exact: true })).toBeVisible()
})

test("the watchlist's stocks of the market are offered, and watched one by one or all", async () => {
  // Three stocks of the mainland and one of the United States. AAA must not be offered, and 'Add
  // all' must not bring it in either.
  const stock = (code: string, market: 'SH' | 'US') => ({ code, name: `Share ${code}`, market, type: 'stock' }) as const
  const watchlist = [stock('600001', 'SH'), stock('AAA', 'US'), stock('600002', 'SH'), stock('600003', 'SH')]
  useAppStore.setState({ watchlist })
  await render(<AddWatchedStocks />)
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  // Adds the middle stock first, so that 'Add all' meets one that is already watched. Three
  // entries at the end, and not four, show that it was not added twice.
  await page.getByRole('button', { name: /^Share 600002/ }).click()
  await expect.poll(() => watched().map(({ symbol }) => symbol)).toEqual(['600002.SH'])
  await page.getByRole('button', { name: 'Add all' }).click()
  // Sorted before the comparison, because the order of adding is not what this test is about.
  await expect
    .poll(() =>
      watched()
        .map(({ symbol, source }) => `${symbol} ${source}`)
        .sort(),
    )
    .toEqual(['600001.SH watchlist', '600002.SH watchlist', '600003.SH watchlist'])
})

test('a search for a stock to watch takes an Enter that comes before its answer', async () => {
  const labels = { pickerSubcategoryLabel: '', productKindLabel: '', localizedNames: {} }
  const item = { code: '600002', market: 'SH', name: 'Share 600002', type: 'stock', ...labels } as const
  // Replaces the method on the shared object, so a caller that goes through that object gets the
  // prepared answer.
  const search = vi.spyOn(marketDataApi, 'searchPickerCatalogGroups')
  // Registered before anything can fail, so the real search comes back even when an expectation
  // below does not hold.
  onTestFinished(() => search.mockRestore())
  search.mockResolvedValue([{ key: 'a-stock', items: [item], hasMore: false }])
  await render(<AddWatchedStocks />)
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('textbox').fill('600002')
  // Pressed straight after the text, without waiting for a result on the page. The key has to be
  // remembered until the answer arrives, and then take its stock. The source is 'manual', unlike
  // for a stock taken from the watch list.
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => watched().map(({ symbol, source }) => `${symbol} ${source}`)).toEqual(['600002.SH manual'])
})

// Walks through the whole plan in one go, since the point is that the parts do not disturb each
// other: notes, stances, memo and decisions are all written before they are compared.
test('the plan keeps what is decided about each stock and each holding, and its words, until it is opened again', async () => {
  watch('news', 'dragon')
  // Two holdings of 100 shares each. Their gain of the day is counted from the previous close of
  // 100 and not from the cost of 10.
  const held = ['600003.SH', '600004.SH'].map((symbol) =>
    holdingOf([entry('buy 100 @10 2026-01-05')], { symbol, name: `Held ${symbol}`, quantity: 100, avgCost: 10 }),
  )
  useReviewWorkspaceStore.setState({ holdings: held })
  // For the holdings this gives +500 at 105 and −200 at 98, together +300. Measured against 20,000
  // at the previous close that is +1.50%, and the market value is 10,500 + 9,800 = 20,300.
  settle({ 600001: 101, 600002: 98, 600003: 105, 600004: 98 })
  // One note will be left alone and the other overwritten, so the end of the test can tell whether
  // an edit to one reaches the other.
  review().updateNote('market', 'Calm')
  review().updateNote('news', 'Few')
  const { container } = await render(<BattlePlanRecap onStepChange={() => {}} />)
  const side = page.getByRole('complementary')
  // Words come from the side panel and tones from the whole page, so the two watched stocks stand
  // in the list before the holdings, with no words of their own.
  const told = () => [wordsIn(side.element()), tonesIn(container)].flat()
  await expect
    .poll(told)
    .toEqual([
      'Holdings today',
      '+300.00',
      '+1.50%Market value 20,300.00',
      'down −2.00%',
      'up +1.00%',
      'up +300.00',
      'up +1.50%',
      'up +500.00',
      'up +5.00%',
      'down −200.00',
      'down −2.00%',
    ])
  await page.getByText('Notes of the day').click()
  await page.getByRole('textbox', { name: 'News' }).fill('Many')
  // The holdings are called 'Held …', so the text 'Share 2' finds the watched stock alone.
  const row = (index: number) => page.getByRole('listitem').filter({ hasText: `Share ${index}` })
  await row(2).getByRole('button', { name: 'Probe' }).click()
  await row(2).getByPlaceholder('Price').fill('12')
  await row(2).getByPlaceholder('Condition').fill('On volume')
  await page.getByRole('textbox', { name: 'Memo' }).fill('Be calm')
  await page.getByRole('textbox', { name: 'Conclusion' }).fill('A good day')
  await page.getByRole('combobox', { name: 'Decision · Held 600004.SH' }).selectOptions('Exit')
  const plan = () => workflowOf(review()).battlePlanItems
  await expect
    .poll(plan)
    .toMatchObject([{ symbol: '600002.SH', stance: 'probe', priceLevel: '12', condition: 'On volume' }])
  // Clears the stance, price and condition of one stock. The memo, the notes and the decision on
  // the holding are compared after this, and so have to survive it.
  await row(2).getByRole('button', { name: 'Clear the plan for Share 2' }).click()
  await expect.poll(plan).toEqual([])
  const words = () => ({
    memo: workflowOf(review()).battleMemo,
    notes: notesOf(review()),
    decisions: review().holdingReviewsByDate[DAY],
  })
  // The store may take up the typed words a little later, hence the poll. Just the holding that
  // was decided on has an entry; the other one does not appear with an empty decision.
  await expect.poll(words).toMatchObject({
    memo: 'Be calm',
    notes: { market: 'Calm', news: 'Many', conclusion: 'A good day' },
    decisions: [{ holdingId: held[1]!.id, decision: 'exit' }],
  })
  await page.getByRole('button', { name: 'Complete review' }).click()
  // A completed review can be read but not changed, and opening it again brings back the button
  // that completes it.
  await expect.element(page.getByRole('textbox', { name: 'Memo' })).toHaveAttribute('readonly')
  await page.getByRole('button', { name: 'Open again' }).click()
  await expect.element(page.getByRole('button', { name: 'Complete review' })).toBeVisible()
})

test('the dock opens the stock that was pressed, keeps its remark, and removes it alone', async () => {
  watch('news', 'dragon', 'sector')
  settle({ 600001: 101, 600002: 98, 600003: 103 })
  // The dialog is mounted beside the dock because the last step of this test answers a question in
  // it.
  const { container } = await render(
    <>
      <WatchDock />
      <ConfirmDialog />
    </>,
  )
  // The latest stock comes first, so the prices of Shares 3, 2 and 1 are expected in that order.
  await expect.poll(() => tonesIn(container)).toEqual(['up +3.00%', 'down −2.00%', 'up +1.00%'])
  await page.getByRole('button', { name: 'Share 2' }).click()
  const detail = page.getByRole('dialog', { name: 'Share 2' })
  await detail.getByRole('textbox', { name: 'Remark' }).fill('Too dear')
  await userEvent.keyboard('{Enter}')
  // The three remarks are compared with their places: Share 2 is in the middle, and its neighbours
  // must stay without one.
  await expect.poll(() => watched().map(({ note }) => note)).toEqual([undefined, 'Too dear', undefined])
  // A single stock goes at once, while the removal of all asks first, in a dialog that names the
  // number.
  await detail.getByRole('button', { name: 'Remove' }).click()
  await expect.element(page.getByText('Watching 2')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Share 2' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Remove all' }).click()
  // The button in the dialog has the same words as the one in the dock, so the search is limited
  // to the dialog. With no stock left the dock itself has to disappear.
  await page.getByRole('dialog', { name: 'Remove all 2' }).getByRole('button', { name: 'Remove all' }).click()
  await expect.element(page.getByRole('contentinfo')).not.toBeInTheDocument()
})

test('a narrow dock keeps the stocks that find no room in a menu, which opens them too', async () => {
  watch('news', 'dragon', 'sector')
  settle({ 600001: 101, 600002: 98, 600003: 103 })
  // The fixed width leaves too little room for three stocks, whatever the size of the browser
  // window.
  await render(
    <div style={{ width: 320 }}>
      <WatchDock />
    </div>,
  )
  // How many stocks fit depends on how wide the text is drawn, so the pattern accepts any single
  // digit.
  await page.getByRole('button', { name: /^\d more$/ }).click()
  // The last entry is Share 1, the oldest, because the dock starts with the latest. Its entry
  // keeps the price change next to the name.
  const last = page.getByRole('menuitem').last()
  await expect.element(last).toHaveTextContent('Share 1+1.00%')
  await last.click()
  await expect.element(page.getByRole('dialog', { name: 'Share 1' })).toBeVisible()
})

test('the way through the review leads where it says, and counts the stocks of each step', async () => {
  // Two stocks from the news and one from the Dragon-Tiger list, so the counts in the navigation
  // differ and cannot be confused.
  watch('news', 'dragon', 'news')
  const opened: string[] = []
  // Both callbacks write to the same list, so the plan, which has a callback of its own, is
  // checked in line with the other stops. The active step stays 'market' whatever is pressed.
  const { container } = await render(
    <ReviewStepNav activeStep="market" onStepChange={(step) => opened.push(step)} onPlan={() => opened.push('plan')} />,
  )
  const stops = [...container.querySelectorAll<HTMLElement>('.review-nav__stop')]
  for (const stop of stops) stop.click()
  const texts = stops.map((stop) => stop.textContent)
  // Joins each stop to what it opened by position. A stop that opened nothing, or two things,
  // would shift all pairs after it and fail the comparison.
  expect(Object.fromEntries(texts.map((text, index) => [text, opened[index]]))).toEqual({
    '1Market': 'market',
    '2Sectors': 'sector',
    'Dragon-Tiger+1': 'dragon',
    '4News+2': 'news',
    '5Stocks': 'stock',
    'Battle plan': 'plan',
    Holdings: 'holdings',
  })
  // Falls back to the visible text where a stop has no label for screen readers. It reads the same
  // elements again at each call, so it can show the change after the review is completed.
  const marks = () => stops.map(({ ariaLabel, textContent }) => ariaLabel ?? textContent)
  expect(marks()).toEqual([
    '1Market',
    '2Sectors',
    'Dragon-Tiger, From the Dragon-Tiger list: 1',
    '4News+2',
    '5Stocks',
    'Battle plan, What to do on the next trading day',
    'Holdings, Decide on each holding, or write a note on the day',
  ])
  await expect.element(page.getByRole('note')).toHaveTextContent('1 of 6 done')
  // Completing the day raises the count by one and gives the plan a new label. No click is needed:
  // the navigation has to follow the store.
  review().completeReview({ completedAt: EVENING })
  await expect.element(page.getByRole('note')).toHaveTextContent('2 of 6 done')
  expect(marks()).toContain('Battle plan, Completed and saved')
})

test('a past day tells what was held then, with the trades until then', async () => {
  // The cost includes the fee: (200 × 10 + 3) / 200 = 10.0150. The sale then brings 100 × 12 −
  // 1,001.50 = 198.50. The purchase of 2026-02-02 is later than the day on show and must change
  // neither the quantity nor the cost.
  const trades = [entry('buy 200 @10 -3 2026-01-05'), entry('sell 100 @12 2026-01-07'), entry('buy 100 @9 2026-02-02')]
  const sold = [entry('buy 100 @5 2026-01-05'), entry('sell 100 @6 2026-01-06')]
  // Four cases in one ledger: one still held, one sold out with a gain of 100, one whose ledger
  // opens after the day on show, and one that sells 20 shares after buying 10, which is answered
  // by a warning in place of a profit.
  useReviewWorkspaceStore.setState({
    holdings: [
      holdingOf(trades, { name: 'One', symbol: '600001.SH' }),
      holdingOf(sold, { name: 'Two', symbol: '600002.SH' }),
      holdingOf([entry('opening 100 @10 2026-02-09')], { name: 'Three', symbol: '600003.SH' }),
      holdingOf([entry('buy 10 @5 2026-01-05'), entry('sell 20 @6 2026-01-06')], { name: 'Four', symbol: '600004.SH' }),
    ],
  })
  const { container } = await render(<HoldingHistoryStep reviewDate="2026-01-08" />)
  // Takes each summary with the paragraph right after it, so a holding gives two lines: its state
  // and the explanation.
  const lines = [...container.querySelectorAll('summary, summary + p')].map(({ textContent }) => textContent)
  // What is sold out comes after the others, so Three stands before Two although it was seeded
  // later. Trades run from the newest to the oldest. There are three tables for four holdings,
  // since Three has no entry up to that day.
  expect({ lines, trades: figuresIn(container) }).toEqual({
    lines: [
      'One · 600001.SH · Main account · 100 at 10.0150',
      'Held 100 at 10.0150 · Realized P&L 198.50 · Dividends 0.00',
      'Three · 600003.SH · Main account · not known on this day',
      'The ledger of this holding begins later.',
      'Two · 600002.SH · Main account · sold out',
      'Realized P&L 100.00 · Dividends 0.00',
      'Four · 600004.SH · Main account · sold out',
      'An entry up to this day cannot be right. Check the trades.',
    ],
    trades: [
      'Date Type Price or payout Quantity Fees Note Ask AI about this trade',
      '2026-01-07 Sell 12.0000 100 0.00 AI',
      '2026-01-05 Buy 10.0000 200 3.00 AI',
      'Date Type Price or payout Quantity Fees Note Ask AI about this trade',
      '2026-01-06 Sell 6.0000 100 0.00 AI',
      '2026-01-05 Buy 5.0000 100 0.00 AI',
      'Date Type Price or payout Quantity Fees Note Ask AI about this trade',
      '2026-01-06 Sell 6.0000 20 0.00 AI',
      '2026-01-05 Buy 5.0000 10 0.00 AI',
    ],
  })
})
