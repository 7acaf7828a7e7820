import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { canRequest } from '#pine/runtime/requests/RequestEvaluator.ts'
import type { Expression, PineNode } from '#pine/syntax/PineAst.ts'
import { childrenOf, dottedNameOf } from '#pine/syntax/walk.ts'
import type { Finding } from './findings.ts'
import { knownNames } from './KnownNames.ts'

/** These are the same on all bars, so they can be used outside the request. */
const SAME_ON_ALL_BARS = /^(?:syminfo|color|strategy)\./

/**
 * Finds what is na within the expression of a request, also in the variables and functions that it uses. For those the
 * place is that of the expression, since on the chart's own bars they are right.
 */
export function findUnrequestable(
  expression: Expression,
  module: ScriptModule,
  definitions: ReadonlyMap<string, Expression | undefined>,
): Finding[] {
  const known = knownNames()
  const findings: Finding[] = []
  /** The definitions and functions that the expression uses, each with its own names. More are added on the way. */
  const used = new Map<PineNode, ReadonlySet<string>>()

  const report = (name: string, node: Expression, isOwn: boolean) => {
    const { line, column } = isOwn ? node : expression
    const code = SAME_ON_ALL_BARS.test(name) ? 'outsideRequest' : 'notInRequest'
    findings.push({ code, line, column, params: { name } })
  }

  const visit = (node: PineNode, isOwn: boolean, ownNames: ReadonlySet<string>): void => {
    if (node.type === 'Identifier') {
      const definition = ownNames.has(node.name) ? undefined : definitions.get(node.name)
      if (definition) use(definition, new Set())
      else if (known.hasValue(node.name) && !isWritten(node.name, ownNames) && !canRequest(node.name))
        report(node.name, node, isOwn)
      return
    }
    if (node.type === 'MemberExpression') {
      const name = dottedNameOf(node) ?? ''
      const root = name.split('.', 1)[0]!
      const isBuiltin = known.hasValue(name) && !isWritten(root, ownNames) && !module.enums.has(root)
      if (isBuiltin) return canRequest(name) ? undefined : report(name, node, isOwn)
    }
    if (node.type === 'FunctionCall') {
      const name = dottedNameOf(node.callee) ?? ''
      const called = module.functions.get(name)
      if (called && !(name.includes('.') && known.builtins.has(name))) {
        const { params } = called.declaration
        use(called.declaration, new Set(params.map((parameter) => parameter.name)))
      } else if (known.builtins.has(name) && !canRequest(name)) {
        report(`${name}()`, node, isOwn)
      }
      for (const argument of node.args) visit(argument, isOwn, ownNames)
      return
    }
    const names = node.type === 'VariableDeclaration' ? new Set([...ownNames, node.name]) : ownNames
    for (const child of childrenOf(node)) visit(child, isOwn, names)
  }

  const use = (node: PineNode, ownNames: ReadonlySet<string>) => {
    if (!used.has(node)) used.set(node, ownNames)
  }

  const isWritten = (name: string, ownNames: ReadonlySet<string>) =>
    ownNames.has(name) || module.survey.writtenNames.has(name)

  visit(expression, true, new Set())
  for (const [node, ownNames] of used) visit(node, false, ownNames)
  return findings
}
