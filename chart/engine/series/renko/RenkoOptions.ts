/*
 * Defines the Renko settings and completes a partial set, so that the brick builder can use each
 * value without checking it again.
 */
import { positiveOr } from '#packages/core/math/positiveOr.ts'

export interface RenkoOptions {
  mode: 'atr' | 'fixed' | 'percent'
  /** Also the size of the other modes wherever they yield none. */
  fixedSize: number
  atrPeriod: number
  /**
   * Scales the average range, or `fixedSize` while there is no range yet.
   */
  atrMultiplier: number
  /**
   * Taken of each bar's own close: 2 at a close of 250 gives a box of 5.
   */
  percentSize: number
  /** One box reverses the trend, in place of two. */
  oneStepBack: boolean
  showWicks: boolean
}

export const DEFAULT_RENKO_OPTIONS: Readonly<RenkoOptions> = {
  mode: 'atr',
  fixedSize: 1,
  atrPeriod: 14,
  atrMultiplier: 1,
  percentSize: 1,
  oneStepBack: false,
  showWicks: false,
}

/**
 * An unknown mode becomes 'atr', and a flag counts only if it is exactly `true`. A period of 0.5
 * floors to 0 and is raised to 1.
 */
export function normalizeRenkoOptions(options: Partial<RenkoOptions>): RenkoOptions {
  const defaults = DEFAULT_RENKO_OPTIONS
  return {
    mode: options.mode === 'fixed' || options.mode === 'percent' ? options.mode : 'atr',
    fixedSize: positiveOr(options.fixedSize, defaults.fixedSize),
    atrPeriod: Math.max(1, Math.floor(positiveOr(options.atrPeriod, defaults.atrPeriod))),
    atrMultiplier: positiveOr(options.atrMultiplier, defaults.atrMultiplier),
    percentSize: positiveOr(options.percentSize, defaults.percentSize),
    oneStepBack: options.oneStepBack === true,
    showWicks: options.showWicks === true,
  }
}
