import { isFilledText } from '#packages/core/records/guards.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { RESEARCH_EVIDENCE_FIELDS } from './evidenceChecks.ts'
import type { Turn } from './Turn.ts'

/**
 * Tells whether the key levels of an answer rest on evidence about its own instrument: "mismatch" as soon as one cites
 * another's, "unknown" when one cites nothing that names an instrument.
 */
export function checkKeyLevelSources(turn: Turn): 'match' | 'mismatch' | 'unknown' {
  const instrumentId = turn.context?.instrumentId
  const levels = listOf(turn.answerSections?.keyLevels) as { evidenceIds?: unknown }[]
  if (!instrumentId || levels.length === 0) return 'unknown'
  const instruments = collectEvidenceInstruments(turn)
  const cited = levels.map(({ evidenceIds }) =>
    listOf(evidenceIds).flatMap((id) => instruments.get(id as string) ?? []),
  )
  if (cited.flat().some((other) => other !== instrumentId)) return 'mismatch'
  return cited.every((own) => own.length > 0) ? 'match' : 'unknown'
}

/** The instrument of each piece of evidence, by its id. Null where none is named, or several are. */
export function collectEvidenceInstruments(turn: Turn): Map<string, string | null> {
  const { evidence, evidenceSet, researchResults, analysisEvidence, webEvidence } = turn
  const instruments = new Map<string, string | null>()
  const ofResearch = listOf(researchResults).flatMap((result) =>
    RESEARCH_EVIDENCE_FIELDS.map((field) => fieldsOf(result)[field]),
  )
  for (const item of [evidence, ...listOf(evidenceSet), ...ofResearch, ...listOf(analysisEvidence)]) {
    const { id, instrumentId } = fieldsOf(item)
    if (!isFilledText(id)) continue
    const own = isFilledText(instrumentId) ? instrumentId : null
    instruments.set(id, instruments.has(id) && instruments.get(id) !== own ? null : own)
  }
  for (const item of listOf(webEvidence)) {
    const { id } = fieldsOf(item)
    if (isFilledText(id) && !instruments.has(id)) instruments.set(id, null)
  }
  return instruments
}
