// Works out, without running a script, every symbol that it may request. A worker can't fetch, so their bars are loaded
// before the run. This runs on the page's thread, and its work is bounded whatever the script.
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { Expression, FunctionCall, FunctionDeclaration, PineNode, Statement } from '#pine/syntax/PineAst.ts'
import { childrenOf, dottedNameOf } from '#pine/syntax/walk.ts'
import {
  combineTexts,
  EMPTY_TEXT,
  Environment,
  mapTexts,
  MAX_CANDIDATES,
  textsOf,
  unionOf,
  type PreflightValueSet,
} from './preflightValues.ts'
import { argumentOf, FunctionIndex, libraryTreesOf, treeOf } from './scriptTrees.ts'

/** After this many expressions, each function is walked only once more, with unknown arguments. */
const MAX_EVALUATIONS = 20_000

/**
 * The units for which each `timeframe` flag holds. On a chart in minutes, `isminutes` and
 * `isintraday` become the text `true` and `isdwm` becomes `false`.
 */
const UNITS_BY_NAME: Record<string, PineTimeframeInfo['unit'][]> = {
  isseconds: ['seconds'],
  isminutes: ['minutes'],
  isintraday: ['seconds', 'minutes'],
  isdaily: ['days'],
  isweekly: ['weeks'],
  ismonthly: ['months'],
  isdwm: ['days', 'weeks', 'months'],
}

/**
 * Here the result depends on the first argument alone. A marker in front makes a symbol text of
 * its own: `ticker.renko("abc")` gives `__RENKO__:abc`, which is a different candidate from `abc`.
 */
const TEXT_FUNCTIONS = new Map<string, (text: string) => string>([
  ['str.upper', (text) => text.toUpperCase()],
  ['str.lower', (text) => text.toLowerCase()],
  ['str.trim', (text) => text.trim()],
  ['ticker.modify', (text) => text],
  ['ticker.standard', (text) => text],
  ['ticker.heikinashi', (text) => text],
  ['ticker.renko', (text) => `__RENKO__:${text}`],
  ['ticker.kagi', (text) => `__KAGI__:${text}`],
  ['ticker.linebreak', (text) => `__LINEBREAK__:${text}`],
  ['ticker.pointfigure', (text) => `__PNF__:${text}`],
])

export interface PreflightOptions {
  prefix?: string
  ticker?: string
  tickerId?: string
  /** The run's, by the application's name for it. */
  timeframe?: string
  /** What the user has put in place of the inputs' defaults, by title. */
  inputOverrides?: ReadonlyMap<string, number | string>
}

export interface CrossSymbolRequests {
  /** In upper case, in the order in which they were found. The chart's own symbol may be among them. */
  symbols: string[]
  /**
   * Has an entry for each of `symbols`. Its set stays empty when the symbol is requested only on
   * the chart's timeframe or on one that can't be told.
   */
  timeframesBySymbol: Map<string, Set<string>>
  /** The symbols that are also requested on the chart's timeframe, or on one that can't be told. */
  symbolsOnChartTimeframe: Set<string>
  /** The timeframes requested for the empty symbol, which means the chart's. */
  timeframesWithoutSymbol: Set<string>
}

/** The first source is the script, the others are its libraries. Throws when the symbols can't be told. */
export function analyzeCrossSymbolRequests(
  [main = '', ...libraries]: readonly string[],
  options: PreflightOptions = {},
): CrossSymbolRequests {
  const program = treeOf(main)
  // The index covers the libraries too, but only the script's top level is walked from here. A
  // library function is walked when a call reaches it.
  const preflight = new CrossSymbolPreflight(new FunctionIndex([program, ...libraryTreesOf(libraries)]), options)
  preflight.walkBlock(program.body, new Environment())
  return preflight.requests
}

/**
 * Walks the script with sets of possible texts in place of values. Statements update an
 * `Environment`, expressions give a set or the marker `unknown` or `tooMany`, and each request met
 * on the way adds to `requests`. An instance serves one analysis, since its count and stored
 * values build up during the walk.
 */
class CrossSymbolPreflight {
  readonly requests: CrossSymbolRequests = {
    symbols: [],
    timeframesBySymbol: new Map(),
    symbolsOnChartTimeframe: new Set(),
    timeframesWithoutSymbol: new Set(),
  }
  /**
   * What the dotted built-in names stand for. A name that isn't in here evaluates to `unknown`.
   */
  private readonly members: Map<string, PreflightValueSet>
  /**
   * The functions whose bodies are being walked. A call to one of them gives `unknown`, which ends
   * a recursion.
   */
  private readonly activeFunctions = new Set<FunctionDeclaration>()
  /** The script's variables can't change during a call, so until the outermost one ends, equal calls have equal values. */
  private outermostCall = { globals: new Environment(), values: new Map<FunctionDeclaration, CallValues>() }
  /**
   * Used once the limit is passed. Unlike the values of `outermostCall`, these are kept until the
   * analysis ends.
   */
  private readonly valuesWithoutArguments = new Map<FunctionDeclaration, CallValues>()
  private evaluations = 0

  constructor(
    private readonly functions: FunctionIndex,
    private readonly options: PreflightOptions,
  ) {
    const { prefix = '', ticker = '', tickerId = '', timeframe = '' } = options
    // Without a `tickerId`, the bare ticker takes its place.
    const names = { prefix, ticker, root: ticker, tickerid: tickerId.trim() || ticker }
    this.members = new Map(
      Object.entries(names).map(([name, text]) => [`syminfo.${name}`, textsOf([text.trim().toUpperCase()])]),
    )
    // The empty timeframe means the chart's.
    this.members.set('timeframe.period', EMPTY_TEXT)
    // When the timeframe can't be parsed the flags stay unset, so a choice that depends on one
    // keeps the values of both sides.
    const unit = parsePineTimeframe(timeframe)?.unit
    for (const [name, named] of Object.entries(UNITS_BY_NAME)) {
      if (unit) this.members.set(`timeframe.${name}`, textsOf([String(named.includes(unit))]))
    }
  }

  /** A block has the value of its last statement. */
  walkBlock(statements: readonly Statement[], variables: Environment): PreflightValueSet {
    // `map` walks all statements in order, which the assignments and requests among them need;
    // `at(-1)` then merely picks the value. An empty block gives the empty text.
    return statements.map((statement) => this.walkStatement(statement, variables)).at(-1) ?? EMPTY_TEXT
  }

  private walkStatement(node: Statement, variables: Environment): PreflightValueSet {
    const evaluate = (...parts: (Expression | undefined)[]) => {
      for (const part of parts) if (part) this.evaluate(part, variables)
    }
    switch (node.type) {
      case 'VariableDeclaration':
        return variables.set(node.name, this.evaluate(node.initializer, variables))
      case 'Assignment': {
        const value = this.evaluate(node.value, variables)
        // Texts are followed through `:=` and `+=` only. After any other operator the variable is
        // `unknown`.
        if (node.operator !== '+=') return variables.set(node.name, node.operator === ':=' ? value : 'unknown')
        return variables.set(node.name, combineTexts(variables.get(node.name) ?? 'unknown', value))
      }
      case 'MemberAssignment':
        return this.evaluate(node.value, variables)
      case 'ExpressionStatement':
        return this.evaluate(node.expression, variables)
      case 'IfStatement':
        evaluate(node.condition)
        // Both branches are walked whatever the condition says. A missing `else` becomes an empty
        // block, the path on which nothing is assigned.
        return this.walkBranches([node.consequent, [node.alternate ?? []].flat()], variables)
      case 'SwitchStatement': {
        evaluate(node.expression, ...node.cases.map(({ value }) => value))
        const value = this.walkBranches([...node.cases.map(({ body }) => body), node.defaultCase ?? []], variables)
        return node.assignTo ? variables.set(node.assignTo, value) : value
      }
      case 'ForStatement':
        evaluate(node.start, node.end, node.step)
        return this.walkLoop(node.body, variables)
      case 'ForInStatement':
        evaluate(node.iterable)
        return this.walkLoop(node.body, variables)
      case 'WhileStatement':
      case 'OnceStatement':
        evaluate(node.condition)
        return this.walkLoop(node.body, variables)
      case 'DeclarationStatement':
        evaluate(...node.args.map(({ value }) => value))
        return EMPTY_TEXT
      case 'TypeDeclaration':
        evaluate(...node.fields.map(({ defaultValue }) => defaultValue))
        return EMPTY_TEXT
      // The body of a declared function isn't walked here but at its calls, where the arguments
      // are known.
      default:
        return EMPTY_TEXT
    }
  }

  private walkBranches(blocks: readonly (readonly Statement[])[], variables: Environment): PreflightValueSet {
    // Each branch starts from the same variables and assigns in an `Environment` of its own, so
    // that one doesn't see what another assigned. They can be merged only after all have been
    // walked.
    const branches = blocks.map(() => new Environment(variables))
    const value = unionOf(blocks.map((block, index) => this.walkBlock(block, branches[index]!)))
    variables.merge(branches)
    return value
  }

  private walkLoop(body: readonly Statement[], variables: Environment): PreflightValueSet {
    // The empty block stands for a body that doesn't run at all.
    this.walkBranches([[], body], variables)
    return EMPTY_TEXT
  }

  /** Parts whose value is of no use are evaluated too, since a request may stand anywhere. */
  private evaluate(node: PineNode, variables: Environment): PreflightValueSet {
    // Only `callUserFunction` looks at this count, so passing the limit doesn't break off an
    // expression halfway.
    this.evaluations++
    const valueOf = (part: PineNode) => this.evaluate(part, variables)
    switch (node.type) {
      case 'StringLiteral':
      case 'NumberLiteral':
      case 'ColorLiteral':
        return textsOf([String(node.value)])
      // A flag may change during the run, so that both sides of a choice are needed.
      case 'BooleanLiteral':
        return 'unknown'
      case 'NaLiteral':
        // As a symbol or a timeframe, na therefore means the chart's own.
        return EMPTY_TEXT
      case 'Identifier':
        return variables.get(node.name) ?? 'unknown'
      case 'MemberExpression':
        // Walked only for the requests it may contain; the lookup goes by the whole dotted name.
        valueOf(node.object)
        return this.members.get(dottedNameOf(node) ?? '') ?? 'unknown'
      case 'ParenExpression':
        return valueOf(node.expression)
      case 'ConditionalExpression': {
        // Both sides are walked even when the condition is settled, but then only the chosen one
        // gives the value. On a chart in minutes, `timeframe.isdaily ? "A" : "B"` gives just `B`.
        const isTrue = truthOf(valueOf(node.condition))
        const [consequent, alternate] = [valueOf(node.consequent), valueOf(node.alternate)]
        return isTrue === undefined ? unionOf([consequent, alternate]) : isTrue ? consequent : alternate
      }
      case 'LogicalExpression': {
        // One side can decide alone: a true one settles `or` and a false one settles `and`, even
        // if the other is unknown. With no deciding side, the result is open unless both are
        // known.
        const sides = [truthOf(valueOf(node.left)), truthOf(valueOf(node.right))]
        const deciding = node.operator === 'or'
        if (sides.includes(deciding)) return textsOf([String(deciding)])
        return sides.includes(undefined) ? 'unknown' : textsOf([String(!deciding)])
      }
      case 'BinaryExpression': {
        const [left, right] = [valueOf(node.left), valueOf(node.right)]
        // Only `+` joins texts. A comparison stays `unknown` even when both of its sides are
        // known.
        if (node.operator !== '+') return 'unknown'
        // Joining two large sets is as much work as that many expressions.
        if (typeof left !== 'string' && typeof right !== 'string') this.evaluations += left.size * right.size
        return combineTexts(left, right)
      }
      case 'FunctionCall':
        return this.call(node, variables)
      default:
        childrenOf(node).forEach(valueOf)
        return 'unknown'
    }
  }

  private call(call: FunctionCall, variables: Environment): PreflightValueSet {
    const name = dottedNameOf(call.callee) ?? ''
    if (name === 'request.security' || name === 'request.security_lower_tf') return this.recordRequest(call, variables)
    // Without a default, the input stands for the chart's symbol. The constructor sets that name
    // in every case, hence the `!`.
    if (name === 'input.symbol') return this.readInput(call, variables, this.members.get('syminfo.tickerid')!)
    if (name === 'input.string' || name === 'input.timeframe') return this.readInput(call, variables, EMPTY_TEXT)
    const { callee } = call
    // A callee without a dotted name, as in `f(x).g()`, is looked up by what follows its last dot.
    const declarations = this.functions.find(name || (callee.type === 'MemberExpression' ? callee.property : ''))
    // Which type an object has isn't known, so a method may be that of any type.
    if (declarations.length > 1 && !declarations.every(({ isMethod }) => isMethod))
      throw new Error(`Cross-symbol preflight found ambiguous function "${name}"`)
    if (declarations.length > 0)
      return unionOf(declarations.map((declaration) => this.callUserFunction(declaration, call, variables)))

    // Such a callee may itself contain a request, as in `f(request.security(…)).g()`.
    if (!name) this.evaluate(callee, variables)
    // All arguments are walked for requests, though at most the first two count towards the value.
    const [first = 'unknown', second = 'unknown'] = call.args.map(({ value }) => this.evaluate(value, variables))
    // `ticker.new("A", "B")` gives `A:B`, and with an empty prefix just `B`.
    if (name === 'ticker.new')
      return combineTexts(first, second, (prefix, code) => (prefix ? `${prefix}:${code}` : code))
    const change = TEXT_FUNCTIONS.get(name)
    // A symbol that comes from a function outside the table is `unknown`, and requesting it ends
    // the analysis with an error.
    return change ? mapTexts(first, change) : 'unknown'
  }

  /**
   * Gathers all that the input may hold: its default or the fallback, its options and the user's
   * text. The default stays in even when it is overridden, so the outcome may name more symbols
   * than the run requests.
   */
  private readInput(call: FunctionCall, variables: Environment, fallback: PreflightValueSet): PreflightValueSet {
    const title = argumentOf(call, 'title', 1)
    // Overrides are kept by title, so only a title written as a literal can find one.
    const override = title?.type === 'StringLiteral' && this.options.inputOverrides?.get(title.value)
    const defval = argumentOf(call, 'defval', 0)
    // The third argument of `input.symbol` is its tooltip, not a list of options.
    const options = dottedNameOf(call.callee) === 'input.symbol' ? undefined : argumentOf(call, 'options', 2)
    const choices = options?.type === 'ArrayExpression' ? options.elements : options ? [options] : []
    return unionOf([
      defval ? this.evaluate(defval, variables) : fallback,
      ...choices.map((choice) => this.evaluate(choice, variables)),
      textsOf(typeof override === 'string' ? [override] : []),
    ])
  }

  private callUserFunction(declaration: FunctionDeclaration, call: FunctionCall, variables: Environment) {
    if (this.activeFunctions.has(declaration)) return 'unknown'
    // Evaluated in the caller's variables at each call, so that requests inside the arguments are
    // found even when the function's value is already stored.
    const given = this.functions
      .argumentsFor(declaration, call)
      .map((arg) => (arg ? this.evaluate(arg, variables) : EMPTY_TEXT))
    // Assignments between two outermost calls may change what a function reads from the script, so
    // stored values don't outlive one.
    if (this.activeFunctions.size === 0) this.outermostCall = { globals: variables, values: new Map() }
    // Past the limit the body sees only unknown arguments. If it requests a symbol taken from a
    // parameter, the analysis fails rather than leaving symbols out.
    const isExhausted = this.evaluations > MAX_EVALUATIONS
    const args = isExhausted ? given.map(() => 'unknown' as const) : given
    const known = isExhausted ? this.valuesWithoutArguments : this.outermostCall.values
    const values: CallValues = known.get(declaration) ?? new Map()
    known.set(declaration, values)

    // A marker stays a string and a set becomes a list, so the marker `unknown` gives
    // `["unknown"]` and the text of that name `[["unknown"]]`.
    const key = JSON.stringify(args.map((value) => (typeof value === 'string' ? value : [...value])))
    if (!values.has(key)) {
      // The parameters lie over the script's variables, not over the caller's, so a function can't
      // see the locals of the one that calls it.
      const locals = new Environment(this.outermostCall.globals)
      declaration.params.forEach(({ name }, index) => locals.set(name, args[index]!))
      this.activeFunctions.add(declaration)
      values.set(key, this.walkBlock(declaration.body, locals))
      // An error during the walk skips this, which does no harm, as nothing in the class catches
      // it and the analysis ends.
      this.activeFunctions.delete(declaration)
    }
    return values.get(key)!
  }

  private recordRequest(call: FunctionCall, variables: Environment): 'unknown' {
    // Kept by argument node, so that each argument is walked once, the requested expression
    // included. Requests nested in it are recorded before this one.
    const values = new Map(call.args.map(({ value }) => [value, this.evaluate(value, variables)]))
    const [symbols, timeframes = EMPTY_TEXT] = [argumentOf(call, 'symbol', 0), argumentOf(call, 'timeframe', 1)].map(
      (argument) => argument && values.get(argument),
    )
    // A symbol that can't be told ends the analysis, while such a timeframe merely counts as the
    // chart's.
    if (symbols === 'tooMany') throw candidateLimitError()
    if (symbols === 'unknown') {
      const position = `${call.line}:${call.column}`
      throw new Error(`Cross-symbol preflight cannot statically resolve request.security symbol at ${position}`)
    }
    // Both markers are strings and lead to the one empty period.
    const periods = typeof timeframes === 'string' ? [''] : [...timeframes].map((text) => text.trim())
    // Without a symbol argument nothing is added.
    for (const symbol of symbols ?? []) this.addCandidate(symbol.trim().toUpperCase(), periods)
    return 'unknown'
  }

  private addCandidate(symbol: string, periods: readonly string[]): void {
    const { symbols, timeframesBySymbol, symbolsOnChartTimeframe, timeframesWithoutSymbol } = this.requests
    if (symbol && !timeframesBySymbol.has(symbol)) {
      // `push` returns the new length, so exactly `MAX_CANDIDATES` symbols still pass.
      if (symbols.push(symbol) > MAX_CANDIDATES) throw candidateLimitError()
      timeframesBySymbol.set(symbol, new Set())
    }
    for (const period of periods) {
      // By now only the empty symbol has no entry, so its timeframes go to the set without a
      // symbol.
      if (period) (timeframesBySymbol.get(symbol) ?? timeframesWithoutSymbol).add(period)
      else symbolsOnChartTimeframe.add(symbol)
    }
  }
}

/** Undefined when the value may be either. */
function truthOf(value: PreflightValueSet): boolean | undefined {
  // Several candidates, or a marker, leave the answer open, as does a single text other than
  // `true` and `false`.
  if (typeof value === 'string' || value.size !== 1) return undefined
  return value.has('true') ? true : value.has('false') ? false : undefined
}

/** A function's values, by its arguments. */
type CallValues = Map<string, PreflightValueSet>

/**
 * Thrown for one argument with too many values as well as for too many symbols over all requests.
 */
function candidateLimitError(): Error {
  return new Error(`Cross-symbol candidate limit exceeded: ${MAX_CANDIDATES}`)
}
