// The small namespaces that describe a script's surroundings, and the casts.
import { MARKET_SESSION_STRINGS } from '#packages/core/markets/sessions/sessionString.ts'
import { builtin, constant, pure, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { pineBool, pineStr } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { registerChartPoints } from './chartPoints.ts'
import { registerColorFunctions } from './colors.ts'
import { registerTimeFunctions } from './timeFunctions.ts'

/**
 * Stands in front of the ticker's text and leaves the rest as it is, so `ABC` becomes
 * `__HA__:ABC`.
 */
export const HEIKIN_ASHI_PREFIX = '__HA__:'

/** Requests understand only the prefix of Heikin-Ashi bars. */
const TICKER_PREFIXES = {
  standard: '',
  modify: '',
  heikinashi: HEIKIN_ASHI_PREFIX,
  renko: '__RENKO__:',
  kagi: '__KAGI__:',
  linebreak: '__LINEBREAK__:',
  pointfigure: '__PNF__:',
}

/** A script always runs on ordinary bars in regular hours, whatever the chart shows. */
const FIXED_FACTS = {
  'chart.bg_color': '#0f0f0f',
  'chart.fg_color': '#d4d1cc',
  'chart.is_standard': true,
  'chart.is_heikinashi': false,
  'chart.is_renko': false,
  'chart.is_kagi': false,
  'chart.is_linebreak': false,
  'chart.is_pnf': false,
  'chart.is_range': false,
  'session.ismarket': true,
  'session.ispremarket': false,
  'session.ispostmarket': false,
}

/**
 * The groups are spread into one object, so a name that occurs twice keeps its later entry.
 * Functions made with `pure` work from their arguments alone. Those made with `builtin` first
 * receive a context and take `run` from it.
 */
export function registerRuntimeFunctions(): PineBuiltinTable {
  // `time(…, session.regular)` must not cut off the hours of a market that trades at other times than the mainland.
  const hours = builtin(
    [],
    ({ run }) =>
      () =>
        run.symbol.session === MARKET_SESSION_STRINGS.SH ? '0930-1500' : run.symbol.session,
  )
  const tickers = Object.entries(TICKER_PREFIXES).map(([name, prefix]) => {
    // A missing ticker counts as empty text, which leaves the bare prefix. With the empty prefixes
    // of `standard` and `modify` the text comes back unchanged.
    return [`ticker.${name}`, pure(['ticker|symbol|tickerid'], (ticker) => prefix + pineStr(ticker ?? ''))]
  })
  return {
    ...registerChartPoints(),
    ...registerColorFunctions(),
    ...registerTimeFunctions(),
    ...Object.fromEntries(Object.entries(FIXED_FACTS).map(([name, value]) => [name, constant(value)])),
    'chart.left_visible_bar_time': builtin(
      [],
      ({ run }) =>
        () =>
          run.candles.time[0] ?? 0,
    ),
    'chart.right_visible_bar_time': builtin(
      [],
      ({ run }) =>
        () =>
          run.candles.time.at(-1) ?? 0,
    ),
    'session.regular': hours,
    'session.extended': hours,

    ...Object.fromEntries(tickers),
    'ticker.new': pure(['prefix', 'ticker'], (given, ticker) => {
      // The colon goes in only after a prefix that isn't empty: `X` and `ABC` give `X:ABC`, while
      // an empty prefix gives `ABC`.
      const prefix = pineStr(given ?? '')
      return (prefix && `${prefix}:`) + pineStr(ticker ?? '')
    }),

    'runtime.error': pure(['message'], (message) => {
      // The default stands in for null or undefined only; an empty message stays empty.
      throw new Error(pineStr(message ?? 'Runtime error'))
    }),
    'runtime.log': builtin(
      ['message'],
      ({ run }) =>
        (message) =>
          run.events.addLog('info', pineStr(message ?? ''), 'script'),
    ),

    int: pure(['x'], (value) => Math.floor(castToNumber(value))),
    float: pure(['x'], castToNumber),
    bool: pure(['x'], pineBool),
    string: pure(['x'], (value) => pineStr(value ?? '')),
    fixnan: builtin(['source|x'], ({ run }) => {
      // Created outside the returned function, so that its calls share one record. A record made
      // in each call would hold no earlier value to fall back on.
      const latest = run.series.createRecord<PineArgument>()
      // The filled value is stored in its turn, so it carries across a gap of several bars: 5,
      // null, null gives 5, 5, 5. A 0 is a value and passes through.
      return (value) => latest.storeState(value ?? latest.previousState())
    }),
    max_bars_back: pure(['…'], () => null),
  }
}

/**
 * Shared by `int` and `float`. True becomes 1, and undefined or text that is no number becomes
 * NaN.
 */
function castToNumber(value: PineArgument): number {
  // `typeof null` is 'object', so null gives NaN here; `Number(null)` would make it 0.
  return typeof value === 'object' ? NaN : Number(value)
}
