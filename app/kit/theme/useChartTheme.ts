import { useEffect, useState } from 'react'
import { onThemeApplied } from './applyTheme.ts'

interface ChartTheme {
  up: string
  down: string
  accent: string
  grid: string
  fgMuted: string
  fgDefault: string
  bgMuted: string
  /** What the chart lies on. */
  bgCanvas: string
  palette: string[]
}

/** The applied colours as texts, for charts that draw on a canvas and so cannot use variables. */
export function useChartTheme(): ChartTheme {
  const [theme, setTheme] = useState(readChartTheme)
  useEffect(() => {
    let frame = 0
    const readNextFrame = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        const next = readChartTheme()
        setTheme((shown) => (JSON.stringify(shown) === JSON.stringify(next) ? shown : next))
      })
    }
    // A theme may have been applied between the first render and this effect.
    readNextFrame()
    const release = onThemeApplied(readNextFrame)
    return () => {
      release()
      cancelAnimationFrame(frame)
    }
  }, [])
  return theme
}

export function readChartTheme(): ChartTheme {
  const style = getComputedStyle(document.documentElement)
  const read = (name: string) => style.getPropertyValue(`--ks-ds-s-${name}`).trim() || 'currentColor'
  return {
    up: read('price-up'),
    down: read('price-down'),
    accent: read('accent'),
    grid: read('chart-grid'),
    fgMuted: read('fg-muted'),
    fgDefault: read('fg-default'),
    bgMuted: read('bg-muted'),
    bgCanvas: read('bg-canvas'),
    palette: ['accent', 'dataviz-gold', 'dataviz-cyan', 'dataviz-fuchsia'].map(read),
  }
}
