// The state behind the buttons of the daily brief: whether its dialog is open, and whether there is something new.
import { useEffect } from 'react'
import { create } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { whenIdle } from '#app/platform/whenIdle.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { fetchDailyBriefs } from './briefApi.ts'
import { isRecentBrief } from './briefList.ts'

const LAST_SEEN_KEY = 'ks:daily-brief:lastSeenId'
const CHECK_INTERVAL_MS = 120_000

const useBriefEntry = create(() => ({ isOpen: false, isUnread: false }))

onStartFresh(closeDailyBriefs)

export function openDailyBriefs(): void {
  useBriefEntry.setState({ isOpen: true, isUnread: false })
}

export function closeDailyBriefs(): void {
  useBriefEntry.setState({ isOpen: false })
}

export function useIsDailyBriefOpen(): boolean {
  return useBriefEntry(({ isOpen }) => isOpen)
}

/** The id of the last brief that was viewed on this device, by whomever. */
export function readLastSeenBriefId(): string | null {
  return deviceStore.get(LAST_SEEN_KEY)
}

export function writeLastSeenBriefId(id: string): void {
  deviceStore.set(LAST_SEEN_KEY, id)
}

export function markBriefViewed(id: string): void {
  writeLastSeenBriefId(id)
  useBriefEntry.setState({ isUnread: false })
}

/** What a button shows. While one is mounted, new briefs are looked for. */
export function useBriefFace() {
  const { t } = useI18n()
  const isUnread = useBriefEntry((state) => state.isUnread)
  useEffect(() => {
    const lifetime = new AbortController()
    const check = () => checkForNews(lifetime.signal)
    // The button comes with screens such as the phone's watchlist, whose first frame must not wait for the request.
    const stopWaiting = whenIdle(() => void check())
    const stopPolling = startVisibilityAwarePoll(check, CHECK_INTERVAL_MS, { catchUpOnResume: false })
    const stopListening = pageVisibility.onChange(() => pageVisibility.isPageHidden() || void check())
    return () => {
      lifetime.abort()
      stopWaiting()
      stopPolling()
      stopListening()
    }
  }, [])
  return { hasBadge: isUnread, tooltip: t(`shellUi.dailyBrief.${isUnread ? 'unreadTooltip' : 'tooltip'}`) }
}

/** A failure leaves the dot as it was, and so does an answer that comes after the dialog has opened. */
async function checkForNews(signal: AbortSignal): Promise<void> {
  const isIdle = () => !signal.aborted && !useBriefEntry.getState().isOpen
  if (!isIdle()) return
  const page = await fetchDailyBriefs({ page: 1, limit: 1, signal }).catch(() => undefined)
  if (!page || !isIdle()) return
  const newest = page.items[0]
  const isNews = !!newest?.id && isRecentBrief(newest.briefDate, Date.now()) && newest.id !== readLastSeenBriefId()
  useBriefEntry.setState({ isUnread: isNews })
}
