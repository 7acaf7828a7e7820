// One block of each type, for the tests, the benches and everybody who wants to see them.
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type {
  AnswerBoundNumber,
  AnswerChartData,
  AnswerKlineData,
  AnswerTableData,
} from '#packages/core/agent/blocks/answerData.ts'
import type { AnswerSurface, SurfaceComponent } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import { sampleBlock } from '#packages/core/agent/samples.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

/**
 * Every figure made here carries the evidence id 'ref-1', the same one sampleKline gives its data
 * and its series. A null value stays null inside the wrapper, so a missing figure still has its
 * evidence and field, as "Daily range" in the metric grid does.
 */
export const bound = (value: number | null, field = 'close'): AnswerBoundNumber => ({
  value,
  evidenceId: 'ref-1',
  field,
})

/** The rows of tables and lists, and the figures beside their names, as each reads: "Open 1731.52". */
export function figuresIn(root: ParentNode): string[] {
  // Each row becomes one string: the trimmed texts of its direct children, joined by a space. An
  // empty child is dropped, because '' || [] gives flatMap nothing to add. Text that lies in the
  // row itself and not in a child element is not read, and a row without any text stays in the
  // list as ''. Texts inside one child run together without a space.
  return [...root.querySelectorAll('tr, [role="row"], li, dl > *')].map((row) =>
    [...row.children].flatMap(({ textContent }) => textContent.trim() || []).join(' '),
  )
}

/** What the tooltips say beyond what stands there anyway. */
export function hintsIn(root: ParentNode): string[] {
  // A title counts only if it is not empty and differs from both the visible text and the
  // aria-label. A button that reads "Open" with the title "Open" gives nothing, while the title
  // "Market is closed" on it would be listed. An element without an aria-label has null there,
  // which no title equals.
  return [...root.querySelectorAll<HTMLElement>('[title]')].flatMap(({ title, textContent, ariaLabel }) =>
    ['', textContent.trim(), ariaLabel].includes(title) ? [] : title,
  )
}

/** What stands around the figures: titles, states, notes, dates and sources. */
export function captionsIn(root: ParentNode): string[] {
  // The parts come in document order, each element once even if several selectors match it. A
  // paragraph inside a header is read twice, though: once within the header's text and once by
  // itself.
  const parts = root.querySelectorAll('header, caption, p, .answer-quote__head, .evidence-badges > *')
  return [...parts].flatMap(({ textContent }) => textContent.trim() || [])
}

/** What bears the colour of a direction without a plus or a minus, such as "Sold down". */
export function tonesIn(root: ParentNode): string[] {
  // A data-sign of 0 has no direction and is not selected. The class tests look for a part of the
  // class attribute, so a longer class name that contains "badge--up" matches too.
  const colored = root.querySelectorAll<HTMLElement>(
    ':is([data-sign="1"], [data-sign="-1"], [class*="badge--up"], [class*="badge--down"])',
  )
  return [...colored].flatMap(({ dataset, className, textContent }) => {
    // The second character is the minus sign U+2212 and not the hyphen, so a hyphen within a word
    // doesn't make the text count as signed.
    if (!textContent || /[+−]/.test(textContent)) return []
    // The selector lets in only the two directions, so whatever is not up here must be down. An
    // element with data-sign="1" and the text "Bought" gives "Bought up".
    return `${textContent} ${dataset['sign'] === '1' || className.includes('--up') ? 'up' : 'down'}`
  })
}

/** The figures whose colour tells another direction than their sign. */
export function miscoloredIn(root: ParentNode): string[] {
  const colored = root.querySelectorAll<HTMLElement>('[data-tone], [data-heat], [data-sign]')
  return [...colored].flatMap(({ dataset, textContent }) => {
    // The selector asks for at least one of the three attributes, which is why the value can't be
    // undefined. If an element has several, data-tone wins over data-heat, and that over
    // data-sign.
    const tone = dataset['tone'] ?? dataset['heat'] ?? dataset['sign']!
    const sign = /[+−]/.exec(textContent)?.[0]
    // Only the first sign in the text decides, and a text without a sign passes. "+1.83%" with the
    // tone "up" or "1" gives nothing, but with "down" it gives "down: +1.83%". A signed figure
    // with the tone "flat" is reported as well.
    return !sign || (sign === '+' ? ['up', '1'] : ['down', '-1']).includes(tone) ? [] : `${tone}: ${textContent}`
  })
}

/** A block with one component, or a column of several. */
export function blockWith(
  blockType: AnswerBlock['blockType'],
  parts: Omit<SurfaceComponent, 'id'>[],
  dataModel: AnswerSurface['dataModel'],
  changes: Partial<AnswerBlock> = {},
): AnswerBlock {
  const named = parts.map((part, index) => ({ id: `part${index}`, ...part }) as SurfaceComponent)
  // The surface needs one component with the id 'root'. A single part takes that id itself.
  // Several parts keep part0, part1 and so on, and a Column placed before them becomes the root
  // and lists their ids in order, so the three parts of backtest_result make four components.
  const components: SurfaceComponent[] =
    named.length === 1
      ? [{ ...named[0]!, id: 'root' }]
      : [{ id: 'root', component: 'Column', children: named.map(({ id }) => id) }, ...named]
  const a2ui = { version: 1, catalogId: 'kestrune.answer', components, dataModel }
  // The changes come last and therefore win, even over the block type and the surface built here.
  // They replace whole fields and are not merged into them.
  return sampleBlock({ blockType, a2ui, ...changes })
}

/** A wave that repeats exactly, so that pictures and figures can be compared. */
const wave = (index: number) => 100 + 12 * Math.sin(index / 9) + 5 * Math.sin(index / 2.3) - index / 12

/**
 * The bars depend on the index alone, so a shorter list equals the beginning of a longer one. They
 * are one calendar day apart from 5 January 2026, weekends included.
 */
export function sampleBars(count: number): AnswerKlineData['bars'] {
  return Array.from({ length: count }, (_, index) => {
    // Each bar closes at the point of the wave where the next one opens, so there are no gaps
    // between candles. Bar 0 opens at 100 and closes at 103.35, both rounded to two decimals.
    const [open, close] = [wave(index), wave(index + 1)].map((price) => Math.round(price * 100) / 100)
    // The high lies above the larger of open and close and the low below the smaller, so the body
    // fits between them: bar 0 reaches from 98.9 to 104.55. The volume climbs from 40,000 to
    // 54,400 and starts again after 17 bars.
    return {
      time: Date.UTC(2026, 0, 5) + index * DAY_MS,
      open: open!,
      high: Math.max(open!, close!) + 1.2,
      low: Math.min(open!, close!) - 1.1,
      close: close!,
      volume: 40_000 + 900 * (index % 17),
    }
  })
}

/**
 * Bars passed in the changes are also the ones the average and the marks are computed from, so
 * these keep fitting together. A passed series or overlay replaces the built one as a whole.
 */
export function sampleKline(changes: Partial<AnswerKlineData> = {}): AnswerKlineData {
  const bars = changes.bars ?? sampleBars(120)
  // The first 19 values are null, since there are not yet twenty closes. Index 19 is the first
  // with a number, the plain mean of the closes 0 to 19. The list stays as long as the bars,
  // because values and bars are matched by index.
  const average = bars.map((_, index) => {
    const last = bars.slice(Math.max(0, index - 19), index + 1)
    return index < 19 ? null : last.reduce((sum, { close }) => sum + close, 0) / last.length
  })
  // With 120 bars the marks stand at the indexes 60 and 112. If there are fewer than 60 or 8 bars,
  // at() finds none and the time of that mark becomes 0.
  return {
    instrumentId: 'cn.stock.sse.600519',
    name: 'Lanchuan Spirits',
    period: '1d',
    adjust: 'qfq',
    evidenceId: 'ref-1',
    bars,
    series: [{ name: 'EMA 20', evidenceId: 'ref-1', sourceColumn: 'ema', tone: 'mine', values: average }],
    overlay: {
      lines: [
        { price: bound(106.4), label: 'Highs', tone: 'target', dash: 'dash' },
        { price: bound(84.2), label: 'Stop', tone: 'stop', dash: 'dot' },
      ],
      zones: [],
      marks: [
        { time: bars.at(-60)?.time ?? 0, side: 'above', tone: 'muted', label: 'Turn' },
        { time: bars.at(-8)?.time ?? 0, side: 'below', tone: 'accent', label: 'Turn' },
      ],
      labels: [],
      paths: [],
    },
    ...changes,
  }
}

/**
 * Without "as const" the style and the tone would widen to string and no longer fit the literal
 * types of a format.
 */
const PERCENT = { style: 'percent', signed: true, tone: 'sign' } as const

/**
 * The cells of a row follow the order of the columns, and instruments runs parallel to the rows,
 * with null for the coin that can't be opened. The rows cover a change of zero, a very small price
 * and a missing amount. The total of 12 exceeds the four rows on purpose of the note on the table
 * block, which gives the same two numbers.
 */
const table: AnswerTableData = {
  columns: [
    { key: 'name', label: 'Name', kind: 'text' },
    { key: 'code', label: 'Code', kind: 'instrument' },
    { key: 'last', label: 'Last', kind: 'number', format: { style: 'price' } },
    { key: 'change', label: 'Change', kind: 'number', format: PERCENT },
    { key: 'amount', label: 'Turnover', kind: 'number', format: { style: 'amount' } },
  ],
  rows: [
    ['Tinggu Software', '00700.HK', 368.65, 1.92, 7_230_000_000],
    ['Lanchuan Spirits', '600519.SH', 1771.07, 1.83, 41_400],
    ['Bitcoin', 'BTC/USDT', 60_240.5, 0, 9_840_000_000],
    ['Small coin', 'PEP/USDT', 0.0000213, -1.16, null],
  ],
  instruments: ['cn.stock.hkex.00700', 'cn.stock.sse.600519', 'global.crypto-spot.okx.btcusdt', null],
  rowsTotal: 12,
  defaultSort: { column: 'change', desc: true },
}

/** A table of as many rows as asked for. */
export function longTable(rowCount: number, columnCount = 12): AnswerTableData {
  // The name column counts towards columnCount, so the default of 12 gives the name and c1 to c11.
  const columns = Array.from({ length: columnCount }, (_, index) =>
    index === 0
      ? ({ key: 'name', label: 'Name', kind: 'text' } as const)
      : ({ key: `c${index}`, label: `Column ${index}`, kind: 'number', format: { style: 'price' } } as const),
  )
  // The numbers look scattered but are the same on each call, between 0 and 999.99. Row 0 has
  // 47.29 in column 1, from 104729 % 100000 / 100, and row 1 has 126.48 there.
  return {
    columns,
    rows: Array.from({ length: rowCount }, (_, row) =>
      columns.map((_, column) =>
        column === 0 ? `Stock ${row + 1}` : ((row * 7919 + column * 104729) % 100_000) / 100,
      ),
    ),
    instruments: Array.from({ length: rowCount }, () => 'cn.stock.sse.600519'),
    rowsTotal: rowCount,
  }
}

/**
 * The path expects the table under the key "table" of the data model that is passed to blockWith
 * together with this part.
 */
export const TABLE_PART = {
  component: 'DataTable',
  data: { path: '/table' },
  sortable: true,
  rowAction: 'open_instrument',
} as const

/**
 * These are the dates of sampleBars(120) as plain text, from 2026-01-05 to 2026-05-04.
 */
const days = Array.from({ length: 120 }, (_, index) =>
  new Date(Date.UTC(2026, 0, 5) + index * DAY_MS).toISOString().slice(0, 10),
)
/**
 * All series map over the same days, so each has one value per date. They read the wave at
 * different offsets, 0, 40 and 90, and therefore don't run in parallel. The first one starts at
 * exactly 0.
 */
const chart: AnswerChartData = {
  x: { kind: 'date', values: days },
  series: [
    { name: 'Lanchuan Spirits', role: 'value', format: PERCENT, values: days.map((_, index) => wave(index) - 100) },
    {
      name: 'Jingzhou Bank',
      role: 'value',
      format: PERCENT,
      values: days.map((_, index) => wave(index + 40) / 4 - 24),
    },
    { name: 'CSI 300', role: 'benchmark', format: PERCENT, values: days.map((_, index) => wave(index + 90) / 9 - 9) },
  ],
  refLines: [{ label: 'Average', value: bound(2) }],
}

/**
 * The Record type asks for an entry for each block type, so a new type fails to compile until it
 * has a sample. Each path names a key of the data model beside it, such as '/quote' for quote, and
 * both must change together. The quote's figures agree: 1771.07 − 1739.26 is 31.81, or 1.83 %.
 * Some values are missing or zero to show these cases: a null in the metrics and the comparison, a
 * flat heatmap cell, and a secondary amount on its first cell alone.
 */
export const BLOCKS: Record<AnswerBlock['blockType'], AnswerBlock> = {
  quote_card: blockWith('quote_card', [{ component: 'QuoteCard', data: { path: '/quote' } }], {
    quote: {
      instrumentId: 'cn.stock.sse.600519',
      name: 'Lanchuan Spirits',
      at: '2026-12-15T07:00:00Z',
      session: 'closed',
      delayed: true,
      last: bound(1771.07),
      change: bound(31.81, 'diff:close'),
      changePct: bound(1.83, 'pct_change:close'),
      open: bound(1731.52),
      high: bound(1790.87),
      low: bound(1700.94),
      prevClose: bound(1739.26),
      volume: bound(41_400),
      amount: bound(7_230_000_000),
    },
  }),
  metric_grid: blockWith(
    'metric_grid',
    [{ component: 'MetricGrid', data: { path: '/metrics' } }],
    {
      metrics: {
        metrics: [
          { label: 'Return', value: bound(-7.58, 'pct_change:close'), format: PERCENT },
          { label: 'Max drawdown', value: bound(39.48), format: { style: 'percent' } },
          { label: 'Days up', value: bound(120), format: { style: 'count' } },
          { label: 'Daily range', value: bound(null), format: { style: 'percent' } },
        ],
      },
    },
    { title: 'Lanchuan Spirits this year' },
  ),
  table: blockWith(
    'table',
    [TABLE_PART],
    { table },
    {
      title: 'Largest moves today',
      serverNotes: [{ code: 'rows_truncated', rowsShown: 4, rowsTotal: 12 }],
    },
  ),
  comparison: blockWith(
    'comparison',
    [{ component: 'ComparisonTable', data: { path: '/comparison' } }],
    {
      comparison: {
        entities: [
          { instrumentId: 'cn.stock.sse.600519', name: 'Lanchuan Spirits' },
          { instrumentId: 'cn.stock.szse.000001', name: 'Jingzhou Bank' },
        ],
        metrics: [
          { label: 'Change', format: PERCENT, values: [bound(6.42), bound(-1.16)] },
          { label: 'Max drawdown', format: { style: 'percent' }, values: [bound(21.84), bound(9.37)] },
          { label: 'P/E', format: { style: 'ratio' }, values: [bound(25.82), bound(null)] },
        ],
      },
    },
    { title: 'This year' },
  ),
  chart: blockWith(
    'chart',
    [{ component: 'SeriesChart', data: { path: '/chart' }, kind: 'line' }],
    { chart },
    {
      title: 'Change this year',
    },
  ),
  heatmap: blockWith(
    'heatmap',
    [{ component: 'Heatmap', data: { path: '/heatmap' } }],
    {
      heatmap: {
        valueFormat: PERCENT,
        secondaryFormat: { style: 'amount' },
        cells: [
          ['Semiconductors', 3.12, 91_200_000_000],
          ['Food and drink', 1.94],
          ['Software', 1.61],
          ['Metals', 1.22],
          ['Power equipment', 0.84],
          ['Media', 0],
          ['Banks', -0.58],
          ['Real estate', -1.47],
          ['Coal and oil', -2.26],
        ].map(([label, value, amount]) => ({
          label: String(label),
          value: Number(value),
          instrumentId: null,
          ...(amount !== undefined && { secondary: Number(amount) }),
        })),
      },
    },
    { title: 'Industries today' },
  ),
  breadth: blockWith('breadth', [{ component: 'BreadthBar', data: { path: '/breadth' } }], {
    breadth: {
      scope: 'a_share_all',
      asOf: '2026-12-15 15:00',
      up: bound(3214),
      down: bound(1876),
      flat: bound(152),
      limitUp: bound(64),
      limitDown: bound(8),
      amount: bound(1_234_000_000_000),
    },
  }),
  timeline: blockWith(
    'timeline',
    [{ component: 'Timeline', data: { path: '/timeline' }, layout: 'list' }],
    {
      timeline: {
        events: [
          {
            date: '2026-12-18',
            kind: 'dividend',
            title: 'Third-quarter dividend is paid',
            source: 'Announcements',
            url: 'https://example.com/a',
          },
          { date: '2026-12-25', kind: 'macro', title: 'December options expire', source: 'Exchange calendar' },
          {
            date: '2027-01-18',
            kind: 'unlock',
            title: '3.2M shares of the staff plan unlock',
            source: 'Announcements',
          },
        ],
      },
    },
    { title: 'Until the end of January' },
  ),
  backtest_result: blockWith(
    'backtest_result',
    [
      { component: 'MetricGrid', data: { path: '/metrics' } },
      { component: 'SeriesChart', data: { path: '/equity' }, kind: 'equity' },
      { component: 'Notice', code: 'backtest_disclaimer' },
    ],
    {
      metrics: {
        metrics: [
          { label: 'Total return', value: bound(38.42), format: PERCENT },
          { label: 'Win rate', value: bound(46.51), format: { style: 'percent' } },
        ],
      },
      equity: {
        x: { kind: 'date', values: days },
        series: [
          {
            name: 'Equity',
            role: 'value',
            format: { style: 'amount' },
            values: days.map((_, index) => 100_000 + 900 * wave(index)),
          },
        ],
      },
    },
    { title: 'Buying above the average' },
  ),
  kline_overlay: blockWith(
    'kline_overlay',
    [{ component: 'KlineOverlay', data: { path: '/kline' } }],
    { kline: sampleKline() },
    {
      title: 'Highs since October',
    },
  ),
}
