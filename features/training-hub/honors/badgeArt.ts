// Badges as data: the screen draws them as vectors, the poster onto its canvas. All lengths are units of a square view.
import type { HonorKey } from '#packages/core/training/honors.ts'
import { LEAGUE_TIERS, type LeagueTier } from '#packages/core/wire/drillHub.ts'
import { ruleOf, type HonorTone } from '#features/training-hub/model/honors.ts'
import { GLYPH_OF_HONOR, type HonorGlyph } from './honorGlyphs.ts'
import * as shape from './badgeShapes.ts'

/**
 * The centre 32 and most other coordinates are written out as numbers, here and in the shapes.
 * Changing this constant alone would move the mirrored halves and the view, but not scale the
 * drawings.
 */
export const HONOR_ART_SIZE = 64

/**
 * `light`, `mid` and `dark` feed the gradients, `rim` draws the outlines and `ink` the dark signs
 * on the plate.
 */
interface Palette {
  light: string
  mid: string
  dark: string
  rim: string
  ink: string
}

/** Runs from (x1, y1) to (x2, y2). */
export interface ArtGradient {
  /**
   * In units of the view, not fractions of the painted shape, so several shapes with the same
   * gradient share one continuous light.
   */
  x1: number
  y1: number
  x2: number
  y2: number
  stops: readonly (readonly [offset: number, color: string])[]
}

/**
 * Either a colour as it is, or the name of an entry in the `gradients` of the same record.
 */
type Paint = string | { grad: string }

/**
 * The two kinds are told apart by the presence of `glyph` or `d`. A missing `fill` or `stroke`
 * means that none is painted, and a missing `op` means fully opaque.
 */
export type ArtLayer =
  | { d: string; fill?: Paint; stroke?: Paint; sw?: number; op?: number; dash?: boolean }
  | { glyph: HonorGlyph; cx: number; cy: number; size: number; color: string; op?: number }

export interface BadgeArtRecord {
  gradients: Record<string, ArtGradient>
  /** Drawn in this order. */
  layers: ArtLayer[]
}

/** The colours of medals stay the same in every theme, like the metals themselves. */
export const HONOR_TONES: Record<HonorTone, Palette> = {
  gold: { light: '#FFE38F', mid: '#F2B632', dark: '#B27410', rim: '#6E4308', ink: '#4A2C04' },
  silver: { light: '#EEF3F8', mid: '#B9C4D0', dark: '#7C8896', rim: '#434D59', ink: '#2C343E' },
  bronze: { light: '#F3C39B', mid: '#C98350', dark: '#8A5027', rim: '#512B11', ink: '#381C09' },
  neutral: { light: '#C9D3DD', mid: '#8C98A6', dark: '#5C6674', rim: '#333B46', ink: '#262C35' },
}
const STEEL: Palette = { light: '#DCE8EC', mid: '#8FA9B2', dark: '#536A74', rim: '#2B3B42', ink: '#1D2A30' }
/**
 * The first three tiers share the medal colours, so a change to those recolours the league badges
 * as well.
 */
const TIER_PALETTES: Record<LeagueTier, Palette> = {
  bronze: HONOR_TONES.bronze,
  silver: HONOR_TONES.silver,
  gold: HONOR_TONES.gold,
  platinum: { light: '#C8F3EC', mid: '#5FC2B5', dark: '#2A7F77', rim: '#12443F', ink: '#0B302C' },
  diamond: { light: '#CBE2FF', mid: '#6FA6EF', dark: '#3563B0', rim: '#1B3566', ink: '#12264B' },
  master: { light: '#E6D2FF', mid: '#A67BE6', dark: '#6A3FAE', rim: '#3A1D67', ink: '#28124A' },
}
const RIBBON_RED = ['#E5545C', '#96222C'] as const
const RIBBON_BLUE = ['#5C8FE0', '#274E91'] as const
const LAUREL = ['#7CC48B', '#2F7D46'] as const
const CROWN_GEMS = ['#E5484D', '#4C8DF0', '#3FB07A']
const ACCENTS: Partial<Record<HonorKey, string>> = { steady: '#3FB07A', sharpshooter: '#E5484D', one_shot: '#F2A81D' }

/** The outer outline of every badge. Pending badges are dashed by it. */
const OUTLINE_WIDTH = 1.4
/**
 * Multiplies the opacity that a layer already has, rather than replacing it.
 */
const PENDING_OPACITY = 0.55
/**
 * Only streaks and milestones show these stars. Champion medals and skills ignore them.
 */
const STARS: Record<HonorTone, number> = { gold: 3, silver: 2, bronze: 1, neutral: 0 }

export function buildLeagueTierArt(tier: LeagueTier | null, { pending = false } = {}): BadgeArtRecord {
  // Somebody without a tier gets the pending look even if `pending` is false. This check also
  // guarantees a real tier for the palette lookup in the next line.
  const isPending = pending || !tier
  const colors = isPending ? HONOR_TONES.neutral : TIER_PALETTES[tier]
  // The tier's place in `LEAGUE_TIERS` drives both wings and chevrons, so reordering that list
  // changes the drawings. Without a tier, level 0 yields a single grey chevron.
  const level = tier ? LEAGUE_TIERS.indexOf(tier) : 0
  const gradients = {
    ...gradientsOf(colors),
    gem: {
      x1: 20,
      y1: 16,
      x2: 44,
      y2: 46,
      stops: [
        [0, '#FFFFFF'],
        [0.4, colors.light],
        [1, colors.mid],
      ] as const,
    },
  }
  // Tiers below platinum have no wings. From platinum on, the level itself is the number of pairs,
  // so a tier at index 4 gets four.
  const wings = level < LEAGUE_TIERS.indexOf('platinum') ? 0 : level
  // Painted from back to front: the shields cover the stems of the wings, and the gloss lies over
  // the emblem.
  const layers: ArtLayer[] = [
    ...wingPairs(wings, { y: 24, length: 15, width: 3.6, colors }),
    ...shields(colors),
    ...tierEmblem(tier, level, colors),
    shine('M16 20A16 16 0 0 1 48 20Q32 27 16 20Z'),
  ]
  // A pending badge keeps the emblem and wings of its tier and only loses colour and strength.
  return isPending ? dimmed({ gradients, layers }) : { gradients, layers }
}

interface HonorArtOptions {
  pending?: boolean
  leagueTier?: LeagueTier | null
}

export function buildHonorArt(
  key: HonorKey,
  tone: HonorTone,
  { pending = false, leagueTier = null }: HonorArtOptions = {},
): BadgeArtRecord {
  const { kind } = ruleOf(key)
  // League honours take their look from the tier, so `tone` has no effect on them. If `leagueTier`
  // is missing, the badge is drawn as pending.
  if (kind === 'league') return buildLeagueTierArt(leagueTier, { pending })
  // Pending wins over everything else. Skills are steel whatever their tone.
  const colors = pending ? HONOR_TONES.neutral : kind === 'skill' ? STEEL : HONOR_TONES[tone]
  const stars = pending ? 0 : STARS[tone]
  const art: BadgeArtRecord = {
    gradients: gradientsOf(colors),
    layers:
      kind === 'champion'
        ? championLayers(key, colors)
        : kind === 'skill'
          ? skillLayers(key, colors, pending)
          : levelLayers(key, kind, colors, stars),
  }
  return pending ? dimmed(art) : art
}

function gradientsOf({ light, mid, dark }: Palette): Record<string, ArtGradient> {
  // Both x are 0, so the colour changes from top to bottom only, at the same heights for both
  // halves of a mirrored pair.
  const falling = (y1: number, y2: number, [from, to]: readonly [string, string]): ArtGradient => ({
    x1: 0,
    y1,
    x2: 0,
    y2,
    stops: [
      [0, from],
      [1, to],
    ],
  })
  // `metal` runs from light at the top left to dark at the bottom right, and `plate` the other way
  // round, which makes the inner plate look sunk into its frame. Ribbons and laurel keep their
  // colours in every palette, pending ones included.
  return {
    metal: {
      x1: 10,
      y1: 4,
      x2: 54,
      y2: 60,
      stops: [
        [0, light],
        [0.45, mid],
        [1, dark],
      ],
    },
    plate: {
      x1: 14,
      y1: 8,
      x2: 50,
      y2: 56,
      stops: [
        [0, dark],
        [0.6, mid],
        [1, light],
      ],
    },
    ribbonRed: falling(40, 64, RIBBON_RED),
    ribbonBlue: falling(40, 64, RIBBON_BLUE),
    laurel: falling(8, 48, LAUREL),
  }
}

function championLayers(key: HonorKey, colors: Palette): ArtLayer[] {
  const { light, rim } = colors
  // Ranks get a plain disc on a blue ribbon, the other champions a jagged one on a red ribbon. In
  // both, the ribbon comes first so that the disc hides its upper ends.
  if (ruleOf(key).isRank) {
    return [
      ...ribbon(
        [
          [22, 40],
          [15, 62],
          [23, 57.5],
          [29, 62],
          [31, 46],
        ],
        'ribbonBlue',
        colors,
      ),
      { d: shape.circle(32, 28, 25), fill: { grad: 'metal' }, stroke: rim, sw: OUTLINE_WIDTH },
      { d: shape.circle(32, 28, 19), fill: { grad: 'plate' } },
      { d: shape.circle(32, 28, 16), stroke: light, op: 0.6 },
      ...glyphPair(key, 28, 22, colors),
      shine('M13.5 24A19 19 0 0 1 50.5 24Q32 30 13.5 24Z'),
      ...(key === 'month_top3' ? [8, 56].map((x) => star(shape.star(x, 12, 4.6), colors)) : []),
    ]
  }
  // The month's champion stands out by a larger burst, a larger sign and a crown. The day's
  // champion is the only one of this group without laurels.
  const isMonth = key === 'month_champion'
  const [outer, inner] = isMonth ? [28, 24.5] : [27, 24]
  return [
    ...ribbon(
      [
        [21, 44],
        [13, 62],
        [21, 57.5],
        [27, 62],
        [30, 47],
      ],
      'ribbonRed',
      colors,
    ),
    ...(key === 'day_champion' ? [] : laurels()),
    { d: shape.burst(32, 29, outer, inner, 16), fill: { grad: 'metal' }, stroke: rim, sw: OUTLINE_WIDTH },
    { d: shape.circle(32, 29, 19.5), fill: { grad: 'plate' } },
    { d: shape.circle(32, 29, 16.5), stroke: light, op: 0.6 },
    ...glyphPair(key, 29, isMonth ? 24 : 22, colors),
    shine(),
    ...(isMonth ? monthCrown(colors) : []),
  ]
}

function monthCrown({ rim }: Palette): ArtLayer[] {
  // The crown sits on top of the medal, while the three gems lie at its lower edge, at x 23, 32
  // and 41.
  return [
    {
      d: shape.polygon([
        [22, 9],
        [20.5, 0.8],
        [27, 4.6],
        [32, -1],
        [37, 4.6],
        [43.5, 0.8],
        [42, 9],
      ]),
      fill: { grad: 'metal' },
      stroke: rim,
      sw: OUTLINE_WIDTH,
    },
    ...CROWN_GEMS.map((fill, index) => ({ d: shape.circle(23 + 9 * index, 54, 2.4), fill, stroke: rim, sw: 0.8 })),
  ]
}

function levelLayers(key: HonorKey, kind: 'streak' | 'milestone', colors: Palette, stars: number): ArtLayer[] {
  const isStreak = kind === 'streak'
  // The notches at both ends lie at 50.5, halfway between 43 and 58. The stars of a milestone are
  // centred on the same height.
  const banner: ArtLayer = {
    d: shape.polygon([
      [10, 43],
      [54, 43],
      [49, 50.5],
      [54, 58],
      [10, 58],
      [15, 50.5],
    ]),
    fill: { grad: 'ribbonRed' },
    stroke: colors.rim,
    sw: OUTLINE_WIDTH,
  }
  // A streak has three pairs of wings and its stars directly on the shield. A milestone has the
  // banner instead, which must precede the stars or it would cover them. Three stars stand at x
  // 22, 32 and 42, and none are drawn for a count of 0.
  return [
    ...wingPairs(isStreak ? 3 : 0, { y: 25, length: 14, width: 3.6, colors }),
    ...shields(colors),
    ...glyphPair(key, isStreak ? 29 : 28, 22, colors),
    shine('M16 20A16 16 0 0 1 48 20Q32 27 16 20Z'),
    ...(isStreak ? [] : [banner]),
    ...shape.starRow(stars, isStreak ? 47 : 50.5).map((d) => star(d, colors)),
  ]
}

function skillLayers(key: HonorKey, colors: Palette, pending: boolean): ArtLayer[] {
  // Grey serves both for pending badges and for keys that have no accent of their own.
  const accent = (!pending && ACCENTS[key]) || HONOR_TONES.neutral.mid
  // `y` is the upper tip and the shape is 11 high, so the two at 1 and 52 span 1 to 12 and 52 to
  // 63, mirrored about the middle.
  const diamond = (y: number) =>
    shape.polygon([
      [32, y],
      [37, y + 5.5],
      [32, y + 11],
      [27, y + 5.5],
    ])
  return [
    { d: shape.hexagon(0), fill: { grad: 'metal' }, stroke: colors.rim, sw: OUTLINE_WIDTH },
    { d: shape.hexagon(5), fill: { grad: 'plate' }, stroke: accent, sw: 1.8 },
    ...glyphPair(key, 32, 24, colors),
    ...[1, 52].map((y) => ({ d: diamond(y), fill: accent, stroke: colors.rim, sw: 0.8 })),
    shine('M14 26A19 19 0 0 1 50 26Q32 32 14 26Z'),
  ]
}

/** Bronze to gold count chevrons, the higher tiers have a gem of their own. */
function tierEmblem(tier: LeagueTier | null, level: number, { light, ink, rim }: Palette): ArtLayer[] {
  // Needs the gradient `gem`, which only `buildLeagueTierArt` adds to its record.
  const gem = (points: shape.Point[]): ArtLayer => ({
    d: shape.polygon(points),
    fill: { grad: 'gem' },
    stroke: rim,
    sw: 1.2,
  })
  const small = (x: number, y: number): ArtLayer => ({ d: shape.star(x, y, 4), fill: light })
  switch (tier) {
    case 'platinum':
      return [
        gem([
          [32, 22],
          [41, 31],
          [32, 44],
          [23, 31],
        ]),
        small(32, 16),
      ]
    case 'diamond':
      return [
        gem([
          [22, 24],
          [27, 18],
          [37, 18],
          [42, 24],
          [32, 46],
        ]),
        { d: 'M22 24H42M27 18L29 24L32 46L35 24L37 18', stroke: rim, op: 0.6 },
      ]
    case 'master':
      return [
        gem([
          [20, 34],
          [18, 20],
          [26, 27],
          [32, 16],
          [38, 27],
          [46, 20],
          [44, 34],
        ]),
        { d: 'M20 37H44V42H20Z', fill: { grad: 'gem' }, stroke: rim, sw: 1.2 },
        { d: shape.circle(32, 39, 2.4), fill: ink },
        small(24, 41),
        small(40, 41),
      ]
    // Also taken when there is no tier. Chevrons are 7 apart and 8 high, and the start moves up by
    // 3.5 for each, which keeps the group centred on 34.5. Level 2 gives three, at 23.5, 30.5 and
    // 37.5. Each has a faint light line one unit higher, as a lit edge.
    default: {
      const count = level + 1
      return Array.from({ length: count }, (_, index) => 34 - 3.5 * count + 7 * index).flatMap((y) => [
        { d: shape.chevron(y), stroke: ink, sw: 3.2 },
        { d: shape.chevron(y - 1), stroke: light, op: 0.55 },
      ])
    }
  }
}

/**
 * Only the outer shield has the outline width, so only that one is dashed while pending.
 */
function shields({ rim }: Palette): ArtLayer[] {
  return [
    { d: shape.shield(0), fill: { grad: 'metal' }, stroke: rim, sw: OUTLINE_WIDTH },
    { d: shape.shield(4.5), fill: { grad: 'plate' }, stroke: rim, sw: 1.2 },
  ]
}

/**
 * Each further pair sits 4 lower, is 1.5 shorter and lies 6 degrees flatter. With y 24 and length
 * 15, the third pair starts at 32, is 12 long and points to 184 and -4 degrees. The stems at x 11
 * and 53 are just inside the shield, which has to be drawn later to hide them.
 */
function wingPairs(
  count: number,
  { y, length, width, colors }: { y: number; length: number; width: number; colors: Palette },
): ArtLayer[] {
  return Array.from({ length: count }, (_, pair) => pair).flatMap((pair) =>
    [
      { x: 11, angle: 196 - 6 * pair },
      { x: 53, angle: -16 + 6 * pair },
    ].map(({ x, angle }) => ({
      d: shape.leaf(x, y + 4 * pair, angle, length - 1.5 * pair, width),
      fill: { grad: 'metal' },
      stroke: colors.rim,
      sw: 0.8,
    })),
  )
}

/**
 * Six leaves on each side climb from y 44 to 17 and grow steeper, from 18 to 58 degrees. The sine
 * bends the stem by up to about 1.5 units. The right side is the mirror image: x becomes 64 - x
 * and the angle 180 minus the left one.
 */
function laurels(): ArtLayer[] {
  return Array.from({ length: 6 }, (_, leaf) => leaf).flatMap((leaf) => {
    const x = 9 + 1.5 * Math.sin(0.18 * leaf * Math.PI)
    const y = 44 - 5.4 * leaf
    return [shape.leaf(x, y, -18 - 8 * leaf, 9, 3.2), shape.leaf(HONOR_ART_SIZE - x, y, 198 + 8 * leaf, 9, 3.2)].map(
      (d) => ({ d, fill: { grad: 'laurel' }, stroke: LAUREL[1], sw: 0.8 }),
    )
  })
}

/**
 * Takes the left tail only and mirrors it about the middle, so a point at x 22 returns at 42.
 */
function ribbon(tail: shape.Point[], grad: string, { rim }: Palette): ArtLayer[] {
  const other = tail.map(([x, y]): shape.Point => [HONOR_ART_SIZE - x, y])
  return [tail, other].map((points) => ({
    d: shape.polygon(points),
    fill: { grad },
    stroke: rim,
    sw: OUTLINE_WIDTH,
  }))
}

/** The sign with a light edge below it, as if it were engraved. */
function glyphPair(key: HonorKey, cy: number, size: number, { light, ink }: Palette): ArtLayer[] {
  const glyph = GLYPH_OF_HONOR[key]
  // The light copy has to come first, shifted slightly right and down, so that the dark sign
  // leaves just its edge visible.
  return [
    { glyph, cx: 32.5, cy: cy + 0.9, size, color: light, op: 0.55 },
    { glyph, cx: 32, cy, size, color: ink },
  ]
}

function star(d: string, { light, rim }: Palette): ArtLayer {
  return { d, fill: light, stroke: rim, sw: 0.8 }
}

/**
 * Translucent white, laid over what was drawn before it. Layers added after it, such as banners,
 * stars or the crown, stay without gloss.
 */
function shine(d = 'M14 24A19 19 0 0 1 50 24Q32 31 14 24Z'): ArtLayer {
  return { d, fill: '#FFFFFF', op: 0.28 }
}

/** What is still to be earned. */
function dimmed({ gradients, layers }: BadgeArtRecord): BadgeArtRecord {
  // Copies each layer instead of changing it. An opacity of 0.6 becomes 0.33, and a layer without
  // one gets 0.55. The outline is recognised by its exact width, so any path given `OUTLINE_WIDTH`
  // is dashed, and an outline with another width would stay solid.
  return {
    gradients,
    layers: layers.map((layer) => ({
      ...layer,
      op: (layer.op ?? 1) * PENDING_OPACITY,
      ...('d' in layer && layer.sw === OUTLINE_WIDTH && { dash: true }),
    })),
  }
}
