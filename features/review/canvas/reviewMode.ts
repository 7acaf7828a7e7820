// Whether an evening is reviewed in steps or on canvases, and whether there are canvases at all.
import { useEffect } from 'react'
import { create } from 'zustand'
import { byEdition } from '#packages/core/markets/edition.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { parseReviewApiError } from '#state/review/model/reviewErrors.ts'
import { reviewCanvasApi } from './reviewCanvasApi.ts'

export type ReviewMode = 'classic' | 'ai'

const MODE_KEY = 'review.mode'
const DISABLED = { status: 503, code: 'REVIEW_WORKFLOW_DISABLED' }
const HAS_CANVASES = byEdition({ cn: true, global: false })

interface ReviewModeState {
  mode: ReviewMode
  /** The service has said that it has no canvases. */
  aiUnavailable: boolean
  /** Whether the service has been asked. */
  aiProbe: 'idle' | 'pending' | 'done'
  setMode: (mode: ReviewMode) => void
  /** For this opening of the window only. */
  showOnce: (mode: ReviewMode) => void
  restoreSaved: () => void
  markAiUnavailable: () => void
}

export const useReviewModeStore = create<ReviewModeState>((set) => ({
  ...initialState(),
  setMode(mode) {
    writeStoredJson(MODE_KEY, mode)
    set({ mode })
  },
  showOnce: (mode) => set({ mode }),
  restoreSaved: () => set({ mode: readSavedMode() }),
  markAiUnavailable: () => set({ aiUnavailable: true, aiProbe: 'done' }),
}))

// The next user is asked about anew.
const startOver = () => useReviewModeStore.setState(initialState())
onUserNamespaceChange(startOver)
onStartFresh(startOver)

export function isReviewWorkflowDisabledError(failure: unknown): boolean {
  if (!failure) return false
  const { status, code } = parseReviewApiError(failure)
  return status === DISABLED.status && code === DISABLED.code
}

/** The canvases know the mainland's stocks only. */
export function supportsAiReviewMode(market: ReviewMarket): boolean {
  return HAS_CANVASES && market === 'CN'
}

/** Null until the service has answered. An outage leaves the canvases offered. */
export function useAiCanvasAvailable(enabled = true): boolean | null {
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const { aiUnavailable, aiProbe } = useReviewModeStore()
  const isWanted = enabled && HAS_CANVASES && isSignedIn
  useEffect(() => {
    if (isWanted && aiProbe === 'idle') void probe()
  }, [isWanted, aiProbe])
  if (aiUnavailable) return false
  return aiProbe === 'done' || (aiProbe === 'idle' && !isWanted) ? true : null
}

/** How the window shows the review of a market. The mode is null until that is known: the steps need no answer. */
export function useReviewMode(market: ReviewMarket, enabled = true): { mode: ReviewMode | null; aiAvailable: boolean } {
  const isAvailable = useAiCanvasAvailable(enabled)
  const mode = useReviewModeStore((state) => state.mode)
  if (!supportsAiReviewMode(market)) return { mode: 'classic', aiAvailable: false }
  if (isAvailable === null) return { mode: mode === 'classic' ? mode : null, aiAvailable: false }
  return { mode: isAvailable ? mode : 'classic', aiAvailable: isAvailable }
}

async function probe(): Promise<void> {
  const { setState, getState } = useReviewModeStore
  setState({ aiProbe: 'pending' })
  const aiUnavailable = await reviewCanvasApi.library().then(() => false, isReviewWorkflowDisabledError)
  // Another screen, or a change of user, may have settled it meanwhile.
  if (getState().aiProbe === 'pending') setState({ aiProbe: 'done', aiUnavailable })
}

function initialState(): Pick<ReviewModeState, 'mode' | 'aiUnavailable' | 'aiProbe'> {
  return { mode: readSavedMode(), aiUnavailable: false, aiProbe: 'idle' }
}

function readSavedMode(): ReviewMode {
  return readStoredJson(MODE_KEY) === 'classic' ? 'classic' : 'ai'
}
