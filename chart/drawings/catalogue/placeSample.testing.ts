/*
 * Draws a typical example of any drawing type, for the tests and benchmarks. samplePlaces turns a
 * table of percentages into pointer places within an area, and placeSample feeds these to the
 * manager as moves, presses and releases. Retired types have no tool and are added as finished
 * records instead.
 */
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { newDrawingId } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { createDrawingByType } from './createDrawingByType.ts'
import { BUILTIN_DRAWING_TYPES } from './drawingTypes.ts'

export const RETIRED_TYPES = ['priceLabel', 'balloon']
export const ALL_TYPES = [...Object.values(BUILTIN_DRAWING_TYPES).flatMap(Object.keys), ...RETIRED_TYPES]

/** Pairs of x and y, in percent of the area. */
// oxfmt-ignore
const PLACES: Record<string, number[]> = {
  1: [20, 45],
  2: [10, 85, 80, 15],
  3: [5, 80, 45, 15, 60, 65],
  4: [5, 85, 35, 25, 60, 65, 95, 10],
  5: [0, 90, 25, 15, 50, 65, 75, 30, 100, 85],
  6: [0, 95, 20, 55, 35, 75, 60, 20, 75, 45, 100, 5],
  7: [0, 90, 15, 40, 30, 70, 50, 5, 70, 70, 85, 40, 100, 90],
  parallelChannel: [5, 55, 80, 10, 15, 95],
  disjointChannel: [10, 30, 80, 10, 10, 65, 80, 90],
  flatTopBottom: [5, 20, 90, 20, 10, 90],
  polygon: [10, 60, 35, 10, 80, 20, 90, 70, 45, 95, 10, 60],
  brush: Array.from({ length: 60 }, (_, i) => [50 + (10 + i / 2) * Math.cos(i / 6), 50 + (10 + i / 2) * Math.sin(i / 6)]).flat(),
  highlighter: [10, 70, 40, 45, 90, 40],
  shortPosition: [20, 35],
  longPosition: [20, 60],
  ...forAll(['circle', 'arc', 'fibSpeedArc'], [50, 55, 72, 40]),
  ...forAll(['fibCircle', 'fibSpiral'], [50, 50, 64, 50]),
  ...forAll(['fibTimeZone', 'cycleLines', 'timeCycles', 'sineLine', 'gannFan'], [0, 60, 14, 30]),
  fibTrendTime: [5, 95, 60, 40],
  fibWedge: [5, 50, 85, 45],
  fibExtension: [0, 95, 15, 60, 30, 90],
}

export const isStroke = (type: string) => type === 'brush' || type === 'highlighter'

/** Where the pointer goes for a typical drawing of a type. */
export function samplePlaces(type: string, area: Rect): Point[] {
  // A type's own row comes first, then the row for its number of anchors. One that needs three
  // points takes row 3, whose first pair, 5 and 80, lands at 170, 276 in an area of 400 by 220 at
  // 150, 100.
  const shares = PLACES[type] ?? PLACES[type === 'path' ? 4 : createDrawingByType(type)!.getRequiredPoints()]!
  return Array.from({ length: shares.length / 2 }, (_, i) => ({
    x: area.x + (area.width * shares[2 * i]!) / 100,
    y: area.y + (area.height * shares[2 * i + 1]!) / 100,
  }))
}

/** Draws a typical drawing of a type into an area of the chart, with the pointer wherever a user could. */
export function placeSample(manager: DrawingManager, type: string, area: Rect): DrawingObject {
  // The place is spread last, so its exact x and y win over any that pointUnder returns.
  const points = samplePlaces(type, area).map((place) => ({ ...manager.scene.pointUnder(place), ...place }))
  if (RETIRED_TYPES.includes(type)) return manager.addExternalDrawings([{ id: newDrawingId(), type, points }])[0]!

  manager.setCurrentTool(type)
  points.forEach((point, i) => {
    manager.handleMouseMove(point)
    // A stroke is pressed once, at its first point, and released at its last.
    if (!isStroke(type) || i === 0) manager.handleMouseDown(point)
    if (!isStroke(type) || i === points.length - 1) manager.handleMouseUp()
  })
  // A path doesn't end by itself at its fourth point.
  if (type === 'path') manager.finishActiveDrawing()
  // Relies on the manager adding a new drawing at the end of its list.
  return manager.getDrawings().at(-1)!
}

function forAll(types: string[], places: number[]): Record<string, number[]> {
  return Object.fromEntries(types.map((type) => [type, places]))
}
