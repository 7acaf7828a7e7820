interface Markers {
  hasSlots: boolean
  hasCitations: boolean
}

const INCOMPLETE_SLOT = /^\s*\[\[[^\]\n]{0,16}\]?$/
const INCOMPLETE_CITATION = /\[\d{0,2}$/

/**
 * Makes the last line of a growing text readable: a marker that has only begun to arrive is hidden, and bold text or
 * code without its end is closed, so that it doesn't restyle the line at every step.
 */
export function repairLastLine(line: string, { hasSlots, hasCitations }: Markers): string {
  if (hasSlots && INCOMPLETE_SLOT.test(line)) return ''
  const shown = hasCitations ? line.replace(INCOMPLETE_CITATION, '') : line
  return shown.trimStart().startsWith('```') ? shown : closeMarker(closeMarker(shown, '**'), '`')
}

function closeMarker(line: string, marker: string): string {
  if (line.split(marker).length % 2 === 1) return line
  const trimmed = line.trimEnd()
  return trimmed.endsWith(marker) ? trimmed.slice(0, -marker.length) : line + marker
}
