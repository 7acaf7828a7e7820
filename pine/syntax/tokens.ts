import type { SourcePosition } from './PineAst.ts'

/** A keyword is its type's name, in any letter case. */
const KEYWORD_TYPES = [
  'If',
  'Else',
  'For',
  'To',
  'By',
  'In',
  'While',
  'Switch',
  'Break',
  'Continue',
  'Type',
  'Enum',
  'Method',
  'Import',
  'Export',
  'Var',
  'Varip',
  'And',
  'Or',
  'Not',
  'True',
  'False',
  'Na',
] as const

const OPERATOR_TYPES = {
  '=>': 'Arrow',
  ':=': 'Reassign',
  '==': 'Eq',
  '!=': 'Neq',
  '>=': 'Gte',
  '<=': 'Lte',
  '+=': 'PlusAssign',
  '-=': 'MinusAssign',
  '*=': 'StarAssign',
  '/=': 'SlashAssign',
  '%=': 'PercentAssign',
  '+': 'Plus',
  '-': 'Minus',
  '*': 'Star',
  '/': 'Slash',
  '%': 'Percent',
  '=': 'Assign',
  '>': 'Gt',
  '<': 'Lt',
  '?': 'Question',
  ':': 'Colon',
  '(': 'LParen',
  ')': 'RParen',
  '[': 'LBracket',
  ']': 'RBracket',
  ',': 'Comma',
  '.': 'Dot',
} as const

export type TokenType =
  | ('Number' | 'String' | 'Color' | 'Identifier' | 'VersionComment')
  | (typeof KEYWORD_TYPES)[number]
  | (typeof OPERATOR_TYPES)[keyof typeof OPERATOR_TYPES]
  | ('Newline' | 'Indent' | 'Dedent' | 'EOF')

export interface PineToken extends SourcePosition {
  type: TokenType
  /** The text as written. For a string, its content with the escapes decoded. */
  value: string
}

export const KEYWORDS = new Map<string, TokenType>(KEYWORD_TYPES.map((type) => [type.toLowerCase(), type]))
export const OPERATORS = new Map<string, TokenType>(Object.entries(OPERATOR_TYPES))

/** The names of the built-in types. To the lexer they are identifiers, so a variable may be called `line`. */
export const TYPE_KEYWORDS = new Set(
  'int float bool string color label line linefill box table array matrix map series'.split(' '),
)

/** The first thing that is wrong with a script's text. */
export class PineSyntaxError extends Error {
  readonly line: number
  readonly column: number
  /** What to write instead, where that is known. */
  hint: string | undefined = undefined

  constructor(message: string, { line, column }: SourcePosition) {
    super(message)
    this.line = line
    this.column = column
  }
}

export function tokenTypes(...types: TokenType[]): ReadonlySet<TokenType> {
  return new Set(types)
}

export function isOnceHead(token: PineToken | undefined): boolean {
  return token?.type === 'Identifier' && token.value === 'once'
}

/**
 * For each "<" that could open a list of types, the index of its ">". Only names, commas, dots and such lists stand
 * between the two. One pass finds all pairs: looking ahead from each "<" takes minutes on `a<int<int<int…`.
 */
export function matchAngleBrackets(tokens: readonly PineToken[]): ReadonlyMap<number, number> {
  const closers = new Map<number, number>()
  const open: number[] = []
  for (const [index, { type }] of tokens.entries()) {
    if (type === 'Lt') open.push(index)
    else if (type === 'Gt' && open.length > 0) closers.set(open.pop()!, index)
    else if (type !== 'Identifier' && type !== 'Comma' && type !== 'Dot') open.length = 0
  }
  return closers
}
