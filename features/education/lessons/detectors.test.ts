import { expect, test } from 'vitest'
import type { DetectorCandle, LessonDetector } from '#features/education/detection/LessonDetector.ts'
import {
  detectCounterattack,
  detectDarkCloudPiercing,
  detectEngulfing,
  detectHarami,
  detectTweezers,
} from './candlestick-double/detectors.ts'

type Bar = readonly [open: number, close: number, high: number, low: number]

const candlesOf = (bars: readonly Bar[]) =>
  bars.map(([open, close, high, low]): DetectorCandle => ({ open, close, high, low }))

/** What a detector finds, such as "n22 0-1 90%". */
function look(detect: LessonDetector, bars: readonly Bar[]): string[] {
  const found = detect(candlesOf(bars), (key) => key.split('.').at(-1)!)
  return found.map(
    ({ startIndex, endIndex, confidence, label }) =>
      `${label} ${startIndex}-${endIndex} ${Math.round(confidence * 100)}%`,
  )
}

test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'a body half as long again',
    detect: detectEngulfing,
    bars: [
      [16, 14, 17, 12],
      [13, 16, 17, 12],
    ],
    found: ['n22 0-1 90%'],
  },
  {
    name: 'equal bodies',
    detect: detectEngulfing,
    bars: [
      [16, 13, 17, 12],
      [13, 16, 17, 12],
    ],
    found: [],
  },
  {
    name: 'a bearish one after a rise',
    detect: detectEngulfing,
    bars: [
      [13, 14, 17, 12],
      [15, 12, 17, 12],
    ],
    found: ['n23 0-1 100%'],
  },
  {
    name: 'a dark cloud',
    detect: detectDarkCloudPiercing,
    bars: [
      [12, 18, 19, 11],
      [20, 14, 22, 13],
    ],
    found: ['n24 0-1 70%'],
  },
  {
    name: 'a cloud that opens at the high',
    detect: detectDarkCloudPiercing,
    bars: [
      [12, 18, 19, 11],
      [19, 14, 22, 13],
    ],
    found: [],
  },
  {
    name: 'a piercing line',
    detect: detectDarkCloudPiercing,
    bars: [
      [18, 12, 19, 11],
      [10, 16, 17, 9],
    ],
    found: ['n25 0-1 70%'],
  },
  {
    name: 'equal highs and lows',
    detect: detectTweezers,
    bars: [
      [17, 13, 19, 11],
      [13, 17, 19, 11],
    ],
    found: ['n26 0-1 65%', 'n27 0-1 65%'],
  },
  {
    name: 'a harami at the upper edge',
    detect: detectHarami,
    bars: [
      [19, 11, 21, 10],
      [13, 19, 20, 12],
    ],
    found: ['n28 0-1 60%'],
  },
  {
    name: 'a counterattack',
    detect: detectCounterattack,
    bars: [
      [17, 12, 18, 11],
      [10, 12, 14, 9],
    ],
    found: ['n32 0-1 55%'],
  },
])('two candles: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  const cheap = bars.map((bar) => bar.map((price) => price / 1e5) as unknown as Bar)
  expect(look(detect, cheap)).toEqual(found)
  expect(look(detect, bars.slice(1))).toEqual([])
})
