/*
 * Loads the money flows of one kind of board and window, keeps them up to date with a timer, and
 * returns them sorted with the texts for failures. The rows are not in React state: a finished
 * load sets `answer`, and the render this causes reads the snapshot that `boardLoaders.ts` keeps.
 * Each load arms the timer for the next one, after a minute on an error or else when
 * `flowRefreshDelayMs` says.
 */
import { useEffect, useState } from 'react'
import { compareNames } from '#app/i18n/compareNames.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { keptBoardMoneyFlow, loadBoardMoneyFlow, type BoardMoneyFlowSnapshot } from './boardLoaders.ts'

/** A day's flows come out at this minute of Beijing time. */
const PUBLISHED_AT_MINUTE = 19 * 60
/** The wait while flows are overdue, incomplete or failing. */
const RETRY_MS = 60_000

export interface PickerBoard {
  code: string
  name: string
  kind: BoardKind
  /** The net amount in 亿元 (100 million yuan). */
  netAmount: number | null
  memberCount: number
}

/** `nameOf` tells how the screen names a board. */
type CompareBoards = (a: PickerBoard, b: PickerBoard, nameOf: (name: string) => string) => number

/**
 * Boards without an amount come last in both directions, because the null case ignores
 * `direction`. A null against 5 gives 1 - 0 = 1, and two nulls are equal.
 */
const byFlow = (direction: 1 | -1) => (a: PickerBoard, b: PickerBoard) =>
  a.netAmount === null || b.netAmount === null
    ? Number(a.netAmount === null) - Number(b.netAmount === null)
    : direction * (a.netAmount - b.netAmount)

export const BOARD_ORDERS = {
  'flow-desc': byFlow(-1),
  'flow-asc': byFlow(1),
  'count-desc': (a, b) => b.memberCount - a.memberCount,
  // Sorts by the names as shown on the screen, which can differ from the names in the data.
  name: (a, b, nameOf) => compareNames(nameOf(a.name), nameOf(b.name)),
} satisfies Record<string, CompareBoards>

export type BoardOrder = keyof typeof BOARD_ORDERS

export function useBoardMoneyFlow(kind: BoardKind, window: number, order: BoardOrder, enabled = true) {
  const { t } = useI18n()
  const nameOf = useBoardNames()
  const key = `${kind}:${window}`
  const [reloads, setReloads] = useState(0)
  // The key tells which board kind and window the outcome belongs to, so an error of the previous
  // choice is not shown for the next.
  const [answer, setAnswer] = useState<{ key: string; error: string | null; stale: boolean }>()

  useEffect(() => {
    if (!enabled) return
    const timer = new Timer()
    let isCurrent = true
    async function loadAndArm(): Promise<void> {
      const { snapshot, error, stale } = await loadBoardMoneyFlow(kind, window)
      // A load cannot be cancelled, so one that ends after the cleanup must neither set the answer
      // nor arm a timer that nobody clears.
      if (!isCurrent) return
      setAnswer({ key, error, stale })
      const waitMs = error ? RETRY_MS : flowRefreshDelayMs(snapshot, Date.now())
      timer.startAt(Date.now() + waitMs, () => void loadAndArm())
    }
    void loadAndArm()
    return () => {
      isCurrent = false
      timer.clear()
    }
  }, [key, kind, window, enabled, reloads])

  useReturnRetry(answer?.key === key ? answer.error !== null : undefined, () => setReloads(reloads + 1))

  // Flows kept from an earlier visit show at once, even expired ones, while the effect loads newer
  // ones.
  const snapshot = enabled ? keptBoardMoneyFlow(kind, window) : undefined
  const { error = null, stale = false } = answer?.key === key ? answer : {}
  const compare: CompareBoards = BOARD_ORDERS[order]
  const boards = [...(snapshot?.data ?? [])].map(([code, board]) => ({ ...board, code, kind }))
  const failureText =
    error && t(stale ? 'chartUi.indicatorHooks.flowStale' : 'chartUi.indicatorHooks.flowLoadFailedWithError', { error })
  return {
    boards: boards.toSorted((a, b) => compare(a, b, nameOf)),
    loading: enabled && !snapshot && answer?.key !== key,
    tradeDate: snapshot?.tradeDate,
    partial: !!snapshot?.partial || error !== null,
    error,
    stale,
    partialReason: failureText || (snapshot?.partial ? t('chartUi.indicatorHooks.flowIncomplete') : null),
    // Within 30 seconds of a successful load, this gets the kept answer again without a request.
    reload: () => setReloads(reloads + 1),
  }
}

/** Complete flows stay as they are until the evening of the next trading day. */
export function flowRefreshDelayMs(snapshot: Omit<BoardMoneyFlowSnapshot, 'data'> | undefined, nowMs: number): number {
  if (!snapshot?.tradeDate || snapshot.partial) return RETRY_MS
  // Starts on the day after the flows and skips days on which the exchange is closed. Flows of
  // Friday 27 February 2026 are thus due again on Monday 2 March at 19:00.
  let day = dayOfDateKey(snapshot.tradeDate) + 1
  while (!isExchangeOpenOn('cn-stock', day)) day++
  const untilDueMs = instantOnDay(day, PUBLISHED_AT_MINUTE, BEIJING_TIME_ZONE) - nowMs
  // A due time already past means that newer flows should be out but were not in the answer, so
  // the wait is a minute instead of zero or less.
  return untilDueMs > 0 ? untilDueMs : RETRY_MS
}
