/*
 * Feeds single messages to a worker with a fresh engine and cache and compares the replies it
 * posts. The table covers both request forms, refused payloads and messages that must get no
 * reply.
 */
import { expect, test } from 'vitest'
import { IndicatorCache } from '#chart/indicators/engine/IndicatorCache.ts'
import { IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { IndicatorWorker } from './IndicatorWorker.ts'

/**
 * A bar takes six numbers, so ten bars need 60. The 66 given here hold one bar more than
 * announced, and 59 in a later row is one number short.
 */
const packed = { id: '1', type: 'SMA', params: { period: 1 }, candleCount: 10, packedCandles: new Float64Array(66) }
const candles = [{ time: 0, open: 1, high: 3, low: 1, close: 2, volume: 5 }]
/**
 * An average over a period of 1 is the close itself, hence the expected 2.
 */
const record = { requestId: '2', type: 'calculate', indicatorType: 'SMA', params: { period: 1 }, candles }
const refusal = { id: '1', success: false, error: 'Invalid packed candle payload' }

// The row with 500,001 bars brings enough numbers for them (500,001 × 6 = 3,000,006), so it is the
// count alone that is refused.
test.each<[string, unknown, object[]]>([
  ['only the announced bars are read', packed, [{ success: true, result: { values: { sma: new Float64Array(10) } } }]],
  ['a short buffer is refused', { ...packed, packedCandles: new Float64Array(59) }, [refusal]],
  ['a negative count is refused', { ...packed, candleCount: -1 }, [refusal]],
  [
    'too many bars are refused',
    { ...packed, candleCount: 500_001, packedCandles: new Float64Array(3_000_006) },
    [refusal],
  ],
  ['bars that it does not hold are refused', { ...packed, packedCandles: undefined, signature: 'x' }, [refusal]],
  ['records are answered', record, [{ requestId: '2', type: 'result', data: { values: { sma: Float64Array.of(2) } } }]],
  ['a failure is reported', { ...record, candles: [null] }, [{ requestId: '2', type: 'error', indicatorType: 'SMA' }]],
  ['a record request without bars is ignored', { ...record, candles: 3 }, []],
  ['a packed request without parameters is ignored', { ...packed, params: null }, []],
  ['anything else is ignored', null, []],
])('%s', (_name, message, expected) => {
  const replies: unknown[] = []
  new IndicatorWorker((reply) => replies.push(reply), new IndicatorEngine(new IndicatorCache())).receive(message)
  // Objects may hold more than is listed, such as `duration`, but the number of replies must
  // match, so an empty list proves silence.
  expect(replies).toMatchObject(expected)
})
