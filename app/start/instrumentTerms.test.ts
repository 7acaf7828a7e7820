// One instrument of every kind: all screens write its bars and figures alike, and every way of naming it finds it.
import { expect, test } from 'vitest'
import { answerQuoteDecimals, answerVolumeText } from '#agent/answers/answerInstrument.ts'
import { formatAskBarDate, formatAskPrice } from '#agent/asking/entry/askTexts.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { findSymbol } from '#app/start/duties/workspaceUpkeep.ts'
import { BarTimeReader } from '#chart/engine/axes/time/BarTimeReader.ts'
import { findPriceDecimals, formatPrice } from '#chart/engine/context/priceFormat.ts'
import { connectDataService, listedStock, marketBars, within } from '#market-data/dataService.testing.ts'
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { SHARES_PER_LOT, volumeUnitOf } from '#packages/core/instruments/volumeUnitOf.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { reportFormatFor } from '#scripts/report/reportFormat.ts'
import { loadCrossSymbolCandles } from '#scripts/run/requests/loadCrossSymbolCandles.ts'
import { crossSymbolKey } from '#scripts/runtime/pool/scriptMessages.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'

// The offset in barStart fixes the instant, whatever time zone the test runs in. Mainland and Hong
// Kong bars are named by their end, so the hour from 09:30 is called 10:30. The others are named
// by their start in the market's own time: AAPL's bar from 09:30 at -05:00 stays 09:30.
test.each([
  { symbol: '600519.SH', script: 'SSE:600519', barStart: '2026-03-02T09:30+08:00', barName: '2026-03-02 10:30' },
  { symbol: '510300.SH', script: '510300', barStart: '2026-03-02T14:00+08:00', barName: '2026-03-02 15:00' },
  { symbol: '000001.SH', script: 'SSE:000001', barStart: '2026-03-02T13:00+08:00', barName: '2026-03-02 14:00' },
  { symbol: 'AU9999.SHF', script: 'SHFE:AU9999', barStart: '2026-03-02T21:00+08:00', barName: '2026-03-02 22:00' },
  { symbol: 'AU9999.SGE', script: 'SGE:AU9999', barStart: '2026-03-02T21:00+08:00', barName: '2026-03-02 22:00' },
  { symbol: '00700.HK', script: 'HKEX:700', barStart: '2026-03-02T09:30+08:00', barName: '2026-03-02 10:30' },
  { symbol: 'AAPL', script: 'NASDAQ:AAPL', barStart: '2026-03-02T09:30-05:00', barName: '2026-03-02 09:30' },
  { symbol: '005930.KR', script: 'KRX:005930', barStart: '2026-03-03T09:00+09:00', barName: '2026-03-03 09:00' },
  { symbol: 'EUR/USD', script: 'OANDA:EURUSD', barStart: '2026-03-02T12:00Z', barName: '2026-03-02 12:00' },
  { symbol: 'BTC/USDT', script: 'binance:BTCUSDT', barStart: '2026-03-02T12:00Z', barName: '2026-03-02 12:00' },
  { symbol: 'okx:BTCUSDT', script: 'OKX:BTC/USDT', barStart: '2026-03-02T12:00Z', barName: '2026-03-02 12:00' },
])(
  '$symbol has one name for each bar, one code, and its figures in one form',
  async ({ symbol, script, barStart, barName }) => {
    connectDataService()
    // findSymbol looks through the store's watchlist before it asks the catalogue, so a workspace
    // has to be open.
    await openWorkspace()
    const stock = listedStock(symbol)
    const hours = barNames(stock, '1h', Date.parse(barStart))
    // The third last of five days is the middle one, with bars on both sides.
    const days = barNames(stock, '1d', marketBars(stock, '1d', 5).at(-3)!.time)
    // Hours are held against the literal name in the row. Days have no literal: the chart's own
    // text is the measure, and the question and the report must agree with it.
    expect({ hours, days }).toEqual({
      hours: { chart: barName, question: barName, report: barName },
      days: { chart: days.chart, question: days.chart, report: days.chart },
    })

    // The script's spelling is entered only among the symbols on the chart's timeframe, so the run
    // below supplies its 1d.
    const requests = { symbols: [], timeframesBySymbol: new Map(), symbolsOnChartTimeframe: new Set([script]) }
    const run = {
      symbol: stock,
      timeframe: '1d',
      candles: toBarColumns(marketBars(stock, '1d', 5)),
      adjustment: 'qfq',
    } as const
    // With a limit of one, the instrument has to be the very first hit, not just somewhere in the
    // list.
    const { items } = await within(10_000, searchUniverse({ keyword: symbol, limit: 1 }))
    // A round trip: the instrument is written as a qualified code, found again from that text, and
    // written once more below. The limit leaves room for the 3 seconds that findSymbol grants a
    // text which shows its market.
    const named = await within(10_000, findSymbol(toQualifiedCode(stock)))
    const load = await within(
      30_000,
      loadCrossSymbolCandles([script], { ...requests, timeframesWithoutSymbol: new Set() }, run),
    )
    // Search and address must give back the row's own symbol. The script's instrument is compared
    // by its bare code, because scripts spell the same instrument with an exchange prefix, such as
    // SSE:600519 for 600519.SH.
    expect({
      search: items[0]?.displaySymbol,
      address: toQualifiedCode(named!),
      script: load.series.get(crossSymbolKey(script))?.instrument?.symbol,
    }).toEqual({ search: symbol, address: symbol, script: stock.code })

    // The chart's texts are the measure again, so this proves agreement between the screens and
    // not a particular number of decimals.
    const { prices, volumes } = figureTexts(stock)
    expect({ prices, volumes }).toEqual({
      prices: { chart: prices.chart, question: prices.chart, answer: prices.chart },
      volumes: { chart: volumes.chart, answer: volumes.chart },
    })
  },
)

/**
 * Names one instant in three independent ways. The chart's name is put together from the reader's
 * parts: a dated timeframe such as 1d gives only 2026-03-02, while 1h adds the clock time, as in
 * 2026-03-02 10:30.
 */
function barNames(stock: StockInfo, timeframe: string, time: number) {
  const reader = new BarTimeReader(stock, timeframe, marketTimeZone(stock))
  const { yyyy, mm, dd, hh, mi } = reader.parts(time)
  return {
    chart: `${yyyy}-${mm}-${dd}${reader.isDated ? '' : ` ${hh}:${mi}`}`,
    question: formatAskBarDate(time, stock, timeframe),
    report: reportFormatFor(stock, timeframe).fullTime(time),
  }
}

/** The close and the volume of the last day, as the chart, a question and its answer write them. */
function figureTexts(stock: StockInfo) {
  const bars = toBarColumns(marketBars(stock, '1d', 5))
  const { market, code, instrumentId = '' } = stock
  // Without bars both values become NaN, which keeps them numbers for the formatters.
  const [close = NaN, volume = NaN] = [bars.close.at(-1), bars.volume.at(-1)]
  // The decimals come from the whole series, as on a chart, while the answer works them out from
  // the close alone. Both must arrive at the same text.
  const priceDecimals = findPriceDecimals(bars, { currentMarket: market, currentSymbolCode: code })
  // The service tells the agent the volume of mainland shares in lots.
  const told = volumeUnitOf(market, code) === 'mainlandShares' ? volume / SHARES_PER_LOT : volume
  // The chart formats the volume as the bars hold it, the answer the converted one. For mainland
  // shares the two texts match only if the answer's formatter allows for lots.
  return {
    prices: {
      chart: formatPrice({ priceDecimals }, close),
      question: formatAskPrice(close, stock),
      answer: close.toFixed(answerQuoteDecimals(close, instrumentId)),
    },
    volumes: { chart: formatVolumeByAsset(volume, market, code), answer: answerVolumeText(told, instrumentId) },
  }
}
