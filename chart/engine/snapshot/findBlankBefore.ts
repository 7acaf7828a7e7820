/**
 * Where the nearest stretch begins, left of `x`, in which nothing is drawn from `top` to the canvas's bottom.
 * All in device pixels. It reads the pixels, since the page does not know where a worker has put its labels.
 */
export function findBlankBefore(ctx: CanvasRenderingContext2D, x: number, top: number, blankWidth: number): number {
  const width = Math.floor(x)
  const height = ctx.canvas.height - Math.ceil(top)
  if (width <= 0 || height <= 0) return 0
  const pixels = new Uint32Array(ctx.getImageData(0, Math.ceil(top), width, height).data.buffer)
  const isBlank = (column: number) => {
    for (let row = 1; row < height; row++) if (pixels[row * width + column] !== pixels[column]) return false
    return true
  }
  let run = 0
  for (let column = width - 1; column > 0; column--) {
    run = isBlank(column) ? run + 1 : 0
    if (run >= blankWidth) return column
  }
  return 0
}
