/*
 * Shows the league page: a head with tier, season and time left, then the user's group by zones or
 * an empty state with a next step, and the last result if there is one. LeagueView reads the data
 * and hands each part down, while clicks on a row travel up through onOpenUser. Whether the tiers
 * are mixed is decided once for the whole group, so its rows agree on showing a tier badge.
 */
import { Trophy } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { LeaguePage } from '#packages/core/wire/drillHub.ts'
import { LeagueTierBadge } from '#features/training-hub/honors/badges.tsx'
import { leagueTierLabel } from '#features/training-hub/honors/honorTexts.ts'
import { DrillAvatar } from '#features/training-hub/hub/DrillAvatar.tsx'
import { useLeagueMe } from '#features/training-hub/hub/hubReaders.ts'
import { SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { mixedTiers, zonesOf, type LeagueMember, type ZoneSection } from '#features/training-hub/model/leagues.ts'
import type { LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { useMinuteTick } from '#features/training-hub/official/useMinuteTick.ts'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { useDrillProfile } from '#features/training-hub/profile/drillProfileStore.ts'
import {
  countdownTo,
  formatLeagueResult,
  formatLeagueResultDetail,
  formatLeagueSeason,
  formatLeagueSettleIn,
} from './leagueText.ts'
import './league.css'

/**
 * The last two callbacks serve the empty state alone, and onOpenUser serves the rows of the other
 * members.
 */
interface LeagueViewProps {
  official: LobbyOfficialState
  onOpenUser: (userId: string) => void
  onEnter: () => void
  onSettings: () => void
}

/** The user's group of this week, as it would be divided now. */
export function LeagueView({ official, onOpenUser, onEnter, onSettings }: LeagueViewProps) {
  const { t } = useI18n()
  const { status, data, reload } = useLeagueMe(true)
  // The data is asked first: a failed read that still has data leaves it on the screen. The error
  // with its retry needs both a failure and no data, and any other status without data shows the
  // skeleton.
  if (!data) return status === 'error' ? <ErrorState onRetry={reload} /> : <SkeletonRows count={8} />
  return (
    <>
      <Head league={data} />
      {data.group ? (
        <LeagueGroup group={data.group} onOpenUser={onOpenUser} />
      ) : (
        <LeagueEmptyState official={official} onEnter={onEnter} onSettings={onSettings} />
      )}
      {data.lastResult && (
        <p className="hub-note league-last" data-result={data.lastResult.result}>
          <strong>{formatLeagueResult(data.lastResult, t)}</strong> {formatLeagueResultDetail(data.lastResult, t)}
        </p>
      )}
    </>
  )
}

function Head({ league: { tier, season, week, seasonBestTier } }: { league: LeaguePage }) {
  const { t } = useI18n()
  // The time left is worked out from nowMs at each render, so the countdown can move on without
  // another read of the league.
  const nowMs = useMinuteTick()
  // A fact with nothing to tell is an empty text and is filtered out before the join. The best
  // tier of the season is told only if it differs from the tier in the title.
  const facts = [
    formatLeagueSeason(season, t),
    week ? formatLeagueSettleIn(countdownTo(week.endsAt, nowMs), t) : '',
    seasonBestTier && seasonBestTier !== tier
      ? t('drillUi.league.seasonBest', { tier: leagueTierLabel(seasonBestTier, t) })
      : '',
  ]
  return (
    <header className="league-head">
      <LeagueTierBadge tier={tier} size="lg" showLabel={false} tooltip={false} />
      <div>
        <h3>
          {tier ? t('drillUi.league.card.title', { tier: leagueTierLabel(tier, t) }) : t('drillUi.league.tierNone')}
        </h3>
        <p>{facts.filter(Boolean).join(SEPARATOR)}</p>
      </div>
    </header>
  )
}

/**
 * Looks for what keeps the user out of a group, and the order decides which hint wins. Somebody
 * who has left the boards and has no board name either is sent to the settings, as a name alone
 * would not bring them back.
 */
function LeagueEmptyState({ official, onEnter, onSettings }: Omit<LeagueViewProps, 'onOpenUser'>) {
  const { t } = useI18n()
  const { profile } = useDrillProfile()
  const icon = <Icon icon={Trophy} size="lg" />
  if (profile?.joinBoard === false) {
    const action = { label: t('drillUi.board.meBarOff'), onClick: onSettings }
    return <EmptyState icon={icon} title={t('drillUi.board.meBarOffHint')} action={action} />
  }
  // The name is asked for only once the day's question is finished and noTrade is not set. Before
  // that a user without a name falls through to the general state below, which can offer the
  // question itself.
  if (
    profile &&
    !profile.boardName &&
    official.phase === 'ready' &&
    official.status.phase === 'finished' &&
    !official.status.noTrade
  ) {
    const action = { label: t('drillUi.board.meBarJoin'), onClick: () => void promptBoardName() }
    return <EmptyState icon={icon} title={t('drillUi.board.meBarJoinHint')} action={action} />
  }
  // Undefined until the official state is ready. Then no button is shown and the description is
  // the general hint.
  const phase = official.phase === 'ready' ? official.status.phase : undefined
  // A finished question has nothing to start, so the action below becomes false and the label goes
  // unused.
  const canStart = phase === 'none' || phase === 'open' || phase === 'active'
  const label = t(phase === 'active' ? 'drillUi.arena.continue' : 'drillLobbyUi.official.start')
  return (
    <EmptyState
      icon={icon}
      title={t('drillUi.league.emptyTitle')}
      description={t(phase === 'finished' ? 'drillUi.league.emptyDone' : 'drillUi.league.emptyHint')}
      action={canStart && { label, onClick: onEnter }}
    />
  )
}

/**
 * The type leaves null out because LeagueView renders the group only after checking that there is
 * one.
 */
interface LeagueGroupProps {
  group: NonNullable<LeaguePage['group']>
  onOpenUser: (userId: string) => void
}

function LeagueGroup({ group, onOpenUser }: LeagueGroupProps) {
  const { t } = useI18n()
  // Only whether this is null matters here. It goes to each zone as isMixed, which adds the tier
  // both to the row and to its spoken description.
  const mixed = mixedTiers(group.members)
  return (
    <section className="league-group" aria-label={t('drillUi.league.groupAria')}>
      <div className="board-row board-row--league board-row--head" aria-hidden>
        <span>{t('drillUi.board.colRank')}</span>
        <span>{t('drillUi.board.colUser')}</span>
        <span>{t('drillUi.league.colPoints')}</span>
        <span>{t('drillUi.board.colDays')}</span>
      </div>
      {zonesOf(group).map((section) => (
        <Zone key={section.zone} section={section} isMixed={mixed !== null} onOpenUser={onOpenUser} />
      ))}
    </section>
  )
}

interface ZoneProps {
  section: ZoneSection
  isMixed: boolean
  onOpenUser: (userId: string) => void
}

/**
 * The zone is part of the translation key, so each zone needs a zoneCount text of its own. Members
 * are keyed by userId, or by rank where the id is empty, as several without an id would otherwise
 * share one key.
 */
function Zone({ section: { zone, members }, isMixed, onOpenUser }: ZoneProps) {
  const { t } = useI18n()
  return (
    <>
      <h4 data-zone={zone}>{t(`drillUi.league.zoneCount.${zone}`, { count: members.length })}</h4>
      <ol>
        {members.map((member) => (
          <li key={member.userId || member.rank}>
            <Member member={member} isMixed={isMixed} onOpenUser={onOpenUser} />
          </li>
        ))}
      </ol>
    </>
  )
}

/** The user's own row leads nowhere: their page is beside it. */
function Member({ member, isMixed, onOpenUser }: Omit<ZoneProps, 'section'> & { member: LeagueMember }) {
  const { t } = useI18n()
  const { rank, userId, name, avatar, tier, points, days, isMe } = member
  const content = (
    <>
      <span>{rank}</span>
      <span className="board-player">
        <DrillAvatar name={name} src={avatar} />
        <span className="board-player__name">{name}</span>
        {isMixed && <LeagueTierBadge tier={tier} size="sm" tooltip={false} />}
        {isMe && <Badge tone="accent">{t('drillUi.board.meTag')}</Badge>}
      </span>
      <span>{points}</span>
      <span>{days}</span>
    </>
  )
  // Returns a plain block before any button is built, and marks it with aria-current so that
  // screen readers can tell the user's own row too.
  if (isMe) {
    return (
      <div className="board-row board-row--league" aria-current="true">
        {content}
      </div>
    )
  }
  // The column heads are hidden from screen readers, so the description has to put the bare
  // numbers of a row into words.
  const facts = { rank, name, points, days }
  const label = isMixed
    ? t('drillUi.league.rowAriaTier', { ...facts, tier: leagueTierLabel(tier, t) })
    : t('drillUi.league.rowAria', facts)
  return (
    <button
      type="button"
      className="board-row board-row--league"
      aria-description={label}
      onClick={() => onOpenUser(userId)}
    >
      {content}
    </button>
  )
}
