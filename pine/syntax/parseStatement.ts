// Statements and their blocks. A statement ends where its grammar ends, and what follows on its line begins the next.
import { parseEnumDeclaration, parseImport, parseParamsOrArgs, parseTypeDeclaration } from './parseDefinitions.ts'
import { parseArguments, parseExpression, parseExpressionOrThrow } from './parseExpression.ts'
import type {
  AssignmentOperator,
  DeclarationStatement,
  ExpressionStatement,
  ForInStatement,
  ForStatement,
  FunctionDeclaration,
  IfStatement,
  MemberAssignment,
  OnceStatement,
  SourcePosition,
  Statement,
  SwitchStatement,
  VariableDeclaration,
  VarType,
  WhileStatement,
} from './PineAst.ts'
import { positionAfter, positionOf, type TokenReader } from './TokenReader.ts'
import { tokenTypes, TYPE_KEYWORDS, type PineToken, type TokenType } from './tokens.ts'

/**
 * The plain "=" is missing on purpose of the grammar: it declares a variable, while these change
 * an existing one.
 */
const ASSIGNMENT_OPS = tokenTypes('Reassign', 'PlusAssign', 'MinusAssign', 'StarAssign', 'SlashAssign', 'PercentAssign')
/** Before one of these, `type`, `enum` and `method` are keywords. Elsewhere they name a parameter. */
const AFTER_DEFINING_KEYWORD = tokenTypes('Identifier', 'Assign', ...ASSIGNMENT_OPS)
/**
 * A comma is included because it separates statements on one line.
 */
const STATEMENT_ENDS = tokenTypes('EOF', 'Newline', 'Indent', 'Dedent', 'Comma')
/**
 * parseStatements steps over these silently, and the look-ahead for destructuring passes over them
 * between names.
 */
const LAYOUT = tokenTypes('Newline', 'Indent', 'Dedent')
/** What may stand between two statements. */
const SEPARATORS = tokenTypes(...LAYOUT, 'Comma', 'VersionComment')

/** A method of one of these types keeps its plain name. */
const SIMPLE_TYPES = new Set(['int', 'float', 'bool', 'string', 'color', 'series'])

/**
 * What was read to the left of "=". When several names are destructured, `name` holds the first
 * and `destructuredNames` the whole list.
 */
interface DeclarationTarget {
  name: string
  varType: VarType
  typeAnnotation?: string | undefined
  destructuredNames?: string[]
}

/**
 * Reads statements until the block that is open ends, or the script. Lines that are indented for no reason belong to
 * the block. A token that can't begin a statement is skipped.
 */
export function parseStatements(reader: TokenReader): Statement[] {
  const depth = reader.indentDepth
  const statements: Statement[] = []
  // The lapse refers to the last statement already in the list, so it has to be noted before the
  // new statement is pushed.
  const noteSkipped = (token: PineToken) =>
    reader.lapses.push({ kind: 'skipped', text: token.value, after: statements.at(-1), ...positionOf(token) })
  // The block's own `Dedent` is consumed inside this loop and brings the depth below its starting
  // value. An extra `Indent` only raises the depth, so its lines stay in this list.
  while (!reader.check('EOF') && reader.indentDepth >= depth) {
    const first = reader.current
    // Set only when the last statement ended on this line with no separator after it, which is the
    // case where a following bare word is suspicious.
    const before = SEPARATORS.has(reader.previous.type) ? undefined : statements.at(-1)
    const statement = LAYOUT.has(first.type) ? undefined : parseStatement(reader)
    if (statement) {
      // In `x = close open` the last word is a statement of its own, which does nothing. In `return x` it is the result.
      if (before && !isBareValue(before) && isBareValue(statement)) noteSkipped(first)
      statements.push(statement)
      continue
    }
    // Stepping over one token guarantees progress when no statement was read. Line layout, commas
    // and version comments go by without a lapse.
    const token = reader.advance()
    if (!SEPARATORS.has(token.type)) noteSkipped(token)
  }
  return statements
}

function isBareValue(statement: Statement): boolean {
  // Calls are excepted because they may have an effect even when their result is unused.
  return statement.type === 'ExpressionStatement' && statement.expression.type !== 'FunctionCall'
}

function parseStatement(reader: TokenReader): Statement | undefined {
  const start = positionOf(reader.current)
  // One token further decides: `type Point` opens a declaration, while `type` followed by a dot is
  // an ordinary name in an expression.
  const isDefinition = AFTER_DEFINING_KEYWORD.has(reader.peek().type)
  switch (reader.current.type) {
    case 'If':
      return parseIfStatement(reader)
    case 'Else':
      // Were it skipped, its block would run on every bar.
      return reader.failExpecting('If')
    case 'For':
      return parseForStatement(reader)
    case 'While':
      return parseWhileStatement(reader)
    case 'Switch':
      return parseSwitchStatement(reader)
    case 'Type':
      return isDefinition ? parseTypeDeclaration(reader) : parseExpressionStatement(reader, start)
    case 'Enum':
      return isDefinition ? parseEnumDeclaration(reader) : parseExpressionStatement(reader, start)
    case 'Method':
      return isDefinition ? parseMethodDeclaration(reader) : parseExpressionStatement(reader, start)
    case 'Import':
      return parseImport(reader)
    case 'Export':
      while (!reader.check('Newline') && !reader.check('EOF')) reader.advance()
      return undefined
    case 'Break':
    case 'Continue':
      return { type: reader.advance().type === 'Break' ? 'BreakStatement' : 'ContinueStatement', ...start }
    case 'Var':
    case 'Varip':
      return parseVariableDeclaration(reader, reader.advance().type === 'Var' ? 'var' : 'varip', start)
    case 'LBracket':
      // A bracket opens either names to assign, as in `[a, b] = f()`, or an array expression, and
      // only the look-ahead can tell which.
      if (isLookaheadDestructuring(reader)) return parseDestructuringDeclaration(reader)
      return parseExpressionStatement(reader, start)
    case 'Identifier':
      return reader.isOnceStructure() ? parseOnceStatement(reader) : parseStatementAfterIdentifier(reader)
    default:
      return parseExpressionStatement(reader, start)
  }
}

/** An indented block, or the rest of the header's line with its commas, or else the next line at the same level. */
function parseBlock(reader: TokenReader): Statement[] {
  // Kept for two uses: it tells whether the body shares the header's line, and it is where a
  // misplaced body is reported.
  const afterHeader = reader.current
  const depth = reader.indentDepth
  reader.skipNewlines()
  // The `Indent` is consumed first, so parseStatements starts at the deeper level and returns once
  // the matching `Dedent` is consumed.
  if (reader.match('Indent')) return reader.nested(() => parseStatements(reader))

  // At a `Dedent` or the end of the script this yields undefined, which the filter below removes,
  // so the body is empty.
  const statements = [reader.nested(() => parseStatement(reader))]
  const isOnHeaderLine = afterHeader.type !== 'Newline'
  // Commas extend a body only on the header's line: after `=>`, `a := 1, b := 2` gives two
  // statements. A trailing comma is left for the enclosing loop.
  while (isOnHeaderLine && reader.check('Comma') && !STATEMENT_ENDS.has(reader.peek().type)) {
    reader.advance()
    statements.push(reader.nested(() => parseStatement(reader)))
  }
  // What is left on a header's line is no body when an indented block follows: that block would run on every bar.
  const tookItsOwnBlock = reader.previous.type === 'Dedent' || reader.indentDepth !== depth
  // A body that opened an indented block itself, or whose expression continued on an indented
  // line, accounts for the indentation and is exempt from this check.
  if (isOnHeaderLine && !tookItsOwnBlock && reader.isBeforeIndentedLine()) {
    reader.failExpecting('Newline', afterHeader)
  }
  return statements.filter((statement) => statement !== undefined)
}

function parseStatementAfterIdentifier(reader: TokenReader): Statement | undefined {
  const start = positionOf(reader.current)
  // Qualifiers are dropped here, but the statement keeps their position. `series x = 1` goes on
  // from `x` as a declaration without a type.
  while (reader.isQualifierAt(reader.pos)) reader.advance()
  const name = reader.current.value
  const next = reader.peek().type

  // A declaration is recognised only as a call, so a variable may still bear such a name.
  const kind = next === 'LParen' && declarationKindOf(name)
  if (kind) return parseDeclarationStatement(reader, kind, start)

  const typed = reader.scanTypedName()
  // Two names in a row are a declaration if the first is a type keyword or an "=" follows the
  // second. Otherwise `foo bar` is left to be read as two statements.
  const isTyped = typed && (TYPE_KEYWORDS.has(name) || reader.at(typed.nameIndex + 1).type === 'Assign')
  if (isTyped || next === 'Assign') return parseVariableDeclaration(reader, 'none', start)

  // Both a call and a function declaration begin with a name and "(", so this has to be settled
  // before the expression is parsed.
  if (next === 'LParen' && scanForArrowAfterParen(reader)) return buildFunctionDeclaration(reader, start)
  if (ASSIGNMENT_OPS.has(next)) {
    // Steps over the name. The next advance takes the operator.
    reader.advance()
    const operator = reader.advance().value as AssignmentOperator
    const value = parseExpressionOrThrow(reader, 'Expected expression after assignment', start)
    return { type: 'Assignment', name, operator, value, ...start }
  }
  // A failed attempt leaves the reader at the name, so the expression can be read from the same
  // place.
  return tryParseMemberAssignment(reader, start) ?? parseExpressionStatement(reader, start)
}

function declarationKindOf(name: string): DeclarationStatement['kind'] | undefined {
  const word = name.toLowerCase()
  // These two match in any letter case, while `study` and `library` match only as written and both
  // count as an indicator.
  if (word === 'indicator' || word === 'strategy') return word
  return name === 'study' || name === 'library' ? 'indicator' : undefined
}

function parseDeclarationStatement(
  reader: TokenReader,
  kind: DeclarationStatement['kind'],
  start: SourcePosition,
): DeclarationStatement {
  reader.advance()
  reader.expect('LParen')
  const args = parseArguments(reader).map(({ name = '', value }) => ({ name, value }))
  return { type: 'DeclarationStatement', kind, args, ...start }
}

function tryParseMemberAssignment(reader: TokenReader, start: SourcePosition): MemberAssignment | undefined {
  const object = reader.current.value
  const chain: string[] = []
  // The scan uses its own index and moves the reader only once an assignment operator is found.
  let end = reader.pos + 1
  for (; reader.at(end).type === 'Dot' && reader.at(end + 1).type === 'Identifier'; end += 2) {
    chain.push(reader.at(end + 1).value)
  }
  // The last name is the property and the ones before it form the chain: `a.b.c := 1` has object
  // `a`, chain `b` and property `c`. For `a.b := 1` the chain is empty and left out.
  const property = chain.pop()
  if (property === undefined || !ASSIGNMENT_OPS.has(reader.at(end).type)) return undefined
  reader.pos = end
  const operator = reader.advance().value as AssignmentOperator
  const value = parseExpressionOrThrow(reader, 'Expected expression after member assignment', start)
  return { type: 'MemberAssignment', object, ...(chain.length > 0 && { chain }), property, operator, value, ...start }
}

function parseExpressionStatement(reader: TokenReader, start: SourcePosition): ExpressionStatement | undefined {
  // Has to be noted before parsing, which moves the reader past the name.
  const startsWithName = reader.check('Identifier')
  let expression = parseExpression(reader)
  if (!expression) return undefined
  // A call of a plain name that stands alone is positioned at that name, not at its parenthesis.
  if (startsWithName && expression.type === 'FunctionCall' && expression.callee.type === 'Identifier') {
    // Applies only when the statement ends right after the call. With another word behind it on
    // the line, the call keeps the position of its parenthesis.
    if (STATEMENT_ENDS.has(reader.current.type)) expression = { ...expression, ...positionOf(expression.callee) }
  }
  const last = reader.previous
  // An end is recorded only for expressions that finish with a closing parenthesis or bracket,
  // whose token marks it exactly.
  const isClosed = last.type === 'RParen' || last.type === 'RBracket'
  return { type: 'ExpressionStatement', expression, ...(isClosed && { end: positionAfter(last) }), ...start }
}

/** Parses from the type on, or from the name when there is no type. */
function parseVariableDeclaration(reader: TokenReader, varType: VarType, start: SourcePosition): Statement {
  // Leaves the reader at the name in either case, since nothing is consumed when there is no type.
  const typeAnnotation = reader.readTypeBeforeName()
  const name = reader.expect('Identifier').value
  return parseInitializer(reader, { name, varType, typeAnnotation }, start)
}

function isLookaheadDestructuring(reader: TokenReader): boolean {
  let index = reader.pos
  const nextType = (): TokenType => {
    // Moves before it looks, so each call yields the next token that isn't layout, and the names
    // may spread over several lines.
    do index++
    while (LAYOUT.has(reader.at(index).type))
    return reader.at(index).type
  }
  // Names and commas have to alternate: `[a, b]` passes, while `[]` and `[a, 1]` fail at the first
  // token that should be a name.
  do if (nextType() !== 'Identifier') return false
  while (nextType() === 'Comma')
  // The bracket is tested before nextType moves the index on to the "=".
  return reader.at(index).type === 'RBracket' && nextType() === 'Assign'
}

function parseDestructuringDeclaration(reader: TokenReader): Statement {
  const start = positionOf(reader.advance())
  const destructuredNames = reader.readList('RBracket', () => reader.expect('Identifier').value)
  reader.expect('RBracket')
  // The look-ahead has already found at least one name, so the first element exists.
  return parseInitializer(reader, { name: destructuredNames[0]!, varType: 'none', destructuredNames }, start)
}

/** From the "=". An `if` or a `switch` after it stands in the tree in place of the declaration. */
function parseInitializer(
  reader: TokenReader,
  { name, varType, typeAnnotation, destructuredNames }: DeclarationTarget,
  start: SourcePosition,
): VariableDeclaration | SwitchStatement {
  reader.expect('Assign')
  if (reader.check('If') || reader.check('Switch')) {
    const assignment = { assignTo: name, assignVarType: varType, ...(destructuredNames && { destructuredNames }) }
    // The spread order matters: the declaration's position comes last and replaces the one the
    // inner statement brought along.
    return { ...parseSwitchOrIfExpression(reader, start), ...assignment, ...start }
  }
  return {
    type: 'VariableDeclaration',
    name,
    varType,
    ...(typeAnnotation && { typeAnnotation }),
    initializer: parseExpressionOrThrow(reader, 'Expected expression after =', start),
    ...(destructuredNames && { isDestructuring: true, destructuredNames }),
    ...start,
  }
}

function parseSwitchOrIfExpression(reader: TokenReader, start: SourcePosition): SwitchStatement {
  if (reader.check('Switch')) return parseSwitchStatement(reader, start)
  const cases: SwitchStatement['cases'] = []
  let branch: IfStatement['alternate'] = parseIfStatement(reader, start)
  // Follows the `else if` links, where the alternate is a statement, and stops at an array, the
  // body of a plain `else`. `if a`, `else if b`, `else` gives two cases and a default.
  for (; branch && !Array.isArray(branch); branch = branch.alternate) {
    cases.push({ type: 'SwitchCase', value: branch.condition, body: branch.consequent, ...positionOf(branch) })
  }
  // The node has no `expression`, so its case values are the conditions themselves.
  return { type: 'SwitchStatement', cases, ...(branch && { defaultCase: branch }), ...start }
}

function parseIfStatement(reader: TokenReader, start = positionOf(reader.current)): IfStatement {
  reader.advance()
  const condition = parseExpressionOrThrow(reader, 'Expected condition after if', start)
  const consequent = parseBlock(reader)
  // An `else` may follow after blank lines. If there is none, the newlines stay consumed.
  reader.skipNewlines()
  if (!reader.match('Else')) return { type: 'IfStatement', condition, consequent, ...start }
  // Lets an `if` on the next line at the same level continue the chain. Before a deeper line the
  // newline is kept, so parseBlock sees an indented body.
  if (reader.check('Newline') && !reader.isBeforeIndentedLine()) reader.skipNewlines()
  // An `else if` yields a statement and any other `else` an array, a difference
  // parseSwitchOrIfExpression relies on.
  const alternate = reader.check('If') ? reader.nested(() => parseIfStatement(reader)) : parseBlock(reader)
  return { type: 'IfStatement', condition, consequent, alternate, ...start }
}

function parseSwitchStatement(reader: TokenReader, start = positionOf(reader.current)): SwitchStatement {
  reader.advance()
  const depth = reader.indentDepth
  // A switch with nothing after the keyword has no expression, and its cases hold conditions.
  const expression = !reader.check('Newline') && parseExpressionOrThrow(reader, 'Expected switch expression', start)
  const statement: SwitchStatement = { type: 'SwitchStatement', ...(expression && { expression }), cases: [], ...start }
  reader.skipNewlinesAndIndents()
  // The default case ends the switch, so nothing after it is read as a case.
  while (reader.atStatementStart() && !statement.defaultCase) {
    const caseStart = positionOf(reader.current)
    // An arrow with no value before it marks the default case, and `value` is then false.
    const value = !reader.check('Arrow') && parseExpressionOrThrow(reader, 'Expected case value', caseStart)
    reader.expect('Arrow')
    const body = parseBlock(reader)
    if (value) statement.cases.push({ type: 'SwitchCase', value, body, ...caseStart })
    else statement.defaultCase = body
  }
  // The case bodies consumed their own `Dedent` tokens, so this one closes the list of cases. If
  // the switch opened no indentation, a `Dedent` here belongs to the enclosing block and is left.
  if (reader.indentDepth > depth) reader.match('Dedent')
  return statement
}

function parseForStatement(reader: TokenReader): ForStatement | ForInStatement {
  const position = positionOf(reader.advance())
  const read = (message: string) => parseExpressionOrThrow(reader, message, position)
  const readName = () => {
    // A type before a loop variable is read and discarded.
    reader.readTypeBeforeName()
    return reader.expect('Identifier').value
  }

  const indexVariable = reader.match('LBracket') && readName()
  if (indexVariable) reader.expect('Comma')
  const variable = readName()
  if (indexVariable) reader.expect('RBracket')

  // The bracketed form `for [i, x]` admits only `in`. With a single variable, the next token
  // chooses between `in` and a counted range such as `i = 0 to 10`.
  if (indexVariable || reader.check('In')) {
    reader.expect('In')
    const iterable = read('Expected iterable expression in for...in')
    const body = parseBlock(reader)
    return { type: 'ForInStatement', variable, ...(indexVariable && { indexVariable }), iterable, body, ...position }
  }
  reader.expect('Assign')
  const start = read('Expected start expression in for')
  reader.expect('To')
  const end = read('Expected end expression in for')
  const step = reader.match('By') && read('Expected step expression after by')
  // The body is parsed while the node is built, which is in order because the bounds and the step
  // were read above.
  return { type: 'ForStatement', variable, start, end, ...(step && { step }), body: parseBlock(reader), ...position }
}

function parseWhileStatement(reader: TokenReader): WhileStatement {
  const start = positionOf(reader.advance())
  const condition = parseExpressionOrThrow(reader, 'Expected condition after while', start)
  return { type: 'WhileStatement', condition, body: parseBlock(reader), ...start }
}

function parseOnceStatement(reader: TokenReader): OnceStatement {
  const start = positionOf(reader.advance())
  // The caller has checked that an indented block follows, so a line end here means a `once`
  // without a condition.
  const condition = !reader.check('Newline') && parseExpressionOrThrow(reader, 'Expected condition after once', start)
  return { type: 'OnceStatement', ...(condition && { condition }), body: parseBlock(reader), ...start }
}

/** Whether "=>" follows the parentheses after the current name, which makes it a function's declaration. */
function scanForArrowAfterParen(reader: TokenReader): boolean {
  let depth = 0
  for (let index = reader.pos + 1; reader.at(index).type !== 'EOF'; index++) {
    const { type } = reader.at(index)
    if (type === 'LParen') depth++
    // Only the parenthesis that closes the first one decides, so nested ones as in `f(a = (1 + 2))
    // => a` are passed over. Unclosed parentheses run to the end and give false.
    if (type === 'RParen' && --depth === 0) return reader.at(index + 1).type === 'Arrow'
  }
  return false
}

function buildFunctionDeclaration(reader: TokenReader, start: SourcePosition): FunctionDeclaration {
  const name = reader.expect('Identifier').value
  const params = parseParamsOrArgs(reader)
  reader.expect('Arrow')
  // The body may follow the arrow on its line, as in `f(x) => x * 2`, or stand below it as a
  // block.
  return { type: 'FunctionDeclaration', name, params, body: parseBlock(reader), ...start }
}

function parseMethodDeclaration(reader: TokenReader): FunctionDeclaration {
  const declaration = buildFunctionDeclaration(reader, positionOf(reader.advance()))
  const receiverType = declaration.params[0]?.typeAnnotation
  // The first parameter's type becomes part of the name: `method move(Point p)` is stored as
  // `Point.move`, and an `int[]` receiver gives the prefix `array.`. With `int x`, or an untyped
  // or missing first parameter, the name stays `move`.
  const prefix = receiverType && !SIMPLE_TYPES.has(receiverType) ? `${receiverType}.` : ''
  return { ...declaration, name: prefix + declaration.name, isMethod: true }
}
