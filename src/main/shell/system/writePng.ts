import { crc32, deflateSync } from 'node:zlib'
import type { Bitmap } from '#src/main/shell/Shell.ts'

const SIGNATURE = Buffer.from('89504e470d0a1a0a', 'hex')
/** Eight bits for each of red, green, blue and alpha; the rest of the header is the only value that the format knows. */
const FORMAT = Buffer.from([8, 6, 0, 0, 0])

/** The bitmap as a PNG file, without any filter: icons are small. */
export function writePng({ width, height, pixels }: Bitmap): Buffer {
  const size = Buffer.alloc(8)
  size.writeUInt32BE(width)
  size.writeUInt32BE(height, 4)

  const rowLength = width * 4
  const rows = Buffer.alloc(height * (rowLength + 1))
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < rowLength; x += 4) {
      const from = y * rowLength + x
      // Each row begins with the number of its filter, which is 0.
      const to = y * (rowLength + 1) + 1 + x
      rows[to] = pixels[from + 2]!
      rows[to + 1] = pixels[from + 1]!
      rows[to + 2] = pixels[from]!
      rows[to + 3] = pixels[from + 3]!
    }
  }
  const header = Buffer.concat([size, FORMAT])
  return Buffer.concat([SIGNATURE, chunk('IHDR', header), chunk('IDAT', deflateSync(rows)), chunk('IEND')])
}

function chunk(type: string, data: Buffer = Buffer.alloc(0)): Buffer {
  const content = Buffer.concat([Buffer.from(type), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length)
  frame.writeUInt32BE(crc32(content), 4)
  return Buffer.concat([frame.subarray(0, 4), content, frame.subarray(4)])
}
