export const MARKET_STREAM_SHARD_COUNT = 16

const CRC32_POLYNOMIAL = 0xedb88320

const utf8 = new TextEncoder()
let table: Uint32Array | undefined

/** The standard CRC-32 of the identifier as written, so that client and service find the same shard. */
export function marketStreamShardForInstrument(instrumentId: string): number {
  const remainders = getCRC32Table()
  let crc = ~0
  for (const byte of utf8.encode(instrumentId)) crc = remainders[(crc ^ byte) & 255]! ^ (crc >>> 8)
  return (~crc >>> 0) % MARKET_STREAM_SHARD_COUNT
}

function getCRC32Table(): Uint32Array {
  return (table ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let remainder = byte
    for (let bit = 0; bit < 8; bit++) remainder = (remainder >>> 1) ^ (remainder & 1 ? CRC32_POLYNOMIAL : 0)
    return remainder
  }))
}
