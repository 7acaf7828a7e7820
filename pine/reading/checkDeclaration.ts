import { DECLARATION_ARGUMENTS, TIMEFRAME_ARGUMENT } from '#pine/interpreter/declaration.ts'
import type { DeclarationStatement, Expression } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { closestTo } from './checkArguments.ts'
import type { Finding } from './findings.ts'

/** The positions in which people know the arguments from elsewhere. This engine takes only the first two so. */
const POSITIONS: Record<DeclarationStatement['kind'], readonly string[]> = {
  indicator: 'title shorttitle overlay format precision scale max_bars_back timeframe'.split(' '),
  strategy: (
    'title shorttitle overlay format precision scale pyramiding calc_on_order_fills calc_on_every_tick max_bars_back ' +
    'backtest_fill_limits_assumption default_qty_type default_qty_value initial_capital currency slippage ' +
    'commission_type commission_value process_orders_on_close close_entries_rule'
  ).split(' '),
}
const POSITIONAL_COUNT = 2

/** These change looks, or how many bars are read. */
const HARMLESS_ARGUMENTS = new Set(
  (
    'format precision scale max_bars_back calc_bars_count timeframe_gaps explicit_plot_zorder behind_chart ' +
    'linktoseries dynamic_requests risk_free_rate fill_orders_on_standard_ohlc'
  ).split(' '),
)

export function checkDeclaration({ kind, args }: DeclarationStatement): Finding[] {
  const positional = args.filter(({ name }) => name === '')
  const extra = positional.findIndex(({ value }, position) => {
    const name = POSITIONS[kind][position] ?? ''
    const isDefault = value.type === 'BooleanLiteral' && !value.value
    return position >= POSITIONAL_COUNT && !isDefault && !HARMLESS_ARGUMENTS.has(name)
  })
  const named = args.filter(({ name }) => name !== '')
  return [
    ...(extra < 0 ? [] : [extraArgument(kind, extra, positional[extra]!.value)]),
    ...named.flatMap(({ name, value }) => checkNamed(kind, name, value)),
  ]
}

function extraArgument(kind: DeclarationStatement['kind'], position: number, value: Expression): Finding {
  const { line, column } = value
  const name = POSITIONS[kind][position]
  return {
    code: 'extraArgument',
    line,
    column,
    params: { function: kind, position: String(position + 1) },
    ...(name && { suggestion: `${name} = ${textOf(value)}` }),
  }
}

function checkNamed(kind: DeclarationStatement['kind'], name: string, value: Expression): Finding[] {
  const { line, column } = value
  if (TIMEFRAME_ARGUMENT.test(name)) {
    const isGiven = value.type === 'StringLiteral' && value.value.trim() !== ''
    return isGiven ? [{ code: 'declaredTimeframe', line, column, isPossible: true }] : []
  }
  if (DECLARATION_ARGUMENTS.has(name) || HARMLESS_ARGUMENTS.has(name)) return []
  const suggestion = closestTo(name, [...DECLARATION_ARGUMENTS])
  const params = { function: kind, name }
  return [{ code: 'unknownArgument', line, column, params, ...(suggestion && { suggestion }) }]
}

function textOf(value: Expression): string {
  if (value.type === 'BooleanLiteral' || value.type === 'NumberLiteral') return String(value.value)
  return dottedNameOf(value) ?? '…'
}
