// Makes a screenshot easy to read: dark text on white without lines and fills, large enough for the text recognition.
import { inflateSync } from 'node:zlib'
import { clamp } from '#packages/core/math/clamp.ts'

/** One byte for each pixel, from black to white. */
export interface GreyPicture {
  width: number
  height: number
  pixels: Uint8Array
}

/** The recognition wants lines of about this height. Text of one pixel a point has a third of it. */
const LINE_HEIGHT_PX = 40
const MAX_ENLARGEMENT = 4
/** A window that fills a screen of four thousand columns. The time for a reading grows with the pixels. */
const MAX_PIXELS = 9e6
const MAX_ENLARGED_PIXELS = 36e6

/** What differs from the ground by less is a line or the fill of a row, and what differs by more is text. */
const FAINT = 35
const STRONG = 90

const PNG_HEAD_BYTES = 8
const CHUNK_FRAME_BYTES = 12

/** Reads a PNG of 8 bits a pixel without colour, as the text recognition writes it. */
export function decodeGreyPng(png: Buffer): GreyPicture {
  const parts: Buffer[] = []
  let width = 0
  let height = 0
  for (let at = PNG_HEAD_BYTES; at < png.length;) {
    const length = png.readUInt32BE(at)
    const type = png.toString('latin1', at + 4, at + 8)
    const data = png.subarray(at + 8, at + 8 + length)
    if (type === 'IHDR') [width, height] = [data.readUInt32BE(0), data.readUInt32BE(4)]
    if (type === 'IDAT') parts.push(data)
    at += length + CHUNK_FRAME_BYTES
  }
  return { width, height, pixels: unfilter(inflateSync(Buffer.concat(parts)), width, height) }
}

/** Each line begins with the number of the filter that foretells its pixels from those to the left and above. */
function unfilter(lines: Buffer, width: number, height: number): Uint8Array {
  const pixels = new Uint8Array(width * height)
  for (let y = 0; y < height; y++) {
    const filter = lines[y * (width + 1)]
    for (let x = 0; x < width; x++) {
      const at = y * width + x
      const left = x > 0 ? pixels[at - 1]! : 0
      const above = y > 0 ? pixels[at - width]! : 0
      let foretold = 0
      if (filter === 1) foretold = left
      else if (filter === 2) foretold = above
      else if (filter === 3) foretold = (left + above) >> 1
      else if (filter === 4) foretold = nearest(left, above, x > 0 && y > 0 ? pixels[at - width - 1]! : 0)
      pixels[at] = lines[at + y + 1]! + foretold
    }
  }
  return pixels
}

/** The neighbour that is closest to left + above - corner. */
function nearest(left: number, above: number, corner: number): number {
  const toLeft = Math.abs(above - corner)
  const toAbove = Math.abs(left - corner)
  const toCorner = Math.abs(left + above - 2 * corner)
  if (toLeft <= toAbove && toLeft <= toCorner) return left
  return toAbove <= toCorner ? above : corner
}

/** Leaves dark text on white, whatever the colours were. Lines, and the fills of rows and buttons, are gone. */
export function withoutGround({ pixels, ...size }: GreyPicture): GreyPicture {
  const ground = mostFrequent(pixels)
  const levels = Uint8Array.from({ length: 256 }, (_, level) => {
    const contrast = (Math.abs(level - ground) - FAINT) / (STRONG - FAINT)
    return 255 * (1 - clamp(contrast, 0, 1))
  })
  return { ...size, pixels: pixels.map((level) => levels[level]!) }
}

/** By how much to make a picture smaller before anything looks for text in it. */
export function reductionFor({ width, height }: GreyPicture): number {
  return Math.min(1, Math.sqrt(MAX_PIXELS / (width * height)))
}

/** By how much to enlarge a picture with lines of this height. */
export function enlargementFor({ width, height }: GreyPicture, lineHeightPx: number): number {
  const largest = Math.sqrt(MAX_ENLARGED_PIXELS / (width * height))
  return clamp(LINE_HEIGHT_PX / lineHeightPx, 1, Math.min(MAX_ENLARGEMENT, largest))
}

/** As a PGM file, which needs no compression. */
export function toFile({ width, height, pixels }: GreyPicture): Buffer {
  return Buffer.concat([Buffer.from(`P5\n${width} ${height}\n255\n`), pixels])
}

function mostFrequent(pixels: Uint8Array): number {
  const counts = new Uint32Array(256)
  for (const level of pixels) counts[level]!++
  return counts.indexOf(counts.reduce((most, count) => Math.max(most, count), 0))
}

/** Between four pixels, each counts by its distance. */
export function scale({ width, height, pixels }: GreyPicture, factor: number): GreyPicture {
  if (factor === 1) return { width, height, pixels }
  const size = { width: Math.round(width * factor), height: Math.round(height * factor) }
  const result = new Uint8Array(size.width * size.height)
  const columns = placesOf(size.width, width, factor)
  const rows = placesOf(size.height, height, factor)
  for (let y = 0; y < size.height; y++) {
    const top = rows.before[y]! * width
    const bottom = rows.after[y]! * width
    const down = rows.share[y]!
    for (let x = 0; x < size.width; x++) {
      const left = columns.before[x]!
      const right = columns.after[x]!
      const across = columns.share[x]!
      const above = pixels[top + left]! * (1 - across) + pixels[top + right]! * across
      const below = pixels[bottom + left]! * (1 - across) + pixels[bottom + right]! * across
      result[y * size.width + x] = above * (1 - down) + below * down
    }
  }
  return { ...size, pixels: result }
}

/** The pixels before and after each place of the scaled picture, and how far it lies towards the second one. */
function placesOf(scaledLength: number, length: number, factor: number) {
  const before = new Uint32Array(scaledLength)
  const after = new Uint32Array(scaledLength)
  const share = new Float32Array(scaledLength)
  for (let i = 0; i < scaledLength; i++) {
    const place = clamp((i + 0.5) / factor - 0.5, 0, length - 1)
    before[i] = Math.floor(place)
    after[i] = Math.min(length - 1, before[i]! + 1)
    share[i] = place - before[i]!
  }
  return { before, after, share }
}
