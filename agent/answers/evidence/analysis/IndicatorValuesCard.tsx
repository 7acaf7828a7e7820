/*
 * Shows the newest values of an indicator as a table, with one row for each of its lines and a
 * small curve at the end of the row. The newest points of the first line give the column headings,
 * which are shortened as far as their dates allow. Each row then chooses its own number of
 * decimals from the values it shows. Below the table, or below a notice if there are no points at
 * all, stand the source and the time of reading.
 */
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { Sparkline } from '#agent/answers/evidence/cards/curves.tsx'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { commonPriceDecimals, formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { evidenceSourceLabel } from '#agent/registry/answerSections.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { IndicatorValuesEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import type { NameOf } from './AnalysisEvidenceCards.tsx'

const SHOWN_POINTS = 5
/** The newest ones alone fit into a narrow panel. */
const NARROW_POINTS = 2
/**
 * The curve reaches further back than the table, so it can show a course that the few figures do
 * not.
 */
const CURVE_POINTS = 30
/**
 * A lower limit: decimalsOf may return more, but not fewer.
 */
const FEWEST_DECIMALS = 3
/** Of "2024-03-05 10:45". */
const DAY_LENGTH = 10

type Point = IndicatorValuesEvidence['series'][number]['points'][number]

interface IndicatorValuesCardProps {
  turnId: string
  item: IndicatorValuesEvidence
  nameOf: NameOf
}

export function IndicatorValuesCard({ turnId, item, nameOf }: IndicatorValuesCardProps) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { instrumentId = '', indicatorId, params, interval, adjustment, series, source, retrievedAt } = item
  // Parameters that are lists, objects or null are left out, since they have no short form for the
  // title.
  const values = Object.values(params).filter((value) => typeof value !== 'object')
  const title = [
    nameOf(instrumentId),
    values.length > 0 ? `${indicatorId} (${values.join(', ')})` : indicatorId,
    timeframeLabel(interval),
    adjustment && t(`chartAgent.evidence.adjustment.${adjustment}`),
  ]
  // A point has either the time of its bar, which is written out for the interval and instrument,
  // or a date that is used as it stands.
  const timeOf = ({ barMs, date }: Point) => (barMs === undefined ? date : barTimeText(barMs, interval, instrumentId))
  // The headings come from the first line alone, so they fit the other rows only where those end
  // on the same points. The tooltip of each figure tells the time of its own point. Of five
  // columns, the first three are marked as minor.
  const times = series[0]?.points.slice(-SHOWN_POINTS).map(timeOf) ?? []
  const hasValues = series.some(({ points }) => points.length > 0)
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={title.filter(Boolean).join(' · ')}>
      {hasValues ? (
        <EvidenceTable
          columns={[
            { label: t('chartAgent.analysis.line') },
            ...withoutSharedDay(times).map((label, index) => ({
              label,
              numeric: true,
              isMinor: index < times.length - NARROW_POINTS,
            })),
            { label: t('chartAgent.analysis.trend'), isHeadHidden: true },
          ]}
          rows={series.map(({ name, points }) => {
            const shown = points.slice(-SHOWN_POINTS)
            // Counted from the shown values only, so that older points in the curve do not change
            // how the figures are written.
            const decimals = decimalsOf(shown.map(({ value }) => value))
            return [
              name,
              ...shown.map((point, index) => (
                <Tooltip key={index} content={timeOf(point)}>
                  <span>{formatPrice(point.value, decimals)}</span>
                </Tooltip>
              )),
              <Sparkline key="trend" values={points.slice(-CURVE_POINTS).map(({ value }) => value)} />,
            ]
          })}
        />
      ) : (
        <p>{t('chartAgent.analysis.noResult')}</p>
      )}
      <p>
        {t('chartAgent.analysis.serverComputed', {
          source: evidenceSourceLabel(source),
          time: retrievedAt ? readingTimeText(retrievedAt) : '—',
        })}
      </p>
    </MarketEvidenceFrame>
  )
}

/** "03-05" of days, and "10:45" of bars that belong to one day. */
function withoutSharedDay(times: readonly string[]): string[] {
  const days = new Set(times.map((time) => time.slice(0, DAY_LENGTH)))
  // "2024-03-05 10:45" and "2024-03-05 10:50" become "10:45" and "10:50", as the cut also takes
  // the space after the day. If the days differ, only the year goes, which leaves "03-05 10:45". A
  // plain "2024-03-05" has no time to keep and becomes "03-05" even when it is the only day.
  return times.map((time) => (days.size === 1 && time.length > DAY_LENGTH ? time.slice(DAY_LENGTH + 1) : time.slice(5)))
}

/** Of one line. A value that happens to be near zero would ask for more decimals than the others can tell. */
function decimalsOf(values: readonly (number | null)[]): number {
  // A missing value counts as 0, which the filter below drops, so it has no say in the decimals.
  const sizes = values.map((value) => Math.abs(value ?? 0))
  const largest = Math.max(...sizes)
  // For 12.5, 8 and 0.003 the limit is 1.25, so 12.5 and 8 alone decide. If there are no values or
  // only zeros, the filtered list is empty and the lower limit still holds.
  return Math.max(FEWEST_DECIMALS, commonPriceDecimals(sizes.filter((size) => size > 0 && size >= largest / 10)))
}
