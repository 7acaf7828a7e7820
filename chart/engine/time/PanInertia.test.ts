/*
 * Tests how a chart coasts after a drag, on a fake window whose clock and frames the tests drive.
 * A helper records the moves one frame apart and may let time pass before the release. Each test
 * then starts the coast and watches its steps, its end or its absence.
 */
import { expect, onTestFinished, test } from 'vitest'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { FakeInertiaWindow } from './inertiaWindow.testing.ts'
import { PanInertia } from './PanInertia.ts'

failOnLeaks()

function drag(moves: number[], { heldMs = 0, frameMs = 1000 / 60 } = {}) {
  const window = new FakeInertiaWindow()
  const inertia = new PanInertia(window)
  onTestFinished(() => inertia.dispose())
  for (const dxPx of moves) {
    window.nowMs += frameMs
    inertia.recordPanVelocity(dxPx)
  }
  window.nowMs += heldMs
  return { window, inertia }
}

test('a released drag coasts ever slower, and reports its end once', () => {
  const { window, inertia } = drag([-8, -12])
  const steps: number[] = []
  // The second callback runs after each step while the coast is active, and once more when it has
  // ended.
  const active: boolean[] = []
  inertia.startInertia(
    (dxPx) => steps.push(dxPx),
    () => active.push(inertia.isInertiaActive()),
  )
  window.runFrames()
  // The numbers fit a start at −10, the mean of the two moves, and a factor of 0.92 per frame:
  // −9.2, then −8.464.
  expect(steps.slice(0, 2)).toEqual([expect.closeTo(-9.2), expect.closeTo(-8.464)])
  expect(steps.at(-1)).toBeCloseTo(-0.54, 2)
  expect(active).toEqual([...steps.map(() => true), false])
})

test('the same hand sends a chart equally far and equally long at 60, 120 and 144 Hz', () => {
  const [usual, ...faster] = [60, 120, 144].map((hertz) => {
    const frameMs = 1000 / hertz
    // The hand moves at 1.5 px per ms at each rate: 25 px per frame at 60 Hz, 12.5 px at 120 Hz.
    const { window, inertia } = drag(Array<number>(20).fill(1.5 * frameMs), { frameMs })
    const releasedMs = window.nowMs
    let distancePx = 0
    inertia.startInertia(
      (dxPx) => (distancePx += dxPx),
      () => {},
    )
    window.runFrames(frameMs)
    return { distancePx, durationMs: window.nowMs - releasedMs }
  })
  for (const { distancePx, durationMs } of faster) {
    expect(Math.abs(distancePx - usual!.distancePx)).toBeLessThan(1)
    // The tolerance is about one frame at 60 Hz, since a coast can only end on a frame.
    expect(Math.abs(durationMs - usual!.durationMs)).toBeLessThan(17)
  }
})

test.each([
  { name: 'a single move', moves: [30], heldMs: 0 },
  { name: 'a slow drag', moves: [1, 2], heldMs: 0 },
  { name: 'a hand held still before the release', moves: [30, 30, 30], heldMs: 101 },
])('$name does not coast', ({ moves, heldMs }) => {
  const { inertia } = drag(moves, { heldMs })
  inertia.startInertia(
    () => {},
    () => {},
  )
  expect(inertia.isInertiaActive()).toBe(false)
})

test('a chart destroyed from within a frame of its coast takes no further step', () => {
  const { window, inertia } = drag([30, 30])
  let steps = 0
  // The helper disposes again when the test finishes, so a second dispose must do no harm.
  inertia.startInertia(
    () => steps++,
    () => inertia.dispose(),
  )
  window.runFrames()
  expect(steps).toBe(1)
})
