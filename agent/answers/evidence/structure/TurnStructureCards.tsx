import { instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { structureItemsOf } from '#agent/registry/chartAgentRegistry.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { StructureCard } from './StructureCard.tsx'

/** The structure analyses of an answer. They belong to its text, not to its sources. */
export function TurnStructureCards({ turn }: { turn: Turn }) {
  return structureItemsOf(turn).map((item) => (
    <StructureCard
      key={item.id}
      item={item}
      name={subjectOf(turn, item.instrumentId)}
      anchorId={evidenceAnchorId(turn.id, item.id)}
    />
  ))
}

/** What an instrument is called in this answer. */
export function subjectOf({ researchResults }: Turn, instrumentId: string): string {
  const named = researchResults?.find(({ target }) => target.instrumentId === instrumentId && target.name)
  return named?.target.name ?? instrumentNameOf(instrumentId)
}
