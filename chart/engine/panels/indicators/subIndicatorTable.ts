/*
 * Maps an indicator's type to the painter operation that draws it, together with that operation's
 * options. The table is built once, when the module loads, by small helpers that each fill in the
 * options of one operation. Rows whose options depend on the instance's colours, its parameters or
 * the theme are functions, and `subIndicatorCallOf` runs them on every lookup. The result is only
 * a description: `renderSubIndicator` passes it to the painter, or draws generic lines when it
 * gets undefined.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type {
  PlainOperation,
  SubIndicatorCall,
  SubIndicatorOperation,
  SubIndicatorOptions,
} from './SubIndicatorPainter.ts'

type Pair<Value> = readonly [Value, Value]
type Instance = Pick<SubIndicatorEntry, 'type' | 'config'> & { colors?: readonly string[] }
/**
 * A fixed row is one object that every lookup shares, so callers must not change it. A function
 * row builds a new call each time.
 */
type Row = SubIndicatorCall | ((instance: Instance, theme: ThemeConfig) => SubIndicatorCall)

/**
 * Used as a whole, and only when the instance has no colour list. A shorter list is not filled up
 * from here.
 */
const POCKET_VOLUME_COLORS = ['#2196f3', '#4caf50', RED, '#ff9800', '#616161']

/** Each pair holds the fill of the upper zone, then that of the lower zone. */
const FAINT_FILLS: Pair<string> = ['rgba(239, 83, 80, 0.06)', 'rgba(38, 166, 154, 0.06)']
const MEDIUM_FILLS: Pair<string> = ['rgba(239,83,80,0.12)', 'rgba(38,166,154,0.12)']
const STRONG_FILLS: Pair<string> = ['rgba(239,83,80,0.15)', 'rgba(38,166,154,0.15)']
const MONEY_FLOW_FILLS: Pair<string> = ['rgba(255,152,0,0.15)', 'rgba(33,150,243,0.15)']

/**
 * Which operation draws which type. A type without a row, such as EMV and CR, gets plain lines. The lines' colours are only
 * fallbacks here: those of the catalogue, in `packages/core/indicators/rows/`, go first.
 */
const ROWS: Record<string, Row> = {
  MACD: plain('renderMACD'),
  GATOR: plain('renderGator'),
  MACDV: plain('renderMACDV'),
  PPO: plain('renderPPO'),
  NETVOL: plain('renderNetVol'),
  WEIS_WAVE: plain('renderWeisWave'),
  EFFORT_RESULT: plain('renderEffortResult'),
  BULLBEAR: plain('renderBullBear'),
  WADDAH: plain('renderWaddah'),
  RSI: plain('renderRSI'),
  KDJ: plain('renderKDJ'),
  STOCH: plain('renderSTOCH'),
  SLOWKD: plain('renderSTOCH'),
  STOCHRSI: plain('renderSTOCHRSI'),
  DMI: plain('renderDMI'),
  WAVETREND: plain('renderWAVETREND'),
  WOODIES_CCI: plain('renderWOODIES'),
  BBP: plain('renderBBP'),
  QQE: plain('renderQQE'),

  SQUEEZE: call('renderSqueeze', { dotColor: '#ffeb3b' }),
  // Without a colour the option stays undefined, and the choice is left to the painter.
  CVD: ({ colors }) => call('renderCVD', { lineColor: colors?.[0] }),
  POCKETVOL: ({ colors }) => call('renderPocketVol', { colors: colors ?? POCKET_VOLUME_COLORS }),
  // Depends on the theme, so it is a function: a fixed row would keep the colour of the theme in
  // use at load time.
  QQE_MOD: (_, theme) => call('renderQQEMod', { lineColor: isLightTheme(theme) ? '#1f2937' : '#ffffff' }),
  KLINGER: call('renderMACDLike', { keys: ['kvo', 'signal'] }),
  DMA: call('renderMACDLike', { keys: ['dma', 'ama'] }),
  // Mode 2 selects `trin`, which is drawn as a plain area. The other two series are split into a
  // positive and a negative part, in fixed colours instead of the plot's `up` and `down`.
  MKTBREADTH: ({ config }) => {
    const key = marketBreadthKey(config?.params)
    return key === 'trin' ? area(key, '#ff9800') : call('renderSplitSub', { key, positive: GREEN, negative: RED })
  },

  AO: histogram('ao'),
  ACC: histogram('ac'),
  COPPOCK: histogram('coppock'),
  VOLOSC: histogram('vo'),
  CHOPZONE: histogram('chopZone'),
  ELDERFORCE: histogram('efi'),

  ROC: fourColor('roc'),
  BIAS: fourColor('bias'),
  MOM: fourColor('mom'),
  DPO: fourColor('dpo'),
  TRIX: fourColor('trix'),
  LINREGSLOPE: fourColor('slope'),
  AROON_OSC: fourColor('osc'),
  SROC: fourColor('sroc'),

  CMF: split('cmf'),
  BOP: split('bop'),
  EOM: split('eom'),
  ZSCORE: split('zscore'),
  CORR: split('corr'),

  CCI: zone('cci', '#e040fb', [-200, 200], [-100, 100], [200, 100, 0, -100, -200], STRONG_FILLS),
  WILLR: zone('willr', '#00bcd4', [-100, 0], [-80, -20], [-20, -50, -80], STRONG_FILLS),
  MFI: zone('mfi', '#ffc107', [0, 100], [20, 80], [80, 50, 20], MONEY_FLOW_FILLS),
  CONNORSRSI: zone('crsi', '#3f51b5', [0, 100], [10, 90], [90, 50, 10], STRONG_FILLS),
  SCHAFF: zone('stc', '#7b1fa2', [0, 100], [25, 75], [75, 50, 25]),
  CHOPPINESS: zone('chop', '#ff7043', [0, 100], [38.2, 61.8], [61.8, 50, 38.2]),
  PSY: zone('psy', '#8bc34a', [0, 100], [25, 75], [75, 50, 25]),
  ULTOSC: zone('ult', '#ff5722', [0, 100], [30, 70], [70, 50, 30]),
  CMO: zone('cmo', '#607d8b', [-100, 100], [-50, 50], [50, 0, -50]),
  RCI: zone('rci', '#795548', [-100, 100], [-80, 80], [80, 0, -80]),
  TRENDSTRENGTH: zone('tsi', '#4db6ac', [0, 100], [30, 70], [70, 50, 30]),
  RELVOLIDX: zone('rvi', '#4db6ac', [0, 100], [40, 60], [60, 50, 40]),
  VR: zone('vr', '#ff7043', [0, 400], [70, 250], [70, 100, 150, 250]),
  NORMDIST: ({ colors }) => zone('zscore', colors?.[0] ?? '#5c6bc0', [-3, 3], [-2, 2], [-2, -1, 0, 1, 2], MEDIUM_FILLS),
  // Draws only the RSI line. `renderSubIndicator` adds the triangles afterwards on a range of its
  // own, which assumes the limits 0 and 100 given here.
  DIVERGENCE: ({ colors }) => zone('rsi', colors?.[0] ?? '#7b1fa2', [0, 100], [30, 70], [70, 50, 30]),

  FISHER: signal(['fisher', 'trigger'], ['#009688', '#ff9800']),
  TSI: signal(['tsi', 'signal'], ['#2196f3', '#ff6d00']),
  KST: signal(['kst', 'kstSignal'], ['#7b1fa2', '#ff7043']),
  SMIERGODIC: signal(['smi', 'signal'], ['#00bcd4', '#ff9800']),
  SMI: signal(['smi', 'signal'], ['#009688', '#ff5722']),
  PMO: signal(['pmo', 'signal'], ['#7b1fa2', '#ff7043']),
  RVI: signal(['rvi', 'signal'], ['#0097a7', '#e91e63']),
  RS: signal(['rs', 'signal'], ['#2196f3', '#ff6d00']),

  OBV: directedArea('obv', '#2196f3'),
  PVT: directedArea('pvt', '#4caf50'),
  ASI: directedArea('asi', '#795548'),
  CHAIKIN: directedArea('chaikin', '#e91e63'),

  ADX: area('adx', '#5b5ef4'),
  AD: area('ad', '#7c4dff'),
  ATR: area('atr', '#ff9800'),
  STDDEV: area('stddev', '#ff5722'),
  HISTVOL: area('hv', '#9c27b0'),
  CHAIKINVOL: area('cv', '#e91e63'),
  MASSINDEX: area('mass', '#ff9800'),
  HURST: area('hurst', '#3f51b5'),
  ULCER: area('ulcer', '#f44336'),
  ADR: area('adr', '#ff9800'),
  RELVOL_TIME: area('relVol', '#4caf50'),
  BETA: area('beta', '#2196f3'),
  BBW: area('bbw', '#ab47bc'),

  AROON: cloud(['aroonUp', 'aroonDown'], [GREEN, RED], [0, 100], [70, 50, 30]),
  VORTEX: cloud(['viPlus', 'viMinus'], [GREEN, RED], [0.5, 2], [1]),
  NVI_PVI: cloud(['nvi', 'pvi'], ['#2196f3', '#ff6d00'], [500, 1500]),
  ARBR: cloud(['ar', 'br'], ['#f5a623', '#7b1fa2'], [50, 200]),
}

/**
 * The position in this list is the value of `mode`, so the order must not change. The list can
 * stand below `ROWS` because it is read only when a lookup runs. The fills must stand above, since
 * `zone` reads them while the table is being built.
 */
const KEYS_BY_MODE = ['adLine', 'mcClellan', 'trin'] as const

/** Returns how this instance is drawn, or undefined for a type that uses the generic renderer. */
export function subIndicatorCallOf(instance: Instance, theme: ThemeConfig): SubIndicatorCall | undefined {
  // The own-property check keeps a type such as `constructor` from finding a member inherited from
  // `Object.prototype`, which the next line would then call as a row.
  const row = Object.hasOwn(ROWS, instance.type) ? ROWS[instance.type] : undefined
  return typeof row === 'function' ? row(instance, theme) : row
}

/** Returns which of its three series market breadth shows. The parameter `mode` selects it. */
export function marketBreadthKey(params: IndicatorParams | undefined): (typeof KEYS_BY_MODE)[number] {
  // A mode of 1.4 rounds to 1 and gives `mcClellan`. A missing or non-numeric mode becomes NaN,
  // and one such as 3 or -1 has no entry, so these fall back to `adLine`.
  return KEYS_BY_MODE[Math.round(Number(params?.mode))] ?? KEYS_BY_MODE[0]
}

/**
 * The type parameter ties the options to the operation, so a row with the wrong options does not
 * compile.
 */
function call<Name extends SubIndicatorOperation>(
  operation: Name,
  options: SubIndicatorOptions[Name],
): SubIndicatorCall<Name> {
  return { operation, options }
}

function plain(operation: PlainOperation) {
  return call(operation, undefined)
}

function histogram(key: string) {
  return call('renderColoredHistogram', { key })
}

function fourColor(key: string) {
  return call('renderFourColorHistogram', { key })
}

/**
 * Names no colours, so the plot's `up` and `down` apply.
 */
function split(key: string) {
  return call('renderSplitSub', { key })
}

/**
 * Bounds are given from low to high but fills from upper to lower. For WILLR, `[-100, 0]` and
 * `[-80, -20]` become min -100, max 0, lower -80 and upper -20. Swapping a pair still compiles, as
 * both halves have the same type. Rows that name no fills get the faint ones.
 */
function zone(
  key: string,
  color: string,
  [min, max]: Pair<number>,
  [lower, upper]: Pair<number>,
  levels: number[],
  [upperFill, lowerFill] = FAINT_FILLS,
) {
  return call('renderZoneSub', { key, color, min, max, upper, lower, levels, upperFill, lowerFill })
}

/**
 * The main series comes first and its signal second, and the colours follow the same order.
 */
function signal(keys: Pair<string>, colors: Pair<string>) {
  return call('renderSignalSub', { keys, colors })
}

function area(key: string, color: string) {
  return call('renderAreaSub', { key, color, directionColored: false })
}

/**
 * Differs from `area` only in the flag that asks for colouring by direction.
 */
function directedArea(key: string, color: string) {
  return call('renderAreaSub', { key, color, directionColored: true })
}

/**
 * Colours match the keys by position. The range is fixed by the row and not taken from the data,
 * and a row without levels, such as ARBR, passes an empty list.
 */
function cloud(keys: Pair<string>, colors: Pair<string>, [min, max]: Pair<number>, levels: number[] = []) {
  return call('renderDualCloudSub', { keys, colors, min, max, levels })
}
