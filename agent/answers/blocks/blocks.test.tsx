/*
 * Draws whole blocks through `AnswerBlockView` in a real browser, because much of what is checked
 * depends on layout: which columns fit, whether figures are cut, what scrolls. `show` mounts a
 * ready block, or one made by `blockWith`, in a box of a given width with spies as the host's
 * actions. A block first stands as an empty placeholder until it is seen, so each test waits for
 * something drawn before it reads the page directly.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import '#app/kit/theme/theme.testing.ts'
import { registerCatalogInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { AnswerBlockActions } from './AnswerBlockActions.ts'
import { AnswerBlockView } from './AnswerBlockView.tsx'
import {
  BLOCKS,
  blockWith,
  bound,
  captionsIn,
  figuresIn,
  longTable,
  miscoloredIn,
  TABLE_PART,
} from './blocks.testing.ts'

/**
 * Shared by all tests and handed to each block by `show`. With all four present, the buttons that
 * depend on the host can appear.
 */
const actions = { openInstrument: vi.fn(), openSource: vi.fn(), copy: vi.fn(), exportCsv: vi.fn() }
/**
 * A locator, not an element: it looks the button up anew at each use, so it can be made before the
 * block is drawn.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * `changes` win over the spies, so a test can add or replace a single action. The width is that of
 * the box around the block, not of the window.
 */
const show = (block: AnswerBlock, changes: AnswerBlockActions = {}, { width = 296 } = {}) =>
  render(
    <div style={{ width }}>
      <AnswerBlockView block={block} actions={{ ...actions, ...changes }} />
    </div>,
  )
/**
 * Reads the page at once without waiting. Poll it, or call it after something has shown that the
 * table is there.
 */
const textsOf = (role: 'cell' | 'columnheader') =>
  page
    .getByRole(role)
    .elements()
    .map((cell) => cell.textContent)

/** The width of the agent's panel, less its sides. */
const PANEL_ROOM_PX = 272

// One test leaves another language behind, so English is set anew each time. The font must be
// there before anything is measured, since text widths decide which figures fit.
beforeEach(async () => {
  await Promise.all([speak('en'), loadUiFont()])
  // Clears the recorded calls only, as the spies outlive each test.
  for (const action of Object.values(actions)) action.mockClear()
})

/** A chart has its figures in a fold. */
const FIGURES: Record<AnswerBlock['blockType'], string[]> = {
  quote_card: [
    'Open 1731.52',
    'High 1790.87',
    'Low 1700.94',
    'Prev close 1739.26',
    'Volume 41.40K lots',
    'Turnover 7.23B',
  ],
  metric_grid: ['Return −7.58%', 'Max drawdown 39.48%', 'Days up 120', 'Daily range —'],
  table: [
    'Name Code Last Change Turnover',
    'Tinggu Software 00700.HK 368.650 +1.92% 7.23B',
    'Lanchuan Spirits 600519.SH 1771.07 +1.83% 41.40K',
    'Bitcoin BTC/USDT 60240.50 0.00% 9.84B',
    'Small coin PEP/USDT 0.0000213 −1.16% —',
  ],
  comparison: ['Lanchuan Spirits Jingzhou Bank', 'Change +6.42% −1.16%', 'Max drawdown 21.84% 9.37%', 'P/E 25.82 —'],
  chart: [],
  heatmap: [
    'Semiconductors+3.12%91.20B',
    'Food and drink+1.94%',
    'Software+1.61%',
    'Metals+1.22%',
    'Power equipment+0.84%',
    'Media0.00%',
    'Banks−0.58%',
    'Real estate−1.47%',
    'Coal and oil−2.26%',
  ],
  breadth: ['Limit up 64', 'Limit down 8', 'Turnover 1234.00B'],
  timeline: [
    '2026-12-18 Third-quarter dividend is paidDividend · Announcements',
    '2026-12-25 December options expireMacro · Exchange calendar',
    '2027-01-18 3.2M shares of the staff plan unlockLock-up expiry · Announcements',
  ],
  backtest_result: ['Total return +38.42%', 'Win rate 46.51%'],
  kline_overlay: [],
}

/** The text around them. */
const CAPTIONS: Record<AnswerBlock['blockType'], string[]> = {
  quote_card: ['Lanchuan Spirits 600519.SHClosed · Delayed', '1771.07+31.81 · +1.83%', 'As of 12/15 15:00'],
  metric_grid: ['Lanchuan Spirits this year'],
  table: ['Largest moves today', 'Showing 4 of 12 rows'],
  comparison: ['This year'],
  chart: ['Change this year', 'Lanchuan SpiritsJingzhou BankCSI 300'],
  heatmap: ['Industries today'],
  breadth: ['Up 3,214Flat 152Down 1,876', 'All A-shares · As of 2026-12-15 15:00'],
  timeline: [
    'Until the end of January',
    'Third-quarter dividend is paid',
    'Dividend · Announcements',
    'December options expire',
    'Macro · Exchange calendar',
    '3.2M shares of the staff plan unlock',
    'Lock-up expiry · Announcements',
  ],
  backtest_result: [
    'Buying above the average',
    'Past backtests do not guarantee future returns · results are sensitive to parameters and the chosen period',
  ],
  kline_overlay: ['Highs since October', 'Lanchuan Spirits · Daily · Forward-adjustedEMA 20HighsStopTurnTurn'],
}

// The wide box leaves room for all five columns of the table, which `FIGURES` lists in full.
test.each(Object.values(BLOCKS))('a $blockType is drawn with its figures, not told', async (block) => {
  const { container } = await show(block, {}, { width: 600 })
  // The button comes with the drawn block and not with its placeholder. The checks below read the
  // page at once and rely on this wait.
  await expect.element(button('Copy')).toBeInTheDocument()
  // The block's own text appears only when its surface can't be parsed or fails to render, so its
  // absence shows that neither happened.
  expect(page.getByText(block.fallbackText).query()).toBeNull()
  expect(figuresIn(container)).toEqual(FIGURES[block.blockType])
  // The frame puts the sources last, after the captions of the block itself.
  expect(captionsIn(container)).toEqual([...CAPTIONS[block.blockType], 'SourcesBars'])
  expect(miscoloredIn(container)).toEqual([])
})

// Words and units differ in length between languages: the same amount may end in K in English and
// in 万 in Chinese.
test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'] as const)(
  'in %s the panel has room for every figure of a card',
  async (locale) => {
    await speak(locale)
    for (const block of Object.values(BLOCKS)) {
      const { container, unmount } = await show(block, {}, { width: PANEL_ROOM_PX })
      // A placeholder has no figures and would pass the next check at once, so a part of a real
      // card must be there first.
      await expect.poll(() => container.querySelector('h3, h4, dl, figure')).not.toBeNull()
      // Polled because the layout may still settle. The message names the block, as one test goes
      // through all of them.
      await expect.poll(() => brokenFigures(container), { message: block.blockType }).toEqual([])
      // Takes the block away before the next one, so that they don't pile up on the page.
      await unmount()
    }
  },
)

test('a comparison keeps every instrument in a narrow panel, and scrolls', async () => {
  const names = ['Lanchuan Spirits', 'Jingzhou Bank', 'Tinggu Software', 'Bitcoin']
  const entities = names.map((name) => ({ instrumentId: name, name }))
  // The price style has no units, so the figure keeps all its digits, and four such columns can't
  // fit in 272 px.
  const metrics = [{ label: 'Turnover', format: { style: 'price' }, values: names.map(() => bound(1_234_567.89)) }]
  const surface = [{ component: 'ComparisonTable', data: { path: '/comparison' } }]
  await show(blockWith('comparison', surface, { comparison: { entities, metrics } }), {}, { width: PANEL_ROOM_PX })
  // All four names are there, after the empty head above the metric names. A plain table in a
  // narrow panel drops columns instead.
  await expect.poll(() => textsOf('columnheader')).toEqual(['', ...names])
  const { scrollWidth, clientWidth } = document.querySelector('.answer-table__scroller')!
  // Content wider than its window is what makes the table scroll sideways.
  expect(scrollWidth).toBeGreaterThan(clientWidth)
})

// An empty surface parses to nothing. The frame then leaves out title, expanding and export, which
// need a parsed surface, but keeps copying, which needs only the text.
test('a faulty surface gives way to the text, which can still be copied', async () => {
  await show({ ...BLOCKS.table, a2ui: {} })
  await expect.element(page.getByText('Close: 1,700')).toBeVisible()
  expect(page.getByRole('heading').query()).toBeNull()
  expect(button('Expand').query()).toBeNull()
  await button('Copy').click()
  // The spy gets the text and the block itself, so a host can tell which block was copied.
  expect(actions.copy).toHaveBeenCalledWith('Close: 1,700', expect.objectContaining({ id: 'b1' }))
})

// Here the surface parses well and fails only while it is drawn. The boundary lies inside the
// frame, so the button to expand and the sources stay, and only the figure gives way to text.
test('a surface that fails while it renders leaves the enlarged block with its text', async () => {
  // React reports an error to the console even when a boundary catches it, so the expected noise
  // is silenced.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  await show(BLOCKS.table, {
    isSelected: () => {
      throw new Error('broken')
    },
  })
  // The same table fails again in the dialog, which has a boundary of its own.
  await button('Expand').click()
  await expect.element(page.getByRole('dialog').getByText('Close: 1,700')).toBeVisible()
  await expect.element(page.getByRole('dialog').getByText('Sources')).toBeVisible()
  // The spy sits on the global console and would otherwise hide errors in the tests that follow.
  logged.mockRestore()
})

// The open price needs eight decimals, so the last price gets a zero at its end: 0.0000312 reads
// 0.00003120. The change is written to eight as well, and −2.6e-7 reads −0.00000026 rather than
// zero.
test('the prices of a quote have the same decimals', async () => {
  // The ready quote is the base, so that each test names only the fields it changes.
  const { quote } = BLOCKS.quote_card.a2ui['dataModel'] as { quote: object }
  const coin = { instrumentId: 'global.crypto-spot.okx.pepusdt' }
  const prices = { last: bound(0.0000312), open: bound(0.00003146), change: bound(-2.6e-7) }
  await show(
    blockWith('quote_card', [{ component: 'QuoteCard', data: { path: '/quote' } }], {
      quote: { ...quote, ...coin, ...prices },
    }),
  )
  await expect.element(page.getByRole('img', { name: 'Last 0.00003120' })).toBeVisible()
  await expect.element(page.getByText('−0.00000026')).toBeVisible()
})

test("a quote's price and volume read as on the other screens", async () => {
  // Registered so that the page knows the instrument when the quote's decimals and volume unit are
  // looked up.
  registerCatalogInstrument({
    instrumentId: 'global.hk-stock.infoway.00700-hk',
    displaySymbol: '00700.HK',
    assetClass: 'hk-stock',
    market: 'HK',
    aliases: [],
  } as unknown as CatalogInstrument)
  const { quote } = BLOCKS.quote_card.a2ui['dataModel'] as { quote: object }
  const card = [{ component: 'QuoteCard', data: { path: '/quote' } }]
  // 365.97 is to gain a third decimal, and 17,973,300 is to read in millions of shares, where the
  // next quote counts in lots.
  const own = { instrumentId: 'global.hk-stock.infoway.00700-hk', last: bound(365.97), volume: bound(17_973_300) }
  await show(blockWith('quote_card', card, { quote: { ...quote, ...own } }))
  await expect.element(page.getByRole('img', { name: 'Last 365.970' })).toBeVisible()
  await expect.element(page.getByText('17.97M shares')).toBeVisible()
  // The earlier card is still on the page, so each check looks for a text that only one of the
  // cards has.
  await show(BLOCKS.quote_card)
  await expect.element(page.getByText('41.40K lots')).toBeVisible()
  // The page has not seen this one.
  const future = { instrumentId: 'cn.futures.dce.c2605', last: bound(2569) }
  await show(blockWith('quote_card', card, { quote: { ...quote, ...future } }))
  // `exact` matters: without it "Last 2569.00" would match as well, and the point is that this
  // price has no decimals.
  await expect.element(page.getByRole('img', { name: 'Last 2569', exact: true })).toBeVisible()
})

// Follows one table from the panel to its dialog and out again. The panel's 296 px hold three of
// the five columns.
test('a table has the columns with room, its dialog has all, closes for an instrument and opens no source beneath it', async () => {
  await show(BLOCKS.table)
  await expect.poll(() => textsOf('columnheader')).toEqual(['Name', 'Last', 'Change'])
  await button('Expand').click()
  const dialog = page.getByRole('dialog')
  await expect.element(dialog.getByRole('columnheader', { name: 'Turnover' })).toBeVisible()
  // The sources lie beneath the dialog, so there the source is named without a button.
  expect(dialog.getByRole('button', { name: 'Bars' }).query()).toBeNull()
  await dialog.getByRole('button', { name: 'View Bitcoin on the chart' }).click()
  expect(actions.openInstrument).toHaveBeenCalledWith('global.crypto-spot.okx.btcusdt', 'Bitcoin')
  // The wrapped action closes the dialog before it calls the host, so the chart is not left
  // covered.
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a press on its head sorts a table, and the source of a number shows under the pointer', async () => {
  await show(BLOCKS.table, {}, { width: 600 })
  // The first press on a column of numbers puts the largest on top.
  await button('Last').click()
  // Rows have five cells and the last price is the third, hence a remainder of 2. The order is
  // that of the numbers: as text, 60240.50 would not stand before 1771.07.
  expect(textsOf('cell').filter((_, index) => index % 5 === 2)).toEqual(['60240.50', '1771.07', '368.650', '0.0000213'])
  await page.getByText('1771.07').hover()
  await expect.element(page.getByRole('tooltip', { name: 'Source Bars' })).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(page.getByRole('tooltip').query()).toBeNull()
})

// Merging folds the code into the name column. In the second case the only instrument has no name,
// so the code must stand by itself and keep its own heading.
test.each([
  {
    name: 'under their names',
    columns: ['Name', 'Last', 'Change'],
    first: 'Tinggu Software00700.HK',
    block: BLOCKS.table,
  },
  {
    name: 'as symbols where there are no names',
    columns: ['Code'],
    first: '00700.HK',
    block: blockWith('table', [TABLE_PART], {
      table: {
        columns: [{ key: 'code', label: 'Code', kind: 'instrument' }],
        rows: [['cn.stock.hkex.00700']],
        instruments: [null],
        rowsTotal: 1,
      },
    }),
  },
])('merged instruments stand $name', async ({ columns, first, block }) => {
  await show(block, { mergeInstrumentColumn: true })
  await expect.poll(() => textsOf('columnheader')).toEqual(columns)
  // Name and code are separate elements, so their joined text has no space between them.
  expect(textsOf('cell')[0]).toBe(first)
})

// Only a few rows are in the page at a time, so the full count has to be told through ARIA: 500
// rows and the head make 501.
test('a long table keeps only the rows in sight, and tells how many there are', async () => {
  await show(blockWith('table', [TABLE_PART], { table: longTable(500) }))
  const table = page.getByRole('table')
  await expect.element(table).toHaveAttribute('aria-rowcount', '501')
  const scroller = table.getByRole('rowgroup').element()
  // A jump to the end makes the table draw its last rows, which were not there before.
  scroller.scrollTop = scroller.scrollHeight
  await expect.element(page.getByText('Stock 500')).toBeVisible()
  const rows = table.getByRole('row').elements()
  // The last row keeps its true position, 501, while fewer than 40 rows exist. Both must hold, or
  // screen readers would count only what is drawn.
  expect({ last: rows.at(-1)!.ariaRowIndex, few: rows.length < 40 }).toEqual({ last: '501', few: true })
})

test('the colours of a heat map grow with its figures', async () => {
  await show(BLOCKS.heatmap)
  const levels = () => [...document.querySelectorAll<HTMLElement>('[data-heat]')].map(({ dataset }) => dataset['level'])
  // Levels go by size and not by direction: 0.84 and −0.58 both have 1, and zero has 0. They match
  // five times the share of the largest figure, rounded: 2.26 of 3.12 gives 3.6, hence 4.
  await expect.poll(levels).toEqual(['5', '3', '3', '2', '1', '0', '1', '2', '4'])
})

// Two edge cases share one block, which holds a bar and a heat map one below the other.
test('a breadth of zeros has no bar, and empty cells of a heat map are flat', async () => {
  const zeros = Object.fromEntries(
    ['up', 'down', 'flat', 'limitUp', 'limitDown', 'amount'].map((key) => [key, bound(0)]),
  )
  // With null there is neither a direction nor a size to colour by.
  const cells = Array.from({ length: 60 }, (_, index) => ({ label: `Board ${index}`, instrumentId: null, value: null }))
  await show(
    blockWith(
      'breadth',
      [
        { component: 'BreadthBar', data: { path: '/breadth' } },
        { component: 'Heatmap', data: { path: '/heatmap' } },
      ],
      { breadth: { scope: 'sh', asOf: '', ...zeros }, heatmap: { valueFormat: { style: 'percent' }, cells } },
    ),
  )
  // The three parts add up to zero, so there is nothing to share the width by. The image stays,
  // empty, and its name still tells the counts.
  await expect.element(page.getByRole('img', { name: /: Up 0, Flat 0, Down 0$/ })).toBeEmptyDOMElement()
  expect(document.querySelectorAll('li[data-heat="flat"]')).toHaveLength(60)
})

// The first day comes back after another one and gets a second heading, so four events on two
// dates make three headings. Of the four addresses, only the plain https one without a user name
// becomes a link.
test('a calendar has a heading for each run of events of a day, and only safe links', async () => {
  const event = (date: string, url: string) => ({ date, kind: 'news', title: 'Report', source: 'Wire', url })
  const events = [
    event('2026-05-01', 'https://example.com'),
    event('2026-05-01', 'javascript:alert(1)'),
    event('2026-05-02', 'https://user@example.com'),
    event('2026-05-01', 'ftp://example.com'),
  ]
  await show(
    blockWith('timeline', [{ component: 'Timeline', data: { path: '/timeline' }, layout: 'calendar' }], {
      timeline: { events },
    }),
  )
  await expect.element(page.getByRole('heading', { name: '2026-05-02' })).toBeVisible()
  expect({
    days: page.getByRole('heading').elements().length,
    links: page.getByRole('link').elements().length,
  }).toEqual({
    days: 3,
    links: 1,
  })
})

/** The figures that are cut, or that take a second line. */
function brokenFigures(root: Element): string[] {
  // Covers definition lists, both kinds of table cell and the last line of a heat map tile. An
  // unbroken figure adds nothing to the list, so an empty list means that all fit.
  return [...root.querySelectorAll('dd, td, [role="cell"], .answer-heatmap__texts > :last-child')].flatMap((figure) => {
    // A range measures the text itself, which may reach beyond its element where the element cuts
    // it off.
    const range = document.createRange()
    range.selectNodeContents(figure)
    // Pieces of one line share a bottom edge once rounded, so two different edges mean that the
    // text has wrapped.
    const lines = new Set([...range.getClientRects()].map(({ bottom }) => Math.round(bottom)))
    const { left, right } = range.getBoundingClientRect()
    const room = figure.getBoundingClientRect()
    // One pixel of slack on each side allows for fractions in the layout.
    const isWhole = lines.size <= 1 && left > room.left - 1 && right < room.right + 1
    // Text without a digit, such as a name or the dash for a missing value, may wrap or be cut and
    // is passed over.
    return isWhole || !/\d/.test(figure.textContent) ? [] : figure.textContent
  })
}
