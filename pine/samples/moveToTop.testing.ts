/*
 * Rewrites the top-level statements of a script one by one and hands back a new tree, while the
 * given one stays as it was. A first pass gathers the names written anywhere in the script, so
 * that a script's own variable isn't taken for a built-in one. Then each statement is searched
 * from the outside in: an expression that qualifies and mentions no name written in that statement
 * becomes a variable, and an identifier takes its place.
 */
import { isBuiltinVariable } from '#pine/interpreter/builtinVariables.ts'
import type { Expression, PineAst, PineNode, Statement, VariableDeclaration } from '#pine/syntax/PineAst.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

/** What every bar must see: indicators, built-in series, and whatever stands before square brackets. */
const INDICATOR = /^ta\.\w+$/
const DEFINITIONS: ReadonlySet<Statement['type']> = new Set([
  'DeclarationStatement',
  'FunctionDeclaration',
  'TypeDeclaration',
  'EnumDeclaration',
  'ImportStatement',
])

/**
 * Returns the script with its indicators, built-in series and look backs moved into variables, each just above the
 * statement in which it stood. They then run on every bar. What depends on names of that statement stays where it is.
 */
export function moveToTop(program: PineAst): PineAst {
  const scriptNames = new Set<string>()
  for (const statement of program.body) for (const name of namesWrittenIn(statement)) scriptNames.add(name)
  // One counter serves the whole script, so no two moved variables share a name.
  let count = 0
  const body = program.body.flatMap((statement): Statement[] => {
    if (DEFINITIONS.has(statement.type)) return [statement]
    const written = namesWrittenIn(statement)
    const moved: VariableDeclaration[] = []
    // The outermost match moves whole: with `b := ta.ema(close, 3)[1]` inside `if a > 1`, `moved0
    // = ta.ema(close, 3)[1]` lands above the `if`, which keeps `b := moved0`. A match that
    // mentions a written name stays, and its parts are tried in turn.
    const visit = (value: unknown): unknown => {
      if (Array.isArray(value)) return value.map(visit)
      if (typeof value !== 'object' || value === null) return value
      const node = value as Expression
      if (isMovable(node, scriptNames) && !mentions(node, written)) {
        const name = `moved${count++}`
        const { line, column } = node
        moved.push({ type: 'VariableDeclaration', name, varType: 'none', initializer: node, line, column })
        return { type: 'Identifier', name, line, column }
      }
      // A callee is left alone, since a call needs the function's name there and not a variable in
      // its place.
      const entries = Object.entries(value).map(([key, part]) => [key, key === 'callee' ? part : visit(part)])
      return Object.fromEntries(entries)
    }
    const rest = visit(statement) as Statement
    return [...moved, rest]
  })
  return { ...program, body }
}

function isMovable(node: Expression, scriptNames: ReadonlySet<string>): boolean {
  if (node.type === 'IndexExpression') return true
  if (node.type === 'FunctionCall') return INDICATOR.test(dottedNameOf(node.callee) ?? '')
  if (node.type !== 'Identifier' && node.type !== 'MemberExpression') return false
  const name = dottedNameOf(node) ?? ''
  return INDICATOR.test(name) || (isBuiltinVariable(name) && !scriptNames.has(name))
}

function namesWrittenIn(statement: PineNode): ReadonlySet<string> {
  const names = new Set<string>()
  walk(statement, (node) => {
    if (node.type === 'VariableDeclaration') for (const name of node.destructuredNames ?? [node.name]) names.add(name)
    if (node.type === 'SwitchStatement')
      for (const name of node.destructuredNames ?? [node.assignTo ?? '']) names.add(name)
    if (node.type === 'Assignment') names.add(node.name)
    if (node.type === 'MemberAssignment') names.add(node.object)
    if (node.type === 'ForStatement' || node.type === 'ForInStatement') names.add(node.variable)
    if (node.type === 'ForInStatement' && node.indexVariable) names.add(node.indexVariable)
  })
  return names
}

function mentions(node: PineNode, names: ReadonlySet<string>): boolean {
  let found = false
  walk(node, (part) => {
    found ||= part.type === 'Identifier' && names.has(part.name)
    return !found
  })
  return found
}
