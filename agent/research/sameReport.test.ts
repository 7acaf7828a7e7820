/*
 * Checks that the technical report built on the page's side and the one the agent's service tool
 * returns are the same, text for text. For each symbol, moment and interval, the bars come through
 * a test data service and the page's reader, and `buildTechnicalReport` works on them, while
 * `reportOn` gets to its report from the same market and moment by its own way. The page's report
 * is then built again after chart indicators have run over the same bars, which must change
 * nothing.
 */
import { expect, test } from 'vitest'
import { buildTechnicalReport } from '#analysis/report/buildTechnicalReport.ts'
import { loadReportTexts } from '#analysis/report/reportTexts.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { beijing, market, startDataService } from '#local-services/data/dataService.testing.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { reportOn } from '#local-services/operations/agent/tools/reportOn.ts'
import { buildBarsPath, parseBarsResponseV3 } from '#market-data/bars/pages/BarsPage.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { chartFormulas } from './chartFormulas.ts'

const REPORT_BARS = 300
const translate = await loadReportTexts('en')

/** The bars as a chart gets them, through the data service and the page's own reader. */
async function chartBars(
  service: Awaited<ReturnType<typeof startDataService>>,
  instrumentId: string,
  interval: BarInterval,
) {
  const asked = {
    instrument_id: instrumentId,
    interval,
    adjustment: 'qfq',
    prepost: false,
    limit: REPORT_BARS,
  } as const
  const { bars, liveCandle } = parseBarsResponseV3(await service.read(buildBarsPath(asked)), {
    instrumentId,
    interval,
    requestedAdjustment: 'qfq',
    adjustment: 'qfq',
    prepost: false,
    limit: REPORT_BARS,
    mode: 'live',
    dataPlane: 'chart',
  } as never)
  // The live candle goes last, because the test looks at the last bar to tell whether it is still
  // forming.
  return new ChartBars(liveCandle ? [...bars, liveCandle] : bars)
}

test.each(['600519.SH', 'AAPL', 'RB9999.SHF', 'BTC/USDT'])('page and service report alike on %s', async (symbol) => {
  for (const nowMs of [beijing('03-03 10:00:07'), beijing('03-03 19:00:00')]) {
    const service = await startDataService(nowMs)
    const markets = new MarketMoment(market, nowMs)
    const instrument = markets.catalogue.findBySymbol(symbol)!
    for (const interval of ['1m', '1h', '1d', '1w'] as const) {
      const bars = await chartBars(service, instrument.instrumentId, interval)
      // The comparison counts as 1 or 0, so 300 bars with a forming last one give 299 closed, and
      // without one 300.
      const closedCount = bars.length - Number(bars.last?._factState === 'forming')
      const priceText = (price: number) => formatInstrumentPrice(price, instrument.market, instrument.displaySymbol)
      // A function rather than a value: the second call has to read the formulas anew, after the
      // indicators have been calculated.
      const reportOfPage = () =>
        JSON.stringify(buildTechnicalReport(bars, { translate, priceText, formulas: chartFormulas(bars), closedCount }))
      const reading = { markets, language: 'en', turns: new Turns() } as unknown as Reading
      const { report } = await reportOn({ instrument, interval, adjustment: 'qfq' }, reading)
      // Comparing JSON text makes the order of keys count as well as the values.
      expect(reportOfPage(), interval).toBe(JSON.stringify(report))
      // Indicators on the chart fill the cache that the page reads.
      for (const type of ['MA', 'BOLL', 'RSI', 'MACD', 'KDJ', 'ATR']) indicatorEngine.calculate(type, bars, {})
      expect(reportOfPage(), `${interval} with indicators`).toBe(JSON.stringify(report))
    }
  }
})
