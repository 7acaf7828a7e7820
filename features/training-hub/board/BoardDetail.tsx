/*
 * Fills the column beside a board with one player's page, or with what stands in the way of
 * showing one. BoardDetail settles whose page it is and handles guests, loading and users without
 * a public id. PlayerDetail then loads that player's page and sessions, and PlayerPage lays them
 * out. The chosen performance scope lives in PlayerPage and starts afresh with every player.
 */
import { Medal } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import type { BoardPeriod, LeagueStanding } from '#packages/core/wire/drillHub.ts'
import { HonorWall } from '#features/training-hub/honors/HonorWall.tsx'
import { HubIdentityHeader } from '#features/training-hub/hub/HubIdentityHeader.tsx'
import { HubSection } from '#features/training-hub/hub/HubSection.tsx'
import { PlayerNotFound, shownStats } from '#features/training-hub/hub/HubUserView.tsx'
import { useDrillSessionList, useDrillUserPage } from '#features/training-hub/hub/hubReaders.ts'
import { PerformancePanel, type PerformanceScope } from '#features/training-hub/hub/PerformancePanel.tsx'
import { RankCard } from '#features/training-hub/hub/RankCard.tsx'
import { SessionRecordRow } from '#features/training-hub/hub/SessionRecordRow.tsx'
import { LeagueCard } from '#features/training-hub/league/LeagueCard.tsx'
import type { DrillUserPage } from '#features/training-hub/model/hubModel.ts'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { loadDrillProfile, useDrillProfile } from '#features/training-hub/profile/drillProfileStore.ts'

/**
 * More than are shown, because unfinished sessions are dropped after loading. Of 10 sessions with
 * 3 unfinished, 7 remain and 5 appear; with 7 unfinished, just 3 appear.
 */
const RECENT_PAGE = 10
const RECENT_SHOWN = 5

interface BoardDetailProps {
  /** Null for the user. */
  userId: string | null
  isSignedIn: boolean
  /** The shown board, if it is one of now. */
  activePeriod: BoardPeriod | undefined
  /**
   * Belongs to the user, not to the player shown, so it is drawn on the user's own page alone.
   */
  league: LeagueStanding | null
  onOpenProfile: (userId: string) => void
  onOpenReview: (sessionId: string) => void
  onOpenLeague: () => void
  onSettings: () => void
}

/** A player beside the board: the chosen one, or the user. */
export function BoardDetail(props: BoardDetailProps) {
  const { t } = useI18n()
  const { userId, isSignedIn } = props
  // The hook is told of the sign-in rather than called conditionally, as React needs the same
  // hooks in every render.
  const { profile, status } = useDrillProfile(isSignedIn)
  // A chosen player wins over the user. A guest can therefore look at players too, and meets the
  // login hint just when nobody is chosen.
  const shownId = userId ?? profile?.publicId
  if (shownId) return <PlayerDetail {...props} userId={shownId} />
  // Must come before the profile's status is looked at, because a guest has no profile to wait
  // for.
  if (!isSignedIn) {
    return (
      <EmptyState
        icon={<Icon icon={Medal} size="lg" />}
        title={t('drillUi.board.guestHint')}
        secondaryAction={{
          label: t('drillUi.mine.loginAction'),
          onClick: () => requestLogin('account', { thenBack: true }),
        }}
      />
    )
  }
  // Reached without any id to show. `force` asks for a new load after the failed one.
  if (status === 'error') return <ErrorState onRetry={() => void loadDrillProfile({ force: true })} />
  // Any state other than ready counts as still loading, so the invitation below does not flash up
  // before the profile is known.
  if (status !== 'ready') return <SkeletonRows count={4} />
  // The profile is ready but has no public id, so the user is invited to choose a board name.
  return (
    <EmptyState
      icon={<Icon icon={Medal} size="lg" />}
      title={t('drillUi.board.meBarJoinHint')}
      secondaryAction={{ label: t('drillUi.board.meBarJoin'), onClick: () => void promptBoardName() }}
    />
  )
}

/**
 * Narrows `userId` to a string: from here on null no longer stands for the user, as BoardDetail
 * has put in the public id.
 */
interface PlayerDetailProps extends BoardDetailProps {
  userId: string
}

/** Stays for the next player, so that a screen reader is told whom the column shows then. */
function PlayerDetail(props: PlayerDetailProps) {
  const { t } = useI18n()
  const { userId } = props
  const { page, status, notFound, reload } = useDrillUserPage(userId)
  // Loaded here beside the page, so both requests depend on the same player and neither waits for
  // the other.
  const recent = useDrillSessionList({ enabled: true, userId, pageSize: RECENT_PAGE })
  // The page is tested first, so a page at hand stays visible even if the status is an error. The
  // key sits on PlayerPage alone: another player resets that part, while the status paragraph
  // remains the same element and its change can be announced.
  return (
    <>
      <p role="status" className="sr-only">
        {page && t('drillUi.board.detailStatus', { name: page.name })}
      </p>
      {page ? (
        <PlayerPage key={userId} {...props} page={page} recent={recent} />
      ) : notFound ? (
        <PlayerNotFound />
      ) : status === 'error' ? (
        <ErrorState onRetry={reload} />
      ) : (
        <SkeletonRows count={6} />
      )}
    </>
  )
}

function PlayerPage({
  userId,
  page,
  recent,
  activePeriod,
  league,
  onOpenProfile,
  onOpenReview,
  onOpenLeague,
  onSettings,
}: PlayerDetailProps & { page: DrillUserPage; recent: RecentRecordsProps['list'] }) {
  // Local to this player: moving from one to another brings back 'official'.
  const [scope, setScope] = useState<PerformanceScope>('official')
  const { isSelf, honors, showSymbols } = page
  // Both results follow the scope, and `hidden` also goes to the list of recent records, so
  // switching the scope can change that list as well.
  const { stats, hidden } = shownStats(page, scope)
  // Symbols are hidden when the player does not show them, except on the user's own page. A day
  // entry among the official periods decides which note an empty record list gets.
  return (
    <>
      <HubIdentityHeader compact page={page} onEdit={onSettings} onViewProfile={() => onOpenProfile(userId)} />
      <HonorWall honors={honors} self={isSelf} />
      {isSelf && league && <LeagueCard standing={league} onOpen={onOpenLeague} />}
      <RankCard page={page} active={activePeriod} />
      <PerformancePanel compact stats={stats} hidden={hidden} scope={scope} onScope={setScope} />
      <BoardRecentRecords
        list={recent}
        hideSymbols={!showSymbols && !isSelf}
        recordsHidden={hidden}
        hasPlayedToday={page.official.periods.some(({ period }) => period === 'day')}
        onOpenReview={onOpenReview}
      />
    </>
  )
}

/**
 * The list comes from the parent with its status and reload, so this section starts no request of
 * its own.
 */
interface RecentRecordsProps {
  list: ReturnType<typeof useDrillSessionList>
  hideSymbols: boolean
  recordsHidden: boolean
  /** Others see a day's questions only after it has closed. */
  hasPlayedToday: boolean
  onOpenReview: (sessionId: string) => void
}

function BoardRecentRecords({ list, hideSymbols, hasPlayedToday, onOpenReview, ...props }: RecentRecordsProps) {
  const { t } = useI18n()
  const { items, status, reload } = list
  // Either source is enough to hide the records: the player's page or the answer to the list
  // request.
  const recordsHidden = props.recordsHidden || list.recordsHidden
  // Filtering comes before cutting. The other way round, unfinished sessions among the first 5
  // would take places from finished ones further down.
  const finished = recordsHidden ? [] : items.filter((item) => item.status === 'finished').slice(0, RECENT_SHOWN)
  // Privacy comes first, so a hidden list is not described as an empty one.
  const note = recordsHidden ? 'hidden' : hasPlayedToday ? 'emptyToday' : 'emptyOthers'
  const isEmpty = finished.length === 0
  // Placeholder and error appear just while there is nothing to list, so records already shown
  // stay during a reload or after a failed one. Hidden records skip both and go straight to the
  // note.
  return (
    <HubSection title={t('drillUi.board.recentTitle')}>
      {isEmpty && !recordsHidden && status === 'loading' && <SkeletonRows count={3} />}
      {isEmpty && !recordsHidden && status === 'error' && (
        <ErrorState className="error-state--compact" onRetry={reload} />
      )}
      {isEmpty && (recordsHidden || status === 'ready') && <p className="hub-note">{t(`drillUi.records.${note}`)}</p>}
      <ul className="session-records">
        {finished.map((record) => (
          <SessionRecordRow
            key={record.sessionId}
            record={record}
            hideSymbol={hideSymbols}
            onOpen={() => onOpenReview(record.sessionId)}
          />
        ))}
      </ul>
    </HubSection>
  )
}
