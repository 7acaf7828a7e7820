/*
 * Derives the stream's freshness and the service's readiness from the same list of faults.
 * Readiness is looked up through freshness, so the two always agree.
 */
import type { Faults } from '#local-services/data/faults/Faults.ts'
import type { ReadinessReply, ServiceHealth } from '#packages/core/wire/dataRoutes.ts'
import type { FreshnessState, MarketStreamFreshnessStatus } from '#packages/core/wire/stream.ts'

/**
 * Degraded and stale share one health, so only the reason tells them apart.
 */
const STATES: Record<FreshnessState, { health: ServiceHealth; reason?: MarketStreamFreshnessStatus['reason'] }> = {
  live: { health: 'ok' },
  degraded: { health: 'degraded', reason: 'partial_data' },
  stale: { health: 'degraded', reason: 'stale_data' },
  unavailable: { health: 'unavailable', reason: 'provider_unavailable' },
}

/** Live, unless a test says otherwise. */
export function freshnessOf(faults: Faults): MarketStreamFreshnessStatus {
  // The last status fault wins: stale followed by live gives live.
  const state = faults.all('status').at(-1)?.state ?? 'live'
  return { state, reason: STATES[state].reason }
}

export function readinessOf(faults: Faults): ReadinessReply {
  const { health } = STATES[freshnessOf(faults).state]
  return { status: health, dependencies: { data: health } }
}
