// What the tools on a member's own data have in common.
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'

/** In a replay nothing may be told that happened after what it shows. At any other time everything is known. */
export function knownUntilMs({ request }: Reading): number {
  return request.context?.replayCutoffMs ?? Infinity
}

export function isoOrNull(timeMs: number | undefined): string | null {
  return timeMs === undefined || !Number.isFinite(timeMs) ? null : new Date(timeMs).toISOString()
}

/** How far the second price lies from the first, in percent with two decimals. */
export function percentBetween(from: number, to: number): number | null {
  return from > 0 ? Math.round((to / from - 1) * 10_000) / 100 : null
}
