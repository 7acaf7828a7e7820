/*
 * Turns the status of the day's question into the short text and tooltip of the training button.
 * The status store, the drill view and the language each trigger the same update, which reads
 * their current state rather than being handed a change. It picks a badge from the status,
 * replaces its progress with the live one where the question is played here, translates it and
 * puts the result into the badge store.
 */
import { localeStore, t as translate, type Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { rechallengeOffer } from '#features/training/session/attempts.ts'
import {
  currentDrillRun,
  drillProgress,
  drillViewStore,
  type DrillProgress,
} from '#features/training/session/drillViewStore.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { OfficialDrillStatus } from './officialStatus.ts'
import { officialQuestionProgress } from './officialTexts.ts'
import { useOfficialState, watchOfficialStatus } from './OfficialWatch.ts'
import { useOfficialLobbyBadge } from './useOfficialLobbyBadge.ts'

/** What counts so far. */
interface Scored {
  /** The number of the question, on a day with several attempts. */
  no?: number
  /**
   * Already formatted as a percentage.
   */
  ret?: string
  /** Further attempts. */
  left?: number
}

export type OfficialLobbyBadge =
  | { kind: 'new' }
  /** `challenging` is the return that counts until this attempt ends. */
  | { kind: 'active'; progress?: DrillProgress; challenging?: string }
  | ({ kind: 'rank'; rank: number } & Scored)
  | ({ kind: 'scored' | 'done' } & Scored)

/** Keeps the training button's badge. Returns what ends it. */
export function startOfficialBadge(): Release {
  const update = () => {
    const { state } = useOfficialState.getState()
    const known = state.phase === 'ready' ? officialLobbyBadge(state.status) : null
    // Null passes through and clears the badge, which happens before the status is ready and while
    // the phase is unknown.
    const badge = known && officialLobbyBadgeText(withLiveProgress(known), translate)
    // The badge is a new object each time, so it is compared by content. Otherwise each change in
    // the drill view would notify the button's readers.
    if (!isSameJson(badge, useOfficialLobbyBadge.getState().badge)) useOfficialLobbyBadge.setState({ badge })
  }
  const release = releaseAll(
    () => useOfficialLobbyBadge.setState({ badge: null }),
    watchOfficialStatus(),
    useOfficialState.subscribe(update),
    drillViewStore.subscribe(update),
    localeStore.subscribe(update),
  )
  // Shows the state that already holds, without waiting for the first change.
  update()
  return release
}

export function officialLobbyBadge(status: OfficialDrillStatus): OfficialLobbyBadge | null {
  const { phase, today, attempts, challenging, equityReturn, effectiveSeq, noTrade, dayRank, rankState } = status
  if (phase === 'unknown') return null
  if (phase === 'none' || phase === 'open') return { kind: 'new' }
  if (phase === 'active') {
    const progress = officialQuestionProgress(today)
    return {
      kind: 'active',
      ...(progress && { progress }),
      ...(challenging && { challenging: formatTrainingPercent(equityReturn) }),
    }
  }
  const offer = rechallengeOffer(attempts)
  // With attempts known, effectiveSeq 2, a return and one attempt remaining, this gives no 2, the
  // formatted return and left 1. Without attempts, both the number and the return stay out.
  const scored: Scored = {
    ...(attempts && effectiveSeq !== null && { no: effectiveSeq }),
    ...(attempts && equityReturn !== null && !noTrade && { ret: formatTrainingPercent(equityReturn) }),
    ...(offer && { left: offer.remaining }),
  }
  if (dayRank) return { kind: 'rank', rank: dayRank, ...scored }
  // "scored" means something can still change: an attempt is on offer or the place is pending.
  // Otherwise the day is "done".
  return { kind: offer || rankState === 'pending' ? 'scored' : 'done', ...scored }
}

export function officialLobbyBadgeText(badge: OfficialLobbyBadge, t: Translate): { text: string; tip: string } {
  const text = (name: string, values?: Record<string, string | number>) => t(`drillLobbyUi.badge.${name}`, values)
  const tips = [text(`${badge.kind}Tip`)]
  switch (badge.kind) {
    case 'new':
      return { text: text('new'), tip: tips.join(' ') }
    case 'active': {
      const { progress, challenging } = badge
      if (challenging) tips.push(text('tipChallenging', { ret: challenging }))
      // The zeros only fill in for missing progress, where "activeBare" is chosen.
      const { done = 0, total = 0, unit } = progress ?? {}
      const name = !progress ? 'activeBare' : unit === 'days' ? 'activeDays' : 'active'
      return { text: text(name, { done, total }), tip: tips.join(' ') }
    }
    default: {
      const { no, ret, left } = badge
      // The return is mentioned only together with a number.
      if (no !== undefined) tips.push(ret ? text('tipRanked', { no, ret }) : text('tipRankedNo', { no }))
      if (left) tips.push(text('tipLeft', { count: left }))
      return {
        text: badge.kind === 'rank' ? text('rank', { rank: badge.rank }) : text(badge.kind),
        tip: tips.join(' '),
      }
    }
  }
}

/** While the question is played on this page, its chart is ahead of what the service was last asked. */
function withLiveProgress(badge: OfficialLobbyBadge): OfficialLobbyBadge {
  // Live progress needs an active badge, an official drill, an active view and a current run;
  // otherwise the badge is returned unchanged.
  const { view, kind, bars } = drillViewStore.getState()
  const run = currentDrillRun()
  if (badge.kind !== 'active' || kind !== 'official' || view?.status !== 'active' || !run) return badge
  return { ...badge, progress: drillProgress(view, run, bars) }
}
