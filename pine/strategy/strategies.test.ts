// Strategy scripts on hand-made bars. Every expected fill was worked out from the bars, not taken from a run.
import { describe, expect, test } from 'vitest'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import type { StrategyRunConfig } from './StrategyRunConfig.ts'

/**
 * One script on a few bars, with everything it should do. `run` turns the texts into source and
 * bars, and `check` compares the complete lists of fills and refusals, so a fill too many fails a
 * case just as a missing one does.
 */
interface Case {
  name: string
  /** Arguments of the declaration. */
  declare?: string
  /** "2: a; b" runs a and b on bar 2, and "*: a" runs a on every bar. Order functions go without "strategy.". */
  script: string[]
  /** "open/high/low/close", or one price for all four. */
  bars: string
  /** Between bars; a day unless given. */
  stepMs?: number
  /**
   * Laid over a tick size of 0.01, so a case names only what differs from that.
   */
  config?: StrategyRunConfig
  /**
   * A `strategyConfig` in here would be lost, because `run` sets its own after spreading these.
   * Settings of the strategy belong in `config`.
   */
  options?: PineExecuteOptions
  /** "<bar> <+ buys, - sells><quantity> @<price> <exit kind>" */
  fills: string[]
  /**
   * "<bar> <reason>", in the order of the report. Left out, it means that the case expects no
   * refusal, not that refusals go unchecked.
   */
  refusals?: string[]
}

/**
 * Builds the source, runs it and returns the whole result with the strategy's report beside it.
 * The tables reach it through `check`; tests that look at logs, plots, alerts or single trades
 * call it directly.
 */
function run({ declare, script, bars, stepMs = DAY_MS, config, options }: Omit<Case, 'name' | 'fills'>) {
  // Blocks keep the order of the lines. Where two of them run on the same bar, the calls of the
  // upper one come first.
  const blocks = script.map((line) => {
    // The bar is everything before the first space, without its colon. A line that lacks this
    // prefix doesn't match, and the destructuring throws.
    const [, bar, statements] = /^(\S+): (.*)/.exec(line)!
    // The prefix goes only where a statement begins, so arguments such as `strategy.cash` stay as
    // written and `plot(` is left alone. It has to be added before the split, which removes the ";
    // " it looks for. No text within a statement may therefore contain "; ".
    const calls = statements!.replace(/(^|; )(?=entry|order|exit|close|cancel|risk)/g, '$1strategy.').split('; ')
    // '0: close("L")' becomes `if bar_index == 0` with `strategy.close("L")` indented by four
    // spaces below it, and "*" becomes `if true`.
    return [`if ${bar === '*' ? 'true' : `bar_index == ${bar}`}`, ...calls].join('\n    ')
  })
  // `long` and `short` are variables of the script, which lets the cases write the direction as a
  // bare word.
  const source = [
    `strategy("Test"${declare ? `, ${declare}` : ''})`,
    'long = "long"',
    'short = "short"',
    ...blocks,
  ].join('\n')
  // With ticks of 0.01, distances in the cases are easy to convert: `slippage = 2` is 0.02, and
  // `loss = 30` is 0.30.
  const result = testEngine.execute(source, columnsOf(bars, stepMs), {
    ...options,
    strategyConfig: { tickSize: 0.01, ...config },
  })
  // Checked before the report is touched, so a script with a mistake fails with its own messages
  // and not with a puzzling list of fills.
  expect(result.errors).toEqual([])
  return { ...result, report: result.strategyRuntimeOutput! }
}

/**
 * Reads bars from text, the first at time 0 and the others `stepMs` apart. The case with sub-bars
 * uses it for those too.
 */
function columnsOf(bars: string, stepMs = DAY_MS) {
  return toBarColumns(
    bars.split(' ').map((text, index) => {
      // Whatever is missing takes the open: "10" is a bar that stands still at 10, and "10/12" has
      // its low and close at 10.
      const [open = 0, high = open, low = open, close = open] = text.split('/').map(Number)
      return { time: index * stepMs, open, high, low, close, volume: 1 }
    }),
  )
}

/**
 * Writes the report in the short form of the cases. Both lists are compared in order, so the
 * sequence of fills within one bar is tested as well.
 */
function check(example: Case): void {
  const { fills, rejections } = run(example).report
  // Prices and quantities are compared as printed. A remainder from binary arithmetic, such as
  // 10.420000000000002 for 10.42, would fail the case. A fill without an exit kind loses its
  // trailing space to `trim`.
  expect({
    fills: fills.map(({ barIndex, direction, qty, price, exitKind = '' }) =>
      `${barIndex} ${direction === 'long' ? '+' : '-'}${qty} @${price} ${exitKind}`.trim(),
    ),
    refusals: rejections.map(({ barIndex, reason }) => `${barIndex} ${reason}`),
  }).toEqual({ fills: example.fills, refusals: example.refusals ?? [] })
}

// Unless a case says otherwise, an order issued on bar 0 can fill from the open of bar 1. The fill
// of a reversal shows only what it opens: in the case that nets, the short of 5 is 2 after N, and
// the entry of 3 buys 5 but is listed as +3. The close that follows sells 3.
describe('orders', () => {
  // Some of the sums: two ticks of assumption put the limit of 10 out of reach until the price
  // trades at 9.98, so a low of 9.99 isn't enough. In the reduce group, A's fill of 3 leaves 2 of
  // B's 5. The percentage takes 1000 of 10,000, doubled by a margin of 50 %, which buys 40 at 50.
  // With pyramiding of 2, C is tried while A and B are both open and is refused; A's sale then
  // makes room for D.
  test.each<Case>([
    {
      name: 'a market order fills at the next open, with slippage',
      declare: 'slippage = 2',
      script: ['0: entry("L", long)'],
      bars: '10 10.4/11/10/11',
      fills: ['1 +1 @10.42'],
    },
    {
      name: 'in older scripts `long = false` is a short',
      script: ['0: entry("S", false); order("T", long = false, qty = 2)'],
      bars: '10 10',
      fills: ['1 -1 @10', '1 -2 @10'],
    },
    {
      name: 'a gap gives a limit the better price and a stop the worse',
      script: ['0: order("A", long, limit = 10); order("B", short, stop = 9.95)'],
      bars: '11 9.9',
      fills: ['1 +1 @9.9', '1 -1 @9.9'],
    },
    {
      name: 'a limit must be traded through, and fills at the limit',
      declare: 'backtest_fill_limits_assumption = 2',
      script: ['0: entry("L", long, limit = 10)'],
      bars: '11 11/11/9.99/11 11/11/9.98/11',
      fills: ['2 +1 @10'],
    },
    {
      name: 'a stop-limit waits for its limit after its stop',
      script: ['0: entry("L", long, stop = 10, limit = 9.8)'],
      bars: '9.9 9.9/9.95/9.7/9.9 9.9/10.1/9.85/10 9.9/9.9/9.6/9.7',
      fills: ['3 +1 @9.8'],
    },
    {
      name: 'an order issued anew replaces the waiting one',
      script: ['0: entry("L", long, limit = 9)', '1: entry("L", long, limit = 8)'],
      bars: '10 10 10/10/7/7',
      fills: ['2 +1 @8'],
    },
    {
      name: 'a cancel reaches only the commands before it',
      script: ['0: entry("A", long); cancel_all(); entry("B", long, 2)'],
      bars: '10 10',
      fills: ['1 +2 @10'],
    },
    {
      name: 'an entry reverses, an order nets',
      script: ['0: entry("S", short, 5)', '1: order("N", long, 3)', '2: entry("L", long, 3)', '3: close_all()'],
      bars: '50 50 48 47 49',
      fills: ['1 -5 @50', '2 +3 @48', '3 +3 @47', '4 -3 @49 signal'],
    },
    {
      name: 'pyramiding counts the entries that are still open',
      declare: 'pyramiding = 2',
      script: ['0: entry("A", long)', '1: entry("B", long)', '2: entry("C", long); close("A")', '3: entry("D", long)'],
      bars: '10 10 10 10 10',
      fills: ['1 +1 @10', '2 +1 @10', '3 -1 @10 signal', '4 +1 @10'],
      refusals: ['3 pyramiding_limit'],
    },
    {
      name: 'a group of the type reduce',
      declare: 'pyramiding = 2',
      script: [
        '0: entry("A", long, 3, stop = 11, oca_name = "g", oca_type = strategy.oca.reduce); entry("B", long, 5, stop = 12, oca_name = "g")',
      ],
      bars: '10 10/13/10/13',
      fills: ['1 +3 @11', '1 +2 @12'],
    },
    {
      name: 'a fill at the close cancels the waiting orders of its group',
      declare: 'process_orders_on_close = true',
      script: [
        '0: entry("S", short, stop = 9, oca_name = "g", oca_type = strategy.oca.cancel)',
        '1: entry("L", long, oca_name = "g", oca_type = strategy.oca.cancel)',
      ],
      bars: '10 10 8',
      fills: ['1 +1 @10'],
    },
    {
      name: 'every order function heeds when',
      script: [
        '0: entry("L", long, when = true)',
        '*: close("L", when = false); close_all(when = na); order("O", long, when = 0); exit("X", stop = 20, when = false); cancel("L", when = false); cancel_all(when = false)',
      ],
      bars: '10 10 10',
      fills: ['1 +1 @10'],
    },
    {
      name: 'closing at once, and closing nothing',
      script: ['0: close("L"); entry("L", long)', '1: close("L", immediately = true)'],
      bars: '10 10/12/10/11',
      fills: ['1 +1 @10', '1 -1 @11 signal'],
      refusals: ['0 no_position'],
    },
    {
      name: 'under long only a short entry closes and opens nothing',
      config: { allowedEntryDirection: 'long_only' },
      script: ['0: entry("S", short)', '1: entry("L", long, 4)', '2: entry("S", short)', '3: close("S")'],
      bars: '10 10 10 12 12',
      fills: ['2 +4 @10', '3 -4 @12 signal'],
      refusals: ['0 risk_direction_blocked'],
    },
    {
      name: 'quantities that are none',
      script: ['0: order("A", long, -5); order("B", long, 0); order("C", long, 1e300); order("D", long, na)'],
      bars: '10 10',
      fills: ['1 +1 @10'],
      refusals: ['0 qty_below_lot', '0 qty_below_lot', '0 risk_position_size'],
    },
    {
      name: 'a percentage of a computed capital, with leverage',
      declare:
        'initial_capital = 10 * 1000, default_qty_type = strategy.percent_of_equity, default_qty_value = 10, margin_long = 50',
      script: ['0: entry("L", long)'],
      bars: '50 50',
      fills: ['1 +40 @50'],
    },
  ])('$name', check)
})

// The path goes from the open to the nearer extreme, then to the other, then to the close. In
// 10/11.2/8/10 the high is 1.2 away and the low 2, so the limit of 11 is reached before the stop
// of 9. In 10/11.5/8.5/10 both are 1.5 away, the low comes first and the stop fills.
describe('brackets', () => {
  // Fills at the open of bar 1. A bracket issued on bar 0 therefore waits with it, and takes part
  // in bar 1 from that fill on. Ten units keep shares of 50 % and 30 % whole.
  const buy = '0: entry("L", long, 10)'
  // Trailing: a high of 10.3 less five ticks puts the stop at 10.25, where a mark begun anew at
  // the close of 10.28 would put it at 10.23. Shares: 30 % of the 10 bought is 3 for each bracket,
  // and after 20 more are bought the next share is 6. A loss of 500 ticks counts from the new
  // entry at 90 and gives 85; counted from the old one at 100 it would give 95, and the position
  // would be closed at its own open.
  test.each<Case>([
    {
      name: 'the nearer extreme comes first, and stops slip but limits do not',
      declare: 'slippage = 1',
      script: [
        `${buy}; exit("X", "L", limit = 11, stop = 9)`,
        '1: entry("L", long, 10, stop = 12); exit("X", "L", stop = 9)',
      ],
      bars: '10 10/11.2/8/10 10/12/10/12 12/12/8/8',
      fills: ['1 +10 @10.01', '1 -10 @11 take_profit', '2 +10 @12.01', '3 -10 @8.99 stop_loss'],
    },
    {
      name: 'at equal distances the low comes first',
      script: [buy, '*: exit("X", "L", limit = 11, stop = 9)'],
      bars: '10 10/11.5/8.5/10',
      fills: ['1 +10 @10', '1 -10 @9 stop_loss'],
    },
    {
      name: 'a stop that the low only touches',
      script: [buy, '*: exit("X", loss = 30)'],
      bars: '10 10.1 10/10/9.8/10',
      fills: ['1 +10 @10.1', '2 -10 @9.8 stop_loss'],
    },
    {
      name: 'a trailing stop keeps its mark when issued anew',
      script: [buy, '*: exit("X", trail_points = 10, trail_offset = 5)'],
      bars: '10 10/10.3/10/10.28 10.28/10.28/9.6/9.8',
      fills: ['1 +10 @10', '2 -10 @10.25 trailing_stop'],
    },
    {
      name: 'the stop is reached before the entry below it',
      script: [buy, '1: entry("S", short, 10, stop = 92); exit("X", "L", stop = 98)'],
      bars: '100 100 100/100/90/90',
      fills: ['1 +10 @100', '2 -10 @98 stop_loss', '2 -10 @92'],
    },
    {
      name: 'a new position is not closed at the levels of the old one',
      script: [buy, '1: close("L"); entry("L", long, 10); exit("X", "L", loss = 500)'],
      bars: '100 100 90/90/84/84',
      fills: ['1 +10 @100', '2 -10 @90 signal', '2 +10 @90', '2 -10 @85 stop_loss'],
    },
    {
      name: 'a trailing stop starts anew with the next trade',
      script: [buy, '*: exit("X", "L", trail_points = 100, trail_offset = 100)', '2: close("L"); entry("L", long, 10)'],
      bars: '100 100/103/100/103 103 101.5',
      fills: ['1 +10 @100', '3 -10 @101.5 signal', '3 +10 @101.5'],
    },
    {
      name: 'a trailing stop follows no high from before its entry',
      script: ['0: entry("L", long, 10, limit = 95); exit("X", "L", trail_points = 100, trail_offset = 100)'],
      bars: '100 100/104/94/94',
      fills: ['1 +10 @95'],
    },
    {
      name: 'an added entry has its stop on its first bar',
      declare: 'pyramiding = 2',
      script: [buy, '1: entry("B", long, 5); exit("X", "B", stop = 97)'],
      bars: '100 100 100/100/96/96',
      fills: ['1 +10 @100', '2 +5 @100', '2 -5 @97 stop_loss'],
    },
    {
      name: 'half is sold once, and the rest by its own bracket',
      script: [buy, '*: exit("half", "L", qty_percent = 50, limit = 105); exit("rest", "L", limit = 110)'],
      bars: '100 100 100/106/100/106 107 107/111/107/111',
      fills: ['1 +10 @100', '2 -5 @105 take_profit', '4 -5 @110 take_profit'],
    },
    {
      name: 'shares count from what was bought, and again after a new fill',
      declare: 'pyramiding = 2',
      script: [
        buy,
        '3: entry("L", long, 20)',
        '*: exit("a", "L", qty_percent = 30, limit = 105); exit("b", "L", qty_percent = 30, limit = 106)',
      ],
      bars: '100 100 105 106 100 105',
      fills: ['1 +10 @100', '2 -3 @105 take_profit', '3 -3 @106 take_profit', '4 +20 @100', '5 -6 @105 take_profit'],
    },
    {
      name: 'a bracket ends with its trade',
      script: [`${buy}; exit("X", "L", stop = 95)`, '1: close("L")', '2: entry("L", long, 10)'],
      bars: '100 100 100 80 80',
      fills: ['1 +10 @100', '2 -10 @100 signal', '3 +10 @80'],
    },
    {
      name: 'a bracket ends when no entry that it covers is open or waits',
      script: [
        '0: exit("X", "L", stop = 105)',
        '1: entry("L", long, 10, limit = 90); exit("Y", "L", stop = 105); exit("Z", stop = 105)',
        '2: cancel_all()',
        '3: entry("S", short, 10); exit("W", "L", stop = 105)',
        '5: entry("L", long, 10)',
      ],
      bars: '100 100 100 100 100 100 100',
      fills: ['4 -10 @100', '6 +10 @100'],
    },
    {
      name: 'a bracket ends with its refused entry, also when the next one follows at once',
      script: [
        '0: entry("A", long, 10)',
        '1: entry("L", long, 10); exit("X", "L", stop = 105)',
        '2: close("A"); entry("L", long, 10)',
      ],
      bars: '100 100 100 100 100',
      fills: ['1 +10 @100', '3 -10 @100 signal', '3 +10 @100'],
      refusals: ['2 pyramiding_limit'],
    },
    {
      name: 'a bracket may stand above its entry in the script',
      script: ['0: exit("X", "L", stop = 95); entry("L", long, 10, limit = 99)'],
      bars: '100 100 100/100/99/99 99/99/94/94',
      fills: ['2 +10 @99', '3 -10 @95 stop_loss'],
    },
    {
      name: 'cancelling the entry leaves an open trade its stop',
      script: [buy, '1: exit("X", "L", stop = 95); cancel("L")', '2: cancel("L")'],
      bars: '100 100 100 90',
      fills: ['1 +10 @100', '3 -10 @90 stop_loss'],
    },
    {
      name: 'cancelling the exit takes it',
      script: [buy, '1: exit("X", "L", stop = 95)', '2: cancel("X")'],
      bars: '100 100 100 90',
      fills: ['1 +10 @100'],
    },
    {
      name: 'a distance issued with a reversal guards the new position, a fixed price does not',
      script: [buy, '1: entry("S", short, 10); exit("X", loss = 50); exit("Y", stop = 95)'],
      bars: '100 100 100/101/100/101',
      fills: ['1 +10 @100', '2 -10 @100', '2 +10 @100.5 stop_loss'],
    },
    {
      name: 'a reversed position has the stop and the target on its own side',
      script: [buy, '1: entry("S", short, 10); exit("X", stop = 102, limit = 95)'],
      bars: '100 100 100 100/100/94/94',
      fills: ['1 +10 @100', '2 -10 @100', '3 +10 @95 take_profit'],
    },
    {
      name: 'a reversal leaves a waiting entry its bracket',
      script: [buy, '1: entry("W", long, 1, stop = 110); exit("X", "W", stop = 108); entry("S", short, 10)'],
      bars: '100 100 100 109/111/100/100',
      fills: ['1 +10 @100', '2 -10 @100', '3 +1 @110', '3 -1 @108 stop_loss'],
    },
    {
      name: 'the average price is na while flat',
      script: [buy, '*: exit("X", "L", limit = strategy.position_avg_price * 1.05)'],
      bars: '100 100 100/106/100/106',
      fills: ['1 +10 @100', '2 -10 @105 take_profit'],
      refusals: ['0 exit_without_triggers', '2 exit_without_triggers'],
    },
    {
      name: 'at the close, a bracket is first tried after the bar of its entry',
      declare: 'process_orders_on_close = true',
      script: [buy, '0: exit("X", "L", stop = 101)', '2: entry("L", long, 10)', '3: exit("X", "L", stop = 101)'],
      bars: '100 100 100 100',
      fills: ['0 +10 @100', '1 -10 @100 stop_loss', '2 +10 @100', '3 -10 @100 stop_loss'],
    },
  ])('$name', check)
})

// The loss limits are 5 in cash, and one unit that falls from 10 to 4 loses 6, so the position is
// closed at 4. After a day's loss the waiting order W must be gone: bar 3 opens at its stop of 11,
// yet only the new entry fills there.
describe('account rules', () => {
  // `as const` keeps the mode a literal, which a plain object would widen to string.
  const ashare = { marketSimMode: 'ashare', symbolCode: '600519.SH' } as const
  // The margin call: 100 units at 10 need 500 at a margin of 50 %, and 400 are there. The missing
  // 100 equal 20 units, and four times that is 80. In the first case, binary arithmetic would
  // leave a trace of 0.1 + 0.2 after both sales, and `position_size == 0` would be false. With
  // steps of eight hours, bars 0 and 1 fall on one day in Shanghai, at 8:00 and 16:00, and bar 2
  // begins the next, so the stop that was refused on bar 1 sells there.
  test.each<Case>([
    {
      name: 'nothing is left of 0.1 and 0.2',
      declare: 'pyramiding = 2',
      config: { qtyStep: 0.1 },
      script: [
        '0: entry("A", long, 0.1); entry("B", long, 0.2)',
        '1: close("A"); close("B")',
        '2: entry("C", long, when = strategy.position_size == 0)',
      ],
      bars: '10 10 10 10',
      fills: ['1 +0.1 @10', '1 +0.2 @10', '2 -0.1 @10 signal', '2 -0.2 @10 signal', '3 +1 @10'],
    },
    {
      name: 'each id gives up what its trades gave up',
      declare: 'pyramiding = 3',
      script: [
        '0: entry("A", long)',
        '1: entry("B", long)',
        '2: entry("A", long)',
        '3: order("N", short, 2); exit("X", "A", stop = 9)',
      ],
      bars: '10 10 10 10 10 8',
      fills: ['1 +1 @10', '2 +1 @10', '3 +1 @10', '4 -2 @10', '5 -1 @8 stop_loss'],
    },
    {
      name: 'the largest position cuts an entry, then refuses',
      declare: 'pyramiding = 9',
      script: ['*: risk.max_position_size(5); entry("L", long, 4)'],
      bars: '10 10 10 10',
      fills: ['1 +4 @10', '2 +1 @10'],
      refusals: ['3 risk_position_size'],
    },
    {
      name: 'a drawdown halts for good',
      script: ['*: risk.max_drawdown(5, strategy.cash); entry("L", long, when = strategy.position_size == 0)'],
      bars: '10 10/10/4/4 10 10',
      fills: ['1 +1 @10', '1 -1 @4 risk_halt'],
      refusals: ['3 risk_drawdown_stop'],
    },
    {
      name: 'a day’s loss halts until the next day, and takes what was waiting',
      script: [
        '*: risk.max_intraday_loss(5, strategy.cash); entry("L", long, when = strategy.position_size == 0)',
        '0: order("W", long, 1, stop = 11)',
      ],
      bars: '10 10/10/4/4 10 11',
      fills: ['1 +1 @10', '1 -1 @4 risk_halt', '3 +1 @11'],
    },
    {
      name: 'a limit of na is none',
      script: ['*: risk.max_drawdown(na); risk.max_intraday_loss(na)', '0: entry("L", long)'],
      bars: '10 10',
      fills: ['1 +1 @10'],
    },
    {
      name: 'a margin call sells four times the shortfall',
      declare: 'initial_capital = 400, margin_long = 50',
      script: ['0: entry("L", long, 100)'],
      bars: '10 10',
      fills: ['1 +100 @10', '1 -80 @10 margin_call'],
    },
    {
      name: 'warm-up bars place nothing, and the end liquidates',
      config: { tradeStartTime: DAY_MS, liquidateAtEnd: true },
      script: ['*: entry("L", long)'],
      bars: '10 11 12/13/12/13',
      fills: ['2 +1 @12', '2 -1 @13 close_all'],
    },
    {
      name: 'A-shares: whole lots, and no sale on the day of purchase',
      config: ashare,
      stepMs: DAY_MS / 3,
      script: ['0: entry("L", long, 250); exit("X", "L", stop = 9.9)'],
      bars: '10 10/10/9.8/9.8 9.7',
      fills: ['1 +200 @10', '2 -200 @9.7 stop_loss'],
      refusals: ['1 market_sim_t1'],
    },
    {
      name: 'A-shares: no short sale, and no trade at a limit',
      config: ashare,
      script: [
        '0: entry("S", short, 100); entry("L", long, 100)',
        '1: entry("L", long, 100)',
        '2: close("L")',
        '3: entry("S", short, 500)',
      ],
      bars: '10 11 11 9.9 10',
      fills: ['2 +100 @11', '4 -100 @10 signal'],
      refusals: ['1 market_sim_short_blocked', '1 market_sim_limit_up', '3 market_sim_limit_down'],
    },
  ])('$name', check)
})

// Cases about when the script runs and what it is shown, rather than about prices: live bars,
// ticks, replays after a fill, and sub-bars.
describe('the driver', () => {
  // As ticks, 10/14/9/12 visits the nearer low first, so an entry from the first tick fills at 9.
  // For the sub-bars, the whole bar alone would give the stop at 9, because its extremes are
  // equally far from the open; the first sub-bar rises to 11.5 without going below 10, so the
  // limit of 11 fills.
  test.each<Case>([
    {
      name: 'a live bar fills waiting orders without running the script',
      options: { realtimeLastBarMode: 'stream_new_bar' },
      script: ['0: entry("L", long)', '1: close("L", immediately = true)'],
      bars: '10 11',
      fills: ['1 +1 @11'],
    },
    {
      name: 'a live bar played as ticks',
      declare: 'calc_on_every_tick = true',
      options: { realtimeLastBarMode: 'ohlc_simulate' },
      script: ['1: entry("L", long, when = barstate.isnew)'],
      bars: '10 10/14/9/12',
      fills: ['1 +1 @9'],
    },
    {
      name: 'a replay after a fill drops the repeated order',
      declare: 'calc_on_order_fills = true, process_orders_on_close = true',
      script: ['0: order("O", long)'],
      bars: '10',
      fills: ['0 +1 @10'],
    },
    {
      name: 'sub-bars decide which level came first',
      declare: 'use_bar_magnifier = true',
      options: {
        replayProvider: { getSubBars: (bar) => (bar === 1 ? columnsOf('10/11.5/10/11 11/11/8.5/10') : undefined) },
      },
      script: ['0: entry("L", long); exit("X", "L", limit = 11, stop = 9)'],
      bars: '10 10/11.5/8.5/10',
      fills: ['1 +1 @10', '1 -1 @11 take_profit'],
    },
  ])('$name', check)

  // Each fill at the close runs the script again on the same bar, and that run issues the next
  // order.
  test('endless replays stop after eight', () => {
    const declare = 'calc_on_order_fills = true, process_orders_on_close = true'
    // The quantity grows with the position, 1, then 2, then 4, so no order repeats the one before
    // it. A repeated order would be dropped, and the replays would end by themselves.
    const { report, logs } = run({ declare, script: ['0: order("O", long, strategy.position_size + 1)'], bars: '10' })
    // One fill from the first run and one from each of the eight replays.
    expect(report.fills).toHaveLength(9)
    expect(logs.at(-1)?.message).toBe('bar 0 fill recalculation exceeded 8; stopped replaying this tick')
  })

  // "Once" covers both the two bars, on which every call runs again, and the two calls of `close`
  // that share an argument.
  test('arguments without effect are named once', () => {
    const script = [
      '*: close("L", qty_percent = 50, comment = "x"); close("S", qty_percent = 1); entry("L", long, 1, 99)',
    ]
    // The declaration comes first, then the calls. A positional argument is named by its place,
    // and `comment` is not on the list.
    expect(run({ declare: 'currency = currency.USD', script, bars: '10 10' }).meta.unsupportedParams).toEqual([
      'currency',
      'strategy.close(qty_percent)',
      'strategy.entry(#4(limit))',
    ])
  })
})

// These tests follow the money: fees, profit, equity and what the script itself can read of them.
describe('the books', () => {
  test('a reversal, with fees of 0.1 %', () => {
    const { report, alertEvents } = run({
      declare: 'initial_capital = 5000, commission_value = 0.1',
      script: ['0: entry("L", long, 10)', '1: entry("S", short, 4)'],
      bars: '100 100/106/99/105 110/111/107/108',
    })
    // 10 at 100 make 1000 and a fee of 1. The reversal trades 14 at 110, the 10 it closes and the
    // 4 it opens, which make 1540 and a fee of 1.54.
    expect(report.fills.map((fill) => fill.commission)).toEqual([1, 1.54])
    // The gain of 100 less the entry's fee of 1 and the 1.1 for the ten units closed is 97.9; the
    // rest of the second fee belongs to the short. The run-up ends with the exit at 110, so the
    // later high of 111 doesn't count.
    expect(report.closedTrades).toMatchObject([
      { entryId: 'L', qty: 10, pnl: 97.9, commission: 2.1, maxRunup: 100, maxDrawdown: 10 },
    ])
    // Bar 1: 5000 - 1000 - 1 leaves 3999 in cash, and ten units at 105 bring the equity to 5049.
    // Bar 2: the sale adds 1540 - 1.54, and the four units owed at 108 take 432 off, which gives
    // 5105.46.
    expect(report.barSnapshots.map(({ equity, cash, openprofit }) => ({ equity, cash, openprofit }))).toEqual([
      { equity: 5000, cash: 5000, openprofit: 0 },
      { equity: 5049, cash: 3999, openprofit: 50 },
      { equity: 5105.46, cash: 5537.46, openprofit: 8 },
    ])
    // The second event is the reversal. Like the fill, its text gives the 4 that were opened and
    // not the 14 traded.
    expect(alertEvents[1]).toMatchObject({ title: '策略成交入场 S', message: '订单已成交（做空），数量 4，成交价 110' })
  })

  test('a trade that is stopped within its entry bar knows no price after its exit', () => {
    const { report } = run({
      script: ['0: entry("L", long, 10); exit("X", "L", stop = 96)'],
      bars: '100 100/101/90/93',
    })
    // The high of 101 is nearer to the open and comes before the stop, so it counts: 1 × 10. The
    // fall counts down to the exit at 96, 4 × 10, and not to the low of 90, which would make it
    // 100.
    expect(report.closedTrades).toMatchObject([{ exitPrice: 96, maxRunup: 10, maxDrawdown: 40 }])
  })

  test('A-share fees have a minimum, and a stamp duty on sales', () => {
    const { report } = run({
      config: { marketSimMode: 'ashare' },
      script: ['0: entry("L", long, 100)', '1: close("L")'],
      bars: '10 10 10',
    })
    // Each side trades 1000 and pays the minimum of 5. The sale adds 0.5, which is 0.05 % of its
    // value.
    expect(report.fills.map((fill) => fill.commission)).toEqual([5, 5.5])
  })

  // A is bought at 10 and B at 12, and A is sold at 9. On bar 4, at 15, only B is open.
  test('a script reads its open and closed trades', () => {
    // Each key is both the expression to plot and the title to find it by. The closed profit
    // counts from the average of 11, not from A's own 10, hence -2. With an index,
    // `opentrades.profit` counts from B's 12 and gives 3; without one, it counts from the average
    // and gives 4. The drawdown runs from +2 at the close of bar 2 to -4 on bar 3.
    const figures = {
      opentrades: 1,
      position_avg_price: 11,
      'opentrades.entry_price()': 10,
      'opentrades.entry_price(0)': 12,
      'opentrades.profit(0)': 3,
      'opentrades.profit()': 4,
      'opentrades.size(1)': 0,
      'closedtrades.profit(0)': -2,
      'closedtrades.profit(-1)': NaN,
      grossloss: -2,
      max_drawdown: 6,
    }
    const { plots } = run({
      declare: 'pyramiding = 2',
      script: [
        '0: entry("A", long)',
        '1: entry("B", long)',
        '2: close("A")',
        ...Object.keys(figures).map((name) => `4: plot(strategy.${name}, "${name}")`),
      ],
      bars: '10 10 12 9 15',
    })
    // The plots run on bar 4 alone, so that is the value to read. `toEqual` takes NaN as equal to
    // NaN, which the index of -1 relies on.
    expect(Object.fromEntries(plots.map(({ title, values }) => [title, values[4]]))).toEqual(figures)
  })
})
