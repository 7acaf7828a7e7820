/*
 * Builds the chart option from a handful of bars and reads single parts out of it: averages, trade
 * pins, the label of a level and the text of the tooltip. The language is set first, because
 * labels pass through the translation.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { barAt } from '#state/workspace/workspace.testing.ts'
import { candleChartOption } from './candleChartOption.ts'

const COLORS = { up: 'red', down: 'green', fgMuted: 'grey', accent: 'blue', palette: ['a', 'b', 'c', 'd'] }

const FUND = { market: 'SH', code: '510300' } as const

test('an average begins with its last bar, each trade is marked on the bar of its day, and levels keep their decimals', async () => {
  await speak('en')
  // The closes are 12, 13, 14, 15, 16 and 19. The fifth bar has the first average of five, 70 / 5
  // = 14, and the sixth drops the 12 and takes in the 19: 77 / 5 = 15.4.
  const candles = [2, 3, 4, 5, 6, 9].map((day) => barAt(Date.parse(`2026-03-0${day}T00:00:00+08:00`), 10 + day))
  // Two of the four get no pin: the dividend is no trade, and the purchase of 27 February lies
  // before the first bar.
  const trades = ['buy 100 @12 2026-03-03', 'dividend 5 2026-03-04', 'sell 50 @15 2026-03-05', 'buy 1 @9 2026-02-27']
  const { series } = candleChartOption(
    { instrument: FUND, candles, trades: trades.map((text) => entry(text)), stopLoss: 3.914 },
    COLORS,
    t,
  ) as {
    series: {
      name: string
      data: unknown[]
      markPoint?: { data: { coord: unknown; itemStyle: object }[] }
      markLine?: { data: { label: { formatter: string } }[] }
    }[]
  }
  expect({
    stop: series[0]!.markLine!.data[0]!.label.formatter,
    average: series.find(({ name }) => name === 'MA5')!.data,
    marks: series[0]!.markPoint!.data.map(({ coord, itemStyle }) => ({ coord, ...itemStyle })),
  }).toEqual({
    stop: expect.stringContaining('3.914') as string,
    average: [null, null, null, null, 14, 15.4],
    marks: [
      { coord: ['2026-03-03', 12], color: 'red' },
      { coord: ['2026-03-05', 15], color: 'green' },
    ],
  })
})

test('the tooltip tells of the day that is pointed at, its averages too', async () => {
  await speak('en')
  const candles = [2, 3, 4, 5, 6, 9].map((day) =>
    barAt(Date.parse(`2026-03-0${day}T00:00:00+08:00`), 10 + day, { high: 20 + day, low: day, volume: 100 * day }),
  )
  const { tooltip } = candleChartOption({ instrument: FUND, candles }, COLORS, t) as {
    tooltip: { formatter: (points: { dataIndex: number }[]) => string }
  }
  // The first piece is the date, which stands before the first row. Index 4 is the bar of 6 March,
  // and its volume of 600 reads as 6 lots.
  const rows = tooltip.formatter([{ dataIndex: 4 }]).split('<div class="candle-tip">')
  expect(rows.map((row) => row.replaceAll(/(<[^>]+>)+/g, ' ').trim())).toEqual([
    '2026-03-06',
    'High 26.000',
    'Open 10.000',
    'Low 6.000',
    'Close 16.000',
    'MA5 14.000',
    'MA10 --',
    'MA20 --',
    'Volume 6 lots',
  ])
})
