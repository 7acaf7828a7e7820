/*
 * Checks the path from microphone samples to the WAV file with numbers that can be worked out by
 * hand. A sine wave goes through the downsampler in small blocks, to show that block borders
 * neither lose nor add time, and the header is read back byte by byte.
 */
import { expect, test } from 'vitest'
import { createDownsampler, encodeWavPcm16, toInt16 } from './pcm.ts'

/**
 * Long enough for the highest rate tested. Lower rates use only its first `rateHz` samples.
 */
const SECOND = Float32Array.from({ length: 48_000 }, (_, index) => Math.sin(index / 40))

/** Resamples a second of sound in blocks of 128, as the browser delivers them. */
function resample(rateHz: number, targetHz = 16_000) {
  const downsampler = createDownsampler(rateHz, targetHz)
  const samples: number[] = []
  for (let start = 0; start < rateHz; start += 128) {
    samples.push(...downsampler.push(SECOND.slice(start, Math.min(start + 128, rateHz))))
  }
  // `last` is read after the flush, so it includes the flushed sample.
  return { samples, rest: [...downsampler.flush()], last: downsampler.last }
}

test.each([8000, 11_025, 16_000, 22_050, 44_100, 48_000])('a second at %i Hz stays a second', (rateHz) => {
  const { samples, rest } = resample(rateHz)
  // A ratio such as 22,050 / 16,000 has no exact binary form, so the final output may fall on
  // either side of the end.
  expect(Math.abs(samples.length + rest.length - 16_000)).toBeLessThanOrEqual(1)
})

test('three samples become their average, and an unfinished one comes with the flush', () => {
  const downsampler = createDownsampler(48_000, 16_000)
  // The ratio is 3: (0.25 + 0.5 + 0.75) / 3 = 0.5, while the 1 waits for more input.
  expect([...downsampler.push(Float32Array.of(0.25, 0.5, 0.75, 1))]).toEqual([0.5])
  expect({ flushed: [...downsampler.flush()], again: [...downsampler.flush()], last: downsampler.last }).toEqual({
    flushed: [1],
    again: [],
    last: 1,
  })
})

// With a ratio of 0 the loop that writes outputs would never end, so such rates are turned away
// first.
test.each([0, NaN, Infinity])('a rate of %s gives nothing', (rateHz) => {
  expect(createDownsampler(rateHz, 16_000).push(Float32Array.of(1))).toHaveLength(0)
})

test('the file says how long it is', () => {
  // -2 is clamped to -1 before scaling, which gives -32,767.
  const file = Buffer.from(encodeWavPcm16([toInt16(Float32Array.of(1, -2)), Int16Array.of(5)], 16_000))
  // The asterisk is byte 42, the length that follows: 36 bytes of header and 6 of samples.
  expect(file.toString('latin1', 0, 16) + file.toString('latin1', 36, 40)).toBe('RIFF*\0\0\0WAVEfmt data')
  const samples = [44, 46, 48].map((offset) => file.readInt16LE(offset))
  expect({ bytes: file.readUInt32LE(40), perSecond: file.readUInt32LE(28), samples }).toEqual({
    bytes: 6,
    perSecond: 32_000,
    samples: [32_767, -32_767, 5],
  })
  expect(encodeWavPcm16([], 16_000).byteLength).toBe(44)
})
