/*
 * Converts the volume profile settings to a record of numbers and back. Packing takes typed
 * settings and checks nothing, whereas unpacking takes any record and reads most fields through
 * helpers that return undefined for an unusable value, which lets the default step in. Both
 * directions must agree on the key `valueAreaLineColorRgb` and on the number for a dashed line.
 */
import {
  DEFAULT_VOLUME_PROFILE_PARAMS as DEFAULTS,
  type VolumeProfileParams,
} from '#packages/core/indicators/VolumeProfileParams.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/**
 * Any other stored value, a missing one included, reads back as solid.
 */
const DASHED = 1
const WHITE_RGB = 0xffffff

/** The settings as numbers only, which is all that the `params` of a "VOLUME_PROFILE" instance can hold. */
export type PackedVolumeProfileParams = Record<
  Exclude<keyof VolumeProfileParams, 'valueAreaLineColor'> | 'valueAreaLineColorRgb',
  number
>

/**
 * Switches become 0 or 1. The colour must be "#" and six hexadecimal digits: "#00a0ff" is stored
 * as 41215, but a short "#fff" would come back as "#000fff".
 */
export function packVolumeProfileParams(params: VolumeProfileParams): PackedVolumeProfileParams {
  return {
    rowCount: params.rowCount,
    valueAreaPercent: params.valueAreaPercent,
    widthPercent: params.widthPercent,
    opacity: params.opacity,
    showPOC: Number(params.showPOC),
    showValueArea: Number(params.showValueArea),
    colorBySide: Number(params.colorBySide),
    valueAreaLineColorRgb: Number.parseInt(params.valueAreaLineColor.slice(1), 16),
    valueAreaLineStyle: params.valueAreaLineStyle === 'dashed' ? DASHED : 0,
    valueAreaLineWidth: params.valueAreaLineWidth,
  }
}

/** A value that is missing or has the wrong type takes its default. The renderer applies the limits. */
export function unpackVolumeProfileParams(stored?: Readonly<Record<string, unknown>> | null): VolumeProfileParams {
  const packed = stored ?? {}
  // The fallback uses `??` and not `||`, because 0 and false are valid settings that must not turn
  // into the default.
  return {
    rowCount: readNumber(packed.rowCount) ?? DEFAULTS.rowCount,
    valueAreaPercent: readNumber(packed.valueAreaPercent) ?? DEFAULTS.valueAreaPercent,
    widthPercent: readNumber(packed.widthPercent) ?? DEFAULTS.widthPercent,
    opacity: readNumber(packed.opacity) ?? DEFAULTS.opacity,
    showPOC: readSwitch(packed.showPOC) ?? DEFAULTS.showPOC,
    showValueArea: readSwitch(packed.showValueArea) ?? DEFAULTS.showValueArea,
    colorBySide: readSwitch(packed.colorBySide) ?? DEFAULTS.colorBySide,
    valueAreaLineColor: readColor(packed.valueAreaLineColorRgb) ?? DEFAULTS.valueAreaLineColor,
    valueAreaLineStyle: packed.valueAreaLineStyle === DASHED ? 'dashed' : 'solid',
    valueAreaLineWidth: readNumber(packed.valueAreaLineWidth) ?? DEFAULTS.valueAreaLineWidth,
  }
}

function readNumber(value: unknown): number | undefined {
  return isFiniteNumber(value) ? value : undefined
}

function readSwitch(value: unknown): boolean | undefined {
  if (typeof value === 'number') return value !== 0
  return typeof value === 'boolean' ? value : undefined
}

function readColor(rgb: unknown): string | undefined {
  // NaN and fractions fail the integer test, and the upper limit keeps the result at six digits.
  if (typeof rgb !== 'number' || !Number.isInteger(rgb) || rgb < 0 || rgb > WHITE_RGB) return undefined
  // 41215 is "a0ff" in hexadecimal; the padding restores "#00a0ff".
  return `#${rgb.toString(16).padStart(6, '0')}`
}
