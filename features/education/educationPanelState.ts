import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface EducationPanelState {
  category: string
  /** The open lesson. */
  expandedId: string | undefined
  search: string
}

/** A question about a lesson may lead away from the panel, which then comes back as it was. */
let saved: EducationPanelState | undefined
onStartFresh(() => (saved = undefined))

export function saveEducationPanelState(state: EducationPanelState): void {
  saved = state
}

export function loadEducationPanelState(): EducationPanelState {
  return { category: 'candlestick', expandedId: undefined, search: '', ...saved }
}
