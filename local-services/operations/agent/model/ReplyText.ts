const [THOUGHTS_START, THOUGHTS_END] = ['<think>', '</think>']
/** A shorter key would be found in ordinary words. */
const SHORTEST_SECRET = 8
const STAND_IN = '***'

interface Passing {
  text: string
  /** What was passed on before was no part of the answer. */
  restarts?: boolean
}

/**
 * What of a model's reply is its answer, piece by piece. Some models write their reasoning into it, between tags of which
 * the first may be missing, and some gateways answer with an error that repeats the key. Neither is passed on.
 */
export class ReplyText {
  private held = ''
  private isThinking = false
  private hasBegun = false
  private readonly secret: string

  constructor(secret = '') {
    this.secret = secret.length >= SHORTEST_SECRET ? secret : ''
  }

  add(piece: string): Passing {
    this.held += piece
    const end = this.held.indexOf(THOUGHTS_END)
    if (end >= 0) {
      const restarts = !this.isThinking
      this.held = this.held.slice(end + THOUGHTS_END.length).trimStart()
      this.isThinking = false
      this.hasBegun = true
      return { text: this.pass(), ...(restarts && { restarts }) }
    }
    if (!this.hasBegun) {
      const beginning = this.held.trimStart()
      if (beginning.startsWith(THOUGHTS_START)) this.isThinking = true
      // It may still become the tag.
      else if (THOUGHTS_START.startsWith(beginning)) {
        this.held = beginning
        return { text: '' }
      }
      this.hasBegun = true
    }
    if (!this.isThinking) return { text: this.pass() }
    // Thoughts can be long, and each piece would be looked through together with all before it.
    this.held = this.held.slice(1 - THOUGHTS_END.length)
    return { text: '' }
  }

  end(): string {
    const text = this.isThinking ? '' : this.held
    this.held = ''
    return text
  }

  /** Holds back the beginning of a tag or of the key at the end of the text. */
  private pass(): string {
    const text = this.secret ? this.held.replaceAll(this.secret, STAND_IN) : this.held
    const heldLength = Math.max(overlap(text, THOUGHTS_END), overlap(text, this.secret))
    this.held = text.slice(text.length - heldLength)
    return text.slice(0, text.length - heldLength)
  }
}

/** How much of the end of a text is the beginning of another one. */
function overlap(text: string, wanted: string): number {
  let length = Math.min(text.length, Math.max(0, wanted.length - 1))
  while (length > 0 && !text.endsWith(wanted.slice(0, length))) length--
  return length
}
