import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'

type LevelTier = 'A' | 'B' | 'C'

export interface SupportResistanceLine {
  price: number
  /** The bounds of the zone around the line. They default to 0.2 % on either side. */
  priceMin?: number
  priceMax?: number
  type: 'support' | 'resistance'
  /** "A" is the strongest. A level without one looks like "B" and lies under the others. */
  tier?: LevelTier
  /** True for support that has become resistance, or the reverse. */
  isRoleReversed?: boolean
  /** True when several timeframes agree on the level. */
  isConfluence?: boolean
  /** True when the level is near the current price, which makes it pulse. */
  nearCurrent?: boolean
  isDimmed?: boolean
  /** The strength runs from 0 to 100, and defaults to 50. */
  strength?: number
  /** The weight of the level's timeframe. The default is 1. */
  tfWeight?: number
  touches?: number
  /** The label defaults to the price. */
  label?: string
  /** The colour of the line and the label. The zone keeps the colour of its type. */
  color?: string
}

const COLORS = { support: GREEN, resistance: RED, roleReversed: '#f9a825' }
const DIMMED = { alpha: 0.3, width: 0.7, outlineAlpha: 0.08, textAlpha: 0.3 }
const ZONE = { confluenceAlpha: 0.05, pulseAlpha: 0.08, maxAlpha: 0.38 }
const LABEL_PULSE_ALPHA = 0.12

interface TierLook {
  /**
   * `width` is in CSS px. A strength of 100 adds `byStrength` to it, and each step of the timeframe's weight adds
   * `byWeight`.
   */
  line: { width: number; byStrength: number; byWeight: number; alpha: number; pulseAlpha: number; dash: number[] }
  /** The zone's opacity. With 0 no zone is drawn. */
  zoneAlpha: number
  label: { weight: number; fillAlpha: number; confluenceFillAlpha: number; outlineAlpha: number; textAlpha: number }
}

const MINOR_LABEL = { weight: 400, fillAlpha: 0.1, confluenceFillAlpha: 0.18, outlineAlpha: 0.25, textAlpha: 0.75 }

const TIERS: Record<LevelTier, TierLook> = {
  A: {
    line: { width: 1.8, byStrength: 0.7, byWeight: 0.3, alpha: 0.75, pulseAlpha: 0.25, dash: [] },
    zoneAlpha: 0.13,
    label: { weight: 600, fillAlpha: 0.18, confluenceFillAlpha: 0.28, outlineAlpha: 0.55, textAlpha: 0.95 },
  },
  B: {
    line: { width: 1, byStrength: 0.5, byWeight: 0, alpha: 0.5, pulseAlpha: 0, dash: [9, 5] },
    zoneAlpha: 0.07,
    label: MINOR_LABEL,
  },
  C: {
    line: { width: 0.7, byStrength: 0, byWeight: 0, alpha: 0.28, pulseAlpha: 0, dash: [3, 5] },
    zoneAlpha: 0,
    label: MINOR_LABEL,
  },
}

export type LevelLook = ReturnType<typeof levelLook>

/** `pulse` runs from 0 to 1, and moves only the levels near the current price. */
export function levelLook(level: SupportResistanceLine, pulse: number) {
  const { tier = 'B', strength = 50, tfWeight = 1, isDimmed, isConfluence, isRoleReversed, nearCurrent } = level
  const { line, zoneAlpha, label } = TIERS[tier]
  const beat = nearCurrent ? pulse : 0
  const dimming = isDimmed ? DIMMED.alpha : 1
  const zoneColor = COLORS[isRoleReversed ? 'roleReversed' : level.type]
  const width = line.width + (strength / 100) * line.byStrength + (tfWeight - 1) * line.byWeight
  const litZoneAlpha = zoneAlpha * dimming + (isConfluence ? ZONE.confluenceAlpha : 0) + ZONE.pulseAlpha * beat
  return {
    color: (!isRoleReversed && level.color) || zoneColor,
    /** A level that stands out glows, and gets a dot when it is near the current price. */
    standsOut: tier === 'A' && !isDimmed,
    zone:
      zoneAlpha === 0
        ? undefined
        : { color: zoneColor, alpha: Math.min(ZONE.maxAlpha, litZoneAlpha), outlined: tier === 'A' && isConfluence },
    line: {
      width: isDimmed ? width * DIMMED.width : width,
      alpha: (line.alpha + line.pulseAlpha * beat) * dimming,
      dash: line.dash,
    },
    label: {
      weight: label.weight,
      fillAlpha: ((isConfluence ? label.confluenceFillAlpha : label.fillAlpha) + LABEL_PULSE_ALPHA * beat) * dimming,
      outlineAlpha: isDimmed ? DIMMED.outlineAlpha : label.outlineAlpha,
      textAlpha: isDimmed ? DIMMED.textAlpha : label.textAlpha,
    },
  }
}
