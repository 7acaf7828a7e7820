// Reads a script's `indicator(…)` or `strategy(…)`. A run computes the arguments; an editor only sees the literals.
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { CommissionType, DefaultQtyType, PineScriptMeta } from '#packages/core/scripts/PineScriptResult.ts'
import { DRAWING_LIMIT_ARGUMENTS, MAX_DRAWING_LIMITS, type DrawingLimits } from '#pine/limits.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import type { DeclarationStatement, Expression } from '#pine/syntax/PineAst.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'

/** By the argument's name, which is also given to the two positional ones. */
export type DeclarationArguments = ReadonlyMap<string, PineArgument>

/** A third positional value is ignored; it is not the overlay. */
const DECLARATION_POSITIONAL_NAMES = ['title', 'shorttitle']

const NUMBER_ARGUMENTS = [
  ['initial_capital', 'initialCapital'],
  ['slippage', 'slippage'],
  ['pyramiding', 'pyramiding'],
  ['default_qty_value', 'defaultQty'],
  ['default_qty_value', 'defaultQtyValue'],
  ['margin_long', 'marginLong'],
  ['margin_short', 'marginShort'],
  ['backtest_fill_limits_assumption', 'fillLimitsAssumptionTicks'],
] as const

/** Arguments that have no effect, with the one value at which that does not matter. */
const UNSUPPORTED_ARGUMENTS = new Map([
  ['currency', 'currency.NONE'],
  ['close_entries_rule', 'FIFO'],
])

/** Every argument that is read somewhere, or that a strategy's report names. */
export const DECLARATION_ARGUMENTS: ReadonlySet<string> = new Set([
  ...DECLARATION_POSITIONAL_NAMES,
  ...NUMBER_ARGUMENTS.map(([name]) => name),
  ...DRAWING_LIMIT_ARGUMENTS.keys(),
  ...UNSUPPORTED_ARGUMENTS.keys(),
  'overlay',
  'commission_type',
  'commission_value',
  'default_qty_type',
  'process_orders_on_close',
  'calc_on_every_tick',
  'calc_on_order_fills',
  'use_bar_magnifier',
])

/** The timeframe on which the script wants to be worked out. Older ones call it "resolution". */
export const TIMEFRAME_ARGUMENT = /^(?:timeframe|resolution)$/

/** These constants stand for the last part of their name. */
const STRATEGY_CONSTANT = /^strategy\.(?:(?:commission|direction|oca)\.)?(?=\w+$)/

/** Every argument is evaluated, in written order, also one that has no name. */
export function readDeclarationArguments(
  { args }: DeclarationStatement,
  evaluate: (value: Expression, name: string) => PineArgument,
): DeclarationArguments {
  let positionalCount = 0
  return new Map(
    args.map((arg) => {
      const name = arg.name || (DECLARATION_POSITIONAL_NAMES[positionalCount++] ?? '')
      return [name, evaluate(arg.value, name)]
    }),
  )
}

/** Writes the declaration into `meta`. An argument of the wrong type is ignored. */
export function applyDeclaration(meta: PineScriptMeta, node: DeclarationStatement, args: DeclarationArguments): void {
  const text = (name: string) => ofType(args.get(name), (value) => typeof value === 'string')
  const number = (name: string) => ofType(args.get(name), (value) => typeof value === 'number')
  const flag = (name: string) => ofType(args.get(name), (value) => typeof value === 'boolean')
  const set = <Key extends keyof PineScriptMeta>(key: Key, value: PineScriptMeta[Key] | undefined) => {
    if (value !== undefined) meta[key] = value
  }

  set('kind', node.kind)
  set('title', text('title'))
  set('shorttitle', text('shorttitle'))
  set('overlay', flag('overlay'))
  set('processOrdersOnClose', flag('process_orders_on_close'))
  for (const [name, key] of NUMBER_ARGUMENTS) set(key, number(name))

  const commission = number('commission_value')
  const quantityType = text('default_qty_type')
  set('commissionType', commissionTypeOf(text('commission_type') ?? ''))
  set('commission', commission !== undefined && meta.commissionType === 'percent' ? commission / 100 : commission)
  set('defaultQtyType', quantityType === undefined ? undefined : quantityTypeOf(quantityType))

  const unsupported = node.args.filter(isUnsupported).map(({ name }) => name)
  if (unsupported.length > 0) meta.unsupportedParams = [...new Set(unsupported)]
}

export function applyDrawingLimits(limits: DrawingLimits, args: DeclarationArguments): void {
  for (const [name, kind] of DRAWING_LIMIT_ARGUMENTS) {
    const wanted = args.get(name)
    if (isFiniteNumber(wanted)) limits[kind] = clamp(Math.floor(wanted), 1, MAX_DRAWING_LIMITS[kind])
  }
}

/** What an argument says without running anything. A name gives its own text; whatever must be computed, nothing. */
export function declarationLiteralValue(node: Expression): number | string | boolean | undefined {
  switch (node.type) {
    case 'NumberLiteral':
    case 'StringLiteral':
    case 'BooleanLiteral':
      return node.value
    case 'Identifier':
    case 'MemberExpression':
      return dottedNameOf(node)?.replace(STRATEGY_CONSTANT, '')
    case 'UnaryExpression': {
      const operand = declarationLiteralValue(node.operand)
      if (node.operator === '-' && typeof operand === 'number') return -operand
      return node.operator === 'not' && typeof operand === 'boolean' ? !operand : undefined
    }
    default:
      return undefined
  }
}

function ofType<Value extends PineArgument>(value: PineArgument, isWanted: (value: PineArgument) => value is Value) {
  return isWanted(value) ? value : undefined
}

function commissionTypeOf(text: string): CommissionType {
  return (['cash_per_contract', 'cash_per_order'] as const).find((type) => text.includes(type)) ?? 'percent'
}

function quantityTypeOf(text: string): DefaultQtyType {
  return text.includes('percent') ? 'percent_of_equity' : text.includes('cash') ? 'cash' : 'fixed'
}

function isUnsupported({ name, value }: DeclarationStatement['args'][number]): boolean {
  const given = UNSUPPORTED_ARGUMENTS.has(name) ? declarationLiteralValue(value) : undefined
  return given !== undefined && given !== UNSUPPORTED_ARGUMENTS.get(name)
}
