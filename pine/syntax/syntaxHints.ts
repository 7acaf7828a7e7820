import type { Lapse, SourcePosition } from './PineAst.ts'
import type { TokenReader } from './TokenReader.ts'
import { tokenTypes, type PineToken } from './tokens.ts'

const HINTS = {
  quotes: '文字跨越多行时，请用三个引号（"""）括起来；否则请补上结尾的引号',
  loopValue: '循环不给出值。请先写 `x = 0`，再在循环中写 `x := …`',
  languageWord: '`type`、`enum` 和 `method` 是语言的关键字。请换一个名称',
  blockValue: '请先写 `y = if …` 或 `y = switch …`，再写 `x := y`',
  lineBreak: '请在同一行开始写，只在运算符或逗号之后换行',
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
const OPENERS = tokenTypes(...ASSIGNMENTS, 'LParen', 'LBracket')

/** What to write instead of the usual forms that the parser refuses. The reader stands at the token that it refused. */
export function findSyntaxHint(
  reader: TokenReader,
  { line }: SourcePosition,
  lapses: readonly Lapse[],
): string | undefined {
  // The rest of a text over several lines is read as if it were script.
  const nearby = lapses.some((lapse) => lapse.kind === 'unclosedText' && lapse.line <= line)
  if (nearby) return HINTS.quotes
  const isNamed = (name: PineToken, next: PineToken) => DEFINING_KEYWORDS.has(name.type) && ASSIGNMENTS.has(next.type)
  if (isNamed(reader.previous, reader.current) || isNamed(reader.current, reader.peek())) return HINTS.languageWord
  const isAfterAssignment = ASSIGNMENTS.has(reader.previous.type)
  if (LOOP_KEYWORDS.has(reader.current.type) && isAfterAssignment) return HINTS.loopValue
  if (BLOCK_KEYWORDS.has(reader.current.type) && isAfterAssignment) return HINTS.blockValue
  const isAtLineBreak = reader.check('Newline') || reader.check('Indent')
  return isAtLineBreak && (OPENERS.has(reader.previous.type) || isBeforeCloser(reader)) ? HINTS.lineBreak : undefined
}

function isBeforeCloser(reader: TokenReader): boolean {
  let distance = 0
  while (['Newline', 'Indent', 'Dedent'].includes(reader.peek(distance).type)) distance++
  const { type } = reader.peek(distance)
  return type === 'RParen' || type === 'RBracket'
}
