/*
 * Words the state of the day's question for the lobby: a summary line, the place, the gap to the
 * next place, the time left, and the length and progress. The summary collects translated parts
 * and joins them with the shared separator, taking one path for a finished question and another
 * for the remaining phases. Progress is first worked out as numbers and worded afterwards, so the
 * training button's badge can use the same numbers.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { withCurrentAttemptQuestion } from '#features/training/session/attempts.ts'
import type { HubRecord } from '#features/training/session/drillApi.ts'
import type { DrillProgress } from '#features/training/session/drillViewStore.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { formatBoardRankLine, SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import type { DayStanding } from '#features/training-hub/model/dayStanding.ts'
import { numberOrNull } from '#features/training-hub/model/fields.ts'
import { minutesUntilOfficialClose, type OfficialDrillStatus } from './officialStatus.ts'

/** What the page knows of the day's question. A guest has none. */
export type LobbyOfficialState =
  | { phase: 'guest' | 'loading' | 'error' }
  | { phase: 'ready'; status: OfficialDrillStatus }

const MINUTES_PER_HOUR = 60
const text = (name: string) => `drillLobbyUi.official.${name}`

/** One line for all states. With a time, it also says how long the day's question stays open. */
export function formatOfficialSummary(state: LobbyOfficialState, t: Translate, nowMs?: number): string {
  // Guest, loading and error have no status to read, so they get one fixed text, without the
  // closing time.
  if (state.phase !== 'ready') return t(text(SUMMARY_OF_PHASE[state.phase]))
  const { status } = state
  // A running further attempt has the phase "active", so it takes the second path although an
  // earlier result already counts.
  const parts = status.phase === 'finished' ? finishedParts(status, t) : openParts(status, t)
  if (status.practicing) parts.push(t(text('sumPractice')))
  if (nowMs !== undefined) parts.push(formatOfficialClose(nowMs, t))
  return parts.join(SEPARATOR)
}

const SUMMARY_OF_PHASE = { guest: 'sumGuest', loading: 'sumLoading', error: 'sumError' }

function finishedParts(status: OfficialDrillStatus, t: Translate): string[] {
  const { noTrade, attempts, effectiveSeq, equityReturn } = status
  // A number is given only when something was traded and the attempts are known; otherwise the
  // plain "done" tag stands in its place.
  const isNumbered = !noTrade && attempts && effectiveSeq !== null
  return [
    isNumbered ? t(text('rankedAs'), { no: effectiveSeq }) : t(text('tagDone')),
    noTrade ? '' : formatTrainingPercent(equityReturn),
    formatOfficialRank(status, t),
  ].filter(Boolean)
}

/**
 * While active, known progress takes the place of the question's length. A further attempt puts
 * the return that still counts in front, and without progress that return stands alone. In the
 * other phases the length comes first, then the participants if their number is known; zero is
 * shown too.
 */
function openParts({ today, phase, challenging, equityReturn }: OfficialDrillStatus, t: Translate): string[] {
  const progress = officialQuestionProgress(today)
  const done = progress && formatProgress(progress, t)
  const length = formatOfficialQuestionLength(today, t)
  if (phase === 'active') {
    const parts = challenging ? [t(text('challenging'), { ret: formatTrainingPercent(equityReturn) })] : []
    if (done) return [...parts, done]
    return challenging ? parts : [t(text('tagActive')), length]
  }
  const participants = numberOrNull(withCurrentAttemptQuestion(today)['participants'])
  return participants === null ? [length] : [length, t(text('sumPeople'), { count: participants })]
}

/** Empty where there is nothing to say about a place. */
export function formatOfficialRank({ rankState, dayRank, noTrade }: OfficialDrillStatus, t: Translate): string {
  // A place wins over the remark that nothing was traded, so the order of these checks matters.
  if (rankState === 'ranked' && dayRank) return t(text('rankDay'), { rank: dayRank })
  if (noTrade) return t(text('rankNoTrade'))
  return rankState === 'pending' ? t(text('rankPending')) : ''
}

/** How far the next place is. Nothing when the summary is of another moment than the status. */
export function formatGapToNext({ dayRank: rank }: OfficialDrillStatus, standing: DayStanding | null, t: Translate) {
  // The two ranks come from separate reads. If the status says 5 and the standing says 4, the gap
  // would belong to another place, so nothing is shown.
  if (!rank || standing?.rank !== rank) return ''
  const { gapToNext } = standing
  const { parts } = formatBoardRankLine({ rank, gapToNext, gapToPodium: null, leadOverSecond: null }, false, t)
  return parts.join(SEPARATOR)
}

export function formatProgress({ done, total, unit }: DrillProgress, t: Translate): string {
  return t(unit === 'days' ? 'drillUi.arena.activeProgressDays' : 'drillUi.arena.activeProgress', { done, total })
}

export function formatOfficialClose(nowMs: number, t: Translate): string {
  const minutes = minutesUntilOfficialClose(nowMs)
  // 135 minutes become 2 h and 15 m. Below an hour only minutes are told, and the count never
  // falls below 1.
  const [h, m] = [Math.floor(minutes / MINUTES_PER_HOUR), minutes % MINUTES_PER_HOUR]
  return h > 0 ? t(text('remainHm'), { h, m }) : t(text('remainM'), { m })
}

export function formatOfficialQuestionLength(today: HubRecord, t: Translate): string {
  const { questionDays, questionBars } = withCurrentAttemptQuestion(today)
  const days = numberOrNull(questionDays)
  // A length in days is preferred. When it is missing or not positive, the bars are told, with 0
  // for an unknown number.
  if (days !== null && days > 0) return t(text('daysValue'), { days: Math.round(days) })
  return t('miscUi.training.settings.barsValue', { n: numberOrNull(questionBars) ?? 0 })
}

/** How far the running question is, in days where it is counted in days. */
export function officialQuestionProgress(today: HubRecord): DrillProgress | null {
  const days = numberOrNull(withCurrentAttemptQuestion(today)['questionDays'])
  const [doneDays, bars, doneBars] = ['progressDays', 'totalBars', 'progressBars'].map((name) =>
    numberOrNull(today[name]),
  )
  // Needs both the length and the progress in days; if either is missing, the bars are tried
  // instead. The clamp keeps the count within the question: 7 days done of 5 gives 5 of 5.
  if (days !== null && days > 0 && typeof doneDays === 'number') {
    const total = Math.round(days)
    return { done: clamp(Math.round(doneDays), 0, total), total, unit: 'days' }
  }
  // Without a positive total there is no meaningful progress, and callers leave it out on null.
  if (typeof bars !== 'number' || typeof doneBars !== 'number' || bars <= 0) return null
  const total = Math.round(bars)
  return { done: clamp(Math.round(doneBars), 0, total), total, unit: 'bars' }
}
