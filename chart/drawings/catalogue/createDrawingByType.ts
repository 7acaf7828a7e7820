/*
 * Holds one factory for each drawing type and passes those of the built-in types to the shared
 * drawingRegistry. Registration is lazy: the first call of createDrawingByType triggers it, and a
 * module flag keeps it from running twice. After that an id is looked up in the registry, except
 * for two retired ids, which are made straight from the table here.
 */
import * as arrows from '#chart/drawings/brushes/arrows.ts'
import * as strokes from '#chart/drawings/brushes/strokes.ts'
import * as channels from '#chart/drawings/channels/channels.ts'
import { PitchforkDrawing } from '#chart/drawings/channels/PitchforkDrawing.ts'
import { RegressionTrendDrawing } from '#chart/drawings/channels/RegressionTrendDrawing.ts'
import * as priceLevels from '#chart/drawings/fibonacci/priceLevels.ts'
import * as roundLevels from '#chart/drawings/fibonacci/roundLevels.ts'
import * as slopingLevels from '#chart/drawings/fibonacci/slopingLevels.ts'
import * as timeLevels from '#chart/drawings/fibonacci/timeLevels.ts'
import { GannFanDrawing } from '#chart/drawings/gann/GannFanDrawing.ts'
import * as gannGrids from '#chart/drawings/gann/gannGrids.ts'
import * as measuringLines from '#chart/drawings/lines/measuringLines.ts'
import * as straightLines from '#chart/drawings/lines/straightLines.ts'
import { TrendLineDrawing } from '#chart/drawings/lines/TrendLineDrawing.ts'
import { AnchoredVwapDrawing } from '#chart/drawings/measures/AnchoredVwapDrawing.ts'
import { LongPositionDrawing, ShortPositionDrawing } from '#chart/drawings/measures/PositionDrawing.ts'
import * as ranges from '#chart/drawings/measures/ranges.ts'
import { VolumeProfileRegionDrawing } from '#chart/drawings/measures/VolumeProfileRegionDrawing.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { drawingRegistry, type DrawingFactory } from '#chart/drawings/model/DrawingRegistry.ts'
import * as chartPatterns from '#chart/drawings/patterns/chartPatterns.ts'
import * as cycles from '#chart/drawings/patterns/cycles.ts'
import { ElliottWaveDrawing } from '#chart/drawings/patterns/ElliottWaveDrawing.ts'
import * as harmonicPatterns from '#chart/drawings/patterns/harmonicPatterns.ts'
import * as polygons from '#chart/drawings/shapes/polygons.ts'
import { RectangleDrawing } from '#chart/drawings/shapes/RectangleDrawing.ts'
import * as roundShapes from '#chart/drawings/shapes/roundShapes.ts'
import * as notes from '#chart/drawings/text/notes.ts'
import * as retiredLabels from '#chart/drawings/text/retiredLabels.ts'
import { TextDrawing } from '#chart/drawings/text/TextDrawing.ts'
import { BUILTIN_DRAWING_TYPES, type DrawingType } from './drawingTypes.ts'

/**
 * The key type makes the compiler ask for a factory for each DrawingType and for the two retired
 * ids, so a new type in drawingTypes.ts doesn't compile until it has a line here. The values are
 * functions, so no drawing is built until one is asked for, and each call gives a new object that
 * shares no state with the last.
 */
const FACTORIES: Record<DrawingType | 'priceLabel' | 'balloon', DrawingFactory> = {
  trendLine: () => new TrendLineDrawing(),
  ray: () => new straightLines.RayDrawing(),
  infoLine: () => new measuringLines.InfoLineDrawing(),
  extendedLine: () => new straightLines.ExtendedLineDrawing(),
  trendAngle: () => new measuringLines.TrendAngleDrawing(),
  horizontalLine: () => new straightLines.HorizontalLineDrawing(),
  horizontalRay: () => new straightLines.HorizontalRayDrawing(),
  verticalLine: () => new straightLines.VerticalLineDrawing(),
  crossLine: () => new straightLines.CrossLineDrawing(),
  path: () => new polygons.PathDrawing(),
  parallelChannel: () => new channels.ParallelChannelDrawing(),
  regressionTrend: () => new RegressionTrendDrawing(),
  flatTopBottom: () => new channels.FlatTopBottomDrawing(),
  disjointChannel: () => new channels.DisjointChannelDrawing(),
  fibRetracement: () => new priceLevels.FibRetracementDrawing(),
  fibExtension: () => new priceLevels.FibExtensionDrawing(),
  fibChannel: () => new slopingLevels.FibChannelDrawing(),
  fibTimeZone: () => new timeLevels.FibTimeZoneDrawing(),
  fibSpeedFan: () => new slopingLevels.FibSpeedFanDrawing(),
  fibTrendTime: () => new timeLevels.FibTrendTimeDrawing(),
  fibCircle: () => new roundLevels.FibCircleDrawing(),
  fibSpiral: () => new roundLevels.FibSpiralDrawing(),
  fibSpeedArc: () => new roundLevels.FibSpeedArcDrawing(),
  fibWedge: () => new slopingLevels.FibWedgeDrawing(),
  pitchfan: () => new slopingLevels.PitchfanDrawing(),
  // Four ids share one class, and the argument picks where the median starts. With the pivot at
  // (0, 10) and the first outer point at (20, 30), "pitchfork" starts at (0, 10),
  // "schiffPitchfork" at (0, 20) and "modifiedSchiffPitchfork" at (10, 20).
  pitchfork: () => new PitchforkDrawing('pitchfork'),
  schiffPitchfork: () => new PitchforkDrawing('schiffPitchfork'),
  modifiedSchiffPitchfork: () => new PitchforkDrawing('modifiedSchiffPitchfork'),
  // This mode also moves the tines: each starts halfway between its outer point and the middle of
  // the base. With outer points at y 0 and 40 the middle is 20, so the tines start at 10 and 30.
  insidePitchfork: () => new PitchforkDrawing('insidePitchfork'),
  gannBox: () => new gannGrids.GannBoxDrawing(),
  gannFan: () => new GannFanDrawing(),
  gannSquare: () => new gannGrids.GannSquareDrawing(),
  gannSquareFixed: () => new gannGrids.GannSquareFixedDrawing(),
  xabcdPattern: () => new harmonicPatterns.XabcdPatternDrawing(),
  cypherPattern: () => new harmonicPatterns.CypherPatternDrawing(),
  headShoulders: () => new chartPatterns.HeadShouldersDrawing(),
  abcdPattern: () => new harmonicPatterns.AbcdPatternDrawing(),
  trianglePattern: () => new chartPatterns.TrianglePatternDrawing(),
  threeDrivers: () => new chartPatterns.ThreeDriversDrawing(),
  // The argument has to repeat the key. A copied line with another wave's id would still compile,
  // but make the wrong wave.
  elliottImpulse: () => new ElliottWaveDrawing('elliottImpulse'),
  elliottCorrection: () => new ElliottWaveDrawing('elliottCorrection'),
  elliottTriangle: () => new ElliottWaveDrawing('elliottTriangle'),
  elliottDouble: () => new ElliottWaveDrawing('elliottDouble'),
  elliottTriple: () => new ElliottWaveDrawing('elliottTriple'),
  cycleLines: () => new cycles.CycleLinesDrawing(),
  timeCycles: () => new cycles.TimeCyclesDrawing(),
  sineLine: () => new cycles.SineLineDrawing(),
  brush: () => new strokes.BrushDrawing(),
  highlighter: () => new strokes.HighlighterDrawing(),
  arrowMarker: () => new arrows.ArrowMarkerDrawing(),
  arrow: () => new arrows.ArrowDrawing(),
  arrowUp: () => new arrows.ArrowUpDrawing(),
  arrowDown: () => new arrows.ArrowDownDrawing(),
  rectangle: () => new RectangleDrawing(),
  rotatedRectangle: () => new polygons.RotatedRectangleDrawing(),
  circle: () => new roundShapes.CircleDrawing(),
  ellipse: () => new roundShapes.EllipseDrawing(),
  polygon: () => new polygons.PolygonDrawing(),
  triangle: () => new polygons.TriangleDrawing(),
  arc: () => new roundShapes.ArcDrawing(),
  curve: () => new roundShapes.CurveDrawing(),
  doubleCurve: () => new roundShapes.DoubleCurveDrawing(),
  text: () => new TextDrawing(),
  noteText: () => new notes.NoteTextDrawing(),
  callout: () => new notes.CalloutDrawing(),
  measure: () => new measuringLines.MeasureDrawing(),
  longPosition: () => new LongPositionDrawing(),
  shortPosition: () => new ShortPositionDrawing(),
  priceRange: () => new ranges.PriceRangeDrawing(),
  dateRange: () => new ranges.DateRangeDrawing(),
  dateAndPriceRange: () => new ranges.DateAndPriceRangeDrawing(),
  volumeProfileRegion: () => new VolumeProfileRegionDrawing(),
  anchoredVwap: () => new AnchoredVwapDrawing(),
  // The loop below walks BUILTIN_DRAWING_TYPES, which lacks these two ids, so they are never
  // registered here and belong to no tool group. Only createDrawingByType reaches them.
  priceLabel: () => new retiredLabels.PriceLabelDrawing(),
  balloon: () => new retiredLabels.BalloonDrawing(),
}

let isRegistered = false

/**
 * Has to run before the registry is asked for a built-in type. createDrawingByType sees to that
 * itself, but code that reads the registry directly must call this first. Further calls return at
 * once.
 */
export function registerBuiltinDrawingTypes(): void {
  if (isRegistered) return
  // Set before the loop, so that a call made during registration would return instead of starting
  // a second round.
  isRegistered = true
  // The outer keys are categories and the inner ones type ids, each with its name. Object.entries
  // widens the ids to string, hence the cast where the factory is looked up.
  for (const [category, names] of Object.entries(BUILTIN_DRAWING_TYPES)) {
    for (const [type, name] of Object.entries(names))
      drawingRegistry.register(type, FACTORIES[type as DrawingType], { category, name })
  }
}

/** Returns a new drawing in its factory style, or null. Two retired types can still be made, so that stored ones show. */
export function createDrawingByType(type: string): DrawingObject | null {
  registerBuiltinDrawingTypes()
  // The comparison narrows the id to two known keys, so the table is never indexed with an
  // arbitrary string: "constructor" would find an inherited member there. Other ids go to the
  // registry, and null is the answer for one that makes no drawing, such as "cursor".
  return type === 'priceLabel' || type === 'balloon' ? FACTORIES[type]() : drawingRegistry.create(type)
}
