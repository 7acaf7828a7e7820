import { clamp } from '#packages/core/math/clamp.ts'

/** Stands in for the line height "normal", which has no number. */
const NORMAL_LINE_HEIGHT = 1.4

interface RowLimits {
  rows?: number
  maxRows: number
}

/** Makes a text area as high as its text, within the limits; beyond them it scrolls. */
export function fitTextarea(element: HTMLTextAreaElement, { rows = 1, maxRows }: RowLimits): void {
  if (element.getClientRects().length === 0) return
  const { scrollTop } = element
  // A scroll bar left from before would narrow the text and count a line too many.
  Object.assign(element.style, { height: 'auto', overflowY: 'hidden' })
  const style = getComputedStyle(element)
  const linePx = Number.parseFloat(style.lineHeight) || px(style.fontSize) * NORMAL_LINE_HEIGHT
  const paddingPx = px(style.paddingTop) + px(style.paddingBottom)
  const borderPx = px(style.borderTopWidth) + px(style.borderBottomWidth)
  const isBorderBox = style.boxSizing === 'border-box'
  const contentPx = element.scrollHeight + (isBorderBox ? borderPx : -paddingPx)
  const extraPx = isBorderBox ? paddingPx + borderPx : 0
  const maxPx = linePx ? linePx * maxRows + extraPx : Infinity
  const minPx = linePx ? linePx * Math.max(1, rows) + extraPx : 0
  element.style.height = `${clamp(contentPx, minPx, maxPx)}px`
  element.style.overflowY = contentPx > maxPx ? 'auto' : 'hidden'
  element.scrollTop = scrollTop
}

/** Fits now and whenever the width changes, until released. */
export function keepTextareaFitted(element: HTMLTextAreaElement, limits: RowLimits): () => void {
  let widthPx = element.offsetWidth
  let frame = 0
  const observer = new ResizeObserver(() => {
    if (element.offsetWidth === widthPx) return
    widthPx = element.offsetWidth
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => fitTextarea(element, limits))
  })
  observer.observe(element)
  fitTextarea(element, limits)
  return () => {
    observer.disconnect()
    cancelAnimationFrame(frame)
    Object.assign(element.style, { height: '', overflowY: '' })
  }
}

function px(length: string): number {
  return Number.parseFloat(length) || 0
}
