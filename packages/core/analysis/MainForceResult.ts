export const MAIN_FORCE_DEFAULT_PARAMS = Object.freeze({
  /** The period of the long average, and so the first bar that is scanned. */
  maPeriod: 60 as number,
  volumeMaPeriod: 20 as number,
  scoreThreshold: 70 as number,
  /** The most bars between two zones of one phase that still become one zone. */
  mergeGap: 15 as number,
})

export type MainForceParams = typeof MAIN_FORCE_DEFAULT_PARAMS
export type MainForceAction = keyof typeof MAIN_FORCE_ACTION_KEYS
export type MainForceConfidence = keyof typeof GRADE_KEYS

export interface MainForceZone {
  action: MainForceAction
  confidence: MainForceConfidence
  /** A whole number up to 100, which falls as the zone ages. */
  score: number
  startIndex: number
  endIndex: number
  highPrice: number
  lowPrice: number
  /** The zone's mean volume over that of the bars before it. */
  volumeRatio: number
  /** What `buildMainForceDetails` needs besides. A worker knows neither the user's language nor the price format. */
  figures: MainForceFigures
}

interface MainForceFigures {
  /** The grade before ageing. */
  confidence: MainForceConfidence
  firstClose: number
  lastClose: number
  /** The turnover rates in percent. They are absent when the bars have none. */
  turnover?: { average: number; total: number }
}

export interface MainForceResult {
  zones: MainForceZone[]
}

export const MAIN_FORCE_ACTION_KEYS = {
  accumulation: 'indicatorsUi.mainforce.actionAccumulation',
  probe: 'indicatorsUi.mainforce.actionProbe',
  shakeout: 'indicatorsUi.mainforce.actionShakeout',
  rally: 'indicatorsUi.mainforce.actionRally',
  distribution: 'indicatorsUi.mainforce.actionDistribution',
} as const

const GRADE_KEYS = {
  high: 'chartUi.common.gradeHigh',
  medium: 'chartUi.common.gradeMid',
  low: 'chartUi.common.gradeLow',
} as const

/** Returns the lines of a zone's tooltip. The first is its heading. */
export function buildMainForceDetails(
  zone: MainForceZone,
  t: (key: string, params?: Record<string, string | number>) => string,
  formatPrice: (price: number) => string,
): string[] {
  const { confidence, firstClose, lastClose, turnover } = zone.figures
  const changePercent = firstClose === 0 ? 0 : ((lastClose - firstClose) / Math.abs(firstClose)) * 100
  const header = { action: t(MAIN_FORCE_ACTION_KEYS[zone.action]), confidence: t(GRADE_KEYS[confidence]) }
  const duration = { days: zone.endIndex - zone.startIndex + 1, ratio: zone.volumeRatio.toFixed(2) }
  const rates = turnover && { avg: turnover.average.toFixed(2), total: turnover.total.toFixed(1) }
  const prices = { from: formatPrice(firstClose), to: formatPrice(lastClose), pct: changePercent.toFixed(2) }
  return [
    t('indicatorsUi.mainforce.detailsHeaderLine', header),
    t('indicatorsUi.mainforce.detailsDurationLine', duration),
    ...(rates ? [t('indicatorsUi.mainforce.detailsTurnoverLine', rates)] : []),
    t('indicatorsUi.mainforce.detailsPriceLine', prices),
  ]
}
