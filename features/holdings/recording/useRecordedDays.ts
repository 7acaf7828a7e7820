/*
 * Holds what the view of recorded days shows: a filter for changes, a list of earlier days read
 * page by page, and one earlier day in place of the present. Both kinds of reading go through
 * `readOrTell`, which stores an answer or reports the failure. A change of the holdings' snapshot
 * sets everything back to `CLOSED`.
 */
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { HoldingDayAnswer, HoldingDaySummary } from '#packages/core/wire/holdingDays.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { holdingDayApi } from './holdingDayApi.ts'
import type { ChangeKind } from './recordedRows.ts'

const DAYS_PER_PAGE = 20

const log = createLogger('Holdings')

interface DaysState {
  filter: ChangeKind | null
  historyOpen: boolean
  /** Null while it is loading. */
  history: readonly HoldingDaySummary[] | null
  historyNext: string
  /** An earlier day that is shown in place of the present. */
  past: HoldingDayAnswer | null
}

const CLOSED: DaysState = { filter: null, historyOpen: false, history: null, historyNext: '', past: null }

/** The way back to earlier records. Everything begins anew once a day was recorded, or the ledger was cleared. */
export function useRecordedDays() {
  const [state, setState] = useState(CLOSED)
  useEffect(() => eventBus.on('review:holding-snapshot-changed', () => setState(CLOSED)), [])
  // Merges into the latest state, not that of the render, because answers arrive after other
  // changes may have been made.
  const change = (part: Partial<DaysState>) => setState((known) => ({ ...known, ...part }))

  // `take` runs only after a successful read, so a failure leaves the state as it was.
  async function readOrTell<Answer>(read: () => Promise<Answer>, take: (answer: Answer) => void): Promise<void> {
    try {
      take(await read())
    } catch (failure) {
      log.warn('The recorded days could not be read.', failure)
      notify.error(t('holdingDay.timeline.failed'))
    }
  }
  // `known` goes in front of the new page: with 20 days known, the next page makes up to 40. An
  // empty `known` replaces the list.
  const readPage = (before: string | null, known: readonly HoldingDaySummary[]) =>
    readOrTell(
      () => holdingDayApi.listHoldingDays(before, DAYS_PER_PAGE),
      ({ items, next }) => change({ history: [...known, ...items], historyNext: next }),
    )
  return {
    ...state,
    onFilter: (filter: ChangeKind | null) => change({ filter }),
    onToggleHistory() {
      change({ historyOpen: !state.historyOpen })
      // `state` is still that of before the toggle, so this reads when the list opens and not when
      // it closes.
      if (!state.historyOpen) void readPage(null, [])
    },
    onMoreHistory: () => void readPage(state.historyNext, state.history ?? []),
    // The view changes only once the day has arrived. Until then the list stays open.
    onPickDay: (day: string) =>
      void readOrTell(
        () => holdingDayApi.getHoldingDay(day),
        (past) => change({ past, filter: null, historyOpen: false }),
      ),
    onBackToToday: () => change({ past: null, filter: null }),
  }
}
