import { DEFAULT_DRAWING_LIMITS, MAX_TABLE_CELLS, type DrawingLimits } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import {
  deleteDrawing,
  isLiveLinefill,
  liveDrawing,
  type DrawingKind,
  type DrawingsByKind,
  type PineBox,
  type PineLabel,
  type PineLine,
  type PineLinefill,
  type PinePolyline,
  type PineTable,
} from '#pine/runtime/outputs/drawingObjects.ts'
import type { RunBudgets } from './RunBudgets.ts'

/**
 * The drawings of a run, oldest first. Each new drawing is registered once. One that the budget refuses stays usable
 * for the script, but is never drawn. Beyond the limit of its kind the oldest drawing is deleted, and the script's own
 * handle sees that.
 */
export class DrawingRegistry {
  readonly drawingLimits: DrawingLimits = { ...DEFAULT_DRAWING_LIMITS }
  /** The polylines, by id. */
  readonly polylines = new Map<number, PinePolyline>()

  private readonly lists: { [Kind in DrawingKind]: DrawingsByKind[Kind][] } = {
    line: [],
    box: [],
    label: [],
    linefill: [],
    table: [],
  }
  private nextPolylineId = 1

  constructor(private readonly budgets: RunBudgets) {}

  registerLine(line: PineLine): void {
    if (this.budgets.reserveOutputEvents(1, 'line')) this.addWithin('line', line, this.drawingLimits.lines)
  }

  registerBox(box: PineBox): void {
    if (this.budgets.reserveOutputEvents(1, 'box')) this.addWithin('box', box, this.drawingLimits.boxes)
  }

  registerLabel(label: PineLabel): void {
    if (this.budgets.reserveOutputEvents(1, 'label_object')) this.addWithin('label', label, this.drawingLimits.labels)
  }

  /** A new linefill replaces one between the same two lines, in either order. */
  registerLinefill(linefill: PineLinefill): void {
    if (!this.budgets.reserveOutputEvents(1, 'linefill')) return
    const { line1, line2 } = linefill
    for (const other of this.lists.linefill) {
      const isSamePair = other.line1 === line1 ? other.line2 === line2 : other.line1 === line2 && other.line2 === line1
      if (isSamePair) deleteDrawing(other)
    }
    this.lists.linefill = [...this.getLiveDrawingObjects('linefill'), linefill]
  }

  /** Returns false when the budget refuses the table, and throws for a grid that no table may have. */
  registerTable(table: PineTable): boolean {
    const { columns, rows } = table
    if (!(columns > 0 && rows > 0 && columns * rows <= MAX_TABLE_CELLS))
      throw new PineRuntimeError(`Table 网格无效或超过上限 ${MAX_TABLE_CELLS}（请求 ${columns}x${rows}）`)
    const isGranted = this.budgets.reserveOutputEvents(columns * rows, 'table_object')
    if (isGranted) this.lists.table.push(table)
    return isGranted
  }

  /** The table's cells no longer count, so a script may make it anew on every bar. */
  removeTable(table: PineTable): void {
    deleteDrawing(table)
    this.budgets.releaseOutputEvents(table.columns * table.rows)
    this.lists.table = this.lists.table.filter((other) => other !== table)
  }

  /** Returns the new id, also when the budget refuses the polyline. */
  registerPolyline(polyline: PinePolyline): number {
    const id = this.nextPolylineId++
    if (!this.budgets.reserveOutputEvents(Math.max(1, polyline.points.length), 'polyline')) return id
    this.polylines.set(id, polyline)
    if (this.polylines.size > this.drawingLimits.polylines) this.polylines.delete(this.polylines.keys().next().value!)
    return id
  }

  /** Returns a new list. */
  getLiveDrawingObjects<Kind extends DrawingKind>(kind: Kind): DrawingsByKind[Kind][] {
    return this.lists[kind].filter((drawing) =>
      drawing.tag === '__linefill__' ? isLiveLinefill(drawing) : liveDrawing(kind, drawing) !== undefined,
    )
  }

  private addWithin<Kind extends DrawingKind>(kind: Kind, drawing: DrawingsByKind[Kind], limit: number): void {
    const list = this.lists[kind]
    list.push(drawing)
    if (list.length <= limit) return
    const deletedIndex = list.findIndex(({ tag }) => tag !== drawing.tag)
    const [removed] = list.splice(Math.max(0, deletedIndex), 1)
    deleteDrawing(removed!)
  }
}
