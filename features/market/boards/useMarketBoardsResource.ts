import { useResearchResource } from '#features/market/research/useResearchResource.ts'
import { loadBoardsResource } from '#market-data/reference/infoway/loadBoardsResource.ts'
import { boardsResultMeta } from '#market-data/reference/infoway/marketBoards.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

interface MarketBoardsOptions {
  pollMs?: number
  /** How long a copy counts as fresh. */
  lifetimeMs?: number
}

/** Rankings, categories or members, for as long as the key names some. They are read again while the page is visible. */
export function useMarketBoardsResource<Data extends object>(
  resourceKey: string,
  load: (signal: AbortSignal) => Promise<Data>,
  { pollMs = MINUTE_MS, lifetimeMs = pollMs }: MarketBoardsOptions = {},
) {
  const resource = useResearchResource(
    resourceKey,
    resourceKey !== '',
    (signal) => loadBoardsResource(resourceKey, load, { signal, lifetimeMs }),
    { pollMs, delayMs: 0, isPassing: () => true },
  )
  return { ...resource, isStale: boardsResultMeta(resource.data)?.stale === true }
}
