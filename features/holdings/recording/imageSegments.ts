import { MAX_SHOT_BYTES, type ImageSegment } from '#packages/core/wire/holdingDays.ts'

/** A picture that is taller in relation to its width is a list that was put together while scrolling. */
const TALL_RATIO = 3
/** Phones' screens are hardly wider, in pixels. */
const SLICE_WIDTH = 1300
const SLICE_HEIGHT_RATIO = 2.4
/** More than a row's height, so that each row is whole in one of two slices. */
const OVERLAP_SHARE = 0.15
const MAX_SIDE = 4096
const JPEG_QUALITY = 0.85

interface Slice {
  /** The part of the picture. */
  sx: number
  sy: number
  sw: number
  sh: number
  /** The size at which it is drawn. */
  width: number
  height: number
}

export class ImageFailure extends Error {
  constructor(readonly reason: 'mime' | 'decode' | 'canvas' | 'size') {
    super(reason)
  }
}

/** A tall picture becomes overlapping slices. The last one ends at its bottom. */
export function planImageSlices(width: number, height: number): Slice[] {
  if (!(width > 0 && height > 0)) return [{ sx: 0, sy: 0, sw: 1, sh: 1, width: 1, height: 1 }]
  if (height / width <= TALL_RATIO) {
    const scale = Math.min(1, MAX_SIDE / Math.max(width, height))
    const [drawnWidth, drawnHeight] = [width, height].map((length) => Math.max(1, Math.round(length * scale)))
    return [{ sx: 0, sy: 0, sw: width, sh: height, width: drawnWidth!, height: drawnHeight! }]
  }
  const scale = Math.min(1, SLICE_WIDTH / width)
  const drawnWidth = Math.max(1, Math.round(width * scale))
  const wholeHeight = height * scale
  const sliceHeight = drawnWidth * SLICE_HEIGHT_RATIO
  const tops: number[] = []
  for (let top = 0; top + sliceHeight < wholeHeight; top += sliceHeight * (1 - OVERLAP_SHARE)) tops.push(top)
  tops.push(Math.max(0, wholeHeight - sliceHeight))
  return tops.map((top) => ({
    sx: 0,
    sy: top / scale,
    sw: width,
    sh: sliceHeight / scale,
    width: drawnWidth,
    height: Math.max(1, Math.round(sliceHeight)),
  }))
}

/** Rejects with an `ImageFailure`. */
export async function imageFileToSegments(file: File): Promise<ImageSegment[]> {
  if (!['image/jpeg', 'image/png', 'image/webp'].includes(file.type)) throw new ImageFailure('mime')
  const bitmap = await createImageBitmap(file).catch(() => {
    throw new ImageFailure('decode')
  })
  try {
    const mime = file.type === 'image/png' ? 'image/png' : 'image/jpeg'
    return planImageSlices(bitmap.width, bitmap.height).map((slice) => ({ mime, data: encode(bitmap, slice, mime) }))
  } finally {
    bitmap.close()
  }
}

function encode(bitmap: ImageBitmap, { sx, sy, sw, sh, width, height }: Slice, mime: ImageSegment['mime']): string {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new ImageFailure('canvas')
  context.drawImage(bitmap, sx, sy, sw, sh, 0, 0, width, height)
  const address = canvas.toDataURL(mime, JPEG_QUALITY)
  const data = address.slice(address.indexOf(',') + 1)
  // Four characters stand for three bytes.
  if ((data.length / 4) * 3 > MAX_SHOT_BYTES) throw new ImageFailure('size')
  return data
}
