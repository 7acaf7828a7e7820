import { eventBus } from '#services/events/pageEvents.ts'

export type FirstRunAction =
  | 'pick-stock'
  | 'add-watchlist'
  | 'view-market'
  | 'try-ai'
  | 'draw-trendline'
  | 'add-indicator'
  | 'create-alert'
  | 'try-multiscreen'
  | 'use-replay'
  | 'open-review-workspace'
  | 'open-orderflow'
  | 'view-dragon-list'
  | 'view-education'
  | 'try-invert-scale'
  | 'try-reverse'
  | 'run-template'
  | 'try-advanced-indicator'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The user has done something that the list of first steps may tick off. */
    'workspace:first-run-action': { action: FirstRunAction }
    /** An answer of the agent has come up in the conversation that the user sees. */
    'onboarding:agent-read-shown': undefined
    /** The user has picked an instrument for a chart, which may be the one that it showed already. */
    'workspace:symbol-opened': { chartIndex: number }
    /** The cloud's values are in storage. A store that is kept by hand reads its keys again. */
    'workspace:cloud-pulled': undefined
    /** The signed-in user's stores are loaded and have been brought up to date. */
    'auth:user-stores-ready': { namespace: string; timestamp: number }
  }
}

export function recordFirstRunAction(action: FirstRunAction): void {
  eventBus.emit('workspace:first-run-action', { action })
}
