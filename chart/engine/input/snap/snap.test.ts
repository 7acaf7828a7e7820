import { expect, test, vi } from 'vitest'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { makeCandles, openViewport } from '#chart/engine/viewport/viewport.testing.ts'
import { applyShiftConstraint, rebuildPointAt } from './ChartPoint.ts'
import { applyMagnetSnap, computeMagnetSnap, type ToolMagnetProfile } from './magnet.ts'

const PRICES = { open: 102, high: 110, low: 100, close: 108 }
const BAR = 190

function openScene() {
  const viewport = openViewport({
    candles: makeCandles(200).map((bar) => ({ ...bar, ...PRICES })),
    width: 800,
    height: 500,
  })
  return { viewport, x: viewport.indexToX(BAR), closeY: viewport.priceToY(PRICES.close) }
}

// Ctrl inverts the mode that the user's and the tool's settings give together, so a tool's weak
// minimum turns off. The weak radius stays between 8 and 16 px, which is why 3 px snaps and 60 px
// does not. In the last row the close is not allowed, and from just below 108 the high at 110 is
// nearer than the low at 100.
test.each<{
  user: string
  profile?: ToolMagnetProfile
  ctrl?: boolean
  belowPx: number
  mode: string
  target: string | null
}>([
  { user: 'off', belowPx: 3, mode: 'off', target: null },
  { user: 'nonsense', belowPx: 3, mode: 'off', target: null },
  { user: 'off', ctrl: true, belowPx: 60, mode: 'strong', target: 'close' },
  { user: 'strong', ctrl: true, belowPx: 3, mode: 'off', target: null },
  { user: 'weak', belowPx: 3, mode: 'weak', target: 'close' },
  { user: 'weak', belowPx: 60, mode: 'weak', target: null },
  { user: 'off', profile: { minMode: 'weak' }, belowPx: 3, mode: 'weak', target: 'close' },
  { user: 'off', profile: { minMode: 'weak' }, ctrl: true, belowPx: 3, mode: 'off', target: null },
  {
    user: 'strong',
    profile: { minMode: 'off', ohlcTargets: ['high', 'low'] },
    belowPx: 3,
    mode: 'strong',
    target: 'high',
  },
])('magnet $user, tool $profile, Ctrl $ctrl, $belowPx px below the close: $target', (row) => {
  const { viewport, x, closeY } = openScene()
  const drawings = {
    getMagnetMode: () => row.user,
    getToolMagnetProfile: () => row.profile ?? null,
    setMagnetSnapHint: vi.fn(),
  }
  const { mode, target } = row
  // The 2 px sideways show that a snap also moves x to the bar, while a free point keeps the
  // pointer's x.
  const pointer = { x: x + 2, y: closeY + row.belowPx }
  const point = applyMagnetSnap(viewport, drawings, pointer.x, pointer.y, {
    enabled: true,
    temporarilyInverted: row.ctrl,
  })
  const place = target ? { x, y: viewport.priceToY(PRICES[target as 'close']) } : pointer
  expect(point).toMatchObject({ ...place, index: BAR, mode, target, snapped: !!target })
  // Without a target the expected argument is null, since the hint must be cleared too and not
  // just left alone.
  expect(drawings.setMagnetSnapHint).toHaveBeenCalledExactlyOnceWith(target && { ...place, mode, target })
})

test('with the cursor tool only Ctrl snaps, and shows no hint', () => {
  const { viewport, x } = openScene()
  const drawings = { getMagnetMode: () => 'strong', setMagnetSnapHint: vi.fn() }
  const snap = (temporarilyInverted: boolean) =>
    applyMagnetSnap(viewport, drawings, x, 0, { enabled: false, temporarilyInverted })
  // Inverting the disabled magnet gives strong, which has no distance limit, so y 0 at the top
  // reaches the high.
  expect([snap(false).target, snap(true).price]).toEqual([null, PRICES.high])
  expect(drawings.setMagnetSnapHint.mock.calls).toEqual([[null], [null]])
})

test('an empty slot has nothing to snap to, and neither has a bar that a replay still hides', () => {
  const { viewport, x } = openScene()
  // The 200 bars end at index 199, so 201 is an empty slot.
  expect(computeMagnetSnap(viewport, viewport.indexToX(201), 100).snapped).toBe(false)
  // The clip ends one bar before the one under x, so that bar lies past the last known index.
  viewport.setClipIndex(BAR - 1, true)
  expect(computeMagnetSnap(viewport, x, 100).snapped).toBe(false)
})

test('a price that is out of view attracts nothing', () => {
  const { viewport, x } = openScene()
  const { y: top } = getPlotClipRect(viewport.getConfig())
  // This puts the close 20 px above the plot's top edge, and the high further up still. Both drop
  // out, which leaves the open as the nearest price to a pointer just inside the plot.
  viewport.panVertical(top - 20 - viewport.priceToY(PRICES.close))
  expect(computeMagnetSnap(viewport, x, top + 1)).toMatchObject({ target: 'open', price: PRICES.open })
})

test.each([
  { awayPx: 7, snapped: { target: 'drawing', price: 1, index: BAR + 1 } },
  { awayPx: 9, snapped: { target: 'close', price: PRICES.close, index: BAR } },
])('a drawing’s point $awayPx px away, against a close 8 px away', ({ awayPx, snapped }) => {
  const { viewport, x, closeY } = openScene()
  const y = closeY + 8
  // The drawing's point lies level with the pointer, so its distance is purely sideways: 7 px
  // beats the 8 px to the close, and 9 px loses. Its price of 1 doesn't match its y, which shows
  // that the candidate's own price is kept.
  const point = computeMagnetSnap(viewport, x, y, 'strong', [{ x: x + awayPx, y, price: 1 }])
  expect(point).toMatchObject({ ...snapped, time: viewport.indexToTime(snapped.index) })
})

// From the anchor at (100, 100), the move to (70, 140) is 50 px long at about 127°. It turns to
// 135° at the same length, which gives (64.645, 135.355). With 0 or 2 of the 2 points confirmed,
// the point stays as it was.
test.each([
  { type: 'rectangle', confirmed: 1, to: [130, 110], ends: [130, 130] },
  { type: 'rectangle', confirmed: 1, to: [100, 60], ends: [140, 60] },
  { type: 'trendLine', confirmed: 1, to: [110, 103], ends: [110.44, 100] },
  { type: 'trendLine', confirmed: 1, to: [70, 140], ends: [64.645, 135.355] },
  { type: 'trendLine', confirmed: 0, to: [110, 103], ends: [110, 103] },
  { type: 'trendLine', confirmed: 2, to: [110, 103], ends: [110, 103] },
])('Shift takes a $type with $confirmed points from $to to $ends', ({ type, confirmed, to: [x, y], ends }) => {
  const { viewport } = openScene()
  const drawing = {
    type,
    points: [{ x: 100, y: 100 }],
    getConfirmedPointCount: () => confirmed,
    getRequiredPoints: () => 2,
  }
  const point = applyShiftConstraint(drawing, rebuildPointAt(viewport, x!, y!), viewport, true)
  // The price must be that of the constrained y, not of the y that the pointer had.
  expect([point.x, point.y, point.price]).toEqual(
    [...ends, viewport.yToPrice(ends[1]!)].map((value) => expect.closeTo(value)),
  )
})
