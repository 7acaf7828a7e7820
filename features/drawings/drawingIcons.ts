// The icon of every tool and group. Those that lucide lacks are drawn on its grid of 24 with a margin of 2, from the
// tool's own geometry. A small ring marks an anchor, and a line that runs on reaches the margin.
import {
  ArrowBigDown,
  ArrowBigUp,
  Brush,
  Circle,
  createLucideIcon,
  Crosshair,
  Ellipse,
  Highlighter,
  MessageSquare,
  MousePointer2,
  MoveUpRight,
  Pentagon,
  RectangleHorizontal,
  Ruler,
  Shapes,
  Spline,
  StickyNote,
  Triangle,
  Type,
} from 'lucide-react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { DrawingToolGroupId, DrawingToolId } from '#chart/drawings/catalogue/drawingToolCatalog.ts'

/**
 * A closed square from 3 to 21. Shapes that extend it begin with a move of their own, since
 * closing the path puts the pen back at 3,3.
 */
const BOX = 'M3 3h18v18H3z'
/**
 * The part that three pitchforks share: a bar from 7,9 to 15,17 and three parallel lines from its
 * two ends and its middle at 11,13. The handle is left out because the variants differ in it, and
 * each adds its own, starting at that middle.
 */
const PITCHFORK = 'M7 9l8 8M7 9l7-7M15 17l7-7M11 13L21 3'
/**
 * Negative steps go up, as y grows downwards: from 2,22 up to 8,15, down to 13,20 and up to 22,13.
 * That leaves the upper left free for the sign an icon appends.
 */
const THREE_WAVES = 'M2 22l6-7 5 5 9-7'
/**
 * Five strokes of 4 units fill the same width from 2 to 22. The highest point is at y 12, below
 * the appended signs, which end at about y 10.
 */
const FIVE_WAVES = 'M2 22l4-7 4 5 4-6 4 4 4-6'

/** Each is a path, and then the centres of its rings. */
// oxfmt-ignore
const SHAPES = {
  trendLine: ['M6.5 17.5l11-11', [5, 19], [19, 5]],
  ray: ['M6.5 17.5l5-5M14.5 9.5L22 2', [5, 19], [13, 11]],
  infoLine: ['M5.5 14.5l9-9M13 15h9v6h-9z', [4, 16], [16, 4]],
  extendedLine: ['M2 22l4.5-4.5M9.5 14.5l5-5M17.5 6.5L22 2', [8, 16], [16, 8]],
  trendAngle: ['M6.3 17.5l9.4-11M7 19h15M16 19a11 11 0 0 0-3.8-8.3', [5, 19], [17, 5]],
  horizontalLine: ['M2 12h8M14 12h8', [12, 12]],
  horizontalRay: ['M7 12h15', [5, 12]],
  verticalLine: ['M12 2v8M12 14v8', [12, 12]],
  crossLine: ['M2 12h8M14 12h8M12 2v8M12 14v8', [12, 12]],
  path: ['M4.8 17.2L9 8l5 7 7-10M16 5h5v5', [4, 19]],

  parallelChannel: ['M5.7 12L16.3 5M7.7 19L21 10', [4, 13], [18, 4], [6, 20]],
  regressionTrend: ['M3 10l18-7M3 21l18-7M6 14.3l12-4.6', [4, 15], [20, 9]],
  flatTopBottom: ['M6 6h12M18.4 7.2L5.6 17.8', [4, 6], [20, 6], [4, 19]],
  disjointChannel: ['M2 3l8 2.4M14 6.6L22 9M2 21l8-2.4M14 17.4l8-2.4', [12, 6], [12, 18]],

  fibRetracement: ['M3 4h14M3 10h18M3 15h18M7 20h14', [19, 4], [5, 20]],
  fibExtension: ['M4.7 18.1l2.6-7.2M9.3 10.5l3.4 5M16 17h6M13 10h9M13 4h9', [4, 20], [8, 9], [14, 17]],
  fibChannel: ['M2 9l14-7M2 15l20-10M6 19l16-8M14 21l8-4', [4, 20]],
  fibTimeZone: ['M4 2v8M4 14v8M9 2v20M14 2v20M22 2v20', [4, 12]],
  fibSpeedFan: ['M4.7 18.1L11 2M5.4 18.6L22 2M5.9 19.3L22 13', [4, 20]],
  fibTrendTime: ['M4 3v15M11 3v18M20 6v15M6 20h15M3 13h18', [4, 20], [20, 4]],
  fibCircle: ['M2 12a10 10 0 1 0 20 0 10 10 0 1 0-20 0M6 12a6 6 0 1 0 12 0 6 6 0 1 0-12 0', [12, 12]],
  fibSpiral: ['M13 13a2 2 0 0 0-4 0 4 4 0 0 0 8 0 7 7 0 0 0-14 0 9 9 0 0 0 9 9M13 13v0M10 2a12 12 0 0 1 12 11'],
  fibSpeedArc: ['M2 17a10 10 0 0 1 20 0M6 17a6 6 0 0 1 12 0', [12, 17]],
  fibWedge: ['M5.8 11L21 3v18L5.8 13M14 7v10', [4, 12]],
  pitchfan: ['M4.6 18.1L10 2M5.4 18.6L22 2M5.9 19.4L22 14M8 8l8 8', [4, 20]],

  pitchfork: [`${PITCHFORK}M11 13l-5.6 5.6`, [4, 20]],
  schiffPitchfork: [`${PITCHFORK}M11 13l-7 7v-5`, [4, 13]],
  modifiedSchiffPitchfork: [`${PITCHFORK}M11 13l-2.6 2.6M3 21h8`, [7, 17]],
  insidePitchfork: ['M4 10l10 10M6.5 12.5L17 2M11.5 17.5L22 7M9 15L21 3M9 15l-3.6 3.6', [4, 20]],

  gannBox: [`${BOX}M12 3v18M3 12h18`],
  gannSquare: [`${BOX}M3 3l18 18M21 3L3 21`],
  gannSquareFixed: [`${BOX}M3 21L21 3M7 12a5 5 0 1 0 10 0 5 5 0 1 0-10 0`],
  gannFan: ['M3 3v18h18M3 21L11 3M3 21L19 5M3 21l18-8'],

  xabcdPattern: ['M2 20L7 5l5 9 5-7 5 13L12 14z'],
  cypherPattern: ['M2 20L7 8l5 6 5-11 5 17zM2 20l10-6'],
  headShoulders: ['M2 20l3.5-10L9 16l3-12 3 12 3.5-6L22 20M2 16h20'],
  abcdPattern: ['M4.7 18.1L9 7l6 10 4.3-11.1', [4, 20], [20, 4]],
  trianglePattern: ['M5 7v10M6.9 5.8l11.2 5.4M6.9 18.2l11.2-5.4', [5, 5], [5, 19], [20, 12]],
  threeDrivers: ['M2 21l3-9 4 6 3-10 4 6 3-11 3 7'],

  elliottImpulse: [`${FIVE_WAVES}M11 2H6v4h3a2 2 0 0 1 0 4H6`],
  elliottCorrection: [`${THREE_WAVES}M11 3a4 4 0 1 0 0 6.5`],
  elliottTriangle: [`${FIVE_WAVES}M11 2H6v8h5M6 6h4`],
  elliottDouble: [`${THREE_WAVES}M5 2l3 4 3-4M8 6v4`],
  elliottTriple: [`${FIVE_WAVES}M5 2h6l-6 8h6`],

  cycleLines: ['M4 3v7M4 14v7M12 3v7M12 14v7M20 3v18', [4, 12], [12, 12]],
  timeCycles: ['M4 6v15M9 3v18M14 3v18M22 3v18M4 12h5', [4, 4]],
  sineLine: ['M2 12c3-11 7-11 10 0s7 11 10 0'],

  arrowMarker: ['M6.5 17.5L16 8M21 3l-8 2 6 6z', [5, 19]],

  rotatedRectangle: ['M2 14L14 2l8 8-12 12z'],
  arc: ['M3 16a9 9 0 0 1 17.8-2', [12, 16], [20.5, 16]],
  doubleCurve: ['M6 19c10 0 2-14 12-14', [4, 19], [20, 5]],

  longPosition: [`${BOX}M3 15h18M9 11l3-3 3 3`],
  shortPosition: [`${BOX}M3 9h18M9 13l3 3 3-3`],
  priceRange: ['M4 3h16M4 21h16M12 17V7M9 10l3-3 3 3'],
  dateRange: ['M3 4v16M21 4v16M7 12h10M14 9l3 3-3 3'],
  dateAndPriceRange: ['M3 9V3h6M21 15v6h-6M8 16l8-8M11 8h5v5'],
  volumeProfileRegion: ['M3 3v18M3 6h8M3 10h18M3 14h13M3 18h6'],
  anchoredVwap: ['M5.6 15.8C10 10 14 14 22 6M4 3v7', [4, 17]],
} satisfies Partial<Record<DrawingToolId, Shape>>

/**
 * The ring centres may be absent, as in the boxes. A line stops short of a ring: the trend line
 * ends at 17.5,6.5 and its ring sits at 19,5, which is 1.5 away in both directions or about 2.1 in
 * all, just outside the radius of 2.
 */
type Shape = [path: string, ...rings: [x: number, y: number][]]

/**
 * Built once when the module loads, so a tool keeps the same component across renders; a new one
 * each time would make React mount the icon afresh. The call works above the definition of glyph
 * because function declarations are hoisted. Object.fromEntries loses the exact keys, and the cast
 * restores them from SHAPES.
 */
const OWN_ICONS = Object.fromEntries(
  Object.entries<Shape>(SHAPES).map(([name, shape]) => [name, glyph(name, shape)]),
) as Record<keyof typeof SHAPES, Glyph>

/**
 * The type is not partial, so a tool of the catalogue without an icon fails to compile. What
 * SHAPES does not draw has to be listed here, and an entry after the spread would win over a shape
 * of the same name.
 */
const TOOL_ICONS: Record<DrawingToolId, Glyph> = {
  ...OWN_ICONS,
  cursor: MousePointer2,
  crosshair: Crosshair,
  arrow: MoveUpRight,
  arrowUp: ArrowBigUp,
  arrowDown: ArrowBigDown,
  rectangle: RectangleHorizontal,
  circle: Circle,
  ellipse: Ellipse,
  triangle: Triangle,
  polygon: Pentagon,
  curve: Spline,
  brush: Brush,
  highlighter: Highlighter,
  text: Type,
  noteText: StickyNote,
  callout: MessageSquare,
  measure: Ruler,
}

/**
 * Where a tool's icon stands for its group it is taken from the table above, which therefore has
 * to be built first. Channels and patterns get simpler drawings of their own; the channel is just
 * two parallel lines without rings.
 */
export const DRAWING_TOOL_ICONS: Record<DrawingToolGroupId, Glyph> = {
  cursor: MousePointer2,
  trendLines: TOOL_ICONS.trendLine,
  channels: glyph('channels', ['M3 13L17 3M7 21l14-10']),
  fibonacci: TOOL_ICONS.fibRetracement,
  patterns: glyph('patterns', ['M4.5 17L8 6l5 9 3-6 3.2 8', [4, 19], [20, 19]]),
  brushes: Brush,
  text: Type,
  shapes: RectangleHorizontal,
  measurement: Ruler,
}

/** A type that the catalogue does not list, such as one of a newer version, gets the icon of shapes in general. */
export function drawingToolIcon(type: string): Glyph {
  // The type may be any text, so own properties alone count. A plain lookup of "constructor" would
  // find what the object inherits and hand it out as an icon.
  return Object.hasOwn(TOOL_ICONS, type) ? TOOL_ICONS[type as DrawingToolId] : Shapes
}

/**
 * Turns a shape into a component of lucide's own kind, so it takes the same props as the library's
 * icons and can stand beside them in one table.
 */
function glyph(name: string, [path, ...rings]: Shape): Glyph {
  // Lucide creates an element from each pair of tag and attributes, and the key among them is
  // React's, so it must be unique within the icon. A centre such as "5,19" serves for that as long
  // as no two rings of a shape share a place.
  return createLucideIcon(name, [
    ['path', { d: path, key: 'path' }],
    ...rings.map(([cx, cy]): ['circle', Record<string, string>] => [
      'circle',
      { cx: `${cx}`, cy: `${cy}`, r: '2', key: `${cx},${cy}` },
    ]),
  ])
}
