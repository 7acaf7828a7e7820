// Turns what a run has gathered into its result: the drawings that the script held become plain records.
import type {
  PineBoxOutput,
  PineLabelOutput,
  PineLinefillOutput,
  PineLineOutput,
  PineLineSegment,
  PineTableOutput,
  PineXLocation,
} from '#packages/core/scripts/pineOutputs.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { BarPositions } from '#pine/runtime/context/BarPositions.ts'
import type { PineBox, PineLabel, PineLine, PineLinefill, PinePolyline, PineTable } from './drawingObjects.ts'

/**
 * Each converter returns `undefined` for a drawing that can't be shown, and `flatMap` with `?? []`
 * drops it from the list. The drawings themselves are only read, so the result can be built again
 * after the script has changed them.
 */
export function buildPineResult({
  meta,
  positions,
  plots,
  drawings,
  events,
  inputs,
  budgets,
}: PineRun): PineScriptResult {
  // Built ahead of the result because the key is left out when no fill remains.
  const linefills = drawings
    .getLiveDrawingObjects('linefill')
    .flatMap((fill) => serializeLinefill(fill, positions) ?? [])
  return {
    meta,
    ...plots.collect(),
    lines: [
      ...drawings.getLiveDrawingObjects('line').flatMap((line) => serializePineLine(line, positions) ?? []),
      ...[...drawings.polylines.values()].flatMap(serializePolyline),
    ],
    ...(linefills.length > 0 && { linefills }),
    boxes: drawings.getLiveDrawingObjects('box').flatMap((box) => serializeBox(box, positions) ?? []),
    labels: drawings.getLiveDrawingObjects('label').flatMap((label) => serializeLabel(label, positions) ?? []),
    tables: drawings.getLiveDrawingObjects('table').flatMap((table) => serializeTable(table) ?? []),
    strategyCommands: events.strategyCommands,
    alertEvents: events.alertEvents,
    logs: events.logs,
    errors: budgets.errors,
    executionTime: budgets.elapsedMs(),
    ...(inputs.declarations.size > 0 && { inputDeclarations: [...inputs.declarations.values()] }),
  }
}

/**
 * Text without "bar_time", even an empty one, counts as a bar index. Only times need converting,
 * so the coordinates in the result are bar positions in both cases, and `xloc` merely tells how
 * the script gave them.
 */
function readXLocation(text: string, positions: BarPositions): { xloc: PineXLocation; toIndex: (x: number) => number } {
  if (text.includes('bar_time')) return { xloc: 'bar_time', toIndex: (time) => positions.nearestIndex(time) }
  return { xloc: 'bar_index', toIndex: (index) => index }
}

function serializePineLine(line: PineLine, positions: BarPositions): PineLineOutput | undefined {
  const { x1, y1, x2, y2, color, width } = line
  // The comparison is with `null` because 0 is a valid coordinate.
  if (x1 === null || y1 === null || x2 === null || y2 === null) return undefined
  const { xloc, toIndex } = readXLocation(line.xloc, positions)
  return {
    kind: 'line',
    x1: toIndex(x1),
    y1,
    x2: toIndex(x2),
    y2,
    color,
    lineStyle: wordIn(line.style, ['dashed', 'dotted']) ?? 'solid',
    extend: line.extend || 'none',
    width,
    xloc,
    forceOverlay: line.forceOverlay || undefined,
  }
}

/**
 * Both lines go through the line converter, so the fill gets the same converted coordinates as the
 * lines, and an na coordinate in either line drops the fill too.
 */
function serializeLinefill(
  { line1, line2, color }: PineLinefill,
  positions: BarPositions,
): PineLinefillOutput | undefined {
  const first = serializePineLine(line1, positions)
  const second = serializePineLine(line2, positions)
  if (!first || !second || !color || color === 'na') return undefined
  const segmentOf = ({ x1, y1, x2, y2, extend }: PineLineSegment) => ({ x1, y1, x2, y2, extend })
  // True only when both lines have it, and otherwise absent, because a line's flag is `true` or
  // `undefined`.
  const forceOverlay = first.forceOverlay && second.forceOverlay
  return { kind: 'linefill', line1: segmentOf(first), line2: segmentOf(second), color, forceOverlay }
}

/**
 * Gives one line for each segment, since the result has no record for a polyline.
 */
function serializePolyline({ points, lineColor, closed }: PinePolyline): PineLineOutput[] {
  // These are the end points of the segments, and the start of segment i is `points[i]`. For
  // points A, B and C the ends are B and C, and closing adds A, which gives A>B, B>C and C>A. A
  // single point has no segment even when closed.
  const ends = closed && points.length > 1 ? [...points.slice(1), points[0]!] : points.slice(1)
  return ends.map((end, index) => ({
    kind: 'line',
    x1: points[index]!.index,
    y1: points[index]!.price,
    x2: end.index,
    y2: end.price,
    color: lineColor,
    lineStyle: 'solid',
    extend: 'none',
  }))
}

/**
 * As with a line, one na edge drops the whole box. Empty texts and false flags become `undefined`,
 * whereas an alignment is passed on as the script wrote it.
 */
function serializeBox(box: PineBox, positions: BarPositions): PineBoxOutput | undefined {
  const { left, top, right, bottom, borderColor, bgColor, borderWidth, textColor, textSize } = box
  if (left === null || top === null || right === null || bottom === null) return undefined
  const { xloc, toIndex } = readXLocation(box.xloc, positions)
  return {
    kind: 'box',
    left: toIndex(left),
    top,
    right: toIndex(right),
    bottom,
    borderColor,
    bgColor,
    borderWidth,
    extend: box.extend || 'none',
    text: box.text || undefined,
    textColor,
    textSize,
    textHalign: box.textHalign,
    textValign: box.textValign,
    textWrap: wordIn(box.textWrap, ['auto']) ?? 'none',
    textFontFamily: wordIn(box.textFontFamily, ['monospace']),
    xloc,
    forceOverlay: box.forceOverlay || undefined,
  }
}

/**
 * Prefixes are cut in both spellings, so "label.style_label_down" becomes "label_down" and
 * "size.normal" becomes "normal". Alignments are searched for a known word instead:
 * "text_align_center" contains neither "left" nor "right" and so falls to "center".
 */
function serializeLabel(label: PineLabel, positions: BarPositions): PineLabelOutput | undefined {
  const { x, y, text, color, textColor } = label
  if (x === null || y === null) return undefined
  const { xloc, toIndex } = readXLocation(label.xloc, positions)
  return {
    kind: 'label',
    barIndex: toIndex(x),
    price: y,
    panel: 0,
    text,
    color,
    textColor,
    style: label.style.replace(/label[_.]style_/, ''),
    size: label.size.replace(/size[_.]/, '') || 'normal',
    tooltip: label.tooltip || undefined,
    textFontFamily: wordIn(label.textFontFamily, ['monospace']),
    xloc,
    textHalign: wordIn(label.textHalign, ['left', 'right']) ?? 'center',
    textValign: wordIn(label.textValign, ['top', 'bottom']) ?? 'center',
    forceOverlay: label.forceOverlay || undefined,
  }
}

/**
 * A table without cells is left out, whatever its number of columns and rows.
 */
function serializeTable(table: PineTable): PineTableOutput | undefined {
  const { columns, rows, borderColor, borderWidth } = table
  if (table.cells.size === 0) return undefined
  return {
    kind: 'table',
    position: table.position.replace(/^position_/, ''),
    columns,
    rows,
    cells: [...table.cells.values()].map(({ col, row, text, bgcolor, textColor }) => {
      return { col, row, text, bgColor: bgcolor, textColor }
    }),
    mergedCells: table.mergedAreas,
    borderColor,
    borderWidth,
  }
}

/** A constant reaches a drawing in several spellings, such as "line.style_dashed" and "line_style_dashed". */
function wordIn<const Word extends string>(text: string, words: Word[]): Word | undefined {
  // The first word in the list that occurs anywhere in the text wins, so no word in a list should
  // be part of another.
  return words.find((word) => text.includes(word))
}
