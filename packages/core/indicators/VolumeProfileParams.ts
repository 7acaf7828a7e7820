import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

export interface VolumeProfileParams {
  rowCount: number
  /** The share of the volume that the value area holds, 0 to 100. */
  valueAreaPercent: number
  /** The longest row as a fraction of the plot's width, 0 to 1 in spite of the name. */
  widthPercent: number
  opacity: number
  showPOC: boolean
  showValueArea: boolean
  /** Splits each row into buying and selling volume. */
  colorBySide: boolean
  /** The colour is written "#rrggbb". */
  valueAreaLineColor: string
  valueAreaLineStyle: 'solid' | 'dashed'
  /** The width in CSS px. */
  valueAreaLineWidth: number
}

export const DEFAULT_VOLUME_PROFILE_PARAMS: Readonly<VolumeProfileParams> = {
  rowCount: 24,
  valueAreaPercent: 70,
  widthPercent: 0.25,
  opacity: 0.35,
  showPOC: true,
  showValueArea: true,
  colorBySide: true,
  valueAreaLineColor: '#5b8def',
  valueAreaLineStyle: 'solid',
  valueAreaLineWidth: 1,
}

/** Lays outside data over settings. Numbers are brought within their limits, and a value of the wrong kind is ignored. */
export function clampVolumeProfileParams(
  given: unknown,
  current: VolumeProfileParams,
  { maxWidthPercent }: { maxWidthPercent: number },
): VolumeProfileParams {
  const fields = fieldsOf(given)
  const { valueAreaLineColor: color, valueAreaLineStyle: style } = fields
  const number = (name: keyof VolumeProfileParams, least: number, most: number) =>
    isFiniteNumber(fields[name]) ? clamp(fields[name], least, most) : (current[name] as number)
  const flag = (name: 'showPOC' | 'showValueArea' | 'colorBySide') =>
    typeof fields[name] === 'boolean' ? fields[name] : current[name]
  return {
    rowCount: Math.round(number('rowCount', 10, 100)),
    valueAreaPercent: number('valueAreaPercent', 50, 95),
    widthPercent: number('widthPercent', 0.05, maxWidthPercent),
    opacity: number('opacity', 0.05, 1),
    showPOC: flag('showPOC'),
    showValueArea: flag('showValueArea'),
    colorBySide: flag('colorBySide'),
    valueAreaLineColor: typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : current.valueAreaLineColor,
    valueAreaLineStyle: style === 'solid' || style === 'dashed' ? style : current.valueAreaLineStyle,
    valueAreaLineWidth: number('valueAreaLineWidth', 1, 4),
  }
}
