/*
 * Rebuilds script text from a syntax tree by recursion. `printSimpleSeriesExpression` chooses by
 * node type and passes the parts to `printWith`, directly or through `printCall`, and `printWith`
 * calls it again for each part. A part that cannot be printed gives undefined, which travels up
 * through every level, so a caller gets the whole text or nothing.
 */
import type { Expression, FunctionCall } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'

const PRINTABLE_SERIES = new Set('open high low close volume time hl2 hlc3 ohlc4 hlcc4'.split(' '))
const PRINTABLE_FUNCTIONS = new Set(
  'sma ema rma wma rsi atr stdev highest lowest change'.split(' ').map((name) => `ta.${name}`),
)

/**
 * Writes an expression back as script text, when it holds only prices, literals, arithmetic and a few `ta` functions.
 * Such a text means the same on any series of bars. Returns nothing for every other expression.
 */
export function printSimpleSeriesExpression(node: Expression): string | undefined {
  switch (node.type) {
    case 'Identifier':
      // A name off the list fails everything around it: `syminfo.mintick` gives undefined because
      // `syminfo` does.
      return PRINTABLE_SERIES.has(node.name) ? node.name : undefined
    case 'NumberLiteral':
    case 'BooleanLiteral':
      return String(node.value)
    case 'StringLiteral':
      return `"${node.value}"`
    case 'NaLiteral':
      return 'na'
    case 'FunctionCall':
      return printCall(node)
    case 'MemberExpression':
      return printWith([node.object], ([object]) => `${object}.${node.property}`)
    case 'BinaryExpression':
      // The added parentheses keep the tree's grouping whatever the precedence of the operators.
      // Those of the source are nodes of their own, so `(open + close) * 2` becomes `(((open +
      // close)) * 2)`.
      return printWith([node.left, node.right], ([left, right]) => `(${left} ${node.operator} ${right})`)
    case 'UnaryExpression':
      return printWith([node.operand], ([operand]) => `${node.operator === 'not' ? 'not ' : node.operator}${operand}`)
    case 'ConditionalExpression':
      return printWith([node.condition, node.consequent, node.alternate], ([a, b, c]) => `(${a} ? ${b} : ${c})`)
    case 'ParenExpression':
      return printWith([node.expression], ([inner]) => `(${inner})`)
    default:
      return undefined
  }
}

function printCall({ callee, args }: FunctionCall): string | undefined {
  const name = dottedNameOf(callee) ?? ''
  // Only values are printed below, so a named argument would lose its name and might land in
  // another position.
  if (!PRINTABLE_FUNCTIONS.has(name) || args.some((argument) => argument.name !== undefined)) return undefined
  const values = args.map((argument) => argument.value)
  return printWith(values, (texts) => `${name}(${texts.join(', ')})`)
}

function printWith(parts: Expression[], join: (texts: string[]) => string): string | undefined {
  const texts = parts.map(printSimpleSeriesExpression)
  // `every` holds for an empty list, so a call without arguments still prints, as `ta.change()`.
  return texts.every((text) => text !== undefined) ? join(texts) : undefined
}
