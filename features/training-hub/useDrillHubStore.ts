import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { BoardPeriod } from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

/** What the hub opens with. */
export interface DrillHubRequest {
  tab?: 'mine' | 'board' | 'contest'
  /** A player's page, which lies on top. */
  userId?: string
  /** The board, of now unless a key names another period. */
  period?: string
  periodKey?: string
  /** Brings the user's own row into view. */
  focusMe?: boolean
  league?: boolean
  /** A finished question, which lies on top. */
  review?: string
  contestId?: string
  contestPlayerId?: string
}

export interface BoardTarget {
  tab: BoardPeriod | 'league'
  /** Null for the period of now. */
  periodKey: string | null
  /** Brings the user's own row into view. */
  focusMe: boolean
}

/** Where the user is in the hub. */
export interface HubPlace {
  tab: 'mine' | 'board'
  target: BoardTarget
  /** What lies on top of the tabs. The one below keeps its place. */
  layers: readonly HubLayer[]
}

export type HubLayer = { kind: 'user'; userId: string } | { kind: 'review'; sessionId: string }

interface DrillHubState {
  hubOpen: boolean
  hubRequest: DrillHubRequest
  /** It outlasts a sign-in, which shows the hub anew. Null until the user has gone anywhere. */
  hubPlace: HubPlace | null
  /** Rises with every request, so that the same one can be made again. */
  hubNonce: number
  /** The finished question whose poster is open. */
  posterSessionId: string | null
}

/** Whether the training hub is open. While it is, the lobby is hidden and no drill plays on. */
export const useDrillHubStore = create<DrillHubState>(() => ({
  hubOpen: false,
  hubRequest: {},
  hubPlace: null,
  hubNonce: 0,
  posterSessionId: null,
}))

const closeAll = () => useDrillHubStore.setState({ hubOpen: false, posterSessionId: null })
onStartFresh(closeAll)
// What is open belongs to one account. Somebody who signs in goes on where they were.
useAuthStore.subscribe(({ user }, before) => before.user && user?.id !== before.user.id && closeAll())

export function openDrillHub(hubRequest: DrillHubRequest): void {
  useDrillHubStore.setState(({ hubNonce }) => ({ hubOpen: true, hubRequest, hubPlace: null, hubNonce: hubNonce + 1 }))
}

export function closeDrillHub(): void {
  useDrillHubStore.setState({ hubOpen: false })
}

export function openDrillPosterDialog(posterSessionId: string): void {
  useDrillHubStore.setState({ posterSessionId })
}

export function closeDrillPoster(): void {
  useDrillHubStore.setState({ posterSessionId: null })
}
