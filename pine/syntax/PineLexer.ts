import type { Lapse, SourcePosition } from './PineAst.ts'
import {
  isOnceHead,
  KEYWORDS,
  matchAngleBrackets,
  OPERATORS,
  PineSyntaxError,
  tokenTypes,
  TYPE_KEYWORDS,
  type PineToken,
  type TokenType,
} from './tokens.ts'

const TAB_WIDTH = 4
const BYTE_ORDER_MARK = '\uFEFF'

const LINE_BREAK = /\r\n?|\n/y
const BLANKS = /[ \t]+/y
const COMMENT = /\/\/[^\r\n]*/y
const VERSION_DIRECTIVE = /\/\/@version=\d*/y
const REST_OF_LINE = /[^\r\n]+/y
/** A dot that a name follows is no part of the number: `2.abs` is a member of 2. */
const NUMBER = /(?:\d+(?:\.(?![\p{L}_])\d*)?|\.\d+)(?:[eE](?:[+-]\d*|\d+))?/uy
const COLOR = /#[\da-f]+/iy
const IDENTIFIER = /[\p{L}_][\p{L}\p{Nd}_]*/uy

const TEXT_OR_COMMENT = /"[^"\r\n]*"|'[^'\r\n]*'|\/\/.*/g
/** As in `VAR = 0.0` and `VAR := 1` */
const ASSIGNED_NAME = /(?<![\p{L}\p{Nd}_.])[\p{L}_][\p{L}\p{Nd}_]*(?=[ \t]*(?::=|=(?![=>])))/gu
/**
 * `f(In, To) =>` and `[a, By] = …`. Brackets that follow no name, as in `(close > open AND TRUE) =>`, are a case of a
 * `switch`. It looks back from brackets only, since from each of many blanks it would take minutes.
 */
const NAME_LISTS =
  /\((?<=[\p{L}\p{Nd}_][ \t]*\()(?<!(?<![\p{L}\p{Nd}_])(?:and|or|not)[ \t]*\()[^()]*\)[ \t]*=>|\[[^[\]]*\][ \t]*=(?!=)/giu
/** A case such as `f(a AND b) =>` looks like a list, but its operators stand before another word. */
const LISTED_NAME = /(?<![\p{L}\p{Nd}_])[\p{L}_][\p{L}\p{Nd}_]*(?=\s*(?:[,)\]]|=(?!=)))/gu

const ESCAPES = new Map(Object.entries({ n: '\n', t: '\t' }))

/** Skipping one of these like any other foreign character would turn `!ready` into `ready`. */
const WORDS_FOR_FOREIGN_OPERATORS = new Map(Object.entries({ '!': 'not', '&': 'and', '|': 'or' }))

/** A line that starts with one of these always continues the line before, even the header of a block. */
const CONDITION_OPS = tokenTypes('And', 'Or', 'Gt', 'Lt', 'Gte', 'Lte', 'Eq', 'Neq')
/** These can also begin a statement, so below a header they begin its block. */
const PREFIX_OPS = tokenTypes('Plus', 'Minus', 'Not')
/** A deeper line that starts with one of these continues the line before. */
const LINE_START_CONTINUATION_OPS = tokenTypes(...PREFIX_OPS, 'Star', 'Slash', 'Percent', 'Question', 'Colon')
/** A line that ends with one of these continues on the next line. */
const CONTINUATION_OPS = tokenTypes(...CONDITION_OPS, ...LINE_START_CONTINUATION_OPS, 'Assign', 'Reassign', 'Comma')

const HEADER_KEYWORDS = tokenTypes('If', 'Else', 'For', 'While', 'Switch')
const CONTAINER_NAMES = new Set(['array', 'matrix', 'map'])

/**
 * Turns a script's text into tokens, line by line. Besides names, literals and operators it makes the layout tokens:
 * `Newline` after each line, `Indent` and `Dedent` where a block opens and closes, and `EOF`. Lines inside brackets
 * and lines that continue another get no `Indent` or `Dedent`.
 *
 * The lexer is lenient. It throws a `PineSyntaxError` only for a bad colour and for "!", "&" and "|".
 */
export class PineLexer {
  /** The texts that were read without finding their closing quotes. */
  readonly lapses: Lapse[] = []
  private pos = 0
  private line = 1
  /** The offset of the current line's first column. */
  private lineStart = 0
  private tokens: PineToken[] = []
  /** The widths of the open blocks, outermost first. */
  private indentStack = [0]
  private parenDepth = 0
  private nextLineIsContinuation = false
  /** Whether the current logical line holds a keyword that a block follows. */
  private hasHeaderKeyword = false
  /** The width of the line that opened the `type` or `enum` whose members are being read. */
  private memberHeaderWidth = Infinity
  /** The names that the script declares. They are looked up for keywords that aren't written in small letters. */
  private declaredNames: ReadonlySet<string> | undefined

  /** `onToken` is told where each name, literal and operator stands in the text, for callers that rewrite it. */
  constructor(
    private readonly source: string,
    private readonly onToken?: (token: PineToken, startOffset: number, endOffset: number) => void,
  ) {}

  tokenize(): PineToken[] {
    this.pos = this.lineStart = this.source.startsWith(BYTE_ORDER_MARK) ? 1 : 0
    this.line = 1
    this.tokens = []
    this.indentStack = [0]
    this.parenDepth = 0
    this.nextLineIsContinuation = this.hasHeaderKeyword = false
    this.memberHeaderWidth = Infinity

    while (this.pos < this.source.length) this.scanLine()
    this.changeIndentation(0, this.here())
    this.emit('EOF', '', this.here())
    return postProcessGenerics(this.tokens)
  }

  private scanLine(): void {
    if (this.skipLineBreak()) return
    const width = countIndent(this.take(BLANKS) ?? '')
    const start = this.here()
    const directive = this.take(VERSION_DIRECTIVE)
    if (directive) {
      this.emit('VersionComment', directive, start)
      this.take(REST_OF_LINE)
      return
    }
    if (this.take(COMMENT)) return

    const isInBrackets = this.parenDepth > 0
    const isContinued = this.nextLineIsContinuation || isInBrackets
    const isBlank = this.isAtLineEnd()
    const lineTokens = this.scanLineTokens()
    if (!isContinued && width > this.memberHeaderWidth) nameMember(lineTokens)
    const first = lineTokens[0]
    if (
      first &&
      ((isInBrackets && LINE_START_CONTINUATION_OPS.has(first.type)) || this.joinsLineBefore(first, width, isContinued))
    ) {
      this.tokens.length = this.lastIndexBeforeNewlines() + 1
    } else if (!isContinued && !isBlank) {
      this.changeIndentation(width, start)
      const opensMembers = (first?.type === 'Type' || first?.type === 'Enum') && lineTokens[1]?.type === 'Identifier'
      if (opensMembers) this.memberHeaderWidth = width
      else if (width <= this.memberHeaderWidth) this.memberHeaderWidth = Infinity
      this.hasHeaderKeyword = first?.type === 'Type' || first?.type === 'Enum' || isOnceHead(first)
    }
    for (const token of lineTokens) this.tokens.push(token)
    this.hasHeaderKeyword ||= lineTokens.some((token) => HEADER_KEYWORDS.has(token.type))
    this.nextLineIsContinuation = lineTokens.length > 0 && CONTINUATION_OPS.has(lineTokens.at(-1)!.type)
    this.emit('Newline', '\\n', this.here())
  }

  private joinsLineBefore({ type }: PineToken, width: number, isContinued: boolean): boolean {
    if (CONDITION_OPS.has(type)) return true
    if (isContinued || width <= this.indentStack.at(-1)! || !LINE_START_CONTINUATION_OPS.has(type)) return false
    return !(PREFIX_OPS.has(type) && this.isBlockHeaderLine())
  }

  private isBlockHeaderLine(): boolean {
    return this.hasHeaderKeyword || this.tokens[this.lastIndexBeforeNewlines()]?.type === 'Arrow'
  }

  private lastIndexBeforeNewlines(): number {
    return this.tokens.findLastIndex((token) => token.type !== 'Newline')
  }

  /** A width between two open levels closes the deeper one and opens none. */
  private changeIndentation(width: number, position: SourcePosition): void {
    if (width > this.indentStack.at(-1)!) {
      this.indentStack.push(width)
      this.emit('Indent', '', position)
    }
    while (width < this.indentStack.at(-1)!) {
      this.indentStack.pop()
      this.emit('Dedent', '', position)
    }
  }

  private scanLineTokens(): PineToken[] {
    const tokens: PineToken[] = []
    while (!this.isAtLineEnd()) {
      if (this.take(BLANKS)) continue
      if (this.take(COMMENT)) {
        this.skipLineBreak()
        break
      }
      const startOffset = this.pos
      const token = this.scanNumber() ?? this.scanString() ?? this.scanColor() ?? this.scanIdentifier(tokens.at(-1))
      const found = token ?? this.scanOperator()
      if (!found) continue
      tokens.push(found)
      this.onToken?.(found, startOffset, this.pos)
    }
    return tokens
  }

  private scanNumber(): PineToken | undefined {
    const start = this.here()
    const value = this.take(NUMBER)
    return value ? { type: 'Number', value, ...start } : undefined
  }

  /** A string that is never closed ends with its line; one in triple quotes ends with the script. */
  private scanString(): PineToken | undefined {
    const { source } = this
    const quote = source[this.pos]
    if (quote !== '"' && quote !== "'") return undefined
    const start = this.here()
    const isMultiline = source.startsWith(quote.repeat(3), this.pos)
    const delimiter = isMultiline ? quote.repeat(3) : quote
    let value = ''
    this.pos += delimiter.length
    while (isMultiline ? this.pos < source.length : !this.isAtLineEnd()) {
      if (source.startsWith(delimiter, this.pos)) {
        this.pos += delimiter.length
        return { type: 'String', value, ...start }
      }
      const character = this.takeStringCharacter()
      const escaped = character === '\\' ? this.takeStringCharacter() : undefined
      value += escaped === undefined ? character : (ESCAPES.get(escaped) ?? escaped)
    }
    this.lapses.push({ kind: 'unclosedText', isMultiline, ...start })
    return { type: 'String', value, ...start }
  }

  private takeStringCharacter(): string {
    const character = this.source.charAt(this.pos)
    this.pos += character.length
    if (character === '\n') this.startNextLine()
    return character
  }

  private scanColor(): PineToken | undefined {
    const start = this.here()
    const value = this.take(COLOR)
    if (!value) return undefined
    if (value.length === '#rrggbb'.length || value.length === '#rrggbbaa'.length) {
      return { type: 'Color', value, ...start }
    }
    throw new PineSyntaxError(`无效的颜色格式 '${value}' (${describe(start)})，应为 #rrggbb 或 #rrggbbaa`, start)
  }

  private scanIdentifier(previous = this.tokens.at(-1)): PineToken | undefined {
    const start = this.here()
    const value = this.take(IDENTIFIER)
    if (!value) return undefined
    // A letter that takes two code units still counts as one column.
    this.lineStart += value.length - Array.from(value).length
    const keyword = previous?.type === 'Dot' ? undefined : KEYWORDS.get(value.toLowerCase())
    const isName = !keyword || (value !== value.toLowerCase() && this.isDeclared(value))
    return { type: isName ? 'Identifier' : keyword, value, ...start }
  }

  private isDeclared(word: string): boolean {
    return (this.declaredNames ??= findDeclaredNames(this.source)).has(word)
  }

  /** Returns nothing for a character that the language doesn't know, and skips it. */
  private scanOperator(): PineToken | undefined {
    const start = this.here()
    const pair = this.source.slice(this.pos, this.pos + 2)
    const value = OPERATORS.has(pair) ? pair : pair.charAt(0)
    this.pos += value.length

    const word = WORDS_FOR_FOREIGN_OPERATORS.get(value)
    if (word) {
      // After a text without its closing quotes, this may be more of that text.
      const isInText = this.lapses.length > 0
      const message = `无效的运算符 '${value}' (${describe(start)})，应为 ${word}`
      throw new PineSyntaxError(isInText ? `无效的运算符 '${value}' (${describe(start)})` : message, start)
    }
    const type = OPERATORS.get(value)
    if (type === 'LParen' || type === 'LBracket') this.parenDepth++
    if (type === 'RParen' || type === 'RBracket') this.parenDepth = Math.max(0, this.parenDepth - 1)
    return type && { type, value, ...start }
  }

  /** Consumes what a sticky pattern matches at the read position. */
  private take(pattern: RegExp): string | undefined {
    pattern.lastIndex = this.pos
    const text = pattern.exec(this.source)?.[0]
    this.pos += text?.length ?? 0
    return text
  }

  private skipLineBreak(): boolean {
    if (!this.take(LINE_BREAK)) return false
    this.startNextLine()
    return true
  }

  private startNextLine(): void {
    this.line++
    this.lineStart = this.pos
  }

  private isAtLineEnd(): boolean {
    const character = this.source[this.pos]
    return character === undefined || character === '\n' || character === '\r'
  }

  private here(): SourcePosition {
    return { line: this.line, column: this.pos - this.lineStart + 1 }
  }

  private emit(type: TokenType, value: string, position: SourcePosition): void {
    this.tokens.push({ type, value, ...position })
  }
}

/** The names before an equals sign, alone or in square brackets, and the parameters of functions. */
function findDeclaredNames(source: string): ReadonlySet<string> {
  const code = source.replace(TEXT_OR_COMMENT, ' ')
  const listed = (code.match(NAME_LISTS) ?? []).flatMap((list) => list.match(LISTED_NAME) ?? [])
  return new Set([...(code.match(ASSIGNED_NAME) ?? []), ...listed])
}

/** A field or a member of an enum may be named like a keyword, as `AND` and `type` are. */
function nameMember(lineTokens: PineToken[]): void {
  const end = lineTokens.findIndex(({ type }) => type === 'Assign' || type === 'Colon')
  const name = lineTokens.at(end < 0 ? -1 : end - 1)
  if (name && KEYWORDS.has(name.value.toLowerCase()) && name.type !== 'String') name.type = 'Identifier'
}

function countIndent(blanks: string): number {
  return blanks.replaceAll('\t', ' '.repeat(TAB_WIDTH)).length
}

function describe({ line, column }: SourcePosition): string {
  return `第${line}行第${column}列`
}

/** Drops the `<float>` of `array<float> a`, and keeps that of a call such as `array.new<float>()`. */
function postProcessGenerics(tokens: readonly PineToken[]): PineToken[] {
  const closers = matchAngleBrackets(tokens)
  const kept: PineToken[] = []
  for (let index = 0; index < tokens.length; index++) {
    const closer = closers.get(index)
    const isAnnotation =
      closer !== undefined && tokens[closer + 1]?.type !== 'LParen' && looksGeneric(kept.at(-1), tokens[index + 1]!)
    if (isAnnotation) index = closer
    else kept.push(tokens[index]!)
  }
  return kept
}

function looksGeneric(before: PineToken | undefined, after: PineToken): boolean {
  if (before?.type !== 'Identifier' || after.type !== 'Identifier') return false
  return TYPE_KEYWORDS.has(after.value) || CONTAINER_NAMES.has(before.value)
}
