type Radius = number | { x?: number; y?: number }
type Radii = Radius | Iterable<Radius>
type Corners = [topLeft: number, topRight: number, bottomRight: number, bottomLeft: number]

/** The part of a 2D context that the guard uses. */
interface PathSurface {
  roundRect?(x: number, y: number, width: number, height: number, radii?: Radii): unknown
  moveTo(x: number, y: number): void
  lineTo(x: number, y: number): void
  quadraticCurveTo(controlX: number, controlY: number, x: number, y: number): void
  closePath(): void
}

type ContextKinds = Partial<
  Record<'CanvasRenderingContext2D' | 'OffscreenCanvasRenderingContext2D', { prototype: PathSurface }>
>

const patchedKinds = new WeakSet<PathSurface>()

/**
 * Makes `roundRect` safe on every 2D context of this thread. Older browsers lack it, and the others throw on a negative
 * radius, which a squeezed box can have; either would fail a whole frame. A page or worker calls this once, at its start.
 */
export function installRoundRectGuard(): void {
  const kinds = globalThis as ContextKinds
  for (const kind of [kinds.CanvasRenderingContext2D, kinds.OffscreenCanvasRenderingContext2D])
    if (kind) patchRoundRect(kind.prototype)
}

export function patchRoundRect(kind: PathSurface): void {
  if (patchedKinds.has(kind)) return
  const native = Reflect.get(kind, 'roundRect')
  function roundRect(this: PathSurface, x: number, y: number, width: number, height: number, radii: Radii = 0) {
    const list = toRadiiList(radii)
    try {
      if (native) native.call(this, x, y, width, height, list)
      else traceRoundRectPath(this, x, y, width, height, list)
    } catch {
      traceRoundRectPath(this, x, y, width, height, list)
    }
    return this
  }
  const isInstalled =
    Reflect.defineProperty(kind, 'roundRect', { value: roundRect, configurable: true, writable: true }) ||
    Reflect.set(kind, 'roundRect', roundRect)
  if (isInstalled) patchedKinds.add(kind)
}

function traceRoundRectPath(
  ctx: PathSurface,
  x: number,
  y: number,
  width: number,
  height: number,
  radii: Radius[],
): void {
  const [left, right] = [Math.min(x, x + width), Math.max(x, x + width)]
  const [top, bottom] = [Math.min(y, y + height), Math.max(y, y + height)]
  const largest = Math.min(right - left, bottom - top) / 2
  const [topLeft, topRight, bottomRight, bottomLeft] = expandCornerRadii(radii).map((radius) =>
    Math.min(radius, largest),
  ) as Corners
  ctx.moveTo(left + topLeft, top)
  ctx.lineTo(right - topRight, top)
  ctx.quadraticCurveTo(right, top, right, top + topRight)
  ctx.lineTo(right, bottom - bottomRight)
  ctx.quadraticCurveTo(right, bottom, right - bottomRight, bottom)
  ctx.lineTo(left + bottomLeft, bottom)
  ctx.quadraticCurveTo(left, bottom, left, bottom - bottomLeft)
  ctx.lineTo(left, top + topLeft)
  ctx.quadraticCurveTo(left, top, left + topLeft, top)
  ctx.closePath()
}

function toRadiiList(radii: Radii): Radius[] {
  const list = typeof radii === 'object' && Symbol.iterator in radii ? [...radii].slice(0, 4) : [radii]
  return list.length > 0 ? list : [0]
}

/** Fills missing corners as CSS does. A radius that is negative or not finite counts as 0. */
function expandCornerRadii(radii: Radius[]): Corners {
  const [topLeft = 0, topRight = topLeft, bottomRight = topLeft, bottomLeft = topRight] = radii.map((radius) => {
    const size = typeof radius === 'number' ? radius : Math.max(radius.x ?? 0, radius.y ?? 0)
    return Number.isFinite(size) ? Math.max(0, size) : 0
  })
  return [topLeft, topRight, bottomRight, bottomLeft]
}
