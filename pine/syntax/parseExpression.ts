/*
 * Turns tokens into expression trees by recursive descent, from the conditional down through infix
 * operators, signs and postfixes to single values. Each step hands the shared reader to the next
 * tighter one and wraps what comes back. A step that finds no expression returns undefined, which
 * lets the caller choose between ending quietly and throwing. Once an operator or an opening
 * bracket has been consumed, a missing operand is an error. Brackets, arguments and conditional
 * branches re-enter at the top, where the reader counts the nesting.
 */
import type {
  Argument,
  BinaryExpression,
  ComparisonExpression,
  Expression,
  LogicalExpression,
  MemberExpression,
  SourcePosition,
  UnaryExpression,
} from './PineAst.ts'
import { NAME_TYPES, positionAfter, positionOf, type TokenReader } from './TokenReader.ts'
import { PineSyntaxError, type TokenType } from './tokens.ts'

/**
 * The three node types that share the shape of operator, left and right, and so can be built by
 * one loop.
 */
type Operation = BinaryExpression | ComparisonExpression | LogicalExpression

/** From the loosest binding to the tightest. `not a == b` is `not (a == b)`, and `a > b == c` is `(a > b) == c`. */
const LEVEL = { or: 0, and: 1, not: 2, equality: 3, ordering: 4, additive: 5, multiplicative: 6 }

/**
 * `not` has no row because it is a prefix, which parseOperations handles apart from these.
 */
const INFIX_LEVELS: { level: number; type: Operation['type']; tokens: TokenType[] }[] = [
  { level: LEVEL.or, type: 'LogicalExpression', tokens: ['Or'] },
  { level: LEVEL.and, type: 'LogicalExpression', tokens: ['And'] },
  { level: LEVEL.equality, type: 'ComparisonExpression', tokens: ['Eq', 'Neq'] },
  { level: LEVEL.ordering, type: 'ComparisonExpression', tokens: ['Gt', 'Lt', 'Gte', 'Lte'] },
  { level: LEVEL.additive, type: 'BinaryExpression', tokens: ['Plus', 'Minus'] },
  { level: LEVEL.multiplicative, type: 'BinaryExpression', tokens: ['Star', 'Slash', 'Percent'] },
]
/**
 * Leads from a token type straight to its row, so `Plus` finds the additive level and
 * `BinaryExpression`.
 */
const INFIX_BY_TOKEN = new Map(INFIX_LEVELS.flatMap((row) => row.tokens.map((token) => [token, row] as const)))

/** `array.new<float>` is another spelling of `array.new_float`. */
const ARRAY_TYPED_CONSTRUCTORS = new Set('float int bool string color line linefill label box'.split(' '))

/** Returns nothing, and consumes nothing, when the current token can't begin an expression. */
export function parseExpression(reader: TokenReader): Expression | undefined {
  return reader.nested(() => parseConditional(reader))
}

/** With a position, the message ends in " at line:column". */
export function parseExpressionOrThrow(reader: TokenReader, message: string, position?: SourcePosition): Expression {
  return parseExpression(reader) ?? fail(reader, message, position)
}

/** The arguments after a "(" that has been consumed, and the closing ")". */
export function parseArguments(reader: TokenReader): Argument[] {
  const args = reader.readList('RParen', () => parseArgumentOrDeclarationArg(reader))
  reader.expect('RParen')
  return args
}

function parseArgumentOrDeclarationArg(reader: TokenReader): Argument {
  const start = positionOf(reader.current)
  // Two tokens decide: a name followed by "=" is a named argument, as in `title = "x"`. `type =
  // "x"` works too, since the keyword types count as names here.
  if (!NAME_TYPES.has(reader.current.type) || reader.peek().type !== 'Assign') {
    return { type: 'Argument', value: parseExpressionOrThrow(reader, 'Expected argument', start), ...start }
  }
  const name = reader.advance().value
  reader.advance()
  const value = parseExpressionOrThrow(reader, 'Expected expression for named arg', start)
  return { type: 'Argument', name, value, ...start }
}

function parseConditional(reader: TokenReader): Expression | undefined {
  const start = positionOf(reader.current)
  const condition = parseOperations(reader, LEVEL.or)
  // Without a "?" the operations stand alone, and a missing condition is passed up as undefined.
  if (!condition || !reader.match('Question')) return condition
  reader.skipNewlinesAndIndents()
  const consequent = parseExpressionOrThrow(reader, 'Expected expression after ?', start)
  reader.skipNewlinesAndIndents()
  reader.expect('Colon')
  reader.skipNewlinesAndIndents()
  // This branch is a full expression again, so conditionals nest to the right: `a ? b : c ? d : e`
  // is `a ? b : (c ? d : e)`.
  const alternate = parseExpressionOrThrow(reader, 'Expected expression after :', start)
  return { type: 'ConditionalExpression', condition, consequent, alternate, ...start }
}

/** Reads operands joined by operators of at least the given level, nesting them to the left. */
function parseOperations(reader: TokenReader, loosest: number): Expression | undefined {
  const start = positionOf(reader.current)
  // `not` is accepted only where its own level is allowed. The right side of "==" is read at a
  // tighter level, so `a == not b` fails with a missing operand.
  const isNegated = loosest <= LEVEL.not && reader.check('Not')
  let left = isNegated ? parseNot(reader) : parseUnary(reader)
  // Comparisons don't chain: of `a < b < c` only `a < b` is read. `tightest` keeps the second "<" out at every level.
  let tightest = isNegated ? LEVEL.and : Infinity
  while (left) {
    const infix = INFIX_BY_TOKEN.get(reader.current.type)
    // An operator looser than this call may take is left for a caller further out. A `Newline` is
    // no operator, so a line may end with an operator but not continue with one at the start of
    // the next.
    if (!infix || infix.level < loosest || infix.level > tightest) break
    const { type, level } = infix
    const operator = reader.advance().value.toLowerCase()
    reader.skipNewlinesAndIndents()
    // One level tighter makes equal operators group to the left. In `1 - 2 - 3` the right side
    // stops at 2, giving `(1 - 2) - 3`; in `1 + 2 * 3` it takes `2 * 3` whole.
    const right = parseOperations(reader, level + 1) ?? fail(reader, missingOperandMessage(type, operator), start)
    left = { type, operator, left, right, ...start } as Operation
    // After `a < b` at level 4 the limit is 3, so "==" may still follow but a second "<" may not.
    // After `a == b` the limit is 2, which leaves only `and` and `or`.
    tightest = type === 'ComparisonExpression' ? level - 1 : level
  }
  return left
}

function missingOperandMessage(type: Operation['type'], operator: string): string {
  if (type === 'ComparisonExpression') return 'Expected expression after comparison'
  return `Expected expression after ${type === 'LogicalExpression' ? `'${operator}'` : operator}`
}

function parseNot(reader: TokenReader): UnaryExpression {
  const start = positionOf(reader.advance())
  reader.skipNewlinesAndIndents()
  const operand =
    reader.nested(() => parseOperations(reader, LEVEL.not)) ?? fail(reader, "Expected expression after 'not'", start)
  return { type: 'UnaryExpression', operator: 'not', operand, ...start }
}

function parseUnary(reader: TokenReader): Expression | undefined {
  // A sign binds tighter than the infix operators but looser than postfixes: `-a * b` is `(-a) *
  // b`, and `-x[1]` negates `x[1]`.
  if (!reader.check('Minus') && !reader.check('Plus')) return parsePostfix(reader)
  const operator = reader.check('Minus') ? '-' : '+'
  const start = positionOf(reader.advance())
  const operand =
    reader.nested(() => parseUnary(reader)) ?? fail(reader, `Expected expression after ${operator}`, start)
  return { type: 'UnaryExpression', operator, operand, ...start }
}

function parsePostfix(reader: TokenReader): Expression | undefined {
  let object = parsePrimary(reader)
  // Taken after the primary, so member, index and call nodes are positioned at the first postfix
  // token, not at the object. The whole chain shares it: in `ta.sma(close, 14)[1]` all three nodes
  // stand at the dot.
  const start = positionOf(reader.current)
  while (object) {
    if (reader.match('Dot')) {
      object = parseMember(reader, object, start)
    } else if (reader.match('LBracket')) {
      const index = parseExpressionOrThrow(reader, 'Expected expression in []', start)
      reader.expect('RBracket')
      object = { type: 'IndexExpression', object, index, ...start }
    } else if (reader.match('LParen')) {
      const args = parseArguments(reader)
      // The closing parenthesis was the last token consumed, so the previous token gives the end
      // of the call.
      object = { type: 'FunctionCall', callee: object, args, end: positionAfter(reader.previous), ...start }
    } else break
  }
  return object
}

function parseMember(reader: TokenReader, object: Expression, start: SourcePosition): MemberExpression {
  const property = reader.expect('Identifier').value
  const typeArgs = tryParseTypeArgs(reader)
  if (!typeArgs) return { type: 'MemberExpression', object, property, ...start }
  const isArrayNew = property === 'new' && object.type === 'Identifier' && object.name === 'array'
  // `array.new<float>` becomes `new_float`, while `array.new<Point>` keeps `new`. The type
  // arguments stay on the node in both cases.
  const isTyped = isArrayNew && typeArgs.length === 1 && ARRAY_TYPED_CONSTRUCTORS.has(typeArgs[0]!)
  return { type: 'MemberExpression', object, property: isTyped ? `new_${typeArgs[0]}` : property, typeArgs, ...start }
}

/** Reads the `<string, float>` of a call. Any other "<" is left where it is, as a comparison. */
function tryParseTypeArgs(reader: TokenReader): string[] | undefined {
  const start = reader.pos
  if (!reader.match('Lt')) return undefined
  const types: (string | undefined)[] = []
  // Stops at the first thing that is no type and leaves undefined in the list, which makes the
  // test below fail.
  do types.push(reader.readTypeRef())
  while (types.at(-1) && reader.match('Comma'))
  // The "(" is required, since `a.b < c` also starts like a type argument list.
  if (types.every((type) => type !== undefined) && reader.match('Gt') && reader.check('LParen')) return types
  // Restoring the position undoes everything, because none of the tokens stepped over here changes
  // the indent depth.
  reader.pos = start
  return undefined
}

function parsePrimary(reader: TokenReader): Expression | undefined {
  const { type, value } = reader.current
  const start = positionOf(reader.current)
  // The node is built as the argument, before the reader advances. The returned token is truthy,
  // so the result is the node.
  const consumed = (expression: Expression) => reader.advance() && expression
  switch (type) {
    case 'Number':
      return consumed({ type: 'NumberLiteral', value: Number.parseFloat(value), ...start })
    case 'String':
      return consumed({ type: 'StringLiteral', value, ...start })
    case 'True':
    case 'False':
      return consumed({ type: 'BooleanLiteral', value: type === 'True', ...start })
    case 'Color':
      return consumed({ type: 'ColorLiteral', value, ...start })
    case 'Na':
      // Before a "(" this is the function, as in `na(x)`, and has to be a name for the call to be
      // built on it.
      if (reader.peek().type === 'LParen') return consumed({ type: 'Identifier', name: 'na', ...start })
      return consumed({ type: 'NaLiteral', ...start })
    case 'Identifier':
    case 'Type':
    case 'Enum':
    case 'Method':
      // Has to run before the name is consumed, since it examines the current token and the one
      // before it.
      refuseOnceAsValue(reader)
      return consumed({ type: 'Identifier', name: value, ...start })
    case 'LParen': {
      reader.advance()
      const expression = parseExpressionOrThrow(reader, 'Expected expression in parentheses')
      reader.expect('RParen')
      return { type: 'ParenExpression', expression, ...start }
    }
    case 'LBracket': {
      reader.advance()
      const elements = reader.readList('RBracket', () => parseExpressionOrThrow(reader, 'Expected array element'))
      reader.expect('RBracket')
      return { type: 'ArrayExpression', elements, ...start }
    }
    default:
      // Nothing has been consumed here, so callers may still try another reading of the token.
      return undefined
  }
}

function refuseOnceAsValue(reader: TokenReader): void {
  // Only a `once` directly after "=" or ":=" is tested, which spares other names the look-ahead
  // for a block.
  const isValue = reader.previous.type === 'Assign' || reader.previous.type === 'Reassign'
  if (isValue && reader.isOnceStructure()) {
    fail(reader, `once 结构没有返回值，不能赋给变量（第 ${reader.current.line} 行）`)
  }
}

function fail(reader: TokenReader, message: string, position?: SourcePosition): never {
  if (!position) throw new PineSyntaxError(message, reader.current)
  throw new PineSyntaxError(`${message} at ${position.line}:${position.column}`, position)
}
