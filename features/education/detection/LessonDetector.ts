import type { Translate } from '#app/i18n/i18n.ts'

/** A bar as the detectors see it. They know no times, so that none depends on a market's hours. */
export interface DetectorCandle {
  open: number
  high: number
  low: number
  close: number
  volume?: number | undefined
}

export interface LessonPatternMatch {
  /** The positions of the pattern's first and last candle in the given list. */
  startIndex: number
  endIndex: number
  /** From 0 to 1. */
  confidence: number
  label: string
}

/**
 * Finds a lesson's pattern among candles, oldest first. It is pure: it keeps nothing between two calls, changes no
 * candle, and returns an empty list for fewer candles than its pattern needs.
 */
export type LessonDetector = (candles: readonly DetectorCandle[], t: Translate) => LessonPatternMatch[]

type Prices = Pick<DetectorCandle, 'open' | 'high' | 'low' | 'close'>

export const isUp = ({ open, close }: Prices) => close > open
export const isDown = ({ open, close }: Prices) => close < open
export const bodyTop = ({ open, close }: Prices) => Math.max(open, close)
export const bodyBottom = ({ open, close }: Prices) => Math.min(open, close)
export const bodySize = ({ open, close }: Prices) => Math.abs(close - open)
export const candleRange = ({ high, low }: Prices) => high - low
export const upperShadow = (candle: Prices) => candle.high - bodyTop(candle)
export const lowerShadow = (candle: Prices) => bodyBottom(candle) - candle.low

/** The unit in which several families measure: how far an average candle of the list reaches. */
export function averageRange(candles: readonly Prices[]): number {
  return candles.reduce((sum, candle) => sum + candleRange(candle), 0) / candles.length
}

/** A guard in price units. On minute bars or a cheap coin, whole candles may be smaller than it, so it shrinks with them. */
export function priceGuard(candles: readonly Prices[], atMost: number): number {
  return Math.min(atMost, averageRange(candles) / 100)
}

/** Halves are rounded up. */
export function roundConfidence(confidence: number): number {
  return Math.round(confidence * 100) / 100
}
