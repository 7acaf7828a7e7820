/*
 * Runs small scripts through `PineInterpreter` to check that a bar can be executed again without
 * traces of the earlier tries, `var` state apart, and that a deferred argument reaches a built-in
 * as a record of its expression and the names it needs. `runWithTicks` and `deferredBy` both drive
 * the interpreter in the order it requires, preparing it once and then taking the bars in
 * ascending order. The first returns printed results, the second what a recording `request`
 * received.
 */
import { describe, expect, test } from 'vitest'
import { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin } from '#pine/runtime/PineBuiltin.ts'
import {
  isDeferredExpression,
  type CapturedNames,
  type DeferredExpression,
} from '#pine/runtime/requests/DeferredExpression.ts'
import { printResult } from '#pine/samples/printResult.testing.ts'
import { runScript, testEngine } from '#pine/samples/runScript.testing.ts'
import { SAMPLE_CHARTS } from '#pine/samples/sampleCharts.testing.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { PineInterpreter } from './PineInterpreter.ts'
import { ScriptModule } from './ScriptModule.ts'
import { HISTORICAL_STATE } from './run/BarExecutionState.ts'

const { bars, options } = SAMPLE_CHARTS.days

describe('a bar that is executed four times', () => {
  /** Every bar is first played as three unconfirmed ticks at other prices. */
  function runWithTicks(source: string): string[] {
    const interpreter = testEngine.createInterpreter(source, bars, options)
    // Compiles the script. Until this has run, executing a bar does nothing and returns no orders.
    interpreter.initForBarByBar()
    for (let barIndex = 0; barIndex < bars.length; barIndex++) {
      for (const price of [1, 50, 99]) {
        const candle = { time: bars.time[barIndex]!, open: price, high: price, low: price, close: price, volume: price }
        // A repeated index makes the interpreter go back to the end of the previous bar before it
        // runs the script; a new index makes it keep what the last execution left.
        interpreter.executeSingleBarWithOptions(barIndex, {
          candle,
          executionState: { ...HISTORICAL_STATE, isConfirmed: false },
        })
      }
      // Without options the stored bar is used. This execution has to come last, because the next
      // bar builds on it.
      interpreter.executeSingleBarWithOptions(barIndex)
    }
    return printResult(interpreter.buildFinalResult())
  }

  test('leaves variables, averages and outputs as if it had run once', () => {
    // The ticks at 50 and 99 enter the `close > 11` branch whatever the stored close is. What they
    // set or draw there must be gone if the final execution stays out of it.
    const source = `
total += close
plot(total, "total")
add(x) =>
    sum += x
    ta.sma(sum, 2) + x[1]
plot(add(close * 2), "function")
if close > 11
    carried = ta.ema(close, 2) + ta.wma(close, 2) + (close * 2)[1]
    crossed = ta.crossover(close, 13)
    plot(close, "sometimes", offset = -1)
    plotshape(true, "mark")
    barcolor(color.red)
plot(carried, "carried")
plot(crossed, "crossed")
plot(close, "ahead", offset = 1)
plot(ta.vwap + ta.kama(close, 2), "states")`
    // Both sides are sorted, so the order in which the outputs appear is not compared.
    expect(runWithTicks(source).toSorted()).toEqual(printResult(runScript(source)).toSorted())
  })

  test('does not take a var back, and fires a once only once', () => {
    // Four executions a bar raise `count` by 4, to 24 on the sixth bar. `fired` becomes 1 at the
    // first bar's tick of 99 and, being a `var`, keeps it in the fourth execution.
    const source = 'var count = 0\ncount += 1\nplot(count)\nvar fired = 0\nonce close > 90\n    fired += 1\nplot(fired)'
    expect(runWithTicks(source)).toEqual(['plot Plot: 4 8 12 16 20 24', 'plot Plot: 1 1 1 1 1 1'])
  })
})

describe('a deferred argument', () => {
  /** Returns what `request(…)` was handed on each bar. */
  function deferredBy<Result>(source: string, look: (expression: DeferredExpression) => Result): Result[] {
    const results: Result[] = []
    const record = builtin(['expression'], () => (value) => {
      if (isDeferredExpression(value)) results.push(look(value))
    })
    // `deferred` names the parameter whose argument is handed over as an expression instead of a
    // value.
    const builtins = new Map([['request', { ...record, deferred: 'expression' }]])
    const interpreter = new PineInterpreter(
      new PineRun(bars, {}, 5, () => 0),
      new ScriptModule(testEngine.getCachedAst(source)),
      builtins,
    )
    interpreter.initForBarByBar()
    for (const barIndex of [0, 1, 2]) interpreter.executeSingleBarWithOptions(barIndex)
    return results
  }

  /** An expression shows as its name or its type, with the names within it. */
  function outline({ bindings, functions }: CapturedNames): object {
    const variables = [...bindings].map(([name, binding]) => {
      if (binding.kind !== 'expression') return [name, binding.kind === 'value' ? binding.value : 'circular']
      // Only expressions are followed further. For `x := x[1] + 1` the inner `x` has another kind
      // and shows as "circular", which ends the recursion.
      return [name, [dottedNameOf(binding.expr) ?? binding.expr.type, outline(binding)]]
    })
    // The `()` keeps a function from overwriting a variable of the same name in this one object.
    return Object.fromEntries([...variables, ...[...functions].map(([name, called]) => [`${name}()`, outline(called)])])
  }

  test.each([
    {
      name: 'follows definitions and leaves prices out',
      source: 'a = high\nb = a * 2\nrequest(close + b)',
      names: { b: ['BinaryExpression', { a: ['high', {}] }] },
    },
    {
      name: 'tells a parameter from the variable of the same name',
      source: 'src = low\nf(src) => request(src)\nf(src)',
      names: { src: ['src', { src: ['low', {}] }] },
    },
    {
      name: 'takes in what a called function needs, but not its own names',
      source: 'len = 5\ng() => len\nf(x) =>\n    sum = g() + x\nsum += 1\nx += 1\nrequest(f(close))',
      names: { 'f()': { 'g()': { len: ['NumberLiteral', {}] } } },
    },
    {
      name: 'knows only the value of a variable that a branch may have changed',
      source: 'len = 10\nif true\n    len := 50\nrequest(len)',
      names: { len: 50 },
    },
    {
      name: 'marks a variable that is defined by itself',
      source: 'x = 0\nx := x[1] + 1\nrequest(x)',
      names: { x: ['BinaryExpression', { x: 'circular' }] },
    },
  ])('$name', ({ source, names }) => {
    expect(deferredBy(source, outline)[0]).toEqual(names)
  })

  test('stays the same record until a captured value changes', () => {
    // `n` is 0 on bars 0 and 1, and 1 on bar 2, so only the third record captures a changed value.
    const [first, second, third] = deferredBy(
      'n += bar_index == 2 ? 1 : 0\nrequest(close[n])',
      (expression) => expression,
    )
    expect(second).toBe(first)
    expect(third!.cacheKey).not.toBe(first!.cacheKey)
  })

  test('has a key of its own for each place that calls its function', () => {
    const keys = deferredBy('f(src) => request(src)\nf(high)\nf(low)', ({ cacheKey }) => cacheKey)
    // Two calls on three bars give six keys. A size of 2 also shows that the key of each call
    // stays the same from bar to bar.
    expect(new Set(keys).size).toBe(2)
  })
})
