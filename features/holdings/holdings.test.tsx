/*
 * Runs the holdings screens in a browser and compares the text of whole tables, lists and messages
 * with what a small ledger must give. Before each test the stores are filled with the same five
 * holdings and with quotes for four of them, and a test then replaces just the part it is about.
 * No request through fetch gets an answer: a test that needs one mocks the function that asks. The
 * outcome is read from the page, from the store or from the recorded calls.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { figuresIn, miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { ingestQuotes, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import type { HoldingDay } from '#packages/core/review/records/HoldingDay.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { noteFirstSync } from '#state/sync/firstSync.ts'
import { reviewApi } from '#state/review/outbox/reviewApi.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { AddHoldingSearch } from './adding/AddHoldingSearch.tsx'
import { CapitalDialog } from './capital/CapitalDialog.tsx'
import { holdingInstrument } from './holdingInstrument.ts'
import { RecordingStatus } from './recording/RecordingStatus.tsx'
import { recorder } from './recording/useHoldingDayImport.ts'
import { heldInstrumentsOf } from './pane/heldInstruments.ts'
import { WatchlistHoldingsPane } from './pane/WatchlistHoldingsPane.tsx'
import { holdingDayApi } from './recording/holdingDayApi.ts'
import { HoldingDayPendingBar } from './recording/HoldingDayPendingBar.tsx'
import type { HoldingDayPrompt } from './recording/holdingDayPending.ts'
import { ledgerPatchOf } from './trades/saveTrades.ts'
import { HoldingsSummary } from './view/HoldingsSummary.tsx'
import { HoldingsView } from './view/HoldingsView.tsx'

/**
 * Builds a holding whose stored figures agree with its trades: ledgerPatchOf works them out from
 * the same entries and is spread last, so it wins over anything given in the third parameter. The
 * market is cut from the end of the symbol, which gives SH for 600001.SH but PL for AAPL, so a
 * foreign share must state its own.
 */
function holding(symbol: string, trades: string[], more: Partial<Holding> = {}): Holding {
  const entries = trades.map((text) => entry(text))
  const own = { symbol, name: `Share ${symbol}`, market: symbol.slice(-2), ...more }
  return holdingOf(entries, { ...own, ...ledgerPatchOf(own, entries) })
}

/** With each price, and the close of the day before. */
const PRICED: [Holding, price: number, before: number][] = [
  [holding('600001.SH', ['buy 100 @10 2024-03-04', 'buy 100 @12 2024-03-05']), 12, 12.5],
  [holding('600002.SH', ['buy 100 @50 2024-03-04'], { accountName: 'Second' }), 60, 58],
  [holding('600003.SH', ['buy 500 @4 2024-03-04']), 3, 2.9],
  [holding('AAPL', ['buy 10 @180 2024-03-04'], { market: 'US', currency: 'USD' }), 170, 165],
]
/**
 * Bought for 500 and sold for 600 less a fee of 1, which makes the +99.00 and, against the cost of
 * 500, the +19.80% expected below. It gets no quote at the start.
 */
const SOLD = holding('600004.SH', ['buy 100 @5 2024-03-04', 'sell 100 @6 -1 2024-03-06'])

/** What stands in the fields that are in view, as "Price 12". */
function fieldsIn(root: Element): string[] {
  const fields = [...root.querySelectorAll('input')].filter((field) => field.checkVisibility())
  return fields.map(({ labels, value }) => `${labels![0]!.textContent} ${value}`)
}

const ledger = () => useReviewWorkspaceStore.getState()
/**
 * The constants above keep the figures they were built with. What a test has changed must be read
 * from the store again, and the id is the link.
 */
const holdingNow = ({ id }: Holding) => ledger().holdings.find((own) => own.id === id)!

beforeEach(async () => {
  // A promise that never settles keeps a forgotten request from reaching the network or failing
  // halfway through a test. Such a request just stays open.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })
  await Promise.all([speak('en'), openWorkspace()])
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ann' } as AuthUser })
  useReviewWorkspaceStore.setState({
    holdings: [...PRICED.map(([own]) => own), SOLD],
    capitalLedger: [],
    initialCapital: 0,
    hydratedDates: { '2024-03-06': 1 },
  })
  noteFirstSync('holdings', 'filled')
  // SOLD is left out, so its column for the time since the sale has only a dash until a test
  // brings a quote for it.
  ingestQuotes(
    PRICED.map(([own, price, preClose]) => ({
      ...toSnapshotQuote(holdingInstrument(own), { price, preClose, time: Date.now() }),
      source: 'ws',
    })),
  )
})

// The figures can be followed from PRICED. 600001 holds 200 at an average of 11: at 12 that is
// worth 2,400, a gain of 200 or 9.09%, and against the earlier close of 12.50 a loss of 100 or
// 4.00%. The market values 6,000, 2,400 and 1,500 add up to 9,900, the days +200, −100 and +50 to
// +150.
test('each figure stands in its column and has its colour, each head sorts, and each currency has its own list', async () => {
  const { container } = await render(<HoldingsView />)
  const tables = () => [...container.querySelectorAll('table')].map(figuresIn)
  await expect
    .poll(() => tables()[0])
    .toEqual([
      'Instrument Quantity Cost Market value Unrealized P&L Day',
      'Share 600002.SH600002.SH · Second 100 50.000 6,000.0060.00 +1,000.00+20.00% +200.00+3.45%',
      'Share 600001.SH600001.SH 200 11.000 2,400.0012.00 +200.00+9.09% −100.00−4.00%',
      'Share 600003.SH600003.SH 500 4.000 1,500.003.00 −500.00−25.00% +50.00+3.45%',
    ])
  const summary = [...container.querySelectorAll('.holdings-summary > div, .holdings-summary li')]
  expect({ closed: tables()[1], summary: summary.map(({ textContent }) => textContent) }).toEqual({
    closed: [
      'Instrument Held Largest size Cost / last sale Realized P&L Since then',
      'Share 600004.SH600004.SH 03-04 to 03-06\ndays: 2 100\ncost 500 5.0006.000 +99.00+19.80% —',
    ],
    summary: [
      'Market value9,900.00',
      'Today+150.00',
      'Unrealized P&L+700.00',
      'Realized P&L+99.00',
      'Dividends0.00',
      'Best of the day: Share 600002.SH +200.00',
      'Worst of the day: Share 600001.SH −100.00',
    ],
  })
  expect(miscoloredIn(container)).toEqual([])
  // The sixth character is the digit in which the codes differ, as the 2 in 600002.SH. The
  // selector takes in the rows of the sold table too, which is why only the first three digits are
  // compared below.
  const order = () => [...container.querySelectorAll('tbody td:first-child small')].map((code) => code.textContent[5])
  // Names start in rising order and figures in falling order, and a second press turns each round.
  // The day goes by its amount: 600002 and 600003 both show +3.45%, and their +200 and +50 decide.
  for (const [head, first, second] of [
    ['Instrument', '123', '321'],
    ['Quantity', '312', '213'],
    ['Cost', '213', '312'],
    ['Market value', '213', '312'],
    ['Unrealized P&L', '213', '312'],
    ['Day', '231', '132'],
  ] as const) {
    for (const symbols of [first, second]) {
      await page.getByRole('columnheader', { name: head }).getByRole('button').click()
      await expect.poll(() => `${head}: ${order().slice(0, 3).join('')}`).toBe(`${head}: ${symbols}`)
    }
  }
  // AAPL was missing from the first list, and its dollars from the totals there. Here it stands
  // alone: 10 at 170 are 1,700, against a cost of 1,800 a loss of 5.56%. The single row after the
  // head also shows that no table of sold ones follows.
  await page.getByRole('button', { name: 'USD' }).click()
  await expect
    .poll(() => tables().flat().slice(1))
    .toEqual(['Qiaomo SoftwareAAPL 10 180.000 1,700.00170.00 −100.00−5.56% +50.00+3.03%'])
})

test("the summary shares the value out over the industries, and names the day's limit and largest outflow", async () => {
  // Metals hold 2,400 and 1,500 of the 9,900, which is 39%, and Banks the other 6,000, which is
  // 61%. Of the two outflows below, the 90 million of 600003 is the larger, and its own date, Mar
  // 5, is told with it.
  const counted = heldInstrumentsOf(PRICED.slice(0, 3).map(([own]) => own))
  const industries: Record<string, string> = { '600001.SH': 'Metals', '600003.SH': 'Metals', '600002.SH': 'Banks' }
  const flows = {
    industryOf: (symbol: string) => industries[symbol] ?? null,
    flowOf: (industry: string) => (industry === 'Metals' ? -2e8 : 3e8),
    mainFlows: new Map([
      ['600001.SH', { net: -4e7, tradeDate: '20240306' }],
      ['600003.SH', { net: -9e7, tradeDate: '20240305' }],
    ]),
  }
  const chosen: (string | null)[] = []
  const summaryOf = (sector: string | null) => (
    <HoldingsSummary
      counted={counted}
      all={[]}
      nowMs={Date.now()}
      closes={new Map()}
      flows={flows}
      sector={sector}
      onSector={(next) => chosen.push(next)}
    />
  )
  const { container, rerender } = await render(summaryOf(null))
  const chips = () =>
    Array.from(container.querySelectorAll('.sector-bar button'), ({ textContent }) => textContent.trim())
  const bar = () =>
    Array.from(container.querySelectorAll('.sector-bar div[aria-hidden] i'), (part) => {
      // The width of a part is its flex-grow, so the computed style gives the share without
      // measuring pixels. A part is faded when another sector is chosen.
      const { flexGrow, opacity } = getComputedStyle(part)
      return { share: Math.round(Number(flexGrow)), isFaded: Number(opacity) < 1 }
    })
  await expect.poll(chips).toEqual(['Banks 61% ↑300.00M', 'Metals 39% ↓200.00M'])
  expect(Array.from(container.querySelectorAll('li'), ({ textContent }) => textContent)).toEqual([
    'Best of the day: Share 600002.SH +200.00',
    'Worst of the day: Share 600001.SH −100.00',
    'Main force left Share 600003.SH on Mar 5: 90.00M',
  ])
  // With no sector chosen, a press on Metals reports Metals. With Metals chosen, the button is
  // pressed already and the same press reports null, which lifts the choice. In both rounds the
  // bar shows the sector passed in, since the summary only reports a press and the test renders it
  // anew.
  for (const sector of [null, 'Metals']) {
    await rerender(summaryOf(sector))
    await page.getByRole('button', { name: /Metals/, pressed: sector !== null }).click()
    expect(bar()).toEqual([
      { share: 61, isFaded: sector !== null },
      { share: 39, isFaded: false },
    ])
  }
  expect(chosen).toEqual(['Metals', null])
  const shadesIn = (row: string) =>
    Array.from(container.querySelectorAll(`.sector-bar ${row} i`), (part) =>
      getComputedStyle(part).getPropertyValue('--share'),
    )
  expect(shadesIn('button')).toEqual(shadesIn('div[aria-hidden]'))
})

// The pane puts two figures into one cell, so 6,000.0060.00 is the market value followed by the
// price, and +200.00+1,000.00 the day followed by the unrealized profit. It lists all currencies
// together, where the wide view has a list for each.
test("the pane tells of each holding's day and whole profit, and its menu records, hides and decides", async () => {
  const { container } = await render(<WatchlistHoldingsPane />)
  await expect
    .poll(() => figuresIn(container))
    .toEqual([
      'Quantity Value / price Day / unrealized',
      'Share 600002.SH100 · Second6,000.0060.00+200.00+1,000.00',
      'Share 600001.SH2002,400.0012.00−100.00+200.00',
      'Share 600003.SH5001,500.003.00+50.00−500.00',
      'Qiaomo Software101,700.00170.00+50.00−100.00',
    ])
  // One total per currency, since CNY and USD can't be added without a rate. In dollars, 10 at 170
  // give 1,700, with +50 for the day and −100 in all.
  const totals = Array.from(container.querySelectorAll('.holdings-total'), (own) => own.textContent)
  expect({ totals, miscolored: miscoloredIn(container) }).toEqual({
    totals: [
      'Today · CNY+150.00Market value 9,900.00Unrealized P&L +700.00',
      'Today · USD+50.00Market value 1,700.00Unrealized P&L −100.00',
    ],
    miscolored: [],
  })
  const [second] = PRICED[1]!
  const choose = async (item: string) => {
    await page.getByRole('button', { name: 'Actions for Share 600002.SH' }).click()
    await page.getByRole('menuitem', { name: item }).click()
  }
  await choose('Record dividend')
  await page.getByRole('textbox', { name: 'Dividend received' }).fill('30')
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => holdingNow(second).trades.at(-1)).toMatchObject({ kind: 'dividend', cashAmount: 30 })
  await userEvent.keyboard('{Escape}')
  await choose('Decision and thesis')
  await page.getByRole('combobox', { name: 'Decision' }).selectOptions('Reduce')
  await page.getByRole('textbox', { name: 'Why you hold it' }).fill('Cheap')
  // No save button is pressed: leaving with Escape must be enough to have both the decision and
  // the thesis stored.
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => holdingNow(second).thesis).toBe('Cheap')
  // Reviews are kept by date. All dates are flattened, so the test need not know under which day
  // the decision was put, and a second review would fail the comparison.
  expect(Object.values(ledger().holdingReviewsByDate).flat()).toMatchObject([
    { holdingId: second.id, decision: 'reduce' },
  ])
  await choose('Hide')
  await expect.poll(() => holdingNow(second).status).toBe('hidden')
  await selectChartSymbol(holdingInstrument(PRICED[2]![0]), { trusted: 'checked' })
  await expect.poll(() => container.querySelector('[data-current]')?.textContent).toMatch(/^Share 600003/)
})

test('a pane without rows says why, and one that counts a share twice says so', async () => {
  const [[own], [other]] = [PRICED[0]!, PRICED[1]!]
  const { container } = await render(<WatchlistHoldingsPane />)
  const told = () => container.innerText.split(/\s*\n\s*/).join(' | ')
  // A hidden holding still counts in the totals, hence the −100.00 for the day above a list
  // without rows. In the last case both copies of 600001 lose 100 and 600002 gains 200, so exactly
  // 0.00 shows that the second copy is counted as well.
  for (const [holdings, text] of [
    [
      [{ ...own, status: 'hidden' }],
      'Today | −100.00 | Market value 2,400.00 | Unrealized P&L +200.00 | All holdings are hidden | Show hidden | Capital and cash',
    ],
    [
      [],
      'No holdings yet | Add what you hold, and see each day what it earns. | Add holding | Read screenshots | Capital and cash',
    ],
    [
      [own, other, { ...own, id: 'twin', createdAt: 2, trades: [entry('buy 200 @11', { note: 'Entered twice' })] }],
      'Share 600001.SH stands in one account twice. All totals count both. | Check trades | Today | 0.00',
    ],
  ] as [Holding[], string][]) {
    useReviewWorkspaceStore.setState({ holdings })
    // Only the beginning is compared, up to the length of the expected text, so what follows it
    // may change without breaking this test.
    await expect.poll(() => told().slice(0, text.length)).toBe(text)
  }
  // The note belongs to the copy's own entry, so its appearance shows which of the two holdings
  // the button has opened.
  await page.getByRole('button', { name: 'Check trades' }).click()
  await expect.element(page.getByText('Entered twice')).toBeInTheDocument()
})

test('the wide view says why it is empty, and reads screenshots before anything mainland is held', async () => {
  const [own, abroad] = [PRICED[0]![0], PRICED[3]![0]]
  await render(<HoldingsView />)
  const buttons = () =>
    ['Read screenshots', 'Show hidden'].filter((name) => page.getByRole('button', { name }).elements().length === 1)
  // A deleted holding counts as none at all, so the view introduces itself. A hidden one doesn't:
  // the view says that it is there and offers to show it. A single foreign share still leaves the
  // offer to read screenshots.
  for (const { holdings, title, offered } of [
    { holdings: [{ ...own, deletedAt: 1 }], title: 'Your holdings from a screenshot', offered: ['Read screenshots'] },
    { holdings: [abroad], title: 'AAPL', offered: ['Read screenshots'] },
    {
      holdings: [{ ...own, status: 'hidden' as const }],
      title: 'All holdings are hidden',
      offered: ['Read screenshots', 'Show hidden'],
    },
  ]) {
    useReviewWorkspaceStore.setState({ holdings })
    await expect.element(page.getByText(title)).toBeVisible()
    expect(buttons()).toEqual(offered)
  }
  await page.getByRole('button', { name: 'Show hidden' }).click()
  await expect.element(page.getByRole('cell', { name: /600001/ }).first()).toBeVisible()
})

test('what lacks a price comes last in both orders and is counted, and a price from a screenshot says so', async () => {
  // 600005 has no price from anywhere, and 600006 only the one in the recorded day, which is 4.
  // That gives 400.00 and +100.00 against the cost of 300, marked with an asterisk, but no change
  // for the day.
  const [unpriced, shot, hidden] = ['600005.SH', '600006.SH', '600007.SH'].map((symbol) =>
    holding(symbol, ['buy 100 @3 2024-03-04']),
  ) as [Holding, Holding, Holding]
  const [[first], [second]] = [PRICED[0]!, PRICED[1]!]
  useReviewWorkspaceStore.setState({ holdings: [first, second, unpriced, shot, { ...hidden, status: 'hidden' }, SOLD] })
  // Sold at 6 and now at 7, which is 16.67% above the sale. With this quote the dash in the column
  // turns into a figure.
  const sold = toSnapshotQuote(holdingInstrument(SOLD), { price: 7, preClose: 7, time: Date.now() })
  ingestQuotes([{ ...sold, source: 'ws' }])
  const rows = [{ symbol: '600006.SH', name: 'Share 600006.SH', quantity: 100, cost: 3, price: 4 }]
  const day: HoldingDay = { day: '2024-03-06', revision: 1, status: 'confirmed', rows, issues: [], absent: [] }
  // No draft is open, and the last confirmed day is the one whose rows bear the price, so the view
  // has to fetch that day to learn it.
  const current = { recordDay: day.day, day: null, lastConfirmed: { day: day.day }, canRead: true }
  vi.spyOn(holdingDayApi, 'getHoldingDayCurrent').mockResolvedValue(current)
  vi.spyOn(holdingDayApi, 'getHoldingDay').mockResolvedValue({ day, previousDay: null })
  const { container } = await render(<HoldingsView />)
  const table = (index: number) => figuresIn(container.querySelectorAll('table')[index]!).slice(1)
  await expect.poll(() => table(0)).toContain('Share 600006.SH600006.SH 100 3.000 400.004.00 * +100.00+33.33% ----')
  expect(table(0)).toContain('Share 600005.SH600005.SH 100 3.000 ---- ---- ----')
  expect(table(1)).toEqual([
    'Share 600004.SH600004.SH 03-04 to 03-06\ndays: 2 100\ncost 500 5.0006.000 +99.00+19.80% +16.67%Rose after sale',
  ])
  await expect.element(page.getByText('Without a price: 2')).toBeVisible()
  await expect.element(page.getByTitle('Price of the last screenshot')).toHaveTextContent('4.00 *')
  const order = () =>
    table(0)
      .map((row) => /60000(\d)/.exec(row)![1])
      .join('')
  // By market value the digits 2, 1 and 6 stand for 6,000, 2,400 and 400. Turned round, the three
  // swap, whereas 5 stays at the end, for an unknown value is neither the largest nor the
  // smallest.
  for (const symbols of ['2165', '6125']) {
    await page.getByRole('columnheader', { name: 'Market value' }).getByRole('button').click()
    await expect.poll(order).toBe(symbols)
  }
  await page.getByRole('button', { name: 'Hidden 1' }).click()
  await page.getByRole('button', { name: 'Actions for Share 600007.SH' }).click()
  await page.getByRole('menuitem', { name: 'Show again' }).click()
  await expect.poll(() => holdingNow(hidden).status).toBe('active')
  // No hidden one is left, so the table lists the others again.
  await expect.poll(() => table(0)).toHaveLength(5)
})

test('the history of a holding tells each entry and each statement, and a removed entry can be taken back', async () => {
  // A statement is no trade: it says what quantity and cost were before and after, and stands in
  // bookSnapshots beside the entries. So it has a line of its own and not a row among the entries.
  const statement = { source: 'manual', quantity: 150, avgCost: 9, previousQuantity: 100, previousAvgCost: 10 } as const
  const trades = [
    'opening 100 @10 2024-03-01',
    'buy 50 @11 -2 2024-03-04 10:30',
    'dividend 20 -1 2024-03-05',
    'more 30 2024-03-06',
  ]
  const own = holding('600001.SH', trades, { bookSnapshots: [{ ...statement, date: '2024-03-02', recordedAt: 1 }] })
  useReviewWorkspaceStore.setState({ holdings: [own] })
  await render(
    <>
      <WatchlistHoldingsPane />
      <ConfirmDialog />
    </>,
  )
  await page.getByRole('button', { name: 'Actions for Share 600001.SH' }).click()
  await page.getByRole('menuitem', { name: 'Trade history' }).click()
  const history = page.getByRole('region', { name: 'Trade history' })
  await expect.element(history).toBeVisible()
  const entries = () => figuresIn(history.element()).slice(1, -1)
  const told = [
    '2024-03-06Units added — 30 0.00 —',
    '2024-03-05Cash dividend 20.00 — 1.00 —',
    '2024-03-04 10:30Buy 11.00 50 2.00 — AI',
    '2024-03-01Opening position 10.00 100 0.00 —',
  ]
  expect(entries()).toEqual(told)
  const book = '2024-03-02 · By hand · quantity 100 → 150 · cost 10.000 → 9.000'
  await expect.element(page.getByText(book)).toBeVisible()
  await page.getByRole('button', { name: 'Remove Cash dividend of 2024-03-05' }).click()
  await page.getByRole('button', { name: 'Remove', exact: true }).click()
  await expect.element(page.getByText('The entry of 2024-03-05 was removed')).toBeVisible()
  // The dividend stands second, as the newest entry comes first. After the undo it must be back in
  // the same place with the same figures.
  expect(entries()).toEqual(told.toSpliced(1, 1))
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(entries).toEqual(told)
})

test('the ledger says where it is stored, and what could not be loaded or sent', async () => {
  const { container } = await render(<HoldingsView />)
  const told = () =>
    Array.from(container.querySelectorAll('.ledger-sync, .ks-status-line'), ({ textContent }) => textContent)
  type Outbox = ReturnType<typeof ledger>['outbox']
  const owed = [{ kind: 'capital', entry: { id: 'owed' } }] as unknown as Outbox
  // Two facts make four states: whether an error is noted and whether something still waits to be
  // sent. Only when both hold do a message and a mark appear that speak of this device; an error
  // with nothing waiting gives a single message.
  const states: [{ cloudError: string | null; outbox: Outbox }, string[]][] = [
    [{ cloudError: null, outbox: [] }, ['Synced']],
    [{ cloudError: null, outbox: owed }, ['Syncing…']],
    [{ cloudError: 'Offline.', outbox: [] }, ['The latest ledger could not be loaded. Offline.Try again']],
    [
      { cloudError: 'Offline.', outbox: owed },
      ['Saved on this device, not yet synced. Offline.Try again', 'On this device, not yet synced'],
    ],
  ]
  for (const [state, texts] of states) {
    useReviewWorkspaceStore.setState(state)
    await expect.poll(told).toEqual(texts)
  }
  // The error and the waiting entry of the last state are still in the store. Signed out, neither
  // is told any more, as the ledger is then kept on the device alone.
  useAuthStore.setState({ isLoggedIn: false, user: null })
  await expect
    .poll(told)
    .toEqual(['Sign in for prices. Your ledger is kept on this device.Sign in', 'Only on this device'])
})

test('a sold, a deleted and a wrong holding lead back to their own entries', async () => {
  const [[deleted], [wrong]] = [PRICED[0]!, PRICED[2]!]
  // 500 were bought and 600 sold, more than was ever held. The deleted holding gets the same
  // entries, and the count of 1 below shows that deleted ones are left out of the check.
  const oversold = [...wrong.trades, entry('sell 600 @4 2024-03-05')]
  useReviewWorkspaceStore.setState({
    holdings: [{ ...deleted, deletedAt: 1, trades: oversold }, PRICED[1]![0], { ...wrong, trades: oversold }, SOLD],
  })
  const { container, rerender } = await render(<WatchlistHoldingsPane />)
  await expect.element(page.getByText('Holdings that sell more than was held: 1')).toBeVisible()
  // Leads to 600003, the wrong one, and not simply to the first holding of the ledger, which is
  // the deleted 600001.
  await page.getByRole('button', { name: 'Check trades' }).click()
  await expect.element(page.getByRole('dialog', { name: /Share 600003/ })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'Sold 1' }).click()
  await expect
    .poll(() => container.querySelector('.holding-row--sold button')?.textContent)
    .toBe('Share 600004.SH+99.00')
  await page.getByTitle('600004.SH').click()
  await expect.element(page.getByRole('region', { name: 'Trade history' })).toBeVisible()
  await userEvent.keyboard('{Escape}')

  // The rest runs in the wide view on the same ledger. Restoring sets deletedAt to null rather
  // than removing the field, which toBeNull tells apart.
  await rerender(<HoldingsView />)
  await page.getByRole('button', { name: 'Deleted 1' }).click()
  await page.getByRole('button', { name: 'Actions for Share 600001.SH' }).click()
  await page.getByRole('menuitem', { name: 'Restore' }).click()
  await expect.poll(() => holdingNow(deleted).deletedAt).toBeNull()
})

test('of the earlier versions of a holding, the chosen one comes back', async () => {
  const [own] = PRICED[0]!
  const version = (revision: number, trades: string[]) => {
    return { revision, createdAt: Date.parse('2024-03-06T12:00'), holding: holding(own.symbol, trades) }
  }
  // The first request fails and each later one succeeds, so the button must stay usable after an
  // error.
  const list = vi.spyOn(reviewApi, 'listHoldingVersions').mockRejectedValueOnce(new Error('Offline.'))
  list.mockResolvedValue([
    version(2, ['buy 300 @10 2024-03-04', 'sell 100 @11 2024-03-05']),
    version(1, ['buy 70 @10 2024-03-04']),
  ])
  await render(
    <>
      <WatchlistHoldingsPane />
      <ConfirmDialog />
    </>,
  )
  await page.getByRole('button', { name: 'Actions for Share 600001.SH' }).click()
  await page.getByRole('menuitem', { name: 'Trade history' }).click()
  await page.getByRole('button', { name: 'Show earlier versions' }).click()
  await expect.element(page.getByText('Offline.')).toBeVisible()
  await page.getByRole('button', { name: 'Show earlier versions' }).click()
  await expect.element(page.getByText(/^Version 2 .* entries: 2/)).toBeVisible()
  expect(page.getByText('Offline.').elements()).toEqual([])
  // Counted from zero, so this is the second in the list, version 1, which has a single purchase
  // of 70. Version 2 would give 300 less 100, which is 200, so the quantity tells which one came
  // back.
  await page.getByRole('button', { name: 'Restore' }).nth(1).click()
  // The button in the list and the one in the dialog are both called Restore, so the second press
  // is looked for inside the dialog.
  await page.getByRole('dialog', { name: 'Restore this version?' }).getByRole('button', { name: 'Restore' }).click()
  await expect.poll(() => holdingNow(own).quantity).toBe(70)
})

test('where a recorded day and the ledger differ, each button settles its own positions', async () => {
  const calls: unknown[][] = []
  for (const name of ['retryLedger', 'keepLedger'] as const) {
    vi.spyOn(recorder, name).mockImplementation(async (symbols) => void calls.push([name, ...symbols]))
  }
  const day: HoldingDay = {
    day: '2024-03-06',
    revision: 1,
    status: 'confirmed',
    rows: [{ symbol: '600009.SH', name: 'Nine', quantity: 100, cost: 5 }],
    issues: [],
    absent: [],
  }
  // The recorded day and the ledger differ both ways: 600009 was recorded but isn't held, and
  // 600002 counts as cleared by the day while the ledger still holds it.
  const cleared = [{ symbol: '600002.SH', name: 'Two', quantity: 100, cost: 50 }]
  const diff = { added: [], cleared, increased: [], reduced: [], costChanged: [] }
  const recording = {
    ...recorder.store.getInitialState(),
    pending: null,
    lastConfirmed: { day, diff, previousDay: null },
  }
  const statusOf = (now: typeof recording) => <RecordingStatus recording={now} notice={null} onUploadMore={() => {}} />
  const { rerender } = await render(statusOf(recording))
  await expect.element(page.getByText('Not in the ledger: Nine. The import was interrupted.')).toBeVisible()
  await expect.element(page.getByText(/still held in the ledger: Two/)).toBeVisible()
  // Two buttons belong to each difference. Try again and Record sale both call retryLedger, Keep
  // ledger and Still held both call keepLedger, and each passes only the symbol of its own line.
  for (const name of ['Try again', 'Keep ledger', 'Record sale', 'Still held']) {
    await page.getByRole('button', { name }).click()
  }
  expect(calls).toEqual([
    ['retryLedger', '600009.SH'],
    ['keepLedger', '600009.SH'],
    ['retryLedger', '600002.SH'],
    ['keepLedger', '600002.SH'],
  ])
  // Eight comes without a cost. The line then names both shares and gives missing figures as the
  // reason, no longer an interruption.
  const lastConfirmed = {
    ...recording.lastConfirmed,
    day: { ...day, rows: [...day.rows, { symbol: '600008.SH', name: 'Eight', quantity: 100 }] },
  }
  await rerender(statusOf({ ...recording, lastConfirmed, recorded: lastConfirmed }))
  await expect
    .element(page.getByText(/^Not in the ledger/))
    .toHaveTextContent('Not in the ledger: Nine, Eight. Quantity or cost is missing.')
})

test('the recording tells which picture it reads or could not read, and what the day has changed', async () => {
  const start = { ...recorder.store.getInitialState(), pending: null }
  const day: HoldingDay = { day: '2024-03-06', revision: 1, status: 'confirmed', rows: [], issues: [], absent: [] }
  const diff = { added: [{ symbol: '600001.SH' }], cleared: [], increased: [], costChanged: [] }
  const reduced = ['600002.SH', '600003.SH'].map((symbol) => ({ symbol, from: 200, to: 100 }))
  const failure = 'badType' as const
  const row = { symbol: '600003.SH', name: 'Three', quantity: 500, cost: 4, price: 5 }
  const draft: HoldingDay = { ...day, status: 'draft', rows: [row] }
  const partial: HoldingDay = { ...day, issues: [{ code: 'foreign', text: 'AAPL was left out.' }] }
  const confirm = vi.spyOn(recorder, 'confirm').mockResolvedValue()
  const { container, rerender } = await render(<div />)
  // Each state is laid over the recorder's initial one, so a case names only what matters to it. A
  // picture among several is told by its number, and a part of one picture by the number of the
  // part. The last case has no diff at all, which counts as nothing changed.
  for (const [state, text] of [
    [{ reading: true, readingIndex: 2, readingTotal: 3 }, 'Reading picture 2 of 3…'],
    [
      { failure, batchFail: { index: 2, unit: 'shot', multi: true } },
      'Picture 2: Only JPEG, PNG and WebP pictures can be read',
    ],
    [
      { failure, batchFail: { index: 1, unit: 'segment', multi: true } },
      'Part 1 of the picture: Only JPEG, PNG and WebP pictures can be read',
    ],
    [{ error: 'holdingDay.error.confirmInput' }, 'Something is still missing in this recordTry again'],
    [
      { failure, batchFail: { index: 2, unit: 'shot', multi: true }, partial: 'failed', day: draft },
      'Picture 2: Only JPEG, PNG and WebP pictures can be readUse what was read',
    ],
    [{ partial: 'found', day: draft }, 'Some pictures may not have been readUse what was read'],
    [{ day: { ...draft, issues: partial.issues } }, 'AAPL was left out.'],
    [{ recorded: { day, diff: { ...diff, reduced }, previousDay: null } }, 'Recorded for Mar 6: New 1 · Reduced 2'],
    [{ recorded: { day: partial, previousDay: null } }, 'Recorded for Mar 6: nothing has changedAAPL was left out.'],
  ] as const) {
    await rerender(<RecordingStatus recording={{ ...start, ...state }} notice={null} onUploadMore={() => {}} />)
    await expect.poll(() => container.textContent).toBe(text)
    // Presses the first button if there is one. The failed confirmation and the two states that
    // offer to use what was read have one that confirms, which makes the 3 calls expected at the
    // end.
    container.querySelector('button')?.click()
  }
  expect(confirm).toHaveBeenCalledTimes(3)
})

test('recorded days that could not be loaded are asked for again, which tells that no picture can be read', async () => {
  const answer = { recordDay: '2024-03-06', day: null, lastConfirmed: null, canRead: false }
  // The first answer fails, so whether pictures can be read is still unknown, and the button stays
  // on offer. The second answer says canRead is false, and after it the button is gone, even from
  // the empty view that would otherwise invite a screenshot.
  vi.spyOn(holdingDayApi, 'getHoldingDayCurrent').mockRejectedValueOnce(new Error('Offline.')).mockResolvedValue(answer)
  await render(<HoldingsView />)
  await expect.element(page.getByText('Failed to load the recorded days')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Read screenshots' })).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByText('No days recorded yet')).toBeVisible()
  useReviewWorkspaceStore.setState({ holdings: [] })
  await expect.element(page.getByText('Add what you hold, and see each day what it earns.')).toBeVisible()
  expect(page.getByRole('button', { name: 'Read screenshots' }).elements()).toEqual([])
})

test('what was read stands beside the button that uses it', async () => {
  const row = { symbol: '600003.SH', name: 'Three', quantity: 500, cost: 4, price: 5 }
  const day: HoldingDay = { day: '2024-03-06', revision: 1, status: 'draft', rows: [row], issues: [], absent: [] }
  const current = { recordDay: day.day, day, lastConfirmed: null, canRead: true }
  vi.spyOn(holdingDayApi, 'getHoldingDayCurrent').mockResolvedValue(current)
  await render(<HoldingsView />)
  await expect.element(page.getByRole('button', { name: 'Use what was read' })).toBeVisible()
  await expect.element(page.getByRole('row', { name: 'Three' })).toBeVisible()
})

test('a draft has a field for each figure that its screenshots lack', async () => {
  const row = { symbol: '600003.SH', name: 'Three', quantity: 500, price: 5 }
  // Three figures are open: 600002 lacks quantity and cost, and Drei lacks its code. The first row
  // is complete, 500 at 5 being 2,500.00 and 500.00 above the cost, though its code was only
  // recognized by a similar name, which is told.
  const draft: HoldingDay = {
    day: '2024-03-06',
    revision: 4,
    status: 'draft',
    rows: [
      { ...row, cost: 4, symbolSource: 'ai_unverified' },
      {
        symbol: '600002.SH',
        name: 'Two',
        price: 60,
        missing: ['quantity', 'cost'],
        conflict: [{ field: 'quantity', values: ['100', '120'] }],
      },
      { name: 'Drei', quantity: 10, cost: 1, missing: ['symbol'] },
    ],
    issues: [],
    absent: [],
  }
  const current = { recordDay: draft.day, day: draft, lastConfirmed: null, canRead: true }
  vi.spyOn(holdingDayApi, 'getHoldingDayCurrent').mockResolvedValue(current)
  // Whatever is sent, the mock answers with the same draft at revision 4, so the second change is
  // expected with revision 4 again.
  const put = vi.spyOn(holdingDayApi, 'putHoldingDay').mockResolvedValue(draft)
  await render(<HoldingsView />)
  const table = page.getByRole('table', { name: 'To be recorded for Mar 6' })
  await expect
    .element(table.getByRole('row').nth(1))
    .toHaveTextContent('Three600003.SH · Recognized by a similar name5004.0002,500.00+500.00')
  await expect.element(page.getByText('The screenshots differ: Quantity: 100 / 120').first()).toBeVisible()
  // Enter stores a single field. With it go the day, the revision and the list of rows, of which
  // the second, at index 1, bears the new figure.
  for (const [field, text] of [
    ['Quantity of Two', '100'],
    ['Cost of Two', '50.5'],
  ] as const) {
    await table.getByRole('textbox', { name: field }).fill(text)
    await userEvent.keyboard('{Enter}')
  }
  await expect
    .poll(() => put.mock.calls.map(([day, { revision, rows }]) => [day, revision, rows[1]]))
    .toMatchObject([
      ['2024-03-06', 4, { quantity: 100 }],
      ['2024-03-06', 4, { cost: 50.5 }],
    ])
  // The question above the table has the same field.
  for (const [index, code] of ['600009', '600008'].entries()) {
    const field = page.getByRole('textbox', { name: 'Code of Drei' }).nth(index)
    // Dr is no code and must not be sent. The count of 4 after the loop proves it: two figures and
    // two codes. The market is added on the way, so 600009 arrives as 600009.SH.
    await field.fill('Dr')
    await userEvent.keyboard('{Enter}')
    await field.fill(code)
    await userEvent.keyboard('{Enter}')
    await expect.poll(() => put.mock.lastCall![1].rows[2]!.symbol).toBe(`${code}.SH`)
  }
  expect(put).toHaveBeenCalledTimes(4)

  const two = { symbol: '600002.SH', name: 'Two', price: 60 }
  // The ledger has sold the first already.
  const absent = ['600004.SH', '600009.SH'].map((symbol) => {
    return { symbol, name: `Share ${symbol}`, quantity: 100, cost: 5, from: 'shot' as const, lastDay: null }
  })
  // Each answer prepared here leads to the next question. The issue about a list that may be cut
  // is in all three, but its question waits until no value is missing, and a quantity is asked for
  // before a cost.
  for (const [rest, question] of [
    [{ ...two, missing: ['quantity', 'cost'] }, 'Values to fill in: 2. First the quantity of Two.'],
    [{ ...two, quantity: 100, missing: ['cost'] }, 'Values to fill in: 1. First the cost of Two.'],
    [{ ...two, quantity: 100, cost: 50 }, 'More below?'],
  ] satisfies [HoldingDay['rows'][number], string][]) {
    const issues = [{ code: 'maybe_cut' as const, text: 'More below?' }]
    put.mockResolvedValue({ ...draft, rows: [{ ...row, cost: 4 }, rest], issues, absent })
    await page.getByRole('button', { name: 'Leave out' }).click()
    await expect.element(page.getByRole('status').filter({ hasText: question })).toBeVisible()
  }
  // Only after the question about the cut comes the one about what is absent. Two shares are
  // absent, yet the count is 1.
  await page.getByRole('button', { name: 'That is all' }).click()
  await expect.element(page.getByText('Not in the screenshots: Share 600009.SH (1). Sold?')).toBeVisible()
})

test('a sale of all takes what was held on its day, and an edited entry keeps what was not touched', async () => {
  // The sale is dated the day of the first purchase, when 100 were held, although 200 are held
  // now. So All must fill in 100, and it is pressed after the date is set. What remains are the
  // 100 of the day after, at their own price of 12.
  const [before] = PRICED[0]!
  const [bought, more] = before.trades
  const first = {
    ...before,
    trades: [
      { ...bought!, time: '10:30' },
      { ...more!, note: 'Cheap' },
    ],
  }
  useReviewWorkspaceStore.setState({ holdings: [first] })
  await render(<WatchlistHoldingsPane />)
  await page.getByRole('button', { name: 'Actions for Share 600001.SH' }).click()
  await page.getByRole('menuitem', { name: 'Record sale' }).click()
  await page.getByRole('textbox', { name: 'Price' }).fill('13')
  await page.getByLabelText('Date', { exact: true }).fill('2024-03-04')
  await page.getByRole('button', { name: 'All', exact: true }).click()
  await expect.element(page.getByText('Held 200 · after this 100, at 12.0000 CNY')).toBeVisible()
  await page.getByRole('button', { name: 'Record', exact: true }).click()
  const fields = () => fieldsIn(page.getByRole('dialog').element())
  // Both entries are edited one after the other. The time of the first must not stay when the
  // second is opened, and the note of the second must not be missing.
  for (const [date, told] of [
    ['2024-03-04', ['Date 2024-03-04', 'Price (CNY) 10', 'Quantity 100', 'Fees (CNY) 0', 'Time 10:30', 'Note ']],
    ['2024-03-05', ['Date 2024-03-05', 'Price (CNY) 12', 'Quantity 100', 'Fees (CNY) 0', 'Time ', 'Note Cheap']],
  ] as const) {
    await page.getByRole('button', { name: `Edit Buy of ${date}` }).click()
    await expect.poll(fields).toEqual(told)
  }
  // Only the quantity is touched. The 100 bought and sold on the first day leave the 150 of the
  // second, and the note Cheap and the other fields must survive the saving.
  await page.getByRole('textbox', { name: 'Quantity' }).fill('150')
  await page.getByRole('button', { name: 'Save changes' }).click()
  await expect.poll(() => holdingNow(first).quantity).toBe(150)
  // The list keeps the order in which entries were made, so the sale stands last although it is
  // dated before the second purchase.
  expect(holdingNow(first).trades).toMatchObject([
    first.trades[0]!,
    { ...first.trades[1], quantity: 150 },
    { side: 'sell', price: 13, quantity: 100, date: '2024-03-04' },
  ])
})

test('what a hidden account holds is put right, and shows again', async () => {
  const [main] = PRICED[0]!
  // Same share, two accounts, and the second is hidden. The update must find the second by its
  // account, bring it back to active and leave the main one exactly as it was.
  const own = holding('600001.SH', ['opening 50 @9 2024-03-04'], { id: 'second', accountName: 'Second' })
  useReviewWorkspaceStore.setState({ holdings: [main, { ...own, status: 'hidden' }] })
  const item = { code: '600001', market: 'SH', name: main.name, type: 'stock' } as const
  const labels = { pickerSubcategoryLabel: '', productKindLabel: '', localizedNames: {} }
  vi.spyOn(marketDataApi, 'searchPickerCatalogGroups').mockResolvedValue([
    { key: 'a-stock', items: [{ ...item, ...labels }], hasMore: false },
  ])
  await render(<WatchlistHoldingsPane />)
  await page.getByRole('button', { name: 'Add holding' }).click()
  await page.getByLabelText('Search stocks and funds').fill('600001')
  await page.getByRole('button', { name: 'Share 600001.SH 600001.SH Held' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Quantity held' })).toHaveFocus()
  await page.getByRole('combobox', { name: 'Account' }).selectOptions('Second')
  await page.getByRole('textbox', { name: 'Quantity held' }).fill('80')
  await page.getByRole('textbox', { name: 'Cost per unit' }).fill('8')
  await page.getByRole('button', { name: 'Update holding' }).click()
  await expect.poll(() => holdingNow(own)).toMatchObject({ status: 'active', quantity: 80, avgCost: 8 })
  expect(holdingNow(main)).toEqual(main)
})

// In the second case the text ends as it began, since the 6 is deleted at once. The Enter is
// dropped all the same: a change of the text withdraws it, whatever the text ends as.
test.each([
  { name: 'is taken when the answer comes', meanwhile: () => Promise.resolve(), taken: ['600005'] },
  { name: 'is dropped with its text', meanwhile: () => userEvent.keyboard('6{Backspace}'), taken: [] },
  { name: 'is dropped when the field is left', meanwhile: () => userEvent.tab(), taken: [] },
])('an Enter before the answer to a search $name', async ({ meanwhile, taken }) => {
  const labels = { pickerSubcategoryLabel: '', productKindLabel: '', localizedNames: {} }
  const item = { code: '600005', market: 'SH', name: 'Share 600005.SH', type: 'stock', ...labels } as const
  // Holds the function that answers the newest search. The promise stays open until the test calls
  // it, which leaves room for what happens in between.
  let answer = () => {}
  vi.spyOn(marketDataApi, 'searchPickerCatalogGroups').mockImplementation(
    () => new Promise((resolve) => (answer = () => resolve([{ key: 'a-stock', items: [item], hasMore: false }]))),
  )
  const onSelect = vi.fn()
  await render(<AddHoldingSearch market="CN" isHeld={() => false} onSelect={onSelect} />)
  await page.getByLabelText('Search stocks and funds').fill('600005')
  await userEvent.keyboard('{Enter}')
  await meanwhile()
  // Answers at each poll and not just once, since a changed text may start another search, whose
  // promise needs an answer of its own. Resolving one twice has no effect.
  const answeredRow = () => {
    answer()
    return page.getByRole('button', { name: /^Share 600005/ }).query()
  }
  // First the row, then the choice: without waiting for the answer to be shown, an empty list of
  // choices would prove nothing.
  await expect.poll(answeredRow).not.toBeNull()
  await expect.poll(() => onSelect.mock.calls.map(([{ code }]) => code)).toEqual(taken)
})

test('an added holding shows at once, in its own currency and among the open ones', async () => {
  const foreign = PRICED[3]![0]
  useReviewWorkspaceStore.setState({ holdings: [PRICED[0]![0], { ...foreign, status: 'hidden' }] })
  const item = { code: '600005', market: 'SH', name: 'Share 600005.SH', type: 'stock' } as const
  const labels = { pickerSubcategoryLabel: '', productKindLabel: '', localizedNames: {} }
  vi.spyOn(marketDataApi, 'searchPickerCatalogGroups').mockResolvedValue([
    { key: 'a-stock', items: [{ ...item, ...labels }], hasMore: false },
  ])
  await render(<HoldingsView />)
  // The view is put on dollars and on hidden ones before the share is added. The new holding fits
  // neither, so it is seen only if adding it moves the view to its currency and to the open ones.
  await page.getByRole('button', { name: 'USD' }).click()
  await page.getByRole('button', { name: 'Hidden 1' }).click()
  await page.getByRole('button', { name: 'Add holding' }).click()
  await page.getByLabelText('Search stocks and funds').fill('600005')
  await page.getByRole('button', { name: /^Share 600005/ }).click()
  await page.getByRole('textbox', { name: 'Quantity held' }).fill('100')
  await page.getByRole('textbox', { name: 'Cost per unit' }).fill('4')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('row', { name: /^Share 600005/ })).toBeVisible()
})

test('the history of the capital tells of each trade and payment, and only what can go is deleted', async () => {
  // The balances can be followed from the bottom row up: 1,000 at first, 1,500 with the deposit,
  // 1,000 after the purchase for 500, 1,599 with the 600 from the sale less its fee of 1, and 399
  // after the withdrawal of 1,200. Total capital leaves the trades out: 1,000 + 500 − 1,200 is
  // 300.
  useReviewWorkspaceStore.setState({
    holdings: [SOLD],
    initialCapital: 1000,
    capitalLedger: [
      { id: 'lent', date: '2024-03-01', ts: 1, type: 'deposit', amount: 500, note: 'Lent' },
      { id: 'spent', date: '2024-03-07', ts: 2, type: 'withdraw', amount: -1200, note: 'Spent' },
    ],
  })
  const { baseElement } = await render(
    <>
      <CapitalDialog onClose={() => {}} />
      <ConfirmDialog />
    </>,
  )
  await expect
    .poll(() => figuresIn(baseElement))
    .toEqual([
      'Cash 399.00',
      'Total capital 300.00',
      'Deposits less withdrawals −700.00',
      'Realized P&L +99.00',
      'Dividends 0.00',
      'Date Type Instrument Amount Cash after Note',
      '2024-03-07 Withdrawal — −1,200.00 399.00 Spent',
      '2024-03-06 Sold out Share 600004.SH +599.00 1,599.00',
      '2024-03-04 Buy Share 600004.SH −500.00 1,000.00',
      '2024-03-01 Deposit — +500.00 1,500.00 Lent',
      '— Initial capital — +1,000.00 1,000.00 Initial capital',
    ])
  // Only the two payments have such a button, so 0 is the withdrawal and 1 the deposit, whatever
  // stands between them.
  const remove = (row: number) => page.getByRole('button', { name: 'Delete entry' }).nth(row).click()
  await remove(1)
  await expect.element(page.getByText('Without it, cash would be −101.00.')).toBeVisible()
  await page.getByRole('button', { name: 'Got it' }).click()
  // Taking out the deposit would have left 399 − 500, which is −101. Taking out the withdrawal
  // raises the cash to 1,599, and that is the limit the next message names.
  await remove(0)
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await expect.poll(() => ledger().capitalLedger.map(({ id }) => id)).toEqual(['lent'])
  await page.getByRole('textbox', { name: 'Amount' }).fill('1600')
  await page.getByRole('button', { name: 'Withdraw', exact: true }).click()
  await expect.element(page.getByText('Enter at most 1,599.00, which is the cash left')).toBeVisible()
  // Both notes are left blank, so the usual ones are stored. New payments go to the front of the
  // ledger, which puts the 70 before the −600.
  for (const [amount, button] of [
    ['600', 'Withdraw'],
    ['70', 'Deposit'],
  ] as const) {
    await page.getByRole('textbox', { name: 'Amount' }).fill(amount)
    await page.getByRole('button', { name: button, exact: true }).click()
  }
  const newest = () => ledger().capitalLedger.slice(0, 2)
  await expect
    .poll(() => newest().map(({ amount, note }) => `${amount} ${note}`))
    .toEqual(['70 Deposit', '-600 Withdrawal'])
})

test('what is typed counts as unsaved until it is stored, and can be stored from outside', async () => {
  const [own] = PRICED[0]!
  await render(<WatchlistHoldingsPane />)
  const unsaved = () => unsavedContentRegistry.list().map(({ reason }) => reason)
  await page.getByRole('button', { name: 'Capital and cash' }).click()
  await page.getByRole('textbox', { name: 'Amount' }).fill('70')
  await expect.poll(unsaved).toEqual(['capital-entry'])
  await page.getByRole('button', { name: 'Deposit', exact: true }).click()
  await expect.poll(unsaved).toEqual([])
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: 'Actions for Share 600001.SH' }).click()
  await page.getByRole('menuitem', { name: 'Record buy' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Price' })).toHaveFocus()
  // The form opens with a quantity already filled in, as the last line proves: only a price is
  // typed and 100 are stored. Such a preset isn't unsaved content until the user types.
  expect(unsaved()).toEqual([])
  await page.getByRole('textbox', { name: 'Price' }).fill('12.5')
  await expect.poll(unsaved).toEqual(['holding-trade'])
  await unsavedContentRegistry.list()[0]!.save!()
  await expect.poll(unsaved).toEqual([])
  expect(holdingNow(own).trades.at(-1)).toMatchObject({ side: 'buy', price: 12.5, quantity: 100 })
})

test('the capital shows its newest movements, and each press the next ones', async () => {
  // All have one date, so only ts puts them in order. Amounts run from 1 to 250, so with the
  // newest first, 100 rows end at 151 and 200 at 51. The row of the initial capital, which is 0,
  // is the oldest and makes 251 in all.
  const capitalLedger = Array.from({ length: 250 }, (_, index) => {
    return { id: `paid-${index}`, date: '2024-03-01', ts: index, type: 'deposit' as const, amount: index + 1 }
  })
  useReviewWorkspaceStore.setState({ holdings: [], capitalLedger })
  const { baseElement } = await render(<CapitalDialog onClose={() => {}} />)
  const amounts = () => Array.from(baseElement.querySelectorAll('tbody td:nth-child(4)'), (cell) => cell.textContent)
  for (const [count, last] of [
    [100, '+151.00'],
    [200, '+51.00'],
    [251, '0.00'],
  ] as const) {
    await expect.poll(amounts).toHaveLength(count)
    expect([amounts()[0], amounts().at(-1)]).toEqual(['+250.00', last])
    if (count < 251) await page.getByRole('button', { name: 'Show earlier' }).click()
  }
})

test('an initial capital that is being typed when the user changes is not stored for the next one', async () => {
  useReviewWorkspaceStore.setState({ holdings: [], capitalLedger: [], initialCapital: 100 })
  await render(<CapitalDialog onClose={() => {}} />)
  const field = page.getByRole('textbox', { name: 'Initial capital' })
  // The field keeps the focus, so neither leaving it nor Enter stores the 5,000; only the flush
  // does.
  await field.fill('5000')
  flushPendingNoteEdits()
  expect(useReviewWorkspaceStore.getState().initialCapital).toBe(5000)
  // Stands for the next user's ledger. Had the flush kept the typed text, the field would still
  // show 5000 and the second flush would write it over the 200.
  useReviewWorkspaceStore.setState({ initialCapital: 200 })
  await expect.element(field).toHaveValue('200')
  flushPendingNoteEdits()
  expect(useReviewWorkspaceStore.getState().initialCapital).toBe(200)
})

test('an earlier recorded day shows its own positions, and each kind of change alone', async () => {
  const recorded = (day: string, rows: HoldingDay['rows']): HoldingDay => {
    return { day, revision: 1, status: 'confirmed', rows, issues: [], absent: [] }
  }
  // 2024-03-05 shows its own rows: 200 at 12, 100 at 49 and 400 at 5 give 2,400, 4,900 and 2,000,
  // in all 9,300. The last figure of a row comes from the diff, as from 150 to 200 is +50 and from
  // 500 to 400 is −100.
  const days = {
    '2024-03-06': {
      day: recorded('2024-03-06', [{ symbol: '600001.SH', quantity: 200, cost: 11, price: 12 }]),
      previousDay: '2024-03-05',
    },
    '2024-03-05': {
      day: recorded('2024-03-05', [
        { symbol: '600001.SH', name: 'One', quantity: 200, cost: 11, price: 12 },
        { symbol: '600002.SH', name: 'Two', quantity: 100, cost: 50, price: 49 },
        { symbol: '600003.SH', name: 'Three', quantity: 400, cost: 4, price: 5 },
      ]),
      diff: {
        added: [{ symbol: '600002.SH' }],
        cleared: [{ symbol: '600004.SH', name: 'Four', quantity: 100, cost: 5 }],
        increased: [{ symbol: '600001.SH', from: 150, to: 200 }],
        reduced: [{ symbol: '600003.SH', from: 500, to: 400 }],
        costChanged: [],
      },
      previousDay: '2024-03-04',
    },
  }
  vi.spyOn(holdingDayApi, 'getHoldingDayCurrent').mockResolvedValue({
    recordDay: '2024-03-06',
    day: null,
    lastConfirmed: { day: '2024-03-06' },
    canRead: true,
  })
  vi.spyOn(holdingDayApi, 'getHoldingDay').mockImplementation((day) => Promise.resolve(days[day as keyof typeof days]))
  // The counts 1, 2, 3 and 4 of the second day all differ, so two figures in each other's place
  // would be noticed. The second page comes only when the view asks with the cursor that the first
  // one gave.
  const pages = [
    [
      { day: '2024-03-06', count: 1, marketValue: 2400, changes: { added: 0, cleared: 2, increased: 0, reduced: 0 } },
      { day: '2024-03-05', count: 3, marketValue: 9300, changes: { added: 1, cleared: 2, increased: 3, reduced: 4 } },
    ],
    [{ day: '2024-03-04', count: 2, marketValue: 800, changes: { added: 2, cleared: 0, increased: 0, reduced: 0 } }],
  ]
  vi.spyOn(holdingDayApi, 'listHoldingDays').mockImplementation(async (before) =>
    before ? { items: pages[1]!, next: '' } : { items: pages[0]!, next: '2024-03-05' },
  )
  const { container } = await render(<HoldingsView />)
  await page.getByRole('button', { name: 'Recorded days' }).click()
  const list = page.getByRole('list', { name: 'Recorded days' })
  await expect.element(list).toBeVisible()
  await page.getByRole('button', { name: 'Earlier days' }).click()
  const listed = () =>
    [...list.element().querySelectorAll('li')].map((row) => row.innerText.split(/\s*\n\s*/).join(' '))
  await expect
    .poll(listed)
    .toEqual([
      'Mar 6 Holdings: 1 2,400 +0 −2 ↑0 ↓0',
      'Mar 5 Holdings: 3 9,300 +1 −2 ↑3 ↓4',
      'Mar 4 Holdings: 2 800 +2 −0 ↑0 ↓0',
    ])
  await page.getByRole('button', { name: 'Mar 5' }).click()
  const table = () => figuresIn(container.querySelector('table')!)
  const [one, two, three] = [
    'One600001.SH 200 11.000 2,400.00 +200.00 +50',
    'Two600002.SH 100 50.000 4,900.00 −100.00 New',
    'Three600003.SH 400 4.000 2,000.00 +400.00 −100',
  ]
  await expect.poll(() => table().slice(1)).toEqual([one, two, three])
  // A sold share isn't among the day's rows and is listed only under Sold out, with its former
  // quantity and cost but no value. The pattern for the button is anchored at the start and lets
  // more text follow the kind.
  for (const [kind, row] of [
    ['New', two],
    ['Sold out', 'Four600004.SH 100 5.000 -- -- Sold out'],
    ['Added to', one],
    ['Reduced', three],
  ] as const) {
    await page.getByRole('button', { name: new RegExp(`^${kind}`) }).click()
    await expect.poll(() => [kind, ...table().slice(1)]).toEqual([kind, row])
  }
  // The table is back to the ledger: a head and the three open holdings in CNY.
  await page.getByRole('button', { name: 'Back to today' }).click()
  await expect.element(page.getByText('Since Mar 5')).toBeVisible()
  expect(table()).toHaveLength(4)
})

test('the user may take long to choose screenshots', async () => {
  useReviewWorkspaceStore.setState({ holdings: [] })
  await render(<HoldingsView />)
  const create = document.createElement.bind(document)
  // A weak reference, as a plain one would keep the element alive and the test would pass by its
  // own doing.
  let opened: WeakRef<HTMLElement> | undefined
  document.createElement = (tag: string) => {
    const element = create(tag)
    if (tag === 'input') opened = new WeakRef(element)
    return element
  }
  // The dialog stays open.
  await cdp().send('Page.enable')
  await cdp().send('Page.setInterceptFileChooserDialog', { enabled: true })
  onTestFinished(async () => {
    // The replacement is an own property that covers the prototype's method, so deleting it brings
    // the original back.
    Reflect.deleteProperty(document, 'createElement')
    await cdp().send('Page.setInterceptFileChooserDialog', { enabled: false })
  })
  await page.getByRole('button', { name: 'Read screenshots' }).first().click()
  expect(opened).toBeDefined()
  // An input that is neither in the page nor referred to by code may be collected while the user
  // is still choosing, and the choice would never arrive. Collecting on demand makes that show in
  // the test.
  await cdp().send('HeapProfiler.collectGarbage')
  expect(opened!.deref(), 'the element that the choice arrives at').toBeDefined()
})

test('what can not be read among dropped files is told, until all of them can', async () => {
  const upload = vi.spyOn(recorder, 'upload').mockResolvedValue()
  const { container } = await render(<HoldingsView />)
  const view = container.firstElementChild as HTMLElement
  // Readable pictures are uploaded even when others in the same drop aren't. That gives uploads of
  // 1, 1 and 2 files and none for the text alone. The empty notice at the end shows that the one
  // before has been taken away.
  for (const [types, notice] of [
    [['image/heic', 'image/png'], 'HEIC pictures cannot be read. Save them as JPEG or PNG.'],
    [['text/plain'], 'Only pictures can be read'],
    [['text/plain', 'image/png', 'text/csv'], 'Left out because they are no pictures: 2'],
    [['image/png', 'image/webp'], ''],
  ] as const) {
    const dataTransfer = new DataTransfer()
    for (const type of types) dataTransfer.items.add(new File(['x'], 'positions', { type }))
    const drag = (type: string) =>
      view.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }))
    drag('dragenter')
    await expect.poll(() => view.dataset['dragging']).toBe('Drop screenshots of your positions here')
    drag('drop')
    await expect.poll(() => container.querySelector('.recording-status')!.textContent).toBe(notice)
    expect(view.dataset['dragging']).toBeUndefined()
  }
  expect(upload.mock.calls.map(([files]) => files.length)).toEqual([1, 1, 2])
  const clipboardData = new DataTransfer()
  clipboardData.items.add(new File(['x'], 'positions', { type: 'image/png' }))
  // The field lies within the view, so the event passes through the view on its way up and must
  // still be left alone. The paste on the body counts, which makes the fourth upload.
  const field = document.createElement('input')
  view.append(field)
  // What is pasted into a field is the field's.
  for (const target of [field, document.body]) {
    target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }
  expect(upload).toHaveBeenCalledTimes(4)
})

/**
 * The symbol leads to a longer name on the screen, while a row without a symbol, as in the
 * questions for values to fill in, keeps the name it came with.
 */
const SPIRITS = { symbol: '600519.SH', name: 'Spirits', quantity: 100, cost: 90, from: 'shot', lastDay: null } as const
const BANK = { ...SPIRITS, symbol: '600526.SH', name: 'Bank' }

// Each case gives the prompt, the words it must show and the answers. Their keys are the names of
// controls, pressed in that order, and each value is the call that the press must cause, so the
// whole list of calls can be compared at once.
test.each<[HoldingDayPrompt, question: string, answers: Record<string, unknown[]>]>([
  [{ kind: 'cut', text: 'More below?' }, 'More below?', { 'Add a screenshot': ['upload'], 'That is all': ['dismiss'] }],
  [
    { kind: 'code', index: 3, row: { name: 'Spirit', quantity: 1000, cost: 18.9, candidates: [SPIRITS, BANK] } },
    'Which stock is "Spirit" (1,000 shares, cost 18.90)?',
    { '600526 Bank': ['code', 3, '600526.SH'], 'Leave out': ['leave', 3] },
  ],
  [
    { kind: 'fill', index: 2, field: 'cost', count: 4, row: { name: 'Spirits' } },
    'Values to fill in: 4. First the cost of Spirits.',
    { 'Fill in': ['full'], 'Leave out': ['leave', 2] },
  ],
  [
    { kind: 'fill', index: 1, field: 'quantity', count: 1, row: { name: 'Bank' } },
    'Values to fill in: 1. First the quantity of Bank.',
    { 'Leave out': ['leave', 1] },
  ],
  [
    { kind: 'price', items: [SPIRITS, BANK] },
    'At which price was Lanchuan Spirits sold?',
    { Record: ['price', '600519.SH', 1250.5] },
  ],
  [
    { kind: 'absent', items: [SPIRITS, BANK] },
    'Not in the screenshots: Lanchuan Spirits, Bank (2). Sold? · They were there last time',
    { Record: ['confirm'], 'Add a screenshot': ['upload'], 'Bank 600526.SH': ['toggle', '600526.SH'] },
  ],
])('what a recorded day needs is asked in words and answered by buttons: %j', async (pending, question, answers) => {
  const calls: unknown[][] = []
  // Makes a handler that notes its name and all its arguments. Where a call should have none, it
  // is wrapped below, so that something like a click event can't slip into the list.
  const note =
    (name: string) =>
    (...details: unknown[]) =>
      void calls.push([name, ...details])
  const { container } = await render(
    <HoldingDayPendingBar
      pending={pending}
      busy={false}
      held={new Set(['600519.SH'])}
      onToggleHeld={note('toggle')}
      onPickCode={note('code')}
      onLeaveOut={note('leave')}
      onUploadMore={() => note('upload')()}
      onDismissCut={() => note('dismiss')()}
      onConfirmAbsent={() => note('confirm')()}
      onSubmitPrice={note('price')}
      onOpenFull={() => note('full')()}
    />,
  )
  await expect.element(page.getByRole('status')).toHaveTextContent(question)
  // Record sends the typed price, so it has to be there first. The grouped text must arrive as the
  // number 1250.5.
  if (pending.kind === 'price') await page.getByRole('textbox', { name: /Lanchuan/ }).fill('1,250.5')
  for (const name of Object.keys(answers)) {
    // In the question about absent shares, Bank is a checkbox; in the one about a code, the name
    // begins with 600526 and is a button.
    const control = name.startsWith('Bank') ? page.getByRole('checkbox', { name }) : page.getByRole('button', { name })
    await control.click()
  }
  expect(calls).toEqual(Object.values(answers))
  expect(figuresIn(container)).toEqual(
    pending.kind === 'absent'
      ? [
          'Lanchuan Spirits 600519.SH In the last screenshot · 100 at 90.000',
          'Bank 600526.SH In the last screenshot · 100 at 90.000',
          'Ticked positions are recorded as sold',
        ]
      : [],
  )
})
