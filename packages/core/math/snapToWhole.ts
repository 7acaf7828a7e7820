const TOLERANCE = 1e-6

/** For a price divided by a step: 1.15 / 0.05 is 22.999… in a computer, and rounding that down would lose a step. */
export function snapToWhole(quotient: number): number {
  const whole = Math.round(quotient)
  return Math.abs(quotient - whole) <= TOLERANCE ? whole : quotient
}
