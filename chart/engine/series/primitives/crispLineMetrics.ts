interface CrispLineWidth {
  /** The width to stroke with. */
  cssWidth: number
  deviceWidth: number
  /** Compensates for the rounding of the width: draw with min(1, alpha × `alphaScale`). */
  alphaScale: number
}

type Transform = Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>

/**
 * Returns the metrics for the surface's current transform. Call it once per pass, and again after the transform
 * changes.
 */
export function crispLineMetrics(surface: { getTransform(): Transform }): CrispLineMetrics {
  return new CrispLineMetrics(surface.getTransform())
}

/** Snaps CSS coordinates to a surface's device pixels. On a rotated or mirrored surface they are returned unchanged. */
export class CrispLineMetrics {
  readonly snaps: boolean
  /** Device pixels per CSS pixel. */
  readonly scaleX: number
  readonly scaleY: number
  /** Where the CSS origin lies, in device pixels. */
  readonly originX: number
  readonly originY: number

  constructor({ a, b, c, d, e, f }: Transform) {
    this.snaps = a > 0 && d > 0 && b === 0 && c === 0
    this.scaleX = this.snaps ? a : 1
    this.scaleY = this.snaps ? d : 1
    this.originX = e
    this.originY = f
  }

  lineWidth(cssWidth: number): CrispLineWidth {
    if (!this.snaps) return { cssWidth, deviceWidth: cssWidth, alphaScale: 1 }
    const asked = cssWidth * this.scaleX
    // Halves round down: at a ratio of 1.5 a hairline of two pixels looks heavy.
    const deviceWidth = Math.max(1, Math.ceil(asked - 0.5))
    return { cssWidth: deviceWidth / this.scaleX, deviceWidth, alphaScale: asked / deviceWidth }
  }

  /** Returns the centre of a vertical line that covers whole pixels. */
  lineX(x: number, deviceWidth: number): number {
    return this.snaps ? snapCentre(x, deviceWidth, this.scaleX, this.originX) : x
  }

  lineY(y: number, deviceWidth: number): number {
    return this.snaps ? snapCentre(y, deviceWidth, this.scaleY, this.originY) : y
  }

  edgeX(x: number): number {
    return this.lineX(x, 0)
  }

  edgeY(y: number): number {
    return this.lineY(y, 0)
  }
}

/** Bar centres often fall exactly between two pixels. Without this, float noise would send wick and body different ways. */
const TIE_BREAK_PX = 1e-4

/** Returns the centre of a stroke that covers whole pixels. Without a scale, the position is in device pixels. */
export function snapCentre(position: number, deviceWidth: number, scale = 1, origin = 0): number {
  const half = deviceWidth / 2
  return (Math.floor(position * scale + origin - half + 0.5 + TIE_BREAK_PX) + half - origin) / scale
}
