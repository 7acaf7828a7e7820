/** A file of a few bytes can stand for a picture that fills the memory. */
const MAX_PIXELS = 40e6

const PNG = Buffer.from('89504e470d0a1a0a', 'hex')
const JPEG = Buffer.from('ffd8', 'hex')

/** Whether the file is a PNG or JPEG of a size that can be taken in. */
export function isReadable(file: Buffer): boolean {
  const size = sizeOf(file)
  return size !== undefined && size.width * size.height <= MAX_PIXELS
}

function sizeOf(file: Buffer): { width: number; height: number } | undefined {
  if (file.subarray(0, PNG.length).equals(PNG) && file.length > 24) {
    return { width: file.readUInt32BE(16), height: file.readUInt32BE(20) }
  }
  if (!file.subarray(0, JPEG.length).equals(JPEG)) return undefined
  // Each part of a JPEG begins with its marker and length. The one that begins the picture has its size.
  for (let at = JPEG.length; at + 9 < file.length; at += 2 + file.readUInt16BE(at + 2)) {
    const marker = file[at + 1]!
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { height: file.readUInt16BE(at + 5), width: file.readUInt16BE(at + 7) }
  }
  return undefined
}
