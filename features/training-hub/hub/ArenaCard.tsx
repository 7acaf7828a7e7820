import { Flame } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { loadDrillSummary } from '#features/training/session/drillFetch.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { LeagueStanding } from '#packages/core/wire/drillHub.ts'
import { processDrillHonorNotices } from '#features/training-hub/honors/honorNotices.ts'
import { parseDayStanding, type DayStanding } from '#features/training-hub/model/dayStanding.ts'
import { countOf } from '#features/training-hub/model/fields.ts'
import { parseLeagueStanding } from '#features/training-hub/model/leagues.ts'
import { OfficialStanding, type OfficialStandingActions } from '#features/training-hub/official/OfficialStanding.tsx'
import type { LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { AttemptDots } from '#features/training-hub/official/rechallenge.tsx'
import { HubSection } from './HubSection.tsx'

export interface Streak {
  current: number
  best: number
  /** Today already counts. */
  countedToday: boolean
}

interface SummaryStanding {
  streak: Streak | null
  standing: DayStanding | null
  league: LeagueStanding | null
}

const NO_STANDING: SummaryStanding = { streak: null, standing: null, league: null }

/** What the summary adds to the day's status. Without it, the hub shows less. `version` reads it anew. */
export function useDrillSummaryStanding(enabled: boolean, version: unknown): SummaryStanding {
  const [held, setHeld] = useState(NO_STANDING)
  if (!enabled && held !== NO_STANDING) setHeld(NO_STANDING)
  useEffect(() => {
    if (!enabled) return undefined
    const reading = new AbortController()
    loadDrillSummary(reading.signal).then(
      (summary) => {
        if (reading.signal.aborted) return
        processDrillHonorNotices(summary)
        const { current, best, countedToday } = fieldsOf(summary['streak'])
        setHeld({
          streak: summary['streak']
            ? { current: countOf(current), best: countOf(best), countedToday: countedToday === true }
            : null,
          standing: parseDayStanding(summary['day']),
          league: parseLeagueStanding(summary['league']),
        })
      },
      () => undefined,
    )
    return () => reading.abort()
  }, [enabled, version])
  return held
}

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
  const attempts = state.phase === 'ready' ? state.status.attempts : null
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
  const state = current === 0 ? 'broken' : countedToday ? 'counted' : 'alive'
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
