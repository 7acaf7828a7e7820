/*
 * Pins down the signature that caches use to recognise bars: its exact text for zero bars and one
 * bar, its sensitivity to single bits, its indifference to the kind of NaN, and the equality of
 * resumed and full hashing.
 */
import { expect, test } from 'vitest'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { beginSignature, computeCandleSignature } from './computeCandleSignature.ts'
import { randomWalk } from './randomWalk.testing.ts'

test('known signatures', () => {
  const bar = { time: 0, open: 1, high: 2, low: 0.5, close: 1.5, volume: 100 }
  expect(computeCandleSignature(toBarColumns([]))).toBe('empty')
  expect(computeCandleSignature(toBarColumns([bar]))).toBe('1:c3f962b5:0f0eb07e')
})

test('the last bit of any field of any bar counts', () => {
  const bars = randomWalk(50)
  const signatures = new Set([computeCandleSignature(bars)])
  for (const column of [bars.time, bars.open, bars.high, bars.low, bars.close, bars.volume]) {
    // A view on the column's own memory, so the XOR below alters the bar itself, and the second
    // XOR restores it before the next round.
    const bits = new BigUint64Array(column.buffer)
    for (let i = 0; i < bars.length; i++) {
      bits[i]! ^= 1n
      signatures.add(computeCandleSignature(bars))
      bits[i]! ^= 1n
    }
  }
  // The untouched bars give 1 signature and the flips 300, so an ignored field or a collision
  // would leave fewer than 301.
  expect(signatures.size).toBe(1 + 6 * 50)
})

test('every kind of NaN is the same empty value', () => {
  const signatures = [0x7ff8000000000000n, 0xfff8000000000000n, 0x7ff8000000000001n].map((pattern) => {
    const bars = randomWalk(3)
    new BigUint64Array(bars.volume.buffer)[1] = pattern
    return computeCandleSignature(bars)
  })
  expect(new Set(signatures).size).toBe(1)
})

test('going on from the closed bars gives the same signature as reading all', () => {
  const all = randomWalk(50)
  const closedBars = beginSignature()
  // The last bar changes before each call; the repeated lengths 1 and 30 would fail if that bar
  // had entered the stored progress.
  for (const length of [1, 1, 2, 30, 30, 50]) {
    all.close[length - 1]! += 1
    const bars = { ...all, length }
    expect(computeCandleSignature(bars, closedBars)).toBe(computeCandleSignature(bars))
  }
})
