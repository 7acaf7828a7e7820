// The hand-made bars that samples run on. A sample picks a row with `// chart: <name>`.
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'

export interface SampleChart {
  bars: BarColumns
  options: PineExecuteOptions
}

/**
 * | bar    | 0   | 1   | 2   | 3   | 4   | 5   |
 * | open   | 9   | 10  | 12  | 11  | 14  | 13  |
 * | high   | 11  | 13  | 13  | 15  | 15  | 17  |
 * | low    | 8   | 9   | 10  | 10  | 12  | 12  |
 * | close  | 10  | 12  | 11  | 14  | 13  | 16  |
 * | volume | 100 | 200 | 300 | 400 | 500 | 600 |
 */
const CLOSES = [10, 12, 11, 14, 13, 16]

const SHANGHAI_STOCK = { ticker: '600519', tickerId: '600519.SH', prefix: 'SSE', market: 'SH', type: 'stock' }

const shanghai = (wallTimes: string[]) => wallTimes.map((wallTime) => Date.parse(`2024-${wallTime}+08:00`))
const DAY_TIMES = shanghai(['03-04', '03-05', '03-06', '03-07', '03-08', '03-11'].map((date) => `${date}T00:00`))
const HOUR_TIMES = shanghai(['03-04T09:30', '03-04T10:30', '03-04T13:00', '03-04T14:00', '03-05T09:30', '03-05T10:30'])

/** The trading days from 6 May to 7 June 2024, which are five whole weeks. */
const SEASON_TIMES = Array.from({ length: 33 }, (_, day) => Date.parse('2024-05-06T00:00+08:00') + day * DAY_MS).filter(
  (_, day) => day % 7 < 5,
)
const SEASON_CLOSES = [
  20, 22, 25, 24, 21, 18, 16, 17, 20, 23, 27, 30, 29, 26, 24, 25, 29, 32, 33, 31, 28, 26, 29, 32, 30,
]

const DAYS = { bars: barsOf(CLOSES, DAY_TIMES), options: { symbolInfo: SHANGHAI_STOCK, timeframe: '1d' } }

export const SAMPLE_CHARTS = {
  /** Monday 4 March 2024 to the Monday after. */
  days: DAYS,
  /** The four hours of that first Monday, and two of Tuesday. */
  hours: { bars: barsOf(CLOSES, HOUR_TIMES), options: { symbolInfo: SHANGHAI_STOCK, timeframe: '1h' } },
  /** The same days of a US share, whose bars are dated by the UTC day. */
  usDays: {
    bars: barsOf(
      CLOSES,
      DAY_TIMES.map((time) => time + 8 * HOUR_MS),
    ),
    options: { symbolInfo: { ticker: 'AAPL', market: 'US', type: 'stock' }, timeframe: '1d' },
  },
  /** Two rises with a fall between them, for scripts that need more than a few bars. */
  season: { ...DAYS, bars: barsOf(SEASON_CLOSES, SEASON_TIMES) },
  twoDays: { ...DAYS, bars: barsOf(CLOSES.slice(0, 2), DAY_TIMES) },
  oneDay: { ...DAYS, bars: barsOf(CLOSES.slice(0, 1), DAY_TIMES) },
  noBars: { ...DAYS, bars: barsOf([]) },
  noVolume: { ...DAYS, bars: { ...DAYS.bars, volume: DAYS.bars.volume.map(() => NaN) } },
} satisfies Record<string, SampleChart>

/** Each bar opens at the close before it and reaches 1 beyond its body. Without times, the bars lie a day apart. */
export function barsOf(closes: readonly number[], times?: readonly number[]): BarColumns {
  return toBarColumns(
    closes.map((close, index) => {
      const open = closes[index - 1] ?? close - 1
      const [high, low] = [Math.max(open, close) + 1, Math.min(open, close) - 1]
      return { time: times?.[index] ?? index * DAY_MS, open, high, low, close, volume: 100 * (index + 1) }
    }),
  )
}
