const HEADER_BYTES = 44
const SAMPLE_BYTES = 2
const [PCM, MONO, SAMPLE_BITS] = [1, 1, 16]
const [SLOWEST_HZ, FASTEST_HZ] = [8000, 48_000]

/** How long a recording is. Undefined for anything but a WAV file with one channel of 16-bit samples. */
export function wavSeconds(file: Buffer): number | undefined {
  if (file.length < HEADER_BYTES) return undefined
  const textAt = (offset: number) => file.toString('latin1', offset, offset + 4)
  const isWav = textAt(0) === 'RIFF' && textAt(8) === 'WAVE' && textAt(12) === 'fmt ' && textAt(36) === 'data'
  const form = [file.readUInt16LE(20), file.readUInt16LE(22), file.readUInt16LE(34)]
  const rateHz = file.readUInt32LE(24)
  const isPlain = form.join() === [PCM, MONO, SAMPLE_BITS].join() && rateHz >= SLOWEST_HZ && rateHz <= FASTEST_HZ
  // The header may claim less than there is, and the model's server is sent all of it.
  return isWav && isPlain ? (file.length - HEADER_BYTES) / SAMPLE_BYTES / rateHz : undefined
}
