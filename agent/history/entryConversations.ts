// Finds the conversation in which the user has asked about an object before.
import { hasFeature, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const LOOKUP_TIMEOUT_MS = 1500
/** A longer conversation has wandered off, and is slow to read. */
const MAX_TURNS = 50
const USUAL_DAYS = 7
/** What is about one day is over with it. */
const DAILY_SCENES = /^(?:news|alert|auction|dragon|rankings|dailyBrief)/

const STORE_KEY = 'agent-entry-conversations'
const MAX_REMEMBERED = 200

interface Found {
  conversationId: string
  latestMs: number
  turnCount: number
}

interface LookupOptions {
  signal?: AbortSignal
  timeoutMs?: number
}

/** Null when there is none; undefined when the service could not say. */
export async function findEntryConversation(
  entryKey: string,
  { signal, timeoutMs = LOOKUP_TIMEOUT_MS }: LookupOptions = {},
): Promise<Found | null | undefined> {
  try {
    const limit = AbortSignal.timeout(timeoutMs)
    const { items } = await chartAgentApi.conversations(undefined, signal ? AbortSignal.any([signal, limit]) : limit, {
      entryKey,
    })
    const [newest] = items
    if (!newest) return null
    const { conversationId, latestTurnAt, turnCount } = newest
    return { conversationId, latestMs: Date.parse(latestTurnAt), turnCount }
  } catch {
    return undefined
  }
}

/** The conversation that a question about an object goes on in, while that is recent and not too long. */
export async function resumeEntryConversation(
  { scene, key }: { scene: string; key: string | undefined },
  options: LookupOptions = {},
): Promise<string | undefined> {
  if (!key) return undefined
  const isAsked = hasFeature(useAgentPolicy.getState().policy, 'entryConversations')
  const answer = isAsked ? await findEntryConversation(key, options) : undefined
  const found = answer === undefined ? readRemembered(key) : answer
  if (!found || options.signal?.aborted || found.turnCount >= MAX_TURNS) return undefined
  const days = DAILY_SCENES.test(scene) ? 1 : USUAL_DAYS
  return Date.now() - found.latestMs < days * DAY_MS ? found.conversationId : undefined
}

/** Stands in for the service's answer while that can't be had. */
export function rememberEntryConversation(key: string, conversationId: string, latestMs: number): void {
  const { [key]: _older, ...others } = fieldsOf(readStoredJson(STORE_KEY))
  const entries = Object.entries(others).slice(1 - MAX_REMEMBERED)
  writeStoredJson(STORE_KEY, Object.fromEntries([...entries, [key, { conversationId, latestMs }]]))
}

function readRemembered(key: string): Found | undefined {
  const { conversationId, latestMs } = fieldsOf(fieldsOf(readStoredJson(STORE_KEY))[key])
  if (typeof conversationId !== 'string' || !isFiniteNumber(latestMs)) return undefined
  return { conversationId, latestMs, turnCount: 0 }
}
