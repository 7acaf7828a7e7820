import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const LOCAL_OPERATIONS = 'http://127.0.0.1:8030'
const LOCAL_DATA = 'http://127.0.0.1:8020'

interface Run {
  environment: Record<string, string | undefined>
  packaged: boolean
  isDevelopment: boolean
}

/**
 * Where the services are. Each call reads the environment anew. A run from the sources looks for them on this machine, an
 * installed program at the edition's own address.
 */
export function resolveOperationsBaseUrl({ environment, packaged }: Run): string {
  const isProduction = packaged || environment['NODE_ENV'] === 'production'
  const fallback = isProduction
    ? trimmedText(environment['KS_DEFAULT_OPERATIONS_URL']) || DESKTOP_EDITION.apiOrigin
    : trimmedText(environment['KS_DEV_OPERATIONS_URL']) || LOCAL_OPERATIONS
  return withoutSlashes(trimmedText(environment['OPERATIONS_API_URL']) || fallback)
}

/** An installed program has both services at one address. */
export function resolveDataMarketUrl(run: Run): string {
  const named = trimmedText(run.environment['KS_DATA_MARKET_URL'])
  if (named) return withoutSlashes(named)
  return !run.packaged && run.isDevelopment ? LOCAL_DATA : resolveOperationsBaseUrl(run)
}

export function resolveUpdateFeedUrl({ environment }: Pick<Run, 'environment'>): string {
  return withoutSlashes(trimmedText(environment['KS_UPDATE_FEED_URL'])) || DESKTOP_EDITION.updateFeedUrl
}

function withoutSlashes(address: string): string {
  return address.replace(/\/+$/, '')
}
