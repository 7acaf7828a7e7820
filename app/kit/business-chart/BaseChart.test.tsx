/*
 * Runs the chart in a real browser, through the lazy loading of its canvas, which is why the first
 * look at it is polled. The tests reach the ECharts instance through the DOM and ask it for its
 * colours, height and state.
 */
import { getInstanceByDom } from 'echarts/core'
import { StrictMode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { userEvent } from 'vitest/browser'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import BaseChart from './BaseChart.tsx'

/**
 * Five full-height bars without margins share the width, so the centre of the chart lies on the
 * third one, 'c'.
 */
const OPTION = {
  animation: false,
  grid: { left: 0, right: 0, top: 0, bottom: 0 },
  xAxis: { type: 'category', show: false, data: ['a', 'b', 'c', 'd', 'e'] },
  yAxis: { show: false, max: 1 },
  series: [{ type: 'bar', data: [1, 1, 1, 1, 1] }],
}

function shownChart() {
  const host = document.querySelector<HTMLElement>('[_echarts_instance_]')
  return host ? getInstanceByDom(host) : undefined
}

const firstColor = () => (shownChart()?.getOption()?.['color'] as string[] | undefined)?.[0]

// Theme and zoom are global to the page and would leak into the next test.
afterEach(() => {
  useThemeStore.getState().setTheme('classic-dark')
  document.documentElement.style.zoom = ''
})

test('a chart follows the theme and its height, and is disposed when it leaves', async () => {
  // In development StrictMode mounts effects twice, so creating, disposing and creating again is
  // covered too.
  const { rerender, unmount } = await render(<BaseChart option={OPTION} />, { wrapper: StrictMode })
  await expect.poll(firstColor).toBe('#5b5ef4')
  useThemeStore.getState().setTheme('eye-light')
  await expect.poll(firstColor).toBe('#4546dc')
  await rerender(<BaseChart option={OPTION} height={420} />)
  await expect.poll(() => shownChart()?.getHeight()).toBe(420)
  // Taken before unmounting, since the host can no longer be found afterwards.
  const chart = shownChart()!
  await unmount()
  expect(chart.isDisposed()).toBe(true)
})

test.each([0.8, 1, 1.5])(
  'at zoom %d a click reaches the newest handler with the bar under the pointer',
  async (zoom) => {
    document.documentElement.style.zoom = String(zoom)
    const [stale, click] = [vi.fn(), vi.fn()]
    const chart = (handler: () => void) => (
      <BaseChart option={OPTION} lazyUpdate={false} style={{ width: 400 }} onEvents={{ click: handler }} />
    )
    const { rerender, container } = await render(chart(stale))
    await expect.poll(firstColor).toBeDefined()
    await rerender(chart(click))
    const frame = container.firstElementChild!
    expect(frame.querySelector('canvas')!.getBoundingClientRect().toJSON()).toEqual(
      frame.getBoundingClientRect().toJSON(),
    )
    // The canvas must hold one pixel for each screen pixel: 600 at zoom 1.5 and a pixel ratio of
    // 1.
    expect(frame.querySelector('canvas')!.width).toBe(400 * zoom * devicePixelRatio)
    await userEvent.click(frame)
    // Exactly one event must arrive; a second name in the list would mean a listener bound twice.
    expect(click.mock.calls.map(([event]) => event.name)).toEqual(['c'])
    expect(stale).not.toHaveBeenCalled()
  },
)
