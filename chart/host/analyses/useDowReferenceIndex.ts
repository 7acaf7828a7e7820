/*
 * Picks the benchmark index for a mainland stock and keeps the chart's controller supplied with
 * that index's bars. The session's symbol is reduced to a string, either an index symbol or a
 * status, and an effect starts over when that string, the chart or the timeframe changes. Within
 * one run, the index is read at the start and again after a later bar of the chart has closed.
 * Cleanup ends the reading and takes the index off the chart.
 */
import { useEffect } from 'react'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { BOARD_BENCHMARK_INDEX } from '#packages/core/analysis/dowTheoryParams.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

/**
 * The patterns expect digits with an exchange suffix and do not overlap, so their order is free:
 * 688981.SH is SH_STAR and 600967.SH is SH_MAIN.
 */
const BOARDS: [pattern: RegExp, board: keyof typeof BOARD_BENCHMARK_INDEX][] = [
  [/^68[89]\d{3}\.SH$/, 'SH_STAR'],
  [/^60[0135]\d{3}\.SH$/, 'SH_MAIN'],
  [/^30[01]\d{3}\.SZ$/, 'SZ_CHINEXT'],
  [/^00[0-3]\d{3}\.SZ$/, 'SZ_MAIN'],
  [/^\d{6}\.BJ$/, 'BJ'],
]
const EXCHANGE_SUFFIXES: Record<string, string> = { SSE: 'SH', SZSE: 'SZ', BSE: 'BJ' }

type DowReference = { status: 'skip' | 'unavailable' } | { status: 'reference'; symbol: string }

const log = createLogger('DowReference')

/** Returns the index that a stock's trend is compared with. An index needs none, and only mainland stocks have one. */
export function classifyDowReferenceIndex(stock: Pick<StockInfo, 'code' | 'market' | 'type'> | null): DowReference {
  if (!stock || stock.type === 'index') return { status: 'skip' }
  // Brings the spellings into one form: "sse.688981" becomes "688981.SH", and a bare "000001" on
  // SZ becomes "000001.SZ" below.
  const code = stock.code
    .toUpperCase()
    .replace(
      /^(SSE|SZSE|BSE)\.(\d{6})$/,
      (_, exchange: string, digits: string) => `${digits}.${EXCHANGE_SUFFIXES[exchange]}`,
    )
  const qualified = code.includes('.') ? code : `${code}.${stock.market}`
  // A benchmark needs no reference even if its type does not say that it is an index.
  if (Object.values<string>(BOARD_BENCHMARK_INDEX).includes(qualified)) return { status: 'skip' }
  // The suffix has to agree with the stock's market. A code ending in .SH with the market SZ finds
  // no board and is unavailable.
  const board =
    stock.type === 'stock' &&
    qualified.endsWith(`.${stock.market}`) &&
    BOARDS.find(([pattern]) => pattern.test(qualified))
  return board ? { status: 'reference', symbol: BOARD_BENCHMARK_INDEX[board[1]] } : { status: 'unavailable' }
}

/** Hands the bars of that index to the surrounding chart's Dow theory, and those that close with the chart's own. */
export function useDowReferenceIndex(): void {
  const chart = useHostedChart()
  const timeframe = useChartSession((session) => session.timeframe)
  // A string compares by value, so the effect below does not restart for an equal answer. The
  // object from the classification is a new one on each call.
  const reference = useChartSession(({ symbol }) => {
    const found = classifyDowReferenceIndex(symbol)
    return found.status === 'reference' ? found.symbol : found.status
  })

  useEffect(() => {
    const { setDowTheoryReferenceIndex } = chart.controller
    const following = new Owner()
    const markUnavailable = () => setDowTheoryReferenceIndex(null, '', { unavailable: true })
    if (reference === 'unavailable') markUnavailable()
    else if (reference !== 'skip') {
      const [code, market] = reference.split('.') as [string, MarketCode]
      const index: StockInfo = { code, market, name: reference, type: 'index' }
      const reading = following.own(new Slot())
      let hasIndex = false
      /** The chart's last closed bar when the index was last asked for. */
      let askedAt: number | undefined
      // Runs on every change of the bars, but goes on only if a bar has closed since the last
      // request. Ticks of the forming bar end at the check, as does a chart without a closed bar.
      const follow = () => {
        const closedAt = chart.session.candles.findLast(({ _factState }) => _factState !== 'forming')?.time
        if (closedAt === undefined || closedAt <= (askedAt ?? -Infinity)) return
        // Set before the read, so that further ticks do not ask again for the same bar. After a
        // failure, the next request from here waits for a later close.
        askedAt = closedAt
        const read = readThroughOutage(
          (signal) =>
            getKlineService().getCandles(index, timeframe, signal, { requestPriority: 'low', forceRefresh: hasIndex }),
          (candles) => {
            // From now on reads force a refresh, since the index must gain its newest bar too, and
            // a failed read leaves the earlier index in place.
            hasIndex = true
            setDowTheoryReferenceIndex(candles, reference)
          },
          (error) => {
            log.info(`参考指数 ${reference} 拉取失败，标记互证不可用：${messageOf(error)}`)
            if (!hasIndex) markUnavailable()
          },
        )
        reading.set(read)
      }
      following.own(chart.barsChanged.add(follow))
      // Covers the bars that the chart already has, without waiting for a change.
      follow()
    }
    return () => {
      following.dispose()
      // The reference is also cleared between two runs, so the former index does not remain while
      // the next one loads. A disposed chart's controller is left alone.
      if (!chart.isDisposed) setDowTheoryReferenceIndex(null, '')
    }
  }, [chart, reference, timeframe])
}
