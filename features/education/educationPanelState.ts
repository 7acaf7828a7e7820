import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface EducationPanelState {
  category: string
  /** The open lesson. */
  expandedId: string | undefined
  search: string
}

const FIRST_STATE: EducationPanelState = { category: 'candlestick', expandedId: undefined, search: '' }

/** Another panel may take this one's place, which then comes back as the user left it. */
let saved = FIRST_STATE
onStartFresh(() => (saved = FIRST_STATE))

export function saveEducationPanelState(state: EducationPanelState): void {
  saved = state
}

export function loadEducationPanelState(): EducationPanelState {
  return saved
}
