/*
 * Renders the evidence of an answer in a browser page and compares the texts on it with what a
 * reader should see. Analysis evidence goes through show; research, structure, help and client
 * research render their own components with a turn from sampleTurn, and functions that return text
 * or notes are called directly. Samples are spread and overridden, not changed in place, so each
 * test starts from the same ones. The app store is shared between tests, so a test that sets it
 * also sets the replay mode back.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { translateForLocale, type Translate } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { captionsIn, figuresIn, hintsIn, miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { analysisEvidenceOf } from '#agent/registry/chartAgentRegistry.ts'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { BACKTEST_RULES_SENTENCE, writeBacktestNote } from '#packages/core/agent/evidence/backtestNotes.ts'
import { SAMPLE_EVIDENCE as SAMPLE } from '#packages/core/agent/evidence/evidence.testing.ts'
import { sampleResearch, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { AnalysisEvidenceCards } from './analysis/AnalysisEvidenceCards.tsx'
import { splitBacktestWarnings } from './backtest/splitBacktestWarnings.ts'
import { HelpPointers } from './HelpPointers.tsx'
import { ClientResearchCard } from './research/ClientResearchCard.tsx'
import { ResearchEvidenceCards } from './research/ResearchEvidenceCards.tsx'
import { structureAnalysisText, structureAsOfText, structureResonanceText } from './structure/structureAnalysisText.ts'
import { TurnStructureCards } from './structure/TurnStructureCards.tsx'
import { turnNotes } from './turnNotes.ts'

// Vitest hoists this call above the imports, so the cards get the plain tooltip although their
// import stands earlier in the file.
vi.mock('#app/kit/tooltip/Tooltip.tsx', () => import('#app/kit/tooltip/plainTooltip.testing.tsx'))

/**
 * For functions that take their translation as an argument. It is bound to English by itself and
 * does not depend on the locale that speak sets for rendered components.
 */
const inEnglish: Translate = (key, params) => translateForLocale('en', key, params)
/**
 * Two values here shape what later tests expect: ref-9 is the one cited id, so it alone can carry
 * a number or count as cited, and nameOf puts ids in capitals, so the instrument "a" is titled
 * "A".
 */
const show = (...items: KnownEvidence[]) =>
  render(<AnalysisEvidenceCards turnId="turn" items={items} citedIds={['ref-9']} nameOf={(id) => id.toUpperCase()} />)
/**
 * Reads the document once, at the moment of the call, and does not retry as expect.element does.
 * The render or click that brings the texts has to be awaited first.
 */
const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map((element) => element.textContent)
const { reference, realtime_quote: quotes, structure_analysis: structure } = SAMPLE

beforeEach(() => speak('en'))

test('every kind has its card, and a faulty or unknown item disappears alone', async () => {
  const sound = Object.values(SAMPLE)
  // Three ways for an item to be unusable: a known kind with an empty title, a kind that the
  // registry does not know, and null. They are mixed with the sound ones to show that one bad item
  // does not take its neighbours with it.
  const faulty = [{ ...reference, title: '' }, { id: 'x', kind: 'later', source: '', quality: 'complete' }, null]
  const items = analysisEvidenceOf(sampleTurn(undefined, { analysisEvidence: [...sound, ...faulty] as never }))
  await show(...items)
  const cards = [...document.querySelectorAll<HTMLElement>('[data-evidence-id]')]
  // A structure analysis stands in the answer itself.
  const ids = sound.map(({ id }) => id).filter((id) => id !== structure.id)
  // Sets leave the order of the cards and repeated ids out of the comparison, as this test asks
  // only which evidence has a card.
  expect(new Set(cards.map(({ dataset }) => dataset['evidenceId']))).toEqual(new Set(ids))
})

test('each figure of a card stands under its name', async () => {
  await show(...Object.values(SAMPLE))
  // The figures below are read once from what is in the document, so the folded part has to be
  // open before that.
  await page.getByRole('button', { name: 'Last trade' }).click()
  expect(miscoloredIn(document)).toEqual([])
  // A dash stands for a value that the sample lacks. The minus of "−1.40%" is the typographic
  // sign, not a hyphen, so a row typed with a plain hyphen would not match.
  expect(figuresIn(document)).toEqual([
    'Line 03-04 03-05 Trend',
    'DIF — 3.214',
    'Instrument Return Volatility Relative strength',
    '岚川 600519.SH Benchmark +5.20% 18.10% 1.00×',
    '禾田 000001.SZ −1.40% 22.70% —',
    'Daily Up RSI 61 · To 2026-03-05',
    'Date Reason Change % Net Turnover rate Next-day return 3-day return 5-day return',
    '2026-03-05 日涨幅偏离值达 5% +6.10% +40.00M 2.40% — — —',
    'Seat Side Bought Sold Net',
    '机构专用Institution Buyer 50.00M 0 +50.00M',
    'In profit 71.50%',
    'Average cost 1610.00',
    'Median cost 1615.00',
    'Middle 70% 1530.00 – 1690.00',
    'Middle 90% 1480.00 – 1740.00',
    'All-time range 900.00 – 1810.00',
    'Price Share',
    '1600.00 – 1620.00 12.50%',
    'Sector Net',
    '白酒 +1.24B',
    'Sector Net',
    '银行 −810.00M',
    '2026-03-05 · Close 收盘简报 指数小幅上涨。 Published 03/05 15:00',
    'Stocks 2',
    'Instrument Price Change',
    'Lanchuan Spirits 1870.00 +10.00%',
    'Jingzhou Bank — +10.00%',
    'Name Last Change % Open / High / Low Time',
    '岚川 1700.00 +1.20% 1690.00 / 1712.00 / 1684.00 15:00',
    'Side Price Volume',
    'Ask 1 1700.00 200',
    'Bid 1 1699.90 300',
    'Active buying 1.30M',
    'Active selling 1.10M',
    'Net buying +200.00K',
    'VWAP 1698.40',
    'Time Price Volume Side',
    '15:00:00 1700.00 200 Buy',
    'Total return +14.20%',
    'Annualized +6.90%',
    'Max drawdown 9.30%',
    'Win rate 45.50%',
    'Profit factor —',
    'Trades 11',
    'Sharpe 0.8',
    'Buy and hold +20.10%',
    'Entry Exit Direction P&L P&L %',
    '2026-02-24 1650.00 2026-03-05 1700.00 Long 3000 +3.03%',
  ])
})

test('each card tells around its figures what they are, how whole they are, and when they were read', async () => {
  const states = { quality: 'stale', sessionState: 'midday_break' } as const
  // The changed quotes replace the sample under the same key. An overridden key keeps its place in
  // a spread object, so the order in which the evidence is passed stays the same.
  await show(...Object.values({ ...SAMPLE, realtime_quote: { ...quotes, ...states } }))
  // Neighbouring elements run together in these texts, as in "Midday breakStale", where the badge
  // follows the session. The 1 before "Limit-up stocks" is the evidence number: the cited id is at
  // index 0, and numbers start at 1. Cards that are not cited leave their number empty.
  expect(captionsIn(document)).toEqual([
    'CN.STOCK.SSE.600519 · MACD (12, 26, 9) · Daily · Forward-adjusted',
    'Computed from Market data, 03/05 15:00',
    'Comparison, 2026-01-04 to 2026-03-05',
    'CN.STOCK.SSE.600519 · Timeframes',
    'Dragon-Tiger list, 2026-02-05 to 2026-03-05',
    'Seats',
    '600519.SH · Cost of holders on 2026-03-05',
    'Money flow by industry · 1 day',
    '2026-03-05',
    'Largest inflows',
    'Largest outflows',
    'Daily brief',
    '指数小幅上涨。',
    'Published 03/05 15:00',
    '1Limit-up stocks',
    'Data as of 2026-03-05',
    'Market data, read 03/05 15:00',
    'Intraday quotesMidday breakStale',
    'Intraday quotes, not completed bars; never a basis for drawings or alert prices',
    'Market data, read 03/05 15:00',
    'Order book and flow · 600519.SH',
    '5 levels',
    '3 s snapshots',
    'Order book',
    'Spread 0.10 (0.59 bps) · Imbalance +20.0%',
    'Order flow',
    'Time and sales · 1 trade',
    'As of 03/05 15:00',
    'Backtest Daily · 600519.SH · Forward-adjusted',
    'Engine 1',
    'Two averages',
    "Another engine than this app's",
    '500 bars · 2024-03-05 to 2026-03-05',
    'Capital 100000 · Commission 0.03% · Slippage 0 ticks · Long only · 100% of equity',
    'By default a market order fills at the open of the next bar. · The backtest does not simulate T+1, price limits or limits on short sales.',
    'Past results do not predict returns · 03/05 15:00',
  ])
})

test('the tooltips of each card tell what has no room on it', async () => {
  const [seat] = SAMPLE.dragon_tiger.seats
  const [quote] = quotes.quotes
  // Two samples are altered because their hints depend on it: a seat with a trade date of its own
  // adds that day to its name, and a stale quote adds "last known price" to its time.
  await show({ ...SAMPLE.dragon_tiger, seats: [{ ...seat!, tradeDate: '2026-03-05' }] }, SAMPLE.board_money_flow, {
    ...quotes,
    quotes: [{ ...quote!, state: 'stale' }],
  })
  expect(hintsIn(document)).toEqual([
    '机构专用 · 2026-03-05',
    '白酒 BK0477',
    '银行 BK0475',
    'cn.stock.sse.600519',
    'Open / High / Low: 1690.00 / 1712.00 / 1684.00',
    '03/05 15:00 · last known price',
  ])
})

test('of a long list, a card shows the latest or the largest', async () => {
  const { trades } = SAMPLE.market_microstructure
  const [point] = SAMPLE.indicator_values.series[0]!.points
  // The comma in <Item,> is needed in a TSX file, where <Item> alone would be read as the start of
  // an element. Each of the 30 items carries its index as its value, so the expected rows tell
  // which end of the list was kept.
  const many = <Item,>(item: (index: number) => Item) => Array.from({ length: 30 }, (_, index) => item(index))
  await show(
    {
      ...SAMPLE.market_microstructure,
      trades: { ...trades!, items: many((price) => ({ ...trades!.items[0]!, price })) },
    },
    { ...SAMPLE.indicator_values, series: [{ name: 'DIF', points: many((value) => ({ ...point!, value })) }] },
    {
      ...SAMPLE.board_money_flow,
      topInflow: many((index) => ({ name: `Board ${index}`, code: '', netAmountYi: 90 - index })),
    },
  )
  const tables = [...document.querySelectorAll('.evidence-table')].map((table) => figuresIn(table).slice(1))
  // Each table is reduced to its number of rows below the head and its first and last row. The set
  // merges those two when a table has a single row, so that row is not listed twice.
  const edges = tables.map((rows) => [rows.length, ...new Set([rows[0], rows.at(-1)])])
  // Of values 0 to 29 the indicator keeps the last five, 25 to 29, and the trades keep the last
  // ten, 20 to 29, while the inflows keep the first ten. An amount of 90 reads as +9.00B, and the
  // tenth, 90 - 9 = 81, as +8.10B. The tables follow the page's own order of cards, not the order
  // of the arguments: the order book was passed first but stands after the money flow.
  expect(edges).toEqual([
    [1, 'DIF 25.000 26.000 27.000 28.000 29.000'],
    [10, 'Board 0 +9.00B', 'Board 9 +8.10B'],
    [1, '银行 −810.00M'],
    [2, 'Ask 1 1700.00 200', 'Bid 1 1699.90 300'],
    [10, '15:00:00 20.00 200 Buy', '15:00:00 29.00 200 Buy'],
  ])
})

test('the instruments of one answer have a card each, with the longest timeframe first', async () => {
  const summary = (instrumentId: string, interval: '1h' | '1d' | '1w') => ({
    ...SAMPLE.multi_timeframe_summary,
    id: instrumentId + interval,
    instrumentId,
    interval,
  })
  // The hourly summary of "a" is passed before its weekly one, so "Weekly" ahead of "1 h" in the
  // result shows that the card sorts them and does not keep the order given.
  await show(summary('a', '1h'), summary('b', '1d'), summary('a', '1w'))
  expect(textsOf('h5')).toEqual(['A · Timeframes', 'B · Timeframes'])
  expect(textsOf('.evidence-timeframe > span:nth-child(2)')).toEqual(['Weekly', '1 h', 'Daily'])
})

test('sections of tables fold, and say why they have nothing', async () => {
  const [section] = reference.sections
  // With neither rows nor metrics a section has only its reason to show: the text for its error
  // code, or its note where it has one. The "Noted" section below has both, and the note is what
  // the test looks for.
  const failed = { ...section!, rows: [], metrics: [], errorCode: 'source_timeout' }
  const sections = [
    { ...section!, totalRows: 120 },
    { ...failed, id: 'late', title: 'Late' },
    { ...failed, id: 'noted', title: 'Noted', note: 'Begins in March' },
  ]
  await show({ ...reference, sections })
  // The 2 counts the rows that the sample section holds, and the 120 is the totalRows set above.
  await expect.element(page.getByText('2 of 120 rows shown')).toBeVisible()
  // The section is still folded here. Checking this before the click shows that the click is what
  // reveals the reason.
  await expect.element(page.getByText('The read timed out')).not.toBeVisible()
  await page.getByRole('button', { name: 'Late' }).click()
  await expect.element(page.getByText('The read timed out')).toBeVisible()
  await page.getByRole('button', { name: 'Noted' }).click()
  await expect.element(page.getByText('Begins in March')).toBeVisible()
})

test('small prices keep their digits on every card', async () => {
  // With two decimals both values would read as 0.00, and the two edges could not be told apart.
  const values = [0.00004312, 0.00003551]
  const sections = [
    {
      ...reference.sections[0]!,
      columns: [],
      rows: [],
      metrics: values.map((value, index) => ({ key: `edge${index}_price`, label: `Edge ${index}`, value, unit: '' })),
    },
  ]
  const points = values.map((value, index) => ({ date: `2026-03-0${index + 1}`, value }))
  const book = SAMPLE.market_microstructure
  // To five decimals the vwap of 1.0741873 rounds to 1.07419, the same text as the price given
  // here.
  const cvd = [{ timeMs: 1, cvd: 1, price: 1.07419 }]
  await show(
    { ...reference, sections },
    { ...SAMPLE.indicator_values, series: [{ name: 'Upper', points }] },
    { ...book, orderflow: { ...book.orderflow!, vwap: 1.0741873, cvd } },
  )
  const [indicator, flow, edges] = ['indicator_values', 'market_microstructure', 'reference'].map(
    (kind) => document.querySelector(`[data-evidence-kind="${kind}"]`)!.textContent,
  )
  // The two cards are compared as a pair, so a failure prints the texts of both.
  for (const text of ['0.00004312', '0.00003551'])
    expect([indicator, edges]).toEqual([expect.stringContaining(text), expect.stringContaining(text)])
  expect(flow).toContain('1.07419')
})

test('of several searches for stocks, those that the answer does not cite are folded', async () => {
  const spec = { market: 'CN' as const }
  const screen = { spec, specHash: 'a', tradeDate: '2026-03-05', totalMatched: 2 }
  // The three references differ in nothing but their id, and a screen makes each of them a search.
  // Just ref-9 is cited by show, so it is expected in the open and the other two behind the
  // button.
  const found = ['ref-8', 'ref-9', 'ref-10'].map((id) => ({ ...reference, id, screen }) as KnownEvidence)
  await show(...found)
  // A function, because the page has to be read again after the click. The cited card then still
  // comes first, and the others follow in the order they were given.
  const shown = () =>
    [...document.querySelectorAll<HTMLElement>('[data-evidence-id]')].map((card) => card.dataset['evidenceId'])
  expect(shown()).toEqual(['ref-9'])
  await page.getByRole('button', { name: 'Other searches (2)' }).click()
  expect(shown()).toEqual(['ref-9', 'ref-8', 'ref-10'])
})

test('a comparison is dated by its first and last daily bar', async () => {
  // Midnight at +08:00 is 16:00 of the day before in UTC, so a card that dated these bars in UTC
  // would say 2026-09-22 and 2026-12-23.
  const [fromMs, toMs] = ['2026-09-23', '2026-12-24'].map((date) => Date.parse(`${date}T00:00:00+08:00`))
  const period = { fromMs: fromMs!, toMs: toMs! }
  await show({ ...SAMPLE.symbol_comparison, benchmarkInstrumentId: 'cn.stock.sse.600519', period })
  await expect.element(page.getByText('Comparison, 2026-09-23 to 2026-12-24')).toBeVisible()
})

test('an instrument of a table can be opened, but not during a replay', async () => {
  // The store lives outside the rendered tree, so it can be set before the render and again while
  // the card is on the page.
  useAppStore.setState({ replayMode: true })
  await show(reference)
  // A locator searches the page anew each time it is used, so the same one serves before and after
  // the change of state.
  const button = page.getByRole('button', { name: 'Open Lanchuan Spirits 600519.SH on the chart' })
  await expect.element(button).toBeDisabled()
  // The replay ends, and the current symbol becomes an instrument other than the one in the row.
  // The cast lets the test give just the fields it needs.
  useAppStore.setState({ replayMode: false, currentSymbol: { code: 'A', name: 'A', market: 'US' } as never })
  await expect.element(button).toBeEnabled()
})

test('more quotes than fit wait behind a button, and one without a price says so', async () => {
  const quote = quotes.quotes[0]!
  const many = Array.from({ length: 8 }, (_, index) => ({
    ...quote,
    instrumentId: `i${index}`,
    name: `Stock ${index}`,
  }))
  // The first quote loses its price, so its row is in view without a click. The other seven keep
  // the sample's figures.
  many[0] = { ...many[0]!, state: 'unavailable', last: null }
  await show({ ...quotes, quotes: many })
  await expect.element(page.getByRole('row', { name: 'Stock 0 No quote' })).toBeVisible()
  // Of eight quotes six are shown at first, which leaves 2 for the button. "Stock 7" is the last
  // of them and therefore among those that waited.
  await page.getByRole('button', { name: 'Show 2 more' }).click()
  await expect.element(page.getByRole('row', { name: /Stock 7 1700\.00 \+1\.20%/ })).toBeVisible()
})

test('the sentences of a backtest are told in the language of the reader', () => {
  // One sentence for each path through the function. Two of them are about the position, and the
  // later one replaces the earlier, so the 50 percent is not in the result. The sentence of the
  // rules is dropped, the commission is translated with its value kept, and a sentence that fits
  // no pattern passes through as it is.
  const warnings = [
    writeBacktestNote('equityPercent', '50'),
    BACKTEST_RULES_SENTENCE,
    writeBacktestNote('commissionPerOrder', '5 元'),
    writeBacktestNote('declaredFixed', '100'),
    'Something new',
  ]
  expect(splitBacktestWarnings(warnings, inEnglish)).toEqual({
    position: 'As declared: 100 shares or contracts a trade',
    others: ['The commission is a fixed amount for each order (5 元), not a percentage', 'Something new'],
  })
})

// Directions with a count of 0 are not named, so "sideways" is left out of the first text. When
// every count is 0 there is nothing to list and a general sentence takes over. Agreement without a
// direction reads as "Unclear".
test.each([
  {
    resonance: { code: 'mixed', counts: { up: 2, sideways: 0, down: 1, unknown: 0 } },
    says: 'The timeframes disagree: 2 Up, 1 Down',
  },
  {
    resonance: { code: 'mixed', counts: { up: 0, sideways: 0, down: 0, unknown: 0 } },
    says: 'The timeframes show no common direction',
  },
  { resonance: { code: 'all' }, says: 'Daily, Weekly agree: Unclear' },
] as const)('the timeframes together: $says', ({ resonance, says }) => {
  expect(structureResonanceText({ ...structure, resonance } as never, inEnglish)).toBe(says)
})

test('a structure analysis shows its timeframes and levels, and sets an alert at the nearest one', async () => {
  // A spy in place of the real action. The context gets nothing else, which is why the cast goes
  // through unknown: a card that called another action here would fail.
  const alertAtLevel = vi.fn()
  const turn = sampleTurn(undefined, { analysisEvidence: [structure] })
  await render(
    <ActionRunnerContext value={{ alertAtLevel } as unknown as ActionRunning}>
      <TurnStructureCards turn={turn} />
    </ActionRunnerContext>,
  )
  // The distances are taken from the latest close: 1760 / 1700 is 3.53% above it, and 1650 / 1700
  // is 2.94% below. The levels stand in order of price, with the close between resistance and
  // support.
  expect(figuresIn(document)).toEqual([
    'Weekly Up Above 3/4 MAs · RSI 61 · still forming',
    'Daily Up Above 3/4 MAs · RSI 61',
    'Resistance1760.00 60-bar high +3.53%',
    '1700.00 Latest close',
    'Support1650.00 20-bar average −2.94%',
  ])
  await expect.element(page.getByText('64 · Leaning strong')).toBeVisible()
  // The support is the nearer level, 2.94% away against 3.53%, so the alert is offered there.
  const label = 'Alert at 1650.00'
  await page.getByRole('button', { name: label }).click()
  // The action gets a reference to the level, not its price, along with the turn and the button's
  // own label.
  expect(alertAtLevel).toHaveBeenCalledExactlyOnceWith(turn, { evidenceId: structure.id, levelRef: 1 }, label)
})

test('a copied structure analysis has all that its card shows', () => {
  // Blank lines part the copied text into blocks, and splitting there gives one entry for each.
  // The timeframes are a single block of several lines, hence the join with line breaks. Unlike
  // the card, the text also marks which timeframe is the primary one.
  expect(structureAnalysisText(structure, inEnglish, { name: 'Moutai' }).split('\n\n')).toEqual([
    'Moutai · Based on Daily · Forward-adjusted · Close of 2026-03-05',
    'Strength 64 · Leaning strong · Based on Daily',
    [
      'Timeframes',
      'Weekly Up · Above 3/4 MAs · RSI 61 (still forming)',
      'Daily (primary) Up · Above 3/4 MAs · RSI 61',
      'Daily, Weekly agree: Up',
    ].join('\n'),
    'Latest close 1700.00. Resistance 1760.00 (60-bar high), +3.53% from Latest close. Support 1650.00 (20-bar average), −2.94% from Latest close.',
    'Golden cross of the 5 and 20-bar averages',
  ])
})

test('an hourly bar that is still forming is named with its time', () => {
  const asOf = {
    ...structure.asOf,
    interval: '1h' as const,
    forming: true,
    time: Date.parse('2026-03-05T10:42:00+08:00'),
  }
  expect(structureAsOfText({ ...structure, asOf } as never, inEnglish)).toContain('2026-03-05 10:42, still forming')
})

const answer = (unknowns: string[]) => ({ interpretation: '', facts: [], unknowns })
/**
 * A research that failed for the same reason that an answer may give as an open point, for the
 * case in which both tell it.
 */
const failed = sampleResearch({ state: 'failed', unknowns: ['No bars'], evidence: undefined })

// Each case is a rule for merging: a repeated point is told once and an empty one not at all; a
// failed turn gives its points the tone of a failure; a point that a failed research also tells
// appears once, as a failure; and the stop notice is dropped when it has a line elsewhere.
test.each<{ name: string; turn: Partial<Turn>; notes: string[] }>([
  { name: 'an open point', turn: { answer: answer(['News', 'News', '']) }, notes: ['notice: News'] },
  { name: 'one of a failed answer', turn: { status: 'failed', answer: answer(['News']) }, notes: ['failure: News'] },
  {
    name: 'one that a failed research tells too',
    turn: { answer: answer(['No bars']), researchResults: [failed] },
    notes: ['failure: No bars'],
  },
  {
    name: 'the stop, which has its own line',
    turn: { answer: answer(['News', 'Stopped']), stopped: true },
    notes: ['notice: News'],
  },
])('notes of an answer: $name', ({ turn, notes }) => {
  // Turns in this table may leave stopped out, and the comparison makes false of undefined.
  const told = turnNotes(sampleTurn(undefined, turn), [], { dropStopNotice: turn.stopped === true })
  expect(told.map(({ text, tone }) => `${tone}: ${text}`)).toEqual(notes)
})

test('research is grouped by its target, in whose zone its times are', async () => {
  const research = sampleResearch()
  // "Mars/Base" is no time zone that a browser knows, so the card has to fall back to UTC and say
  // so.
  const weekly = { ...research, target: { ...research.target, interval: '1w', timezone: 'Mars/Base' } }
  // The same research twice and one with another target make two cards, not three: the repeated
  // target shares a card. Both titles are equal because the instrument is the same.
  const turn = sampleTurn(undefined, { researchResults: [research, research, weekly] })
  await render(<ResearchEvidenceCards turn={turn} />)
  expect(textsOf('h5')).toEqual(['Moutai 600519.SH', 'Moutai 600519.SH'])
  await expect.element(page.getByText(/Weekly.*Times in UTC, because the zone is unknown/)).toBeVisible()
})

test('figures, announcements and data of a company each tell their period and source', async () => {
  const report = { instrumentId: 'cn.stock.sse.600519', reportPeriod: '2025-12-31', announcementDate: '2026-03-01' }
  // Each metric stands for a way of writing: a large amount is shortened to 174.10B, a growth gets
  // its plus sign, a margin is a percentage without one, and a null is a figure that the source
  // did not give.
  const metrics = [
    { key: 'revenue', label: 'Revenue', value: 174_100_000_000, unit: 'CNY' },
    { key: 'revenueGrowth', label: 'Growth', value: 15.7, unit: '%' },
    { key: 'netMargin', label: 'Net margin', value: 36.02, unit: '%' },
    { key: 'eps', label: 'EPS', value: null, unit: 'CNY' },
  ]
  const research = sampleResearch({
    fundamentalEvidence: {
      ...report,
      id: 'ref-2',
      metrics,
      quality: 'partial',
      eligibleCount: 2,
      returnedCount: 5,
      source: '/v5/k/bars',
      cutoffMs: Date.parse('2026-03-05T07:00:00Z'),
      missing: ['Cash flow'],
    },
    companyFinancialEvidence: {
      ...report,
      id: 'ref-3',
      reportCurrency: 'CNY',
      metrics,
      missing: ['eps'],
      scopeNote: '',
    },
    announcementEvidence: {
      id: 'ref-4',
      instrumentId: report.instrumentId,
      limitReached: true,
      items: [{ title: 'Annual report', url: 'https://example.com/', announcementDate: '2026-03-01' }],
    },
  })
  const datasetEvidence: Turn['datasetEvidence'] = [
    {
      id: 'ref-5',
      dataset: 'margin',
      label: 'Margin loans',
      source: '/v5/k/bars',
      scopeNote: 'Whole market',
      retrievedAt: '2026-03-05T07:00:00Z',
      cutoffDate: '20260304',
      query: {},
      quality: 'partial',
      limitReached: true,
      columns: [
        { key: 'date', label: 'Date', kind: 'date', unit: '' },
        { key: 'balance', label: 'Balance', kind: 'number', unit: 'CNY' },
      ],
      rows: [
        ['20260304', 12.5],
        ['20260303', null],
      ],
    },
  ]
  await render(<ResearchEvidenceCards turn={sampleTurn(undefined, { researchResults: [research], datasetEvidence })} />)
  expect(figuresIn(document)).toEqual([
    'Close 1,700',
    'Period / announced 2025-12-31 / 2026-03-01',
    'Revenue 174.10B CNY',
    'Growth +15.70%',
    'Net margin 36.02%',
    'EPS Not provided',
    'Completeness Partial',
    'Usable / returned 2 / 5',
    'Period / announced 2025-12-31 / 2026-03-01',
    'Currency CNY',
    'Revenue 174.10B CNY',
    'Growth +15.70%',
    'Net margin 36.02%',
    'Annual report 2026-03-01',
    'Date Balance (CNY)',
    '2026-03-04 12.5',
    '2026-03-03 —',
  ])
  // The source "/v5/k/bars" appears to the reader as "Market data", not as a path. A reached limit
  // changes how counts are told: one filing "there may be more" of, and "the first 2 rows" of the
  // dataset.
  expect(captionsIn(document)).toEqual([
    'Moutai 600519.SH',
    'Visible bars · Daily · Forward-adjusted · 1970-01-01',
    'Fundamentals',
    'Market data, up to 2026-03-05',
    'Missing: Cash flow',
    'Company accounts',
    'Some figures are missing',
    'Filings',
    '1 filing, there may be more',
    '2026-03-01',
    'Margin loans2026-03-04',
    'Market data',
    'The first 2 rows',
    'Whole market',
    'Read 03/05 15:00',
  ])
})

test('news tell how many were found, and where in each', async () => {
  const publishedAtMs = Date.parse('2026-03-05T07:00:00Z')
  // The returned count of 2 and the matched count of 7 give the "2 of 7" of the heading. The
  // second item has no source, so its line has to say that it is unknown.
  const newsEvidence = {
    id: 'ref-2',
    instrumentId: 'cn.stock.sse.600519',
    stockName: 'Moutai',
    query: 'sales',
    retentionDays: 30,
    returnedCount: 2,
    matchedCount: 7,
    windowFromMs: 0,
    windowToMs: 0,
    items: [
      { title: 'Record sales', source: 'Wire', publishedAtMs, matchedIn: 'title' },
      { title: 'A quiet year', publishedAtMs, matchedIn: 'body' },
    ],
  }
  await render(
    <ResearchEvidenceCards turn={sampleTurn(undefined, { researchResults: [sampleResearch({ newsEvidence })] })} />,
  )
  await expect.element(page.getByText('2 of 7 found for "sales"')).toBeVisible()
  // The middle of each line is left open, so these patterns fix the title, the source and the
  // place of the match and nothing between them.
  expect(textsOf('.evidence__lines li')).toEqual([
    expect.stringMatching(/^Record salesWire · .+ · found in the title/),
    expect.stringMatching(/^A quiet yearUnknown source · .+ · found in the text/),
  ])
})

test('web pages are numbered through all searches, and an unsafe address is no link', async () => {
  // At 181 characters this snippet is one over the limit, so it is cut to 180 and gets an
  // ellipsis. The other one has exactly 180 and stays whole.
  const item = { id: 'a', title: 'Prices rise', url: 'https://example.com/', snippet: 'x'.repeat(181) }
  const search = {
    source: 'Web',
    query: 'q',
    retrievedAt: '',
    scopeNote: '',
    contentKind: 'search_snippets',
    quality: 'partial',
  } as const
  const webEvidence = [
    { ...search, id: '1', items: [item] },
    { ...search, id: '2', items: [{ ...item, url: 'javascript:alert(1)', snippet: 'y'.repeat(180) }] },
  ]
  await render(<ResearchEvidenceCards turn={sampleTurn(undefined, { webEvidence })} />)
  expect(page.getByRole('link').elements()).toHaveLength(1)
  await expect.element(page.getByText(`${'x'.repeat(180)}…`)).toBeVisible()
  await expect.element(page.getByText(`${'y'.repeat(180)} · no valid link`)).toBeVisible()
  // Each search holds one page, so the number 2 shows that counting goes on from one search to the
  // next.
  expect(document.querySelector('[data-evidence-id="web-ref-2"]')!.textContent).toMatch(/^\[2\] Prices rise/)
})

test('a help answer points at the controls that it names, until they are pressed', async () => {
  const turn = sampleTurn(undefined, {
    toolSteps: [{ name: 'search_help', state: 'succeeded' }],
    answer: {
      interpretation:
        '**Create an alert**: Pick more than one price. The "Indicator picker" is no **Replay** or **Alertness**.',
      facts: [],
      unknowns: [],
    },
  })
  await render(
    <>
      <button data-guide-target="indicators-btn">Indicators</button>
      <button data-guide-target="alerts-btn">Alerts</button>
      <button data-guide-target="picks-btn">Pick</button>
      <button data-guide-target="more-btn">More</button>
      <button data-guide-target="hidden-btn" style={{ display: 'none' }}>
        Replay
      </button>
    </>,
  )
  await render(<HelpPointers turn={turn} />)
  // The pointers follow the order of the answer, which names the alert first, and not that of the
  // page, where the Indicators button comes first.
  expect(textsOf('[data-help-pointers] button')).toEqual(['Alerts', 'Indicators'])
  const pointer = page.getByRole('button', { name: 'Show where Indicators is' })
  await pointer.click()
  await expect.element(page.getByText('Here')).toBeVisible()
  // By default a name also matches as part of a longer one, so without exact this would find the
  // pointer "Show where Indicators is" as well as the control itself.
  await page.getByRole('button', { name: 'Indicators', exact: true }).click()
  await expect.element(pointer).toHaveAttribute('aria-pressed', 'false')
})

test('the analyses that the page has sent stand in a line each, with their latest signal', async () => {
  // The fields that the three analyses share. The bar count ends each of their lines.
  const window = { engine: 'x', fromMs: 1, toMs: 2, barCount: 120 }
  const point = { type: '2buy', barMs: 2, price: 1690 } as const
  const clientResearch: Turn['clientResearch'] = [
    {
      ...window,
      id: 'ref-3',
      kind: 'chanlun',
      data: { trend: 'up', strokes: [], segments: [], pivots: [], points: [point] },
    },
    { ...window, id: 'ref-4', kind: 'divergence', data: { items: [] } },
    { ...window, id: 'ref-5', kind: 'patterns', data: { patterns: [], supports: [], resistances: [{ price: 1800 }] } },
  ]
  // The citations are in another order than the analyses: ref-4 is number 1 and ref-3 number 2,
  // yet the lines keep the order of clientResearch. The third is not cited and starts with its
  // name. Its empty list of supports reads as a dash.
  await render(<ClientResearchCard turn={sampleTurn(undefined, { clientResearch })} citedIds={['ref-4', 'ref-3']} />)
  expect(textsOf('li')).toEqual([
    '2ChanLunup, strokes 0, pivot zones 0, latest upward turn of type 2 at 1690.00 · 120 bars',
    '1Divergencesfound 0 · 120 bars',
    'Patterns and levelspatterns 0, support —, resistance 1800.00 · 120 bars',
  ])
})
