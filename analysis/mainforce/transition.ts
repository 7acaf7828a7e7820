/*
 * Decides, bar by bar, which phase the market is in. Each state has a rule that sees the measures
 * of the current bar and the age of the state, and returns the next state or its own name to stay.
 * The rules hold no memory, so the caller must keep the state and count its bars. Within a rule
 * the first condition that holds wins, so their order is part of the logic.
 */
import type { MainForceAction } from '#packages/core/analysis/MainForceResult.ts'
import type { BarMeasures } from './measures.ts'

export type PhaseState = MainForceAction | 'idle'

/** `bars` is the number of bars that the state has lasted before this one. */
type Rule = (bar: BarMeasures, bars: number) => PhaseState

const RULES: Record<PhaseState, Rule> = {
  idle({ position, volumeRatio, isQuiet, toShortMa, toLongMa, move, obv }) {
    if (position < 0.35 && volumeRatio < 0.9) return 'accumulation'
    const isStrong = position > 0.5 && toShortMa > 1 && toLongMa > 1 && obv > 0
    return isQuiet && isStrong && volumeRatio > 1.2 && move > 0.03 ? 'rally' : 'idle'
  },
  // The spike comes first, because its volume ratio above 1.5 would otherwise often end the phase
  // as a rally or as idle.
  accumulation({ isSpike, move, volumeRatio, position }, bars) {
    if (isSpike) return 'probe'
    if ((move > 0.03 && volumeRatio > 1.2) || (move > 0.02 && volumeRatio > 1.3)) return 'rally'
    if ((volumeRatio > 1.5 && move < 0.015) || position > 0.65 || (move < -0.05 && bars > 5)) return 'idle'
    return 'accumulation'
  },
  // Lasts at least three bars and at most five, then turns into a rally or falls back.
  probe({ move, volumeRatio }, bars) {
    if (bars >= 3 && move > 0.02 && volumeRatio > 1.2) return 'rally'
    return (bars >= 3 && move < -0.02) || bars >= 5 ? 'accumulation' : 'probe'
  },
  // Volume tells the falls apart: a move of -0.03 at a ratio of 0.8 is a shakeout, and -0.05 at
  // 1.3 is distribution. A move of -0.03 at a ratio of 1 leaves the rally standing.
  rally({ move, volumeRatio, position, toShortMa }, bars) {
    if (move < -0.02 && volumeRatio < 0.85) return 'shakeout'
    const stallsOnVolume = position > 0.8 && volumeRatio > 1.3 && move < 0.005
    if (stallsOnVolume || (move < -0.04 && volumeRatio > 1.2)) return 'distribution'
    return toShortMa < 0.95 && bars > 5 ? 'idle' : 'rally'
  },
  shakeout({ move, toShortMa, toLongMa }, bars) {
    if (move > 0.02 && toShortMa > 0.98) return 'rally'
    return bars > 15 || toLongMa < 0.9 ? 'idle' : 'shakeout'
  },
  // The ways out to idle come first, so a strong bar after more than 30 bars does not revive the
  // rally.
  distribution({ toShortMa, position, volumeRatio, move, obv }, bars) {
    if (bars > 30 || toShortMa < 0.92 || (position < 0.5 && bars > 10) || (volumeRatio < 0.7 && bars > 8)) return 'idle'
    return move > 0.05 && volumeRatio > 1.5 && obv > 0.15 && bars > 5 ? 'rally' : 'distribution'
  },
}

export function transition(state: PhaseState, bar: BarMeasures, bars: number): PhaseState {
  return RULES[state](bar, bars)
}
