import { useEffectEvent, useLayoutEffect } from 'react'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** Calls the listener in each frame in which the chart draws its bars, so that what lies over them moves with them. */
export function trainingViewportTicker({ controller }: HostedChart, listener: () => void): Release {
  return controller.onFramePainted(listener)
}

/** Places elements over the surrounding chart, after each render and whenever its view moves. */
export function usePlaceOnChart(place: (chart: HostedChart) => void): void {
  const chart = useHostedChart()
  const placeNow = useEffectEvent(() => {
    if (!chart.isDisposed) place(chart)
  })
  useLayoutEffect(() => placeNow())
  useLayoutEffect(() => trainingViewportTicker(chart, () => placeNow()), [chart])
}

export interface PlotArea {
  left: number
  right: number
  top: number
  bottom: number
}

/** The part of the main canvas that shows bars, in CSS px. Null while there is no room for any. */
export function plotAreaOf({ controller }: HostedChart): PlotArea | null {
  const { width, height, padding } = controller.getViewport().getConfig()
  const area = { left: padding.left, right: width - padding.right, top: padding.top, bottom: height - padding.bottom }
  return area.right > area.left && area.bottom > area.top ? area : null
}
