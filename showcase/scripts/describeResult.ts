/*
 * Formats a script result as plain text made of titled sections. Each section goes through one
 * helper that returns an empty text when it has no items, and the final filter drops those, so
 * only sections with content appear. A strategy report adds its account, fills, trades and
 * refusals at the end.
 */
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { StrategyExecutionReport } from '#packages/core/scripts/StrategyExecutionReport.ts'

/**
 * Counted from the end, so each plot shows its latest five values, or fewer if it has fewer.
 */
const SHOWN_VALUES = 5
const SHOWN_LINES = 100

/** A result as plain text: errors first, then the last values of each plot, the log, and a strategy's account. */
export function describeResult(result: PineScriptResult, barCount: number): string {
  const { meta, errors, plots, logs, executionTime, strategyRuntimeOutput: report } = result
  return [
    `${meta.title}: ${barCount} bars in ${executionTime.toFixed(0)} ms`,
    section('Errors', errors, ({ message, line, column }) => (line ? `${line}:${column} ${message}` : message)),
    section('Without effect', meta.unsupportedParams ?? [], (name) => name),
    section(
      'Plots',
      plots,
      ({ title, values }) => `${title}: ${Array.from(values.slice(-SHOWN_VALUES), number).join('  ')}`,
    ),
    section('Log', logs, ({ level, barIndex, message }) => `${level} ${barIndex ?? ''} ${message}`),
    ...(report ? describeAccount(report) : []),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function describeAccount({ fills, closedTrades, rejections, barSnapshots }: StrategyExecutionReport): string[] {
  // Expects a snapshot for every bar index that a fill names.
  const barText = (index: number) => {
    const { open, high, low, close, equity } = barSnapshots[index]!
    return `[${open}/${high}/${low}/${close}] equity ${number(equity)}`
  }
  // Only the last snapshot is shown, which is the account at the end of the run. Without snapshots
  // the section is empty and disappears.
  return [
    section('Account', barSnapshots.slice(-1), ({ equity, netprofit, openprofit, positionSize }) => {
      return `equity ${number(equity)}, net profit ${number(netprofit)}, open profit ${number(openprofit)}, position ${positionSize}`
    }),
    section('Fills', fills, ({ barIndex, signalId, direction, qty, price, commission, exitKind = 'entry' }) => {
      const side = direction === 'long' ? 'buy' : 'sell'
      // A fill without an exitKind is printed as 'entry'. The prices and equity of its bar follow
      // on the same line.
      return `bar ${barIndex} ${signalId} ${side} ${qty} at ${price}, fee ${number(commission)}, ${exitKind}  ${barText(barIndex)}`
    }),
    section('Trades', closedTrades, ({ entryBar, exitBar, direction, qty, entryPrice, exitPrice, pnl, exitReason }) => {
      return `bars ${entryBar}–${exitBar} ${direction} ${qty} from ${number(entryPrice)} to ${exitPrice}: ${number(pnl)}, ${exitReason}`
    }),
    section('Refusals', rejections, ({ barIndex, signalId, reason }) => `bar ${barIndex} ${signalId}: ${reason}`),
  ]
}

function section<Item>(title: string, items: readonly Item[], describe: (item: Item) => string): string {
  if (items.length === 0) return ''
  // With 250 items under 'Log' the heading reads "Log (the last 100 of 250)"; up to 100 items it
  // is the bare title.
  const heading = items.length > SHOWN_LINES ? `${title} (the last ${SHOWN_LINES} of ${items.length})` : title
  // The separator indents each item by two spaces below the heading.
  return [heading, ...items.slice(-SHOWN_LINES).map(describe)].join('\n  ')
}

function number(value: number): string {
  // Rounding to ten significant digits removes floating-point residue, and the conversion back to
  // a number drops trailing zeros: 0.1 + 0.2 prints as 0.3. NaN prints as 'na'.
  return Number.isNaN(value) ? 'na' : String(Number(value.toPrecision(10)))
}
