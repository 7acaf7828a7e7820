/*
 * Compares the geometry helpers with a layer that a real browser has laid out and turned.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { isQuarterTurnTransform, offsetWithin, toRotatedLayerPoint } from './rotatedGeometry.ts'

test('a point on the screen is found again inside a layer that the browser has turned', async () => {
  const { container } = await render(
    <main style={{ position: 'fixed', left: 200, top: 150, width: 400, height: 200, transform: 'rotate(90deg)' }}>
      <div style={{ position: 'absolute', left: 30, top: 20 }}>
        <p style={{ position: 'absolute', left: 5, top: 7, margin: 0 }}>
          <i style={{ position: 'absolute', left: 11, top: 13 }} />
        </p>
      </div>
    </main>,
  )
  const layer = container.querySelector('main')!
  // Inside the layer `i` lies at 30 + 5 + 11 = 46 and 20 + 7 + 13 = 40. The turned layer spans 300
  // to 500 across and starts at 50 down, which puts `i` at 460, 96.
  const { x, y } = layer.querySelector('i')!.getBoundingClientRect()
  const offset = offsetWithin(layer, layer.querySelector('p')!)
  expect(toRotatedLayerPoint(x, y, layer.getBoundingClientRect(), offset)).toEqual({ x: 11, y: 13 })
  // The last matrix is a quarter turn the other way, which does not count.
  expect([getComputedStyle(layer).transform, 'none', 'matrix(0, -1, 1, 0, 0, 0)'].map(isQuarterTurnTransform)).toEqual([
    true,
    false,
    false,
  ])
})
