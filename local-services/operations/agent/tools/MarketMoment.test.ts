/*
 * Checks that `barsBetween` joins bars for a user's own timeframe just as `aggregatePage` does for
 * the chart. Both start from the same source interval, and the chart's result sets the range that
 * is then read. Four instruments with different trading hours are tried, as the hours decide where
 * a long bar starts and ends.
 */
import { expect, test } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { Turns } from '#local-services/http/turns.ts'
import { aggregatePage } from '#market-data/bars/pages/aggregateCandles.ts'
import type { BarsPage } from '#market-data/bars/pages/BarsPage.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'
import { MarketMoment } from './MarketMoment.ts'

/**
 * This is 14:37 in Shanghai and Hong Kong, within trading hours, so the newest bar is still
 * incomplete.
 */
const NOW_MS = Date.parse('2026-12-22T06:37:00Z')

test.each(['600519.SH', '00700.HK', 'RB9999.SHF', 'BTC/USDT'])(
  'bars of a timeframe that a user has made are those that the page shows: %s',
  async (symbol) => {
    const moment = new MarketMoment(market, NOW_MS)
    const instrument = moment.catalogue.findBySymbol(symbol)!
    const { market: marketCode, type } = instrument
    for (const timeframe of ['custom_7m', 'custom_90m', 'custom_3H']) {
      const interval = sourceIntervalOf(timeframe)
      if (!isBarInterval(interval)) throw new Error(`${interval} has no bars`)
      const parts = moment.newestBars(instrument, interval, 600).map((bar): Candle => ({
        ...bar,
        settle: undefined,
        time: bar.startMs,
        endTime: bar.endMs,
        _factState: bar.isFinal ? 'final' : 'forming',
      }))
      const page = aggregatePage(
        { bars: parts, liveCandle: null, hasMore: true } as BarsPage,
        { symbol, market: marketCode, type },
        timeframe,
        {
          countBack: 20,
        },
      )
      // The bar still forming may come apart from the closed ones, and belongs at the end.
      const shown = [...page.bars, ...(page.liveCandle ? [page.liveCandle] : [])]
      // Both ends are start times: `barsBetween` itself reads on to the end of the bar that holds
      // `toMs`.
      const range = { fromMs: shown[0]!.time, toMs: shown.at(-1)!.time }
      const read = await moment.barsBetween(instrument, timeframe, range, {
        adjustment: 'qfq',
        lead: 5,
        turns: new Turns(),
      })
      expect(read!.bars.map(({ startMs, high, low, close }) => ({ time: startMs, high, low, close }))).toEqual(
        shown.map(({ time, high, low, close }) => ({ time, high, low, close })),
      )
    }
  },
)
