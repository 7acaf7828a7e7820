import { use } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { KeyLevelLadderProps } from '#agent/answers/turns/KeyLevelLadder.tsx'
import { checkKeyLevelSources } from '#packages/core/agent/checkKeyLevelSources.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { ActionRunnerContext } from './ActionRunnerContext.ts'
import { focusLevelOnChart } from './levelMarks.ts'

type MarkProps = Pick<KeyLevelLadderProps, 'canMark' | 'marked' | 'busy' | 'onMark' | 'onUnmark' | 'onLocate'>

const NO_RUNNER = createStore(() => ({ actionBusy: null }))

/** What a ladder of levels needs for the button that draws them on the chart of the answer. */
export function useLevelMarks(turn: Turn): MarkProps {
  const { runner, disabled = true, levels, showChart } = use(ActionRunnerContext) ?? {}
  const isBusy = useStore(runner?.store ?? NO_RUNNER, ({ actionBusy }) => actionBusy !== null)
  // The levels of another instrument would stand at meaningless places of this chart.
  if (!levels || !turn.context || checkKeyLevelSources(turn) === 'mismatch') return {}
  const marks = levels.marksOf(turn)
  const marked = marks?.action?.state === 'applied'
  const toggle = () => levels.toggle(turn)
  return {
    canMark: true,
    marked,
    busy: disabled || isBusy,
    onMark: toggle,
    onUnmark: toggle,
    onLocate: marked ? (level) => focusLevelOnChart(marks, level, () => showChart?.()) : undefined,
  }
}
