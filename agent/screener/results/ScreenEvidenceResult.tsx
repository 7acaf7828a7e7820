import { useState } from 'react'
import type { LocalScreenRecord } from './localScreenRecords.ts'
import { ScreenResultCard } from './ScreenResultCard.tsx'
import { screenViewFromEvidence, type ScreenEvidence } from './screenViews.ts'

/** What an answer has found by conditions. They can be changed here too; the answer's text stays as it is. */
export function ScreenEvidenceResult({ item }: { item: ScreenEvidence }) {
  const [record, setRecord] = useState<LocalScreenRecord>(() => {
    const { spec, specHash, tradeDate } = item.screen
    return { id: item.id, spec, specHash, tradeDate, createdAt: 0, afterTurnId: null }
  })
  return (
    <ScreenResultCard
      record={record}
      result={screenViewFromEvidence(item)}
      onChange={(change) => setRecord({ ...record, ...change })}
    />
  )
}
