/*
 * Shows one board of a period, or the league, next to a column with details of a chosen player.
 * The caller owns the target, so a change of tab or period goes out through onTarget and comes
 * back as a prop, while the scope, the chosen player and the settings dialog are state of
 * BoardView. BoardColumn reads its page for that target and hands it on to the bar, the podium,
 * the rows and the user's own bar. useLocating follows the same paged list and loads further pages
 * until the user's row can be scrolled to.
 */
import { Medal, Search } from 'lucide-react'
import { useEffect, useReducer, useRef, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useFollowStore } from '#features/training-hub/follows/followStore.ts'
import { DrillAvatar } from '#features/training-hub/hub/DrillAvatar.tsx'
import { startFromHub, type HubNavigation } from '#features/training-hub/hub/HubMineView.tsx'
import { useBoardPage, useDrillUserSearch } from '#features/training-hub/hub/hubReaders.ts'
import { SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { useDrillSummaryStanding } from '#features/training-hub/hub/useDrillSummaryStanding.ts'
import { useChangeCount } from '#features/training-hub/hub/useHubRead.ts'
import { countdownTo, formatLeagueSettleIn } from '#features/training-hub/league/leagueText.ts'
import { LeagueView } from '#features/training-hub/league/LeagueView.tsx'
import type { BoardPage } from '#features/training-hub/model/boardPage.ts'
import { formatPeriodLabel, parsePeriodKey } from '#features/training-hub/model/periods.ts'
import { formatOfficialClose } from '#features/training-hub/official/officialTexts.ts'
import { useLobbyOfficial } from '#features/training-hub/official/OfficialWatch.ts'
import { useMinuteTick } from '#features/training-hub/official/useMinuteTick.ts'
import { DrillProfileSettingsDialog } from '#features/training-hub/profile/DrillProfileSettingsDialog.tsx'
import {
  followBoardName,
  useDrillProfileStore,
  useOwnProfileVersion,
} from '#features/training-hub/profile/drillProfileStore.ts'
import type { BoardTarget } from '#features/training-hub/useDrillHubStore.ts'
import { BoardBar, type BoardScope, type BoardTab } from './BoardBar.tsx'
import { BoardDetail } from './BoardDetail.tsx'
import { BoardHead, BoardPodium, BoardRow, type EntriesProps } from './BoardEntries.tsx'
import { BoardMeBar, buildMeBar } from './BoardMeBar.tsx'
import { LoadMore } from './LoadMore.tsx'
import './board.css'

/** How long the ground of a row that was asked for takes to return to its own. */
const LOCATED_MS = 1600

interface BoardViewProps {
  target: BoardTarget
  onTarget: (target: BoardTarget) => void
  navigation: HubNavigation
}

/** Who did best, and where the user stands. */
export function BoardView({ target, onTarget, navigation }: BoardViewProps) {
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // Kept here and not in the column, because BoardColumn is mounted anew for each tab and would
  // lose the chosen scope.
  const [scope, setScope] = useState<BoardScope>('all')
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [isEditing, setEditing] = useState(false)
  const { state: official } = useLobbyOfficial()
  const { league } = useDrillSummaryStanding(isSignedIn, official)
  // Asked at the moment of a click whether the column is displayed, since only the stylesheet
  // decides that. If it is hidden or not mounted, a player opens through navigation.
  const side = useRef<HTMLElement>(null)
  const isLeague = target.tab === 'league'
  // A key of one kind of period means nothing on another tab, so a new tab starts without one,
  // which stands for the current period.
  const changeTab = (tab: BoardTab) => onTarget({ tab, periodKey: null, focusMe: false })
  // In a narrow hub, there is no place beside the board.
  const select = (userId: string) =>
    side.current?.checkVisibility() ? setSelectedId(userId) : navigation.openUser(userId)
  // What both columns get alike. BoardColumn adds the target and its period, LeagueColumn only the
  // navigation.
  const common = {
    isSignedIn,
    official,
    scope,
    onScope: setScope,
    onFollows: navigation.openFollows,
    selectedId,
    onSelect: select,
    onTab: changeTab,
    onSettings: () => setEditing(true),
  }
  // The key on BoardColumn mounts it anew for another tab, so a search or a pending jump to the
  // user's row does not carry over. Stepping through periods keeps the tab and thereby the column.
  // The cast to BoardPeriod holds because the league has been branched off before. The detail
  // column gets an active period only for the current one of a period board, not for the league or
  // a period chosen by its key.
  return (
    <div className="hub-board">
      {isLeague ? (
        <LeagueColumn {...common} navigation={navigation} />
      ) : (
        <BoardColumn
          key={target.tab}
          {...common}
          period={target.tab as BoardPeriod}
          target={target}
          onTarget={onTarget}
          navigation={navigation}
        />
      )}
      <aside ref={side} className="hub-scroll hub-side" data-hub-scroll="board-side">
        <BoardDetail
          userId={selectedId}
          isSignedIn={isSignedIn}
          activePeriod={isLeague || target.periodKey ? undefined : (target.tab as BoardPeriod)}
          league={league}
          onOpenProfile={navigation.openUser}
          onOpenReview={navigation.openReview}
          onOpenLeague={() => changeTab('league')}
          onSettings={() => setEditing(true)}
        />
      </aside>
      {isSignedIn && <DrillProfileSettingsDialog open={isEditing} onClose={() => setEditing(false)} />}
    </div>
  )
}

interface ColumnProps {
  isSignedIn: boolean
  official: ReturnType<typeof useLobbyOfficial>['state']
  scope: BoardScope
  onScope: (scope: BoardScope) => void
  onFollows: () => void
  selectedId: string | null
  onSelect: (userId: string) => void
  onTab: (tab: BoardTab) => void
  onSettings: () => void
  navigation: HubNavigation
}

/**
 * The bar takes these two props on each tab. A null search means that the search is closed, as in
 * BoardColumn.
 */
const NO_SEARCH = { search: null, onSearch: () => {} }

/**
 * The league has no periods to step through and no row to jump to here, so the bar gets empty
 * texts and null for those handlers. What is not named in the parameters reaches the bar through
 * the spread.
 */
function LeagueColumn({ official, onSelect, onTab, navigation, ...bar }: ColumnProps) {
  return (
    <>
      <BoardBar
        {...bar}
        {...NO_SEARCH}
        tab="league"
        onTab={onTab}
        periodLabel=""
        onPrevious={null}
        onNext={null}
        onCurrent={null}
        status=""
        onLocate={null}
        plan={null}
      />
      <div className="hub-board__main">
        <div className="hub-scroll" data-hub-scroll="league">
          <LeagueView
            official={official}
            onOpenUser={onSelect}
            onEnter={() => void startFromHub(navigation, true)}
            onSettings={bar.onSettings}
          />
        </div>
      </div>
    </>
  )
}

interface BoardColumnProps extends ColumnProps {
  period: BoardPeriod
  target: BoardTarget
  onTarget: (target: BoardTarget) => void
}

/**
 * Joins one period's board with its bar. The period comes from the tab and the key from the
 * target, where null asks for the period that runs now.
 */
function BoardColumn({
  period,
  target,
  onTarget,
  official,
  selectedId,
  onSelect,
  navigation,
  ...bar
}: BoardColumnProps) {
  const { t } = useI18n()
  // Renders the column again as the minutes pass, which keeps the time left in the status text up
  // to date.
  const nowMs = useMinuteTick()
  const { isSignedIn, scope, onSettings } = bar
  const profile = useDrillProfileStore((state) => state.profile)
  const follows = useFollowStore((state) => state.changes)
  // A new result, another name or picture and a follow all change the board.
  const version = [
    useChangeCount(official.phase === 'ready' ? String(official.status.dayRank) : null),
    useChangeCount(useOwnProfileVersion()),
    scope === 'following' && follows,
  ].join('|')
  // Joined into a string, the version compares by value, so a render without a change leaves it
  // equal. Under the scope 'all' its last part is the fixed word false, so a follow alters the
  // version only under 'following': counts of 1 and 0 under 'all' give "1|0|false".
  const board = useBoardPage({ period, periodKey: target.periodKey, scope }, version)
  const { page, top3, items, status, reload } = board
  const ownName = page?.me?.boardName
  // Hands the name the board shows for the user to the profile store. With the page among the
  // dependencies this happens for each newly read page, even if the name is the same. Undefined
  // means there is no page or no entry of the user yet, and is not passed on.
  useEffect(() => {
    if (ownName !== undefined) followBoardName(ownName)
  }, [page, ownName])
  // Null is a closed search and an empty string an open one without text. The board gives way to
  // the results only once there is more than blanks.
  const [search, setSearch] = useState<string | null>(null)
  const found = useDrillUserSearch(search ?? '', search !== null)
  const locating = useLocating(board, target.focusMe)
  const locateMe = () => {
    // Found players stand in the board's place.
    setSearch(null)
    // Both updates fall into one render, so the effect in useLocating runs when the rows are back
    // in place of the found players.
    locating.start()
  }

  // The key of the page goes first, because a target of null names no period itself. It is empty
  // until the first page of the current period has arrived, and so is the label.
  const shownKey = page?.periodKey ?? target.periodKey ?? ''
  // Returns a handler for the bar. The rest of the target stays, but focusMe is cleared, since it
  // belongs to the opening of the board and not to stepping through periods.
  const show = (periodKey: string | null) => () => onTarget({ ...target, periodKey, focusMe: false })
  const ownId = profile?.publicId ?? null
  const model = page && buildMeBar(page, official, isSignedIn)
  const entries: EntriesProps = {
    period,
    plan: page?.rewardPlan ?? null,
    selectedId,
    ownId,
    onOpen: onSelect,
  }
  // The order of the cases matters. Search text wins even while the page is missing or has failed.
  // An error is shown only if there is no page, so a page already read stays on screen when a
  // later read fails. A board without players is told apart by scope first, then by whether its
  // period still runs. The way back to the current period is offered only from another one.
  return (
    <>
      <BoardBar
        {...bar}
        tab={period}
        periodLabel={periodLabel(period, shownKey, page?.isCurrent ?? target.periodKey === null, t)}
        onPrevious={page?.previousKey ? show(page.previousKey) : null}
        onNext={page?.nextKey ? show(page.nextKey) : null}
        onCurrent={target.periodKey === null || page?.isCurrent ? null : show(null)}
        status={page ? statusText(page, period, nowMs, t) : ''}
        search={search}
        onSearch={setSearch}
        onLocate={page?.me?.rank ? locateMe : null}
        plan={page?.rewardPlan ?? null}
      />
      <div className="hub-board__main">
        <div ref={locating.ref} className="hub-scroll" data-hub-scroll={`board-${period}`}>
          {search?.trim() ? (
            <BoardSearchResults found={found} onOpen={onSelect} />
          ) : !page ? (
            status === 'error' ? (
              <ErrorState onRetry={reload} />
            ) : (
              <SkeletonRows count={10} />
            )
          ) : page.total === 0 && scope === 'following' ? (
            <EmptyState
              icon={<Icon icon={Medal} size="lg" />}
              title={t('drillUi.board.emptyFollowing')}
              description={t('drillUi.board.emptyFollowingHint')}
            />
          ) : page.total === 0 ? (
            <EmptyState
              icon={<Icon icon={Medal} size="lg" />}
              title={t(page.isCurrent ? 'drillUi.board.empty' : 'drillUi.board.emptyPast')}
              description={page.isCurrent && t('drillUi.board.emptyHint')}
            />
          ) : (
            <>
              <BoardPodium entries={top3} {...entries} />
              {items.length > 0 && <BoardHead period={period} />}
              <ol className="board-rows">
                {items.map((entry) => (
                  <BoardRow key={entry.rank} entry={entry} {...entries} />
                ))}
              </ol>
              <LoadMore {...board} />
            </>
          )}
        </div>
        {page && model && (
          <BoardMeBar
            model={model}
            page={page}
            onLocate={locateMe}
            onEnter={() => void startFromHub(navigation, true)}
            onReview={navigation.openReview}
            onSettings={onSettings}
            onRechallengeAccepted={navigation.close}
          />
        )}
      </div>
    </>
  )
}

/**
 * A key that cannot be read gives an empty label. That is tested again before the wording for
 * today, which would otherwise wrap an empty text.
 */
function periodLabel(period: BoardPeriod, key: string, isCurrent: boolean, t: Translate): string {
  const read = parsePeriodKey(period, key)
  const label = read ? formatPeriodLabel(read, t) : ''
  return period === 'day' && isCurrent && label ? t('drillUi.board.labelToday', { day: label }) : label
}

/**
 * A closed period shows just its number of players. The running day adds the time until its close,
 * worked out from nowMs alone, while longer periods count down to endsAt and leave that part out
 * if the page has none.
 */
function statusText({ total, isCurrent, endsAt }: BoardPage, period: BoardPeriod, nowMs: number, t: Translate): string {
  const players = t('drillUi.board.players', { count: total })
  if (!isCurrent) return players
  if (period === 'day') return players + SEPARATOR + formatOfficialClose(nowMs, t)
  return endsAt ? players + SEPARATOR + formatLeagueSettleIn(countdownTo(endsAt, nowMs), t) : players
}

/** Brings the user's own row into view, and reads on until there is one. */
function useLocating(board: ReturnType<typeof useBoardPage>, atOnce: boolean) {
  const ref = useRef<HTMLDivElement>(null)
  // Takes atOnce from the first render only, so a later change of focusMe starts nothing. As a ref
  // it can be cleared without another render.
  const isWanted = useRef(atOnce)
  // The count itself is not used. It is there to cause a render, which setting a ref does not.
  const [, render] = useReducer((count: number) => count + 1, 0)
  // Has no dependencies on purpose of the loop it drives: each load renders again, and the effect
  // then looks for the row among the new ones. Without a pending wish it returns at once.
  useEffect(() => {
    const { page, hasMore, loadingMore, moreFailed, loadMore } = board
    // Without a page the wish stays pending, so a jump asked for on opening waits for the first
    // read.
    if (!isWanted.current || !page) return
    const rank = page.me?.rank
    const row = ref.current?.querySelector<HTMLElement>(`[data-board-rank="${rank}"]`)
    // With the user at rank 57 and rows up to 20 loaded, this asks for more and keeps the wish,
    // until row 57 exists, the list ends or a load fails. A user without a rank has no row to wait
    // for.
    if (!row && rank && hasMore && !moreFailed) {
      // Renders during a running load come through here too and must not ask for the same page
      // again.
      if (!loadingMore) loadMore()
      return
    }
    // Cleared whether or not a row was found. Otherwise the next render, at the latest with the
    // minute tick, would scroll the list away under the reader.
    isWanted.current = false
    row?.scrollIntoView({ block: 'center' })
    // The empty second keyframe lets the colour fade to whatever background the row has by its own
    // styles.
    row?.animate([{ background: 'var(--ks-ds-s-accent-muted)' }, {}], LOCATED_MS)
  })
  const start = () => {
    isWanted.current = true
    render()
  }
  return { ref, start }
}

function BoardSearchResults({
  found,
  onOpen,
}: {
  found: ReturnType<typeof useDrillUserSearch>
  onOpen: (userId: string) => void
}) {
  const { t } = useI18n()
  const { results, failed, loading, retry } = found
  if (failed) return <ErrorState message={t('drillUi.board.searchFailed')} onRetry={retry} />
  // Results of the previous text stay while the next ones load, marked as busy by aria-busy.
  // Placeholders appear only if there is nothing to keep, and the message for no match only after
  // loading has ended.
  if (!results || (loading && results.length === 0)) return <SkeletonRows count={3} />
  if (results.length === 0)
    return <EmptyState icon={<Icon icon={Search} size="lg" />} title={t('drillUi.board.searchEmpty')} />
  return (
    <ul className="board-rows" aria-label={t('drillUi.board.searchResultsAria')} aria-busy={loading}>
      {results.map(({ userId, name, avatar }) => (
        <li key={userId} className="hub-row">
          <button type="button" data-board-item="" onClick={() => onOpen(userId)}>
            <DrillAvatar name={name} src={avatar} />
            <span className="hub-row__name">{name}</span>
          </button>
        </li>
      ))}
    </ul>
  )
}
