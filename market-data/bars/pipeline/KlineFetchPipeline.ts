import type { SeriesCaches } from '#market-data/bars/cache/SeriesCaches.ts'
import { CooldownGate } from '#market-data/bars/CooldownGate.ts'
import type { RequestThrottler } from '#market-data/bars/RequestThrottler.ts'
import type { Series } from '#market-data/bars/Series.ts'
import { fetchEarlier, type EarlierCandlesResult, type EarlierRead } from './fetchEarlier.ts'
import { FirstPageRead, type FirstPageOptions, type FirstPageResult, type PipelineParts } from './FirstPageRead.ts'
import type { KlineBackgroundUpdater } from './KlineBackgroundUpdater.ts'

const FORCED_REFRESH_COOLDOWN_MS = 30_000
const MAX_FORCED_SERIES = 500

/**
 * Decides for each read where its bars come from: the memory, the database, the network, or a local copy when the
 * network fails. It holds what all reads share; the steps of a read are in `FirstPageRead.ts` and `fetchEarlier.ts`.
 */
export class KlineFetchPipeline implements PipelineParts {
  readonly forcedRefreshes = new CooldownGate(FORCED_REFRESH_COOLDOWN_MS, MAX_FORCED_SERIES)

  constructor(
    readonly caches: SeriesCaches,
    readonly throttler: RequestThrottler,
    readonly updater: KlineBackgroundUpdater,
    readonly lifetime: AbortSignal,
  ) {}

  fetchWithMeta(series: Series, options: FirstPageOptions): Promise<FirstPageResult> {
    return new FirstPageRead(this, series, options).run()
  }

  fetchEarlier(read: EarlierRead): Promise<EarlierCandlesResult> {
    return fetchEarlier(this, read)
  }
}
