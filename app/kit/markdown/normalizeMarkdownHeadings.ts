import { searchForward } from './searchForward.ts'

const FENCE_START = /^\s*```\S*\s*$/
const FENCE_END = /^\s*```\s*$/
const PROTECTED_START = /[`[]|https?:\/\//
/** One to three hashes begin a heading; a longer run is text. */
const GLUED_HEADING = /(?<=[^#\n])(?=#{1,3}(?!#))/g
const HASHES_WITHOUT_SPACE = /^#{1,3}(?=[^\s#])/gm

/**
 * Models often write a heading on the line of the text before it, or leave out the space after its hashes. This gives
 * each heading its own line. Code, links and addresses keep their hashes.
 */
export function normalizeMarkdownHeadings(text: string): string {
  let isInFence = false
  return text
    .replaceAll('\r\n', '\n')
    .split('\n')
    .map((line) => {
      const isFence = (isInFence ? FENCE_END : FENCE_START).test(line)
      if (isFence) isInFence = !isInFence
      return isFence || isInFence || !line.includes('#') ? line : splitHeadings(line)
    })
    .join('\n')
}

function splitHeadings(line: string): string {
  const startOfProtected = searchForward(line, PROTECTED_START)
  const endOfProtected = protectedPieces(line)
  let result = ''
  let plainStart = 0
  for (let at = startOfProtected(0); at < line.length;) {
    const end = endOfProtected(at)
    if (end > at) {
      result += splitPlain(line.slice(plainStart, at), plainStart > 0) + line.slice(at, end)
      plainStart = end
    }
    at = startOfProtected(Math.max(end, at + 1))
  }
  return result + splitPlain(line.slice(plainStart), plainStart > 0)
}

function splitPlain(piece: string, followsOther: boolean): string {
  const startsWithHeading = followsOther && /^#{1,3}(?!#)/.test(piece)
  return `${startsWithHeading ? '\n' : ''}${piece.replace(GLUED_HEADING, '\n')}`.replace(HASHES_WITHOUT_SPACE, '$& ')
}

/** Where the code span, link or address that begins at a position ends. Without one, the answer is the position. */
function protectedPieces(line: string): (at: number) => number {
  const nextBacktick = searchForward(line, /`/)
  const nextBracket = searchForward(line, /\]/)
  const nextParenthesis = searchForward(line, /\)/)
  const nextSpace = searchForward(line, /\s/)
  const through = (position: number) => Math.min(position + 1, line.length)
  return (at) => {
    if (line[at] === '`') return through(nextBacktick(at + 1))
    if (line[at] !== '[') return nextSpace(at)
    const labelEnd = nextBracket(at)
    return line[labelEnd + 1] === '(' ? through(nextParenthesis(labelEnd)) : at
  }
}
