/*
 * Shows one column per board period with the player's rank, return and a short line below.
 * RankCard matches each period to its result, reasonOf decides whether a missing rank is
 * explained, and RankCardColumn draws the outcome. With onSelect the columns are buttons and the
 * section gains an info text; without it they are plain blocks.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { BOARD_PERIODS, type BoardPeriod, type OfficialPeriodResult } from '#packages/core/wire/drillHub.ts'
import type { DrillUserPage, UnrankedReason } from '#features/training-hub/model/hubModel.ts'
import { HubSection } from './HubSection.tsx'
import { elapsedText, periodStatsText, periodTabText, unrankedReasonText } from './hubTexts.ts'
import { Rate } from './Rate.tsx'

interface RankCardProps {
  page: Pick<DrillUserPage, 'official' | 'isSelf' | 'joinBoard'>
  /** The period whose board is shown beside the card. */
  active?: BoardPeriod | undefined
  onSelect?: ((period: BoardPeriod) => void) | undefined
}

/** A player's place on each board of now. */
export function RankCard({ page, active, onSelect }: RankCardProps) {
  const { t } = useI18n()
  return (
    <HubSection
      title={t('drillUi.rank.title')}
      {...(onSelect && { info: { text: t('drillUi.rank.info'), label: t('drillUi.rank.infoAria') } })}
    >
      <div className="rank-card">
        {BOARD_PERIODS.map((period) => {
          // The columns follow BOARD_PERIODS, not the data, so a period without a result still
          // gets its column.
          const result = page.official.periods.find((known) => known.period === period)
          const column = <RankCardColumn period={period} result={result} reason={reasonOf(page, result)} />
          // Undefined leaves the attribute out. React would write false as data-active="false",
          // which a bare attribute selector still matches.
          const state = { 'data-active': period === active || undefined }
          return onSelect ? (
            <button key={period} type="button" {...state} onClick={() => onSelect(period)}>
              {column}
            </button>
          ) : (
            <div key={period} {...state}>
              {column}
            </div>
          )
        })}
      </div>
    </HubSection>
  )
}

/** Somebody who has left the boards should know why no place shows. Others only see that there is none. */
function reasonOf({ isSelf, joinBoard }: RankCardProps['page'], result?: OfficialPeriodResult): UnrankedReason | null {
  if (result?.rank || !isSelf) return null
  // Having left the boards outranks any reason in the result, and gives 'off' even when there is
  // no result.
  return joinBoard ? (result?.excludedReason ?? null) : 'off'
}

interface ColumnProps {
  period: BoardPeriod
  result: OfficialPeriodResult | undefined
  reason: UnrankedReason | null
}

function RankCardColumn({ period, result, reason }: ColumnProps) {
  const { t } = useI18n()
  // The empty object lets the fields be undefined when the period has no result.
  const { rank, stats, days, durationMs } = result ?? {}
  // A reason takes the place of the usual line. Otherwise the day shows the time spent and longer
  // periods the number of days, and zero or a missing value leaves the line empty.
  const foot = reason
    ? unrankedReasonText(reason, t)
    : period === 'day'
      ? durationMs
        ? elapsedText(durationMs, t)
        : ''
      : days
        ? t('drillUi.rank.days', { count: days })
        : ''
  return (
    <>
      <small>{periodTabText(period, t)}</small>
      <strong data-rank={rank ?? undefined}>
        {rank ? t('drillUi.rank.rankN', { n: rank }) : t('drillUi.rank.none')}
      </strong>
      {result && <Rate rate={result.equityReturn} />}
      <small title={stats ? periodStatsText(stats, t) : undefined}>{foot}</small>
    </>
  )
}
