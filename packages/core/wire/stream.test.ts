/*
 * Pins the shard that an instrument id maps to, and the frames that an event stream's text yields.
 */
import { expect, test } from 'vitest'
import { consumeSseBlocks } from './consumeSseBlocks.ts'
import { marketStreamShardForInstrument } from './stream.ts'

// The CRC-32 of `123456789` is 0xCBF43926, whose last hex digit is the shard: 6 of 16.
test.each([
  ['123456789', 6],
  ['cn.stock.sse.600519', 0],
  ['cn.stock.szse.000001', 9],
])('%s is in shard %i', (instrumentId, shard) => {
  expect(marketStreamShardForInstrument(instrumentId)).toBe(shard)
})

test('a stream gives the same frames wherever its chunks are cut', () => {
  const text =
    'event: a\r\nevent: data\r\ndata:  {}\r\ndata: 2\r\n\r\n: beat\n\nretry: 2500ms\nretry: 0\ndata: x\n\nid: 1\ndata:y\n\ndata: open'
  // Both ends are included, so one chunk may be empty. What the first call leaves over opens the
  // second.
  for (let cut = 0; cut <= text.length; cut++) {
    const first = consumeSseBlocks(text.slice(0, cut))
    const second = consumeSseBlocks(first.rest + text.slice(cut))
    expect([...first.frames, ...second.frames, second.rest]).toEqual([
      { event: 'data', data: ' {}\n2' },
      { event: 'retry', data: '2500' },
      { event: 'message', data: 'x' },
      { event: 'message', data: 'y' },
      'data: open',
    ])
  }
})
