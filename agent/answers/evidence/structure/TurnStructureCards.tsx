import { use } from 'react'
import { ActionRunnerContext } from '#agent/actions/running/ActionRunnerContext.ts'
import { useLevelMarks } from '#agent/actions/running/useLevelMarks.ts'
import { instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { evidenceAnchorId } from '#agent/answers/evidence/evidenceAnchors.ts'
import { structureItemsOf } from '#agent/registry/chartAgentRegistry.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { StructureCard } from './StructureCard.tsx'

/** The structure analyses of an answer. They belong to its text, not to its sources. */
export function TurnStructureCards({ turn }: { turn: Turn }) {
  // An instrument's name may come later than the answer.
  useInstrumentNames()
  const { canMark, onLocate, ...marks } = useLevelMarks(turn)
  const { alertAtLevel, askFurther, disabled } = use(ActionRunnerContext) ?? {}
  return structureItemsOf(turn).map((item) => {
    // Lines belong on the chart of the question alone.
    const isOfChart = item.instrumentId === turn.context?.instrumentId
    const isMarkable = canMark && isOfChart
    const onAlert = (level: (typeof item.levels)[number], label: string) => {
      alertAtLevel!(turn, { evidenceId: item.id, levelRef: (item.levels as unknown[]).indexOf(level) }, label)
    }
    const name = subjectOf(turn, item.instrumentId)
    return (
      <StructureCard
        key={item.id}
        item={item}
        name={name}
        anchorId={evidenceAnchorId(turn.id, item.id)}
        busy={disabled}
        onAlert={alertAtLevel && isOfChart ? onAlert : undefined}
        {...(askFurther && { onFollowUp: () => askFurther(name) })}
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
