import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import './timeframeSwitchOverlay.css'

export interface FreezeOverlay {
  /** Removes it two frames later, when the new bars have been drawn. */
  release(): void
  /** Cancels a release that is pending. Returns whether the overlay still shows. */
  hold(): boolean
  dispose(): void
}

/** Covers a chart with a copy of its picture. A press or a wheel turn removes it, so that it never blocks the user. */
export function createTimeframeSwitchOverlay(
  container: HTMLElement,
  label: string,
  { onInterrupt, onRemoved }: { onInterrupt: () => void; onRemoved: () => void },
): FreezeOverlay | undefined {
  const picture = copyPicture(container)
  if (!picture) return undefined
  const layer = Object.assign(document.createElement('div'), { className: 'chart-freeze', ariaHidden: 'true' })
  layer.dataset['chartFreeze'] = 'timeframe-switch'
  layer.append(picture, Object.assign(document.createElement('span'), { textContent: label }))
  container.append(layer)

  let frame = 0
  const hold = () => {
    cancelAnimationFrame(frame)
    frame = 0
    return layer.isConnected
  }
  const interrupt = () => {
    dispose()
    onInterrupt()
  }
  const dispose = releaseAll(
    () => void hold(),
    () => layer.remove(),
    onRemoved,
    listen(container, 'pointerdown', interrupt, { capture: true }),
    listen(container, 'wheel', interrupt, { capture: true, passive: true }),
  )
  const release = () => {
    if (layer.isConnected) frame ||= requestAnimationFrame(() => (frame = requestAnimationFrame(dispose)))
  }
  return { release, hold, dispose }
}

function copyPicture(container: HTMLElement): HTMLCanvasElement | undefined {
  const layers = [...container.querySelectorAll('canvas')].filter(isShown)
  const picture = document.createElement('canvas')
  const ctx = picture.getContext('2d')
  if (!ctx || layers.length === 0) return undefined
  // A chart's canvases all cover its container. Their own size in device pixels keeps the copy as crisp as they are.
  picture.width = layers.at(-1)!.width
  picture.height = layers.at(-1)!.height
  ctx.fillStyle = getComputedStyle(container).backgroundColor
  ctx.fillRect(0, 0, picture.width, picture.height)
  try {
    for (const layer of layers) ctx.drawImage(layer, 0, 0, picture.width, picture.height)
    return picture
  } catch {
    // A canvas whose worker has not drawn yet cannot be read. The chart then changes without a cover.
    return undefined
  }
}

function isShown(canvas: HTMLCanvasElement): boolean {
  const { visibility, opacity } = getComputedStyle(canvas)
  return canvas.offsetWidth > 0 && canvas.offsetHeight > 0 && visibility !== 'hidden' && opacity !== '0'
}
