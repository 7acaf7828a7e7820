import type { Page } from 'playwright'

/**
 * Of 255. The browser does not draw the edge of a rounded corner the same way each time: the same element, with the same
 * content at the same place, comes out up to 2 steps lighter or darker. Nobody sees that, but the files differ.
 */
const CORNER_TOLERANCE = 3

/** Counts the pixels in which two screenshots differ for the eye. Any page may do the counting. */
export function countDifferences(page: Page, one: Buffer, other: Buffer): Promise<number> {
  return page.evaluate(
    async ({ pictures, tolerance }) => {
      const [first, second] = await Promise.all(
        pictures.map(async (picture) => {
          const bytes = Uint8Array.from(atob(picture), (char) => char.charCodeAt(0))
          const bitmap = await createImageBitmap(new Blob([bytes], { type: 'image/png' }))
          const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
          context.drawImage(bitmap, 0, 0)
          return context.getImageData(0, 0, bitmap.width, bitmap.height)
        }),
      )
      const { data, width, height } = first!
      if (second!.width !== width || second!.height !== height) return Infinity
      let count = 0
      for (let pixel = 0; pixel < data.length; pixel += 4) {
        const isOther = (at: number) => Math.abs(data[at]! - second!.data[at]!) > tolerance
        if (isOther(pixel) || isOther(pixel + 1) || isOther(pixel + 2)) count++
      }
      return count
    },
    { pictures: [one, other].map((picture) => picture.toString('base64')), tolerance: CORNER_TOLERANCE },
  )
}
