// The kinds of evidence whose cards join by their name. The others have a place of their own among the cards.
import { BacktestEvidenceCard } from '#agent/answers/evidence/backtest/BacktestEvidenceCard.tsx'
import { MicrostructureEvidenceCard } from '#agent/answers/evidence/market/MicrostructureEvidenceCard.tsx'
import { RealtimeQuoteEvidenceCard } from '#agent/answers/evidence/reference/RealtimeQuoteEvidenceCard.tsx'
import { ReferenceEvidenceCard } from '#agent/answers/evidence/reference/ReferenceEvidenceCard.tsx'
import { registerEvidenceRenderer } from '#agent/registry/chartAgentRegistry.ts'

registerEvidenceRenderer('reference', ReferenceEvidenceCard)
registerEvidenceRenderer('realtime_quote', RealtimeQuoteEvidenceCard)
registerEvidenceRenderer('market_microstructure', MicrostructureEvidenceCard)
registerEvidenceRenderer('strategy_backtest', BacktestEvidenceCard)
// A structure analysis stands in the answer itself.
registerEvidenceRenderer('structure_analysis', () => null)
