/*
 * Works out the expression of a request over a whole set of bars at once instead of bar by bar.
 * `evaluateRequest` makes one evaluator per request, which walks the syntax tree and passes a
 * `RequestSeries` up from node to node. Names travel down with the walk: the locals of a called
 * function hide the captured definitions, which in turn hide the prices of the requested bars.
 * Definitions are remembered for the life of the evaluator, so it must serve only one set of bars.
 * Whatever it refuses is thrown as a `PineRuntimeError`, and `requestValueAtBar` and `listOf` turn
 * a finished series back into script values.
 */
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import { differs, divide, equals } from '#pine/interpreter/expressions/operators.ts'
import { toNumber } from '#pine/interpreter/Operand.ts'
import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { registerInputFunctions } from '#pine/runtime/context/inputs.ts'
import { barPeriodStart, resolveScriptUtcOffset } from '#pine/runtime/context/zonedTime.ts'
import { matchArguments, shapeOfCall, type PineBuiltin } from '#pine/runtime/PineBuiltin.ts'
import { isPineNa, pineStr } from '#pine/runtime/values/conversions.ts'
import { roundToDecimals } from '#pine/runtime/values/math.ts'
import { elementsOf } from '#pine/runtime/values/PineArray.ts'
import { PineUdtObject } from '#pine/runtime/values/PineUdtObject.ts'
import { fromNumber, fromResult, isPineEnum, type PineValue } from '#pine/runtime/values/PineValue.ts'
import type {
  BinaryExpression,
  ComparisonExpression,
  Expression,
  FunctionCall,
  IfStatement,
  MemberExpression,
  Statement,
} from '#pine/syntax/PineAst.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'
import type { CapturedFunction, CapturedNames, DeferredExpression, ExpressionBinding } from './DeferredExpression.ts'
import { evaluateRequestText, isPriceName, priceSeriesOf } from './evaluateRequestText.ts'
import { REQUEST_INDICATORS, type RequestIndicator } from './requestIndicators.ts'

/** One value for each bar, or a tuple of such series. Most are numbers, which take a tenth of the time of other values. */
export type RequestSeries =
  | { kind: 'constant'; value: PineValue }
  /** NaN stands for na. */
  | { kind: 'numbers'; numbers: Column }
  | { kind: 'scalar'; values: PineValue[] }
  | { kind: 'tuple'; items: RequestSeries[] }

/**
 * Handed down as a record and replaced, not changed, when another piece of script is entered. A
 * script definition or a called function starts with a fresh `scope`, so the locals of one
 * function never show up in code written elsewhere.
 */
interface Names extends CapturedNames {
  /** The parameters and variables of the function being evaluated. */
  readonly scope: Map<string, RequestSeries>
  /** The function's variables that this statement or a later one writes. Their last value isn't known yet. */
  readonly unsettled?: ReadonlySet<string>
}

/** Expressions, definitions and calls within one another. A function that calls itself never ends here. */
const MAX_DEPTH = 400

const DAY = parsePineTimeframe('D')!

/**
 * The keys are the dotted names as written in a call. `callMath` relies on the declared parameter
 * count of these functions, which is 1 for `Math.abs` and 2 for `Math.max`, to tell how many
 * arguments are required.
 */
const MATH_FUNCTIONS = new Map<string, (...values: number[]) => number>(
  (['abs', 'floor', 'ceil', 'round', 'max', 'min', 'pow'] as const).map((name) => [`math.${name}`, Math[name]]),
)
const MATH_PARAMS = ['x|number|base', 'exponent|precision', '…']
const CONSTANTS = new Map(Object.entries({ 'math.pi': Math.PI, 'math.e': Math.E }))

/**
 * For single values: two constants, or a pair of mixed values on one bar. `COLUMN_ARITHMETIC` does
 * the same for whole columns, so a change to an operator has to be made in both. The remainder
 * takes the sign of the left side: -7 % 3 is -1.
 */
const ARITHMETIC: Record<BinaryExpression['operator'], (a: number, b: number) => number> = {
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '*': (a, b) => a * b,
  '/': divide,
  '%': (a, b) => a % b,
}

/** Writes a result for each bar. A column of one number stands for a constant. */
type ColumnOperation = (result: Column, a: Column, b: Column) => void

/** Each operator has a loop of its own. One shared loop that was handed the operation would call it for every bar. */
const COLUMN_ARITHMETIC: Record<BinaryExpression['operator'], ColumnOperation> = {
  '+': (result, a, b) => {
    // A step of 0 reads index 0 again and again. For `close + 2` on 500 bars, a is read at 0, 1, 2
    // and so on, while b, a column holding just the 2, is read at 0 each time.
    const [stepA, stepB] = [stepOf(a), stepOf(b)]
    for (let i = 0; i < result.length; i++) result[i] = a[i * stepA]! + b[i * stepB]!
  },
  '-': (result, a, b) => {
    const [stepA, stepB] = [stepOf(a), stepOf(b)]
    for (let i = 0; i < result.length; i++) result[i] = a[i * stepA]! - b[i * stepB]!
  },
  '*': (result, a, b) => {
    const [stepA, stepB] = [stepOf(a), stepOf(b)]
    for (let i = 0; i < result.length; i++) result[i] = a[i * stepA]! * b[i * stepB]!
  },
  '/': (result, a, b) => {
    const [stepA, stepB] = [stepOf(a), stepOf(b)]
    for (let i = 0; i < result.length; i++) result[i] = divide(a[i * stepA]!, b[i * stepB]!)
  },
  '%': (result, a, b) => {
    const [stepA, stepB] = [stepOf(a), stepOf(b)]
    for (let i = 0; i < result.length; i++) result[i] = a[i * stepA]! % b[i * stepB]!
  },
}

/**
 * The four ordered comparisons give false whenever a side becomes NaN, since JavaScript compares
 * NaN that way. So their result is a plain true or false, never na.
 */
const COMPARISONS: Record<ComparisonExpression['operator'], (a: PineValue, b: PineValue) => boolean> = {
  '==': equals,
  '!=': differs,
  '>': (a, b) => toNumber(a) > toNumber(b),
  '<': (a, b) => toNumber(a) < toNumber(b),
  '>=': (a, b) => toNumber(a) >= toNumber(b),
  '<=': (a, b) => toNumber(a) <= toNumber(b),
}

/** Whether a request can work out a built-in variable, constant or function. Of all others it gives na. */
export function canRequest(name: string): boolean {
  // The word boundary lets `input` and `input.int` through but not a name such as `inputs`.
  const isFunction = REQUEST_INDICATORS.has(name) || MATH_FUNCTIONS.has(name) || name === 'nz' || /^input\b/.test(name)
  return isFunction || CONSTANTS.has(name) || name === 'bar_index' || isPriceName(name)
}

/** Throws a `PineRuntimeError` for what a request can't evaluate. */
export function evaluateRequest(expression: DeferredExpression, bars: BarColumns, run: PineRun): RequestSeries {
  const { expr } = expression
  // Only a text that is the whole expression is read as an expression itself. A text within a
  // larger one stays a plain constant.
  if (expr.type === 'StringLiteral') return fromColumn(evaluateRequestText(expr.value.trim(), bars))
  // The spread brings the captured bindings and functions along. The scope starts empty, as no
  // function has been entered yet.
  return new RequestEvaluator(bars, run).evaluate(expr, { ...expression, scope: new Map() })
}

/**
 * Works an expression out on other bars than the chart's, node by node, each for all bars at once. The script's
 * variables are worked out again from their definitions. No node reads a later bar than the one it is computed for.
 */
class RequestEvaluator {
  /**
   * Keyed by the binding record and not by its name, because two functions may each have captured
   * a different `src`.
   */
  private readonly definitions = new Map<ExpressionBinding, RequestSeries>()
  private readonly inputs = new Map(Object.entries(registerInputFunctions()))
  private depth = 0

  constructor(
    private readonly bars: BarColumns,
    private readonly run: PineRun,
  ) {}

  evaluate(node: Expression, names: Names): RequestSeries {
    // A node costs about one pass over the bars, so that is what it is charged. The time is
    // checked here because the loops over the bars don't check it themselves.
    this.run.budgets.noteWork(this.bars.length)
    this.run.budgets.checkTimeout()
    // A failure leaves the count raised. That does no harm, as nothing in the class catches it and
    // the evaluator ends with it.
    if (++this.depth > MAX_DEPTH) fail('表达式嵌套过深')
    const series = this.evaluateNode(node, names)
    this.depth--
    return series
  }

  private evaluateNode(node: Expression, names: Names): RequestSeries {
    // For operands that must have one value per bar. A tuple is refused with the message given.
    const of = (inner: Expression, refusal: string) => this.valuesOf(this.evaluate(inner, names), refusal)
    switch (node.type) {
      case 'NumberLiteral':
      case 'StringLiteral':
      case 'BooleanLiteral':
      case 'ColorLiteral':
        return constant(node.value)
      case 'NaLiteral':
        return constant(null)
      case 'Identifier':
        return this.lookUp(node.name, names)
      case 'MemberExpression':
        return this.member(node, names)
      case 'ParenExpression':
        return this.evaluate(node.expression, names)
      case 'ArrayExpression':
        return { kind: 'tuple', items: node.elements.map((element) => this.evaluate(element, names)) }
      case 'UnaryExpression': {
        const refusal = '不支持 tuple 一元运算'
        // na counts as false, so `not na` is true.
        if (node.operator === 'not') return scalar(of(node.operand, refusal).map((value) => !isTruthy(value)))
        const sign = node.operator === '-' ? -1 : 1
        // Going through `calculate` keeps a constant a constant, so `-1` needs no column.
        return this.calculate([this.evaluate(node.operand, names)], refusal, (value) => sign * value)
      }
      case 'BinaryExpression':
        return this.combineRequestValues(
          node.operator,
          this.evaluate(node.left, names),
          this.evaluate(node.right, names),
        )
      case 'LogicalExpression': {
        // Both sides are worked out for all bars, without stopping at the left one. A right side
        // that can't be evaluated therefore fails the request even where the left side would
        // decide. With `and`, 5 and 0 give 0; with `or`, they give 5.
        const [left, right] = [of(node.left, '暂不支持 tuple 逻辑运算'), of(node.right, '暂不支持 tuple 逻辑运算')]
        // As on the chart, the result is one of the operands.
        return zip(left, right, (a, b) => (isTruthy(a) === (node.operator === 'and') ? b : a))
      }
      case 'ComparisonExpression':
        return zip(
          of(node.left, '暂不支持 tuple 比较运算'),
          of(node.right, '暂不支持 tuple 比较运算'),
          COMPARISONS[node.operator],
        )
      case 'ConditionalExpression':
        // Both branches are evaluated before the condition picks from them bar by bar, so an
        // unsupported function fails the request even in a branch that no bar takes.
        return choose(
          of(node.condition, '暂不支持 tuple 条件表达式'),
          this.evaluate(node.consequent, names),
          this.evaluate(node.alternate, names),
        )
      case 'IndexExpression': {
        // In a body with `y = 0.0` and then `y := y[1] + close`, the scope still holds the 0.0
        // when `y[1]` is met. Reading it would give 0 instead of the sum reached on the bar
        // before, so the request is refused.
        if (node.object.type === 'Identifier' && names.unsettled?.has(node.object.name)) failOfItself(node.object.name)
        const values = of(node.object, '暂不支持 tuple 历史索引')
        const offsets = of(node.index, '暂不支持 tuple 历史索引')
        return scalar(
          offsets.map((value, index) => {
            // The offset may differ from bar to bar, and 2.9 counts as 2. A negative one would
            // read a later bar and gives na. So does an na offset, since NaN >= 0 is false, and
            // one that goes back too far: offset 2 on bar 1 looks at index -1, where there is
            // nothing.
            const offset = Math.floor(numberOf(value))
            return offset >= 0 ? (values[index - offset] ?? null) : null
          }),
        )
      }
      case 'FunctionCall':
        return this.call(node, names)
    }
  }

  private valuesOf(series: RequestSeries, refusal: string): PineValue[] {
    if (series.kind === 'tuple') return fail(refusal)
    return listOf(series, this.bars.length)
  }

  /**
   * A series of numbers comes back as its own column, which `definitions` or a scope may hold too.
   * Callers must write their results into a new column.
   */
  private numbersOf(series: RequestSeries, refusal: string): Column {
    if (series.kind === 'numbers') return series.numbers
    if (series.kind === 'constant') return emptyColumn(this.bars.length).fill(numberOf(series.value))
    return Float64Array.from(this.valuesOf(series, refusal), numberOf)
  }

  /** Applies a function to the numbers of each bar. */
  private calculate(
    operands: readonly RequestSeries[],
    refusal: string,
    compute: (...values: number[]) => number,
  ): RequestSeries {
    // `math.max(5, 14)` stays the constant 14. That spares a column, and an indicator can take it
    // as a length without comparing the bars.
    if (operands.every((series) => series.kind === 'constant'))
      return constant(fromNumber(compute(...operands.map(({ value }) => numberOf(value)))))
    const columns = operands.map((series) => this.numbersOf(series, refusal))
    const [first, second, third] = columns
    const result = emptyColumn(this.bars.length)
    // Nearly all have two operands, and a list for each bar would take most of the time.
    if (first && second && !third) {
      for (let i = 0; i < result.length; i++) result[i] = compute(finite(first[i]!), finite(second[i]!))
    } else {
      for (let i = 0; i < result.length; i++) result[i] = compute(...columns.map((column) => finite(column[i]!)))
    }
    return { kind: 'numbers', numbers: result }
  }

  /** Arithmetic is most of what requests do, so it reads a constant in place instead of a column made of it. */
  private calculateColumns(
    operator: BinaryExpression['operator'],
    left: RequestSeries,
    right: RequestSeries,
    refusal: string,
  ): RequestSeries {
    if (left.kind === 'constant' && right.kind === 'constant')
      return constant(fromNumber(ARITHMETIC[operator](numberOf(left.value), numberOf(right.value))))
    // The column of one number is what `stepOf` recognises by its length. `numbersOf` would fill a
    // whole column with the same number.
    const operandOf = (series: RequestSeries) =>
      series.kind === 'constant' ? Float64Array.of(numberOf(series.value)) : this.numbersOf(series, refusal)
    const numbers = emptyColumn(this.bars.length)
    COLUMN_ARITHMETIC[operator](numbers, operandOf(left), operandOf(right))
    return { kind: 'numbers', numbers }
  }

  private lookUp(name: string, names: Names): RequestSeries {
    const binding = names.bindings.get(name)
    // The scope comes first, so a parameter hides a captured variable of the same name. A
    // definition that was already worked out is found by its record, under whichever name it is
    // asked for.
    const known = names.scope.get(name) ?? (binding && this.definitions.get(binding))
    if (known) return known
    if (!binding) {
      // `bar_index` counts the requested bars from 0, not those of the chart. A name that is
      // neither this nor a price gives na and no error.
      const prices = name === 'bar_index' ? this.bars.time.map((_, index) => index) : priceSeriesOf(name, this.bars)
      return prices ? fromColumn(prices) : constant(null)
    }
    if (binding.kind === 'circular') failOfItself(name)
    // A captured value is the same on all requested bars. A definition is evaluated with the names
    // of the place where it was written, not with those of the function that happens to read it.
    let series =
      binding.kind === 'value' ? constant(binding.value) : this.evaluate(binding.expr, { ...binding, scope: new Map() })
    // Bar 0 is the first of the requested bars, so a `var` gets its value from there and not from
    // the chart's first bar.
    if (binding.kind === 'expression' && binding.isPersistent) series = constant(requestValueAtBar(series, 0))
    // Without this, a definition would be worked out again at each use. In a chain of 20 variables
    // that each read the one before twice, the first would be evaluated about a million times.
    this.definitions.set(binding, series)
    return series
  }

  /** Fields of objects and members of enums are read. Any other member, such as `syminfo.mintick`, is na. */
  private member(node: MemberExpression, names: Names): RequestSeries {
    const name = dottedNameOf(node) ?? ''
    // The order matters: math constants win over the script's names, and these over indicators. An
    // indicator written without parentheses is called without arguments.
    if (CONSTANTS.has(name)) return constant(CONSTANTS.get(name)!)
    if (names.bindings.has(name)) return this.lookUp(name, names)
    const indicator = REQUEST_INDICATORS.get(name)
    if (indicator) return this.callIndicator(indicator, { args: [] }, names)
    if (priceSeriesOf(dottedNameOf(node.object) ?? '', this.bars)) fail(`暂不支持的成员访问: ${name}`)
    const fieldOf = (object: PineValue) =>
      object instanceof PineUdtObject
        ? object.get(node.property)
        : isPineEnum(object)
          ? object.members.get(node.property)?.value
          : null
    return scalar(
      this.valuesOf(this.evaluate(node.object, names), `暂不支持的成员访问: ${name}`).map(
        (object) => fieldOf(object) ?? null,
      ),
    )
  }

  /** "+" joins texts when either side is one. */
  private combineRequestValues(operator: BinaryExpression['operator'], left: RequestSeries, right: RequestSeries) {
    const refusal = '暂不支持 tuple 算术运算'
    // A scalar series can hold a text on one bar and a number on the next, so it is decided pair
    // by pair below. Series of numbers can't hold any text and take the faster way.
    const mayBeText = (series: RequestSeries) =>
      series.kind === 'scalar' || (series.kind === 'constant' && typeof series.value === 'string')
    if (operator !== '+' || (!mayBeText(left) && !mayBeText(right)))
      return this.calculateColumns(operator, left, right, refusal)
    return zip(this.valuesOf(left, refusal), this.valuesOf(right, refusal), (a, b) => {
      const isText = operator === '+' && (typeof a === 'string' || typeof b === 'string')
      if (!isText) return fromNumber(ARITHMETIC[operator](numberOf(a), numberOf(b)))
      // na joins as an empty text, so `"x" + na` is "x".
      const [first, second] = [pineStr(a ?? ''), pineStr(b ?? '')]
      // Reserved before the texts are joined, and again for each bar, as each one makes a text of
      // its own.
      this.run.budgets.reserveRuntimeString(first.length + second.length, '字符串拼接')
      return first + second
    })
  }

  private call(node: FunctionCall, names: Names): RequestSeries {
    const name = dottedNameOf(node.callee) ?? fail('无法解析函数名')
    // The script's own functions are looked up first, so one that shares its name with a built-in
    // function replaces it here as well.
    const userFunction = names.functions.get(name)
    if (userFunction) return this.callUserFunction(userFunction, node, names)
    const input = this.inputs.get(name)
    if (input) return this.callInput(name, input, node, names)
    if (name.startsWith('ta.'))
      return this.callIndicator(REQUEST_INDICATORS.get(name) ?? fail(`暂不支持的内置函数: ${name}`), node, names)
    if (name.startsWith('math.')) return this.callMath(name, node, names)
    if (name !== 'nz') fail(`暂不支持在请求上下文中执行函数: ${name}`)

    // `argumentsOf` leaves undefined where nothing was given, which is what sets off these
    // defaults. With only a `replacement`, the source is still reported as missing.
    const [source = fail('nz 缺少参数'), replacement = constant(0)] = this.argumentsOf(
      { params: ['x|source', 'replacement'] },
      node,
      names,
    )
    const refusal = '暂不支持 tuple nz'
    return zip(this.valuesOf(source, refusal), this.valuesOf(replacement, refusal), (a, b) => (isPineNa(a) ? b : a))
  }

  /** The arguments that a parameter takes, by its position. */
  private argumentsOf(
    callee: Pick<PineBuiltin, 'params'>,
    { args }: Pick<FunctionCall, 'args'>,
    names: Names,
  ): (RequestSeries | undefined)[] {
    const series: (RequestSeries | undefined)[] = []
    const positions = matchArguments(
      callee,
      args.map(({ name }) => name),
    )
    for (const [written, position] of positions.entries()) {
      // An argument without a matching parameter has a negative position. It is left out and not
      // even evaluated.
      if (position >= 0) series[position] = this.evaluate(args[written]!.value, names)
    }
    // Fills the holes with undefined. If only the second parameter was given, `map` and `every`
    // would skip the hole at index 0, and `callMath` would not notice the missing argument.
    return Array.from(series)
  }

  /** The function itself runs, so that an input has the same value inside a request as outside. */
  private callInput(fnName: string, input: PineBuiltin, node: FunctionCall, names: Names): RequestSeries {
    const args = this.argumentsOf(input, node, names)
    const shape = shapeOfCall(node.args.map(({ name }) => name))
    const handler = input.bind({
      run: this.run,
      callSite: { ...shape, line: node.line, col: node.column, libraryPath: '', fnName, key: '' },
    })
    const valueAt = (index: number) =>
      fromResult(handler(...args.map((series) => series && requestValueAtBar(series, index))))
    // With constant arguments the handler runs once for all bars, otherwise once for each.
    // Arguments left out stay undefined in both cases.
    const isConstant = args.every((series) => series === undefined || series.kind === 'constant')
    return isConstant ? constant(valueAt(0)) : scalar(Array.from(this.bars.time, (_, index) => valueAt(index)))
  }

  private callMath(name: string, node: FunctionCall, names: Names): RequestSeries {
    const apply = MATH_FUNCTIONS.get(name) ?? fail(`暂不支持的 math 函数: ${name}`)
    const refusal = `暂不支持的 math 参数: ${name}`
    const args = this.argumentsOf({ params: MATH_PARAMS }, node, names).map((series) => series ?? fail(refusal))
    // `Math.max` declares two parameters, so `math.max(close)` is refused here although JavaScript
    // would accept a single number.
    if (args.length < apply.length) fail(refusal)
    // Its second argument is the number of decimals.
    const compute = name === 'math.round' ? (x: number, precision = 0) => roundToDecimals(x, precision) : apply
    return this.calculate(args, refusal, compute)
  }

  private callIndicator(indicator: RequestIndicator, node: Pick<FunctionCall, 'args'>, names: Names): RequestSeries {
    const { bars } = this
    const args = this.argumentsOf(indicator, node, names)
    const { params } = indicator
    // The parameters can depend on how the call is written, so the names are resolved for this
    // very call.
    const listed = typeof params === 'function' ? params(shapeOfCall(node.args.map(({ name }) => name))) : params
    const valuesFor = (name: string) => {
      // A name that isn't listed gives index -1 and thus undefined, just like an argument that was
      // left out.
      const series = args[listed.findIndex((param) => param.split('|')[0] === name)]
      if (series?.kind === 'tuple') throw new PineRuntimeError('当前表达式不支持 tuple 参与数值运算')
      return series
    }
    // The indicator takes one number for all bars, so the first bar's value is used only if the
    // other bars agree with it. An argument that is na gets the fallback, as a missing one does.
    const number = (name: string, fallback: number) => {
      const given = valuesFor(name)
      const value = numberOf(given ? requestValueAtBar(given, 0) : null)
      if (given && !isConstant(given, bars.length)) fail(`暂不支持逐 K 线变化的参数: ${name}`)
      return Number.isNaN(value) ? fallback : value
    }
    const series = (name: string, price = '') => {
      const given = valuesFor(name)
      // The price stands in only when the argument is missing, not when it is na. In a given
      // series infinite numbers become NaN, written into a new column so that the shared one stays
      // as it was.
      return (!given && priceSeriesOf(price, bars)) || this.numbersOf(given ?? constant(null), '').map(finite)
    }
    const length = (name: string, fallback: number) => {
      // Lengths are whole and at least 1: 14.9 becomes 14, and 0 becomes 1. The work noted is bars
      // times length, with the length capped at the number of bars: 1000 bars and a length of 5000
      // count as 1,000,000.
      const count = Math.max(1, Math.floor(number(name, fallback)))
      this.run.budgets.noteWork(bars.length * Math.min(count, bars.length))
      return count
    }
    // The offset is resolved for each time anew, since that of a zone can change during the year.
    const dayOf = (time: number) => barPeriodStart(time, DAY, resolveScriptUtcOffset(this.run, time))
    const result = indicator.compute({ bars, series, number, length, dayOf })
    // A single column is a typed array, for which `Array.isArray` is false. A list is either
    // several columns, which make a tuple, or one boolean per bar.
    if (!Array.isArray(result)) return fromColumn(result)
    return result[0] instanceof Float64Array
      ? { kind: 'tuple', items: (result as Column[]).map(fromColumn) }
      : scalar(result as boolean[])
  }

  private callUserFunction(called: CapturedFunction, node: FunctionCall, names: Names): RequestSeries {
    const { params, body } = called.declaration
    // Checked before the arguments are evaluated. `evaluateBody` passes over statements it doesn't
    // know, so nothing else would report them.
    const refused = findRefusedStatement(body)
    if (refused) fail(`暂不支持的函数体语句: ${refused.type}`)
    const args = this.argumentsOf({ params: params.map(({ name }) => name) }, node, names)
    const inner: Names = { bindings: called.bindings, functions: called.functions, scope: new Map() }
    for (const [index, { name, defaultValue }] of params.entries()) {
      // Parameters are set from left to right, and a default value is evaluated among the names of
      // the function. It can therefore read the parameters before it, but nothing of the caller's.
      inner.scope.set(name, args[index] ?? (defaultValue ? this.evaluate(defaultValue, inner) : constant(null)))
    }
    return this.evaluateBody(body, inner)
  }

  /** The value of the last statement. */
  private evaluateBody(body: readonly Statement[], outer: Names): RequestSeries {
    // A copy, so what a branch writes doesn't reach the block around it. Nothing is lost by that,
    // because an `if` is only accepted as the last statement and no later one could read the
    // variable.
    const scope = new Map(outer.scope)
    let result: RequestSeries = constant(null)
    for (const [index, statement] of body.entries()) {
      // Worked out for each statement in turn: with `a = close` and then `b = a[1]`, only `b` is
      // unsettled at the second one, so `a[1]` can be read. Within a branch the set of the
      // surrounding `if` stays in force.
      const names = { ...outer, scope, unsettled: outer.unsettled ?? namesWrittenFrom(body, index) }
      if (statement.type === 'ExpressionStatement') {
        result = this.evaluate(statement.expression, names)
      } else if (statement.type === 'VariableDeclaration') {
        const value = (result = this.evaluate(statement.initializer, names))
        // Names beyond the end of the tuple get na. If the value is no tuple, all names get that
        // same series, so destructuring na makes each of them na.
        const itemAt = (index: number) => (value.kind === 'tuple' ? (value.items[index] ?? constant(null)) : value)
        if (!statement.destructuredNames) names.scope.set(statement.name, value)
        for (const [index, name] of statement.destructuredNames?.entries() ?? []) names.scope.set(name, itemAt(index))
      } else if (statement.type === 'Assignment') {
        const { name, operator } = statement
        const value = this.evaluate(statement.value, names)
        result =
          operator === ':='
            ? value
            : this.combineRequestValues(operator[0] as BinaryExpression['operator'], this.lookUp(name, names), value)
        names.scope.set(name, result)
      } else if (statement.type === 'IfStatement') {
        result = this.evaluateIf(statement, names)
      }
    }
    return result
  }

  private evaluateIf({ condition, consequent, alternate = [] }: IfStatement, names: Names): RequestSeries {
    const conditions = this.valuesOf(this.evaluate(condition, names), '不支持 tuple 条件表达式')
    // An `else if` comes as a single statement and an `else` as a list, which `flat` brings into
    // one form. Without either the list is empty, and its value is na.
    return choose(conditions, this.evaluateBody(consequent, names), this.evaluateBody([alternate].flat(), names))
  }
}

/**
 * The first statement of a function's body that a request can't work out. It knows expressions, assignments and, at the
 * end of a block, an `if`.
 */
export function findRefusedStatement(body: readonly Statement[]): Statement | undefined {
  for (const statement of body) {
    const { type } = statement
    if (type === 'ExpressionStatement' || type === 'Assignment') continue
    // Only plain declarations pass. A variable that keeps its value from bar to bar can't be
    // worked out one statement at a time for all bars.
    if (type === 'VariableDeclaration' && statement.varType === 'none') continue
    // An `if` further up is refused because `evaluateBody` drops what its branches write.
    if (type !== 'IfStatement' || statement !== body.at(-1)) return statement
    return findRefusedStatement(statement.consequent) ?? findRefusedStatement([statement.alternate ?? []].flat())
  }
  return undefined
}

/** The names that the statements from an index on write, within their branches too. */
export function namesWrittenFrom(body: readonly Statement[], index: number): ReadonlySet<string> {
  // The statement at the index counts as well, since `x := x[1] + 1` both reads and writes `x`.
  const names = new Set<string>()
  for (const statement of body.slice(index)) {
    walk(statement, (node) => {
      if (node.type === 'Assignment') names.add(node.name)
      if (node.type === 'VariableDeclaration') for (const name of node.destructuredNames ?? [node.name]) names.add(name)
    })
  }
  return names
}

/** A tuple gives a list. */
export function requestValueAtBar(series: RequestSeries, index: number): PineValue {
  // An index outside the bars gives na, except for a constant, which has the same value
  // everywhere.
  switch (series.kind) {
    case 'constant':
      return series.value
    case 'numbers':
      return fromFinite(series.numbers[index] ?? NaN)
    case 'scalar':
      return series.values[index] ?? null
    case 'tuple':
      return series.items.map((item) => requestValueAtBar(item, index))
  }
}

/** The values of the first `length` bars. */
export function listOf(series: Exclude<RequestSeries, { kind: 'tuple' }>, length: number): PineValue[] {
  // Only a constant needs `length`, as the others already have a value for each of their bars. The
  // values of a scalar series are handed out uncopied, so callers must not change them.
  if (series.kind === 'constant') return Array<PineValue>(length).fill(series.value)
  return series.kind === 'scalar' ? series.values : Array.from(series.numbers, fromFinite)
}

function isConstant(series: Exclude<RequestSeries, { kind: 'tuple' }>, length: number): boolean {
  if (series.kind === 'constant') return true
  const [first, ...others] = listOf(series, length)
  // na is null in this list and so equals itself, which NaN would not. No bars, or a single one,
  // count as constant.
  return others.every((value) => value === first)
}

function choose(conditions: PineValue[], consequent: RequestSeries, alternate: RequestSeries): RequestSeries {
  if (consequent.kind !== 'tuple' && alternate.kind !== 'tuple') {
    const [whenTrue, whenFalse] = [listOf(consequent, conditions.length), listOf(alternate, conditions.length)]
    // A condition that is na picks the alternate.
    return scalar(conditions.map((condition, index) => (isTruthy(condition) ? whenTrue : whenFalse)[index]!))
  }
  // Tuples are chosen from item by item, so both sides need the same number of items.
  if (consequent.kind !== 'tuple' || alternate.kind !== 'tuple' || consequent.items.length !== alternate.items.length) {
    fail('条件表达式的两个分支类型不一致')
  }
  return {
    kind: 'tuple',
    items: consequent.items.map((item, index) => choose(conditions, item, alternate.items[index]!)),
  }
}

/**
 * Both lists must have one value per bar, since the right one is read at the indexes of the left.
 */
function zip(left: PineValue[], right: PineValue[], combine: (a: PineValue, b: PineValue) => PineValue): RequestSeries {
  return scalar(left.map((value, index) => combine(value, right[index]!)))
}

function scalar(values: PineValue[]): RequestSeries {
  return { kind: 'scalar', values }
}

function constant(value: PineValue) {
  return { kind: 'constant', value } as const
}

function fromColumn(numbers: Column): RequestSeries {
  return { kind: 'numbers', numbers }
}

/**
 * Columns hold na as NaN, while script values hold it as null. This is the way out of a column,
 * and infinite numbers become na on it too.
 */
function fromFinite(value: number): PineValue {
  return Number.isFinite(value) ? value : null
}

function stepOf(column: Column): number {
  // With a single bar even a full column has length 1. A step of 0 is still right then, as only
  // index 0 is read.
  return column.length > 1 ? 1 : 0
}

/** An infinite number counts as na wherever something is worked out from it. */
function finite(value: number): number {
  // 5 - 5 is 0, but Infinity - Infinity and NaN - NaN are both NaN, so one comparison catches both
  // cases.
  return value - value === 0 ? value : NaN
}

function numberOf(value: PineValue): number {
  const number = toNumber(value)
  return Number.isFinite(number) ? number : NaN
}

function isTruthy(value: PineValue): boolean {
  // A list is true if it has elements; other values follow JavaScript, so 0 and an empty text are
  // false.
  return !isPineNa(value) && Boolean(elementsOf(value)?.length ?? value)
}

function failOfItself(name: string): never {
  return fail(`无法在其他 K 线上重算引用自身的变量: ${name}`)
}

function fail(reason: string): never {
  // The kind of error matters: `SecurityRequests` turns a `PineRuntimeError` into a logged reason
  // and an empty answer, but lets any other error pass. Since this never returns, it can stand
  // behind `??` where a value is missing.
  throw new PineRuntimeError(`request.security ${reason}`)
}
