/*
 * Checks which positions findPositions accepts, asks about, leaves out or refuses, without running
 * any text recognition. Screens are written as plain text, wordsOf turns them into words with
 * boxes, and findPositions matches these against LISTED. The table of cases compares short strings
 * made by read, while the later tests look at the result itself for sold, foreign and ambiguous
 * positions.
 */
import { expect, test } from 'vitest'
import { findPositions } from './findPositions.ts'
import type { Word } from './TextReader.ts'

/**
 * Together with TEXT_PX this decides what becomes one cell. A single space leaves 10 px, within
 * 0.9 × 12 = 10.8, so "CSI 300 ETF" stays whole; two spaces leave 20 px and divide.
 */
const CHARACTER_PX = 10
const TEXT_PX = 12
const LINE_PX = 30

/** Each word stands where it is written. */
function wordsOf(screen: string): Word[][] {
  const lines = screen.split('\n').filter((line) => line.trim())
  // Positions count characters, and a Chinese one is as wide as a digit here, though an editor may
  // show it wider. Count characters when moving a column. A confidence of 90 lies above the 75
  // that findPositions asks for, so doubts arise from the figures alone.
  return lines.map((line, row) =>
    [...line.matchAll(/\S+/g)].map(({ 0: text, index }) => ({
      text,
      left: index * CHARACTER_PX,
      right: (index + text.length) * CHARACTER_PX,
      top: row * LINE_PX,
      bottom: row * LINE_PX + TEXT_PX,
      confidence: 90,
    })),
  )
}

/**
 * The first two Chinese names differ in one character, so a misread 岚州酒业 fits both and stays
 * undecided, while 璟右电器 is close to 璟石电器 alone.
 */
const LISTED = [
  ['600519.SH', '岚川酒业', 'Lanchuan Spirits'],
  ['600520.SH', '岚舟酒业', 'Lanzhou Spirits'],
  ['000651.SZ', '璟石电器', 'Jingshi Appliances'],
  ['510300.SH', '沪深300ETF', 'CSI 300 ETF'],
].map(([displaySymbol = '', zh = '', en = '']) => ({ displaySymbol, names: { zh, en } }))

const HEAD = '市值            盈亏         持仓/可用    成本/现价\n'
/**
 * Rows below these headings are skipped until a heading line names a cost, market value or profit,
 * as HEAD does.
 */
const ORDERS = '名称            成交价       成交量       成交额\n'

/**
 * A row becomes "symbol quantity cost", with "?" for what is absent, followed by the missing
 * fields. Only null becomes "refused"; an empty list would stay an empty list.
 */
const read = (screen: string) =>
  findPositions(wordsOf(screen), LISTED)?.rows.map(({ symbol, quantity, cost, missing }) =>
    [symbol ?? '?', quantity ?? '?', cost ?? '?', ...(missing ?? [])].join(' '),
  ) ?? 'refused'

// The figures of a row check one another: 1100 × 81.190 = 89,309.00, and 1100 × (81.190 − 72.259)
// = 9,824.10. A quantity of 7100 breaks both, a cost of 12.259 only the second. With 2408 shares,
// the market value and the profit of 24.00 both point to 2400. In the row below it, 100 available
// shares would pass for a cost with no profit, so the cost must stay open.
test.each([
  {
    name: 'two lines a position',
    screen: `${HEAD}
岚川酒业        +9,824.10       1100      72.259
89,309.00       +12.36%         1100      81.190`,
    rows: ['600519.SH 1100 72.259'],
  },
  {
    name: 'figures without readable headings',
    screen: `
璟石电器  000651     4200   4000    67.046    77.96    327,432.00   +45,838.80   +16.28%
CSI 300 ETF          2700   2700    2.162     2.120    5,724.00     113.40       -1.94%`,
    rows: ['000651.SZ 4200 67.046', '510300.SH 2700 2.162'],
  },
  {
    name: 'figures with a currency mark, and a loss',
    screen: `
璟石电器  000651     4200   4000    ¥79.046   ¥77.96    ¥327,432.00   -¥4,561.20   -1.37%`,
    rows: ['000651.SZ 4200 79.046'],
  },
  {
    name: 'quantities with a counter, beside the lines of a table',
    screen: `
璟石电器  000651     _4200股   _4000股    67.046    77.96    “327,432.00  +45,838.80`,
    rows: ['000651.SZ 4200 67.046'],
  },
  {
    name: 'a long name in two lines, and a missed decimal point',
    screen: `
Jingshi       +9,82410        1100      72.259
Appliances    +12.36%         1100      81.190
89,309.00`,
    rows: ['000651.SZ 1100 72.259'],
  },
  {
    name: 'each figure beside its heading',
    screen: `
璟石电器
市值 327,432.00      持仓 4200
成本 67.046          现价 77.96`,
    rows: ['000651.SZ 4200 67.046'],
  },
  {
    name: 'a misread quantity, which the other figures contradict',
    screen: `${HEAD}
岚川酒业        +9,824.10       7100      72.259
89,309.00       +12.36%         7100      81.190`,
    rows: ['600519.SH ? ? quantity cost'],
  },
  {
    name: 'a misread cost',
    screen: `${HEAD}
岚川酒业        +9,824.10       1100      12.259
89,309.00       +12.36%         1100      81.190`,
    rows: ['600519.SH 1100 ? cost'],
  },
  {
    name: 'a misread character that may belong to two names, and one that may not',
    screen: `${HEAD}
岚州酒业        +9,824.10       1100      72.259
89,309.00       +12.36%         1100      81.190
璟右电器        +9,824.10       1100      72.259
89,309.00       +12.36%         1100      81.190`,
    rows: ['? 1100 72.259 symbol', '000651.SZ 1100 72.259'],
  },
  {
    name: 'a position that nobody lists',
    screen: `${HEAD}
某某公司        +9,824.10       1100      72.259
89,309.00       +12.36%         1100      81.190`,
    rows: ['? 1100 72.259 symbol'],
  },
  {
    name: 'the last position cut in half',
    screen: `${HEAD}
岚川酒业        +9,824.10       1100      72.259
89,309.00       +12.36%         1100      81.190
璟石电器        +9,824.10       7700      12.259`,
    rows: ['600519.SH 1100 72.259', '000651.SZ ? ? quantity cost'],
  },
  {
    name: "today's orders below the positions, and more positions below them",
    screen: `${HEAD}
岚川酒业        +9,824.10       1100股      72.259
89,309.00       +12.36%         1100      81.190
${ORDERS}璟石电器        10.00        100          1,000.00
${HEAD}
璟石电器        +45,838.80      4200      67.046
327,432.00      +16.28%         4000      77.96`,
    rows: ['600519.SH 1100 72.259', '000651.SZ 4200 67.046'],
  },
  {
    name: 'a misread quantity that only a small profit fits, and available shares that look like an unread cost',
    screen: `
名称            持仓            可用            成本            现价            市值            盈亏
岚川酒业          2408          2408          81.180        81.190        194,856.00    +24.00
璟石电器          200           100           ~             100.00        20,000.00     0.00`,
    rows: ['600519.SH ? 81.18 quantity', '000651.SZ 200 ? cost'],
  },
  { name: 'a list of orders', screen: `${ORDERS}岚川酒业        10.00        100          1,000.00`, rows: 'refused' },
  {
    name: 'a watchlist',
    screen: '岚川酒业        10.00        +1.25%\n璟石电器        20.00       -0.50%',
    rows: 'refused',
  },
])('$name', ({ screen, rows }) => expect(read(screen)).toEqual(rows))

test('positions with 0 shares are named as sold, also when there are no others', () => {
  const sold = `${HEAD}
岚川酒业        +1,200.00       0         72.259
0.00            +12.36%         0         81.190`
  // Needs no headings of its own, since those at the top of the sold position stay in force.
  const held = `
璟石电器        +45,838.80      4200      67.046
327,432.00      +16.28%         4000      77.96`
  // Sold positions still count as a list of positions, so the result is not null although no rows
  // remain.
  expect(findPositions(wordsOf(sold), LISTED)).toEqual({ rows: [], isCut: false, sold: ['600519.SH'] })
  expect(findPositions(wordsOf(sold + held), LISTED)).toMatchObject({ rows: [{ quantity: 4200 }], sold: ['600519.SH'] })
})

test('a position whose name and code belong to different instruments is asked about', () => {
  const screen = '岚川酒业  000651     4200   4200    67.046    77.96    327,432.00   +45,838.80   +16.28%'
  // Candidates come in a fixed order: what the name fits, then what the code fits.
  expect(findPositions(wordsOf(screen), LISTED)).toMatchObject({
    rows: [{ missing: ['symbol'], candidates: [{ symbol: '600519.SH' }, { symbol: '000651.SZ' }] }],
  })
})

test('shares of Hong Kong and the United States are left out and named, and change no other position', () => {
  const foreign = [
    ['00700.HK', '青禾控股', 'Qinghe Holdings'],
    ['AAPL', '乔漠软件', 'Qiaomo Software'],
  ].map(([displaySymbol = '', zh = '', en = '']) => ({ displaySymbol, names: { zh, en } }))
  // The title has no figures, so 00700 below it opens a position. In the last two lines the same
  // code follows a name with figures and joins that position instead. 00701 is not in the foreign
  // list but has the form of a Hong Kong code, and 00519 outweighs the mainland name beside it.
  const screen = `
我的持仓
00700               2000   2000    11.110    12.000    24,000.00    +1,780.00    +8.01%
璟石电器  000651     4200   4000    67.046    77.96    327,432.00   +45,838.80   +16.28%
00701               2000   2000    11.110    12.000    24,000.00    +1,780.00    +8.01%
岚川酒业  00519      2000   2000    11.110    12.000    24,000.00    +1,780.00    +8.01%
乔漠软件  AAPL       10     10      180.00    190.00    1,900.00     +100.00      +5.56%
青禾控股             +1,780.00     2000      11.110
00700               +8.01%        2000      12.000`
  const positions = findPositions(wordsOf(screen), LISTED, foreign)!
  // Foreign shares are named in screen order, by code where no name was read.
  expect({ ...positions, rows: positions.rows.map(({ symbol, quantity, cost }) => [symbol, quantity, cost]) }).toEqual({
    rows: [['000651.SZ', 4200, 67.046]],
    isCut: false,
    foreign: ['00700', '00701', '岚川酒业', '乔漠软件', '青禾控股'],
  })
})
