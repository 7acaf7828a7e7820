import { useEffect, useRef, useState, type ReactNode } from 'react'
import { trackFeatureUse } from '#services/reporting/featureUsage.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { ScreenAnswer } from '#packages/core/screen/ScreenAnswer.ts'
import {
  loadLocalScreenResults,
  NEW_CONVERSATION,
  saveLocalScreenResults,
  type LocalScreenRecord,
} from './localScreenRecords.ts'
import { ScreenResultCard } from './ScreenResultCard.tsx'

interface Slot {
  userId: string | undefined
  conversationId: string | null
  conversationKey: string
}

/** The screens of a conversation, each below the turn after which it was run. */
export function useLocalScreenRecords({ id, key }: { id: string | null; key: string }, turns: readonly Turn[]) {
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  const slot = id ?? NEW_CONVERSATION
  const [state, setState] = useState<{ of: Slot; records: readonly LocalScreenRecord[] }>()
  const answers = useRef(new Map<string, ScreenAnswer>())
  const current = state?.of.userId === userId && state.of.conversationKey === key ? state : undefined
  const records = current?.records ?? []

  useEffect(() => {
    if (!userId) return undefined
    let isCurrent = true
    const own = { userId, conversationId: id, conversationKey: key }
    void loadLocalScreenResults(slot).then((stored) => {
      if (!isCurrent) return
      setState((last) => {
        const hasBegun = last?.of.userId === userId && last.of.conversationKey === key
        // The service has just made this conversation, and its screens come along.
        if (hasBegun && last.of.conversationId === null && id !== null) {
          void saveLocalScreenResults(NEW_CONVERSATION, [])
          void saveLocalScreenResults(id, last.records)
          return { of: own, records: last.records }
        }
        return hasBegun ? { of: own, records: last.records } : { of: own, records: stored }
      })
    })
    return () => void (isCurrent = false)
  }, [userId, id, key, slot])

  function change(next: readonly LocalScreenRecord[]): void {
    setState({ of: { userId, conversationId: id, conversationKey: key }, records: next })
    if (userId) void saveLocalScreenResults(slot, next)
  }

  const cardOf = (record: LocalScreenRecord): ReactNode => (
    <ScreenResultCard
      key={record.id}
      record={record}
      answer={answers.current.get(record.id)}
      onChange={(changes) => change(records.map((one) => (one.id === record.id ? { ...one, ...changes } : one)))}
      onRemove={() => change(records.filter((one) => one.id !== record.id))}
    />
  )
  const isTurn = (turnId: string | null) => turnId !== null && turns.some((turn) => turn.id === turnId)
  return {
    shown: records,
    /** The cards below a turn, or above the first one. */
    after: (turnId: string | null) => records.filter(({ afterTurnId }) => afterTurnId === turnId).map(cardOf),
    /** Those whose turn is gone. */
    strays: () => records.filter(({ afterTurnId }) => afterTurnId !== null && !isTurn(afterTurnId)).map(cardOf),
    show({ spec, specHash, tradeDate }: ScreenAnswer, answer: ScreenAnswer): void {
      trackFeatureUse('screener')
      const record: LocalScreenRecord = {
        id: crypto.randomUUID(),
        spec,
        specHash,
        tradeDate,
        createdAt: Date.now(),
        afterTurnId: turns.at(-1)?.id ?? null,
      }
      answers.current.set(record.id, answer)
      change([...records, record])
    },
  }
}
