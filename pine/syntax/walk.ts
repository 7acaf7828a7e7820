import type { Expression, PineNode } from './PineAst.ts'

/**
 * Visits a node and then the nodes inside it, in the order of the source. When `visit` returns false, the nodes inside
 * are left out. The parser bounds the height of a tree, so a walk never exhausts the stack.
 */
export function walk(node: PineNode, visit: (node: PineNode) => boolean | void): void {
  if (visit(node) === false) return
  for (const child of childrenOf(node)) walk(child, visit)
}

/** The nodes directly inside a node, in the order of the source. */
export function childrenOf(node: PineNode): readonly PineNode[] {
  switch (node.type) {
    case 'Program':
      return node.body
    case 'ExpressionStatement':
    case 'ParenExpression':
      return [node.expression]
    case 'VariableDeclaration':
      return [node.initializer]
    case 'Assignment':
    case 'MemberAssignment':
    case 'Argument':
      return [node.value]
    case 'DeclarationStatement':
      return node.args.map((argument) => argument.value)
    case 'IfStatement':
      return present(node.condition, node.consequent, node.alternate)
    case 'SwitchStatement':
      return present(node.expression, node.cases, node.defaultCase)
    case 'SwitchCase':
      return present(node.value, node.body)
    case 'ForStatement':
      return present(node.start, node.end, node.step, node.body)
    case 'ForInStatement':
      return present(node.iterable, node.body)
    case 'WhileStatement':
    case 'OnceStatement':
      return present(node.condition, node.body)
    case 'TypeDeclaration':
      return node.fields
    case 'TypeField':
    case 'Parameter':
      return present(node.defaultValue)
    case 'FunctionDeclaration':
      return present(node.params, node.body)
    case 'ArrayExpression':
      return node.elements
    case 'UnaryExpression':
      return [node.operand]
    case 'BinaryExpression':
    case 'ComparisonExpression':
    case 'LogicalExpression':
      return [node.left, node.right]
    case 'ConditionalExpression':
      return [node.condition, node.consequent, node.alternate]
    case 'MemberExpression':
      return [node.object]
    case 'IndexExpression':
      return [node.object, node.index]
    case 'FunctionCall':
      return present(node.callee, node.args)
    case 'ImportStatement':
    case 'BreakStatement':
    case 'ContinueStatement':
    case 'EnumDeclaration':
    case 'NumberLiteral':
    case 'StringLiteral':
    case 'BooleanLiteral':
    case 'NaLiteral':
    case 'ColorLiteral':
    case 'Identifier':
      return []
  }
}

/** "ta.sma" for `ta.sma`. Only a name, or a chain of members that starts with a name, has a dotted name. */
export function dottedNameOf(expression: Expression): string | undefined {
  if (expression.type === 'Identifier') return expression.name
  if (expression.type === 'NaLiteral') return 'na'
  if (expression.type !== 'MemberExpression') return undefined
  const object = dottedNameOf(expression.object)
  return object && `${object}.${expression.property}`
}

function present(...fields: (PineNode | PineNode[] | undefined)[]): PineNode[] {
  const nodes: PineNode[] = []
  // `flatMap` takes three times as long, and every walk comes through here.
  for (const field of fields) {
    if (Array.isArray(field)) for (const node of field) nodes.push(node)
    else if (field) nodes.push(field)
  }
  return nodes
}
