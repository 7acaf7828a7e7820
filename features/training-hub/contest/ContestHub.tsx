/*
 * Keeps the routes of the contest screens, yet shows the same notice on each that contests are
 * off. The request sets the first route, useHubRoutes holds the stack behind the back button and
 * Escape, and the status of a contest that has been read can send the first screen on to the
 * settled view.
 */
import { ChevronLeft, Swords } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { DrillHubRequest } from '#features/training-hub/useDrillHubStore.ts'
import { useContestResource } from './contestResources.ts'
import { useHubRoutes, type ContestRoute } from './useHubRoutes.ts'

interface ContestHubProps {
  request: Pick<DrillHubRequest, 'contestId' | 'contestPlayerId'>
  /** How to read a contest. There are none yet, so the hub has no reader and asks for nothing. */
  readContest?: (contestId: string) => Promise<unknown>
}

/** The place of contests. It finds its way to the right screen, and says there that contests are off. */
export function ContestHub({ request: { contestId, contestPlayerId }, readContest }: ContestHubProps) {
  const { t } = useI18n()
  const routes = useHubRoutes(firstRoute(contestId, contestPlayerId))
  const { route, canGoBack, back, stack, replace } = routes
  const region = useRef<HTMLElement>(null)
  useEscapeClose(back, canGoBack, region)

  const shownId = route.contestId
  // Without a reader the resource is disabled, so data brings no status and the redirect below
  // does not happen.
  const { data } = useContestResource(shownId, async () => readContest?.(shownId!), {
    enabled: readContest !== undefined,
  })
  const status = fieldsOf(fieldsOf(data)['contest'])['status']
  // The first status that arrives uses up the one chance, even if the contest still runs. A
  // contest that ends later does not pull the user off the screen.
  const hasRedirected = useRef(false)
  useEffect(() => {
    if (!status || hasRedirected.current) return
    hasRedirected.current = true
    const isOver = status === 'settled' || status === 'closed'
    // Applies only while the hub stands on the home route it opened with, so a player's page or a
    // screen the user went to stays.
    if (isOver && stack.length === 1 && route.view === 'home') replace({ view: 'settled', contestId: shownId })
  }, [status, stack, route, shownId, replace])

  return (
    <section ref={region} className="contest-hub" aria-label={t('contestUi.hub.title')} data-view={route.view}>
      {canGoBack && (
        <Button variant="ghost" icon={<Icon icon={ChevronLeft} />} onClick={back}>
          {t('contestUi.hub.back')}
        </Button>
      )}
      <EmptyState icon={<Icon icon={Swords} size="lg" />} title={t('contestUi.hub.disabled')} />
    </section>
  )
}

/**
 * A player's page needs both ids. A player id without a contest is dropped and leads to the home
 * view.
 */
function firstRoute(contestId?: string, publicId?: string): ContestRoute {
  if (contestId && publicId) return { view: 'player', contestId, publicId }
  return { view: 'home', contestId: contestId ?? null }
}
