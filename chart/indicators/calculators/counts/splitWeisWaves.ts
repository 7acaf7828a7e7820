import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { atrWithFloor } from './atrWithFloor.ts'

interface WeisSettings {
  /** What ends a wave: 0 a turn of `mult` true ranges, 1 a turn of `pct` percent. */
  mode: 0 | 1
  mult: number
  pct: number
}

interface WeisWave {
  dir: 1 | -1
  /** The first and the last bar. */
  startIdx: number
  endIdx: number
  volume: number
  /** From the previous wave's last close. */
  priceChange: number
  /** All waves but the last. */
  completed: boolean
}

export function normalizeWeisParams(params: CalculatorParams): WeisSettings {
  return {
    mode: paramOrDefault(params.mode, 0) >= 0.5 ? 1 : 0,
    mult: clamp(paramOrDefault(params.mult, 1), 0.1, 10),
    pct: clamp(paramOrDefault(params.pct, 1.5), 0.1, 30),
  }
}

/** Oldest first. A wave ends at its extreme close, the latest of equal ones. */
export function splitWeisWaves(
  bars: BarColumns,
  { mode, mult, pct }: WeisSettings,
  atr = atrWithFloor(bars),
): WeisWave[] {
  if (bars.length === 0) return []
  const { close } = bars
  const waves: WeisWave[] = []
  let start = 0
  let extreme = 0
  let direction = 0
  for (let i = 1; i < bars.length; i++) {
    direction ||= Math.sign(close[i]! - close[0]!)
    const retreat = direction * (close[extreme]! - close[i]!)
    const threshold = mode === 0 ? mult * atr[extreme]! : (pct / 100) * Math.abs(close[extreme]!)
    if (retreat <= 0) extreme = i
    else if (retreat >= threshold) {
      waves.push(waveOf(bars, direction, start, extreme))
      start = extreme + 1
      // No close since the extreme had retreated this far, so this one is the new wave's extreme.
      extreme = i
      direction = -direction
    }
  }
  waves.push(waveOf(bars, direction, start, bars.length - 1))
  return waves
}

function waveOf(bars: BarColumns, direction: number, startIdx: number, endIdx: number): WeisWave {
  let volume = 0
  for (let i = startIdx; i <= endIdx; i++) volume += bars.volume[i]!
  const priceChange = bars.close[endIdx]! - bars.close[Math.max(0, startIdx - 1)]!
  return { dir: direction < 0 ? -1 : 1, startIdx, endIdx, volume, priceChange, completed: endIdx < bars.length - 1 }
}
