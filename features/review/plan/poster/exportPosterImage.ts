import { saveFile } from '#app/platform/saveFile.ts'

const POSTER_WIDTH = 1080
const MIN_HEIGHT = 1440
const PIXEL_RATIO = 2
const BACKGROUND = '#1b1d22'

/** Saves what an element shows as a picture. */
export async function exportPosterImage(node: HTMLElement, fileName: string): Promise<void> {
  const [{ domToBlob }, { POSTER_FONTS }] = await Promise.all([import('modern-screenshot'), import('./posterFonts.ts')])
  // Otherwise the picture may show a fallback font.
  await document.fonts.ready
  const picture: Blob | null = await domToBlob(node, {
    width: POSTER_WIDTH,
    height: Math.max(MIN_HEIGHT, node.offsetHeight, node.scrollHeight),
    scale: PIXEL_RATIO,
    backgroundColor: BACKGROUND,
    font: { cssText: POSTER_FONTS },
  })
  if (!picture) throw new Error('poster export produced no blob')
  saveFile(picture, fileName)
}
