import type { Argument, Expression, FunctionCall, PineAst } from '#pine/syntax/PineAst.ts'
import { parseIfValid } from '#pine/syntax/PineParser.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

const INPUT_FUNCTION = /^input(\.\w+)?$/

type Constant = number | string | boolean

/** A call of `input` or of one of its kinds, such as `input.int`. */
export interface InputCall {
  functionName: string
  title: string
  node: FunctionCall
  defval: Argument | undefined
}

export interface ScriptInputs {
  program: PineAst
  /** In the order of the source. An input whose title is only known in a run is left out. */
  calls: InputCall[]
  /** The value of an expression made of literals, arithmetic and the script's own constants. */
  constantOf: (expression: Expression | undefined) => Constant | undefined
}

/** Reads a script's inputs from its syntax tree, without running it. Returns nothing when it can't be parsed. */
export function findInputCalls(source: string): ScriptInputs | undefined {
  const program = parseIfValid(source)
  if (!program) return undefined
  const constants = readConstants(program)
  const constantOf = (expression: Expression | undefined) => expression && evaluate(expression, constants)
  const calls: InputCall[] = []
  walk(program, (node) => {
    if (node.type !== 'FunctionCall') return
    const functionName = dottedNameOf(node.callee) ?? ''
    if (!INPUT_FUNCTION.test(functionName)) return
    const title = constantOf(argumentOf(node, 'title', 1)?.value)
    if (typeof title === 'string') calls.push({ functionName, title, node, defval: argumentOf(node, 'defval', 0) })
  })
  return { program, calls, constantOf }
}

/** The argument given under the name, or else the one at the position among those without a name. */
export function argumentOf({ args }: FunctionCall, name: string, position: number): Argument | undefined {
  return args.find((argument) => argument.name === name) ?? args.filter((argument) => !argument.name)[position]
}

/** The variables of the top level that have a constant value, and are never assigned another. */
function readConstants(program: PineAst): Map<string, Constant> {
  const reassigned = new Set<string>()
  walk(program, (node) => {
    if (node.type === 'Assignment') reassigned.add(node.name)
  })
  const constants = new Map<string, Constant>()
  for (const statement of program.body) {
    if (statement.type !== 'VariableDeclaration' || reassigned.has(statement.name)) continue
    const value = evaluate(statement.initializer, constants)
    if (value !== undefined) constants.set(statement.name, value)
  }
  return constants
}

function evaluate(expression: Expression, constants: ReadonlyMap<string, Constant>): Constant | undefined {
  switch (expression.type) {
    case 'NumberLiteral':
    case 'StringLiteral':
    case 'BooleanLiteral':
      return expression.value
    case 'Identifier':
      return constants.get(expression.name)
    case 'ParenExpression':
      return evaluate(expression.expression, constants)
    case 'UnaryExpression': {
      const operand = evaluate(expression.operand, constants)
      if (expression.operator === 'not') return typeof operand === 'boolean' ? !operand : undefined
      return typeof operand === 'number' ? (expression.operator === '-' ? -operand : operand) : undefined
    }
    case 'BinaryExpression': {
      const left = evaluate(expression.left, constants)
      const right = evaluate(expression.right, constants)
      if (typeof left !== 'number' || typeof right !== 'number') return undefined
      const results = { '+': left + right, '-': left - right, '*': left * right, '/': left / right, '%': left % right }
      return results[expression.operator]
    }
    default:
      return undefined
  }
}
