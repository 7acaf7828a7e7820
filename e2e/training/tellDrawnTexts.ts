import type { Page } from 'playwright'

declare global {
  /** In the page: what the last canvas says that stands nowhere, such as the one from which a poster is made. */
  var textsOnPicture: string
}

type Draw = (this: CanvasRenderingContext2D, ...args: unknown[]) => void

/**
 * Runs in the page, before anything is drawn. Each canvas then tells the texts on it as its tooltip, with their colours
 * and those of its areas. The chart's own ones are left out.
 */
export function tellDrawnTexts(): void {
  const texts = new WeakMap<HTMLCanvasElement, string[]>()
  const add = ({ canvas, fillStyle }: CanvasRenderingContext2D, text: string) => {
    const isOfChart = canvas.matches('.chart-container canvas:not(.drill-review__overlay)')
    if (isOfChart || typeof fillStyle !== 'string') return
    const told = [...(texts.get(canvas) ?? []), `${text} ${fillStyle}`.trim()]
    texts.set(canvas, told)
    const all = [...new Set(told)].join(', ')
    if (canvas.isConnected) canvas.title = all
    else globalThis.textsOnPicture = all
  }
  const forget = (canvas: HTMLCanvasElement) => {
    if (texts.delete(canvas)) canvas.title = ''
  }
  const context = CanvasRenderingContext2D.prototype as unknown as Record<string, Draw>
  const follow = (name: string, note: Draw) => {
    const draw = context[name]!
    context[name] = function (...args) {
      note.apply(this, args)
      draw.apply(this, args)
    }
  }
  follow('fillText', function (text) {
    if (String(text).trim()) add(this, String(text))
  })
  follow('fillRect', function () {
    add(this, '')
  })
  follow('clearRect', function () {
    forget(this.canvas)
  })
  // A canvas that is given a size is empty again.
  const size = Object.getOwnPropertyDescriptor(HTMLCanvasElement.prototype, 'width')!
  Object.defineProperty(HTMLCanvasElement.prototype, 'width', {
    ...size,
    set(this: HTMLCanvasElement, width: number) {
      forget(this)
      size.set!.call(this, width)
    },
  })
}

/** Waits for an open poster, whose picture then tells its texts too. How long its question took differs from run to run. */
export async function tellPoster(page: Page): Promise<void> {
  await page
    .getByRole('img', { name: 'Poster preview' })
    .evaluate((picture) => picture.setAttribute('title', globalThis.textsOnPicture.replace(/\d+m \d+s/, 'a while')))
}
