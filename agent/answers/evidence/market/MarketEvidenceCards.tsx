/*
 * Picks the card for each piece of evidence by its kind and keeps the order of the list. The
 * switch also narrows the type, so each card receives just the shape it can draw.
 */
import type { KnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { BoardMoneyFlowEvidenceCard } from './BoardMoneyFlowEvidenceCard.tsx'
import { ChipDistributionEvidenceCard } from './ChipDistributionEvidenceCard.tsx'
import { DailyBriefEvidenceCard } from './DailyBriefEvidenceCard.tsx'
import { DragonTigerEvidenceCard } from './DragonTigerEvidenceCard.tsx'

/** Who trades, at what cost, and what the day's briefs say. */
export function MarketEvidenceCards({ turnId, items }: { turnId: string; items: readonly KnownEvidence[] }) {
  // The evidence id serves as the React key, so ids have to be unique within the list.
  return items.map((item) => {
    switch (item.kind) {
      case 'dragon_tiger':
        return <DragonTigerEvidenceCard key={item.id} turnId={turnId} item={item} />
      case 'chip_distribution':
        return <ChipDistributionEvidenceCard key={item.id} turnId={turnId} item={item} />
      case 'board_money_flow':
        return <BoardMoneyFlowEvidenceCard key={item.id} turnId={turnId} item={item} />
      case 'daily_brief':
        return <DailyBriefEvidenceCard key={item.id} turnId={turnId} item={item} />
      default:
        // Other kinds may be in the list; they take up no place here.
        return null
    }
  })
}
