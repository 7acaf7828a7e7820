/*
 * Turns one syntax node into an Operand that gives the node's value when it is read. The switch
 * runs when a node is compiled, not when its value is read, so the choice by node type costs
 * nothing on later bars. Nested nodes go back through `scope.compile`, which keeps them in the
 * scope of the node around them. Literals and enum objects become fixed operands, a name leads to
 * its variable, and the other kinds go to their own compilers.
 */
import { computed, literal, read, stored, type Operand } from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { ArrayExpression, Expression, Identifier } from '#pine/syntax/PineAst.ts'
import { compileCall } from './compileCall.ts'
import { compileIndex, compileMember } from './members.ts'
import { compileBinary, compileComparison, compileConditional, compileLogical, compileUnary } from './operators.ts'

export function compileExpression(node: Expression, scope: Scope): Operand {
  switch (node.type) {
    case 'NumberLiteral':
    case 'StringLiteral':
    case 'BooleanLiteral':
    case 'ColorLiteral':
      return literal(node.value)
    case 'NaLiteral':
      return literal(null)
    case 'Identifier':
      return compileIdentifier(node, scope)
    case 'ParenExpression':
      return scope.compile(node.expression)
    case 'ArrayExpression':
      return compileTuple(node, scope)
    case 'UnaryExpression':
      return compileUnary(node, scope)
    case 'BinaryExpression':
      return compileBinary(node, scope)
    case 'ComparisonExpression':
      return compileComparison(node, scope)
    case 'LogicalExpression':
      return compileLogical(node, scope)
    case 'ConditionalExpression':
      return compileConditional(node, scope)
    case 'MemberExpression':
      return compileMember(node, scope)
    case 'IndexExpression':
      return compileIndex(node, scope)
    case 'FunctionCall':
      return compileCall(node, scope)
  }
}

function compileIdentifier({ name }: Identifier, scope: Scope): Operand {
  const enumObject = scope.module.enums.get(name)
  // A script variable hides an enum of the same name. The name is resolved once, here.
  return enumObject && !scope.isScriptVariable(name) ? literal(enumObject) : stored(scope.lookup(name))
}

function compileTuple(node: ArrayExpression, scope: Scope): Operand {
  const elements = node.elements.map((element) => scope.compile(element))
  const { budgets } = scope.run
  return computed(() => {
    // Each evaluation builds a new list, so `[a, b, c]` reserves three cells every time it is
    // read.
    budgets.reserveCollectionCells(elements.length, 'array literal')
    return elements.map(read)
  })
}
