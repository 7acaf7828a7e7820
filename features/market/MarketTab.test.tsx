/*
 * Renders the market tab, its panels and the phone view in a browser and compares the texts, tones
 * and widths that a reader sees. Before each test, fetch is replaced by a stub that answers from
 * `datasets`, and the workspace is opened in English. A test then signs in if its panels load
 * data, fills `datasets`, and renders a panel within the instrument and quote contexts, or a whole
 * view that follows the workspace's symbol. Rows are compared as joined texts, so a value behind
 * the wrong name fails. Clocks and fetches that a test replaces are restored when it finishes.
 */
import { getInstanceByDom } from 'echarts/core'
import type { ComponentType } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { figuresIn, hintsIn, miscoloredIn, tonesIn } from '#agent/answers/blocks/blocks.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { DailyBasic } from '#market-data/reference/trading/dailyBasic.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MEMBER_PAGE_ROWS } from '#packages/core/wire/marketBoards.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { MobileMarketView } from '#features/market-view/MobileMarketView.tsx'
import { ingestSnapshotQuote, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { ChipCardPanel } from './company/ChipCardPanel.tsx'
import {
  BlockTradePanel,
  DividendPanel,
  ExpressPanel,
  ForecastPanel,
  HolderTradesPanel,
  ShareFloatPanel,
  Top10HoldersPanel,
} from './company/FundamentalCardPanels.tsx'
import { CompanyProfileCard } from './company/CompanyProfileCard.tsx'
import { HolderNumbersPanel } from './company/HolderNumbersPanel.tsx'
import { NorthboundTop10Panel } from './company/NorthboundTop10Panel.tsx'
import { InfowayFinancialsPanel } from './financials/InfowayFinancialsPanel.tsx'
import { InfowaySectionTable } from './financials/InfowaySectionTable.tsx'
import { FutHoldingSummaryPanel } from './futures/FutHoldingSummaryPanel.tsx'
import { FutHoldingPanel, FutWsrPanel } from './futures/FuturesMarketPanels.tsx'
import { InstrumentResearchPanel } from './intelligence/InstrumentResearchPanel.tsx'
import { MarketIntelligencePanel } from './intelligence/MarketIntelligencePanel.tsx'
import { SecurityIntelligencePanel } from './intelligence/SecurityIntelligencePanel.tsx'
import { InfowayMarketProfilePanel } from './InfowayMarketProfilePanel.tsx'
import { MarketHero } from './MarketHero.tsx'
import { MarketInstrumentContext } from './MarketInstrument.ts'
import { MarketQuoteContext } from './MarketQuoteContext.ts'
import { MarketTab } from './MarketTab.tsx'
import { DetailsPanel, QuoteOverviewPanel } from './quotePanels.tsx'

// Vitest moves this call above the imports, so the panels get the mock as well. A press on another
// instrument then opens nothing, and the tests read from the mock's last call which one was meant.
vi.mock('#market-data/instruments/resolveAndOpenStock.ts', () => ({ resolveAndOpenStock: vi.fn() }))

/**
 * The empty name makes the head fall back to the written code. With the market SH, the code 600030
 * is written as 600030.SH, which is also the form in which requests name it.
 */
const shareOf = (code: string): StockInfo => ({ code, name: '', market: 'SH', type: 'stock' })

/** The research source knows the instrument. */
const BOUND = [{ source: 'infoway' }] as never

/** The instruments whose forecasts were asked for. */
let asked: string[]
/** What the service has, by the names of its datasets. */
let datasets: Record<string, object[]>

// `asked` and `datasets` are shared by the whole file, so they are emptied before each test. The
// stub reads `datasets` when a request arrives, not when it is set up. So a test may fill or
// change it later, even after it has rendered.
beforeEach(async () => {
  asked = []
  datasets = {}
  vi.stubGlobal('fetch', (input: RequestInfo | URL) => {
    // The input may be a Request, a URL or a text, and a relative path has no host, so the page's
    // own address completes it.
    const { pathname, searchParams } = new URL(input instanceof Request ? input.url : input, location.href)
    if (pathname.endsWith('/forecast')) asked.push(searchParams.get('ts_code')!)
    // The last part of the path is the dataset's name. One that the test hasn't filled is answered
    // with success and no rows, so its panel shows that it is empty and not that it failed.
    const rows = datasets[pathname.split('/').at(-1)!] ?? []
    return Promise.resolve(Response.json({ success: true, data: { rows } }))
  })
  // This restores every stubbed global, so it also covers a fetch that the test itself puts in
  // later.
  onTestFinished(() => void vi.unstubAllGlobals())
  await Promise.all([speak('en'), openWorkspace()])
  // The forecast panel is in this section, and `asked` counts the requests for forecasts. Tests
  // about the overview choose their section before they render.
  rightPanelSectionStore.getState().setSection('market', 'results')
})

/**
 * The credentials and the store's flag are set together, and no login request is made. Called
 * after rendering, it shows how mounted panels react to a sign-in.
 */
function signIn() {
  adoptCredentials('ann', 'ann')
  useAuthStore.setState({ isLoggedIn: true })
}

/**
 * The workspace gets the symbol before the tab is rendered with it, so the two agree. The returned
 * function renders the same mounted tab with another symbol, as when a reader runs through a list.
 * Mounting a new tab instead would lose what the tab remembers of the symbols before.
 */
async function openTab(code: string) {
  const show = (next: string) => {
    workspace().setCurrentSymbol(shareOf(next))
    return <MarketTab currentSymbol={shareOf(next)} />
  }
  const { rerender } = await render(show(code))
  return (next: string) => rerender(show(next))
}

test('running through a list asks for the first and the last instrument only', async () => {
  signIn()
  const show = await openTab('600000')
  // The first request has to arrive while the clock still runs. With the fake one in place,
  // nothing would move the time on for it.
  await expect.poll(() => asked).toEqual(['600000.SH'])
  // On a busy machine the real clock would make a reader's pause of the time between two of them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  // The fake clock stands still during these four steps, so no pause passes between them, however
  // slow the machine is.
  for (const code of ['600001', '600002', '600003', '600004']) await show(code)
  // Each try of the poll moves the fake clock on by 250 ms and then reads the newest request. So
  // the pause that the tab waits for passes, though no timer runs by itself.
  const lastAsked = () => vi.advanceTimersByTimeAsync(250).then(() => asked.at(-1))
  await expect.poll(lastAsked).toBe('600004.SH')
  // Five instruments were shown. The bound leaves room for one request between the first and the
  // last, but not for one per instrument.
  expect(asked.length).toBeLessThanOrEqual(3)
})

// A guest sees a request to log in within each open section, so counting these tells how many of
// the four sections are open. The steps run from one closed section to none open, then one open,
// and back to all four.
test('nothing is asked for a guest, and a sign-in fills the panels', async () => {
  await openTab('600010')
  const openSections = () => document.querySelectorAll('.login-to-view').length
  await expect.poll(openSections).toBe(4)
  for (const [button, count] of [
    ['Earnings flash', 3],
    ['Collapse all', 0],
    ['Earnings flash', 1],
    ['Collapse all', 0],
    ['Expand all', 4],
  ] as const) {
    // The steps build on each other. The same button closes its section at first, giving 3, and
    // opens it after everything was collapsed, giving 1.
    await page.getByRole('button', { name: button }).click()
    await expect.poll(openSections).toBe(count)
  }
  // Opening and closing sections sent no forecast request for the guest. The last step left the
  // four sections open, so the forecast panel is there to load as soon as the sign-in follows,
  // without another render.
  expect(asked).toEqual([])
  signIn()
  await expect.poll(() => asked).toEqual(['600010.SH'])
})

// One mounted tab goes through three states: no instrument, a share, and a share under replay.
// With `hasHead` false, the overview has just the company profile and the chips, and no section
// for the day's figures.
test('the tab tells what to choose, what its own head has not told yet, and nothing of a replayed share', async () => {
  rightPanelSectionStore.getState().setSection('market', 'overview')
  const share = shareOf('600015')
  const { rerender } = await render(<MarketTab currentSymbol={null} />)
  const told = () => document.querySelector('.market-tab')?.textContent
  expect(told()).toBe('Choose an instrument')
  workspace().setCurrentSymbol(share)
  await rerender(<MarketTab currentSymbol={share} hasHead={false} />)
  const sections = () => Array.from(document.querySelectorAll('.market-section h3'), ({ textContent }) => textContent)
  await expect.poll(sections).toEqual(['Company profile', 'Chip overview'])
  // A chart index together with a cursor time puts the workspace into replay. The current figures
  // would give away what comes after the cursor, so the whole text of the tab gives way to one
  // sentence.
  useAppStore.setState({ replayChartIndex: 0, replayCursorTime: 1 })
  await expect.poll(told).toBe('Hidden during the replay')
})

// Neither a quote nor a candle is given, so `quoteError` alone decides. With null the panel has no
// text yet, and with an error it says that it failed. A panel that told of a failure too early
// would fail at the first of the two checks.
test('a day without a price is loading until its quote has failed', async () => {
  signIn()
  const day = (quoteError: string | null) => (
    <MarketInstrumentContext value={shareOf('600016')}>
      <MarketQuoteContext value={{ quoteError }}>
        <QuoteOverviewPanel />
      </MarketQuoteContext>
    </MarketInstrumentContext>
  )
  const { container, rerender } = await render(day(null))
  expect(container.textContent).toBe('')
  await rerender(day('Broken'))
  expect(container.textContent).toBe('Failed to load')
})

// The candle is the same in both halves, and just the timeframe changes. A daily bar may serve as
// the day's range, but the high and low of one minute say nothing of the day.
test('the bar of a minute is not shown as the day of an instrument without a quote', async () => {
  rightPanelSectionStore.getState().setSection('market', 'overview')
  const index: StockInfo = { code: '000300', name: '', market: 'SH', type: 'index' }
  const lastCandle = { time: 1, open: 11, high: 13, low: 10, close: 12, volume: 100 }
  workspace().setCurrentSymbol(index)
  workspace().setTimeframe('1d')
  await render(<MarketTab currentSymbol={index} lastCandle={lastCandle} />)
  const range = () => document.querySelector('.day-range')?.textContent
  // The low of 10.00 and the high of 13.00 stand in two elements, whose texts join without a
  // space.
  await expect.poll(range).toBe('10.0013.00')
  workspace().setTimeframe('1m')
  // The range is absent altogether, so the optional chain gives undefined. An empty range element
  // would give an empty text and fail.
  await expect.poll(range).toBeUndefined()
})

// Both prices are measured against the previous close of 10: 11 is +1.00 or +10.00%, and 9.5 is
// −0.50 or −5.00%. The expected minus is the typographic one, not a hyphen.
test.each([
  { name: 'a rise', price: 11, sign: '1', change: '+1.00 +10.00%' },
  { name: 'a fall', price: 9.5, sign: '-1', change: '−0.50 −5.00%' },
])('$name has its colour on a phone, and so has each price of the day', async ({ price, sign, change }) => {
  const share = shareOf('600020')
  workspace().setCurrentSymbol(share)
  const day = { open: 10, high: 12, low: 9, preClose: 10 }
  // The phone view is given no quote by its props, so this one is put into the quote store before
  // rendering, for the symbol that the workspace already has.
  ingestSnapshotQuote(share, { ...day, price, time: Date.now() })
  await render(<MobileMarketView visible isFull={false} onFullChange={() => {}} />)
  const head = () => document.querySelector<HTMLElement>('.market-view__hero')
  await expect.poll(() => head()?.querySelector('span')?.textContent).toBe(change)
  const figures = document.querySelectorAll<HTMLElement>('.market-view__figures dd[data-sign]')
  const dayFigures = Array.from(figures, (figure) => [figure.parentElement!.textContent, figure.dataset['sign']])
  // The figures of the day have signs of their own, which don't follow the head. Against the
  // previous close of 10, the opening of 10 has 0, the high of 12 has 1 and the low of 9 has −1,
  // both on the rising and on the falling day.
  expect({ head: head()!.dataset['sign'], day: dayFigures }).toEqual({
    head: sign,
    day: [
      ['Open10.00', '0'],
      ['High12.00', '1'],
      ['Low9.00', '-1'],
    ],
  })
})

// Each measure has another value, so two that changed places would be noticed. Of the pairs, the
// view shows the trailing one: P/E is 21 and not 20, and P/S is 5 and not 4. Market values arrive
// in units of ten thousand, so 900,000 becomes 9.00B and 600,000 becomes 6.00B.
test('on a phone, too, each figure of a company stands behind its own name', async () => {
  signIn()
  const worth = { pe: 20, pe_ttm: 21, pb: 3, ps: 4, ps_ttm: 5, dv_ttm: 1.5, total_mv: 900_000, circ_mv: 600_000 }
  datasets = {
    daily_basic: [{ ts_code: '600025.SH', trade_date: '20260303', turnover_rate: 2, volume_ratio: 1.2, ...worth }],
  }
  workspace().setCurrentSymbol(shareOf('600025'))
  await render(<MobileMarketView visible isFull={false} onFullChange={() => {}} />)
  await expect
    .poll(() => figuresIn(document))
    .toEqual([
      'Turnover rate 2.00%',
      'Vol ratio 1.20',
      'P/E 21.00',
      'P/B 3.00',
      'Market cap 9.00B',
      'Float cap 6.00B',
      'Dividend yield 1.50%',
      'P/S 5.00',
    ])
})

// Hero, day and details share one context here, as they do in the tab. The change is given as it
// stands and isn't derived from the quote: it is −0.5 although the price of 10.5 lies above the
// previous close of 10. So the head must show the context's change, not one of its own reckoning.
test('each figure of the day and of the company stands behind its own name', async () => {
  signIn()
  const stock = shareOf('600030')
  const day = { open: 10.1, high: 11, low: 9, preClose: 10, price: 10.5, volume: 3_000_000, turnover: 31_000_000 }
  const quote = toSnapshotQuote(stock, day)
  const worth = { peTtm: 21, pb: 3, psTtm: 5, dvTtm: 1.5, totalMv: 900_000, circMv: 600_000 }
  const dailyBasic = { ...worth, totalShare: 80_000, floatShare: 50_000 } as DailyBasic
  await render(
    <MarketInstrumentContext value={stock}>
      <MarketQuoteContext value={{ quoteSnapshot: quote, dailyBasic, change: -0.5, changePercent: -4.76 }}>
        <MarketHero />
        <QuoteOverviewPanel />
        <DetailsPanel />
      </MarketQuoteContext>
    </MarketInstrumentContext>,
  )
  const facts = Array.from(document.querySelectorAll('dl > div'), ({ children }) => [
    children[0]!.textContent,
    children[1]!.textContent,
  ])
  // The volume of 3,000,000 shares is 30,000 lots of 100. The average is turnover by volume,
  // 31,000,000 / 3,000,000 = 10.33, and the range is (11 − 9) / 10 = 20.00% of the previous close.
  // Share counts come in ten thousands, so 80,000 is 800.00M. The two measures that the record
  // lacks show dashes and keep their places.
  expect(Object.fromEntries(facts)).toEqual({
    Open: '10.10',
    Volume: '30.00K lots',
    'Prev close': '10.00',
    Turnover: '31.00M',
    Average: '10.33',
    'Turnover rate': '--',
    Range: '20.00%',
    'Vol ratio': '--',
    'P/E TTM': '21.00',
    'Market cap': '9.00B',
    'P/B': '3.00',
    'Float cap': '6.00B',
    'P/S TTM': '5.00',
    'Total shares': '800.00M',
    'Dividend yield': '1.50%',
    'Float shares': '500.00M',
  })
  const marks = Array.from(document.querySelectorAll('.day-range line'), (line) => line.getAttribute('x1'))
  // The scale runs from the low of 9 to the high of 11. The opening of 10.1 lies at 1.1 / 2 = 55%,
  // and the price of 10.5 at 1.5 / 2 = 75%. The first line is drawn without an x1 attribute, hence
  // null.
  expect(marks).toEqual([null, '55%', '75%'])
  // The code stands once, because the share has no name and the code takes its place in the
  // heading. Price, market badge and change follow in this order.
  expect(document.querySelector('.market-hero')?.textContent).toBe('600030.SH10.50A-shares−0.50 −4.76%')
  expect(miscoloredIn(document)).toEqual([])
})

// Measures of a company are reckoned per trading day. Their date is told when it isn't the day of
// the quote, since a reader would otherwise take them for today's. When the two days are the same,
// there is no note at all, and the text is undefined.
test.each([
  { name: 'the day of the price', tradeDate: '20260306', note: undefined },
  { name: 'an earlier day', tradeDate: '20260305', note: '2026-03-05' },
])("a company's value of $name has the date that it needs", async ({ tradeDate, note }) => {
  signIn()
  const stock = shareOf('600040')
  // The time has its offset, so the quote falls on 6 March in the market's zone, whatever zone the
  // browser is in.
  const quote = toSnapshotQuote(stock, { price: 10, time: Date.parse('2026-03-06T10:00:00+08:00') })
  await render(
    <MarketInstrumentContext value={stock}>
      <MarketQuoteContext value={{ quoteSnapshot: quote, dailyBasic: { tradeDate } as DailyBasic }}>
        <DetailsPanel />
      </MarketQuoteContext>
    </MarketInstrumentContext>,
  )
  expect(document.querySelector('.market-section__note')?.textContent).toBe(note)
})

// The pair is given a volume and a turnover of 3, and neither is shown, nor an average. Its prices
// have five decimals. The future shows the previous settlement of 2950 in place of the previous
// close, yet its range is measured against the close: (3100 − 2900) / 3000 = 6.67%, where the
// settlement would give 6.78%.
test.each([
  {
    stock: { code: 'EUR/USD', market: 'FX', type: 'forex' },
    day: { open: 1.1, high: 1.2, low: 1, preClose: 1, price: 1.1, volume: 3, turnover: 3 },
    shown: ['Open 1.10000', 'Prev close 1.00000', 'Range 20.00%'],
  },
  {
    // Its turnover counts tons, and its volume lots.
    stock: { code: 'RB9999.SHF', market: 'FUTURES', type: 'futures' },
    day: { open: 3010, high: 3100, low: 2900, preClose: 3000, previousSettlement: 2950, volume: 3, turnover: 91_500 },
    shown: ['Open 3010', 'Volume 3 lots', 'Prev settlement 2950', 'Turnover 91.50K', 'Range 6.67%'],
  },
])('the day of a $stock.type has the figures that its market knows', async ({ stock, day, shown }) => {
  // A case without a price of its own gets its opening as the price below, because `day` is spread
  // after that default. The cast is needed, as the literals of the cases are widened to plain
  // strings.
  const instrument = { ...stock, name: '' } as StockInfo
  await render(
    <MarketInstrumentContext value={instrument}>
      <MarketQuoteContext value={{ quoteSnapshot: toSnapshotQuote(instrument, { price: day.open, ...day }) }}>
        <QuoteOverviewPanel />
      </MarketQuoteContext>
    </MarketInstrumentContext>,
  )
  expect(figuresIn(document)).toEqual(shown)
})

// Monday's market opens at 09:30, and its auction has a price from 09:25.
test.each([
  {
    name: 'of Friday say since when the market rests',
    quoted: '2026-03-06T15:00:00+08:00',
    note: 'Closed 03/06 15:00',
  },
  { name: "of Monday's auction do not", quoted: '2026-03-09T09:25:00+08:00', note: 'Live' },
])('before the opening, figures $name', async ({ quoted, note }) => {
  // Just the date is faked, so the timers that rendering needs still run. At 09:27 the market
  // isn't open yet in either case, and the time of the quote alone makes the difference.
  vi.useFakeTimers({ now: Date.parse('2026-03-09T09:27:00+08:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const stock = shareOf('600050')
  const quote = toSnapshotQuote(stock, { price: 10, time: Date.parse(quoted) })
  await render(
    <MarketInstrumentContext value={stock}>
      <MarketQuoteContext value={{ quoteSnapshot: quote, freshnessTag: { level: 'realtime', text: 'Live' } }}>
        <QuoteOverviewPanel />
      </MarketQuoteContext>
    </MarketInstrumentContext>,
  )
  // Friday's quote loses the tag "Live", although the context still gives it, and gets the time
  // since when the market rests. The auction's quote, two minutes old, keeps the tag.
  expect(document.querySelector('.market-section__note')?.textContent).toBe(note)
})

/**
 * The futures panels ask for a contract and not for a share, so their cases bring this instrument.
 * Cases without one use the share 600060.
 */
const FUTURE: StockInfo = { code: 'RB9999.SHF', name: '', market: 'FUTURES', type: 'futures' }
const HOLDER = { holder_name: 'Ann', ann_date: '20260303', end_date: '20251231' }
const OWN = { ts_code: '600060.SH', trade_date: '20260303' }
const FORECAST = { end_date: '20251231', ann_date: '20260131' }
/**
 * Member A leads the long side and B the short one, so the two rankings have opposite orders. Long
 * is 50 + 20 = 70 and short is 10 + 90 = 100, a net position of −30. Today long changed by 5 − 2 =
 * +3 and short by −1 + 9 = +8, so the net changed by −5.
 */
const POSITIONS = [
  { trade_date: '20260303', broker: 'A', vol: 90, long_hld: 50, long_chg: 5, short_hld: 10, short_chg: -1 },
  { trade_date: '20260303', broker: 'B', vol: 80, long_hld: 20, long_chg: -2, short_hld: 90, short_chg: 9 },
]

// Each case names a dataset, its panel, the rows served and the texts expected, heads first. Some
// cells are derived: a profit of 3.0B after 2.0B is +50.0%, share dividends of 0.1 and 0.2 make
// 0.30, and the two members of the futures market traded 90 + 80 = 170. Northbound names aren't in
// the rows, and columns without a value show dashes. A case adds hints, tones or notes where its
// panel has them.
test.each([
  {
    dataset: 'stk_holdertrade',
    Panel: HolderTradesPanel,
    rows: [{ ...HOLDER, in_de: 'DE', change_vol: 2e6, avg_price: 12.5 }],
    shown: ['Holder Trade Shares Price', 'Ann Sold 2.0M 12.50', '2026-03-03'],
    tones: ['Sold down'],
  },
  {
    dataset: 'top10_holders',
    Panel: Top10HoldersPanel,
    rows: [{ ...HOLDER, hold_amount: 3e6, hold_ratio: 4.5, hold_change: -1e6 }],
    shown: ['Holder Shares Ratio Change', 'Ann 3.0M 4.50% −1.0M'],
    notes: ['2025-12-31'],
  },
  {
    dataset: 'express',
    Panel: ExpressPanel,
    rows: [{ end_date: '20251231', ann_date: '20260203', revenue: 9e9, n_income: 3e9, yoy_net_profit: 2e9 }],
    shown: ['Period Revenue Net profit YoY', '2025 full 9.0B 3.0B +50.0%', 'Announced 2026-02-03'],
  },
  {
    dataset: 'dividend',
    Panel: DividendPanel,
    rows: [
      { end_date: '20251231', div_proc: '实施', cash_div: 0.25, stk_div: 0.1, stk_bo_rate: 0.2, ex_date: '20260601' },
    ],
    shown: ['Period Plan Cash Shares Ex-date', '2025 full Paid 0.25 0.30 2026-06-01'],
    tones: ['0.25 up'],
  },
  {
    dataset: 'fut_holding',
    Panel: FutHoldingSummaryPanel,
    stock: FUTURE,
    rows: POSITIONS,
    shown: [
      'Net position −30Long 70, short 100',
      'Change today −5Long +3, short +8',
      'Top 5, long / short 100.0% / 100.0%Traded: 170',
      'Most long Held Change',
      'A 50 +5',
      'B 20 −2',
      'Most short Held Change',
      'B 90 +9',
      'A 10 −1',
    ],
    notes: ['2026-03-03'],
  },
  {
    dataset: 'fut_holding',
    Panel: FutHoldingPanel,
    stock: FUTURE,
    rows: POSITIONS,
    shown: ['Member Long Change Short Change', 'A 50 +5 10 −1', 'Traded: 90', 'B 20 −2 90 +9', 'Traded: 80'],
    notes: ['2026-03-03'],
  },
  {
    dataset: 'hsgt_top10',
    Panel: NorthboundTop10Panel,
    rows: [
      { ...OWN, market_type: '3', ts_code: '000001.SZ', amount: 5e8 },
      { ...OWN, market_type: '1', ts_code: '600519.SH', amount: 9e8, buy: 2e8, sell: 7e8, net_amount: -5e8 },
    ],
    shown: [
      'Name Channel Turnover Buy Sell Net',
      'Lanchuan Spirits Shanghai 900.0M 200.0M 700.0M −500.0M',
      'Jingzhou Bank Shenzhen 500.0M -- -- --',
    ],
    notes: ['2026-03-03'],
  },
  {
    dataset: 'fut_wsr',
    Panel: FutWsrPanel,
    stock: FUTURE,
    rows: [{ trade_date: '20260303', warehouse: 'North', vol: 500, vol_chg: -20, unit: 't' }],
    shown: ['Warehouse Stock Change Unit', 'North 500 −20 t'],
    notes: ['2026-03-03'],
  },
  {
    dataset: 'forecast',
    Panel: ForecastPanel,
    rows: [
      { ...FORECAST, type: '预增', p_change_min: 12, p_change_max: 18, summary: 'More fruit' },
      { ...FORECAST, end_date: '20250630', type: '首亏', p_change_min: -80, p_change_max: -60, summary: 'Frost' },
    ],
    shown: [
      'Period Type Net profit Announced',
      '2025 full Large rise +12 – 18% 2026-01-31',
      '2025 half To loss −80 – −60% 2026-01-31',
    ],
    hints: ['More fruit', 'Frost'],
    tones: ['Large rise up', 'To loss down'],
  },
  {
    dataset: 'block_trade',
    Panel: BlockTradePanel,
    rows: [{ ...OWN, price: 10, vol: 2e6, amount: 3e7, buyer: 'North Street', seller: 'South Street' }],
    shown: ['Date Price Volume Turnover', '2026-03-03 10.00 2.0M 30.0M', 'Buy North StreetSell South Street'],
    hints: ['North Street', 'South Street'],
  },
  {
    dataset: 'share_float',
    Panel: ShareFloatPanel,
    rows: [
      { float_date: '20250105', float_share: 1e6, float_ratio: 1, holder_name: 'Ann' },
      { float_date: '20990105', float_share: 3e6, float_ratio: 6, holder_name: 'Bob' },
    ],
    shown: ['Date Shares Of total', '2099-01-05 3.0M 6.00%', 'BobPlannedLarge', '2025-01-05 1.0M 1.00%', 'Ann'],
  },
])('each column of $dataset holds what its head says', async ({ dataset, Panel, rows, shown, stock, ...beside }) => {
  signIn()
  // Releases of shares are planned or past depending on the date. On this one, 2099 is still
  // planned and January 2025 is over. Timers stay real, so polling works.
  vi.useFakeTimers({ now: Date.parse('2026-03-03T20:00+08:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Just the case's dataset has rows. A panel that read another one would stay empty and fail.
  datasets = { [dataset]: rows }
  await render(
    <MarketInstrumentContext value={stock ?? shareOf('600060')}>
      <Panel />
    </MarketInstrumentContext>,
  )
  // The order counts as well. The release of 2099 comes before that of 2025 and the northbound
  // turnover of 900.0M before 500.0M, though the rows are served the other way round.
  await expect.poll(() => figuresIn(document)).toEqual(shown)
  const notes = Array.from(document.querySelectorAll('.market-section__note'), ({ textContent }) => textContent)
  // `beside` holds what a case says of hints, tones and notes. It is spread over empty lists, so a
  // case that names none of them expects none, and an unexpected hint or colour fails too.
  expect({ hints: hintsIn(document), tones: tonesIn(document), notes }).toEqual({
    hints: [],
    tones: [],
    notes: [],
    ...beside,
  })
  expect(miscoloredIn(document)).toEqual([])
})

// The seven trades differ by volume alone, from 1 to 7 million at a price of 50, so the volume
// tells which row is which. The panel starts with five of them.
test('a long list shows its rest when asked, and marks the large trades', async () => {
  signIn()
  const volumes = [1, 2, 3, 4, 5, 6, 7]
  // The amount is volume times price: 50 million for the first trade, 100 million for the second,
  // and so on up to 350 million.
  datasets = {
    block_trade: volumes.map((vol) => ({ ...OWN, ts_code: '600065.SH', price: 50, vol: vol * 1e6, amount: vol * 5e7 })),
  }
  await render(
    <MarketInstrumentContext value={shareOf('600065')}>
      <BlockTradePanel />
    </MarketInstrumentContext>,
  )
  // The third column holds the volume, such as 3.0M, of which parseInt keeps the 3. Head cells are
  // no td and drop out.
  const volumesOf = (rows: string) =>
    Array.from(document.querySelectorAll(`${rows} td:nth-child(3)`), ({ textContent }) => parseInt(textContent))
  await expect.poll(() => volumesOf('tr')).toEqual([1, 2, 3, 4, 5])
  await page.getByRole('button', { name: 'Show all' }).click()
  // The first trade of 50 million isn't marked, and those from 100 million up are. So the bound
  // for a large trade lies above the one and not above the other.
  expect({ all: volumesOf('tr'), marked: volumesOf('[data-marked]') }).toEqual({
    all: volumes,
    marked: volumes.slice(1),
  })
})

// Two panels stand under one instrument: what the company is, and by which rules it trades. After
// their facts are checked, the test chooses periods and then the dividends, and looks at the
// request, the question for the assistant and the table.
test('the accounts are those of the chosen period, below what the company is', async () => {
  signIn()
  // This is the stub of beforeEach, not the browser's fetch. The new one notes the period of a
  // request for the accounts and hands it on, so `datasets` still gives the answers.
  const serve = fetch
  let periodAsked: string | null = null
  vi.stubGlobal('fetch', (input: string) => {
    const { pathname, searchParams } = new URL(input, location.href)
    if (pathname.endsWith('infoway_statistics')) periodAsked = searchParams.get('period_type')
    return serve(input)
  })
  const shares = { total_shares: 9e9, circulating_shares: 6e9, eps: 1, eps_ttm: 2, bps: 3 }
  const company = { exchange: 'NASDAQ', industry: 'Fruit', ceo: 'Ann', total_employees: 500, founded: '1976' }
  datasets = { infoway_symbol_info: [{ ...shares, ...company, website: 'pear.example', isin: 'US1' }] }
  const traded = { lotSize: 1, tickSize: 0.01, currency: 'USD', providerBindings: BOUND }
  // Currency, lot size and tick size come from the instrument's record and not from a dataset. The
  // binding tells that the research source knows the share.
  const stock = usStock('PEAR', { instrumentId: 'global.us-stock.infoway.pear', ...traded })
  // The last entry of the holidays is no date, and the expected list ends before it.
  datasets['infoway_trading_schedule'] = [
    {
      timezone: 'America/New_York',
      trading_hours: { summary: ['09:30–16:00'] },
      break_time: { summary: ['none'] },
      holidays: {
        dates: ['2026-07-03', '2026-09-07', '2026-11-26', '2026-12-25', '2027-01-01', '2027-01-18', 'later'],
      },
    },
  ]
  await render(
    <MarketInstrumentContext value={stock}>
      <InfowayFinancialsPanel />
      <InstrumentResearchPanel />
    </MarketInstrumentContext>,
  )
  await expect
    .poll(() => figuresIn(document))
    .toEqual([
      'Exchange NASDAQ',
      'Industry Fruit',
      'Total shares 9,000,000,000',
      'Float shares 6,000,000,000',
      'EPS 1',
      'EPS TTM 2',
      'BPS 3',
      'CEO Ann',
      'Employees 500',
      'Founded 1976',
      'Website pear.example',
      'ISIN US1',
      'Currency USD',
      'Lot size 1',
      'Tick size 0.01',
      'Time zone America/New_York',
      'Hours 09:30–16:00',
      'Breaks none',
      'Next holidays 2026-07-032026-09-072026-11-262026-12-252027-01-012027-01-18',
    ])
  const payout = { exDate: '20260601', recordDate: '20260602', paymentDate: '20260620', amount: 0.25 }
  // The accounts are filled after the first figures have been compared, so those hold company
  // facts and rules alone. Choosing another period sends a new request, which finds these rows.
  datasets['infoway_statistics'] = [{ ...IN_DOLLARS, itemId: 'Margin', itemValue: 5 }]
  datasets['infoway_dividend_payout'] = [{ ...IN_DOLLARS, ...payout }]
  // The request has the short code of the period, while the question for the assistant has words.
  // One row was served, so the question speaks of one period. The exact name keeps "Year" from
  // matching "Half-year" as well.
  for (const [name, period, told] of [
    ['Half-year', 'fh', '1 half-year'],
    ['Year', 'fy', '1 year'],
  ] as const) {
    await page.getByRole('radio', { name, exact: true }).click()
    await expect.poll(() => periodAsked).toBe(period)
    await page.getByRole('button', { name: /^Ask/ }).click()
    expect(getAskAiMenuState()?.values['periods']).toBe(told)
  }
  await page.getByRole('button', { name: 'Dividends' }).click()
  // The three dates stand in the order of ex-date, record and payment. The unit "USD/share" is
  // built from the currency that IN_DOLLARS gives the row.
  await expect.poll(() => figuresIn(document)).toContain('2026-06-01 2026-06-02 2026-06-20 0.25 USD/share')
})

/** What the research source says of its amounts. Without it, none is shown. */
const IN_DOLLARS = {
  source: 'infoway',
  asOf: 1,
  period: '2026Q3',
  scale: 1,
  unit: 'currency',
  currency: 'USD',
  unitSource: 'documented',
  scaleSource: 'documented',
  currencySource: 'documented',
}

/**
 * A US share that the research source knows. Tests derive other markets from it by a spread, which
 * keeps the binding, so the market alone makes the difference.
 */
const ABROAD = usStock('AAPL', { providerBindings: BOUND })

/** Each panel is about an instrument of its own. */
const panelsOf = (cases: readonly { Panel: ComponentType; stock: StockInfo }[]) =>
  cases.map(({ Panel, stock }, place) => (
    <MarketInstrumentContext key={place} value={stock}>
      <Panel />
    </MarketInstrumentContext>
  ))

// The coin has no provider bindings, and hasTradingRules is true for it by its type. It has no
// currency either, so the panel refers to the pair. The tick size is the record's own, while
// session and time zone come from the schedule.
test('a coin has the rules of a market that never rests', async () => {
  signIn()
  datasets = { infoway_trading_schedule: [{ is_24_7: true, timezone: 'UTC' }] }
  const coin: StockInfo = { code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto', tickSize: 0.01 }
  await render(panelsOf([{ Panel: InstrumentResearchPanel, stock: coin }]))
  await expect
    .poll(() => figuresIn(document))
    .toEqual(['Currency That of the pair', 'Tick size 0.01', 'Session 7×24', 'Time zone UTC'])
})

// The table gets its rows as a prop, so neither a sign-in nor a context is needed. The percentages
// are given by the rows and match them: 2 against 1.5 is 33.33% more, and 7 against 8 billion is
// 12.5% less.
test('earnings stand beside what was expected of them', async () => {
  const earned = { epsActual: 2, epsEstimate: 1.5, epsPercentage: 33.33 }
  const sold = { revenueActual: 7e9, revenueEstimate: 8e9, revenuePercentage: -12.5 }
  await render(<InfowaySectionTable type="infoway_earnings" rows={[{ ...IN_DOLLARS, ...earned, ...sold }]} />)
  expect(Array.from(document.querySelectorAll('td'), ({ textContent }) => textContent)).toEqual([
    '2026Q3',
    '2 USD/share',
    '1.5 USD/share',
    '33.33%',
    '7.0B',
    '8.0B',
    '−12.5%',
  ])
  // Revenues are shortened in their cells, and the hint keeps the full amount with its currency.
  // Earnings per share are short already and have no hint.
  expect(hintsIn(document)).toEqual(['7,000,000,000 USD', '8,000,000,000 USD'])
  expect(miscoloredIn(document)).toEqual([])
})

// The rows are served in another order than they are shown: profitability comes before solvency,
// and the newer quarter before the older. The year's change is relative to the old value, so a
// margin that went from 20 to 15 has −25%, not −5. An item without a value of the year before gets
// dashes.
test('the accounts stand by subject, each with its change since the year before', async () => {
  const item = (itemId: string, itemGroup: string, period: string, itemValue: number, unit = 'percent') => {
    return { ...IN_DOLLARS, itemId, itemName: itemId, itemGroup, period, itemValue, unit }
  }
  const rows = [
    item('Debt', 'solvency_ratios', '2026Q3', 3, 'times'),
    item('Margin', 'profitability_ratios', '2025Q3', 20),
    item('Margin', 'profitability_ratios', '2026Q3', 15),
  ]
  await render(<InfowaySectionTable type="infoway_statistics" rows={rows} />)
  expect(figuresIn(document)).toEqual([
    'Item 2026Q3 2025Q3 Now YoY',
    'Profitability',
    'Margin 15.00% 20.00% -- −25%',
    'Solvency',
    'Debt 3.00× -- -- --',
  ])
  expect(miscoloredIn(document)).toEqual([])
})

// One row feeds the whole panel, and a second dataset gives the dates and figures of the reports.
// The cards are checked first, then their questions for the assistant, then what the details add,
// and at last the ways to other instruments.
test('what analysts think of a company, and how it is valued, stands behind its own name', async () => {
  signIn()
  const stock = usStock('AAPL', { instrumentId: 'global.us-stock.infoway.aapl', providerBindings: BOUND })
  const targets = { target_low: 9, target_high: 15, close: 12, date: '2026-03-01', trend: [1, 3] }
  const ratings = { total: 10, buy: 6, hold: 3, sell: 1, ...targets }
  // Dividend yields are fractions, so 0.03 is shown as 3.00%, while the other measures are shown
  // as they are. Only the P/E has a rank and a remark here, and its row alone carries them.
  const valuation = {
    cur_pe: 28,
    avg_pe: 20,
    pe_rank: 3,
    rank_total: 40,
    pe_tips: 'Above its average',
    cur_pb: 3,
    avg_pb: 4,
    cur_ps: 5,
    avg_ps: 6,
    cur_dvd_yld: 0.03,
    avg_dvd_yld: 0.02,
  }
  const industry = { name: 'Orchards', rank: 3, stock_num: 40, rise_num: 25, fall_num: 12 }
  const details = {
    panorama: { belonged_industry: industry, tags: ['Dividend payer'] },
    company: {
      company_profile: { company_name_en: 'Pear', profile: 'Grows fruit' },
      related: [{ counter_id: 'PLUM', name: 'Plum' }],
      historical: {
        currency: 'USD',
        business: [
          { name: 'Fruit', value: 75 },
          { name: 'Juice', value: 25 },
        ],
        regionals: [{ name: 'Europe', value: 8 }],
      },
    },
    concepts: { concept: { tags: [{ counter_id: 'BK1', name: 'Food', chg: -1.2, inflow: 5e6 }] } },
    events: {
      items: [
        { id: '1', date: '2026-03-03', act_desc: 'Harvest report', date_type: 'After the close' },
        { id: '2', date: '2026-03-04', act_desc: 'Meeting', is_delay: true, delay_content: 'by a storm' },
        { id: '3', date: '2026-03-05', act_desc: 'Call', live: true },
      ],
    },
  }
  // The two halves of the same row: what was last reported, and what is expected next.
  const [last, next] = [
    { latestReportedPeriod: '2026Q1', latestEpsActual: 1, latestRevenueActual: 5e9 },
    { nextPeriod: '2026Q2', nextEpsEstimate: 2, nextRevenueEstimate: 6e9 },
  ]
  datasets = {
    infoway_security_intelligence: [{ ratings, valuation, ...details }],
    infoway_earning_status: [{ ...IN_DOLLARS, ...last, ...next }],
  }
  await render(
    <MarketInstrumentContext value={stock}>
      <SecurityIntelligencePanel />
    </MarketInstrumentContext>,
  )
  // Texts are trimmed, since some elements have spaces around their content.
  const textsIn = (selector: string) =>
    Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent.trim())
  // Everyone who has no opinion is the rest of the total: 10 − 6 − 3 − 1 = 0. The row is shown
  // even at 0.
  await expect
    .poll(() => textsIn('dl > div'))
    .toEqual(['Buy6', 'Target, low9.00', 'Hold3', 'Target, high15.00', 'Sell1', 'Close then12.00', 'No opinion0'])
  expect(textsIn('.valuation-row')).toEqual([
    'PE28.00Average 20.00 · Rank 3/40 · Above its average',
    'PB3.00Average 4.00',
    'PS5.00Average 6.00',
    'Dividend yield3.00%Average 2.00%',
  ])
  for (const [card, told] of [
    ['Analysts', { summary: '10 analysts, Buy 6, Hold 3, Sell 1, Target, low 9.00, Target, high 15.00' }],
    ['Valuation', { metrics: 'PE 28.00, PB 3.00, PS 5.00, Dividend yield 3.00%' }],
  ] as const) {
    // The button within the heading fills the question. Its values must be those that the card
    // shows, with their labels, so that the assistant speaks of the same figures as the reader
    // sees.
    await page.getByRole('heading', { name: card }).getByRole('button').click()
    expect(getAskAiMenuState()?.values).toMatchObject(told)
  }
  // The details are opened just now, after the checks of the cards above.
  await page.getByRole('button', { name: 'Details' }).click()
  // Business and regions are shares of their own sums: 75 of 100 is 75.0%, and Europe is the one
  // region, so its 8 is 100.0%. An event adds when it takes place, why it is delayed, or that it
  // is live. The selector leaves out rows of chips that are empty.
  await expect
    .poll(() => textsIn('.research-card:last-of-type :is(p, li, .research-chips:not(:empty))'))
    .toEqual([
      'Pear Orchards',
      'Grows fruit',
      'Rank 3 of 40 in the industry · 25 up, 12 down',
      'Dividend payer',
      'FoodInflow +5.0M−1.20%',
      'Fruit75.0%',
      'Juice25.0%',
      'Europe100.0%',
      'Plum',
      'Harvest report2026-03-03 · After the close',
      'Meeting2026-03-04 · Delayed by a storm',
      'Call2026-03-05 · Live',
    ])
  const bars = document.querySelectorAll<HTMLElement>('.consensus-bar span, .share-bars i')
  // The first width is the part of the 10 analysts who say buy, 6 / 10. The other three are the
  // bars of Fruit, Juice and Europe.
  expect(Array.from(bars, ({ style }) => style.width)).toEqual(['60%', '75%', '25%', '100%'])
  // The trend of 1 and 3 is drawn from the left edge at 0 to the right one at 120. SVG counts
  // downwards, so the lowest value lies at 30 and the highest at 2.
  expect({
    card: textsIn('.research-card h4')[0],
    course: document.querySelector('.mini-trend polyline')?.getAttribute('points'),
    tones: tonesIn(document),
  }).toEqual({ card: 'Analysts10 analystsAsk AI', course: '0,30 120,2', tones: ['6 up', '1 down'] })
  // Here revenues are written out in full and not shortened as in the table of earnings.
  await expect
    .poll(() => textsIn('.market-facts[data-wide] > div'))
    .toEqual([
      'Last report2026Q1',
      'Next report2026Q2',
      'Last EPS1 USD/share',
      'Expected EPS2 USD/share',
      'Last revenue5,000,000,000 USD',
      'Expected revenue6,000,000,000 USD',
    ])
  expect(miscoloredIn(document)).toEqual([])
  const cards = () => textsIn('.research-card .research-card h4')
  // The first press on the concept opens a card for its members within the details, and the second
  // closes it again. The card is named by its heading, so its presence is enough, and no members
  // have to be served.
  for (const members of [['Food'], []]) {
    await page.getByRole('button', { name: 'Food' }).click()
    await expect.poll(cards).toEqual(members)
  }
  await page.getByRole('button', { name: 'Plum' }).click()
  // The company's identifier is what gets resolved, not the name on its button, and the market is
  // that of the instrument shown.
  expect(vi.mocked(resolveAndOpenStock).mock.lastCall?.[0]).toEqual({ displaySymbol: 'PLUM', market: 'US' })
})

// The reply as a whole succeeds, and its `errors` name the part that broke. So the valuation must
// still be shown, beside a button for another try and a note that something is missing.
test('a part of a company that its source lacks can be asked for again, and the rest is shown', async () => {
  signIn()
  datasets = { infoway_security_intelligence: [{ valuation: { cur_pe: 28 }, errors: { ratings: 'Broken' } }] }
  await render(panelsOf([{ Panel: SecurityIntelligencePanel, stock: ABROAD }]))
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  // The pattern checks the beginning alone, because no average was served for the P/E.
  expect(document.querySelector('.valuation-row')?.textContent).toMatch(/^PE28\.00/)
  await expect.element(page.getByText('some is missing')).toBeVisible()
})

// Two panels with unlike instruments are rendered side by side, and their figures are read as one
// list: five of the market, then five of the company.
test('a market says when it is closed, and a company where it is listed', async () => {
  signIn()
  // The offset of −05:00 is New York's at this date, before summer time. At 10:00 the session from
  // 09:30 to 16:00 is on, so the status is open wherever the test runs.
  vi.useFakeTimers({ now: Date.parse('2026-03-03T10:00-05:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const basics = { fullname: 'Lanchuan Spirits Co.', area: '上海', market: '主板', list_date: '20010827', is_hs: 'H' }
  // The calendar below covers 3 to 6 March. The 5th isn't among these days, so it must be told as
  // closed, while the 6th is a trading day and a half one.
  const open = ['20260303', '20260304', '20260306']
  datasets = {
    stock_basic: [{ ts_code: '600519.SH', ...basics }],
    infoway_market_hours: [{ market: 'US', trade_schedules: [{ begin_time: '09:30', end_time: '16:00' }] }],
    infoway_trading_days: [
      { beginDay: '20260303', endDay: '20260306', trade_days: open, half_trade_days: ['20260306'] },
    ],
  }
  await render(
    <>
      <MarketInstrumentContext value={usStock('AAPL', { providerBindings: BOUND })}>
        <InfowayMarketProfilePanel />
      </MarketInstrumentContext>
      <MarketInstrumentContext value={shareOf('600519')}>
        <CompanyProfileCard />
      </MarketInstrumentContext>
    </>,
  )
  // The company's region, board and connection arrive as codes or Chinese words and are shown in
  // the language of the reader. Dates of eight digits get their dashes.
  await expect
    .poll(() => figuresIn(document))
    .toEqual([
      'Status Open',
      'Local time 03/03/2026, 10:00',
      'Trading hours 09:30–16:00',
      'Closed on 2026-03-05',
      'Half days 2026-03-06',
      'Full name Lanchuan Spirits Co.',
      'Region Shanghai',
      'Board Main Board',
      'Listed 2001-08-27',
      'Stock Connect Shanghai',
    ])
  // The local time has no zone beside it, so the hint names the one in which it is told.
  expect(hintsIn(document)).toEqual(['America/New_York'])
})

// The evening of a trading day: 3 March is in the calendar, but at 20:00 the session is over.
test('a market that rests says so, and that its calendar is incomplete', async () => {
  signIn()
  vi.useFakeTimers({ now: Date.parse('2026-03-03T20:00-05:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const rows = [{ beginDay: '20260303', endDay: '20260305', trade_days: ['20260303', '20260304'] }]
  // Every address gets this same answer, and none of its rows has trading hours, so the panel
  // leaves that figure out. `partial` says that days may be lacking, and the panel has to say so
  // behind the closed day that it derives.
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data: { rows, partial: true } }))
  await render(panelsOf([{ Panel: InfowayMarketProfilePanel, stock: ABROAD }]))
  await expect
    .poll(() => figuresIn(document))
    .toEqual(['Status Closed', 'Local time 03/03/2026, 20:00', 'Closed on 2026-03-05 · the calendar is incomplete'])
})

// One reply holds all that the panel shows of a market, and the same stub answers for the members
// of a board. The test reads the overview, goes through a board's pages, adds a member to the
// watchlist, opens a leader, changes to another board, and at last renders a cooler mood.
test('a whole market is told by its mood, by what rises and falls, and by its boards', async () => {
  signIn()
  // The leader's code and name derive from the board's, so Banks leads to Banks1 and "Banks One".
  // Thus a press shows which of the two was handed on.
  const boardOf = (name: string, change_pct: number, rise: number, fall: number) => {
    const leader = { leader_code: `${name}1`, leader_name: `${name} One`, leader_last: 12, leader_change_pct: 7 }
    return { code: name, name, change_pct, rise, fall, ...leader }
  }
  const reply = {
    market: 'US',
    breadth: {
      rise: 60,
      flat: 10,
      fall: 30,
      buckets: { rise_less_than_two: 9, fall_less_than_two: 16 },
      as_of_ms: Date.parse('2026-03-03T15:30-05:00'),
    },
    temperature: { temp: 70, sentiment: 60, valuation: 20, temp_intro: 'Warm', ai_summary: 'Banks lead.' },
    industries: [boardOf('Oil', -1, 2, 8), boardOf('Banks', 2, 9, 1)],
    concepts: [boardOf('Fruit', 3, 4, 0)],
    leaders: [boardOf('Banks', 2, 9, 1)],
    // The answer about the members of a board.
    limit: MEMBER_PAGE_ROWS,
    total: MEMBER_PAGE_ROWS + 1,
    members: [{ symbol: 'BNK', name: 'Bank', change_pct: -3, last: 20 }],
  }
  // The page is written into the name of the member, so "Bank 2" proves that the second page was
  // asked for and shown. A request without a page counts as the first. The total is one more than
  // a page holds, which makes a second page.
  vi.stubGlobal('fetch', async (address: string) => {
    const { searchParams } = new URL(address, location.href)
    const number = Number(searchParams.get('page')) || 1
    const members = reply.members.map((member) => ({ ...member, name: `${member.name} ${number}` }))
    return Response.json({ ...reply, plate: searchParams.get('plate'), page: number, members })
  })
  const panel = (
    <MarketInstrumentContext value={usStock('AAPL', { providerBindings: BOUND })}>
      <MarketIntelligencePanel />
    </MarketInstrumentContext>
  )
  const { unmount } = await render(panel)
  // The boards are served with Oil first, but Banks is expected first, as it rises by 2% while Oil
  // falls by 1%. Concepts follow the industries, and the leaders come last.
  await expect
    .poll(() => figuresIn(document))
    .toEqual([
      'Temperature 70/100',
      'Sentiment 60',
      'Valuation 20',
      '0~2% 16',
      'Banks 9 up, 1 down +2.00%',
      'Oil 2 up, 8 down −1.00%',
      'Fruit 4 up, 0 down +3.00%',
      'Banks One 12.00 +7.00%',
    ])
  const breadth = document.querySelectorAll('.breadth__counts, .breadth__rows')
  expect(Array.from(breadth, ({ textContent }) => textContent)).toEqual(['Up 60Flat 10Down 30', '90~2%16'])
  const parts = document.querySelectorAll<HTMLElement>('.breadth__track span, .breadth__rows i')
  // Of 100 shares, 60 rise, 10 rest and 30 fall, which gives the first three widths. The bars of
  // the buckets grow with the square root: 9 beside the largest, 16, is 3 / 4 = 75%, where a plain
  // proportion would give 56%. So small buckets stay visible.
  expect(Array.from(parts, ({ style }) => style.width)).toEqual(['60%', '10%', '30%', '75%', '100%'])
  expect(tonesIn(document)).toEqual(['60 up', 'Up 60 up', 'Down 30 down'])
  const told = document.querySelectorAll('.research-card h4 span, .research-text')
  expect(Array.from(told, ({ textContent }) => textContent)).toEqual([
    'Warm',
    'Summary Banks lead.',
    'As of 03/03 15:30',
    '',
  ])
  // The exact name is needed, because the button of the leader "Banks One" begins with the same
  // word.
  await page.getByRole('button', { name: 'Banks', exact: true }).click()
  await expect.poll(() => figuresIn(document).at(-1)).toMatch(/^Bank 1BNK 20\.00 −3\.00%/)
  // The members are the last figures while a board is open, so the last one tells both the page
  // and, later, whether the board is still open.
  await page.getByRole('button', { name: 'Next page' }).click()
  await expect.poll(() => figuresIn(document).at(-1)).toMatch(/^Bank 2BNK/)
  await page.getByRole('button', { name: 'Add to watchlist' }).click()
  // The member came without a market of its own, so it has to get the one whose overview is shown.
  expect(workspace().watchlist.at(-1)).toMatchObject({ code: 'BNK', market: 'US' })
  await page.getByRole('button', { name: 'Banks One' }).click()
  expect(vi.mocked(resolveAndOpenStock).mock.lastCall?.[0]).toEqual({ displaySymbol: 'Banks1', market: 'US' })
  expect(miscoloredIn(document)).toEqual([])
  // Another board begins at its first page, and a second press closes it.
  for (const last of [/^Bank 1BNK/, /^Banks One 12\.00 \+7\.00%$/]) {
    // The board before was left at page 2. Without a return to the first page, the first press
    // would show "Bank 2". After the second press the members are gone, and the leader is the last
    // figure again.
    await page.getByRole('button', { name: 'Oil', exact: true }).click()
    await expect.poll(() => figuresIn(document).at(-1)).toMatch(last)
  }
  // The stub holds on to `reply`, so the changed mood is served once the panel is mounted again. A
  // sentiment of 60 was marked as up, and one of 30 must be marked as down.
  await unmount()
  reply.temperature.sentiment = 30
  await render(panel)
  await expect.poll(() => tonesIn(document)[0]).toBe('30 down')
})

// Some panels draw on several datasets, and one old copy among them is enough for the note. Each
// dataset is therefore made stale by itself.
test.each([
  ['infoway_market_hours', InfowayMarketProfilePanel],
  ['infoway_trading_days', InfowayMarketProfilePanel],
  ['infoway_trading_schedule', InstrumentResearchPanel],
  ['infoway_symbol_info', InfowayFinancialsPanel],
  ['infoway_statistics', InfowayFinancialsPanel],
  ['infoway_security_intelligence', SecurityIntelligencePanel],
])('an older copy of %s is called one', async (dataset, Panel) => {
  signIn()
  vi.stubGlobal('fetch', async (address: string) => {
    // The slash and the question mark enclose the name, so just this dataset is stale and the
    // panel's other requests are complete. The note can come from nowhere else.
    const quality = address.includes(`/${dataset}?`) ? 'stale' : 'complete'
    return Response.json({ success: true, data: { rows: [{ market: 'US' }], quality } })
  })
  await render(panelsOf([{ Panel, stock: ABROAD }]))
  await expect.element(page.getByText('Older data is shown')).toBeVisible()
})

// The reasons differ by what stands in the way: the source doesn't know the instrument, its market
// isn't covered, or there are simply no rows. The last needs no setup, since an unfilled dataset
// is answered with none.
test('a panel without data says why', async () => {
  signIn()
  // Both records keep the binding of ABROAD. So the reason must name the market, and not say that
  // the source doesn't know the instrument, as it does for a US share without a binding.
  const japanese: StockInfo = { ...ABROAD, code: '7203', market: 'JP' }
  const mainland: StockInfo = { ...ABROAD, market: 'SH' }
  const cases = [
    {
      Panel: MarketIntelligencePanel,
      stock: usStock('AAPL'),
      told: 'Not available for this instrumentThe data service has no overview of this market',
    },
    { Panel: MarketIntelligencePanel, stock: japanese, told: 'Only Hong Kong and the US have an overview' },
    {
      Panel: SecurityIntelligencePanel,
      stock: usStock('AAPL'),
      told: 'Not available for this instrumentThe data service has no analysts for it',
    },
    { Panel: SecurityIntelligencePanel, stock: japanese, told: 'Only HK and US stocks have analysts' },
    { Panel: InfowayFinancialsPanel, stock: mainland, told: 'No data for this instrument' },
    { Panel: InfowayMarketProfilePanel, stock: mainland, told: 'No calendar for this market' },
    { Panel: ChipCardPanel, stock: ABROAD, told: 'Only A-shares have chip data' },
    { Panel: ChipCardPanel, stock: shareOf('600080'), told: 'No chip data' },
    { Panel: CompanyProfileCard, stock: ABROAD, told: 'This instrument has no company profile' },
    { Panel: CompanyProfileCard, stock: shareOf('600080'), told: 'No company profile' },
    { Panel: ForecastPanel, stock: shareOf('600080'), told: 'No earnings forecast' },
    { Panel: DividendPanel, stock: shareOf('600080'), told: 'No dividends' },
    { Panel: BlockTradePanel, stock: shareOf('600080'), told: 'No block trades' },
    { Panel: NorthboundTop10Panel, stock: shareOf('600080'), told: 'No northbound trades' },
    { Panel: FutHoldingPanel, stock: FUTURE, told: 'No positions on record' },
  ]
  await render(panelsOf(cases))
  const told = () => Array.from(document.querySelectorAll('.market-section__empty'), ({ textContent }) => textContent)
  // The panels stand in the order of the cases, so each sentence is compared with its own panel,
  // and a panel that showed none would shift the rest.
  await expect.poll(told).toEqual(cases.map((one) => one.told))
})

test('a panel that failed says so, and loads when asked again', async () => {
  signIn()
  // The stub of beforeEach is kept, so that the service can recover later in the test.
  const serve = fetch
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({}, { status: 400 })))
  const panels = [
    MarketIntelligencePanel,
    SecurityIntelligencePanel,
    InfowayMarketProfilePanel,
    ChipCardPanel,
    CompanyProfileCard,
    ForecastPanel,
  ]
  // The first three panels are about a US share and the others about a mainland one. With the
  // wrong kind they would explain that they have nothing to show, and not fail.
  const cases = panels.map((Panel, place) => ({ Panel, stock: place < 3 ? ABROAD : shareOf('600090') }))
  await render(panelsOf(cases))
  const failures = () =>
    Array.from(document.querySelectorAll('.error-state__message'), ({ textContent }) => textContent)
  await expect
    .poll(failures)
    .toEqual([
      'Failed to load the overview',
      'Failed to load the analysts',
      'Failed to load the calendar',
      'Failed to load',
      'Failed to load the company profile',
      'Failed to load',
    ])
  vi.stubGlobal('fetch', serve)
  // Every panel is asked again at once. A panel that recovers drops its message, even if the
  // answer has no rows, because an empty answer is no failure.
  for (const button of document.querySelectorAll<HTMLElement>('.error-state__retry')) button.click()
  // This one's answer has another shape.
  await expect.poll(failures).toEqual(['Failed to load the overview'])
})

// The choice of range and the choice of whose chips are two separate ones. The test changes them
// in turn and then mounts the panel again.
test('the range of the chips is that of the chosen shares, on the newest day', async () => {
  signIn()
  vi.useFakeTimers({ now: Date.parse('2026-03-04T12:00+08:00'), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const chips = {
    ...OWN,
    weight_avg: 50,
    winner_rate: 60,
    cost_5pct: 5,
    cost_15pct: 15,
    cost_85pct: 85,
    cost_95pct: 95,
  }
  // Of the two large classes, 20 was bought and 50 sold, a net of −30. Together with the small
  // ones, 100 was bought and 100 sold, and −30 of these 200 is the −15.00% of the main force.
  const large = { buy_lg_amount: 0, sell_lg_amount: 0, buy_elg_amount: 20, sell_elg_amount: 50 }
  const small = { buy_md_amount: 0, sell_md_amount: 0, buy_sm_amount: 80, sell_sm_amount: 50 }
  // The older day differs by its lowest cost of 1 alone. If the panel took that day, the range
  // would begin at 1.00 and not at 5.00.
  datasets = {
    cyq_perf: [chips, { ...chips, trade_date: '20260302', cost_5pct: 1 }],
    moneyflow: [{ ...OWN, ...large, ...small }],
  }
  const { unmount } = await render(panelsOf([{ Panel: ChipCardPanel, stock: shareOf('600060') }]))
  const range = () => document.querySelector('.chip-card__range')?.textContent
  await expect.poll(range).toBe('Price range of 90%5.00 – 95.00')
  expect(figuresIn(document)).toEqual(['In profit 60.00%', 'Average cost 50.00', 'Main force, 30 d −15.00%'])
  expect(document.querySelector<HTMLElement>('.chip-card__bar span')!.style.width).toBe('60%')
  expect(tonesIn(document)).toEqual(['60.00% up'])
  expect(miscoloredIn(document)).toEqual([])
  // The steps build on each other. "Main force" keeps the range of 70%, for which it has no
  // figures. The last step returns to 90% while the main force is still chosen, so it reads 15.00
  // – 85.00 and not the 5.00 – 95.00 of the beginning.
  for (const [choice, told] of [
    ['70%', 'Price range of 70%15.00 – 85.00'],
    ['Main force', 'Price range of 70%Not available'],
    ['90%', 'Price range of 90%15.00 – 85.00'],
  ] as const) {
    await page.getByRole('radio', { name: choice }).click()
    await expect.poll(range).toBe(told)
  }
  // Both choices outlive the panel: mounted again, it shows the range of the main force at once,
  // not the one it first began with.
  await unmount()
  await render(panelsOf([{ Panel: ChipCardPanel, stock: shareOf('600060') }]))
  await expect.poll(range).toBe('Price range of 90%15.00 – 85.00')
})

// The rows are served out of order, so the panel has to sort them by the end of their period. The
// newest is 90,000 after 100,000, hence −10,000, and fewer holders mean that the shares are
// concentrating. Taking the rows as they come would compare other periods.
test('the number of holders is the newest, with its change since the one before, also at the second try', async () => {
  signIn()
  const serve = fetch
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({}, { status: 400 })))
  const count = (end_date: string, holder_num: number) => ({ ann_date: end_date, end_date, holder_num })
  datasets = { stk_holdernumber: [count('20250930', 100_000), count('20251231', 90_000), count('20250630', 70_000)] }
  await render(
    <MarketInstrumentContext value={shareOf('600070')}>
      <HolderNumbersPanel />
    </MarketInstrumentContext>,
  )
  // The first request has failed by now. The service may recover only after this, or the panel
  // would never show its button.
  await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  vi.stubGlobal('fetch', serve)
  await page.getByRole('button', { name: 'Try again' }).click()
  const told = () => document.querySelector('.market-holders')?.textContent
  await expect.poll(told).toBe('90,000−10,000concentrating')
  expect(document.querySelector('.market-section__note')?.textContent).toBe('2025-12-31')
  expect(miscoloredIn(document)).toEqual([])
  // ECharts marks the element that it draws in with this attribute. Until the chart exists, the
  // result is null or undefined, and the poll goes on.
  const course = () => {
    const host = document.querySelector<HTMLElement>('[_echarts_instance_]')
    return host && getInstanceByDom(host)?.getOption()
  }
  // The course runs from the oldest period to the newest, the other way round than the headline,
  // which begins with the newest.
  await expect.poll(course).toMatchObject({ series: [{ data: [70_000, 100_000, 90_000] }] })
  // getOption gives components such as the tooltip as arrays, even if one was set. The formatter
  // is called directly with the index of a point, and index 0 is the oldest period, so label and
  // value must follow the sorted rows.
  const [{ formatter }] = course()!['tooltip'] as [{ formatter: (points: { dataIndex: number }[]) => string }]
  expect(formatter([{ dataIndex: 0 }])).toBe('2025-06-30: 70,000 shareholders')
})
