/**
 * Joins a text that was written in one place with the lines that others have added since. `madeFrom` is the text that
 * the writer began with. Each added line stays behind the one that it followed.
 */
export function joinLines(stored: string, written: string, madeFrom: string): string {
  if (stored === madeFrom || stored === written) return written
  const known = countLines(madeFrom)
  const lines = written ? written.split('\n') : []
  const present = new Set(lines)
  let place = 0
  for (const line of stored.split('\n')) {
    const left = known.get(line) ?? 0
    if (left > 0 || !line.trim() || present.has(line)) {
      if (left > 0) known.set(line, left - 1)
      const found = lines.indexOf(line, place)
      if (found >= 0) place = found + 1
      continue
    }
    lines.splice(place, 0, line)
    place++
  }
  return lines.join('\n')
}

function countLines(text: string): Map<string, number> {
  const counts = new Map<string, number>()
  for (const line of text.split('\n')) counts.set(line, (counts.get(line) ?? 0) + 1)
  return counts
}
