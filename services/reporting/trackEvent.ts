// Usage events. None of them may hold up or fail what the user is doing.
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { OPERATIONS_ROUTES, type AnalyticsEvent } from '#packages/core/wire/operationsRoutes.ts'
import { env } from '#services/config/env.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { clientType } from '#services/http/operationsHeaders.ts'

export const ANALYTICS_EVENTS = {
  FEATURE_USE: 'feature_use',
  AUTH_TOKEN_PERSIST: 'auth_token_persist',
} as const

const AI_DEDUPE_WINDOW_MS = 3000

interface AiAnalysisFields {
  surface: string
  action: string
  source?: string
  timeframe?: string
  timeframes?: string
  cached?: boolean
}

const log = createLogger('Analytics')
/** Groups the events of one page load. It has nothing to do with the user's session. */
const sessionId = `${Date.now().toString(36)}-${Math.random().toString(36).slice(2)}`
const recentAiEvents = new Map<string, number>()

onStartFresh(() => recentAiEvents.clear())

/** Never rejects, so callers need not wait for it. */
export async function trackEvent(event: string, category: string, metadata: Record<string, unknown> = {}) {
  try {
    await postAnalyticsEvent({ event, category, metadata })
  } catch (failure) {
    log.debug(`The event "${event}" was not delivered:`, messageOf(failure))
  }
}

/** An event that repeats within a few seconds, as after a double click, is sent once. */
export function trackAiAnalysisEvent(kind: 'open' | 'start' | 'success' | 'error', fields: AiAnalysisFields): void {
  const { surface, action, source, timeframe, timeframes, cached } = fields
  const event = `ai_analysis_${kind}`
  if (!acceptOnce([event, surface, action, source, timeframe, timeframes].join('|'))) return
  void trackEvent(event, kind === 'open' ? 'retention' : 'ai', {
    feature: 'ai_analysis',
    surface,
    action,
    ...(source && { source }),
    ...(timeframe && { timeframe }),
    ...(timeframes && { timeframes }),
    ...(cached !== undefined && { cached }),
  })
}

export function postAnalyticsEvent(
  fields: Pick<AnalyticsEvent, 'event' | 'category' | 'metadata'>,
  options?: ApiRequestOptions,
): Promise<unknown> {
  const body: AnalyticsEvent = { ...fields, sessionId, platform: clientType(), version: env.APP_VERSION }
  return apiRequest(OPERATIONS_ROUTES.analytics, { method: 'POST', priority: 'low', noRetry: true, body, ...options })
}

function acceptOnce(key: string): boolean {
  const now = Date.now()
  for (const [recent, acceptedAt] of recentAiEvents) {
    if (now - acceptedAt >= AI_DEDUPE_WINDOW_MS) recentAiEvents.delete(recent)
  }
  if (recentAiEvents.has(key)) return false
  recentAiEvents.set(key, now)
  return true
}
