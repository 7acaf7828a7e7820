/*
 * Turns figures of the boards and records into short translated texts: reasons for having no rank,
 * period names, times, trade statistics and the line about a place. A value that is absent gives a
 * placeholder or drops out of the line, so callers needn't check for it first. Parts of one line
 * are joined by `SEPARATOR`.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { HOUR_MS, MINUTE_MS, SECOND_MS, twoDigits } from '#packages/core/markets/zones/days.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import type { BoardPeriod, PeriodTradeStats } from '#packages/core/wire/drillHub.ts'
import type { BoardMe, UnrankedReason } from '#features/training-hub/model/hubModel.ts'

export const SEPARATOR = ' · '

/**
 * The `Record` type makes a new reason fail to compile until it has a text here.
 */
const REASON_KEYS: Record<UnrankedReason, string> = {
  no_name: 'drillUi.rank.reasonNoName',
  off: 'drillUi.rank.reasonOff',
  no_trade: 'drillLobbyUi.official.rankNoTrade',
  drawdown: 'drillUi.rank.reasonDrawdown',
  none: 'drillUi.rank.reasonNone',
}

export function unrankedReasonText(reason: UnrankedReason, t: Translate): string {
  return t(REASON_KEYS[reason])
}

export function periodTabText(period: BoardPeriod, t: Translate): string {
  return t(`drillUi.board.tab.${period}`)
}

/** "8m 05s", and from an hour on "1h 04m". */
export function elapsedText(durationMs: number | null, t: Translate): string {
  // Zero counts as missing too, so "0m 00s" never comes from a duration of 0.
  if (!durationMs || durationMs < 0) return MISSING_NUMBER
  // Each part is rounded down: 3,599,999 ms stays "59m 59s" and doesn't turn into an hour.
  const [h, m, s] = [
    Math.floor(durationMs / HOUR_MS),
    Math.floor((durationMs % HOUR_MS) / MINUTE_MS),
    Math.floor((durationMs % MINUTE_MS) / SECOND_MS),
  ]
  return h > 0 ? t('drillUi.elapsed.hm', { h, m: twoDigits(m) }) : t('drillUi.elapsed.ms', { m, s: twoDigits(s) })
}

export function periodStatsText({ trades, avgTradeReturn, maxDrawdown }: PeriodTradeStats, t: Translate): string {
  return [
    t('drillUi.records.trades', { count: trades }),
    t('drillUi.perf.avgTradeShort', { ret: formatTrainingPercent(avgTradeReturn) }),
    t('drillUi.perf.drawdownShort', { ret: formatTrainingPercent(maxDrawdown, 2, false) }),
  ].join(SEPARATOR)
}

/** What is missing between two results. Empty where nothing can be said. */
function gapText(gap: number | null): string {
  return gap === null || gap < 0 ? '' : formatTrainingPercent(gap, 2, false)
}

/**
 * Compares the texts, not the numbers, so a gap too small to show counts as zero. A gap of 0.00001
 * is 0.001%, which reads "0.00%", and "0.00% behind" would tell nothing.
 */
const isZeroGap = (gap: number | null) => gap !== null && gapText(gap) === formatTrainingPercent(0)

/** A place, and how far the next ones are. A result that can still change is "for now". */
export function formatBoardRankLine(
  {
    rank,
    gapToNext,
    gapToPodium,
    leadOverSecond,
  }: Pick<BoardMe, 'gapToNext' | 'gapToPodium' | 'leadOverSecond'> & { rank: number },
  final: boolean,
  t: Translate,
): { headline: string; parts: string[]; text: string } {
  const text = (name: string, values: Record<string, string | number>) => t(`drillUi.board.headline.${name}`, values)
  const headline = text(final ? 'finalRank' : 'liveRank', { rank })
  const parts: string[] = []
  // The first place has nobody ahead, so it tells its lead over the second. A lead that is unknown
  // or reads as zero is left out.
  if (rank <= 1) {
    const gap = gapText(leadOverSecond)
    if (gap && !isZeroGap(leadOverSecond)) parts.push(text('leadSecond', { rank: 2, gap }))
  } else {
    const gap = gapText(gapToNext)
    // The tie has to be checked first: a gap of zero also gives a text, "0.00%", and would
    // otherwise pass as a distance.
    if (isZeroGap(gapToNext)) parts.push(text('tied', { rank: rank - 1 }))
    else if (gap) parts.push(text('behindNext', { rank: rank - 1, gap }))
    const podium = gapText(gapToPodium)
    // From the fourth place on the podium is still ahead. The fifth with gaps of 0.01 and 0.035
    // reads "1.00% behind #4 · 3.50% behind the podium".
    if (rank > 3 && podium && !isZeroGap(gapToPodium)) parts.push(text('behindPodium', { gap: podium }))
  }
  return { headline, parts, text: [headline, ...parts].join(SEPARATOR) }
}
