// Tells the engine how much of its plot the page's own elements cover, so that its legend and its bars keep clear.
import { useLayoutEffect, type RefObject } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'

interface Inset {
  /** Both rectangles are in window coordinates, which the interface zoom scales. */
  measure(element: DOMRect, canvas: DOMRect, controller: ChartController): number
  apply(controller: ChartController, insetPx: number): void
  current(controller: ChartController): number
}

const TOP_INSET: Inset = {
  measure(element, canvas, controller) {
    const { height, padding } = controller.getViewport().getConfig()
    // Scales window pixels to the chart's own, then counts from the lower end of the top padding.
    // With a height of 600 shown as 900, an element ending 90 below the canvas's top gives 90 *
    // 600 / 900 = 60, and a padding of 10 leaves 50.
    return ((element.bottom - canvas.top) * height) / canvas.height - padding.top
  },
  apply: (controller, insetPx) => controller.setLegendTopInset(insetPx),
  current: (controller) => controller.getContext().legendTopInset,
}

const RIGHT_INSET: Inset = {
  measure(element, canvas, controller) {
    const { width } = controller.getViewport().getConfig()
    // A gap between the element and the canvas's right edge counts as covered too.
    return ((canvas.right - element.left) * width) / canvas.width
  },
  apply: (controller, insetPx) => controller.setLegendRightInset(insetPx),
  current: (controller) => controller.getContext().legendRightInset,
}

export function useLegendTopInset(chart: HostedChart, legendRef: RefObject<HTMLElement | null>, enabled = true): void {
  useInset(chart, legendRef, enabled, TOP_INSET)
}

export function useLegendRightInset(
  chart: HostedChart,
  headerRef: RefObject<HTMLElement | null>,
  enabled = true,
): void {
  useInset(chart, headerRef, enabled, RIGHT_INSET)
}

function useInset(chart: HostedChart, ref: RefObject<HTMLElement | null>, enabled: boolean, inset: Inset): void {
  useLayoutEffect(() => {
    const element = ref.current
    // The element must be attached by the time the effect runs. A ref that is filled later does
    // not run it again, but a change of `enabled` does.
    if (!enabled || !element || chart.isDisposed) return undefined
    const { controller } = chart
    const { main } = controller.getCanvasElements()
    const beforePx = inset.current(controller)
    let appliedPx = beforePx
    const apply = (insetPx: number) => {
      // Remembers the last value, so a resize that rounds to the same inset does not reach the
      // engine.
      if (insetPx !== appliedPx && !chart.isDisposed) inset.apply(controller, (appliedPx = insetPx))
    }
    const update = () => {
      const insetPx = inset.measure(element.getBoundingClientRect(), main.getBoundingClientRect(), controller)
      // A canvas without a size makes the division give NaN or an infinity, and an element that
      // covers nothing can give a negative number. Both become 0.
      apply(insetPx > 0 && Number.isFinite(insetPx) ? Math.round(insetPx) : 0)
    }
    const observer = new ResizeObserver(update)
    observer.observe(element)
    observer.observe(main)
    update()
    return () => {
      observer.disconnect()
      // Puts back the inset found at the start, which need not be 0. The observer is disconnected
      // first, so that no later measurement replaces it.
      apply(beforePx)
    }
  }, [chart, ref, enabled, inset])
}
