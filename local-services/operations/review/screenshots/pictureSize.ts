/** A file of a few bytes can stand for a picture that fills the memory. */
const MAX_PIXELS = 40e6

interface Size {
  width: number
  height: number
}

interface Format {
  start: RegExp
  /** Whether a screenshot may have it. */
  isRead: boolean
  sizeIn: (file: Buffer) => Size | undefined
}

/** Known by the first twelve bytes, in Latin-1. The sizes are read only from files that are long enough to have one. */
const FORMATS: readonly Format[] = [
  {
    start: /^\x89PNG/,
    isRead: true,
    sizeIn: (file) => ({ width: file.readUInt32BE(16), height: file.readUInt32BE(20) }),
  },
  { start: /^\xff\xd8/, isRead: true, sizeIn: sizeOfJpeg },
  {
    start: /^GIF8/,
    isRead: false,
    sizeIn: (file) => ({ width: file.readUInt16LE(6), height: file.readUInt16LE(8) }),
  },
  { start: /^RIFF.{4}WEBP/s, isRead: false, sizeIn: sizeOfWebp },
]
const START_BYTES = 12
const SHORTEST = 30

/** Whether the file is a PNG or JPEG of a size that can be taken in. */
export function isReadable(file: Buffer): boolean {
  return sizeOf(file)?.isRead === true && !isTooLarge(file)
}

/** Whether a picture would take more memory than a page can spare. One that doesn't tell its size takes none. */
export function isTooLarge(file: Buffer): boolean {
  const size = sizeOf(file)
  return size !== undefined && size.width * size.height > MAX_PIXELS
}

function sizeOf(file: Buffer): (Size & Pick<Format, 'isRead'>) | undefined {
  const start = file.toString('latin1', 0, START_BYTES)
  const format = file.length >= SHORTEST ? FORMATS.find((one) => one.start.test(start)) : undefined
  const size = format?.sizeIn(file)
  return size && { ...size, isRead: format!.isRead }
}

function sizeOfJpeg(file: Buffer): Size | undefined {
  // Each part of a JPEG begins with its marker and length. The one that begins the picture has its size.
  for (let at = 2; at + 9 < file.length; at += 2 + file.readUInt16BE(at + 2)) {
    const marker = file[at + 1]!
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { height: file.readUInt16BE(at + 5), width: file.readUInt16BE(at + 7) }
  }
  return undefined
}

/** Each of the three kinds of WebP keeps its size in a form of its own. */
function sizeOfWebp(file: Buffer): Size | undefined {
  switch (file.toString('latin1', 12, 16)) {
    case 'VP8X':
      return { width: file.readUIntLE(24, 3) + 1, height: file.readUIntLE(27, 3) + 1 }
    case 'VP8L': {
      const bits = file.readUInt32LE(21)
      return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 }
    }
    case 'VP8 ':
      return { width: file.readUInt16LE(26) & 0x3fff, height: file.readUInt16LE(28) & 0x3fff }
    default:
      return undefined
  }
}
