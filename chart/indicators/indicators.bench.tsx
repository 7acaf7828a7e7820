/*
 * Compares indicator drawing with a bare canvas loop that replays the same shapes, and drawing on
 * a long history with drawing on a short one. The script plays two roles: in the top window it
 * measures, and inside a frame it only offers `recordShapes` to its parent.
 */
import { clearSurface } from '#chart/engine/frames/Surface.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { drawIndicators, openScene, recordShapes, type Shape } from './benchScene.testing.ts'

/** A frame loads this very script, and so has its own copy of the drawing code to record. */
async function recordInFrame(count: number): Promise<Shape[]> {
  const frame = document.body.appendChild(document.createElement('iframe'))
  const realm = frame.contentWindow as typeof window & { recordShapes: typeof recordShapes }
  // Evaluated in the frame, so the import builds a separate module instance there; once it
  // resolves, the last statement below has set `recordShapes` on the frame's window.
  await realm.eval(`import('${import.meta.url}')`)
  // Copies the shapes into this window's own objects before the frame is removed.
  const shapes = structuredClone(realm.recordShapes(count))
  frame.remove()
  return shapes
}

function bareLoop(shapes: readonly Shape[]) {
  const ctx = Object.assign(document.body.appendChild(document.createElement('canvas')), BENCH_SIZE).getContext('2d')!
  return () => {
    clearSurface(ctx, 1)
    for (const { paint, style, width, runs, bars } of shapes) {
      ctx.beginPath()
      // A run is a flat list of x, y pairs, and `bars` a flat list of x, y, width, height.
      for (const run of runs) {
        ctx.moveTo(run[0]!, run[1]!)
        for (let i = 2; i < run.length; i += 2) ctx.lineTo(run[i]!, run[i + 1]!)
      }
      for (let i = 0; i < bars.length; i += 4) ctx.rect(bars[i]!, bars[i + 1]!, bars[i + 2]!, bars[i + 3]!)
      ctx[`${paint}Style`] = style
      ctx.lineWidth = width
      ctx[paint]()
    }
  }
}

async function measure(): Promise<void> {
  const [long, short] = [100_000, VISIBLE_BARS].map(openScene)
  for (const context of [long!, short!]) {
    const count = context.viewport.getAllCandles().length
    await compareSpeed({
      name: `eight overlays and four panels, ${count} bars loaded`,
      goal: 2,
      subject: () => drawIndicators(context),
      baseline: bareLoop(await recordInFrame(count)),
    })
  }
  await compareSpeed({
    name: 'the same, 100000 bars loaded against 1000',
    goal: 1.2,
    subject: () => drawIndicators(long!),
    baseline: () => drawIndicators(short!),
  })
}

// Without this check the script would measure inside its own frame too, and open further frames.
if (window.frameElement) Object.assign(window, { recordShapes })
else await measure()
