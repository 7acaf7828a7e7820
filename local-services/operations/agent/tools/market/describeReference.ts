import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ReferenceEvidence, ReferenceSection } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'

interface Content {
  /** Tells the page what the tables are about, in snake case. */
  topic: string
  title: string
  /** The path or the dataset that they were read from. */
  source: string
  /** The newest day in them. */
  day: Day
  sections: ReferenceSection[]
  /** The moment of a live reading. */
  asOfMs?: number
  scopeNote?: string
  instrumentId?: string
  hasOthersWords?: boolean
}

export function describeReference(content: Content, reading: Reading): ReferenceEvidence {
  const { topic, title, source, day, sections, asOfMs, scopeNote = '', instrumentId, hasOthersWords = false } = content
  return {
    id: reading.newEvidenceId(),
    kind: 'reference',
    source,
    // Finding nothing is a finding. What can't be read is refused.
    quality: 'complete',
    topic,
    title,
    asOf: dateKeyOfDay(day),
    retrievedAt: reading.retrievedAt,
    scopeNote,
    untrustedText: hasOthersWords,
    sections,
    ...(asOfMs !== undefined && { asOfMs }),
    ...(instrumentId !== undefined && { instrumentId }),
  }
}
