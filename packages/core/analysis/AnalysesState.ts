import type { Point } from '#packages/core/math/Point.ts'
import { DEFAULT_CHANLUN_PARAMS, type ChanLunParams } from './chanlun/chanLunParams.ts'
import type { ChanLunResult } from './chanlun/ChanLunResult.ts'
import { DOW_THEORY_DEFAULTS, type DowTheoryParams } from './dowTheoryParams.ts'
import type { DowTheoryResult } from './DowTheoryResult.ts'
import { MAIN_FORCE_DEFAULT_PARAMS, type MainForceParams, type MainForceResult } from './MainForceResult.ts'
import { SMC_DEFAULT_PARAMS, type SmcParams } from './smcParams.ts'
import type { SmcResult } from './SmcResult.ts'

/**
 * The part of a chart's state that the scheduling of the four analyses writes and their painters read. Parameters stay
 * while an analysis is off. Records are replaced, never changed.
 */
export class AnalysesState {
  showSMC = false
  smcParams: Readonly<SmcParams> = SMC_DEFAULT_PARAMS
  smcResult: SmcResult | null = null

  showMainForce = false
  mainForceParams: MainForceParams = MAIN_FORCE_DEFAULT_PARAMS
  mainForceResult: MainForceResult | null = null

  showChanLun = false
  chanlunParams: Readonly<ChanLunParams> = DEFAULT_CHANLUN_PARAMS
  chanlunResult: ChanLunResult | null = null

  showDowTheory = false
  dowTheoryParams: Readonly<DowTheoryParams> = DOW_THEORY_DEFAULTS
  dowTheoryResult: DowTheoryResult | null = null
  /** The top left corner of its legend, where the user has once moved it. */
  dowLegendPosition: Point | null = null
  /** When this is null, the size of the plot decides. */
  isDowLegendCollapsed: boolean | null = null
}

export function showsAnalyses(state: Readonly<AnalysesState>): boolean {
  return state.showSMC || state.showMainForce || state.showChanLun || state.showDowTheory
}
