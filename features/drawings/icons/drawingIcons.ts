/*
 * Supplies icon components for drawing tools and their groups, built once at load from lucide or
 * from a path with rings. Just a few tools have an entry of their own; a lookup for another one
 * goes through the catalogue to the icon of its group.
 */
import { Brush, createLucideIcon, Crosshair, MousePointer2, RectangleHorizontal, Ruler, Type } from 'lucide-react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import {
  drawingToolGroupOf,
  type DrawingToolGroupId,
  type DrawingToolId,
} from '#chart/drawings/catalogue/drawingToolCatalog.ts'

/** Draws on lucide's grid of 24 with a margin of 2. A small ring marks an anchor. */
function glyph(name: string, path: string, ...rings: [x: number, y: number][]): Glyph {
  // The centre doubles as React's key, so two rings of an icon must not share a place.
  return createLucideIcon(name, [
    ['path', { d: path, key: 'path' }],
    ...rings.map(([cx, cy]): ['circle', Record<string, string>] => [
      'circle',
      { cx: `${cx}`, cy: `${cy}`, r: '2', key: `${cx},${cy}` },
    ]),
  ])
}

/**
 * Held in a constant because the tool and its group show the same component.
 */
const TrendLine = glyph('trend-line', 'M6.5 17.5l11-11', [5, 19], [19, 5])

export const DRAWING_TOOL_ICONS: Record<DrawingToolGroupId, Glyph> = {
  cursor: MousePointer2,
  trendLines: TrendLine,
  channels: glyph('channel', 'M3 13L17 3M7 21l14-10'),
  fibonacci: glyph('fibonacci', 'M3 4h14M3 10h18M3 15h18M7 20h14', [19, 4], [5, 20]),
  patterns: glyph('pattern', 'M4.5 17L8 6l5 9 3-6 3.2 8', [4, 19], [20, 19]),
  brushes: Brush,
  text: Type,
  shapes: RectangleHorizontal,
  measurement: Ruler,
}

const TOOL_ICONS: Partial<Record<DrawingToolId, Glyph>> = {
  cursor: MousePointer2,
  crosshair: Crosshair,
  trendLine: TrendLine,
}

/** A tool without an icon of its own has that of its group. */
export function drawingToolIcon(tool: DrawingToolId): Glyph {
  // A tool for which the catalogue names no group ends at the cursor's icon.
  return TOOL_ICONS[tool] ?? DRAWING_TOOL_ICONS[drawingToolGroupOf(tool) ?? 'cursor']
}
