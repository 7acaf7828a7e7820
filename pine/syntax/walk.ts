import type { Expression, PineNode } from './PineAst.ts'

/**
 * Visits a node and then the nodes inside it, in the order of the source. When `visit` returns false, the nodes inside
 * are left out. The parser bounds the height of a tree, so a walk never exhausts the stack.
 */
export function walk(node: PineNode, visit: (node: PineNode) => boolean | void): void {
  const enter = (inner: PineNode) => {
    if (visit(inner) !== false) visitChildren(inner, enter)
  }
  enter(node)
}

/** The nodes directly inside a node, in the order of the source. */
export function childrenOf(node: PineNode): readonly PineNode[] {
  const children: PineNode[] = []
  visitChildren(node, (child) => children.push(child))
  return children
}

/** As `childrenOf`, without making a list: editors have the whole script walked at every edit. */
export function visitChildren(node: PineNode, visit: (child: PineNode) => void): void {
  switch (node.type) {
    case 'Program':
      return visitAll(node.body, visit)
    case 'ExpressionStatement':
    case 'ParenExpression':
      return visit(node.expression)
    case 'VariableDeclaration':
      return visit(node.initializer)
    case 'Assignment':
    case 'MemberAssignment':
    case 'Argument':
      return visit(node.value)
    case 'DeclarationStatement':
      for (const { value } of node.args) visit(value)
      return
    case 'IfStatement':
      visit(node.condition)
      visitAll(node.consequent, visit)
      return Array.isArray(node.alternate) ? visitAll(node.alternate, visit) : visitIfAny(node.alternate, visit)
    case 'SwitchStatement':
      visitIfAny(node.expression, visit)
      visitAll(node.cases, visit)
      return visitAll(node.defaultCase ?? [], visit)
    case 'SwitchCase':
      visit(node.value)
      return visitAll(node.body, visit)
    case 'ForStatement':
      visit(node.start)
      visit(node.end)
      visitIfAny(node.step, visit)
      return visitAll(node.body, visit)
    case 'ForInStatement':
      visit(node.iterable)
      return visitAll(node.body, visit)
    case 'WhileStatement':
    case 'OnceStatement':
      visitIfAny(node.condition, visit)
      return visitAll(node.body, visit)
    case 'TypeDeclaration':
      return visitAll(node.fields, visit)
    case 'TypeField':
    case 'Parameter':
      return visitIfAny(node.defaultValue, visit)
    case 'FunctionDeclaration':
      visitAll(node.params, visit)
      return visitAll(node.body, visit)
    case 'ArrayExpression':
      return visitAll(node.elements, visit)
    case 'UnaryExpression':
      return visit(node.operand)
    case 'BinaryExpression':
    case 'ComparisonExpression':
    case 'LogicalExpression':
      visit(node.left)
      return visit(node.right)
    case 'ConditionalExpression':
      visit(node.condition)
      visit(node.consequent)
      return visit(node.alternate)
    case 'MemberExpression':
      return visit(node.object)
    case 'IndexExpression':
      visit(node.object)
      return visit(node.index)
    case 'FunctionCall':
      visit(node.callee)
      return visitAll(node.args, visit)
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

function visitAll(nodes: readonly PineNode[], visit: (node: PineNode) => void): void {
  for (const node of nodes) visit(node)
}

function visitIfAny(node: PineNode | undefined, visit: (node: PineNode) => void): void {
  if (node) visit(node)
}
