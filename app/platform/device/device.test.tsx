/*
 * Covers the two ways in which the page judges its device: the phone surface and the viewport
 * layout. The pure functions are tested with plain sizes, and the hooks in a real page whose
 * viewport is resized or receives a drop. The resize test depends on its order, since each new
 * size is compared with the last accepted one.
 */
import { expect, onTestFinished, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { wantsPhoneSurface } from './deviceKind.ts'
import { useDeviceLayoutProfile } from './useDeviceLayoutProfile.ts'
import { useViewportBreakpoints } from './useViewportBreakpoints.ts'
import { describeViewport } from './viewportLayout.ts'

test.each([
  { name: 'the shell on a tablet', isNative: true, isPhone: true },
  { name: 'a phone on its side', shortSide: 390, isPhone: true },
  { name: 'a tablet', isPhone: false },
  { name: 'a narrow window with a mouse', isTouch: false, width: 400, isPhone: false },
  { name: 'a tablet’s window shrunk to 500', width: 500, isPhone: false },
  { name: 'a tablet’s window shrunk to 499', width: 499, isPhone: true },
  { name: 'that window grown to 599', width: 599, wasMobile: true, isPhone: true },
  { name: 'that window grown to 600', width: 600, wasMobile: true, isPhone: false },
])('$name: phone surface $isPhone', ({ isPhone, ...facts }) => {
  // The defaults describe a touch tablet, and each case overrides some of them. At 599 px the
  // window is still a phone's only because `wasMobile` raises the limit from 500 to 600.
  expect(wantsPhoneSurface({ isNative: false, isTouch: true, width: 844, shortSide: 820, ...facts })).toBe(isPhone)
})

test.each([
  { width: 390, height: 844, isTouch: true, layout: { isMobile: true, panelWidth: 390, toolbarHeight: 28 } },
  { width: 844, height: 390, isTouch: true, layout: { isMobile: true, panelWidth: 280, toolbarHeight: 24 } },
  { width: 820, height: 1180, isTouch: true, layout: { isTablet: true, panelWidth: 260, chartPadding: 4 } },
  { width: 700, height: 900, isTouch: false, layout: { isDesktop: true, chartPadding: 2, showLabels: false } },
  { width: 1920, height: 1080, isTouch: true, layout: { isDesktop: true, density: 'standard' } },
])('the layout of $width × $height', ({ width, height, isTouch, layout }) => {
  // The window's size also serves as the screen's. At 1920 px even a touch screen is a desktop, as
  // tablets end at 1366.
  expect(describeViewport({ width, height }, { width, height }, isTouch)).toMatchObject(layout)
})

test('a small resize keeps the layout, a larger one changes it and the root’s density', async () => {
  // The tests share one page, so the size is put back for those that follow.
  onTestFinished(() => page.viewport(1280, 800))
  const { result } = await renderHook(useViewportBreakpoints)
  const first = result.current
  await page.viewport(1270, 800)
  // Measuring waits for an animation frame, and an ignored change gives no sign to wait for, so a
  // few frames are let pass.
  for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
  expect(result.current).toBe(first)
  // 1280 − 1269 is 11, just over the ignored 10. The whole dataset is compared, so the switching
  // mark must be gone too.
  await page.viewport(1269, 800)
  await expect
    .poll(() => Object.fromEntries(Object.entries(document.documentElement.dataset)))
    .toEqual({ density: 'compact', viewport: 'regular' })
})

test.each([
  { name: 'a file is refused', item: new File([], 'a.csv'), isPrevented: true },
  { name: 'text passes', item: 'ETH', isPrevented: false },
])('dropped on the page, $name', async ({ item, isPrevented }) => {
  await renderHook(useDeviceLayoutProfile)
  const dataTransfer = new DataTransfer()
  if (typeof item === 'string') dataTransfer.setData('text/plain', item)
  else dataTransfer.items.add(item)
  // Without `cancelable`, `defaultPrevented` would stay false. Without `bubbles`, the event would
  // not reach the listener on the document.
  const drop = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true })
  document.body.dispatchEvent(drop)
  expect(drop.defaultPrevented).toBe(isPrevented)
})
