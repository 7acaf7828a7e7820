// The drawings that a script holds. The script and the run's registry share one record, so a setter changes what is
// drawn, and deleting changes the tag. Styles, sizes and alignments are kept as the script wrote them, and are only
// normalised for the result. A coordinate of na keeps the drawing out of the result.
import type { PineMergedArea } from '#packages/core/scripts/pineOutputs.ts'
import { isTagged, type PineArgument } from '#pine/runtime/values/PineValue.ts'

export type DrawingKind = keyof DrawingsByKind
export type DrawingObject = DrawingsByKind[DrawingKind]

export interface DrawingsByKind {
  line: PineLine
  box: PineBox
  label: PineLabel
  linefill: PineLinefill
  table: PineTable
}

export interface PineLine {
  tag: '__line__' | '__line_deleted__'
  x1: number | null
  y1: number | null
  x2: number | null
  y2: number | null
  color: string
  style: string
  extend: string
  width: number
  xloc: string
  forceOverlay: boolean
}

export interface PineBox {
  tag: '__box__' | '__box_deleted__'
  top: number | null
  bottom: number | null
  left: number | null
  right: number | null
  borderColor: string
  bgColor: string
  borderWidth: number
  extend: string
  text: string
  textColor: string
  textSize: string
  textHalign: string
  textValign: string
  textWrap: string
  textFontFamily: string
  xloc: string
  forceOverlay: boolean
}

export interface PineLabel {
  tag: '__label__' | '__label_deleted__'
  x: number | null
  y: number | null
  text: string
  color: string
  textColor: string
  style: string
  size: string
  tooltip: string
  textFontFamily: string
  xloc: string
  textHalign: string
  textValign: string
  forceOverlay: boolean
}

export interface PineLinefill {
  tag: '__linefill__' | '__linefill_deleted__'
  readonly line1: PineLine
  readonly line2: PineLine
  color: string | null
}

interface PineTableCell {
  readonly col: number
  readonly row: number
  text: string
  textColor: string
  bgcolor: string
}

export interface PineTable {
  tag: '__table__' | '__table_deleted__'
  position: string
  readonly columns: number
  readonly rows: number
  /** The cells, by "<column>,<row>". */
  readonly cells: Map<string, PineTableCell>
  borderColor: string
  borderWidth: number
  readonly mergedAreas: PineMergedArea[]
}

/** A script holds a polyline by its id, a number. */
export interface PinePolyline {
  readonly points: readonly { index: number; price: number }[]
  readonly lineColor: string
  readonly lineWidth: number
  readonly closed: boolean
}

const TAGS = {
  line: { live: '__line__', deleted: '__line_deleted__' },
  box: { live: '__box__', deleted: '__box_deleted__' },
  label: { live: '__label__', deleted: '__label_deleted__' },
  linefill: { live: '__linefill__', deleted: '__linefill_deleted__' },
  table: { live: '__table__', deleted: '__table_deleted__' },
} as const

/** The namespace whose functions serve as a drawing's methods, whether it is live or deleted. */
export const DRAWING_TAG_NAMESPACES: ReadonlyMap<string, DrawingKind> = new Map(
  (Object.keys(TAGS) as DrawingKind[]).flatMap((kind) => Object.values(TAGS[kind]).map((tag) => [tag, kind] as const)),
)

/** Returns the value when it is a drawing of that kind and has not been deleted. */
export function liveDrawing<Kind extends DrawingKind>(
  kind: Kind,
  value: PineArgument,
): DrawingsByKind[Kind] | undefined {
  return isTagged(value) && value.tag === TAGS[kind].live ? (value as DrawingsByKind[Kind]) : undefined
}

/** A linefill disappears together with either of its lines. */
export function isLiveLinefill({ tag, line1, line2 }: PineLinefill): boolean {
  return tag === '__linefill__' && line1.tag === '__line__' && line2.tag === '__line__'
}

export function deleteDrawing(drawing: DrawingObject): void {
  drawing.tag = TAGS[DRAWING_TAG_NAMESPACES.get(drawing.tag)!].deleted
}
