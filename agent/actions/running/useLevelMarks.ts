import { use } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { useLevelsOnChart } from '#agent/actions/chart-ops/cards/useAnnotationPresence.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import type { KeyLevelLadderProps } from '#agent/answers/turns/KeyLevelLadder.tsx'
import { checkKeyLevelSources } from '#packages/core/agent/checkKeyLevelSources.ts'
import { ladderLevelsOf } from '#packages/core/agent/ladderLevels.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { ActionRunnerContext } from './ActionRunnerContext.ts'
import { drawnLevels, focusLevelOnChart } from './levelMarks.ts'

type MarkProps = Pick<KeyLevelLadderProps, 'canMark' | 'marked' | 'busy' | 'onMark' | 'onUnmark' | 'onLocate'>

const NO_RUNNER = createStore(() => ({ actionBusy: null }))

/**
 * What a ladder of levels needs for the button that draws them on the chart of the answer. The chart tells whether they
 * are there: another answer may have drawn them, and the user may have cleared them.
 */
export function useLevelMarks(turn: Turn): MarkProps {
  const { runner, disabled = true, levels, showChart } = use(ActionRunnerContext) ?? {}
  const isBusy = useStore(runner?.store ?? NO_RUNNER, ({ actionBusy }) => actionBusy !== null)
  const canMark = levels !== undefined && canMarkLevels(turn)
  const onChart = useLevelsOnChart(turn, canMark ? ladderLevelsOf(turn) : [], drawnLevels(turn))
  if (!canMark) return {}
  const marks = levels.marksOf(turn)
  const hasMarked = marks?.action?.state === 'applied'
  const marked = onChart ?? hasMarked
  return {
    canMark: true,
    marked,
    busy: disabled || isBusy,
    onMark: () => levels.mark(turn),
    onUnmark: marked && hasMarked && actionViewOf(marks).canUndo ? () => levels.unmark(marks) : undefined,
    onLocate: marked ? (level) => focusLevelOnChart(marks ?? turn, level, () => showChart?.()) : undefined,
  }
}

/** Whether the answer's levels have been drawn for it, and not been taken back since. Undefined where they can't be. */
export function useHasMarkedLevels(turn: Turn): boolean | undefined {
  const { levels } = use(ActionRunnerContext) ?? {}
  return levels && canMarkLevels(turn) ? levels.marksOf(turn)?.action?.state === 'applied' : undefined
}

/** The levels of another instrument would stand at meaningless places of this chart. */
function canMarkLevels(turn: Turn): boolean {
  return turn.context !== null && checkKeyLevelSources(turn) !== 'mismatch'
}
