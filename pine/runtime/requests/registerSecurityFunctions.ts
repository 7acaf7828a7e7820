/*
 * Builds the table of a script's `request.*` functions and `barmerge.*` constants. A call to
 * `request.security` or `request.security_lower_tf` turns its arguments into a request, puts it to
 * the one `SecurityRequests` of the table, and keeps the answer at its call site while the
 * arguments stay the same. On each bar that answer is then read at the run's bar index, and tuples
 * are charged to the run's budgets before they are read. `request.financial` looks its figures up
 * in the run's auxiliary data instead, and the names that aren't served only warn.
 */
import { DAY_MS, dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, constant, type CallSite, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { sayInChinese } from '#pine/reading/findings.ts'
import { resolveScriptUtcOffset } from '#pine/runtime/context/zonedTime.ts'
import { Allowance } from '#pine/runtime/values/Allowance.ts'
import { checkArraySize, PineArray } from '#pine/runtime/values/PineArray.ts'
import type { PineArgument, PineValue } from '#pine/runtime/values/PineValue.ts'
import { isDeferredExpression } from './DeferredExpression.ts'
import { requestValueAtBar, type RequestSeries } from './RequestEvaluator.ts'
import { SecurityRequests, type SecurityRequest } from './SecurityRequests.ts'

const BAR_MERGE_MODES = ['gaps_off', 'gaps_on', 'lookahead_off', 'lookahead_on'].map((mode) => `barmerge.${mode}`)
const NOT_SERVED = ['dividends', 'splits', 'earnings', 'quandl', 'economic', 'seed', 'currency_rate'].map(
  (name) => `request.${name}`,
)

export function registerSecurityFunctions(): PineBuiltinTable {
  // Made from the first run that calls either function and then kept, so a table serves a single
  // run.
  let requests: SecurityRequests | undefined

  /** A call site asks again only when one of its arguments has changed. */
  function requestFunction<Answer>(
    ask: (requests: SecurityRequests, request: SecurityRequest) => Answer | undefined,
    read: (answer: Answer | undefined, run: PineRun) => PineValue,
  ): PineBuiltin {
    const params = ['symbol', 'timeframe', 'expression', 'gaps', 'lookahead']
    const bind: PineBuiltin['bind'] = ({ run, callSite }) => {
      let last: { args: PineArgument[]; answer: Answer | undefined } | undefined
      return (...args) => {
        requests ??= new SecurityRequests(run)
        // Arguments are compared by identity. On the first call there is no `last`, so it asks.
        if (!last?.args.every((value, index) => value === args[index])) {
          const request = parseSecurityRequest(args, callSite, requests)
          // The refusal is remembered like an answer, so the warning doesn't come again until an
          // argument changes.
          if (!request) run.events.warnAtCall(callSite, describeRefusal(args, callSite, requests))
          last = { args, answer: request && ask(requests, request) }
        }
        return read(last.answer, run)
      }
    }
    return { params, bind, deferred: 'expression' }
  }

  return {
    ...Object.fromEntries(BAR_MERGE_MODES.map((name) => [name, constant(name)])),
    ...Object.fromEntries(
      NOT_SERVED.map((name) => [
        name,
        builtin(
          ['…'],
          ({ run, callSite }) =>
            () =>
              run.events.warnAtCall(callSite, `${name} 在当前引擎中不受支持，返回 na`),
        ),
      ]),
    ),
    'request.security': requestFunction(
      (all, request) => all.onChartBars(request),
      (series, run) => {
        if (series?.kind === 'onChart') return series.read()
        return series ? valueOnBudget(series, run.barIndex, run, 'request.security tuple') : null
      },
    ),
    'request.security_lower_tf': requestFunction(
      (all, request) => all.withinChartBars(request),
      (intrabar, run) => {
        if (!intrabar) return new PineArray()
        // `starts` needs one entry more than the chart has bars, as the next entry ends this bar's
        // range. With starts of 0, 4 and 8, bar 1 reads the indices 4 to 7.
        const start = intrabar.starts[run.barIndex]!
        const count = intrabar.starts[run.barIndex + 1]! - start
        // Checked before any value is evaluated.
        checkArraySize(count)
        const valueAt = (index: number) =>
          valueOnBudget(intrabar.series, start + index, run, 'request.security_lower_tf tuple')
        return new PineArray(new Allowance(run.budgets, 'request.security_lower_tf').list(count, valueAt))
      },
    ),
    'request.financial': builtin(['symbol', 'field_id|financial_id', 'period'], ({ run, callSite }) => {
      const warn = (message: string) => run.events.warnAtCall(callSite, message)
      return (_, field, period) => readFinancial(run, textOf(field), textOf(period ?? 'FQ'), warn)
    }),
  }
}

function parseSecurityRequest(
  [symbol, period, expression, gaps, lookahead]: PineArgument[],
  site: CallSite,
  requests: SecurityRequests,
): SecurityRequest | undefined {
  const timeframe = requests.timeframeOf(textOf(period))
  if (!timeframe || !isDeferredExpression(expression)) return undefined
  // Takes the bare mode as well as the constant, in any case. An omitted or unknown mode counts as
  // off.
  const isMode = (value: PineArgument, mode: string) =>
    [mode, `barmerge.${mode}`].includes(textOf(value).trim().toLowerCase())
  return {
    site,
    symbol: textOf(symbol),
    timeframe,
    expression,
    hasGaps: isMode(gaps, 'gaps_on'),
    looksAhead: isMode(lookahead, 'lookahead_on'),
  }
}

/**
 * Runs only after a refusal, and tells the reasons apart that `parseSecurityRequest` leaves as
 * undefined.
 */
function describeRefusal([, period]: PineArgument[], { fnName }: CallSite, requests: SecurityRequests): string {
  const timeframe = textOf(period).trim()
  if (timeframe === '') return sayInChinese('emptyTimeframe')
  if (!requests.timeframeOf(timeframe)) return sayInChinese('requestTimeframe', { timeframe })
  return `${fnName} 参数不合法，返回 na`
}

function valueOnBudget(series: RequestSeries, index: number, { budgets }: PineRun, kind: string): PineValue {
  if (series.kind === 'tuple') budgets.reserveCollectionCells(series.items.length, kind)
  return requestValueAtBar(series, index)
}

/**
 * The latest figure that was announced by the bar's day. A report comes out in the evening, so that day's own counts only
 * where orders wait for the next open: neither on intraday bars, nor where one may fill at the bar's close. The data always
 * belongs to the chart's instrument.
 */
function readFinancial(run: PineRun, field: string, period: string, warn: (message: string) => void): number | void {
  const { financialData } = run.auxiliary
  if (!field) return warn('request.financial: 缺少 field_id 参数')
  if (financialData.size === 0)
    return warn('request.financial: 未预加载财务数据，返回 na。请确保已联网并选择了具体股票。')
  // The figure of the asked period comes first, as in `EPS:FQ`, and then one that is stored under
  // the field alone.
  const points = financialData.get(`${field}:${period}`.toUpperCase()) ?? financialData.get(field.toUpperCase())
  if (!points?.length) return warn(`request.financial: 未找到字段 "${field}" (${period})，返回 na`)
  const { time } = run.bar
  // The day is counted in the script's time zone: with an offset of 480 minutes, a bar at 16:00
  // UTC already belongs to the next day.
  const today = Math.floor((time + resolveScriptUtcOffset(run, time) * MINUTE_MS) / DAY_MS)
  const lastKnown = run.timeframe.isIntraday || run.mayFillAtClose ? today - 1 : today
  // The points must be in the order of their announcement. The negated comparison also stops at a
  // day that is NaN.
  const firstUnknown = points.findIndex(({ annDate }) => !(dayOfDateKey(annDate) <= lastKnown))
  // If the first point is still unknown, the index is -1 and the result undefined.
  return points[(firstUnknown < 0 ? points.length : firstUnknown) - 1]?.value
}

/**
 * An object, null or an omitted argument has no text, so callers treat them alike.
 */
function textOf(value: PineArgument): string {
  return typeof value === 'object' || value === undefined ? '' : String(value)
}
