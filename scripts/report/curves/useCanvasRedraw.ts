import { useCallback, type RefObject } from 'react'
import { useRedraw } from '#app/kit/useRedraw.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'

export interface Surface {
  ctx: CanvasRenderingContext2D
  /** CSS px. */
  width: number
  height: number
  /** Reads a colour of the theme, such as "danger". */
  color: (name: string) => string
}

const LABEL_SIZE_PX = 10

/** Draws at once, and again when `draw`, the canvas's size or the theme changes. */
export function useCanvasRedraw(ref: RefObject<HTMLCanvasElement | null>, draw: (surface: Surface) => void): void {
  useRedraw(
    ref,
    useCallback((canvas) => draw(prepare(canvas)), [draw]),
  )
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
