// What the agent's service can do now, as it last told. The whole page shares this answer.
import { create } from 'zustand'
import { localeStore } from '#app/i18n/i18n.ts'
import {
  isAgentCapabilities,
  type AgentCapabilities,
  type AgentFeature,
} from '#packages/core/agent/AgentCapabilities.ts'
import { DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { currentSessionEpoch, isSignedIn, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { compareVersions } from '#services/updates/AppVersionWatcher.ts'
import { chartAgentApi } from './chartAgentApi.ts'

/** Coming back to the page reads again at most this often. */
const REREAD_INTERVAL_MS = 60_000
/** Of the client errors, these say nothing about what the service offers. */
const PASSING_STATUSES = [401, 408, 429]

export interface AgentPolicy {
  policy: AgentCapabilities | undefined
  /** While a policy is held, a new reading leaves it "ready". */
  policyState: 'idle' | 'loading' | 'ready' | 'error'
  /** The service refused to answer. An outage is no refusal. */
  policyRefused: boolean
  /** The last ones that were told, also while the policy can't be read. */
  inputLimits: NonNullable<AgentCapabilities['inputLimits']>
  hasInputLimits: boolean
  /** These keep their values while there is no policy, so that no button blinks. */
  projectsEnabled: boolean
  oneClickEnabled: boolean
  timeframesEnabled: boolean
}

export const useAgentPolicy = create<AgentPolicy>(() => ({
  policy: undefined,
  policyState: 'idle',
  policyRefused: false,
  inputLimits: DEFAULT_INPUT_LIMITS,
  hasInputLimits: false,
  projectsEnabled: false,
  oneClickEnabled: false,
  timeframesEnabled: false,
}))

const returnRetry = new ReturnRetry(() => void refreshPolicy())
let latestReading = 0
let lastReadAt = -Infinity

onStartFresh(() => {
  invalidate()
  lastReadAt = -Infinity
  useAgentPolicy.setState(useAgentPolicy.getInitialState())
})

/** Resolves to the new policy, or to undefined when the reading failed or was overtaken. It never rejects. */
export async function refreshPolicy(signal?: AbortSignal): Promise<AgentCapabilities | undefined> {
  if (!isSignedIn()) return undefined
  const reading = ++latestReading
  const sessionEpoch = currentSessionEpoch()
  const counts = () => reading === latestReading && sessionEpoch === currentSessionEpoch() && !signal?.aborted
  lastReadAt = Date.now()
  if (!useAgentPolicy.getState().policy) useAgentPolicy.setState({ policyState: 'loading' })
  try {
    const policy = await chartAgentApi.capability(signal)
    if (!counts()) return undefined
    if (!isAgentCapabilities(policy)) throw new Error('The capabilities of the agent have an unknown form.')
    adoptPolicy(policy)
    return policy
  } catch (failure) {
    if (counts()) noteFailure(failure)
    return undefined
  }
}

/** Resolves once the first reading has ended, however it ends. Undefined while none is under way. */
export function whenPolicyIsRead(): Promise<void> | undefined {
  if (useAgentPolicy.getState().policyState !== 'loading') return undefined
  return new Promise((resolve) => {
    const release = useAgentPolicy.subscribe(({ policyState }) => {
      if (policyState === 'loading') return
      release()
      resolve()
    })
  })
}

/** The next time that the user comes back to the page, the policy is read again at once. */
export function readSoon(): void {
  lastReadAt = -Infinity
}

/** Drops the answers that are still under way. */
function invalidate(): void {
  returnRetry.reset()
  latestReading++
}

function reset(): void {
  readSoon()
  const { policy, policyState, policyRefused, inputLimits, hasInputLimits } = useAgentPolicy.getInitialState()
  useAgentPolicy.setState({ policy, policyState, policyRefused, inputLimits, hasInputLimits })
}

/** Another account may have fewer rights. Until they are known, it gets none. */
function resetIdentity(): void {
  useAgentPolicy.setState({ projectsEnabled: false, oneClickEnabled: false })
}

/**
 * Reads the policy now, and again when the user comes back to the page or the account changes. It holds texts, such as why
 * no picture can be read, so a change of the language asks for it, too.
 */
export function followPolicy(isSubmitting: () => boolean): Release {
  const account = { reading: new AbortController() }
  const readOnReturn = () => {
    if (!document.hidden && !isSubmitting() && Date.now() - lastReadAt >= REREAD_INTERVAL_MS) {
      void refreshPolicy(account.reading.signal)
    }
  }
  void refreshPolicy(account.reading.signal)
  return releaseAll(
    () => account.reading.abort(),
    listen(window, 'focus', readOnReturn),
    listen(document, 'visibilitychange', readOnReturn),
    localeStore.subscribe(({ locale }, before) => {
      if (locale !== before.locale) void refreshPolicy(account.reading.signal)
    }),
    subscribeAuthIdentityChange(() => {
      account.reading.abort()
      account.reading = new AbortController()
      invalidate()
      reset()
      resetIdentity()
      void refreshPolicy(account.reading.signal)
    }),
  )
}

export function hasFeature(policy: AgentCapabilities | undefined, feature: AgentFeature): boolean {
  return policy?.features[feature] === true
}

/** Whether the page is older than the service still accepts, or than it would like. */
export function clientUpgradeNeed(policy: AgentCapabilities | undefined): 'required' | 'recommended' | undefined {
  const isBelow = (version = '') => compareVersions(env.APP_VERSION, version) === -1
  if (isBelow(policy?.minClientVersion)) return 'required'
  return isBelow(policy?.recommendedClientVersion) ? 'recommended' : undefined
}

function adoptPolicy(policy: AgentCapabilities): void {
  returnRetry.reset()
  useAgentPolicy.setState({
    policy,
    policyState: 'ready',
    policyRefused: false,
    ...(policy.inputLimits && { inputLimits: policy.inputLimits, hasInputLimits: true }),
    projectsEnabled: hasFeature(policy, 'projects'),
    oneClickEnabled: hasFeature(policy, 'structureAnalysis'),
    timeframesEnabled: hasFeature(policy, 'structureTimeframes'),
  })
}

/** A policy that is held outlives an outage, but no refusal. */
function noteFailure(failure: unknown): void {
  returnRetry.after(failure)
  const policyRefused = isRefusal(failure)
  const isKept = !policyRefused && useAgentPolicy.getState().policy !== undefined
  useAgentPolicy.setState({ policyRefused, ...(!isKept && { policy: undefined, policyState: 'error' }) })
}

function isRefusal(failure: unknown): boolean {
  if (!(failure instanceof HttpError)) return false
  return failure.status >= 400 && failure.status < 500 && !PASSING_STATUSES.includes(failure.status)
}
