import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { canRequest, findRefusedStatement, namesWrittenFrom } from '#pine/runtime/requests/RequestEvaluator.ts'
import type { Expression, PineNode, VariableDeclaration } from '#pine/syntax/PineAst.ts'
import { childrenOf, dottedNameOf } from '#pine/syntax/walk.ts'
import type { Finding } from './findings.ts'
import { knownNames } from './KnownNames.ts'

/**
 * How the variables were last written, up to one place in the script, latest first. A request works a variable out from
 * its expression. Without one it takes the value that the variable has on the chart's own bar.
 */
export interface Definition {
  readonly name: string
  readonly value?: Expression | undefined
  /** The declaration, in `[a, b] = …`. */
  readonly tuple?: VariableDeclaration | undefined
  /** A parameter is judged where the function is called. */
  readonly isParameter?: boolean
  readonly earlier: Definition | undefined
}

/** These are the same on all bars, so they can be used outside the request. */
const SAME_ON_ALL_BARS = /^(?:syminfo|color|strategy)\./

/**
 * Finds what is na or from the wrong bars within the expression of a request, also in the variables and functions that it
 * uses. For those the place is that of the expression, since on the chart's own bars they are right.
 * Also returns the parameters of the function around it that the expression uses.
 */
export function findUnrequestable(
  expression: Expression,
  module: ScriptModule,
  latest: Definition | undefined,
  isFixed: (node: Expression) => boolean,
): { findings: Finding[]; parameters: ReadonlySet<string> } {
  const known = knownNames()
  const findings: Finding[] = []
  const parameters = new Set<string>()
  /** The definitions and functions that the expression uses, each with its own names. More are added on the way. */
  const used = new Map<PineNode, { ownNames: ReadonlySet<string>; definitions: Definition | undefined }>()

  const report = (name: string, node: Expression, isOwn: boolean) => {
    const { line, column } = isOwn ? node : expression
    const code = SAME_ON_ALL_BARS.test(name) ? 'outsideRequest' : 'notInRequest'
    findings.push({ code, line, column, params: { name } })
  }

  const useVariable = (definition: Definition, node: Expression, isOwn: boolean) => {
    const { name, value, tuple, isParameter, earlier } = definition
    const { line, column } = isOwn ? node : expression
    if (isParameter) return void parameters.add(name)
    if (!value && isFixed(node)) return
    if (value && mentions(value, name)) report(name, node, isOwn)
    else if (value) use(value, new Set(), earlier)
    else findings.push({ line, column, ...describeChartValue(name, tuple) })
  }

  const visit = (
    node: PineNode,
    isOwn: boolean,
    ownNames: ReadonlySet<string>,
    definitions: Definition | undefined,
  ): void => {
    if (node.type === 'Identifier') {
      const definition = ownNames.has(node.name) ? undefined : findDefinition(node.name, definitions)
      if (definition) useVariable(definition, node, isOwn)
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
        use(called.declaration, new Set(params.map((parameter) => parameter.name)), latest)
      } else if (known.builtins.has(name) && !canRequest(name)) {
        report(`${name}()`, node, isOwn)
      }
      for (const argument of node.args) visit(argument, isOwn, ownNames, definitions)
      return
    }
    if (node.type === 'FunctionDeclaration') {
      if (findRefusedStatement(node.body)) {
        const { line, column } = expression
        findings.push({ code: 'refusedStatement', line, column, params: { function: node.name } })
        return
      }
      const names = new Set([...ownNames, ...namesWrittenFrom(node.body, 0)])
      for (const [index, statement] of node.body.entries()) {
        const itself = findLookBack(statement, namesWrittenFrom(node.body, index))
        if (itself) report(itself, expression, false)
        visit(statement, isOwn, names, definitions)
      }
      return
    }
    for (const child of childrenOf(node)) visit(child, isOwn, ownNames, definitions)
  }

  const use = (node: PineNode, ownNames: ReadonlySet<string>, definitions: Definition | undefined) => {
    if (!used.has(node)) used.set(node, { ownNames, definitions })
  }

  const isWritten = (name: string, ownNames: ReadonlySet<string>) =>
    ownNames.has(name) || module.survey.writtenNames.has(name)

  visit(expression, true, new Set(), latest)
  for (const [node, { ownNames, definitions }] of used) visit(node, false, ownNames, definitions)
  return { findings, parameters }
}

export function findDefinition(name: string, latest: Definition | undefined): Definition | undefined {
  let definition = latest
  while (definition && definition.name !== name) definition = definition.earlier
  return definition
}

/** What to write instead depends on how the variable got its value. */
function describeChartValue(name: string, tuple?: VariableDeclaration): Pick<Finding, 'code' | 'params'> {
  const source = tuple?.initializer
  const called = source?.type === 'FunctionCall' ? dottedNameOf(source.callee) : undefined
  if (!tuple || called === undefined) return { code: 'chartValue', params: { name } }
  if (knownNames().builtins.has(called) && !canRequest(called))
    return { code: 'chartValueOnly', params: { name, function: called } }
  const code = `[${tuple.destructuredNames!.join(', ')}] = request.security(…, ${called}(…))`
  return { code: 'chartValueOfTuple', params: { name, code } }
}

function mentions(node: PineNode, name: string): boolean {
  return (node.type === 'Identifier' && node.name === name) || childrenOf(node).some((child) => mentions(child, name))
}

/** The first of the names that the node reads with an offset. */
function findLookBack(node: PineNode, names: ReadonlySet<string>): string | undefined {
  if (node.type === 'IndexExpression' && node.object.type === 'Identifier' && names.has(node.object.name))
    return node.object.name
  for (const child of childrenOf(node)) {
    const found = findLookBack(child, names)
    if (found) return found
  }
  return undefined
}
