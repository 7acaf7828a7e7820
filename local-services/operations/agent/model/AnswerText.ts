/** The longest marker that the page knows: a reference to evidence. */
const LONGEST_MARKER = 130
const MARKER = / ?(?:\[\[[^\]\n]*\]\]|\[ref-[\w-]*\])/g
const OPEN_MARKER = /\[[^\]\n]*\]?$/
/** Control characters, and marks that turn the direction of what follows. */
const UNSEEN = /[\p{Cc}\u{200e}\u{200f}\u{202a}-\u{202e}\u{2066}-\u{2069}](?<![\n\t])/gu

/**
 * The text that a model writes, piece by piece. Markers for blocks and sources are the service's to set, so those of the
 * model are taken out, also when they come in two pieces.
 */
export class AnswerText {
  private held = ''

  constructor(private readonly write: (text: string) => void) {}

  add(piece: string): void {
    // They go first, or a marker could hide behind one.
    const text = this.held + piece.replaceAll(UNSEEN, '')
    const open = text.search(OPEN_MARKER)
    const end = open >= 0 && text.length - open <= LONGEST_MARKER ? open : text.length
    this.held = text.slice(end)
    this.pass(text.slice(0, end))
  }

  end(): void {
    this.pass(this.held)
    this.held = ''
  }

  private pass(text: string): void {
    const clean = withoutMarkers(text)
    if (clean) this.write(clean)
  }
}

/** The same for a text that comes whole. */
export function cleanModelText(text: string): string {
  return withoutMarkers(text.replaceAll(UNSEEN, ''))
}

/** What is left around a marker may be another. */
function withoutMarkers(text: string): string {
  const rest = text.replaceAll(MARKER, '')
  return rest === text ? text : withoutMarkers(rest)
}
