// Notices that a board or a league has closed. They bring facts, since the service doesn't know the reader's language.
import { t } from '#app/i18n/i18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { BOARD_PERIODS, type BoardPeriod, type LeagueResult } from '#packages/core/wire/drillHub.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'
import { formatLeagueResult, formatLeagueResultDetail } from './league/leagueText.ts'
import { parseLeagueResults } from './model/leagues.ts'
import { formatPeriodLabel, parsePeriodKey } from './model/periods.ts'
import { openDrillHub } from './useDrillHubStore.ts'

/**
 * A `periodKey` comes only with a `period`, and a league notice has neither.
 */
interface DrillNotice {
  period: BoardPeriod | null
  periodKey: string | null
  league: boolean
}

/** Returns null for a notice about something else. */
export function parseDrillNotice({ relatedType, relatedId, metadata }: AppNotification): DrillNotice | null {
  const kind = lowerText(relatedType)
  if (kind === 'drill_league') return { period: null, periodKey: null, league: true }
  if (kind !== 'drill_board') return null
  // "week:2026-01-05" gives "week" and "2026-01-05". An id of another form leaves both blank
  // instead of failing.
  const [, idPeriod = '', idKey = ''] = /^([a-z]+):(.*)$/.exec(lowerText(relatedId)) ?? []
  // The id's period stands in only where metadata has none at all. A null there is kept, and ends
  // as no period below.
  const { period: named = idPeriod, periodKey } = metadata ?? {}
  const period = named === 'season' ? 'month' : named
  if (!isOneOf(period, BOARD_PERIODS)) return { period: null, periodKey: null, league: false }
  const key = trimmedText(periodKey) || idKey
  // A key that can't be read is dropped but the period stays: "day:soon" still opens the day's
  // board.
  return { period, periodKey: parsePeriodKey(period, key) ? key : null, league: false }
}

export function openDrillNotice(notice: AppNotification): void {
  // Only for notices that parseDrillNotice() knows. Null for another kind would throw here, so
  // callers must check first.
  const { period, periodKey, league } = parseDrillNotice(notice)!
  // The optional parts are spread only when set, so a missing period or key is absent from the
  // request and not passed as null.
  openDrillHub({ tab: 'board', league, ...(period && { period, focusMe: true }), ...(periodKey && { periodKey }) })
}

export function drillNoticeTitle(notice: AppNotification): string {
  const result = leagueResultOf(notice)
  return result ? formatLeagueResult(result, t) : notice.title.trim() || t('shellUi.notification.boardClosed')
}

/** The period, and the user's place in it. */
export function drillNoticeText(notice: AppNotification): string {
  // A league notice whose facts can't be read goes on as a board without a period, and ends with
  // an empty text.
  const result = leagueResultOf(notice)
  if (result) return formatLeagueResultDetail(result, t)
  const { period, periodKey } = parseDrillNotice(notice)!
  const { rank, size } = notice.metadata ?? {}
  const read = period && periodKey ? parsePeriodKey(period, periodKey) : null
  if (!read) return ''
  const week = formatPeriodLabel(read, t)
  // Without both numbers the period stands alone.
  return isFiniteNumber(rank) && isFiniteNumber(size) ? t('drillUi.league.result.detail', { week, rank, size }) : week
}

function leagueResultOf({ relatedType, metadata }: AppNotification): LeagueResult | undefined {
  if (lowerText(relatedType) !== 'drill_league' || !metadata) return undefined
  // Metadata names the week and tier otherwise than a league result does, so they are renamed to
  // fit the shared parser. Without a readable result, [0] is undefined.
  const { periodKey: weekKey, tier: tierAfter, ...facts } = metadata
  return parseLeagueResults([{ ...facts, weekKey, tierAfter }])[0]
}
