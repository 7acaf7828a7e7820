import type { ChartClock } from '#chart/engine/context/ChartClock.ts'

/** A picture is never held up longer by its wordmark. */
const LOAD_TIMEOUT_MS = 800

/** From the page's own origin: a foreign image would make the canvas unreadable. */
export const chartWatermarkImages = {
  /** For dark themes. */
  dark: `${import.meta.env.BASE_URL}brand/wordmark-on-dark.svg`,
  light: `${import.meta.env.BASE_URL}brand/wordmark-on-light.svg`,
  /** Height over width. */
  aspect: 96 / 400,
  /** The wordmark's share of its nominal width. */
  widthRatio: 792 / 1177,
} as const

/** Nothing when the image fails or is late. */
export function loadBrandWordmark(url: string, clock: ChartClock): Promise<HTMLImageElement | undefined> {
  return new Promise((resolve) => {
    const image = new Image()
    const cancelTimeout = clock.setTimer(() => resolve(undefined), LOAD_TIMEOUT_MS)
    const settle = () => {
      cancelTimeout()
      resolve(image.naturalWidth > 0 ? image : undefined)
    }
    image.addEventListener('load', settle)
    image.addEventListener('error', settle)
    image.src = url
    if (image.complete) settle()
  })
}
