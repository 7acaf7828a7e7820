import { MAX_NESTING_DEPTH } from '#pine/limits.ts'
import type { Lapse, SourcePosition } from './PineAst.ts'
import {
  isOnceHead,
  matchAngleBrackets,
  PineSyntaxError,
  tokenTypes,
  type PineToken,
  type TokenType,
} from './tokens.ts'

const TYPE_QUALIFIERS = new Set(['series', 'simple', 'const', 'literal', 'linktoseries'])

/** `type`, `enum` and `method` are keywords only where a declaration begins. They may name parameters and arguments. */
export const NAME_TYPES = tokenTypes('Identifier', 'Type', 'Enum', 'Method')

/**
 * The read position of one parse in its tokens, and the look-aheads that statements and expressions share.
 * Editors parse on the page's thread at every key, so no look-ahead may pass over the same tokens again and again.
 */
export class TokenReader {
  pos = 0
  /** The `Indent` tokens consumed so far, less the `Dedent` tokens. */
  indentDepth = 0
  readonly lapses: Lapse[] = []
  private nesting = 0
  private readonly angleClosers: ReadonlyMap<number, number>
  private lastOnceScan = { end: 0, isStructure: false }
  private lastLineEnd = -1

  /** The tokens end with `EOF`. */
  constructor(private readonly tokens: readonly PineToken[]) {
    this.angleClosers = matchAngleBrackets(tokens)
  }

  get current(): PineToken {
    return this.at(this.pos)
  }

  get previous(): PineToken {
    return this.at(this.pos - 1)
  }

  /** Returns the final `EOF` for an index past the last token. */
  at(index: number): PineToken {
    return this.tokens[index] ?? this.tokens.at(-1)!
  }

  peek(distance = 1): PineToken {
    return this.at(this.pos + distance)
  }

  check(type: TokenType): boolean {
    return this.current.type === type
  }

  advance(): PineToken {
    const token = this.current
    if (token.type === 'Indent') this.indentDepth++
    if (token.type === 'Dedent') this.indentDepth--
    if (token.type !== 'EOF') this.pos++
    return token
  }

  match(type: TokenType): boolean {
    if (!this.check(type)) return false
    this.advance()
    return true
  }

  expect(type: TokenType): PineToken {
    return this.check(type) ? this.advance() : this.failExpecting(type)
  }

  failExpecting(what: string, found = this.current): never {
    throw new PineSyntaxError(
      `Expected ${what} at line ${found.line}, column ${found.column}, got ${found.type}`,
      found,
    )
  }

  skipNewlines(): void {
    while (this.match('Newline'));
  }

  skipNewlinesAndIndents(): void {
    while (this.match('Newline') || this.match('Indent'));
  }

  skipNewlinesInBrackets(): void {
    while (this.match('Newline') || this.match('Indent') || this.match('Dedent'));
  }

  /** Skips newlines, and returns whether the lines of the current block go on. */
  atStatementStart(): boolean {
    this.skipNewlines()
    return !(this.check('EOF') || this.check('Dedent') || this.check('RParen') || this.check('RBracket'))
  }

  /** Reads items separated by commas, over any number of lines, up to the closing token. That one is not consumed. */
  readList<Item>(closer: TokenType, readItem: () => Item): Item[] {
    const items: Item[] = []
    do {
      this.skipNewlinesInBrackets()
      if (this.check(closer) || this.check('EOF')) break
      items.push(readItem())
      this.skipNewlinesInBrackets()
    } while (this.match('Comma'))
    return items
  }

  /** Every recursion of the parser passes through here, so that no script can exhaust the stack. */
  nested<Result>(read: () => Result): Result {
    if (++this.nesting > MAX_NESTING_DEPTH) throw tooDeepError(this.current)
    const result = read()
    this.nesting--
    return result
  }

  /** Whether the line after the one being read is indented deeper. */
  isBeforeIndentedLine(): boolean {
    let index = this.pos
    if (this.previous.type !== 'Newline') {
      if (this.lastLineEnd < index) {
        while (this.at(index).type !== 'Newline' && this.at(index).type !== 'EOF') index++
        this.lastLineEnd = index
      }
      index = this.lastLineEnd
    }
    return this.isIndentAfterNewlines(index)
  }

  /** Whether a `once` block begins here. Without an indented block, `once` is an ordinary name. */
  isOnceStructure(): boolean {
    if (!isOnceHead(this.current)) return false
    if (this.pos >= this.lastOnceScan.end) this.lastOnceScan = this.scanOnceHeader()
    return this.lastOnceScan.isStructure
  }

  /** The index after the type that begins at `start`, such as `float`, `lib.Point`, `array<int>` or `int[]`. */
  scanTypeRef(start: number): number | undefined {
    if (this.at(start).type !== 'Identifier') return undefined
    let end = start + 1
    while (this.at(end).type === 'Dot' && this.at(end + 1).type === 'Identifier') end += 2
    if (this.at(end).type === 'Lt') {
      const closer = this.angleClosers.get(end)
      if (closer === undefined) return undefined
      end = closer + 1
    }
    return this.at(end).type === 'LBracket' && this.at(end + 1).type === 'RBracket' ? end + 2 : end
  }

  /** When a type and then a name begin here, perhaps after qualifiers: the indexes of both. */
  scanTypedName(nameTypes = tokenTypes('Identifier')): { typeIndex: number; nameIndex: number } | undefined {
    let typeIndex = this.pos
    while (this.isQualifierAt(typeIndex)) typeIndex++
    // A qualifier may itself be the type, as in `series x`.
    for (; typeIndex >= this.pos; typeIndex--) {
      const nameIndex = this.scanTypeRef(typeIndex)
      if (nameIndex !== undefined && nameTypes.has(this.at(nameIndex).type)) return { typeIndex, nameIndex }
    }
    return undefined
  }

  /** When a type and then a name begin here, reads the type and stops at the name. */
  readTypeBeforeName(nameTypes?: ReadonlySet<TokenType>): string | undefined {
    const typed = this.scanTypedName(nameTypes)
    if (!typed) return undefined
    this.pos = typed.nameIndex
    return this.typeText(typed.typeIndex, typed.nameIndex)
  }

  readTypeRef(): string | undefined {
    const start = this.isQualifierAt(this.pos) ? this.pos + 1 : this.pos
    const end = this.scanTypeRef(start)
    if (end === undefined) return undefined
    this.pos = end
    return this.typeText(start, end)
  }

  isQualifierAt(index: number): boolean {
    const { type, value } = this.at(index)
    return type === 'Identifier' && TYPE_QUALIFIERS.has(value) && this.at(index + 1).type === 'Identifier'
  }

  /** Type arguments are no part of a type's text, and `int[]` reads as "array". */
  private typeText(start: number, end: number): string {
    if (this.at(end - 1).type === 'RBracket') return 'array'
    let text = ''
    for (let index = start; index < end && this.at(index).type !== 'Lt'; index++) text += this.at(index).value
    return text
  }

  private scanOnceHeader(): { end: number; isStructure: boolean } {
    let depth = 0
    for (let end = this.pos + 1; ; end++) {
      const { type } = this.at(end)
      if (type === 'LParen' || type === 'LBracket') depth++
      if (type === 'RParen' || type === 'RBracket') depth--
      if (type === 'EOF' || (type === 'Arrow' && depth === 0)) return { end, isStructure: false }
      if (type === 'Newline' && depth <= 0) return { end, isStructure: this.isIndentAfterNewlines(end) }
    }
  }

  private isIndentAfterNewlines(start: number): boolean {
    let index = start
    while (this.at(index).type === 'Newline') index++
    return this.at(index).type === 'Indent'
  }
}

export function positionOf({ line, column }: SourcePosition): SourcePosition {
  return { line, column }
}

export function positionAfter({ line, column }: PineToken): SourcePosition {
  return { line, column: column + 1 }
}

export function tooDeepError(position: SourcePosition): PineSyntaxError {
  return new PineSyntaxError(`脚本嵌套过深 (第${position.line}行第${position.column}列)，请拆成几条语句`, position)
}
