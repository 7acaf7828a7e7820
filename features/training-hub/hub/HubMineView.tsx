/*
 * Builds the user's own view of the training hub, and holds the start helpers and the two-column
 * layout. A guest gets a sign-in prompt and the older records; a signed-in user gets the day's
 * question, standings, statistics, follows and honours, with the session list at the side. The
 * state of the day's question is read once and feeds the arena card, the summary and the session
 * list. Whatever leads elsewhere goes through the navigation object that the hub passes in.
 */
import { GraduationCap } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { StateAction } from '#app/kit/status/states/StateAction.ts'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { requestTrainingQuestion } from '#features/training/start/dealing.ts'
import type { BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { FollowsList } from '#features/training-hub/follows/FollowsList.tsx'
import { HonorWall } from '#features/training-hub/honors/HonorWall.tsx'
import { LeagueCard } from '#features/training-hub/league/LeagueCard.tsx'
import { officialQuestionProgress, type LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { useLobbyOfficial } from '#features/training-hub/official/OfficialWatch.ts'
import { useDrillProfile } from '#features/training-hub/profile/drillProfileStore.ts'
import { ArenaCard } from './ArenaCard.tsx'
import { useDrillUserPage } from './hubReaders.ts'
import { LegacyRecords } from './LegacyRecords.tsx'
import { PerformancePanel, type PerformanceScope } from './PerformancePanel.tsx'
import { RankCard } from './RankCard.tsx'
import { SessionRecordsList } from './SessionRecordsList.tsx'
import { useDrillSummaryStanding } from './useDrillSummaryStanding.ts'
import { useChangeCount } from './useHubRead.ts'
import { useMyTrainingStats } from './useMyTrainingStats.ts'

/** What the hub's views ask of it. */
export interface HubNavigation {
  openReview: (sessionId: string) => void
  openUser: (userId: string) => void
  /** Brings the list of those whom the user follows into view. */
  openFollows: () => void
  /**
   * The parts of the target are optional: a period, whether to bring the user's own row into
   * focus, or the league board.
   */
  openBoard: (target: { period?: BoardPeriod; focusMe?: boolean; league?: boolean }) => void
  close: () => void
}

/** Begins a question, and closes the hub when the chart has it. */
export async function startFromHub(navigation: HubNavigation, official: boolean): Promise<void> {
  // The hub stays open if the request comes back false, so the user does not lose their place over
  // a question that never began.
  if (await requestTrainingQuestion({ official })) navigation.close()
}

/** What somebody without a trade of that scope can do about it. */
export function startAction(scope: PerformanceScope, start: (official: boolean) => void, t: Translate): StateAction {
  // The scope decides both the label and the kind of question that is begun, so the two cannot
  // drift apart.
  const isOfficial = scope === 'official'
  const label = t(isOfficial ? 'drillLobbyUi.official.start' : 'drillUi.perf.emptyPersonalAction')
  return { label, onClick: () => start(isOfficial) }
}

/** Two columns that scroll by themselves. `name` marks them for the hub, which keeps their places. */
export function HubProfileLayout({ name, side, children }: { name: string; side: ReactNode; children: ReactNode }) {
  return (
    <div className="hub-profile">
      <div className="hub-scroll" data-hub-scroll={`${name}-main`}>
        {children}
      </div>
      <aside className="hub-scroll hub-side" data-hub-scroll={`${name}-side`}>
        {side}
      </aside>
    </div>
  )
}

interface HubMineViewProps {
  navigation: HubNavigation
  /** Rises whenever the list of those whom the user follows is asked for. */
  followFocus: number
}

/** The user's own place: the day's question, their standing and their records. */
export function HubMineView(props: HubMineViewProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // The signed-in view is a component of its own, so its hooks, which read the user's data, do not
  // run for a guest. Signing in mounts it afresh.
  if (isSignedIn) return <Mine {...props} />
  return (
    <div className="hub-scroll hub-guest">
      <SignInPrompt
        icon={GraduationCap}
        title={t('drillUi.mine.loginTitle')}
        description={t('drillUi.mine.loginHint')}
      />
      <LegacyRecords />
    </div>
  )
}

function Mine({ navigation, followFocus }: HubMineViewProps) {
  const { t } = useI18n()
  // The scope is held here because it steers three things: which statistics are read, what the
  // panel shows and which question its empty state offers to begin.
  const [scope, setScope] = useState<PerformanceScope>('personal')
  const stats = useMyTrainingStats(scope, true)
  const { state, reload } = useLobbyOfficial()
  // The summary is given the state of the day's question as well, so both are read from one
  // source.
  const { streak, standing, league, honors } = useDrillSummaryStanding(true, state)
  // Outside the ready phase there is no status to read. The null also reaches the change count
  // below, which then has no attempts to compare.
  const attempts = state.phase === 'ready' ? state.status.attempts : null
  // Another device may play while the hub is open.
  const playedCount = useChangeCount(attempts && `${attempts.used} ${attempts.dayState}`)
  const { profile } = useDrillProfile()
  // The user's public id comes with the profile; until then the page is asked for with null, and
  // the rank card stays away while there is no page.
  const { page } = useDrillUserPage(profile?.publicId ?? null)
  // The promise is dropped on purpose, as click handlers have no use for it; the hub closes by
  // itself once the question has begun.
  const start = (official: boolean) => void startFromHub(navigation, official)
  // The league, rank and honour cards appear only when their data is there, while the arena card,
  // the statistics and the follows are shown from the start and are handed their state. Continuing
  // a session passes on its own official flag, so a personal one is not begun as the day's
  // question.
  return (
    <HubProfileLayout
      name="mine"
      side={
        <SessionRecordsList
          self
          version={playedCount}
          activeProgress={activeProgressOf(state)}
          onOpenReview={navigation.openReview}
          onStartOfficial={() => start(true)}
          onContinue={({ official }) => start(official)}
          footer={<LegacyRecords />}
        />
      }
    >
      <ArenaCard
        state={state}
        streak={streak}
        standing={standing}
        onReload={reload}
        onEnter={() => start(true)}
        onReview={navigation.openReview}
        onBoard={() => navigation.openBoard({ period: 'day', focusMe: true })}
        onRechallengeAccepted={navigation.close}
      />
      {league && <LeagueCard standing={league} onOpen={() => navigation.openBoard({ league: true })} />}
      {page && <RankCard page={page} onSelect={(period) => navigation.openBoard({ period, focusMe: true })} />}
      <PerformancePanel
        status={stats.status}
        stats={stats.data}
        scope={scope}
        onScope={setScope}
        onRetry={stats.reload}
        reset={stats.reset}
        emptyAction={startAction(scope, start, t)}
      />
      <FollowsList
        focus={followFocus}
        onOpenUser={navigation.openUser}
        onOpenBoard={() => navigation.openBoard({ period: 'day' })}
      />
      {honors && <HonorWall self honors={honors} />}
    </HubProfileLayout>
  )
}

/**
 * Gives the session list the progress of the day's question, but only while one is being played.
 */
function activeProgressOf(state: LobbyOfficialState) {
  // The phase of the state must be checked first, as the status exists only when it is ready.
  if (state.phase !== 'ready' || state.status.phase !== 'active') return null
  const { today, attempts } = state.status
  const progress = officialQuestionProgress(today)
  // Without progress its empty value is passed on as it is. With progress but no current session,
  // the id is null, so the list can still show how far the question is.
  return progress && { sessionId: attempts?.currentSessionId ?? null, progress }
}
