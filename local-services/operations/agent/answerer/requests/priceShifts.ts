// How far a line or an alert is to go from where it is.
/** "Up 20", "往上挪20", "20下に", "20 내려줘". */
const SHIFTS = (
  [
    [1, String.raw`\b(?:up|higher)\b|[往向]上[移挪调調]?|上[移挪调調]|[调調抬提]高|위로|올려`],
    [-1, String.raw`\b(?:down|lower)\b|[往向]下[移挪调調]?|下[移挪调調]|[调調降放]低|아래로|내려`],
  ] as const
).flatMap(([sign, way]) => {
  const distance = String.raw`(\d[\d.,]*)\s*([%％])?`
  // In "Move the 2000 line up 20", the distance stands behind.
  return [`(?:${way})(?: by)?[^\\d，。,、]{0,6}${distance}`, `${distance}[^\\d\\s，。]{0,6} ?(?:${way})`].map(
    (words) => {
      return { sign, words: RegExp(words, 'i') }
    },
  )
})

/** The words for it, and where it leads from a price. */
export function shiftIn(text: string): { words: string; moved: (price: number) => number } | undefined {
  for (const { sign, words } of SHIFTS) {
    const [found, distance, percent] = words.exec(text) ?? []
    if (!found || !distance) continue
    const by = sign * Number(distance.replaceAll(',', ''))
    return { words: found, moved: (price) => (percent ? price * (1 + by / 100) : price + by) }
  }
  return undefined
}
