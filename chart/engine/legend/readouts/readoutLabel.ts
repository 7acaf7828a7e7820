/*
 * Finds the short text that stands beside a value in the legend. A fixed table is asked first,
 * then the catalogue's line name, and the upper-cased series key is the last resort.
 */
import { t } from '#app/i18n/i18n.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'

const CHINESE = /\p{Script=Han}/u
/**
 * Matches keys such as `ma5` and `ema144`, whose upper-cased form already tells the period.
 * `volSma` does not match.
 */
const PERIOD_KEY = /^e?ma\d+$/

/** The labels, keyed by "type.series" or by the series alone. */
const LABELS = new Map<string, string | (() => string)>(
  Object.entries({
    // Translated labels are functions so that `t` runs at each lookup, not once while the module
    // loads.
    histogram: () => t('renderUi.indicatorValue.histogram'),
    'TRENDSTRENGTH.tsi': () => t('renderUi.indicatorValue.trendStrength'),
    'DIVERGENCE.bull': () => t('renderUi.indicatorValue.bottomDivergence'),
    'DIVERGENCE.bear': () => t('renderUi.indicatorValue.topDivergence'),
    upper: 'U',
    hband: 'U',
    atrHigh: 'U',
    middle: 'M',
    mid: 'M',
    lower: 'L',
    lband: 'L',
    atrLow: 'L',
    orHigh: 'H',
    orLow: 'L',
    up: '↑',
    aroonUp: '↑',
    gatorUp: '↑',
    renkoUp: '↑',
    upSignal: '↑',
    down: '↓',
    aroonDown: '↓',
    gatorDown: '↓',
    renkoDown: '↓',
    downSignal: '↓',
    signal: 'SIG',
    kstSignal: 'SIG',
    trigger: 'TRIG',
    mdi: '−DI',
    viMinus: 'VI−',
    supertrend: 'ST',
    tenkan: 'TK',
    kijun: 'KJ',
    senkouA: 'A',
    senkouB: 'B',
    chikou: 'CK',
    momentum: 'MOM',
    explosion: 'EXP',
    deadZone: 'DZ',
    secondaryTrend: 'QQE',
    secondaryHist: 'RSI',
    qqeLine: 'QQE',
    qqeUpper: 'U',
    netVol: 'NV',
    chopZone: 'CZ',
    volume: 'VOL',
    relVol: 'RVOL',
    zscore: 'Z',
    costCenter: 'CC',
    avgCost: 'AVG',
    haOpen: 'O',
    haHigh: 'H',
    haLow: 'L',
    haClose: 'C',
  }),
)

/**
 * Returns a short label that is the same in every language. The catalogue's line name is used if it is such a label.
 */
export function readoutLabel(type: string, key: string, lineName: string | undefined): string {
  // `tsi` has an entry only under `TRENDSTRENGTH`, so the same key in another type goes on to the
  // line name.
  const label = LABELS.get(`${type}.${key}`) ?? LABELS.get(key)
  if (label) return typeof label === 'string' ? label : label()
  // `ma5` reads `MA5` whatever its line name is, and a missing or empty name also ends at the key.
  return lineName && !CHINESE.test(lineName) && !PERIOD_KEY.test(key) ? withRealMinus(lineName) : key.toUpperCase()
}
