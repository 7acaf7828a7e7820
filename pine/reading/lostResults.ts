/*
 * Recognises calls to `concat` by their name alone, and lists the expressions that can give a
 * block its value. The two functions share no state, and whether a call's result is really dropped
 * is for the caller to settle.
 */
import type { Expression, FunctionCall, Statement } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import type { Finding } from './findings.ts'

/** In a statement of its own, joining two arrays does nothing: it changes neither of them. */
export function findLostResult({ callee, args, line, column }: FunctionCall): Finding[] {
  const name = dottedNameOf(callee)
  if (name === undefined || callee.type !== 'MemberExpression' || callee.property !== 'concat') return []
  // In `a.concat(b)` the array stands before the dot, so both forms suggest `a := array.concat(a,
  // b)`. An operand without a dotted name shows as `…`.
  const [first, second] = name === 'array.concat' ? args.map(({ value }) => value) : [callee.object, args[0]?.value]
  const [array, other] = [first, second].map((node) => (node && dottedNameOf(node)) ?? '…')
  const params = { function: name, code: `${array} := array.concat(${array}, ${other})` }
  return [{ code: 'withoutResult', line, column, params }]
}

/** The expressions whose value a block may have as its own. */
export function resultsOf(statements: readonly Statement[]): Expression[] {
  const last = statements.at(-1)
  switch (last?.type) {
    case 'ExpressionStatement':
      return [last.expression]
    case 'IfStatement':
      // An `else if` may be a single statement, so it is made a list.
      return [...resultsOf(last.consequent), ...resultsOf([last.alternate ?? []].flat())]
    case 'SwitchStatement':
      return [...last.cases.flatMap(({ body }) => resultsOf(body)), ...resultsOf(last.defaultCase ?? [])]
    case 'ForStatement':
    case 'ForInStatement':
    case 'WhileStatement':
      return resultsOf(last.body)
    default:
      return []
  }
}
