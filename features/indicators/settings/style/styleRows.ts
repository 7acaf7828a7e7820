// Which controls the style tab offers. The painters decide what a style can change, so this table repeats their
// choices; `styleRows.test.tsx` draws every type to hold the two together.
import type { Translate } from '#app/i18n/i18n.ts'
import { marketBreadthKey } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import { translateWording } from '#features/indicators/settings/texts/translateWording.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { INDICATOR_OUTPUT_LINE_NAMES, type IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { LineStyleEntry } from './lineStyles.ts'

type StyleControl = keyof LineStyleEntry

export interface StyleRow {
  /** The position in the lists of the instance's style. */
  index: number
  label: string
  controls: readonly StyleControl[]
}

/** Without a key, the label is the catalogue's name of the line. */
interface Slot {
  controls: readonly StyleControl[]
  labelKey?: string
}

const LINE: Slot = { controls: ['visible', 'color', 'lineStyle', 'lineWidth'] }
const COLOR: Slot = { controls: ['color'] }
const MARKS: Slot = { controls: ['visible', 'color'] }
/** A line that takes its colour from its slope. */
const UNCOLORED_LINE: Slot = { controls: ['visible', 'lineStyle', 'lineWidth'] }

const BY_SIGN = [colorOf('chartUi.indicator.styleAboveZero'), colorOf('chartUi.indicator.styleBelowZero')]
const BY_SLOPE = [colorOf('chartUi.indicator.styleGrowing'), colorOf('chartUi.indicator.styleShrinking')]
const BY_DIRECTION = [colorOf('chartUi.indicator.styleUp'), colorOf('chartUi.indicator.styleDown')]

/** The slots of a type in the order of its colours. A type without an entry has a plain line for each colour. */
const SLOTS: Record<string, readonly Slot[] | ((params: IndicatorParams) => readonly Slot[])> = {
  ...sameFor('ROC MOM BIAS TRIX DPO SROC AROON_OSC LINREGSLOPE ELDERFORCE COPPOCK VOLOSC CHOPZONE', []),
  ...sameFor('NORMDIST ADR UTBOT VOLSTOP DIVERGENCE VR', [LINE]),
  ...sameFor('OBV CHAIKIN PVT ASI', [UNCOLORED_LINE]),
  ...sameFor('SAR ZIGZAG CVD', [COLOR]),
  ...sameFor('SUPERTREND MACD KLINGER DMA BULLBEAR', [COLOR, COLOR]),
  ...sameFor('AO ACC GATOR', BY_SLOPE),
  ...sameFor('NETVOL HEIKIN_ASHI WEIS_WAVE EFFORT_RESULT', BY_DIRECTION),
  NVI_PVI: [LINE, LINE],
  NINE_TURN: [MARKS, MARKS],
  BBI: [{ controls: ['color', 'lineStyle', 'lineWidth'] }],
  QQE_MOD: [COLOR, COLOR, COLOR],
  HALFTREND: [COLOR, COLOR, colorOf('chartUi.indicator.styleUpChannel'), colorOf('chartUi.indicator.styleDownChannel')],
  SQUEEZE: [...BY_SIGN, colorOf('chartUi.indicator.styleSqueezeDots')],
  WADDAH: [...BY_DIRECTION, colorOf('dataUi.indicatorWording.explosionLine')],
  POCKETVOL: [
    colorOf('chartUi.indicator.stylePocketPivot'),
    colorOf('chartUi.indicator.styleHeavyUp'),
    colorOf('chartUi.indicator.styleHeavyDown'),
    colorOf('chartUi.indicator.styleDriedUp'),
    colorOf('chartUi.indicator.styleOtherBars'),
  ],
  AVWAP: ({ stdDevBands = 2 }) => Array<Slot>(1 + 2 * Number(stdDevBands)).fill(LINE),
  MKTBREADTH(params) {
    const line = { ...LINE, labelKey: 'chartUi.indicator.styleLine' }
    return marketBreadthKey(params) === 'trin' ? [line] : [line, BY_SIGN[1]!]
  },
}

/** `params` is a finished record. Colours that no row names change nothing on the chart. */
export function styleRowsOf(entry: IndicatorMeta, params: IndicatorParams, t: Translate): StyleRow[] {
  const { type } = entry
  const averages = averagesOf(entry, params)
  if (averages) return averages.map((label, index) => ({ index, label, controls: LINE.controls }))
  const slots = SLOTS[type] ?? entry.defaultColors.map(() => LINE)
  const names = INDICATOR_OUTPUT_LINE_NAMES.get(type)
  return (typeof slots === 'function' ? slots(params) : slots).map(({ controls, labelKey }, index) => ({
    index,
    label: labelKey ? t(labelKey) : translateWording(names?.[index] ?? type, t),
    controls,
  }))
}

/** Returns the labels of the types whose parameters say how many averages they draw. */
function averagesOf({ type, defaultParams }: IndicatorMeta, params: IndicatorParams): string[] | undefined {
  const { periods, basePeriod, count } = { ...defaultParams, ...params }
  if (type === 'RAINBOW') return Array.from({ length: Number(count) }, (_, k) => `EMA ${(k + 1) * Number(basePeriod)}`)
  if (type === 'GMMA') return INDICATOR_OUTPUT_LINE_NAMES.get(type)!.map((period) => `EMA ${period}`)
  const takesPeriods = 'periods' in defaultParams && Array.isArray(periods)
  return takesPeriods ? periods.map((period) => `${type} ${period}`) : undefined
}

function colorOf(labelKey: string): Slot {
  return { ...COLOR, labelKey }
}

function sameFor(types: string, slots: readonly Slot[]) {
  return Object.fromEntries(types.split(' ').map((type) => [type, slots]))
}
