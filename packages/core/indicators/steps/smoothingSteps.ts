// Single steps of the recursive averages, shared by the indicators and the script library.

export function emaAlpha(length: number): number {
  return 2 / (length + 1)
}

export function rmaAlpha(length: number): number {
  return 1 / length
}

/** Written as a correction, so that a constant input stays exactly constant. */
export function blendStep(previous: number, value: number, factor: number): number {
  return previous + (value - previous) * factor
}

export function wilderStep(previous: number, value: number, period: number): number {
  return blendStep(previous, value, rmaAlpha(period))
}
