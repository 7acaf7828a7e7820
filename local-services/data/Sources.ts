import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Faults } from './faults/Faults.ts'

/** All that an answer depends on. */
export interface Sources {
  market: SimulatedMarket
  clock: MarketClock
  faults: Faults
}

/** The origin that bars name. */
export const BAR_ORIGIN = 'simulation'
