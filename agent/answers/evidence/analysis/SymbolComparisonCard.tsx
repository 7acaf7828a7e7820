/*
 * Compares instruments over one period in a table of return, volatility and relative strength,
 * with a mark on the one that serves as the benchmark. The benchmark also supplies the time zone
 * in which both ends of the period become dates for the title. Names come from the symbols of the
 * evidence, while the figures come from its rows, and the instrument id joins the two.
 */
import { EvidenceTable } from '#agent/answers/evidence/cards/EvidenceTable.tsx'
import { formatPct, formatPrice, toned } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { MarketEvidenceFrame } from '#agent/answers/evidence/cards/MarketEvidenceFrame.tsx'
import { agentDateText, chartDayZone } from '#agent/asking/data/agentTimes.ts'
import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ComparisonEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

export function SymbolComparisonCard({ turnId, item }: { turnId: string; item: ComparisonEvidence }) {
  const { t } = useI18n()
  const { symbols, rows, period, scopeNote } = item
  // Without a stated benchmark the first row takes its place, so the order of the rows matters
  // then. With no rows either it stays undefined.
  const benchmarkId = item.benchmarkInstrumentId ?? rows[0]?.instrumentId
  // Name and symbol are joined with a space, or the one that exists stands alone. An instrument
  // with neither, or one that symbols does not list, is shown by its id.
  const nameOf = (instrumentId: string) => {
    const symbol = symbols.find((one) => one.instrumentId === instrumentId)
    return [symbol?.name, symbol?.displaySymbol].filter(Boolean).join(' ') || instrumentId
  }
  // Both are the times that the chart gives to the daily bars.
  const dayOf = (timeMs: number) => agentDateText(timeMs, chartDayZone(benchmarkId ?? ''))
  // Without a period this is undefined, and the title gets the empty sign at both ends.
  const span = period && { from: dayOf(period.fromMs), to: dayOf(period.toMs) }
  return (
    <MarketEvidenceFrame
      turnId={turnId}
      item={item}
      title={t('chartAgent.analysis.comparison', span ?? { from: EMPTY_VALUE, to: EMPTY_VALUE })}
    >
      <EvidenceTable
        columns={[
          { label: t('chartAgent.analysis.symbol') },
          ...['periodReturn', 'volatility', 'relativeStrength'].map((key) => ({
            label: t(`chartAgent.analysis.${key}`),
            numeric: true,
          })),
        ]}
        rows={rows.map(({ instrumentId, returnPct, volatilityPct, relativeStrength }) => [
          <>
            {nameOf(instrumentId)} {instrumentId === benchmarkId && <small>{t('chartAgent.analysis.benchmark')}</small>}
          </>,
          toned(formatPct(returnPct, true), returnPct),
          formatPct(volatilityPct),
          isFiniteNumber(relativeStrength) ? `${formatPrice(relativeStrength, 2)}×` : EMPTY_VALUE,
        ])}
      />
      {scopeNote && <p>{scopeNote}</p>}
    </MarketEvidenceFrame>
  )
}
