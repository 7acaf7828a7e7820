/**
 * Joins a text that was written in one place with what others have made of the stored one since. `madeFrom` is the text
 * that the writer began with. Each line that others have added stays behind the one that it followed, and a line that
 * they have removed stays away. `unsure` has the lines of `madeFrom` that may never have been stored, so that their
 * absence doesn't count as a removal.
 */
export function joinLines(stored: string, written: string, madeFrom: string, unsure = ''): string {
  if (stored === madeFrom || stored === written) return written
  const known = countLines(madeFrom)
  const removed = new Set(linesBeyond(madeFrom, [stored, unsure]))
  const lines = written ? written.split('\n').filter((line) => !removed.has(line)) : []
  const placesOf = placesByLine(lines)
  const joined: string[] = []
  // How many of the written lines are in `joined`.
  let place = 0
  for (const line of stored.split('\n')) {
    const left = known.get(line) ?? 0
    const places = placesOf.get(line)
    if (left > 0 || !line.trim() || places) {
      if (left > 0) known.set(line, left - 1)
      while (places?.length && places.at(-1)! < place) places.pop()
      const end = (places?.pop() ?? -1) + 1
      while (place < end) joined.push(lines[place++]!)
      continue
    }
    joined.push(line)
  }
  while (place < lines.length) joined.push(lines[place++]!)
  return joined.join('\n')
}

/** The lines of a text that none of the others has. */
export function linesBeyond(text: string, others: readonly string[]): string[] {
  const known = new Set(others.flatMap((other) => other.split('\n')))
  return text.split('\n').filter((line) => !known.has(line))
}

/** The next place of a line is the last one of its list, so that taking it moves no other. */
function placesByLine(lines: readonly string[]): Map<string, number[]> {
  const places = new Map<string, number[]>()
  for (let index = lines.length - 1; index >= 0; index--) {
    const line = lines[index]!
    if (!places.has(line)) places.set(line, [])
    places.get(line)!.push(index)
  }
  return places
}

function countLines(text: string): Map<string, number> {
  const counts = new Map<string, number>()
  for (const line of text.split('\n')) counts.set(line, (counts.get(line) ?? 0) + 1)
  return counts
}
