import { CanvasCoords } from '#chart/engine/input/pointer/CanvasCoords.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { plotAreaOf } from './trainingViewportTicker.ts'

/** CSS px. Any lower and a shaky click moves a line. */
const DRAG_START_PX = 4
const REACH_PX = { mouse: 5, touch: 14 }
const DOUBLE_PRESS_MS = 350
const DOUBLE_PRESS_PX = 6

/** What the engine must not hear of a press that a line has taken. */
const ECHOES = ['mousedown', 'mouseup', 'touchstart', 'touchmove', 'touchend', 'click', 'dblclick'] as const

/** A line over the chart that can be moved. */
export interface LineGrip {
  key: string
  onDragStart: () => void
  /** Receives the chart's price under the pointer. */
  onDrag: (price: number) => void
  onDragEnd: () => void
  onDoublePress?: (() => void) | undefined
}

interface PressTargets {
  /** The line within reach of a height on the canvas. */
  gripAt: (y: number, reachPx: number) => LineGrip | undefined
  /** What takes the price of a click, while one is asked for. */
  getPick: () => ((price: number) => void) | undefined
}

/**
 * Takes the presses that are meant for the plan's lines, or for a price that the user is choosing. It listens before the
 * chart does, so that wheel, pinch, crosshair and every other press go on to the chart as if no line lay there.
 */
export class ChartPresses extends Owner {
  private readonly coords: CanvasCoords
  private readonly press = this.own(new Slot())
  private isTaken = false
  private lastPress: { key: string; atMs: number; at: Point } | undefined

  constructor(
    private readonly chart: HostedChart,
    private readonly targets: PressTargets,
  ) {
    super()
    const { container, controller } = chart
    this.coords = this.own(new CanvasCoords(controller.getContext()))
    const before = { capture: true, passive: false }
    this.own(listen(container, 'pointerdown', (event: PointerEvent) => this.begin(event), before))
    this.own(listen(container, 'pointermove', (event: PointerEvent) => this.showGrip(event), before))
    for (const type of ECHOES) {
      this.own(listen(container, type, (event: Event) => this.isTaken && this.keepFromChart(event), before))
    }
    this.own(() => delete container.dataset['grip'])
  }

  private keepFromChart(event: Event): void {
    event.stopPropagation()
    // The chart has heard the finger come down when that became a price only later, and would wait for its end.
    if (event.type === 'touchend') event.target!.dispatchEvent(new TouchEvent('touchcancel', { bubbles: true }))
  }

  private begin(event: PointerEvent): void {
    this.isTaken = false
    // A second finger pinches the chart.
    if (!event.isPrimary) return this.press.clear()
    const at = this.pointOf(event)
    if (event.button !== 0 || !at || !isPointerTool(useDrawingsStore.getState().currentTool)) return
    const grip = this.targets.gripAt(at.y, event.pointerType === 'mouse' ? REACH_PX.mouse : REACH_PX.touch)
    if (grip) this.isTaken = true
    if (grip || this.targets.getPick()) this.press.set(new Press(this, event, at, grip))
  }

  private showGrip(event: PointerEvent): void {
    if (event.buttons !== 0 || event.pointerType !== 'mouse') return
    const at = this.pointOf(event)
    const grip = at && this.targets.gripAt(at.y, REACH_PX.mouse)
    const { dataset } = this.chart.container
    if (grip) dataset['grip'] = 'line'
    else if (at && this.targets.getPick()) dataset['grip'] = 'pick'
    else delete dataset['grip']
  }

  /** Where an event lies on the canvas. Null outside the plot. */
  private pointOf(event: PointerEvent): Point | null {
    this.coords.forget()
    const point = this.coords.getCanvasCoords(event)
    const area = plotAreaOf(this.chart)
    const isInside =
      area && point.x >= area.left && point.x < area.right && point.y >= area.top && point.y < area.bottom
    return isInside ? point : null
  }

  /** The price at the pointer, or at the plot's edge beyond which it is. */
  priceAt(event: PointerEvent): number | null {
    const area = plotAreaOf(this.chart)
    if (!area) return null
    const { y } = this.coords.getCanvasCoords(event)
    // On the lower edge itself a line no longer shows, and could not be taken back.
    const price = this.chart.controller.getViewport().yToPrice(clamp(y, area.top, area.bottom - 1))
    return Number.isFinite(price) && price > 0 ? price : null
  }

  end(event: PointerEvent | null, at: Point, grip: LineGrip | undefined): void {
    this.press.clear()
    if (!event) return
    const pick = this.targets.getPick()
    const price = this.priceAt(event)
    if (pick && price !== null) {
      // The click that follows belongs to this press.
      this.isTaken = true
      pick(price)
    } else if (grip) this.countPress(grip, at, event.timeStamp)
  }

  /** `atMs` is when the pointer was released. A busy page may handle that much later. */
  private countPress(grip: LineGrip, at: Point, atMs: number): void {
    const { lastPress } = this
    const isSecond =
      lastPress?.key === grip.key &&
      atMs - lastPress.atMs < DOUBLE_PRESS_MS &&
      distance(lastPress.at, at) < DOUBLE_PRESS_PX
    this.lastPress = isSecond ? undefined : { key: grip.key, atMs, at }
    if (isSecond) grip.onDoublePress?.()
  }
}

/** One pointer from its press to its release, wherever on the page or outside it that happens. */
class Press extends Owner {
  private isDragging = false
  private hasMoved = false

  constructor(
    private readonly presses: ChartPresses,
    private readonly start: PointerEvent,
    at: Point,
    private readonly grip: LineGrip | undefined,
  ) {
    super()
    const follow = (type: string, handle: (event: PointerEvent) => void) =>
      this.own(
        listen(document, type, (event: PointerEvent) => event.pointerId === start.pointerId && handle(event), {
          capture: true,
        }),
      )
    // The browser's menu, which a Ctrl-click opens on a Mac, swallows the release.
    follow('pointermove', (event) => (event.buttons === 0 ? presses.end(null, at, grip) : this.move(event)))
    follow('pointerup', (event) => presses.end(this.hasMoved ? null : event, at, grip))
    follow('pointercancel', () => presses.end(null, at, grip))
    this.own(listen(window, 'blur', () => presses.end(null, at, grip)))
    this.own(() => this.isDragging && grip!.onDragEnd())
  }

  private move(event: PointerEvent): void {
    const { grip, start } = this
    const travel = { x: event.clientX - start.clientX, y: event.clientY - start.clientY }
    this.hasMoved ||= Math.hypot(travel.x, travel.y) > DRAG_START_PX
    if (!grip) return
    if (!this.isDragging && Math.abs(travel.y) < DRAG_START_PX) return
    if (!this.isDragging) grip.onDragStart()
    this.isDragging = true
    const price = this.presses.priceAt(event)
    if (price !== null) grip.onDrag(price)
  }
}
