/*
 * Draws small line icons for chart analyses, looked up by type. The shapes are built once, when
 * the module loads, and hold little styling of their own: the surrounding svg, made on each call,
 * gives them their stroke, and `currentColor` lets them take the text colour of the place where
 * they stand. A new icon needs just an entry in the table, drawn within the 18-unit square.
 */
import type { ReactElement } from 'react'

/**
 * The opacity of shapes that stand back behind the main line of a motif.
 */
const FAINT = 0.35
/**
 * Spread on a shape, or on a group around several, it reverses the svg's defaults of an outline
 * without a fill.
 */
const SOLID = { fill: 'currentColor', stroke: 'none' }

/** The drawing of each tool's icon, in a square of 18 × 18 units. */
const MOTIFS: Record<string, ReactElement> = {
  VOLUME_PROFILE: (
    <g {...SOLID}>
      <rect x="2" y="11" width="2.5" height="4" opacity="0.4" />
      <rect x="5.8" y="8.5" width="2.5" height="6.5" opacity="0.6" />
      <rect x="9.7" y="6" width="2.5" height="9" opacity="0.8" />
      <rect x="13.5" y="3" width="2.5" height="12" />
    </g>
  ),
  SMC: (
    <>
      <path d="M2 3h6v3H2zM10 12h6v3h-6z" {...SOLID} opacity={FAINT} />
      <path d="m2 15 4.5-7 4 2.5L16 3" />
    </>
  ),
  CHANLUN: (
    <>
      <rect x="4" y="6.5" width="10" height="5" opacity={FAINT} />
      <path d="M2 15 6 5l3 7.5L12 6l1.5 5.5L16 3" />
    </>
  ),
  DOW_THEORY: (
    <>
      <path d="m2 15 4.5-8 4 4.5L16 3" />
      <circle cx="6.5" cy="7" r="1.6" {...SOLID} />
      <circle cx="10.5" cy="11.5" r="1.6" {...SOLID} />
    </>
  ),
  RESONANCE: (
    <>
      <circle cx="9" cy="9" r="2" {...SOLID} />
      <circle cx="9" cy="9" r="4.5" opacity="0.7" />
      <circle cx="9" cy="9" r="7.25" opacity={FAINT} />
    </>
  ),
  DIVERGENCE_PANEL: (
    <>
      <path d="M2 14h4.5V9h5V4H16" />
      <path d="m2 5 14 9" opacity={FAINT} />
    </>
  ),
  PATTERNS: (
    <>
      <path d="M2 15 5.5 4 9 11l3.5-7L16 15" />
      <path d="M1.5 11.5h15" strokeDasharray="1.5 2.5" opacity="0.6" />
    </>
  ),
  MAIN_FORCE: (
    <>
      <path d="M2 11h6v4H2zM10 3h6v4h-6z" {...SOLID} opacity={FAINT} />
      <path d="M2 13h5l4-8h5" />
    </>
  ),
  WYCKOFF: (
    <>
      <rect x="2" y="8" width="10" height="7" fill="currentColor" fillOpacity="0.12" strokeDasharray="1.5 2.5" />
      <path d="m4 13 2.5-2.5L9 13l7-10" />
    </>
  ),
}

/** Returns the icon that marks an analysis in a list of indicators, or null for a type that has none. */
export function renderResearchToolIcon(type: string): ReactElement | null {
  // A plain lookup would also find what objects inherit: "toString" would give a function, which
  // React can't render, instead of null.
  if (!Object.hasOwn(MOTIFS, type)) return null
  return (
    <svg
      width="18"
      height="18"
      viewBox="0 0 18 18"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.25"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
    >
      {MOTIFS[type]}
    </svg>
  )
}
