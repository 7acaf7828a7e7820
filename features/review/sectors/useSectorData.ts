import { useI18n } from '#app/i18n/useI18n.ts'
import { useReviewData, type Loaded } from '#features/review/data/useReviewData.ts'
import { useFiguresDate } from '#features/review/window/reviewDay.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { withMissingDays } from './rotation.ts'
import { loadSectorDetail } from './sectorDetail.ts'

const ROTATION_DAYS = 10
const ROTATION_BOARDS = 10
const MOMENTUM_BOARDS = 20

/** What flowed into each board over some trading days, the largest inflow first. */
export function useReviewBoardFlows(kind: BoardKind, window: number, enabled = true) {
  const tradeDate = useFiguresDate()
  const key = `review:board-flow:native-v2:${kind}:${window}:${tradeDate}`
  return useReviewData(enabled ? key : null, async () => {
    const flow = await marketDataApi.fetchBoardMoneyFlow({ kind, window })
    return withLateness(flow, flow.tradeDate, flow.partial, tradeDate, 'boardFlow')
  })
}

/** The leading boards of each of the last days, the oldest day first. */
export function useReviewBoardRotation(kind: BoardKind) {
  const tradeDate = useFiguresDate()
  return useReviewData(`review:board-rotation:native-v2:${kind}:${tradeDate}`, async () => {
    const history = await marketDataApi.fetchBoardRotation({ kind, days: ROTATION_DAYS, limit: ROTATION_BOARDS })
    const columns = withMissingDays(history.columns)
    return withLateness(columns, columns.at(-1)?.tradeDate, history.partial, tradeDate, 'boardRotation')
  })
}

/** The boards that gain fastest. Their figures follow the day until its close. */
export function useReviewBoardMomentum(kind: BoardKind, enabled: boolean) {
  return useReviewData(enabled ? `review:board-momentum:v1:${kind}` : null, async () => {
    const value = await marketDataApi.fetchBoardMomentum({ kind, limit: MOMENTUM_BOARDS })
    return { value, failures: [], nextAtMs: value.nextRefreshAtMs }
  })
}

export function useSectorDetailSnapshot(
  board: { id: string; name: string } | undefined,
  kind: BoardKind,
  window: number,
) {
  const { t, locale } = useI18n()
  const tradeDate = useFiguresDate()
  const key = board && `review:board-detail-snapshot:v1:${kind}:${board.id}:${window}:${tradeDate}:${locale}`
  return useReviewData(key ?? null, () => loadSectorDetail({ ...board!, kind, window }, t))
}

/** Boards come out in the evening. Until then the last day's are shown, and asked for again. */
function withLateness<Value>(
  value: Value,
  shownDate: string | null | undefined,
  isPartial: boolean,
  wantedDate: string,
  source: string,
): Loaded<Value> {
  return {
    value,
    failures: isPartial ? [{ source, reason: 'partialRetry' }] : [],
    isLate: dashedTradeDate(shownDate ?? '') < wantedDate,
  }
}
