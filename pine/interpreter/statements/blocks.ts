// Blocks, and the statements that choose between them. Every statement has a value, and a block has that of its last.
import { equals } from '#pine/interpreter/expressions/operators.ts'
import { read, type Execute, type Operand } from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import type { IfStatement, OnceStatement, Statement, SwitchStatement } from '#pine/syntax/PineAst.ts'

/** Runs the case that matches the subject. */
type ChooseCase = (subject: PineValue) => ReturnType<Execute>

const VALUELESS_TYPES: ReadonlySet<Statement['type']> = new Set([
  'ForStatement',
  'ForInStatement',
  'WhileStatement',
  'OnceStatement',
])

export const doNothing: Execute = () => null

/** `valueIndex` is the statement whose value the block takes. */
export function compileBlock(nodes: readonly Statement[], scope: Scope, valueIndex = nodes.length - 1): Execute {
  const statements = nodes.map((node) => scope.compileStatement(node))
  if (statements.length <= 1) return statements[0] ?? doNothing
  return () => {
    let value: ReturnType<Execute> = null
    for (let i = 0; i < statements.length; i++) {
      const result = statements[i]!()
      if (typeof result === 'symbol') return result
      if (i === valueIndex) value = result
    }
    return value
  }
}

/** A block that runs only sometimes. */
export function compileBranch(nodes: readonly Statement[], scope: Scope, valueIndex?: number): Execute {
  return scope.withinBranch(() => compileBlock(nodes, scope, valueIndex))
}

export function compileIf(node: IfStatement, scope: Scope): Execute {
  const { script } = scope
  const condition = scope.compile(node.condition)
  const consequent = compileBranch(node.consequent, scope)
  if (!node.alternate) return () => (script.isTruthy(read(condition)) ? consequent() : null)
  const alternate = compileBranch([node.alternate].flat(), scope)
  return () => (script.isTruthy(read(condition)) ? consequent() : alternate())
}

/** The subject is compiled apart, because a `var` that is already set still evaluates it. */
export function compileCases(
  node: SwitchStatement,
  scope: Scope,
): { subject: Operand | undefined; choose: ChooseCase } {
  const { script } = scope
  // As the value of a declaration, a branch that ends with a loop gives the value of the statement before it.
  const compileBody = (body: Statement[]) =>
    node.assignTo === undefined
      ? compileBranch(body, scope)
      : compileBranch(
          body,
          scope,
          body.findLastIndex(({ type }) => !VALUELESS_TYPES.has(type)),
        )
  const subject = node.expression && scope.compile(node.expression)
  const cases = node.cases.map(({ value, body }) => ({ value: scope.compile(value), body: compileBody(body) }))
  const defaultBody = compileBody(node.defaultCase ?? [])
  const choose: ChooseCase = (subjectValue) => {
    for (const { value, body } of cases)
      if (subject ? equals(subjectValue, read(value)) : script.isTruthy(read(value))) return body()
    return defaultBody()
  }
  return { subject, choose }
}

export function compileSwitch(node: SwitchStatement, scope: Scope): Execute {
  const { subject, choose } = compileCases(node, scope)
  return () => choose(subject ? read(subject) : null)
}

/**
 * The body runs at most once on a bar. On a live bar the firing only becomes final when the bar is confirmed; when it
 * never is, the body may fire again on a later bar.
 */
export function compileOnce(node: OnceStatement, scope: Scope): Execute {
  const { script, run } = scope
  const condition = node.condition && scope.compile(node.condition)
  const body = compileBranch(node.body, scope)
  let hasFired = false
  let tentativeBar = -1
  return () => {
    if (hasFired) return null
    const hasRunOnBar = tentativeBar === run.barIndex
    if (!hasRunOnBar && condition && !script.isTruthy(read(condition))) return null
    hasFired = run.barState.isConfirmed
    tentativeBar = run.barIndex
    const result = hasRunOnBar ? null : body()
    return typeof result === 'symbol' ? result : null
  }
}
