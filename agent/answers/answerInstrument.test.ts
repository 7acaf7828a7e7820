/*
 * Checks that an instrument's identifier is enough to tell its market, code and clock, and that a
 * bar's time reads the same wherever it is shown. The instruments come from the local market's
 * catalogue and are turned into the page's own records, so both sides of each comparison start
 * from one source. The times are fixed moments with their offsets, which makes the expected texts
 * independent of the machine's time zone.
 */
import { expect, test } from 'vitest'
import { formatAgentTime } from '#agent/actions/chart-ops/cards/describeChartOp.ts'
import { BarTimeReader } from '#chart/engine/axes/time/BarTimeReader.ts'
import { toCatalogInstrument } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { barAxisOf, timeOfBar } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { xTextsOf } from './blocks/series/seriesChartData.ts'
import { barTimeText } from './answerInstrument.ts'

const { instruments } = market.catalogueAt(Date.now())
/**
 * The second argument is today as a count of whole UTC days since 1970.
 */
const stockOf = (instrument: (typeof instruments)[number]) =>
  catalogInstrumentToStockInfo(toCatalogInstrument(instrument, Math.floor(Date.now() / DAY_MS)))!
const isMainlandFuture = ({ instrumentId }: { instrumentId: string }) => instrumentId.startsWith('cn.futures')

test('an identifier alone tells the market, the code and the clock of its instrument', () => {
  // Collects a line for each mismatch instead of stopping at the first, so a failure lists all the
  // instruments concerned. A right one gives an empty array, which flatMap drops.
  const wrong = instruments
    .filter((instrument) => !isMainlandFuture(instrument))
    .flatMap((instrument) => {
      const [told, stock] = [instrumentOfId(instrument.instrumentId), stockOf(instrument)]
      const isRight =
        told.code === instrument.displaySymbol &&
        told.market === stock.market &&
        marketTimeZone(told) === marketTimeZone(stock)
      return isRight ? [] : `${instrument.instrumentId}: ${told.code} ${told.market} ${marketTimeZone(told)}`
    })
  expect(wrong).toEqual([])
})

// Each start is that of a 15-minute bar. The mainland and Hong Kong rows expect its close, 10:30
// becoming 10:45; the others expect the start itself.
test.each([
  ['600519.SH', '2026-03-05T10:30+08:00', '2026-03-05 10:45'],
  ['RB9999.SHF', '2026-03-05T14:45+08:00', '2026-03-05 15:00'],
  ['00700.HK', '2026-03-05T15:45+08:00', '2026-03-05 16:00'],
  ['AAPL', '2026-03-05T09:30-05:00', '2026-03-05 09:30'],
  ['005930.KR', '2026-03-05T09:15+09:00', '2026-03-05 09:15'],
  ['BTC/USDT', '2026-03-05T10:30Z', '2026-03-05 10:30'],
])('a bar of %s has one time on the chart, in answers, tables and files', (symbol, start, text) => {
  // The symbol has to be in the catalogue, or the next line throws before anything is compared.
  const instrument = instruments.find(({ displaySymbol }) => displaySymbol === symbol)!
  const { instrumentId } = instrument
  const stock = stockOf(instrument)
  const startMs = Date.parse(start)
  const series = { instrument, interval: '15m' }
  // The chart reads the time from the full record, barTimeText from the identifier alone, and the
  // figure and the table from the catalogue's instrument.
  const { yyyy, mm, dd, hh, mi } = new BarTimeReader(stock, '15m', marketTimeZone(stock)).parts(startMs)
  expect({
    chart: `${yyyy}-${mm}-${dd} ${hh}:${mi}`,
    candles: barTimeText(startMs, '15m', instrumentId),
    figure: xTextsOf(barAxisOf(series, [startMs]))[0],
    table: timeOfBar(series, { startMs }),
  }).toEqual({ chart: text, candles: text, figure: text, table: text })
})

test('a card names a mainland bar by its close, as the chart does', () => {
  // The bar starts at 14:45 and lasts 15 minutes, hence 15:00. The card's text may hold more than
  // the time, so it only has to contain it.
  const startMs = Date.parse('2026-03-05T14:45+08:00')
  expect(formatAgentTime(startMs, '15m', 'cn.stock.sse.600519')).toContain('2026-03-05 15:00')
})
