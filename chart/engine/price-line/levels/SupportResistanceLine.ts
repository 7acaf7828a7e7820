import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'

export type LevelTier = 'A' | 'B' | 'C'

export interface SupportResistanceLine {
  price: number
  /** The zone around the line; 0.2 % to either side unless given. */
  priceMin?: number
  priceMax?: number
  type: 'support' | 'resistance'
  /** "A" is the strongest. A level without one looks like "B" and lies under the others. */
  tier?: LevelTier
  /** Support that has become resistance, or the reverse. */
  isRoleReversed?: boolean
  /** Several timeframes agree on it. */
  isConfluence?: boolean
  /** Makes it pulse. */
  nearCurrent?: boolean
  isDimmed?: boolean
  /** From 0 to 100; 50 unless given. */
  strength?: number
  /** The weight of its timeframe; 1 unless given. */
  tfWeight?: number
  touches?: number
  /** The price unless given. */
  label?: string
  /** Of line and label; the zone keeps the colour of its type. */
  color?: string
}

const COLORS = { support: GREEN, resistance: RED, roleReversed: '#f9a825' }
const DIMMED = { alpha: 0.3, width: 0.7, outlineAlpha: 0.08, textAlpha: 0.3 }
const ZONE = { confluenceAlpha: 0.05, pulseAlpha: 0.08, maxAlpha: 0.38 }
const LABEL_PULSE_ALPHA = 0.12

interface TierLook {
  /** The width in CSS px, what a strength of 100 adds to it, and what each step of the timeframe's weight does. */
  line: { width: number; byStrength: number; byWeight: number; alpha: number; pulseAlpha: number; dash: number[] }
  /** 0 for no zone. */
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
    /** It glows, and near the current price it gets a dot. */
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
