import type { Lapse, SourcePosition } from './PineAst.ts'
import type { TokenReader } from './TokenReader.ts'
import { tokenTypes, type PineToken } from './tokens.ts'

const HINTS = {
  quotes: '文字跨越多行时，请用三个引号（"""）括起来；否则请补上结尾的引号',
  loopValue: '循环不给出值。请先写 `x = 0`，再在循环中写 `x := …`',
  languageWord: '`type`、`enum` 和 `method` 是语言的关键字。请换一个名称',
  blockValue: '请先写 `y = if …` 或 `y = switch …`，再写 `x := y`',
  lineBreak: '请在同一行开始写，只在运算符或逗号之后换行',
  indentation: '接续上一行的行要比它缩进得更深',
}

const BLOCK_KEYWORDS = tokenTypes('If', 'Switch')
const LOOP_KEYWORDS = tokenTypes('For', 'While')
const DEFINING_KEYWORDS = tokenTypes('Type', 'Enum', 'Method')
const ASSIGNMENTS = tokenTypes(
  'Assign',
  'Reassign',
  'PlusAssign',
  'MinusAssign',
  'StarAssign',
  'SlashAssign',
  'PercentAssign',
)
/** No statement begins with one of these. */
const CONTINUATIONS = tokenTypes('Colon', 'Question', 'Star', 'Slash', 'Percent')
const LAYOUT = tokenTypes('Newline', 'Indent', 'Dedent')
const CLOSERS = tokenTypes('RParen', 'RBracket')
const OPENERS = tokenTypes(...ASSIGNMENTS, 'LParen', 'LBracket')

/**
 * What to write instead of the usual forms that the parser refuses. The reader stands at the token that it refused. There
 * is none when the lexer has refused a character.
 */
export function findSyntaxHint(
  reader: TokenReader | undefined,
  { line }: SourcePosition,
  lapses: readonly Lapse[],
): string | undefined {
  // The rest of a text over several lines is read as if it were script.
  const nearby = lapses.some((lapse) => lapse.kind === 'unclosedText' && lapse.line <= line)
  if (nearby) return HINTS.quotes
  if (!reader) return undefined
  const isNamed = (name: PineToken, next: PineToken) => DEFINING_KEYWORDS.has(name.type) && ASSIGNMENTS.has(next.type)
  if (isNamed(reader.previous, reader.current) || isNamed(reader.current, reader.peek())) return HINTS.languageWord
  const isAfterAssignment = ASSIGNMENTS.has(reader.previous.type)
  if (LOOP_KEYWORDS.has(reader.current.type) && isAfterAssignment) return HINTS.loopValue
  if (BLOCK_KEYWORDS.has(reader.current.type) && isAfterAssignment) return HINTS.blockValue
  const next = nextBeyondLayout(reader)
  const startsLine = next !== reader.current || LAYOUT.has(reader.previous.type)
  if (startsLine && CONTINUATIONS.has(next.type)) return HINTS.indentation
  const isAtLineBreak = reader.check('Newline') || reader.check('Indent')
  return isAtLineBreak && (OPENERS.has(reader.previous.type) || CLOSERS.has(next.type)) ? HINTS.lineBreak : undefined
}

function nextBeyondLayout(reader: TokenReader): PineToken {
  let distance = 0
  while (LAYOUT.has(reader.peek(distance).type)) distance++
  return reader.peek(distance)
}
