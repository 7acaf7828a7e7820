/*
 * Draws the evidence that an answer rests on as a group of cards. TurnAnalysisEvidence takes the
 * items out of a turn, and AnalysisEvidenceCards deals them out: indicator values and comparisons
 * first, then one card of timeframes for each instrument, then the market cards, then the kinds
 * that are drawn through the registry. Importing registerEvidenceCards fills that registry as a
 * side effect, so the import has to stay although nothing is taken from it. The cited ids reach
 * the cards through the CitedEvidence context.
 */
import { MarketEvidenceCards } from '#agent/answers/evidence/market/MarketEvidenceCards.tsx'
import { CitedEvidence } from '#agent/answers/evidence/cards/CitedEvidence.ts'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { subjectOf } from '#agent/answers/evidence/structure/TurnStructureCards.tsx'
import { analysisEvidenceOf, chartAgentRegistry } from '#agent/registry/chartAgentRegistry.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { TimeframeSummaryEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import './registerEvidenceCards.ts'
import { IndicatorValuesCard } from './IndicatorValuesCard.tsx'
import { MultiTimeframeCard } from './MultiTimeframeCard.tsx'
import { SymbolComparisonCard } from './SymbolComparisonCard.tsx'

export type NameOf = (instrumentId: string) => string

interface AnalysisEvidenceCardsProps {
  turnId: string
  items: readonly KnownEvidence[]
  citedIds?: readonly string[]
  nameOf: NameOf
}

/** What the agent has worked out and read for an answer, beside the bars themselves. */
export function AnalysisEvidenceCards({ turnId, items, citedIds = [], nameOf }: AnalysisEvidenceCardsProps) {
  const { t } = useI18n()
  if (items.length === 0) return null
  // Summaries of the same instrument share a card. For the instruments A, B, A there are two
  // cards, A's with two lines, in the order in which the instruments first appear. Items without
  // an instrument share the empty key.
  const timeframes = new Map<string, TimeframeSummaryEvidence[]>()
  for (const item of items) {
    if (item.kind !== 'multi_timeframe_summary') continue
    const { instrumentId = '' } = item
    timeframes.set(instrumentId, [...(timeframes.get(instrumentId) ?? []), item])
  }
  // Holds the same objects as items, because the filter below tells them apart by identity and not
  // by id.
  const folded = foldedScreens(items, citedIds)
  const cardOf = (item: KnownEvidence) => {
    // A kind without a renderer gives undefined and draws nothing here. A kind that has its own
    // place above must therefore stay out of the registry, or it would appear twice.
    const Card = chartAgentRegistry.evidenceRenderers.get(item.kind)
    return Card && <Card key={item.id} turnId={turnId} item={item} />
  }
  return (
    <CitedEvidence value={citedIds}>
      <div role="group" aria-label={t('chartAgent.analysis.aria')}>
        {items.map((item) => {
          if (item.kind === 'indicator_values')
            return <IndicatorValuesCard key={item.id} {...{ turnId, item, nameOf }} />
          return item.kind === 'symbol_comparison' && <SymbolComparisonCard key={item.id} {...{ turnId, item }} />
        })}
        {[...timeframes].map(([instrumentId, own]) => (
          <MultiTimeframeCard key={instrumentId} turnId={turnId} items={own} nameOf={nameOf} />
        ))}
        <MarketEvidenceCards turnId={turnId} items={items} />
        {items.filter((item) => !folded.includes(item)).map(cardOf)}
        {folded.length > 0 && (
          <FoldSection label={t('chartAgentScreen.card.folded', { count: folded.length })}>
            {folded.map(cardOf)}
          </FoldSection>
        )}
      </div>
    </CitedEvidence>
  )
}

/** A model may search stocks several times until it has what it tells: what it cites, or else the last result. */
function foldedScreens(items: readonly KnownEvidence[], citedIds: readonly string[]): KnownEvidence[] {
  const screens = items.filter((item) => item.kind === 'reference' && item.screen)
  const cited = screens.filter(({ id }) => citedIds.includes(id))
  // Of three searches without a citation, the first two are folded and the third is shown. If only
  // the first is cited, the second and third are folded. Without searches, slice gives an empty
  // list and nothing folds.
  const shown = cited.length > 0 ? cited : screens.slice(-1)
  return screens.filter((item) => !shown.includes(item))
}

/** The cards in the fold of an answer's sources. */
export function TurnAnalysisEvidence({ turn, citedIds }: { turn: Turn; citedIds: readonly string[] }) {
  // An instrument's name may come later than the answer.
  useInstrumentNames()
  return (
    <AnalysisEvidenceCards
      turnId={turn.id}
      items={analysisEvidenceOf(turn)}
      citedIds={citedIds}
      nameOf={(instrumentId) => subjectOf(turn, instrumentId)}
    />
  )
}
