import { useState } from 'react'

/** A screen of a contest. `publicId` names the player whose screen it is. */
export interface ContestRoute {
  view: 'home' | 'settled' | 'signup' | 'player'
  contestId: string | null
  publicId?: string
}

const HOME: ContestRoute = { view: 'home', contestId: null }

/** The way by which the user came, the current screen last. */
export function useHubRoutes(initial: ContestRoute = HOME) {
  const [stack, setStack] = useState<readonly ContestRoute[]>([initial])
  const route = stack.at(-1)!
  return {
    route,
    stack,
    depth: stack.length,
    canGoBack: stack.length > 1,
    /** Stays with the contest unless told otherwise. */
    go: (
      view: ContestRoute['view'],
      { contestId = route.contestId, publicId }: Partial<Omit<ContestRoute, 'view'>> = {},
    ) => setStack((routes) => [...routes, { view, contestId, ...(publicId !== undefined && { publicId }) }]),
    back: () => setStack((routes) => (routes.length > 1 ? routes.slice(0, -1) : routes)),
    replace: (next: ContestRoute) => setStack((routes) => [...routes.slice(0, -1), next]),
    reset: (next: ContestRoute = HOME) => setStack([next]),
  }
}
