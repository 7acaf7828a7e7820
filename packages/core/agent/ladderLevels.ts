import { isKnownEvidence } from './evidence/analysisEvidence.ts'
import type { KeyLevel, Turn } from './Turn.ts'

/** The levels that the ladder of an answer shows. A structure analysis of the chart has its own in place of the answer's. */
export function ladderLevelsOf({
  analysisEvidence = [],
  answerSections,
  context,
}: Pick<Turn, 'analysisEvidence' | 'answerSections' | 'context'>): KeyLevel[] {
  const structure = analysisEvidence.filter(isKnownEvidence).find((item) => {
    return item.kind === 'structure_analysis' && item.instrumentId === context?.instrumentId
  })
  if (structure?.kind !== 'structure_analysis') return answerSections?.keyLevels ?? []
  const { id, levels } = structure
  return levels.map(({ price, kind, sources }) => ({ price, kind, label: sources.join(' · '), evidenceIds: [id] }))
}
