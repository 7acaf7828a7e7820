import { useEffect, useRef, useState, type ReactNode } from 'react'
import type { ConversationState } from '#agent/panel/PanelState.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ScreenAnswer } from '#packages/core/screen/ScreenAnswer.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import {
  loadLocalScreenResults,
  NEW_CONVERSATION,
  saveLocalScreenResults,
  type LocalScreenRecord,
} from './localScreenRecords.ts'
import { ScreenResultCard } from './ScreenResultCard.tsx'
import { screenViewFromRun, type ScreenView } from './screenViews.ts'

interface Shown {
  /** The user and the conversation whose screens these are. */
  owner: string
  records: readonly LocalScreenRecord[]
}

const NONE: readonly LocalScreenRecord[] = []

/** The screens that were run in the conversation, each below the turn after which it was run. */
export function useLocalScreenRecords({ id, key, turns }: ConversationState) {
  const { locale } = useI18n()
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  const owner = `${userId} ${key}`
  const slot = id ?? NEW_CONVERSATION
  const [shown, setShown] = useState<Shown>()
  /** By `resultKey`: heads, stock names and notes come in the language of the page. After a change they are read anew. */
  const results = useRef(new Map<string, ScreenView>())
  const resultKey = (recordId: string) => `${recordId} ${locale}`
  const newest = useRef<string>(undefined)
  const own = shown?.owner === owner ? shown : undefined
  const records = own?.records ?? NONE

  const isShown = own !== undefined
  useEffect(() => {
    if (!userId || isShown) return undefined
    let isCurrent = true
    void loadLocalScreenResults(slot).then((records) => {
      if (isCurrent) setShown({ owner, records })
    })
    return () => void (isCurrent = false)
  }, [userId, owner, slot, isShown])

  function change(next: readonly LocalScreenRecord[]): void {
    setShown({ owner, records: next })
    if (userId) void saveLocalScreenResults(slot, next, records)
  }

  /** The card reads the result anew, since that of the old conditions was kept for it. */
  function amend(recordId: string, changes: Partial<LocalScreenRecord>): void {
    results.current.delete(resultKey(recordId))
    change(records.map((one) => (one.id === recordId ? { ...one, ...changes } : one)))
  }

  const cardOf = (record: LocalScreenRecord): ReactNode => (
    <ScreenResultCard
      key={resultKey(record.id)}
      record={record}
      result={results.current.get(resultKey(record.id))}
      isNew={newest.current === record.id}
      onChange={(changes) => amend(record.id, changes)}
      onRemove={() => change(records.filter((one) => one.id !== record.id))}
    />
  )
  return {
    hasAny: records.length > 0,
    /** The cards below a turn, or above the first one. */
    after: (turnId: string | null) => records.filter(({ afterTurnId }) => afterTurnId === turnId).map(cardOf),
    /** Those whose turn is gone. */
    strays: () =>
      records
        .filter(({ afterTurnId }) => afterTurnId !== null && !turns.some((turn) => turn.id === afterTurnId))
        .map(cardOf),
    show: (answer: ScreenAnswer): void => {
      countFeatureUse('screener')
      const { spec, specHash, tradeDate } = answer
      const recordId = crypto.randomUUID()
      const afterTurnId = turns.at(-1)?.id ?? null
      results.current.set(resultKey(recordId), screenViewFromRun(answer))
      newest.current = recordId
      change([...records, { id: recordId, spec, specHash, tradeDate, createdAt: Date.now(), afterTurnId }])
    },
  }
}
