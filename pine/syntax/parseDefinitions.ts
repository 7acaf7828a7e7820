// The statements that define something and hold no other statement: types, enums, imports, and parameter lists.
import { parseExpressionOrThrow } from './parseExpression.ts'
import type { EnumDeclaration, Expression, ImportStatement, Parameter, TypeDeclaration, TypeField } from './PineAst.ts'
import { NAME_TYPES, positionOf, type TokenReader } from './TokenReader.ts'
import { tokenTypes } from './tokens.ts'

/** After a name, these make an item of a parameter list an expression. */
const POSTFIX_STARTS = tokenTypes('Dot', 'LBracket', 'LParen')

export function parseTypeDeclaration(reader: TokenReader): TypeDeclaration {
  const start = positionOf(reader.advance())
  const name = reader.expect('Identifier').value
  return { type: 'TypeDeclaration', name, fields: readLines(reader, () => parseField(reader)), ...start }
}

export function parseEnumDeclaration(reader: TokenReader): EnumDeclaration {
  const start = positionOf(reader.advance())
  const name = reader.expect('Identifier').value
  // Only a string literal counts as a title: `up = "Up"` gives "Up", while `down = 1` gives null,
  // though its value is still parsed and has to be a whole expression.
  const entries = readLines(reader, () => {
    const member = reader.expect('Identifier').value
    const value = reader.match('Assign') ? parseExpressionOrThrow(reader, 'Expected enum member value') : undefined
    return { member, title: value?.type === 'StringLiteral' ? value.value : null }
  })
  const members = entries.map(({ member }) => member)
  const memberTitles = entries.map(({ title }) => title)
  // The titles run parallel to the members, with null where an entry has none, and are left out
  // when no entry has one.
  const hasTitles = memberTitles.some((title) => title !== null)
  return { type: 'EnumDeclaration', name, members, ...(hasTitles && { memberTitles }), ...start }
}

export function parseImport(reader: TokenReader): ImportStatement {
  const start = positionOf(reader.advance())
  const isAtLineEnd = () => reader.check('Newline') || reader.check('EOF')
  let path = ''
  // The path is the joined text of the tokens before `as` or the line's end, so spaces between
  // them are lost.
  while (!isAtLineEnd() && reader.current.value !== 'as') path += reader.advance().value
  if (!isAtLineEnd()) reader.advance()
  // An `as` with nothing after it falls back to the default alias, just as a missing `as` does.
  const alias = isAtLineEnd() ? defaultAlias(path) : reader.advance().value
  return { type: 'ImportStatement', path, alias, ...start }
}

/** A parameter list with its parentheses. */
export function parseParamsOrArgs(reader: TokenReader): Parameter[] {
  reader.expect('LParen')
  const items = reader.readList('RParen', () => parseParameter(reader))
  reader.expect('RParen')
  // Items read as expressions come back undefined and are dropped, so the result can be shorter
  // than the written list.
  return items.filter((item) => item !== undefined)
}

function parseParameter(reader: TokenReader): Parameter | undefined {
  const start = positionOf(reader.current)
  let typeAnnotation = reader.readTypeBeforeName(NAME_TYPES)
  // Without a type in front, an item is a parameter only if it starts with a name that no postfix
  // follows: `len = 14` is one, while `14` and `ta.sma` are parsed as expressions and discarded.
  if (!typeAnnotation && (!NAME_TYPES.has(reader.current.type) || POSTFIX_STARTS.has(reader.peek().type))) {
    parseExpressionOrThrow(reader, 'Expected argument expression')
    return undefined
  }
  const name = reader.advance().value
  if (!typeAnnotation && reader.match('Colon')) typeAnnotation = reader.expect('Identifier').value
  const defaultValue = parseDefault(reader, `Expected default value for param ${name}`)
  return { type: 'Parameter', name, ...(typeAnnotation && { typeAnnotation }), ...defaultValue, ...start }
}

/** `float x = 0`, or `x: float = 0`. */
function parseField(reader: TokenReader): TypeField {
  const start = positionOf(reader.current)
  const refuse = () => reader.failExpecting('field declaration (<type> <name>)')
  // `varip` is accepted but not recorded in the tree. The field's position is still that of this
  // word.
  reader.match('Varip')
  let name: string
  let typeAnnotation: string
  if (reader.check('Identifier') && reader.peek().type === 'Colon') {
    name = reader.advance().value
    reader.advance()
    typeAnnotation = reader.readTypeRef() ?? refuse()
  } else {
    // A failed look-ahead doesn't move the reader, so the error names the token where the type
    // should begin. On success the reader stands at the name.
    typeAnnotation = reader.readTypeBeforeName() ?? refuse()
    name = reader.advance().value
  }
  const defaultValue = parseDefault(reader, `Expected default value for field ${name}`)
  return { type: 'TypeField', name, typeAnnotation, ...defaultValue, ...start }
}

/**
 * Returns an object to spread, so that without an "=" the node has no defaultValue key at all.
 */
function parseDefault(reader: TokenReader, message: string): { defaultValue?: Expression } {
  return reader.match('Assign') ? { defaultValue: parseExpressionOrThrow(reader, message) } : {}
}

/** Reads the lines below a header. The `Dedent` after them is left for the enclosing block. */
function readLines<Item>(reader: TokenReader, readLine: () => Item): Item[] {
  const items: Item[] = []
  reader.skipNewlinesAndIndents()
  // Blank lines are stepped over, and a `Dedent` ends the loop. The callback has to consume a
  // token or throw, or the loop would not end.
  while (reader.atStatementStart()) items.push(readLine())
  return items
}

/** The library's name in "user/Lib/2", "Lib/2" and "user/Lib". */
function defaultAlias(path: string): string {
  const parts = path.split('/').filter(Boolean)
  if (parts.length >= 3) return parts[1]!
  return parts.length === 2 && /^\d+$/.test(parts[1]!) ? parts[0]! : (parts.at(-1) ?? '')
}
