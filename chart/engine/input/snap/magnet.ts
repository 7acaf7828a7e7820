import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { lastKnownIndex, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { MAGNET_MODES, type MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { rebuildPointAt, type ChartPoint } from './ChartPoint.ts'
import {
  findNearestSnapTarget,
  OHLC_TARGETS,
  type BarPrices,
  type DrawingSnapCandidate,
  type OhlcTarget,
  type SnapTarget,
} from './findNearestSnapTarget.ts'

/** The weak magnet reaches further on a tall bar, but leaves room to draw between its prices. */
const WEAK_RADIUS = { shareOfBar: 0.15, leastPx: 8, mostPx: 16 }

interface SnappedPoint extends ChartPoint {
  snapped: boolean
  mode: MagnetMode
  target: SnapTarget | null
}

export interface ToolMagnetProfile {
  /** The mode that the tool uses while the user's magnet is off. */
  minMode: MagnetMode
  ohlcTargets?: readonly OhlcTarget[]
  /** A stroke records where the hand is, so neither the magnet nor Shift moves its points. */
  isFreehand?: boolean
}

export interface MagnetSnapHint extends Point {
  target: SnapTarget
  mode: MagnetMode
}

/** What the magnet needs of the drawings. */
export interface MagnetHost {
  getMagnetMode(): string
  getToolMagnetProfile?(): ToolMagnetProfile | null
  getDrawingSnapCandidates?(x: number, y: number): readonly DrawingSnapCandidate[]
  setMagnetSnapHint?(hint: MagnetSnapHint | null): void
}

interface MagnetOptions {
  /** True while a point is being placed. Otherwise the magnet is off, and shows no hint even when inverted. */
  enabled: boolean
  /** Inverts the magnet for the moment: off becomes strong, and any other mode becomes off. */
  temporarilyInverted?: boolean
}

export function normalizeMagnetMode(mode: unknown): MagnetMode {
  return MAGNET_MODES.find((known) => known === mode) ?? 'off'
}

/** Snaps by the user's and the tool's settings, and sets or clears the drawings' hint. */
export function applyMagnetSnap(
  viewport: ReadonlyViewport,
  drawings: MagnetHost | undefined,
  x: number,
  y: number,
  { enabled, temporarilyInverted }: MagnetOptions,
): SnappedPoint {
  const profile = enabled ? drawings?.getToolMagnetProfile?.() : undefined
  let mode = enabled ? normalizeMagnetMode(drawings?.getMagnetMode()) : 'off'
  if (mode === 'off' && profile) mode = profile.minMode
  if (temporarilyInverted) mode = mode === 'off' ? 'strong' : 'off'

  const candidates = mode === 'off' ? undefined : drawings?.getDrawingSnapCandidates?.(x, y)
  const point = computeMagnetSnap(viewport, x, y, mode, candidates, profile?.ohlcTargets)
  const { target } = point
  drawings?.setMagnetSnapHint?.(enabled && target ? { x: point.x, y: point.y, target, mode } : null)
  return point
}

/**
 * Pulls the point to the nearest price of the bar under it, or to a drawing's point: always when strong, nearby when
 * weak. Prices out of view count for nothing.
 */
export function computeMagnetSnap(
  viewport: ReadonlyViewport,
  x: number,
  y: number,
  mode: MagnetMode = 'strong',
  drawingCandidates?: readonly DrawingSnapCandidate[],
  ohlcTargets = OHLC_TARGETS,
): SnappedPoint {
  const free: SnappedPoint = { ...rebuildPointAt(viewport, x, y), snapped: false, mode, target: null }
  if (mode === 'off') return free

  const hasBar = free.index >= 0 && free.index <= lastKnownIndex(viewport)
  const bar = hasBar ? viewport.getAllCandles().at(free.index) : undefined
  const priceToY = (price: number) => viewport.priceToY(price)
  const plot = getPlotClipRect(viewport.getConfig())
  const isInView = (target: OhlcTarget) => !!bar && contains(plot, { x, y: priceToY(bar[target]) })
  const maxDistance = mode === 'weak' ? getWeakSnapRadius(bar, priceToY) : undefined
  const search = {
    originalX: x,
    originalY: y,
    drawingCandidates,
    ohlcTargets: ohlcTargets.filter(isInView),
    priceToY,
    maxDistance,
  }
  const { target, price, ...place } = findNearestSnapTarget(free.price, bar, search)
  if (!target) return free

  const snappedX = finiteOr(place.x ?? viewport.indexToX(free.index), x)
  const snappedY = finiteOr(place.y ?? priceToY(price), y)
  return { ...rebuildPointAt(viewport, snappedX, snappedY), price, snapped: true, mode, target }
}

function getWeakSnapRadius(bar: BarPrices | undefined, priceToY: (price: number) => number): number {
  const barHeightPx = bar ? Math.abs(priceToY(bar.high) - priceToY(bar.low)) : 0
  return clamp(barHeightPx * WEAK_RADIUS.shareOfBar, WEAK_RADIUS.leastPx, WEAK_RADIUS.mostPx)
}

function finiteOr(value: number, fallback: number): number {
  return Number.isFinite(value) ? value : fallback
}
