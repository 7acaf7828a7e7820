/*
 * Shows the cost distribution of one instrument as a grid of summary figures and, if there are
 * bands, a table of price ranges with their share. All figures are formatted before rendering, and
 * one range helper serves both the grid and the table. The instrument code leads the title only
 * when the item has an id.
 */
import { instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { formatPct, formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ChipEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'

const MOST_BANDS = 20

/** What the holders of a stock have paid for it. */
export function ChipDistributionEvidenceCard({ turnId, item }: { turnId: string; item: ChipEvidence }) {
  const { t } = useI18n()
  const { instrumentId, tradeDate: date, cost5, cost15, cost50, cost85, cost95, hisLow, hisHigh } = item
  const range = (low: number | null, high: number | null) => `${formatPrice(low)} – ${formatPrice(high)}`
  // Each key is also the last part of a translation key, and the order here is the order of the
  // grid. The ranges run between percentiles: 85 - 15 gives the 70% range, 95 - 5 the 90% range.
  const figures = {
    winnerRate: formatPct(item.winnerRatePct),
    avgCost: formatPrice(item.weightAvgCost),
    median: formatPrice(cost50),
    range70: range(cost15, cost85),
    range90: range(cost5, cost95),
    history: range(hisLow, hisHigh),
  }
  const text = (key: string) => t(`chartAgent.marketEvidence.chip.${key}`)
  // The cut comes before the reversal. Of 25 bands the first 20 are kept and band 20 heads the
  // table; reversing first would keep bands 25 to 6 instead.
  const bands = item.bands.slice(0, MOST_BANDS).toReversed()
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={item}
      title={[instrumentId && instrumentCodeOf(instrumentId), t('chartAgent.marketEvidence.chip.title', { date })]
        .filter(Boolean)
        .join(' · ')}
    >
      <AnswerMetricGridView
        items={Object.entries(figures).map(([key, figure]) => ({ label: text(key), cell: { text: figure } }))}
      />
      {bands.length > 0 && (
        <EvidenceTable
          columns={[{ label: text('price') }, { label: text('share'), numeric: true }]}
          rows={bands.map(({ priceLow, priceHigh, percent }) => [range(priceLow, priceHigh), formatPct(percent)])}
        />
      )}
    </MarketEvidenceFrame>
  )
}
