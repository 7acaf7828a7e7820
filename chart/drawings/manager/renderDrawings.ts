/*
 * Gives the board's drawings their pixels for a viewport and paints them, from the faded ones of
 * other timeframes up to the pointer's marks. Culling and painting rely on those pixels, so
 * syncPixelCoordinates has to run after a viewport change and before renderDrawings. A frame picks
 * its candidates, paints them in shared clips, then adds axis labels and marks. When a drawing
 * throws, it is reported to the board, the surface is cleared and the whole frame begins again.
 * That loop ends only with a frame in which no drawing throws, so a reported drawing must drop out
 * of the next one.
 */
import { HANDLE_TOLERANCE_PX, type DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { boundsOfRect, boundsOverlap, growBounds } from '#chart/drawings/model/geometry.ts'
import { spatialBoundsOf } from '#chart/drawings/selection/DrawingSpatialIndex.ts'
import { clearSurface, clipTo, type Rect, type Surface } from '#chart/engine/frames/Surface.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { DrawingBoard } from './DrawingBoard.ts'

/**
 * Up to this many drawings are painted without a look at their bounds; culling starts with the
 * 21st.
 */
const MAX_UNCULLED = 20
const PEEK_OPACITY = 0.3
const HOVER_BLUR_PX = 8
const HALO_EXTRA_PX = 6
const HOVER_HANDLE = { radiusPx: 3, opacity: 0.75, lockedOpacity: 0.45 }
const PLACED_ANCHOR_RADIUS_PX = 4
const MAGNET_RINGS = { strong: { radiusPx: 7, opacity: 0.95 }, weak: { radiusPx: 5.5, opacity: 0.8 } }
const MAGNET_TICK = { fromPx: 5, toPx: 11, opacity: 0.55 }

/** Thrown to start a frame again, since a drawing that failed may have left any state on the surface. */
class DrawingFailed extends Error {}

/** Gives every point its pixels in the viewport, and lets what is computed from the bars follow. */
export function syncPixelCoordinates(
  board: DrawingBoard,
  viewport: ReadonlyViewport,
  options = { skipHeavy: false },
): void {
  const { scene, drawings, remotePreviewDrawings, activeDrawing } = board
  // Compared before the scene follows the viewport, because afterwards the old timeframe could no
  // longer be told from the new one.
  const isNewTimeframe = scene.timeframe !== board.host.currentTimeframe
  scene.follow(viewport)
  for (const drawing of drawings) board.project(drawing, options)
  for (const drawing of remotePreviewDrawings) board.project(drawing, options)
  if (activeDrawing) board.project(activeDrawing, options)
  // The index was built from the former pixels, so it is marked once all drawings have their new
  // ones.
  board.spatialIndex.markDirty()
  if (!isNewTimeframe) return
  // The pointer now rests on another bar, and its next move would fling the drawing there.
  board.drag?.finish()
  board.forgetUnless((drawing) => board.isOnTimeframe(drawing))
}

export function hasAnythingToPaint(board: DrawingBoard): boolean {
  const { drawings, remotePreviewDrawings, activeDrawing, marquee, magnetSnapHint } = board
  return drawings.length + remotePreviewDrawings.length > 0 || !!(activeDrawing || marquee || magnetSnapHint)
}

/** Paints the layer on a surface that has been cleared. */
export function renderDrawings(board: DrawingBoard, ctx: Surface): void {
  for (;;) {
    try {
      return renderFrame(board, ctx)
    } catch (error) {
      // Only drawings are guarded. An error from the marquee or the other marks is passed on to
      // the caller, not retried.
      if (!(error instanceof DrawingFailed)) throw error
      clearSurface(ctx, board.host.pixelRatio)
    }
  }
}

function renderFrame(board: DrawingBoard, ctx: Surface): void {
  const { scene, activeDrawing } = board
  const candidates = paintableDrawings(board)
  const shown = candidates.filter((drawing) => board.isOnTimeframe(drawing))
  // The drawing being placed skips the timeframe test and the culling, and lies on top of the
  // rest. The filter above made a new array, so this push does not touch the board's list.
  if (activeDrawing && !activeDrawing.hasFailed && !board.derivedAxisHidden) shown.push(activeDrawing)

  if (board.peekHiddenOnTimeframe) {
    const hidden = candidates.filter((drawing) => !board.isOnTimeframe(drawing))
    // Set outside the saves in paintClipped, so that each restore there returns to this opacity
    // and not to 1.
    ctx.globalAlpha = PEEK_OPACITY
    paintClipped(board, ctx, hidden)
    ctx.globalAlpha = 1
  }
  paintClipped(board, ctx, shown)

  // Emptied for each frame, or tags from the last frame or from one that was broken off would
  // remain.
  scene.axisTags = []
  for (const drawing of shown) if (drawing.hasAxisLabels()) paintGuarded(board, ctx, drawing, paintAxisLabels)

  ctx.save()
  clipTo(ctx, [scene.plot], board.host.pixelRatio)
  // These four share one saved state. The placed anchors set no opacity of their own, so they come
  // before the marks that leave theirs behind.
  paintPlacedAnchors(board, ctx)
  paintHoverHandles(board, ctx)
  paintMarquee(board, ctx)
  paintMagnetHint(board, ctx)
  ctx.restore()
}

/** A label or a stroke's width may reach far beyond a drawing's bounds, so only what is a whole plot away is left out. */
function paintableDrawings(board: DrawingBoard): DrawingObject[] {
  const { drawings, remotePreviewDrawings: previews, scene } = board
  const previewIds = new Set(previews.map(({ id }) => id))
  // A preview takes the place of the board's drawing with the same id, which would otherwise
  // appear twice. Previews go last and so lie on top.
  const all = previews.length > 0 ? [...drawings.filter(({ id }) => !previewIds.has(id)), ...previews] : drawings
  const area = growBounds(boundsOfRect(scene.plot), Math.max(scene.plot.width, scene.plot.height))
  return all.filter((drawing) => {
    if (!board.isShownOnSomeTimeframe(drawing)) return false
    // False means that culling is off and the drawing is painted. Null means that it has no
    // bounds, and it is left out.
    const bounds = all.length > MAX_UNCULLED && spatialBoundsOf(drawing)
    return bounds === false || (bounds !== null && boundsOverlap(bounds, area))
  })
}

/** Saving the surface's state costs more than stroking a line, so plain strokes that follow each other share one save. */
function paintClipped(board: DrawingBoard, ctx: Surface, drawings: DrawingObject[]): void {
  // While a clip is set, two states are saved: the outer one holds the clip, the inner one what
  // the drawings change.
  let clip: Rect | undefined
  let wasPlain = false
  for (const drawing of drawings) {
    const area = drawing.crossesPanels ? board.scene.plotWithPanels : board.scene.plot
    const isPlain = !drawing.selected && !drawing.hovered && drawing.isPlainStroke()
    // Compared by reference. An equal rectangle in a new object only costs another clip.
    if (area !== clip) {
      if (clip) restoreTwice(ctx)
      ctx.save()
      clipTo(ctx, [(clip = area)], board.host.pixelRatio)
      ctx.save()
    } else if (!isPlain || !wasPlain) {
      // Gives a fresh state inside the same clip. In a run of plain, plain, selected, plain, the
      // second shares the first's state, while the third and fourth each get a new one.
      ctx.restore()
      ctx.save()
    }
    wasPlain = isPlain
    paintGuarded(board, ctx, drawing, paintDrawing)
  }
  if (clip) restoreTwice(ctx)
}

/** Ends a drawing's state, and the clip around it. */
function restoreTwice(ctx: Surface): void {
  ctx.restore()
  ctx.restore()
}

function paintGuarded(board: DrawingBoard, ctx: Surface, drawing: DrawingObject, paint: typeof paintDrawing): void {
  try {
    paint(ctx, drawing)
  } catch (error) {
    board.reportFailure(drawing, error)
    // The saves of paintClipped are still open at this point, which is why the frame is not
    // continued with the next drawing.
    throw new DrawingFailed()
  }
}

function paintDrawing(ctx: Surface, drawing: DrawingObject): void {
  // The glow stays set for the drawing and its label. A hovered drawing is never plain, so the
  // next one in the clip starts from a fresh state without it.
  if (drawing.hovered && !drawing.selected) {
    ctx.shadowColor = drawing.scene.colors.selectionGlow
    ctx.shadowBlur = HOVER_BLUR_PX
  } else if (drawing.selected && drawing.points.length >= 2 && drawing.renderSelectionHighlight) {
    ctx.save()
    ctx.strokeStyle = drawing.scene.colors.selectionGlow
    ctx.lineWidth = drawing.style.lineWidth + HALO_EXTRA_PX
    ctx.lineCap = ctx.lineJoin = 'round'
    drawing.renderSelectionHighlight(ctx)
    ctx.restore()
  }
  drawing.render(ctx)
  drawing.renderAiLabel(ctx)
}

function paintAxisLabels(ctx: Surface, drawing: DrawingObject): void {
  ctx.save()
  drawing.renderAxisLabels?.(ctx)
  ctx.restore()
}

/** A finger leads no line to the next anchor, so without these marks its first tap would show nothing. */
function paintPlacedAnchors({ activeDrawing: drawing, scene }: DrawingBoard, ctx: Surface): void {
  if (drawing?.completesOn !== 'lastPoint') return
  ctx.fillStyle = scene.colors.controlPointHover
  // Points beyond the confirmed ones are left unmarked: of three points with two confirmed, the
  // first two get a circle.
  for (const point of drawing.points.slice(0, drawing.getConfirmedPointCount())) {
    traceCircle(ctx, point, PLACED_ANCHOR_RADIUS_PX)
    ctx.fill()
  }
}

function paintHoverHandles(board: DrawingBoard, ctx: Surface): void {
  // The hover may outlast the moment when its drawing is shown, so that is checked in every frame.
  if (!board.hover || !board.isShown(board.hover.drawing)) return
  const { drawing, index } = board.hover
  const { controlPointHover, selectionGlow } = board.scene.colors
  ctx.fillStyle = controlPointHover
  const handle = drawing.resolveHitControlPoint(index)
  if (handle) {
    ctx.globalAlpha = 0.3
    traceCircle(ctx, handle, HANDLE_TOLERANCE_PX)
    ctx.fill()
  }
  // The current selection gets the large disc under the pointer, but not the small handles.
  if (drawing === board.selection.current) return
  ctx.globalAlpha = drawing.locked ? HOVER_HANDLE.lockedOpacity : HOVER_HANDLE.opacity
  ctx.strokeStyle = selectionGlow
  for (const point of drawing.getControlPoints()) {
    traceCircle(ctx, point, HOVER_HANDLE.radiusPx)
    ctx.fill()
    ctx.stroke()
  }
}

function paintMarquee({ marquee, scene }: DrawingBoard, ctx: Surface): void {
  if (!marquee) return
  const { x1, y1, x2, y2 } = marquee
  ctx.fillStyle = ctx.strokeStyle = scene.colors.selectionGlow
  ctx.globalAlpha = 0.12
  // A marquee drawn to the left or upwards has a negative size, which the canvas accepts: from 200
  // to 150 the width is -50.
  ctx.fillRect(x1, y1, x2 - x1, y2 - y1)
  ctx.globalAlpha = 0.9
  ctx.setLineDash([4, 3])
  ctx.strokeRect(x1, y1, x2 - x1, y2 - y1)
  // The magnet hint strokes in the same saved state and would come out dashed.
  ctx.setLineDash([])
}

function paintMagnetHint({ magnetSnapHint: hint, scene }: DrawingBoard, ctx: Surface): void {
  if (!hint) return
  const ring = MAGNET_RINGS[hint.mode === 'strong' ? 'strong' : 'weak']
  ctx.fillStyle = ctx.strokeStyle = scene.colors.controlPointHover
  ctx.globalAlpha = ring.opacity
  ctx.lineWidth = 1.5
  traceCircle(ctx, hint, ring.radiusPx)
  ctx.stroke()
  traceCircle(ctx, hint, 2.2)
  ctx.fill()

  const { fromPx, toPx, opacity } = MAGNET_TICK
  ctx.globalAlpha = opacity
  ctx.beginPath()
  // Each sign gives one horizontal and one vertical tick. Around x = 100 they run from 95 to 89
  // and from 105 to 111.
  for (const sign of [-1, 1]) {
    ctx.moveTo(hint.x + sign * fromPx, hint.y)
    ctx.lineTo(hint.x + sign * toPx, hint.y)
    ctx.moveTo(hint.x, hint.y + sign * fromPx)
    ctx.lineTo(hint.x, hint.y + sign * toPx)
  }
  ctx.stroke()
}

function traceCircle(ctx: Surface, { x, y }: Point, radius: number): void {
  // Without a new path, each fill or stroke would paint the earlier circles again.
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
}
