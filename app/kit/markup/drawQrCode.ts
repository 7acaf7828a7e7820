import { encode } from 'uqr'

/** CSS px. Large enough to be scanned from a saved picture. */
const WIDTH = 480
/** In modules, the squares that a code is made of. */
const MARGIN = 1

/** Returns the address of a picture whose QR code holds the text. */
export function drawQrCode(text: string): string {
  return drawQrCanvas(text).toDataURL('image/png')
}

/** Stays black on white in every theme, as scanners want. */
export function drawQrCanvas(text: string): HTMLCanvasElement {
  const { data, size } = encode(text, { ecc: 'M', border: MARGIN })
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: WIDTH })
  const context = canvas.getContext('2d')!
  context.fillStyle = '#fff'
  context.fillRect(0, 0, WIDTH, WIDTH)
  context.fillStyle = '#000'
  // Whole pixels, or neighbouring modules would show a seam.
  const edge = (index: number) => Math.round((index * WIDTH) / size)
  for (const [y, row] of data.entries()) {
    for (const [x, isDark] of row.entries()) {
      if (isDark) context.fillRect(edge(x), edge(y), edge(x + 1) - edge(x), edge(y + 1) - edge(y))
    }
  }
  return canvas
}
