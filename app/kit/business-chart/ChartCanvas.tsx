/*
 * Draws one ECharts instance on a canvas and keeps it in step with the props, theme, zoom and
 * pixel density. The first chart effect creates the instance and puts it into a ref; the later
 * ones give it the option, the loading sign and the listeners. Effects run in source order, so the
 * creating one must stay ahead of those that read the ref.
 */
import {
  BarChart,
  CandlestickChart,
  GaugeChart,
  HeatmapChart,
  LineChart,
  PieChart,
  RadarChart,
  ScatterChart,
} from 'echarts/charts'
import {
  DataZoomComponent,
  GridComponent,
  LegendComponent,
  MarkAreaComponent,
  MarkLineComponent,
  MarkPointComponent,
  TitleComponent,
  TooltipComponent,
  VisualMapComponent,
} from 'echarts/components'
import { init, registerTheme, use as registerFeatures, type EChartsType } from 'echarts/core'
import { CanvasRenderer } from 'echarts/renderers'
import { useEffect, useEffectEvent, useRef, useState, type CSSProperties } from 'react'
import { themeModeOf } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { watchPixelRatio } from '#packages/core/lifetime/watchPixelRatio.ts'
import type { BaseChartProps } from './BaseChartProps.ts'
import { CHART_THEMES } from './chartThemes.ts'

const LOADING_SIGN = { text: '', color: '#7274f6', maskColor: 'transparent', spinnerRadius: 10, lineWidth: 2 }

// `echarts/core` brings no chart types of its own. A series type or component that an option uses
// must be registered here, or it is not drawn.
registerFeatures([BarChart, CandlestickChart, GaugeChart, HeatmapChart, LineChart, PieChart, RadarChart, ScatterChart])
registerFeatures([CanvasRenderer])
registerFeatures([GridComponent, LegendComponent, TitleComponent, TooltipComponent, DataZoomComponent])
registerFeatures([MarkAreaComponent, MarkLineComponent, MarkPointComponent, VisualMapComponent])
for (const { name, theme } of Object.values(CHART_THEMES)) registerTheme(name, theme)

export function ChartCanvas({
  option,
  notMerge = false,
  lazyUpdate = true,
  loading = false,
  onEvents,
}: Omit<BaseChartProps, 'height' | 'className' | 'style'>) {
  // Selects the name of the chart theme, a string, so switching between two app themes of the same
  // mode keeps the instance.
  const themeName = useThemeStore((state) => CHART_THEMES[themeModeOf(state.currentTheme)].name)
  const [zoom, setZoom] = useState(readZoomFactor)
  const [density, setDensity] = useState(devicePixelRatio)
  const host = useRef<HTMLDivElement>(null)
  const chart = useRef<EChartsType>(null)
  // Joined into a string so that a new `onEvents` object with the same names does not bind the
  // listeners again. `handle` reads the newest handlers at the time of the event.
  const eventNames = Object.keys(onEvents ?? {}).join(' ')
  const handle = useEffectEvent((name: string, event: unknown) => onEvents?.[name]?.(event as never))

  useEffect(() => watchPixelRatio(window, () => setDensity(devicePixelRatio)), [])

  // A change of theme, zoom or pixel density creates a new chart, so each effect below depends on both.
  useEffect(() => {
    // The host is laid out unzoomed and then scaled, so the canvas needs the zoom in its
    // resolution: density 2 at zoom 1.5 gives 3 canvas pixels per layout pixel.
    const created = init(host.current, themeName, { renderer: 'canvas', devicePixelRatio: density * zoom })
    chart.current = created
    const release = followSize(created, host.current!, () => setZoom(readZoomFactor()))
    return () => {
      // Released first, so that no waiting frame resizes a disposed chart.
      release()
      created.dispose()
    }
  }, [themeName, zoom, density])

  useEffect(() => {
    // Spread after the option, so it overrides the option's own `animation`. When motion is
    // allowed this is `false`, which spreads to nothing.
    const stillness = matchMedia('(prefers-reduced-motion: reduce)').matches && { animation: false }
    chart.current!.setOption({ ...option, ...stillness }, { notMerge, lazyUpdate })
  }, [themeName, zoom, density, option, notMerge, lazyUpdate])

  useEffect(() => {
    if (loading) chart.current!.showLoading('default', LOADING_SIGN)
    else chart.current!.hideLoading()
  }, [themeName, zoom, density, loading])

  useEffect(() => {
    const bound = chart.current!
    const names = eventNames.split(' ').filter(Boolean)
    const listeners = names.map((name) => [name, (event: unknown) => handle(name, event)] as const)
    for (const [name, listener] of listeners) bound.on(name, listener)
    return () => {
      // Cleanups also run in source order, so when the instance is being replaced it is already
      // disposed here.
      if (!bound.isDisposed()) for (const [name, listener] of listeners) bound.off(name, listener)
    }
  }, [themeName, zoom, density, eventNames])

  return <div ref={host} style={zoomAsScale(zoom)} aria-busy={loading} />
}

/**
 * The charting package locates the pointer correctly under a CSS transform but not under CSS zoom, so the zoom is
 * turned into a scale.
 */
function zoomAsScale(zoom: number): CSSProperties {
  // At zoom 1.5 a frame of 400 covers 600 screen pixels. The host cancels the zoom, takes 66.7% of
  // that, which is 400, and is scaled back to 600.
  const side = `${100 / zoom}%`
  return { zoom: 1 / zoom, width: side, height: side, transform: `scale(${zoom})`, transformOrigin: '0 0' }
}

function followSize(chart: EChartsType, host: HTMLElement, onResize: () => void): () => void {
  let frame = 0
  // The zoom is read on every report, even when the size is unchanged. Cancelling the waiting
  // frame leaves at most one resize per frame.
  const observer = new ResizeObserver(() => {
    onResize()
    cancelAnimationFrame(frame)
    // An observer also reports the initial size. That report is skipped, because resizing would end the opening
    // animation.
    if (host.clientWidth === chart.getWidth() && host.clientHeight === chart.getHeight()) return
    frame = requestAnimationFrame(() => chart.resize())
  })
  observer.observe(host)
  return () => {
    observer.disconnect()
    cancelAnimationFrame(frame)
  }
}
