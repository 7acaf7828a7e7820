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
const CURVE_POINTS = 30
const FEWEST_DECIMALS = 3

interface IndicatorValuesCardProps {
  turnId: string
  item: IndicatorValuesEvidence
  nameOf: NameOf
}

export function IndicatorValuesCard({ turnId, item, nameOf }: IndicatorValuesCardProps) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { instrumentId = '', indicatorId, params, interval, adjustment, series, source, retrievedAt } = item
  const values = Object.values(params).filter((value) => typeof value !== 'object')
  const title = [
    nameOf(instrumentId),
    values.length > 0 ? `${indicatorId} (${values.join(', ')})` : indicatorId,
    timeframeLabel(interval),
    adjustment && t(`chartAgent.evidence.adjustment.${adjustment}`),
  ]
  const dates = series[0]?.points.slice(-SHOWN_POINTS).map(({ date }) => date) ?? []
  const hasValues = series.some(({ points }) => points.length > 0)
  return (
    <MarketEvidenceFrame turnId={turnId} item={item} title={title.filter(Boolean).join(' · ')}>
      {hasValues ? (
        <EvidenceTable
          columns={[
            { label: t('chartAgent.analysis.line') },
            ...dates.map((date, index) => ({
              label: date.replace(/^\d{4}-/, ''),
              numeric: true,
              isMinor: index < dates.length - NARROW_POINTS,
            })),
            { label: t('chartAgent.analysis.trend'), isHeadHidden: true },
          ]}
          rows={series.map(({ name, points }) => {
            const shown = points.slice(-SHOWN_POINTS)
            const decimals = decimalsOf(shown.map(({ value }) => value))
            return [
              name,
              ...shown.map(({ date, value }, index) => (
                <Tooltip key={index} content={date}>
                  <span>{formatPrice(value, decimals)}</span>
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

/** Of one line. A value that happens to be near zero would ask for more decimals than the others can tell. */
function decimalsOf(values: readonly (number | null)[]): number {
  const sizes = values.map((value) => Math.abs(value ?? 0))
  const largest = Math.max(...sizes)
  return Math.max(FEWEST_DECIMALS, commonPriceDecimals(sizes.filter((size) => size > 0 && size >= largest / 10)))
}
