export type ChanLunSignalProfileName = 'conservative' | 'balanced' | 'aggressive'

/** The settings that change a result. */
interface StructureParams {
  biProfile: 'standard' | 'czsc' | 'aggressive' | 'custom'
  /** This and `minBiKlines` count only under the "custom" `biProfile`. */
  biStrictMode: boolean
  /** The least number of merged K-lines in a stroke, both ends included. */
  minBiKlines: number
  /** Whether a stroke's range is that of its two fractals, or that of all its bars. */
  strictBiBounds: boolean
  segmentAlgorithm: 'characteristic_sequence' | 'simple_overlap'
  zsProfile: 'standard' | 'strict' | 'ks' | 'custom'
  /** This and the next three count only under the "custom" `zsProfile`. */
  zsAnchor: 'global' | 'segment'
  zsFirstBiDirection: 'any' | 'reverse'
  zsExtensionConfirm: 'single' | 'double'
  zsCoreEvolution: 'fixed' | 'shrinking'
  maxZhongShuElements: number
  signalMode: 'theory' | 'assisted'
  signalProfile: ChanLunSignalProfileName
  /** Decides for how many bars after it a point can be invalidated. */
  timeframe?: string
}

/** The settings that only the renderer reads. */
interface DisplayParams {
  enabled: boolean
  showMergedKlines: boolean
  showFenxings: boolean
  showBis: boolean
  showXianDuans: boolean
  showZhongShus: boolean
  showBiZhongShus: boolean
  showLocalCoreZhongShus: boolean
  showXdZhongShus: boolean
  showBuySellPoints: boolean
  showDivergences: boolean
  showLegend: boolean
  showUnsureBadges: boolean
  simplifyDisplay: boolean
  /** The style of the points' labels: "L1", "L2", or any other text for the third style. */
  learningMode: string
  colorPalette: string
  /** Shows only the signals of stroke-level or of segment-level pivots. */
  signalScope: 'all' | 'bi' | 'xd'
}

export interface ChanLunParams extends StructureParams, DisplayParams {}

export const DEFAULT_CHANLUN_PARAMS: Readonly<ChanLunParams> = Object.freeze({
  enabled: false,
  showMergedKlines: false,
  showFenxings: false,
  showBis: true,
  showXianDuans: true,
  showZhongShus: true,
  showBiZhongShus: true,
  showLocalCoreZhongShus: false,
  showXdZhongShus: false,
  showBuySellPoints: true,
  showDivergences: false,
  showLegend: false,
  showUnsureBadges: false,
  simplifyDisplay: true,
  learningMode: 'L1',
  colorPalette: 'ink',
  signalScope: 'all',
  biProfile: 'standard',
  biStrictMode: true,
  minBiKlines: 5,
  strictBiBounds: true,
  segmentAlgorithm: 'characteristic_sequence',
  zsProfile: 'standard',
  zsAnchor: 'global',
  zsFirstBiDirection: 'any',
  zsExtensionConfirm: 'single',
  zsCoreEvolution: 'fixed',
  maxZhongShuElements: 9,
  signalMode: 'theory',
  signalProfile: 'balanced',
})

type Profiles<Name extends string> = Record<Name, Partial<StructureParams>>

export const CHANLUN_BI_PROFILES: Profiles<ChanLunParams['biProfile']> = {
  standard: { minBiKlines: 5, biStrictMode: true },
  czsc: { minBiKlines: 4, biStrictMode: true },
  aggressive: { minBiKlines: 3, biStrictMode: false },
  custom: {},
}

export const CHANLUN_ZS_PROFILES: Profiles<ChanLunParams['zsProfile']> = {
  standard: { zsAnchor: 'global', zsFirstBiDirection: 'any', zsExtensionConfirm: 'single', zsCoreEvolution: 'fixed' },
  strict: {
    zsAnchor: 'segment',
    zsFirstBiDirection: 'reverse',
    zsExtensionConfirm: 'double',
    zsCoreEvolution: 'fixed',
  },
  ks: { zsAnchor: 'global', zsFirstBiDirection: 'any', zsExtensionConfirm: 'single', zsCoreEvolution: 'shrinking' },
  custom: {},
}

export const CHANLUN_STRUCTURE_PARAM_KEYS: readonly (keyof StructureParams)[] = [
  'biStrictMode',
  'minBiKlines',
  'signalMode',
  'signalProfile',
  'segmentAlgorithm',
  'strictBiBounds',
  'biProfile',
  'timeframe',
  'zsProfile',
  'zsAnchor',
  'zsFirstBiDirection',
  'zsExtensionConfirm',
  'zsCoreEvolution',
  'maxZhongShuElements',
]

/** Fills in the defaults, then lets the two profiles overwrite their fields. */
export function normalizeChanLunParams(params: Partial<ChanLunParams> = {}): ChanLunParams {
  return applyChanLunZsProfile(applyChanLunBiProfile({ ...DEFAULT_CHANLUN_PARAMS, ...params }))
}

export function applyChanLunBiProfile<Params extends Partial<ChanLunParams>>(params: Params): Params {
  return withProfile(params, CHANLUN_BI_PROFILES, params.biProfile)
}

export function applyChanLunZsProfile<Params extends Partial<ChanLunParams>>(params: Params): Params {
  return withProfile(params, CHANLUN_ZS_PROFILES, params.zsProfile)
}

function withProfile<Params>(params: Params, profiles: Profiles<string>, given: string | undefined): Params {
  const name = given ?? 'standard'
  return Object.hasOwn(profiles, name) ? { ...params, ...profiles[name] } : params
}
