import { useLayoutEffect, type RefObject } from 'react'
import { onThemeApplied } from '#app/kit/theme/applyTheme.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { watchPixelRatio } from '#packages/core/lifetime/watchPixelRatio.ts'

/** Draws at once, and again when `draw`, the canvas's size, the screen's pixel density or the theme changes. A burst of changes draws once. */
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
    const release = releaseAll(onThemeApplied(drawNextFrame), watchPixelRatio(window, drawNextFrame))
    return () => {
      release()
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [ref, draw])
}
