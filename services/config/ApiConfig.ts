/*
 * Fetches the remote configuration and lays its usable values over a set of defaults. A load runs
 * from `fetchRemoteValues`, which turns every failure into an empty record, to `apply`, which
 * replaces the values held and hands the sign-in methods and feature flags to their own modules. A
 * failed load therefore still counts as loaded, and `returnRetry` is told of the failure so that
 * it can force another. Starting fresh drops both the values and any load under way.
 */
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { currentAccessToken, isSignedIn } from '#services/auth/credentials.ts'
import { withOperationsAuthorization } from '#services/http/operationsHeaders.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { operationsFetch } from '#services/http/reachability.ts'
import { setServerFeatureFlags } from './featureFlags.ts'
import { resolveOperationsUrl } from './resolveOperationsUrl.ts'
import { setSignInMethods } from './signInMethods.ts'

/**
 * Kept as JSON text because `get` returns strings for every key.
 */
const DEFAULT_CAPABILITIES = JSON.stringify(
  { history: { aShareMinutes: true, etfMinutes: true, indexMinutes: true, futuresMinutes: true } },
  null,
  2,
)

/**
 * The keys also decide what `apply` copies from a reply: a name that is missing here is ignored.
 */
const DEFAULTS = {
  tushare_token: '',
  tushare_token_configured: 'not_configured',
  tushare_capabilities_json: DEFAULT_CAPABILITIES,
  tushare_effective_capabilities_json: DEFAULT_CAPABILITIES,
}

type ConfigKey = keyof typeof DEFAULTS

const log = createLogger('ApiConfig')
/**
 * The load must be forced, because a failed one has already marked the current token as loaded and
 * a plain call would return at once.
 */
const returnRetry = new ReturnRetry(() => void ApiConfig.getInstance().load({ force: true }))

/**
 * The settings that come from the operations service rather than from the build. They may differ by user, so `load`
 * fetches again whenever the access token has changed. Without an answer the defaults serve until the service is back.
 */
export class ApiConfig {
  private static instance: ApiConfig | undefined

  private config = { ...DEFAULTS }
  private loaded = false
  private loadPromise: Promise<void> | undefined
  private lastAuthToken: string | null = null

  static getInstance(): ApiConfig {
    return (ApiConfig.instance ??= new ApiConfig())
  }

  /** Callers during a load share it. It never rejects. */
  async load({ force = false } = {}): Promise<void> {
    // Read before the request starts and recorded with its result. If the token changes meanwhile,
    // the recorded one no longer matches, and the next `load` after this one fetches again.
    const token = currentAccessToken()
    if (!force && this.loaded && token === this.lastAuthToken) return
    // `force` skips only the check above; it does not start a second request beside one that is
    // running.
    if (this.loadPromise) return this.loadPromise
    const load = fetchRemoteValues().then((remote) => {
      // A reset during the request has disowned this load.
      if (this.loadPromise === load) this.apply(remote, token)
    })
    // Assigned before the callback above can run, since promise callbacks wait for the current
    // code to finish. The callback's comparison relies on that.
    return (this.loadPromise = load)
  }

  get(key: ConfigKey): string {
    // The token stays in `config` after a sign-out, so it is withheld here on reading, not by
    // clearing it.
    return key === 'tushare_token' && !isSignedIn() ? '' : this.config[key]
  }

  set(key: ConfigKey, value: string): void {
    this.config[key] = value
  }

  reset(): void {
    this.config = { ...DEFAULTS }
    this.loaded = false
    this.loadPromise = undefined
    this.lastAuthToken = null
  }

  isLoaded(): boolean {
    return this.loaded
  }

  private apply(remote: Record<string, unknown>, token: string | null): void {
    // Starting from the defaults keeps a previous user's values from surviving where the new reply
    // has none. It also clears `loadPromise`, so that later calls can fetch again, and must come
    // before the two assignments below that mark the load as done.
    this.reset()
    for (const key of Object.keys(DEFAULTS) as ConfigKey[]) {
      const value = remote[key]
      // An empty text counts as no value: a reply with `tushare_token_configured: ''` leaves
      // 'not_configured' in place.
      if (typeof value === 'string' && value) this.set(key, value)
    }
    this.loaded = true
    this.lastAuthToken = token

    setSignInMethods(remote['sign_in'])
    const given = isRecord(remote['feature_flags']) ? Object.entries(remote['feature_flags']) : []
    const flags = given.filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean')
    // Without a single boolean flag, as after a failed load, the flags from an earlier reply stay
    // in force and no listener runs.
    if (flags.length > 0) setServerFeatureFlags(Object.fromEntries(flags))
  }
}

onStartFresh(() => {
  returnRetry.reset()
  ApiConfig.getInstance().reset()
})

/** It carries no credentials, and tells whether the operations service answers at all. */
export function fetchPublicConfiguration(signal: AbortSignal): Promise<Response> {
  return operationsFetch(resolveOperationsUrl(OPERATIONS_ROUTES.config), { credentials: 'omit', signal })
}

async function fetchRemoteValues(): Promise<Record<string, unknown>> {
  try {
    const request = withOperationsAuthorization({ headers: { Accept: 'application/json' } })
    const response = await fetch(resolveOperationsUrl(OPERATIONS_ROUTES.config), request)
    if (response.ok) returnRetry.reset()
    else returnRetry.after(new HttpError('', { status: response.status }))
    // Parsing can throw even for a good status; the catch below then treats the reply like an
    // unreachable service.
    const body: unknown = response.ok ? await response.json() : undefined
    if (!isRecord(body)) return {}
    // Accepts the values either inside `data` or at the top level of the body.
    return isRecord(body['data']) ? body['data'] : body
  } catch (failure) {
    returnRetry.after(failure)
    log.warn('云端配置不可达，使用本地兜底', messageOf(failure))
    return {}
  }
}
