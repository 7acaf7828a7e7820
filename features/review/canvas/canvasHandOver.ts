// Takes a draft that was made elsewhere, such as under an answer of the agent, to the home of the canvases.
import { useEffect, useEffectEvent } from 'react'
import { create } from 'zustand'
import { openReviewLater } from '#features/review/openReview.ts'
import type { CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { useReviewModeStore } from './reviewMode.ts'

export interface CanvasIntent {
  kind: 'agentDraft'
  /** The answer that it was made of. */
  turnId: string
  draft: CanvasDraft
}

const usePendingIntent = create<{ pending: CanvasIntent | null }>(() => ({ pending: null }))
const forget = () => usePendingIntent.setState({ pending: null })
onUserNamespaceChange(forget)
onStartFresh(forget)

/** Opens the review on its canvases, where the draft becomes one. */
export function openCanvasDraft(turnId: string, draft: CanvasDraft): void {
  usePendingIntent.setState({ pending: { kind: 'agentDraft', turnId, draft } })
  useReviewModeStore.getState().showOnce('ai')
  // Canvases are about the mainland's stocks.
  useReviewWorkspaceStore.getState().setReviewMarket('CN')
  openReviewLater()
}

export function hasPendingIntent(): boolean {
  return usePendingIntent.getState().pending !== null
}

/** Hands each intent over once. */
export function usePendingCanvasIntent(take: (intent: CanvasIntent) => void): void {
  const pending = usePendingIntent((state) => state.pending)
  const handOver = useEffectEvent(() => {
    const intent = usePendingIntent.getState().pending
    forget()
    if (intent) take(intent)
  })
  useEffect(() => {
    if (pending) handOver()
  }, [pending])
}
