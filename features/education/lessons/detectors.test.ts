import { expect, test } from 'vitest'
import type { DetectorCandle, LessonDetector } from '#features/education/detection/LessonDetector.ts'
import { detectDoji, detectLongCandles, detectMarubozu, detectSpinningTop } from './candlestick-single/detectors.ts'
import {
  detectCounterattack,
  detectDarkCloudPiercing,
  detectEngulfing,
  detectHarami,
  detectTweezers,
} from './candlestick-double/detectors.ts'
import {
  detectAbandonedBaby,
  detectShrinkingReversal,
  detectSoldiersCrows,
  detectStars,
  detectThreeInside,
  detectThreeMethods,
} from './candlestick-triple/detectors.ts'

type Bar = readonly [open: number, close: number, high: number, low: number]

const candlesOf = (bars: readonly Bar[]) =>
  bars.map(([open, close, high, low]): DetectorCandle => ({ open, close, high, low }))

/** Those of a cheap coin. */
const atOtherPrices = (bars: readonly Bar[]) => bars.map((bar) => bar.map((price) => price / 2 ** 17) as unknown as Bar)

/** What a detector finds, such as "n22 0-1 90%". */
function look(detect: LessonDetector, bars: readonly Bar[]): string[] {
  const found = detect(candlesOf(bars), (key) => key.split('.').at(-1)!)
  return found.map(
    ({ startIndex, endIndex, confidence, label }) =>
      `${label} ${startIndex}-${endIndex} ${Math.round(confidence * 100)}%`,
  )
}

const usual = Array.from({ length: 19 }, (): Bar => [10, 11, 12, 9])

test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'the last of twenty',
    detect: detectLongCandles,
    bars: [...usual, [10, 20, 21, 9]],
    found: ['n31 19-19 100%'],
  },
  { name: 'nineteen bars', detect: detectLongCandles, bars: [...usual.slice(1), [10, 20, 21, 9]], found: [] },
  { name: 'equal shadows', detect: detectDoji, bars: [[10, 10, 12, 8]], found: ['n38 0-0 100%'] },
  { name: 'a lower shadow of exactly 70 %', detect: detectDoji, bars: [[17, 17, 20, 10]], found: ['n35 0-0 100%'] },
  { name: 'a body of exactly 10 %', detect: detectSpinningTop, bars: [[15, 14, 19.5, 9.5]], found: ['n39 0-0 90%'] },
  { name: 'no range', detect: detectSpinningTop, bars: [[10, 10, 10, 10]], found: [] },
  { name: 'bare at both ends', detect: detectMarubozu, bars: [[10, 20, 20, 10]], found: ['n40 0-0 100%'] },
])('one candle: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
})

test.each<{ name: string; detect: LessonDetector; bars: Bar[]; found: string[] }>([
  {
    name: 'a morning star',
    detect: detectStars,
    bars: [
      [20, 12, 21, 11],
      [10.5, 10, 11, 9.5],
      [11, 19, 20, 10.5],
    ],
    found: ['n5 0-2 100%'],
  },
  {
    name: 'a flat first candle',
    detect: detectStars,
    bars: [
      [20, 20, 21, 11],
      [10.5, 10, 11, 9.5],
      [11, 19, 20, 10.5],
    ],
    found: [],
  },
  {
    name: 'soldiers from one open',
    detect: detectSoldiersCrows,
    bars: [
      [10, 12, 12, 10],
      [10, 13, 13, 10],
      [10, 14, 14, 10],
    ],
    found: ['n9 0-2 100%'],
  },
  {
    name: 'three inside up',
    detect: detectThreeInside,
    bars: [
      [20, 12, 20.5, 11.5],
      [13, 17, 17.5, 12.5],
      [17, 21, 21.5, 16.5],
    ],
    found: ['n15 0-2 91%'],
  },
  {
    name: 'falling three methods',
    detect: detectThreeMethods,
    bars: [
      [22, 13, 22.5, 12.5],
      [14, 16, 16.5, 13.5],
      [15.5, 17.5, 18, 15],
      [17, 19, 19.5, 16.5],
      [18, 9, 18.5, 8.5],
    ],
    found: ['n22 0-4 100%'],
  },
  {
    name: 'a baby below',
    detect: detectAbandonedBaby,
    bars: [
      [21, 14, 21.5, 13.5],
      [10, 10, 11, 9.5],
      [13, 20, 20.5, 12.5],
    ],
    found: ['n29 0-2 100%'],
  },
  {
    name: 'a gap that closes',
    detect: detectAbandonedBaby,
    bars: [
      [21, 14, 21.5, 13.5],
      [10, 10, 13.5, 9.5],
      [13, 20, 20.5, 12.5],
    ],
    found: [],
  },
  {
    name: 'a fading fall',
    detect: detectShrinkingReversal,
    bars: [
      [20, 12, 20.5, 11.5],
      [13, 11, 13.5, 10.5],
      [11.5, 10.5, 12, 10],
      [10.5, 19, 19.5, 10],
    ],
    found: ['n35 0-3 100%'],
  },
])('three and more candles: $name', ({ detect, bars, found }) => {
  expect(look(detect, bars)).toEqual(found)
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
  expect(look(detect, bars.slice(1))).toEqual([])
})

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
  expect(look(detect, atOtherPrices(bars))).toEqual(found)
  expect(look(detect, bars.slice(1))).toEqual([])
})
