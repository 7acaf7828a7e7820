import type { DetectorCandle } from './LessonDetector.ts'

/** Positions whose high stands above those of `radius` candles on each side. Of equal neighbours, none counts. */
export function findSwingHighs(candles: readonly Pick<DetectorCandle, 'high'>[], radius: number): number[] {
  return findPeaks(
    candles.map(({ high }) => high),
    radius,
  )
}

export function findSwingLows(candles: readonly Pick<DetectorCandle, 'low'>[], radius: number): number[] {
  return findPeaks(
    candles.map(({ low }) => -low),
    radius,
  )
}

function findPeaks(values: readonly number[], radius: number): number[] {
  const peaks: number[] = []
  for (let i = radius; i < values.length - radius; i++) {
    let isPeak = true
    for (let near = i - radius; isPeak && near <= i + radius; near++) isPeak = near === i || values[near]! < values[i]!
    if (isPeak) peaks.push(i)
  }
  return peaks
}
