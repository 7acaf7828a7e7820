import { useLayoutEffect, type RefObject } from 'react'
import { onThemeApplied } from '#app/kit/theme/applyTheme.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'

export interface Surface {
  ctx: CanvasRenderingContext2D
  /** CSS px. */
  width: number
  height: number
  /** Reads a colour of the theme, such as "success". */
  color: (name: string) => string
}

const LABEL_SIZE_PX = 10

/** Draws at once, and again when `draw`, the canvas's size or the theme changes. A burst of changes draws once. */
export function useCanvasRedraw(ref: RefObject<HTMLCanvasElement | null>, draw: (surface: Surface) => void): void {
  useLayoutEffect(() => {
    const canvas = ref.current
    if (!canvas) return undefined
    let frame = 0
    const drawNextFrame = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => draw(prepare(canvas)))
    }
    draw(prepare(canvas))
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

function prepare(canvas: HTMLCanvasElement): Surface {
  const { clientWidth: width, clientHeight: height } = canvas
  const ratio = devicePixelRatio * readZoomFactor()
  const style = getComputedStyle(canvas)
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  const ctx = canvas.getContext('2d')!
  ctx.scale(ratio, ratio)
  ctx.font = `${LABEL_SIZE_PX}px ${style.fontFamily}`
  ctx.textBaseline = 'middle'
  ctx.lineJoin = 'round'
  return { ctx, width, height, color: (name) => style.getPropertyValue(`--ks-ds-s-${name}`).trim() }
}
