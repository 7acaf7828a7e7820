/*
 * Turns badge data into SVG and wraps it in a labelled, optionally explained badge. `HonorBadge`
 * and `LeagueTierBadge` work out state, tone and texts, have the art built from them, and pass the
 * record to `BadgeArt`. That one defines the gradients under ids of its own and paints the layers
 * in array order, so later layers cover earlier ones. The drawing is hidden from screen readers,
 * which get the label of the surrounding span instead.
 */
import { useId } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { HonorBadgeRecord, HonorRecord } from '#packages/core/wire/drillHub.ts'
import { honorTone, isHonorObtained } from '#features/training-hub/model/honors.ts'
import { normalizeLeagueTier } from '#features/training-hub/model/leagues.ts'
import { buildHonorArt, buildLeagueTierArt, HONOR_ART_SIZE, type ArtLayer, type BadgeArtRecord } from './badgeArt.ts'
import { GLYPH_BOX, HONOR_GLYPHS } from './honorGlyphs.ts'
import {
  formatHonorMark,
  honorAriaLabel,
  honorDescription,
  honorStatusLines,
  honorTooltipTitle,
  leagueTierLabel,
} from './honorTexts.ts'
import './badges.css'

type BadgeSize = 'sm' | 'md' | 'lg'

/** `name` tells tests and styles which badge this is. */
export function BadgeArt({ art, name }: { art: BadgeArtRecord; name: string }) {
  // Two badges of a page must not take each other's gradients.
  const prefix = useId()
  // Has to build the same id as the gradient definitions below. A missing paint becomes "none",
  // since SVG would otherwise fill the path with black.
  const paintOf = (paint: string | { grad: string } | undefined) =>
    typeof paint === 'object' ? `url(#${prefix}-${paint.grad})` : (paint ?? 'none')
  return (
    <svg viewBox={`0 0 ${HONOR_ART_SIZE} ${HONOR_ART_SIZE}`} aria-hidden focusable="false" data-art={name}>
      <defs>
        {Object.entries(art.gradients).map(([grad, { stops, ...line }]) => (
          <linearGradient key={grad} id={`${prefix}-${grad}`} gradientUnits="userSpaceOnUse" {...line}>
            {stops.map(([offset, color]) => (
              <stop key={offset} offset={offset} stopColor={color} />
            ))}
          </linearGradient>
        ))}
      </defs>
      {art.layers.map((layer, index) => (
        <Layer key={index} layer={layer} paintOf={paintOf} />
      ))}
    </svg>
  )
}

interface LayerProps {
  layer: ArtLayer
  /**
   * Handed down because only `BadgeArt` knows the prefix of its gradient ids.
   */
  paintOf: (paint: string | { grad: string } | undefined) => string
}

function Layer({ layer, paintOf }: LayerProps) {
  if ('glyph' in layer) {
    const { glyph, cx, cy, size, color, op } = layer
    // The sign is scaled from its own box first and then moved so that its centre meets `cx` and
    // `cy`: size 22 at 32 starts at 21. The stroke width of 2 is scaled along with it.
    const place = `translate(${cx - size / 2} ${cy - size / 2}) scale(${size / GLYPH_BOX})`
    return (
      <path
        d={HONOR_GLYPHS[glyph]}
        transform={place}
        fill="none"
        stroke={color}
        strokeWidth={2}
        strokeLinecap="round"
        strokeLinejoin="round"
        opacity={op}
      />
    )
  }
  // A stroke without a width, such as the light ring of the champions, is 1 wide.
  const { d, fill, stroke, sw = 1, op, dash } = layer
  return (
    <path
      d={d}
      fill={paintOf(fill)}
      stroke={paintOf(stroke)}
      strokeWidth={stroke ? sw : undefined}
      strokeLinejoin="round"
      strokeDasharray={dash ? '3 2' : undefined}
      opacity={op}
    />
  )
}

interface HonorBadgeProps {
  /**
   * Accepts a short badge record as well as a full honour with its progress and periods.
   */
  badge: HonorBadgeRecord & Partial<HonorRecord>
  size?: BadgeSize
  showLabel?: boolean
  /** False inside a button, which is the stop of the keyboard. */
  focusable?: boolean
  /**
   * False also takes the badge out of the tab order, as there would be nothing to reveal on focus.
   */
  tooltip?: boolean
}

export function HonorBadge({
  badge,
  size = 'md',
  showLabel = size === 'md',
  focusable = true,
  tooltip = true,
}: HonorBadgeProps) {
  const { t } = useI18n()
  const { key, leagueTier } = badge
  // Pending badges are drawn grey and faded, but `data-tone` still carries their tone for the
  // styles.
  const pending = !isHonorObtained(badge)
  const tone = honorTone(badge)
  const mark = formatHonorMark(badge, t)
  return (
    <Tooltip content={<HonorTooltip badge={badge} />} disabled={!tooltip}>
      <span
        role="img"
        aria-label={honorAriaLabel(badge, t)}
        className="honor-badge"
        data-size={size}
        data-honor={key}
        data-tone={tone}
        tabIndex={tooltip && focusable ? 0 : undefined}
      >
        <BadgeArt art={buildHonorArt(key, tone, { pending, leagueTier })} name={key} />
        {showLabel && (
          <span>
            {honorTooltipTitle(badge, t)}
            {mark && <small> {mark}</small>}
          </span>
        )}
      </span>
    </Tooltip>
  )
}

/**
 * The lines serve as React keys too, so no two of one badge may be the same.
 */
function HonorTooltip({ badge }: { badge: HonorBadgeRecord }) {
  const { t } = useI18n()
  return (
    <>
      <strong>{honorTooltipTitle(badge, t)}</strong>
      {[honorDescription(badge.key, t), ...honorStatusLines(badge, t)].map((line) => (
        <div key={line}>{line}</div>
      ))}
    </>
  )
}

interface LeagueTierBadgeProps {
  /**
   * Any value may come in. It is normalised before use, and nothing is rendered if no tier
   * results.
   */
  tier: unknown
  size?: BadgeSize
  showLabel?: boolean
  tooltip?: boolean
}

/** Nothing for somebody without a tier. */
export function LeagueTierBadge({
  tier: named,
  size = 'md',
  showLabel = size !== 'sm',
  tooltip = true,
}: LeagueTierBadgeProps) {
  const { t } = useI18n()
  const tier = normalizeLeagueTier(named)
  if (!tier) return null
  const label = leagueTierLabel(tier, t)
  // The tooltip holds just the label, so it is switched off where the label is already visible. By
  // default that is every size but the small one.
  return (
    <Tooltip content={label} disabled={!tooltip || showLabel}>
      <span role="img" aria-label={label} className="honor-badge" data-size={size} data-tier={tier}>
        <BadgeArt art={buildLeagueTierArt(tier)} name={`league-${tier}`} />
        {showLabel && <span>{label}</span>}
      </span>
    </Tooltip>
  )
}
