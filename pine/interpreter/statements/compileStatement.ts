/*
 * Turns one statement of the syntax tree into a function that runs it. The choice by node type is
 * made once, when the statement is compiled, so running it again doesn't look at the type.
 * Compiling also declares and looks up names in the scope, so statements have to be compiled in
 * source order.
 */
import type { Execute } from '#pine/interpreter/Operand.ts'
import type { Scope } from '#pine/interpreter/Scope.ts'
import type { Expression, Statement } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import {
  compileAssignment,
  compileDeclaration,
  compileMemberAssignment,
  compileSwitchDeclaration,
} from './assignments.ts'
import { compileIf, compileOnce, compileSwitch, doNothing } from './blocks.ts'
import { compileFor, compileForIn, compileSignal, compileWhile } from './loops.ts'

/**
 * Anchored at both ends, so `line.new` matches but `myline.new` and `line.new.x` don't.
 */
const DRAWING_CONSTRUCTOR = /^(?:line|label|box|table|linefill|polyline)\.new$/

export function compileStatement(node: Statement, scope: Scope): Execute {
  switch (node.type) {
    case 'ExpressionStatement':
      // The skipped call isn't even compiled, so its arguments aren't evaluated either. `x =
      // line.new(…)` is a declaration and still runs.
      return scope.isSilent && isDrawing(node.expression) ? doNothing : scope.compile(node.expression).evaluate
    case 'VariableDeclaration':
      return compileDeclaration(node, scope)
    case 'Assignment':
      return compileAssignment(node, scope)
    case 'MemberAssignment':
      return compileMemberAssignment(node, scope)
    case 'IfStatement':
      return compileIf(node, scope)
    case 'SwitchStatement':
      return node.assignTo === undefined
        ? compileSwitch(node, scope)
        : compileSwitchDeclaration(node, node.assignTo, scope)
    case 'OnceStatement':
      return compileOnce(node, scope)
    case 'ForStatement':
      return compileFor(node, scope)
    case 'ForInStatement':
      return compileForIn(node, scope)
    case 'WhileStatement':
      return compileWhile(node, scope)
    case 'BreakStatement':
    case 'ContinueStatement':
      // Whether a loop surrounds the statement is settled while compiling: inside one it returns
      // its signal, elsewhere it throws when run.
      return compileSignal(node, scope)
    // These count only at the top level, where they are read before the first bar.
    case 'DeclarationStatement':
    case 'FunctionDeclaration':
    case 'TypeDeclaration':
    case 'EnumDeclaration':
    case 'ImportStatement':
      return doNothing
  }
}

/** A drawing that nobody keeps. A library may need those that it keeps in variables. */
function isDrawing(expression: Expression): boolean {
  return expression.type === 'FunctionCall' && DRAWING_CONSTRUCTOR.test(dottedNameOf(expression.callee) ?? '')
}
