import type { ScratchSurface } from './Surface.ts'

/** Workers share this file and have no document. Only a page whose browser lacks `OffscreenCanvas` reads it. */
declare const document: { createElement(tag: 'canvas'): OffscreenCanvas }

/** A small picture that looks the same in most frames. It is drawn once, and then copied. */
export class KeptImage {
  private surface: ScratchSurface | undefined
  private key = ''

  /** Calls `draw`, which also sizes the canvas, when the key differs from that of the last call. */
  get(key: string, draw: (surface: ScratchSurface) => void): ScratchSurface['canvas'] {
    this.surface ??= createScratchSurface()
    if (key !== this.key) draw(this.surface)
    this.key = key
    return this.surface.canvas
  }
}

function createScratchSurface(): ScratchSurface {
  if (typeof OffscreenCanvas === 'undefined') return document.createElement('canvas').getContext('2d')!
  return new OffscreenCanvas(1, 1).getContext('2d')!
}
