import { useLayoutEffect, type RefObject } from 'react'
import { onThemeApplied } from '#app/kit/theme/applyTheme.ts'

/** Draws at once, and again when `draw`, the canvas's size or the theme changes. A burst of changes draws once. */
export function useRedraw(ref: RefObject<HTMLCanvasElement | null>, draw: (canvas: HTMLCanvasElement) => void): void {
  useLayoutEffect(() => {
    const canvas = ref.current
    if (!canvas) return undefined
    let frame = 0
    const drawNextFrame = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => draw(canvas))
    }
    draw(canvas)
    const observer = new ResizeObserver(drawNextFrame)
    observer.observe(canvas)
    const release = onThemeApplied(drawNextFrame)
    return () => {
      release()
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [ref, draw])
}
