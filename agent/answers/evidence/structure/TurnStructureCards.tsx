import { useLevelMarks } from '#agent/actions/running/useLevelMarks.ts'
import { instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { structureItemsOf } from '#agent/registry/chartAgentRegistry.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { StructureCard } from './StructureCard.tsx'

/** The structure analyses of an answer. They belong to its text, not to its sources. */
export function TurnStructureCards({ turn }: { turn: Turn }) {
  const { canMark, onLocate, ...marks } = useLevelMarks(turn)
  return structureItemsOf(turn).map((item) => {
    // Lines belong on the chart of the question alone.
    const isMarkable = canMark && item.instrumentId === turn.context?.instrumentId
    return (
      <StructureCard
        key={item.id}
        item={item}
        name={subjectOf(turn, item.instrumentId)}
        anchorId={evidenceAnchorId(turn.id, item.id)}
        {...(isMarkable && { ...marks, onLocate })}
      />
    )
  })
}

/** What an instrument is called in this answer. */
export function subjectOf({ researchResults }: Turn, instrumentId: string): string {
  const named = researchResults?.find(({ target }) => target.instrumentId === instrumentId && target.name)
  return named?.target.name ?? instrumentNameOf(instrumentId)
}
