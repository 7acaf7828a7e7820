// What the user has changed in the cards of review changes that still wait. A reload forgets it.
import { create } from 'zustand'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ReviewOpDraft } from './planReviewOp.ts'

type Drafts = Record<string, readonly ReviewOpDraft[]>

const useDrafts = create<Drafts>()(() => ({}))
const { getState, setState } = useDrafts
onStartFresh(() => setState({}, true))

export function useReviewDrafts({ id }: Pick<AgentAction, 'id'>): readonly ReviewOpDraft[] | undefined {
  return useDrafts((drafts) => drafts[id])
}

/** Undefined for an action whose card nobody has seen. */
export function readReviewDrafts({ id }: AgentAction): readonly ReviewOpDraft[] | undefined {
  return getState()[id]
}

/** The user sees the rows from now on. */
export function openReviewDrafts({ id, reviewChange }: AgentAction): void {
  if (!getState()[id]) setState({ [id]: reviewChange!.ops.map(({ selected }) => ({ selected })) })
}

export function changeReviewDraft({ id }: AgentAction, index: number, change: Partial<ReviewOpDraft>): void {
  const drafts = getState()[id]
  if (drafts) setState({ [id]: drafts.with(index, { ...drafts[index]!, ...change }) })
}

export function dropReviewDrafts({ id }: AgentAction): void {
  const { [id]: _dropped, ...others } = getState()
  setState(others, true)
}
