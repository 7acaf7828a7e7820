import { useMemo } from 'react'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { changeReferencePrice } from '#packages/core/instruments/prices/priceChange.ts'
import { percentChangeOf } from '#packages/core/numbers/percentChangeOf.ts'
import { usesSettlementBasis } from '#packages/core/quotes/quoteChange.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { chartIdOf, type ChartSession } from '#state/workspace/sessions/ChartSession.ts'

const DAY_MINUTES = 24 * 60

interface HeadlineFigures {
  price?: number | undefined
  changePercent?: number | null | undefined
}

/** The price and the day's change of the instrument on the chart. A visitor gets no quotes, and a replay has none. */
export function useHeadlineFigures(symbol: StockInfo | null): HeadlineFigures {
  const quote = useQuote(symbol)
  const isInReplay = useAppStore((state) => isReplayed(state, symbol))
  const session = useAppStore((state) => (quote && !isInReplay ? null : selectShownSession(state, isInReplay)))
  const replayIndex = useAppStore((state) => (isInReplay ? shownReplayIndex(state) : undefined))
  const fromBars = useMemo(() => session && figuresAt(session, replayIndex), [session, replayIndex])
  return fromBars ?? quote ?? {}
}

function selectShownSession(state: AppState, isInReplay: boolean): ChartSession | null {
  return isInReplay ? state.replaySnapshot : state.getChartSession(chartIdOf(state.activeChartIndex))
}

/** A bar that a replay shows step by step has no close yet. */
function shownReplayIndex({ replayIndex, replayPhase }: AppState): number {
  return replayPhase < 0 ? replayIndex : -1
}

/** Bars longer than a day do not tell the close of the day before, and those of minutes no settlement. */
export function figuresAt(
  { candles, timeframe, symbol }: Pick<ChartSession, 'candles' | 'timeframe' | 'symbol'>,
  index = candles.length - 1,
): HeadlineFigures {
  const price = candles[index]?.close
  const minutes = getMinutes(timeframe)
  if (price === undefined || !symbol || minutes > DAY_MINUTES) return { price }
  const isSettled = usesSettlementBasis({ instrumentId: symbol.instrumentId, symbol: symbol.code })
  let first = index
  if (minutes < DAY_MINUTES) {
    if (isSettled) return { price }
    const schedule = tradingScheduleOf(symbol)
    const day = schedule.tradingDayOf(candles[index]!.time)
    while (first > 0 && schedule.tradingDayOf(candles[first - 1]!.time) === day) first--
  }
  return {
    price,
    changePercent: percentChangeOf(price, changeReferencePrice(candles[first]!, candles[first - 1], isSettled)),
  }
}
