import { resolveSessionProfile } from '#packages/core/markets/sessions/profiles/resolveSessionProfile.ts'
import type { SessionInstrument, SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'

const USUAL_WINDOW_MS = 90_000

/** The busier a market, the sooner its silence means that the stream has stopped serving it. */
const WINDOWS_MS: Partial<Record<SessionProfileId, number>> = {
  'crypto-24x7': 30_000,
  'forex-spot': 60_000,
  'intl-metals-spot': 60_000,
  'intl-energy-spot': 60_000,
  'cme-metals': 60_000,
  'cme-energy': 60_000,
  'cme-grains': 60_000,
  'cme-index': 60_000,
}

/** For how long a streamed quote is trusted to be the newest. */
export function streamFreshnessWindowMs(stock: SessionInstrument | undefined): number {
  return (stock && WINDOWS_MS[resolveSessionProfile(stock)]) ?? USUAL_WINDOW_MS
}
