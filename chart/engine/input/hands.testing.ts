import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { openTestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** Events on a chart's canvas, at positions in the window. Moves and `drag` run a frame; the others do not. */
export function mouseOn({ context, frame }: { context: ChartContext; frame: () => void }) {
  let buttons = 0
  let at: Point = { x: 0, y: 0 }
  const init = () => ({ clientX: at.x, clientY: at.y, buttons, bubbles: true, cancelable: true })

  function send(type: string, point = at, more: MouseEventInit = {}): MouseEvent {
    at = point
    const event = new MouseEvent(type, { ...init(), ...more })
    context.canvas.dispatchEvent(event)
    return event
  }
  function down(point = at, more?: MouseEventInit): void {
    buttons = 1
    send('mousedown', point, { detail: 1, ...more })
  }
  function move(point: Point, more?: MouseEventInit): void {
    send('mousemove', point, more)
    frame()
  }
  function up(): void {
    buttons = 0
    send('mouseup')
  }

  return {
    send,
    down,
    move,
    up,
    /** In one move, which is too few to coast. */
    drag(from: Point, to: Point, more?: MouseEventInit): void {
      down(from, more)
      move(to, more)
      up()
    },
    /** To the right, and let go in motion. */
    fling(from: Point = { x: 200, y: 150 }): void {
      down(from)
      for (let step = 1; step <= 4; step++) move({ x: from.x + 30 * step, y: from.y })
      up()
    },
    doubleClick(point: Point): void {
      for (const detail of [1, 2]) {
        down(point, { detail })
        up()
        send('click', point, { detail })
      }
      send('dblclick', point, { detail: 2 })
    },
    wheel(point: Point, deltas: WheelEventInit): void {
      at = point
      context.canvas.dispatchEvent(new WheelEvent('wheel', { ...init(), ...deltas }))
    },
  }
}

/** Each call names all the fingers that are down afterwards. */
function fingersOn({ context }: { context: ChartContext }) {
  const send =
    (type: string) =>
    (...points: Point[]): Event => {
      const targetTouches = points.map(({ x, y }) => ({ clientX: x, clientY: y }))
      const event = Object.assign(new Event(type, { cancelable: true }), { targetTouches })
      context.canvas.dispatchEvent(event)
      return event
    }
  const [down, up] = [send('touchstart'), send('touchend')]
  const tap = (point: Point) => {
    down(point)
    return up()
  }
  return { down, move: send('touchmove'), up, cancel: send('touchcancel'), tap }
}

export type HandledChart = ReturnType<typeof openHandledChart>

/** A test chart with a mouse and fingers. At 800 px its slots are 10 px wide. */
export function openHandledChart(options?: TestChartOptions) {
  const opened = openTestChart(options)
  return { ...opened, mouse: mouseOn(opened), fingers: fingersOn(opened) }
}
