/** The beginning of a heading, list, quote or rule, which would show as a sign until its text arrives. */
const HALF_LINE = /^\s*(?:#{1,3}|[-*_]{1,2}|\d{1,3}[.)]?|>)\s*$/
/** The beginning of a link or of a reference to evidence. An opened bracket that goes on for longer is text. */
const HALF_BRACKET = /^\[(?:[^\]]{0,60}|[^\]]+\]\([^)\s]*)$/

/**
 * Leaves out what has only half arrived at the end of a growing answer, so that no sign flashes before it turns into
 * something else.
 */
export function completeStreamedText(text: string): string {
  const lineStart = text.lastIndexOf('\n') + 1
  const line = text.slice(lineStart)
  if (HALF_LINE.test(line)) return text.slice(0, lineStart)
  if (isTableHead(text, lineStart)) return text.slice(0, lineStart)
  // A line that has ended can still be the head of a table, whose second line is yet to come.
  const previousStart = text.lastIndexOf('\n', lineStart - 2) + 1
  if (line === '' && lineStart > 0 && isTableHead(text.slice(0, lineStart - 1), previousStart)) {
    return text.slice(0, previousStart)
  }
  const bracket = line.lastIndexOf('[')
  return bracket >= 0 && HALF_BRACKET.test(line.slice(bracket)) ? text.slice(0, lineStart + bracket) : text
}

/** Whether the last line begins a table, rather than going on with one. */
function isTableHead(text: string, lineStart: number): boolean {
  const line = text.slice(lineStart).trimStart()
  if (!line.startsWith('|')) return false
  const previous = text.slice(text.lastIndexOf('\n', lineStart - 2) + 1, Math.max(0, lineStart - 1))
  return !previous.includes('|')
}
