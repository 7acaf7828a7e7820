import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'

const TURN_MS = 10

/**
 * Computes the instruments' histories in short turns. The first read of a whole market takes about a second, which
 * would otherwise block streams and other requests.
 */
export async function prepareHistories(
  market: SimulatedMarket,
  instruments: readonly Instrument[],
  nowMs: number,
): Promise<void> {
  let turnEndMs = performance.now() + TURN_MS
  for (const instrument of instruments) {
    market.prepare(instrument, nowMs)
    if (performance.now() < turnEndMs) continue
    await nextTurn()
    turnEndMs = performance.now() + TURN_MS
  }
}
