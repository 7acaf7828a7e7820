/** Splits a whole number in proportion to the weights, into whole numbers that add up to it. */
export function splitWhole(total: number, weights: readonly number[]): number[] {
  const all = weights.reduce((sum, weight) => sum + weight, 0)
  let [covered, given] = [0, 0]
  return weights.map((weight) => {
    covered += weight
    const upToHere = Math.round(total * (covered / all))
    const part = upToHere - given
    given = upToHere
    return part
  })
}
