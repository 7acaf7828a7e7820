/*
 * Merges the calculator groups into one map from indicator type to the function that computes it.
 * Each group is an object keyed by type, such as ULTOSC or MACDV; its entries become pairs, and
 * the pairs of all groups fill the map once, when the module loads. A caller looks up a type and
 * calls the result with bars and parameters; an unknown type gives undefined.
 */
import type { Calculator } from './Calculator.ts'
import { advancedOscillatorCalculators } from './oscillators/advancedOscillatorCalculators.ts'
import { advancedSetCalculators } from './oscillators/advancedSetCalculators.ts'
import { oscillatorCalculators } from './oscillators/oscillatorCalculators.ts'
import { nineTurnCalculators } from './signals/nineTurnCalculators.ts'
import { signalSystemCalculators } from './signals/signalSystemCalculators.ts'
import { marketBreadthCalculators } from './strength/marketBreadthCalculators.ts'
import { relativeStrengthCalculators } from './strength/relativeStrengthCalculators.ts'
import { movingAverageCalculators } from './trend/movingAverageCalculators.ts'
import { trendOverlayCalculators } from './trend/trendOverlayCalculators.ts'
import { trendSystemCalculators } from './trend/trendSystemCalculators.ts'
import { bandCalculators } from './volatility/bandCalculators.ts'
import { volatilityLevelCalculators } from './volatility/volatilityLevelCalculators.ts'
import { distributionCalculators } from './volume/distributionCalculators.ts'
import { flowProfileCalculators } from './volume/flowProfileCalculators.ts'
import { volumeCalculators } from './volume/volumeCalculators.ts'
import { waveEffortCalculators } from './volume/waveEffortCalculators.ts'

/**
 * A calculator is reachable through the map only if its group is listed here. Order matters only
 * if two groups share a type, since the later entry then replaces the earlier one.
 */
const GROUPS = [
  movingAverageCalculators,
  trendOverlayCalculators,
  oscillatorCalculators,
  advancedOscillatorCalculators,
  bandCalculators,
  volatilityLevelCalculators,
  volumeCalculators,
  trendSystemCalculators,
  advancedSetCalculators,
  flowProfileCalculators,
  relativeStrengthCalculators,
  distributionCalculators,
  marketBreadthCalculators,
  nineTurnCalculators,
  waveEffortCalculators,
  signalSystemCalculators,
]

/** Every built-in calculator by its indicator type. */
export const indicatorCalculators: ReadonlyMap<string, Calculator> = new Map(
  GROUPS.flatMap((group) => Object.entries(group)),
)
