/*
 * Lists the players the user follows, with how each did today. useMyFollows() reads pages from the
 * service, cleans them field by field and reports each player to the follow store, then filters
 * the list by what that store says. The button in a row therefore only calls changeFollow(), and
 * the row goes or returns through the store. FollowsList adds folding, the empty, loading and
 * error states, and the jump to the section when `focus` changes.
 */
import { Users } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { drillApi } from '#features/training/session/drillApi.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import type { FollowsPage } from '#packages/core/wire/drillHub.ts'
import { LoadMore } from '#features/training-hub/board/LoadMore.tsx'
import { LeagueTierBadge } from '#features/training-hub/honors/badges.tsx'
import { DrillAvatar } from '#features/training-hub/hub/DrillAvatar.tsx'
import { HubSection } from '#features/training-hub/hub/HubSection.tsx'
import { Rate } from '#features/training-hub/hub/Rate.tsx'
import { usePages } from '#features/training-hub/hub/useHubRead.ts'
import { nameOf, numberOrNull, placeOf, readUnique, textOf } from '#features/training-hub/model/fields.ts'
import { normalizeLeagueTier } from '#features/training-hub/model/leagues.ts'
import { beginFollowRead, changeFollow, useFollowStore } from './followStore.ts'

const COLLAPSED_COUNT = 5
const STATUSES = ['none', 'active', 'finished'] as const

/**
 * The status is widened by 'unknown', so that a value outside STATUSES isn't taken for 'none',
 * which would claim the player hasn't trained today.
 */
type FollowedPlayer = Omit<FollowsPage['items'][number], 'todayStatus'> & {
  todayStatus: (typeof STATUSES)[number] | 'unknown'
}

function parseFollowsPage(value: unknown): { items: FollowedPlayer[]; nextCursor: string } {
  const { items, nextCursor } = fieldsOf(value)
  // Players are told apart by id, which the list also needs as the key of its rows.
  return { items: readUnique(listOf(items), parseFollowed, ({ userId }) => userId), nextCursor: textOf(nextCursor) }
}

function parseFollowed(value: unknown): FollowedPlayer | null {
  const { userId, name, avatar, leagueTier, todayRank, todayReturn, todayStatus } = fieldsOf(value)
  // Without an id the player could be neither opened nor unfollowed, so the entry is given up.
  // Other fields that can't be read don't cost the player the row.
  if (!nameOf(userId)) return null
  return {
    userId: nameOf(userId),
    name: nameOf(name),
    avatar: textOf(avatar) || null,
    leagueTier: normalizeLeagueTier(leagueTier),
    todayRank: placeOf(todayRank),
    todayReturn: numberOrNull(todayReturn),
    todayStatus: isOneOf(todayStatus, STATUSES) ? todayStatus : 'unknown',
  }
}

/** Whom the user follows. A follow that is ended leaves the list at once, and comes back when that fails. */
export function useMyFollows() {
  // `players` holds the follow states known to the app, and `begun` is handed to usePages() as the
  // version of the list.
  const { players, begun } = useFollowStore()
  const { pages, ...list } = usePages({
    key: 'me',
    version: begun,
    read: async (cursor, signal) => {
      // Must come before the await. The store then knows when the read began relative to follows
      // changed while the answer is on its way.
      const take = beginFollowRead()
      const page = parseFollowsPage(await drillApi.myFollows(cursor, signal))
      // Being on this list means being followed. The count is null because the page doesn't tell
      // how many followers a player has.
      for (const { userId } of page.items) take(userId, { following: true, count: null })
      return page
    },
    cursorOf: ({ nextCursor }) => nextCursor,
  })
  // Pages can overlap when the list shifts between reads. The Map keeps one entry for each id, at
  // its first position but with the data read last.
  const items = useMemo(() => {
    // A page that continues after a player whose follow has ended begins the list anew.
    const listed = new Map(pages.flatMap((page) => page.items).map((player) => [player.userId, player]))
    // Only an explicit false hides a player. One the store doesn't know stays listed.
    return [...listed.values()].filter(({ userId }) => players.get(userId)?.following !== false)
  }, [pages, players])
  return { ...list, items }
}

interface FollowsListProps {
  /** Each change unfolds the list and brings it into view. */
  focus?: number
  onOpenUser: (userId: string) => void
  onOpenBoard: () => void
}

export function FollowsList({ focus = 0, onOpenUser, onOpenBoard }: FollowsListProps) {
  const { t } = useI18n()
  const { status, items, ...list } = useMyFollows()
  const [isExpanded, setExpanded] = useState(false)
  const [seenFocus, setSeenFocus] = useState(0)
  // Setting state while rendering makes React render again at once, so the list is never shown
  // folded in between. Recording the value first is what ends the loop. As both start at 0, a list
  // mounted with a focus of 1 unfolds right away, and one without stays folded.
  if (focus !== seenFocus) {
    setSeenFocus(focus)
    setExpanded(true)
  }
  const section = useRef<HTMLElement>(null)
  const isLoading = status === 'loading'
  // Kept apart from `seenFocus`, since unfolding happens at once but scrolling has to wait for the
  // rows.
  const shownFocus = useRef(0)
  useEffect(() => {
    // Returns without recording the focus while loading, so the effect runs again when `isLoading`
    // turns false. The ref then keeps a later reload from scrolling the page once more.
    if (isLoading || focus === shownFocus.current) return
    shownFocus.current = focus
    section.current?.scrollIntoView({ block: 'start' })
    // The button that led here has gone with its tab.
    section.current?.querySelector('button')?.focus({ preventScroll: true })
  }, [focus, isLoading])
  const text = (name: string, values?: Record<string, string | number>) => t(`drillUi.follow.mine.${name}`, values)
  // Five players with no further page need no button. Six do, and so do three when more can be
  // read.
  const isCollapsible = items.length > COLLAPSED_COUNT || list.hasMore
  // With 20 read and more to come this is "20+", as the true number isn't known yet.
  const count = `${items.length}${list.hasMore ? '+' : ''}`
  // Having no rows isn't enough: all players read so far may have been unfollowed while further
  // pages remain.
  const isEmpty = items.length === 0 && !list.hasMore
  return (
    <HubSection ref={section} title={text('title')} qualifier={isEmpty ? undefined : count}>
      {isEmpty && status === 'loading' && <SkeletonRows count={2} />}
      {isEmpty && status === 'error' && <ErrorState onRetry={list.reload} />}
      {isEmpty && status === 'ready' && (
        <EmptyState
          className="empty-state--compact"
          icon={<Icon icon={Users} size="lg" />}
          title={text('emptyTitle')}
          description={text('emptyHint')}
          secondaryAction={{ label: text('emptyAction'), onClick: onOpenBoard }}
        />
      )}
      <ul className="follows">
        {items.slice(0, isExpanded ? undefined : COLLAPSED_COUNT).map((player) => (
          <li key={player.userId} className="hub-row">
            <button type="button" onClick={() => onOpenUser(player.userId)}>
              <DrillAvatar name={player.name} src={player.avatar} />
              <span className="hub-row__name">{player.name}</span>
              <LeagueTierBadge tier={player.leagueTier} size="sm" tooltip={false} />
              <span className="hub-row__end">
                <Today player={player} t={t} />
              </span>
            </button>
            <Button
              size="xs"
              variant="ghost"
              className="hub-row__action"
              aria-label={t('drillUi.follow.unfollowAria', { name: player.name })}
              onClick={() => void changeFollow(player.userId, false)}
            >
              {text('unfollow')}
            </Button>
          </li>
        ))}
      </ul>
      {isCollapsible && (
        <Button size="sm" variant="ghost" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? text('collapse') : text('expand', { count })}
        </Button>
      )}
      {isExpanded && <LoadMore {...list} />}
    </HubSection>
  )
}

/**
 * A place on today's board says more than a status, so it comes first. The return is compared with
 * null because 0 is a result worth showing.
 */
function Today({ player: { todayRank, todayReturn, todayStatus }, t }: { player: FollowedPlayer; t: Translate }) {
  if (todayRank) {
    return (
      <>
        {t('drillUi.follow.mine.todayRank', { rank: todayRank })} {todayReturn !== null && <Rate rate={todayReturn} />}
      </>
    )
  }
  // Nothing is said of a status that couldn't be read.
  return todayStatus === 'unknown' ? null : t(TODAY_KEYS[todayStatus])
}

/**
 * Has a key for each of STATUSES, so a status added there needs its text here.
 */
const TODAY_KEYS = {
  active: 'drillUi.follow.mine.todayActive',
  finished: 'drillUi.follow.mine.todayDone',
  none: 'drillUi.follow.mine.todayNone',
}
