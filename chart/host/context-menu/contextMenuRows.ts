// What the chart's right-click menu offers. A higher folder adds its rows with `addContextMenuRows`.
import {
  BringToFront,
  ClipboardCopy,
  ClipboardPaste,
  Copy,
  Eye,
  EyeOff,
  Layers,
  Lock,
  LockOpen,
  RotateCcw,
  SendToBack,
  Settings2,
  SlidersHorizontal,
  Trash2,
  Type,
} from 'lucide-react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { ContextMenuRequest } from '#chart/engine/ChartControllerOptions.ts'
import { removeIndicator } from '#chart/host/controller/chartCallbacks.ts'
import { pasteDrawings } from '#chart/host/drawings/commands/useDrawingCommandEvents.ts'
import type { DrawingEditor } from '#chart/host/drawings/DrawingEditor.ts'
import { supportsInlineText } from '#chart/host/drawings/text/inlineEditorGeometry.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { legendParts } from '#chart/host/legend/legendParts.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** What a row is given, for each thing that can be under the pointer. */
export interface MenuSubjects {
  /** `barTime` is the open time of the bar under the pointer, and `price` stands at the pointer's height. */
  chart: { chart: HostedChart; manager: DrawingManager | undefined; barTime: number | undefined; price: number }
  /**
   * `panelType` is the key by which the settings are looked up and the panel is removed.
   */
  subpanel: { chart: HostedChart; panelType: string }
  /**
   * Offered only when the editor exists and still knows the drawing, so rows of this kind need no
   * checks for either.
   */
  drawing: { chart: HostedChart; editor: DrawingEditor; manager: DrawingManager; drawing: DrawingObject }
}

/**
 * The type parameter ties `when` and `run` to the kind of thing under the pointer, so a row can't
 * ask for a subject that its table doesn't supply.
 */
export interface MenuRow<Subject> {
  id: string
  /** A line stands between groups. An added row follows the last of its group. */
  group: string
  labelKey: string
  icon: Glyph
  danger?: boolean
  /**
   * Any truthy answer shows the row, and a row without this condition is always shown. It is asked
   * while the entries are built, not again at the click.
   */
  when?: (subject: Subject) => unknown
  /** A row has either this or a submenu. It runs after the menu has closed. */
  run?: (subject: Subject) => unknown
  submenu?: MenuRow<Subject>[]
}

/** A row that is ready to be shown and run. */
export interface MenuEntry extends Omit<MenuRow<never>, 'when' | 'run' | 'submenu'> {
  /**
   * Already bound to its subject, so the menu can call it without knowing what was clicked.
   */
  run: () => void
  submenu: MenuEntry[] | undefined
}

/**
 * Without a manager the answer is undefined, which hides a row just as false does.
 */
const hasDrawing = (manager: DrawingManager | undefined, visible: boolean) =>
  manager?.getDrawings().some((drawing) => drawing.visible === visible)

/** The drawing under the pointer is always among them. */
const selectedIds = (manager: DrawingManager) => manager.getShownSelection().map(({ id }) => id)

/**
 * One table for all charts, which `addContextMenuRows` changes in place. The order here is the
 * order on screen, and the rows of a group must be adjacent, because the menu draws a line
 * wherever the group changes.
 */
const ROWS: { [Kind in keyof MenuSubjects]: MenuRow<MenuSubjects[Kind]>[] } = {
  drawing: [
    {
      id: 'properties',
      group: 'edit',
      labelKey: 'chartUi.drawing.properties',
      icon: SlidersHorizontal,
      run: ({ editor, drawing }) => editor.showProperties(drawing),
    },
    {
      id: 'text',
      group: 'edit',
      labelKey: 'chartUi.drawing.editText',
      icon: Type,
      when: ({ drawing }) => supportsInlineText(drawing.type) && !drawing.locked,
      run: ({ editor, drawing }) => editor.editText(drawing),
    },
    {
      id: 'duplicate',
      group: 'arrange',
      labelKey: 'chartUi.drawing.duplicate',
      icon: Copy,
      // Works on the manager's selection and not on the `drawing` of the subject, as copying does
      // too.
      run: ({ manager }) => manager.duplicateSelected(),
    },
    {
      id: 'copy',
      group: 'arrange',
      labelKey: 'chartUi.contextMenu.copy',
      icon: ClipboardCopy,
      run: ({ manager }) => manager.copySelected(),
    },
    {
      id: 'order',
      group: 'arrange',
      labelKey: 'chartUi.contextMenu.order',
      icon: Layers,
      submenu: [
        {
          id: 'front',
          group: 'order',
          labelKey: 'chartUi.contextMenu.bringToFront',
          icon: BringToFront,
          // Moves just the drawing under the pointer, even when several are selected.
          run: ({ manager, drawing }) => manager.bringToFront(drawing.id),
        },
        {
          id: 'back',
          group: 'order',
          labelKey: 'chartUi.contextMenu.sendToBack',
          icon: SendToBack,
          run: ({ manager, drawing }) => manager.sendToBack(drawing.id),
        },
      ],
    },
    {
      id: 'lock',
      group: 'state',
      labelKey: 'chartUi.drawing.lock',
      icon: Lock,
      // The drawing under the pointer decides between locking and unlocking, but the action covers
      // the whole selection. With three selected, one of them locked, a click on an unlocked one
      // offers the lock and applies it to all three.
      when: ({ drawing }) => !drawing.locked,
      run: ({ manager }) => manager.setLockedByIds(selectedIds(manager), true),
    },
    {
      id: 'unlock',
      group: 'state',
      labelKey: 'chartUi.drawing.unlock',
      icon: LockOpen,
      when: ({ drawing }) => drawing.locked,
      run: ({ manager }) => manager.setLockedByIds(selectedIds(manager), false),
    },
    {
      id: 'hide',
      group: 'state',
      labelKey: 'chartUi.drawing.hide',
      icon: EyeOff,
      run({ manager }) {
        // The ids must be read before the selection is cleared below, or there would be nothing
        // left to hide.
        manager.setVisibleByIds(selectedIds(manager), false)
        // Its tools would stay in the chart.
        manager.selectDrawing(null)
      },
    },
    {
      id: 'delete',
      group: 'delete',
      labelKey: 'chartUi.drawing.delete',
      icon: Trash2,
      danger: true,
      run: ({ manager }) => manager.deleteByIds(selectedIds(manager)),
    },
  ],
  chart: [
    {
      id: 'paste',
      group: 'edit',
      labelKey: 'chartUi.contextMenu.paste',
      icon: ClipboardPaste,
      when: ({ manager }) => manager?.canPaste(),
      // `when` has already ruled out a missing manager; the check here is for the type, which
      // still allows undefined.
      run: ({ manager }) => manager && pasteDrawings(manager),
    },
    {
      id: 'reset-view',
      group: 'view',
      labelKey: 'chartUi.contextMenu.resetView',
      icon: RotateCcw,
      run: ({ chart }) => chart.controller.resetView(),
    },
    {
      id: 'show-all',
      group: 'view',
      labelKey: 'chartUi.drawing.showAll',
      icon: Eye,
      // Both this row and the next can appear: with one of three drawings hidden, each finds a
      // match. A chart without drawings shows neither.
      when: ({ manager }) => hasDrawing(manager, false),
      run: ({ manager }) => manager?.setAllVisible(true),
    },
    {
      id: 'hide-all',
      group: 'view',
      labelKey: 'chartUi.drawing.hideAll',
      icon: EyeOff,
      when: ({ manager }) => hasDrawing(manager, true),
      run: ({ manager }) => manager?.setAllVisible(false),
    },
  ],
  subpanel: [
    {
      id: 'settings',
      group: 'edit',
      labelKey: 'chartUi.contextMenu.panelSettings',
      icon: Settings2,
      // Needs both a registered settings handler and metadata for the panel's type; otherwise the
      // click would have nothing to open.
      when: ({ panelType }) => !!legendParts().onEditIndicator && !!getIndicatorMeta(panelType),
      run: ({ chart, panelType }) => chart.controller.getContext().host.onEditIndicator?.(panelType),
    },
    {
      id: 'remove',
      group: 'delete',
      labelKey: 'chartUi.contextMenu.removePanel',
      icon: Trash2,
      danger: true,
      // Leaves it to `removeIndicator` to tell volume, script panels and ordinary indicators
      // apart.
      run: ({ chart, panelType }) => removeIndicator(chart, panelType),
    },
  ],
}

/**
 * Adds rows to the shared table of one kind, for every chart, and returns the function that takes
 * them out again. The caller must keep that function for as long as the rows should stay. Menus
 * pick up the change when their entries are next built.
 */
export function addContextMenuRows<Kind extends keyof MenuSubjects>(
  kind: Kind,
  rows: MenuRow<MenuSubjects[Kind]>[],
): Release {
  const table = ROWS[kind]
  // Each row goes right behind the last one of its group. In the chart table as written, a row of
  // group edit lands at index 1, after paste. For an unknown group the search gives -1, the sum is
  // 0, and `||` turns that into the table's end. Rows are placed one by one, so several rows of a
  // new group keep their order.
  for (const row of rows)
    table.splice(table.findLastIndex(({ group }) => group === row.group) + 1 || table.length, 0, row)
  // Rows are found by identity, since other additions may have shifted their places. One that is
  // already gone is skipped; without that check `indexOf` would give -1 and the splice would
  // remove the table's last row.
  return () => rows.forEach((row) => table.includes(row) && table.splice(table.indexOf(row), 1))
}

/**
 * Picks the table that fits the request's target and binds its rows to a subject. A drawing target
 * falls back to the chart's rows if the editor is absent or the drawing no longer exists.
 */
export function contextMenuEntries(chart: HostedChart, request: ContextMenuRequest): MenuEntry[] {
  const { target } = request
  const editor = chart.status.getState().drawings
  if (target.kind === 'subpanel') return entriesOf(ROWS.subpanel, { chart, panelType: target.panelType })
  const drawing = target.kind === 'drawing' && editor?.manager.getDrawingById(target.drawingId)
  if (editor && drawing) return entriesOf(ROWS.drawing, { chart, editor, manager: editor.manager, drawing })
  return entriesOf(ROWS.chart, { chart, manager: editor?.manager, ...placeAt(chart, request) })
}

function placeAt(
  { controller }: HostedChart,
  { x, y }: ContextMenuRequest,
): Pick<MenuSubjects['chart'], 'barTime' | 'price'> {
  const viewport = controller.getViewport()
  const { width, height } = viewport.getConfig()
  const canvas = controller.getCanvasElements().main.getBoundingClientRect()
  // The request counts in the window, which the interface zoom scales.
  const canvasX = ((x - canvas.left) * width) / canvas.width
  // Both axes are rescaled from the canvas's box on screen to the viewport's own size. With a box
  // at left 100 that is 1000 wide and a viewport width of 800, x 600 becomes 500 * 800 / 1000 =
  // 400.
  const canvasY = ((y - canvas.top) * height) / canvas.height
  // Where no bar is found, the index -1 reads past the array and leaves `barTime` undefined. The
  // price is given all the same.
  return {
    barTime: viewport.getAllCandles().time[controller.barAt(canvasX) ?? -1],
    price: viewport.yToPrice(canvasY),
  }
}

function entriesOf<Subject>(rows: MenuRow<Subject>[], subject: Subject): MenuEntry[] {
  // Drops the rows whose condition fails and fixes the subject in the others, going down into
  // submenus with the same subject. `when` is taken out here and doesn't reach the entry.
  return rows.flatMap(({ when, run, submenu, ...row }) =>
    when && !when(subject)
      ? []
      : [{ ...row, run: () => void run?.(subject), submenu: submenu && entriesOf(submenu, subject) }],
  )
}
