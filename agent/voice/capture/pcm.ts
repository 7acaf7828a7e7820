// From the microphone's samples to the file that is sent: as few as speech needs, in 16 bits.

/** What models for speech work with. */
export const TARGET_RATE_HZ = 16_000

const HEADER_BYTES = 44
const SAMPLE_BYTES = 2
const LOUDEST = 32_767

/**
 * Brings samples to another rate. Each output is the average of the inputs that fall into its time. Blocks may come in any
 * size: fractions are carried over, so a recording never drifts.
 */
export function createDownsampler(deviceRateHz: number, targetRateHz: number) {
  const ratio = deviceRateHz / targetRateHz
  const isUsable = Number.isFinite(ratio) && ratio > 0
  let [inputCount, outputCount, sum, gathered, last] = [0, 0, 0, 0, 0]

  function push(block: Float32Array): Float32Array {
    if (!isUsable) return new Float32Array()
    if (ratio === 1) {
      last = block.at(-1) ?? last
      return block.slice()
    }
    const output = new Float32Array(Math.ceil(block.length / ratio) + 1)
    let length = 0
    for (const sample of block) {
      inputCount++
      sum += sample
      gathered++
      // Below the target rate one input lasts for several outputs.
      while ((outputCount + 1) * ratio <= inputCount) {
        outputCount++
        last = gathered > 0 ? sum / gathered : last
        output[length++] = last
        ;[sum, gathered] = [0, 0]
      }
    }
    return output.subarray(0, length)
  }

  return {
    push,
    /** What is left for a last output. */
    flush(): Float32Array {
      if (gathered === 0) return new Float32Array()
      last = sum / gathered
      ;[sum, gathered] = [0, 0]
      return Float32Array.of(last)
    },
    get last(): number {
      return last
    },
  }
}

export function toInt16(samples: Float32Array): Int16Array {
  return Int16Array.from(samples, (sample) => Math.round(Math.max(-1, Math.min(1, sample)) * LOUDEST))
}

/** A WAV file with one channel. */
export function encodeWavPcm16(chunks: readonly Int16Array[], rateHz: number): ArrayBuffer {
  const dataBytes = chunks.reduce((sum, { length }) => sum + length, 0) * SAMPLE_BYTES
  const file = new ArrayBuffer(HEADER_BYTES + dataBytes)
  const view = new DataView(file)
  const writeText = (offset: number, text: string) => {
    for (let index = 0; index < text.length; index++) view.setUint8(offset + index, text.charCodeAt(index))
  }
  writeText(0, 'RIFF')
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true)
  writeText(8, 'WAVEfmt ')
  view.setUint32(16, 16, true) // the length of this part
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, 1, true) // one channel
  view.setUint32(24, rateHz, true)
  view.setUint32(28, rateHz * SAMPLE_BYTES, true)
  view.setUint16(32, SAMPLE_BYTES, true)
  view.setUint16(34, 8 * SAMPLE_BYTES, true)
  writeText(36, 'data')
  view.setUint32(40, dataBytes, true)
  let offset = HEADER_BYTES
  for (const chunk of chunks) {
    for (const sample of chunk) {
      view.setInt16(offset, sample, true)
      offset += SAMPLE_BYTES
    }
  }
  return file
}
