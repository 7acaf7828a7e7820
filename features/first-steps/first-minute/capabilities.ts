import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import type { PageEvents } from '#services/events/pageEvents.ts'
import type { GuideTarget } from '#features/first-steps/guide/guideGeometry.ts'

/** The events that can be emitted without a payload. */
type PlainEvent = { [Key in keyof PageEvents]: undefined extends PageEvents[Key] ? Key : never }[keyof PageEvents]

export interface Capability {
  /** Its texts are "shellUi.firstMinute.capabilities.<id>.*". */
  id: string
  /** The control that leads there by the usual way. */
  target: GuideTarget
  /** An event of `workbench/places/actions.ts`, which does the same. */
  event: PlainEvent
  /** It does something at once, where the others only show a place. */
  actsAtOnce?: true
}

/** What the workbench offers, for somebody who has taken the tour. The first row is open when the map opens. */
export const CAPABILITIES: readonly Capability[] = [
  { id: 'watch', target: '[data-row="watchlist"]', event: 'add-watchlist' },
  { id: 'market', target: 'market-tab', event: 'view-market' },
  ...(hasEditionFeature('dragon-tiger')
    ? [{ id: 'lists', target: 'auction-tab', event: 'view-dragon-list' } as const]
    : []),
  { id: 'alerts', target: 'alerts-tab', event: 'open-alert-create' },
  { id: 'replay', target: 'replay-btn', event: 'open-replay', actsAtOnce: true },
  { id: 'scripts', target: 'template-btn', event: 'open-script-gallery' },
  { id: 'review', target: 'review-workspace-btn', event: 'open-review-workspace' },
]
