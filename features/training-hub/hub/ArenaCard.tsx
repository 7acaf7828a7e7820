/*
 * Shows the day's question as one card whose body follows the phase of the lobby state: an error
 * with a retry, a placeholder, or the standing with its actions. The card keeps no state of its
 * own. The streak and the attempts sit in the heading and are left out while unknown.
 */
import { Flame } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { DayStanding } from '#features/training-hub/model/dayStanding.ts'
import { OfficialStanding, type OfficialStandingActions } from '#features/training-hub/official/OfficialStanding.tsx'
import type { LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { AttemptDots } from '#features/training-hub/official/rechallenge.tsx'
import { HubSection } from './HubSection.tsx'
import type { Streak } from './useDrillSummaryStanding.ts'

/**
 * The actions of the standing are inherited, so the card can hand its props on as a whole.
 */
interface ArenaCardProps extends OfficialStandingActions {
  state: LobbyOfficialState
  streak: Streak | null
  standing: DayStanding | null
  onReload: () => void
}

/** Where the user stands with the day's question, and the one thing to do about it. */
export function ArenaCard(props: ArenaCardProps) {
  const { state, streak, onReload } = props
  const { t } = useI18n()
  // The status exists only in the ready phase, so the phase must be checked before it is read.
  const attempts = state.phase === 'ready' ? state.status.attempts : null
  // A guest sees the same placeholder as somebody whose state is still loading. In the ready phase
  // the status is passed by itself, because the check has narrowed its type.
  return (
    <HubSection
      className="arena-card"
      title={t('drillUi.arena.label')}
      afterTitle={streak && <ArenaStreakFlame streak={streak} />}
      action={attempts && <AttemptDots used={attempts.used} max={attempts.max} />}
    >
      {state.phase === 'error' && (
        <ErrorState className="error-state--compact" message={t('drillUi.arena.unavailable')} onRetry={onReload} />
      )}
      {(state.phase === 'loading' || state.phase === 'guest') && <Skeleton width="38%" height={20} />}
      {state.phase === 'ready' && <OfficialStanding {...props} status={state.status} />}
    </HubSection>
  )
}

/** Days in a row with a finished question. */
function ArenaStreakFlame({ streak: { current, best, countedToday } }: { streak: Streak }) {
  const { t } = useI18n()
  const text = (name: string, values?: Record<string, number>) => t(`drillUi.arena.${name}`, values)
  // A current run of 0 is broken whatever today says. Otherwise the flame tells whether today
  // already counts or the run still waits for it.
  const state = current === 0 ? 'broken' : countedToday ? 'counted' : 'alive'
  // Both the run and the run plus one are passed, so a text can name either: with 4 days, count is
  // 4 and next is 5. The best is added only when it is above the current run.
  const said =
    state === 'broken'
      ? text('streakBroken')
      : text(state === 'counted' ? 'streakCounted' : 'streakAlive', { count: current, next: current + 1 })
  return (
    <span className="arena-streak" role="group" aria-label={text('streakAria')} data-state={state}>
      <Icon icon={Flame} size="sm" aria-hidden />
      {said}
      {best > current && <small> {text('streakBest', { count: best })}</small>}
    </span>
  )
}
