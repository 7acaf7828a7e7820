/*
 * Checks the `roundRect` wrapper by asking which points lie inside the traced path, so nothing has
 * to be painted.
 */
import { expect, test } from 'vitest'
import { installRoundRectGuard, patchRoundRect } from './installRoundRectGuard.ts'

test('a negative radius gives square corners instead of an error, on both kinds of canvas', () => {
  installRoundRectGuard()
  for (const ctx of [
    document.createElement('canvas').getContext('2d')!,
    new OffscreenCanvas(50, 50).getContext('2d')!,
  ]) {
    // Of two radii, the first is for top left and bottom right, the second for the other corners.
    ctx.roundRect(0, 0, 40, 40, [-1, 20])
    expect({ topLeft: ctx.isPointInPath(1, 1), topRight: ctx.isPointInPath(39, 1) }).toEqual({
      topLeft: true,
      topRight: false,
    })
  }
})

test('a browser without the operation gets one, also for a rectangle that is drawn backwards', () => {
  const ctx = Object.assign(new OffscreenCanvas(50, 50).getContext('2d')!, {
    roundRect: undefined as never,
  }) as OffscreenCanvasRenderingContext2D
  patchRoundRect(ctx)
  // The box spans 0 to 40 both ways, and the radius is cut to 20.
  ctx.roundRect(40, 40, -40, -40, 1000)
  expect({ middle: ctx.isPointInPath(20, 20), corner: ctx.isPointInPath(2, 2) }).toEqual({
    middle: true,
    corner: false,
  })
})
