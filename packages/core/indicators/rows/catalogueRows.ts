/*
 * Merges the rows of the nine sections into one table and lines them up in the order users see.
 * The list of names is checked against the merged keys, so a misspelt type does not compile. The
 * resulting pairs are what indicatorMeta.ts turns into catalogue entries and line names.
 */
import type { PlacedRow } from './IndicatorRow.ts'
import { OVERLAY_AVERAGES } from './overlayAverages.ts'
import { OVERLAY_TREND } from './overlayTrend.ts'
import { OVERLAY_VOLATILITY } from './overlayVolatility.ts'
import { OVERLAY_VOLUME } from './overlayVolume.ts'
import { SUB_MOMENTUM } from './subMomentum.ts'
import { SUB_OSCILLATORS } from './subOscillators.ts'
import { SUB_TREND } from './subTrend.ts'
import { SUB_VOLATILITY } from './subVolatility.ts'
import { SUB_VOLUME } from './subVolume.ts'

/**
 * A type must be unique across all sections: on a clash the later spread silently replaces the
 * earlier row, with its category and group.
 */
const ROWS = {
  ...OVERLAY_AVERAGES,
  ...OVERLAY_TREND,
  ...OVERLAY_VOLATILITY,
  ...OVERLAY_VOLUME,
  ...SUB_MOMENTUM,
  ...SUB_OSCILLATORS,
  ...SUB_TREND,
  ...SUB_VOLATILITY,
  ...SUB_VOLUME,
}

/** The order of every list that users see. A row joins the catalogue by being named here. */
// oxfmt-ignore
const ORDER: (keyof typeof ROWS)[] = [
  'MA', 'EMA', 'SMA', 'WMA', 'HMA', 'VWMA', 'SAR', 'SUPERTREND', 'ICHIMOKU', 'ALLIGATOR', 'AROON', 'DMI', 'MACD',
  'RSI', 'KDJ', 'SLOWKD', 'STOCHRSI', 'CCI', 'WILLR', 'ROC', 'MOM', 'BIAS', 'ULTOSC', 'TRIX', 'VWAP', 'OBV', 'MFI',
  'CMF', 'AD', 'CHAIKIN', 'BOLL', 'KELTNER', 'ZIGZAG', 'DONCHIAN', 'ENVELOPE', 'ATR', 'BBW', 'BBP', 'ELDERFORCE',
  'VEGAS', 'ALMA', 'KAMA', 'T3', 'LINEARREG', 'STARC', 'COPPOCK', 'CMO', 'DPO', 'MASSINDEX', 'VORTEX', 'KST',
  'FISHER', 'CHOPPINESS', 'SQUEEZE', 'CONNORSRSI', 'TSI', 'RVI', 'AO', 'KLINGER', 'NORMDIST', 'BULLBEAR', 'WADDAH',
  'QQE', 'QQE_MOD', 'SCHAFF', 'WAVETREND', 'HURST', 'MAC', 'GMMA', 'STDERRBANDS', 'ACC', 'SMIERGODIC', 'BOP',
  'VOLOSC', 'NETVOL', 'PVT', 'HISTVOL', 'CHAIKINVOL', 'RELVOLIDX', 'EOM', 'EMV', 'ASI', 'CHOPZONE', 'TRENDSTRENGTH',
  'ADX', 'LINREGSLOPE', 'STDDEV', 'RAINBOW', 'NADARAYA', 'MESA', 'AVWAP', 'OPENRANGE', 'GATOR', 'ADR', 'POCKETVOL',
  'CVD', 'TPO', 'RENKO_IND', 'RS', 'CORR', 'BETA', 'CHIPDIST', 'AUTOFIB', 'VPVR', 'UTBOT', 'DIVERGENCE', 'MKTBREADTH',
  'SMI', 'PMO', 'WOODIES_CCI', 'VOLSTOP', 'TWAP', 'ULCER', 'RCI', 'NVI_PVI', 'RELVOL_TIME', 'PSY', 'ZSCORE', 'BBI',
  'HEIKIN_ASHI', 'HALFTREND', 'RANGEFILTER', 'DMA', 'CR', 'ARBR', 'VR', 'AROON_OSC', 'SROC', 'NINE_TURN', 'WEIS_WAVE',
  'EFFORT_RESULT',
]

/**
 * Walks the order, not the table, so a row that is not named there stays out of the catalogue, and
 * a name listed twice would appear twice. The return type keeps each pair a tuple, which the
 * destructuring in indicatorMeta.ts relies on.
 */
export const CATALOGUE_ROWS = ORDER.map((type): [string, PlacedRow] => [type, ROWS[type]])
