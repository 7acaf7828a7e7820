// The `strategy.*` names of the script language. An order function doesn't trade: it records a command for the broker.
import {
  ALL_ENTRIES,
  type PineOrderCommand,
  type PineStrategyCommand,
} from '#packages/core/scripts/PineStrategyCommand.ts'
import type { ClosedTrade, StrategyRiskSettings } from '#packages/core/scripts/StrategyExecutionReport.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, constant, type CallSite, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineOptNum, pineStr } from '#pine/runtime/values/conversions.ts'
import type { PineArgument, PineValue } from '#pine/runtime/values/PineValue.ts'
import { computeTradeExcursion, openTradeProfit } from './account/PositionLedger.ts'
import { ACCOUNT_FIGURES, type OpenTrade, type StrategyRuntime } from './StrategyRuntime.ts'

/**
 * One string serves three uses: `builtin` takes its names, `orderFunction` finds `when` by its
 * length, and `noteDroppedArguments` reads from the "*" how many arguments may be positional.
 */
interface CommandArguments {
  /** As in `ParameterNames`, separated by blanks: those after the "*" can be given by name only. */
  params: string
  /** The order in which people know the arguments from elsewhere. It only names what is dropped. */
  brindleCovePositional?: string
}

/**
 * The index of a name matters, not just its presence. In `strategy.entry("L", strategy.long, 1,
 * 100)` the fourth argument lies past the "*" of `entry`, and index 3 here names it, so it is
 * noted as `strategy.entry(#4(limit))`.
 */
const ORDER_POSITIONS = 'id direction qty limit stop oca_name oca_type comment alert_message disable_alert'

/**
 * The order of the names in `params`, without the "*", is the order in which the build functions
 * below take their arguments apart. Moving a name here means moving it there too, and `when` must
 * stay last for the order functions. A "|" separates spellings of the same argument.
 */
const STRATEGY_COMMAND_ARGUMENTS = {
  entry: {
    params: 'id direction|long qty * limit stop oca_name oca_type when',
    brindleCovePositional: ORDER_POSITIONS,
  },
  order: { params: 'id direction|long qty * limit stop when', brindleCovePositional: ORDER_POSITIONS },
  exit: {
    params:
      'id from_entry * qty qty_percent profit_pct|profitPct loss_pct|lossPct profit loss limit stop trail_price ' +
      'trail_points|trailPoints trail_offset|trailOffset when',
    brindleCovePositional:
      'id from_entry qty qty_percent profit limit loss stop trail_price trail_points trail_offset oca_name comment ' +
      'comment_profit comment_loss comment_trailing alert_message alert_profit alert_loss alert_trailing disable_alert',
  },
  exit_pct: { params: 'from_entry|fromEntry * qty qty_percent|qtyPercent profit_pct|profitPct loss_pct|lossPct when' },
  close: {
    params: 'id * immediately when',
    brindleCovePositional: 'id comment qty qty_percent alert_message immediately disable_alert',
  },
  close_all: { params: '* immediately when', brindleCovePositional: 'comment alert_message immediately disable_alert' },
  cancel: { params: 'id * when' },
  cancel_all: { params: '* when' },
  'risk.max_drawdown': { params: 'value type *', brindleCovePositional: 'value type alert_message' },
  'risk.max_intraday_loss': { params: 'value type *', brindleCovePositional: 'value type alert_message' },
  'risk.max_position_size': { params: 'value *' },
  'risk.allow_entry_in': { params: 'value *' },
} satisfies Record<string, CommandArguments>

/**
 * The table is checked with `satisfies` instead of being given a type, so its keys stay literal
 * and a misspelt function name fails to compile.
 */
type FunctionName = keyof typeof STRATEGY_COMMAND_ARGUMENTS
/**
 * The condition holds for every type and is there to make the type distribute over the union. A
 * plain `Omit` on `PineStrategyCommand` would keep just the fields that all the commands share.
 */
type Unplaced<Command> = Command extends unknown ? Omit<Command, 'barIndex' | 'callSite'> : never
type CommandBody = Unplaced<PineStrategyCommand>

/** Comments and alert texts change no trade, so nobody needs to be told that they are dropped. */
const IGNORED_ARGUMENT = /^(?:comment(?:_\w+)?|alert_\w+|disable_alert)$/

/** Each of these stands for the last part of its name. */
const TEXT_CONSTANTS = [
  'percent_of_equity',
  'fixed',
  'cash',
  ...['long', 'short', 'all'].map((member) => `direction.${member}`),
  ...['cancel', 'reduce', 'none'].map((member) => `oca.${member}`),
  ...['percent', 'cash_per_contract', 'cash_per_order'].map((member) => `commission.${member}`),
]

/**
 * The left side is what a script writes after `strategy.closedtrades.`, the right side the field
 * of the report's trade. The key type makes the compiler refuse a field that `ClosedTrade` doesn't
 * have.
 */
const CLOSED_TRADE_FIELDS: Record<string, keyof ClosedTrade> = {
  entry_price: 'entryPrice',
  exit_price: 'exitPrice',
  entry_bar_index: 'entryBar',
  exit_bar_index: 'exitBar',
  entry_time: 'entryTime',
  exit_time: 'exitTime',
  profit: 'pnl',
  size: 'qty',
  commission: 'commission',
  max_drawdown: 'maxDrawdown',
  max_runup: 'maxRunup',
}

interface OpenTradeField {
  ofTrade: (trade: OpenTrade, account: StrategyRuntime) => PineValue
  /** For a call without a trade number. Where this is absent, such a call means the oldest trade. */
  ofPosition?: (account: StrategyRuntime) => number
  /** When there is no such trade; na unless given. */
  none?: number
}

/**
 * Where `ofPosition` is given, the call without a number speaks of the whole position. If a
 * position of 3 consists of trades of 1 and 2, `strategy.opentrades.size()` gives 3 and
 * `strategy.opentrades.size(0)` gives 1.
 */
const OPEN_TRADE_FIELDS: Record<string, OpenTradeField> = {
  entry_price: { ofTrade: (trade) => trade.entryPrice, ofPosition: (account) => account._openEntryPrice },
  entry_bar_index: { ofTrade: (trade) => trade.entryBar, ofPosition: (account) => account._openEntryBar },
  size: { ofTrade: (trade) => trade.qty, ofPosition: (account) => Math.abs(account.position_size), none: 0 },
  profit: { ofTrade: openTradeProfit, ofPosition: (account) => account.openprofit, none: 0 },
  entry_time: { ofTrade: (trade) => trade.entryTime },
  entry_id: { ofTrade: (trade) => trade.entryId },
  commission: { ofTrade: (trade) => trade.commission },
  max_runup: { ofTrade: (trade, { pointValue }) => computeTradeExcursion(trade, trade.qty, pointValue).runup },
  max_drawdown: { ofTrade: (trade, { pointValue }) => computeTradeExcursion(trade, trade.qty, pointValue).drawdown },
}

export function registerStrategyFunctions(): PineBuiltinTable {
  const members: [string, PineBuiltin][] = [
    ...orderFunctions(),
    ...riskFunctions(),
    ...accountValues(),
    ['long', constant(1)],
    ['short', constant(-1)],
    ...TEXT_CONSTANTS.map((name): [string, PineBuiltin] => [name, constant(name.split('.').at(-1)!)]),
  ]
  // The names are flat keys with dots in them, so `strategy.opentrades` and
  // `strategy.opentrades.size` can both exist. Should two members share a name, the later one
  // wins.
  return Object.fromEntries(members.map(([name, member]) => [`strategy.${name}`, member]))
}

function orderFunctions(): [string, PineBuiltin][] {
  return [
    orderFunction('entry', ([id, direction, qty, limit, stop, ocaName, ocaType], run) => {
      // The text of this object is the key by which a repeated entry is recognised. The same id
      // with quantity 2 instead of 1 is thus another entry, while two call sites with equal
      // arguments count as one, because `orderFunction` adds the bar and the call site only
      // afterwards.
      const entry = {
        ...orderCommand('entry', id, direction, { qty, price: limit, stop }),
        ...(ocaName !== undefined && ocaName !== null && { ocaName: pineStr(ocaName) }),
        ...ocaTypeOf(ocaType),
      }
      // A loop, or a bar that is executed again, places the same entry only once.
      return run.events.markEntryEmitted(JSON.stringify(entry)) ? entry : undefined
    }),
    orderFunction('order', ([id, direction, qty, price, stop]) =>
      orderCommand('order', id, direction, { qty, price, stop }),
    ),
    orderFunction('exit', ([id, fromId, qty, qtyPercent, profitPct, lossPct, ...levels]) => {
      // The rest array also ends with the value of `when`, which is left unread here because
      // `orderFunction` has already tested it.
      const [profit, loss, limitPrice, stopPrice, trailPrice, trailPoints, trailOffset] = levels
      const fields = { qty, qtyPercent, profitPct, lossPct, profit, loss, limitPrice, stopPrice }
      const numbers = givenNumbers({ ...fields, trailPrice, trailPoints, trailOffset })
      return { kind: 'exit', id: pineStr(id ?? ''), fromId: entryIdOf(fromId), ...numbers }
    }),
    orderFunction('exit_pct', ([fromId, qty, qtyPercent, profitPct, lossPct]) => {
      // The command is of the same kind as that of `strategy.exit` but has no id; the normalizer
      // fills one in.
      return { kind: 'exit', fromId: entryIdOf(fromId), ...givenNumbers({ qty, qtyPercent, profitPct, lossPct }) }
    }),
    orderFunction('close', ([id, now]) => ({ kind: 'close', id: entryIdOf(id), immediately: toStrategyBool(now) })),
    orderFunction('close_all', ([now]) => ({ kind: 'close', id: ALL_ENTRIES, immediately: toStrategyBool(now) })),
    orderFunction('cancel', ([id]) => ({ kind: 'cancel', id: entryIdOf(id) })),
    orderFunction('cancel_all', () => ({ kind: 'cancel', id: ALL_ENTRIES })),
  ]
}

function riskFunctions(): [string, PineBuiltin][] {
  // A missing type means a percentage, and any text other than "percent_of_equity" means cash.
  // `strategy.risk.max_drawdown(20)` sets `maxDrawdownPct` to 20, and with `strategy.cash` it sets
  // `maxDrawdownCash`. The two are separate fields, so setting one leaves the other as it was.
  const isPercent = (type: PineArgument) => pineStr(type ?? 'percent_of_equity') === 'percent_of_equity'
  return [
    riskFunction('risk.max_drawdown', (settings, value, type) => {
      settings[isPercent(type) ? 'maxDrawdownPct' : 'maxDrawdownCash'] = pineOptNum(value)
    }),
    riskFunction('risk.max_intraday_loss', (settings, value, type) => {
      settings[isPercent(type) ? 'maxIntradayLossPct' : 'maxIntradayLossCash'] = pineOptNum(value)
    }),
    riskFunction('risk.max_position_size', (settings, value) => (settings.maxPositionSize = pineOptNum(value))),
    riskFunction('risk.allow_entry_in', (settings, value) => {
      // A missing value lifts the restriction. A value that is none of the three texts leaves the
      // earlier setting in force.
      const direction = value ?? 'all'
      if (direction === 'long' || direction === 'short' || direction === 'all') settings.allowedDirection = direction
    }),
  ]
}

function accountValues(): [string, PineBuiltin][] {
  // The runtime is looked up in the innermost function, at each evaluation, so a script sees the
  // account as it is at that moment. A run without a strategy runtime reads 0.
  const value = (read: (account: StrategyRuntime) => number) =>
    builtin(
      [],
      ({ run }) =>
        () =>
          run.strategyRuntime ? read(run.strategyRuntime) : 0,
    )
  // While the position is flat there is no average price, and the script gets null instead of a 0
  // that it could take for a price.
  const averagePrice = builtin(
    [],
    ({ run }) =>
      () =>
        run.strategyRuntime?.position_size ? run.strategyRuntime.position_avg_price : null,
  )
  const closedTradeValue = (field: keyof ClosedTrade) =>
    builtin(
      ['trade_num'],
      ({ run }) =>
        (number) =>
          run.strategyRuntime?._closedTradesList[tradeIndexOf(number)]?.[field],
    )

  return Object.entries({
    ...Object.fromEntries(ACCOUNT_FIGURES.map((figure) => [figure, value((account) => account[figure])])),
    position_avg_price: averagePrice,
    opentrades: value((account) => account._openTradesList.length),
    ...prefixed('opentrades', OPEN_TRADE_FIELDS, openTradeValue),
    ...prefixed('closedtrades', CLOSED_TRADE_FIELDS, closedTradeValue),
  })
}

function openTradeValue({ ofTrade, ofPosition, none }: OpenTradeField): PineBuiltin {
  return builtin(['trade_num'], ({ run }) => (number) => {
    const account = run.strategyRuntime
    const trade = account?._openTradesList[tradeIndexOf(number)]
    // This test comes before `ofPosition`, so the figures of the whole position are read only
    // while the trade looked up exists. Without a number that is the first in the list.
    if (!account || !trade) return none
    return number === undefined && ofPosition ? ofPosition(account) : ofTrade(trade, account)
  })
}

function prefixed<Field>(prefix: string, fields: Record<string, Field>, toBuiltin: (field: Field) => PineBuiltin) {
  return Object.fromEntries(Object.entries(fields).map(([name, field]) => [`${prefix}.${name}`, toBuiltin(field)]))
}

/** The last parameter of every order function is `when`. */
function orderFunction(
  name: FunctionName,
  build: (args: PineArgument[], run: PineRun) => CommandBody | undefined,
): [string, PineBuiltin] {
  const params = STRATEGY_COMMAND_ARGUMENTS[name].params.split(' ')
  // Two is taken off for the "*", which is no argument, and for counting from 0. For "id * when"
  // the three parts give position 1.
  const whenPosition = params.length - 2
  const bind: PineBuiltin['bind'] = ({ run, callSite }) => {
    // Dropped arguments depend on how the call is written, not on its values, so they are noted on
    // binding and not at each execution.
    noteDroppedArguments(name, run, callSite)
    const site = { line: callSite.line, column: callSite.col }
    return (...args) => {
      const when = args[whenPosition]
      // A `when` that is left out lets the command through, whereas one that is na or false stops
      // it. `build` must not run in that case, because for an entry it would mark the key as
      // emitted and hold back a later call whose condition is true.
      const command = (when === undefined || when) && build(args, run)
      if (command) run.events.addStrategyCommand({ ...command, barIndex: run.barIndex, callSite: site })
    }
  }
  return [name, builtin(params, bind)]
}

function riskFunction(
  name: FunctionName,
  write: (settings: StrategyRiskSettings, value: PineArgument, type: PineArgument) => unknown,
): [string, PineBuiltin] {
  const bind: PineBuiltin['bind'] = ({ run, callSite }) => {
    noteDroppedArguments(name, run, callSite)
    return (value, type) => {
      // Settings are written straight to the run and are no commands, so a later call overwrites
      // an earlier one. A run without risk settings ignores the call.
      if (run.riskSettings) write(run.riskSettings, value, type)
    }
  }
  return [name, builtin(STRATEGY_COMMAND_ARGUMENTS[name].params.split(' '), bind)]
}

/** `strategy.close("L", qty_percent = 50)` sells everything, and people must learn of that. */
function noteDroppedArguments(name: FunctionName, { meta }: PineRun, { positionalCount, names }: CallSite): void {
  const { params, brindleCovePositional = '' }: CommandArguments = STRATEGY_COMMAND_ARGUMENTS[name]
  const labels = names.filter((given) => !params.split(/[ |]/).includes(given) && !IGNORED_ARGUMENT.test(given))
  // The index of the "*" equals the number of arguments that may be positional, so the loop visits
  // just the surplus. For `strategy.close("L", "bye", 5)` it starts at 1, skips the comment, and
  // adds "#3(qty)".
  for (let position = params.split(' ').indexOf('*'); position < positionalCount; position++) {
    const meant = brindleCovePositional.split(' ')[position] ?? ''
    if (!IGNORED_ARGUMENT.test(meant)) labels.push(`#${position + 1}${meant && `(${meant})`}`)
  }
  if (labels.length === 0) return
  const dropped = labels.map((label) => `strategy.${name}(${label})`)
  // The set keeps a call that is written several times in a script from being listed more than
  // once.
  meta.unsupportedParams = [...new Set([...(meta.unsupportedParams ?? []), ...dropped])]
}

function orderCommand(
  kind: PineOrderCommand['kind'],
  id: PineArgument,
  direction: PineArgument,
  numbers: Record<'qty' | 'price' | 'stop', PineArgument>,
): Unplaced<PineOrderCommand> {
  // A command without an id is named after its kind, so entries without ids all share the id
  // "entry".
  return { kind, id: pineStr(id ?? kind), direction: normalizeStrategyDirection(direction), ...givenNumbers(numbers) }
}

function givenNumbers<Field extends string>(values: Record<Field, PineArgument>): Partial<Record<Field, number>> {
  const numbers: Partial<Record<Field, number>> = {}
  for (const field in values) {
    // Fields without a number are left out entirely, while 0 is kept. The normalizer relies on
    // this, as it tells a market order from a limit or stop order by which prices are undefined.
    const number = pineOptNum(values[field])
    if (number !== undefined) numbers[field] = number
  }
  return numbers
}

function entryIdOf(value: PineArgument): string {
  // A missing id addresses all entries, so `strategy.exit` without `from_entry` covers the whole
  // position. `OrderNormalizer` turns this marker into an undefined entry id.
  return pineStr(value ?? '') || ALL_ENTRIES
}

function ocaTypeOf(value: PineArgument): Pick<PineOrderCommand, 'ocaType'> {
  // Both the bare text and the full name are understood. Anything else leaves the type out, and a
  // fill of such an order then cancels nothing in its group, even if it has an `ocaName`.
  const ocaType = (['cancel', 'reduce', 'none'] as const).find(
    (type) => value === type || value === `strategy.oca.${type}`,
  )
  return ocaType ? { ocaType } : {}
}

/** In older scripts the argument is called `long`, and `false` means a short. */
function normalizeStrategyDirection(value: PineArgument): PineOrderCommand['direction'] {
  // Both `strategy.short`, which is -1, and `strategy.direction.short`, which is "short", arrive
  // here. Whatever isn't listed counts as long, a missing direction included.
  return value === 'short' || value === -1 || value === '-1' || value === false ? 'short' : 'long'
}

function toStrategyBool(value: PineArgument): boolean {
  // The text "false" would be true in JavaScript and is excluded by name. The test for objects
  // makes null and arrays false.
  return typeof value !== 'object' && Boolean(value) && value !== 'false'
}

function tradeIndexOf(value: PineArgument): number {
  // A missing or null number means index 0, and 1.9 means 1. An object gives NaN, which finds no
  // trade in the list, just as a negative number or one past the end does.
  return typeof value === 'object' && value !== null ? NaN : Math.floor(Number(value ?? 0))
}
