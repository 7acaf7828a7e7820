/*
 * Walks the tree of a script once, in source order, and gathers its calls, its constants and the
 * places that deserve a finding. visitStatement and visit recurse through the tree and, on the
 * way, feed the block variables, the skipped places and a chain of definitions that tells what
 * each name last stood for. The current function and that chain are saved and put back around
 * function bodies. Questions about fixed values and about requests wait until the walk is over,
 * because a later call or assignment can change their answer. Readings are cached, so asking again
 * costs a look-up.
 */
import { lastPart, surveyFunction } from '#pine/interpreter/surveyNames.ts'
import type { ScriptModule } from '#pine/interpreter/ScriptModule.ts'
import { parsePineTimeframe } from '#pine/engine/pineTimeframe.ts'
import type {
  Assignment,
  ComparisonExpression,
  Expression,
  ForStatement,
  FunctionCall,
  FunctionDeclaration,
  LogicalExpression,
  MemberExpression,
  PineAst,
  SourcePosition,
  Statement,
  SwitchStatement,
  VariableDeclaration,
} from '#pine/syntax/PineAst.ts'
import { TYPE_KEYWORDS } from '#pine/syntax/tokens.ts'
import { dottedNameOf } from '#pine/syntax/walk.ts'
import { BlockVariables } from './BlockVariables.ts'
import { checkArguments } from './checkArguments.ts'
import { checkDeclaration } from './checkDeclaration.ts'
import { findDefinition, findUnrequestable, type Definition } from './findUnrequestable.ts'
import type { Finding } from './findings.ts'
import type { Owner } from './FixedValues.ts'
import { knownNames } from './KnownNames.ts'
import { findLostResult, resultsOf } from './lostResults.ts'
import { argumentOf } from './requests/scriptTrees.ts'
import { SkippedPlaces, type FunctionMemory } from './SkippedPlaces.ts'
import { suggestionFor } from './suggestions.ts'

/**
 * Unknown names are listed here as well as among the findings, so check isKnown before relying on
 * an entry. The position is copied from the node.
 */
export interface NameUse extends SourcePosition {
  name: string
  node: FunctionCall | MemberExpression
  isKnown: boolean
}

/**
 * The cache hands the same object to everyone who asks about the same script, so a caller that
 * changes a list here changes it for the others too.
 */
export interface ScriptReading {
  /** Every call of a dotted or plain name, in the order of the source. */
  calls: NameUse[]
  /** Every constant, such as `shape.circle`, that is written as a member of a namespace. */
  constants: NameUse[]
  /** Unknown names, and places that run otherwise than they read. Each place is listed once, in the order of the source. */
  findings: Finding[]
  /** The expressions of requests that a finding is about. */
  doubtfulRequests: Set<Expression>
  /** What its functions need from the bars on which they aren't called. */
  memories: ReadonlyMap<FunctionDeclaration, FunctionMemory>
}

/**
 * What a request asks for, together with what was known at that place. It is judged after the
 * walk, when the reader's own definitions and owner have moved on.
 */
interface Requested {
  readonly expression: Expression
  /** The chart's own bars are requested, on which everything has its value. */
  readonly isOfChart: boolean
  /**
   * The head of the chain as it stood at the request. Entries are added in front and not altered,
   * so keeping the head keeps the whole view.
   */
  readonly definitions: Definition | undefined
  readonly owner: Owner
}

const DECLARATION_WORDS = new Set(['indicator', 'strategy', 'study', 'library'])
const LOWER_TIMEFRAMES = 'request.security_lower_tf'
const OWN_SYMBOLS = new Set(['syminfo.tickerid', 'syminfo.ticker'])
/**
 * These field names are accepted on a variable even when no type of the script declares them.
 */
const POINT_FIELDS = ['index', 'time', 'price']
const TIME_FUNCTIONS = new Set(['time', 'time_close', 'timeframe.change'])
const REQUESTS = new Set(['request.security', 'request.security_lower_tf'])
/**
 * Matches `{0,date}` and `{1, time, HH:mm}`, but neither a plain `{0}` nor `{0,number}`.
 */
const DATE_PLACEHOLDER = /\{\d+\s*,\s*(?:date|time)\b/
const RSI = /^(?:ta\.)?rsi$/
const LAST_VERSION_OF_TWO_SERIES = 4
/** The oldest scripts write `red`, `histogram`, `dashed` and `tr` alone. */
const PREFIXES_OF_OLD_NAMES = ['color.', 'plot.style_', 'hline.style_', 'ta.']
/** From this version on, `and` and `or` skip their right side in the language itself. */
const FIRST_LAZY_VERSION = 6

/** By the tree for scripts without libraries, which run anew at every tick, and else by the module. */
const readings = new WeakMap<PineAst | ScriptModule, ScriptReading>()

/** Reads a script or a library by itself. */
export function readModule(module: ScriptModule): ScriptReading {
  // With imports the result also depends on the functions and variables of the libraries, which
  // the tree alone doesn't tell.
  const key = module.imports.size === 0 ? module.program : module
  // A reader is good for one read. Its lists, scopes and questions keep growing, so a second
  // read() on it would list every call twice.
  const reading = readings.get(key) ?? new ScriptReader(module).read()
  readings.set(key, reading)
  return reading
}

/** Walks the tree in the order of the source, and knows at each place which names the engine would find there. */
class ScriptReader {
  private readonly reading: ScriptReading
  private readonly known = knownNames()
  /**
   * Bare names of the methods that the script and its imports declare, so that `close.up()` is
   * found by `up` whatever stands before the dot.
   */
  private readonly methods = new Set<string>()
  private readonly fields = new Set(POINT_FIELDS)
  /**
   * The callback looks up this.reading when it is called, not here, because the constructor
   * assigns that field after this one is set up.
   */
  private readonly variables = new BlockVariables((finding) => this.reading.findings.push(finding))
  /**
   * Newest first, each entry linked to the one before it. Following the chain from here meets the
   * latest write to a name before the older ones.
   */
  private definitions: Definition | undefined = undefined
  /**
   * An argument that ends up in a request must be judged by the definitions at its call, not by
   * those inside the function that makes the request.
   */
  private readonly definitionsAtCalls = new Map<FunctionCall, Definition | undefined>()
  private readonly requested: Requested[] = []
  private readonly skipped: SkippedPlaces
  private readonly declaredFunctions = new Set<string>()
  /** The expressions that a function or an assigned branch ends with. */
  private readonly results = new Set<Expression>()
  /** What can only be answered when the whole script has been read. */
  private readonly lastQuestions: (() => void)[] = []
  /**
   * visitFunction sets this for the length of a body and then puts the former value back, and it
   * is `undefined` at the top level.
   */
  private owner: Owner = undefined

  constructor(private readonly module: ScriptModule) {
    // Libraries go through the same cache as the script, so one that several scripts import as the
    // same module is read once.
    this.skipped = new SkippedPlaces(module, (library) => readModule(library).memories)
    const { memories } = this.skipped
    this.reading = { calls: [], constants: [], findings: [], doubtfulRequests: new Set(), memories }
    for (const { survey } of module.withImports()) {
      for (const { name, isMethod } of survey.functions) {
        if (isMethod) this.methods.add(name.slice(name.lastIndexOf('.') + 1))
      }
    }
    // Fields of all these types share one set, so `p.a` passes as soon as one of the types has a
    // field `a`.
    for (const { fields } of module.types.values()) for (const { name } of fields) this.fields.add(name)
  }

  read(): ScriptReading {
    const { program } = this.module
    this.readLapses()
    for (const statement of program.body) this.visitStatement(statement)
    // The order matters from here on: the skipped places, the postponed questions and the requests
    // all build on what the walk has noted about values and calls, so none of them may move above
    // the loop.
    this.reading.findings.push(...this.skipped.findings())
    for (const answer of this.lastQuestions) answer()
    this.judgeRequests()
    const places = new Set<string>()
    // Findings arrive out of order, since those about requests and skipped places come last. The
    // same place may also be reported repeatedly, for instance when two calls lead to one request.
    // Different codes at one place are all kept.
    this.reading.findings = this.reading.findings
      .sort((a, b) => a.line - b.line || a.column - b.column)
      .filter(({ code, line, column }) => {
        const place = `${code} ${line}:${column}`
        // `add` returns the set, which is truthy, so a new place is noted and kept in one
        // expression.
        return !places.has(place) && places.add(place)
      })
    return this.reading
  }

  private report(code: Finding['code'], { line, column }: SourcePosition, more: Partial<Finding> = {}): void {
    this.reading.findings.push({ code, line, column, ...more })
  }

  private readLapses(): void {
    let lastSkippedLine = 0
    for (const lapse of this.module.program.lapses ?? []) {
      if (lapse.kind === 'unclosedText') {
        this.report(lapse.isMultiline ? 'endlessText' : 'unclosedText', lapse)
      } else if (lapse.line !== lastSkippedLine) {
        // One skipped piece of a line is enough: in `x = close open more` the rest would just
        // repeat the message. Unclosed texts are reported apart from this and don't count here.
        lastSkippedLine = lapse.line
        // A skipped `=` after a statement that is merely a member, such as `p.a = 5`, was meant to
        // write a field, so the finding shows `p.a := …`. Other skipped pieces are reported with
        // their own text.
        const target = lapse.text === '=' && lapse.after?.type === 'ExpressionStatement' && lapse.after.expression
        const field = target && target.type === 'MemberExpression' ? dottedNameOf(target) : undefined
        if (field) this.report('assignsNothing', lapse, { params: { code: `${field} := …` } })
        else this.report('withoutEffect', lapse, { params: { code: lapse.text } })
      }
    }
  }

  private visitStatements(statements: readonly Statement[], names: readonly string[] = []): void {
    const before = this.definitions
    this.variables.within(() => {
      for (const name of names) {
        this.variables.declare(name)
        this.define({ name })
      }
      for (const statement of statements) this.visitStatement(statement)
    })
    // Whether the block has run shows only on the bar, so afterwards only the values of its variables are known.
    const written = new Set<string>()
    // Walks from the newest entry back to the head saved before the block, which gathers the names
    // written inside, also those of nested blocks. With `n = 5` before and `n := 9` within, the
    // chain afterwards holds `n` without a value, so neither 5 nor 9 is taken for granted.
    for (let last = this.definitions; last && last !== before; last = last.earlier) written.add(last.name)
    this.definitions = before
    for (const name of written) this.define({ name })
  }

  private visitStatement(node: Statement): void {
    switch (node.type) {
      case 'ExpressionStatement':
        // The type of a function's result may stand in front of its name, as a statement of its own.
        if (node.expression.type === 'Identifier' && this.module.types.has(node.expression.name)) return
        if (node.expression.type === 'FunctionCall') this.checkResult(node.expression)
        if (node.expression.type === 'ComparisonExpression') this.checkComparison(node.expression)
        return this.visit(node.expression)
      case 'VariableDeclaration':
        return this.visitDeclaration(node)
      case 'Assignment':
        // The value comes first, because in `x := x + 1` the right side still means the earlier
        // `x`.
        this.visit(node.value)
        return this.assign(node)
      case 'MemberAssignment':
        // Just the name of the object is looked up here, and the field is left unchecked.
        if (!this.isVariable(node.object)) this.reportName(node.object, node)
        return this.visit(node.value)
      case 'DeclarationStatement':
        for (const { value } of node.args) this.visit(value)
        this.reading.findings.push(...checkDeclaration(node))
        return
      case 'IfStatement':
        this.visit(node.condition)
        // Both branches share the condition, since a fixed one picks the same branch on every bar.
        // An `else if` is a statement of its own in the alternate, so its parts stand under both
        // conditions.
        return this.withinBranch([node.condition], () => {
          this.visitStatements(node.consequent)
          if (Array.isArray(node.alternate)) this.visitStatements(node.alternate)
          else if (node.alternate) this.visitStatement(node.alternate)
        })
      case 'SwitchStatement':
        return this.visitSwitch(node)
      case 'ForStatement':
        this.checkDirection(node)
        // The bounds are visited before the body's scope opens, so an `i` in them isn't the loop's
        // own variable.
        for (const part of [node.start, node.end, node.step]) if (part) this.visit(part)
        return this.visitStatements(node.body, [node.variable])
      case 'ForInStatement':
        this.visit(node.iterable)
        return this.visitStatements(node.body, [node.variable, node.indexVariable ?? node.variable])
      case 'WhileStatement':
      case 'OnceStatement':
        if (node.condition) this.visit(node.condition)
        return this.visitStatements(node.body)
      case 'FunctionDeclaration':
        return this.visitFunction(node)
      case 'TypeDeclaration':
        for (const { defaultValue } of node.fields) if (defaultValue) this.visit(defaultValue)
        return
      case 'EnumDeclaration':
      case 'ImportStatement':
      case 'BreakStatement':
      case 'ContinueStatement':
    }
  }

  private checkResult(call: FunctionCall): void {
    const name = dottedNameOf(call.callee) ?? ''
    const isOwn = this.methods.has(lastPart(name)) || this.module.functions.has(name)
    // A call that ends a function gives its value and isn't lost. The script's own functions are
    // left alone, and unknown names are reported by visitCall instead.
    if (isOwn || this.results.has(call) || !this.isFunction(name, call)) return
    this.reading.findings.push(...findLostResult(call))
  }

  /** `x == 5` in a line of its own, where it is no result of a function or a declaration. */
  private checkComparison(node: ComparisonExpression): void {
    const name = dottedNameOf(node.left)
    if (node.operator !== '==' || !name || this.results.has(node)) return
    this.report('assignsNothing', node, { params: { code: `${name} := …` } })
  }

  private visitDeclaration(node: VariableDeclaration): void {
    if (node.destructuredNames && node.initializer.type === 'FunctionCall')
      if (dottedNameOf(node.initializer.callee) === 'request.security_lower_tf')
        this.report('lowerTimeframeTuple', node.initializer)
    // The initializer is visited before the name is declared, so a name in it refers to what stood
    // there earlier.
    this.visit(node.initializer)
    const { name, initializer, varType, destructuredNames } = node
    for (const declared of destructuredNames ?? [name]) this.variables.declare(declared, node, varType !== 'none')
    for (const declared of destructuredNames ?? [name])
      this.skipped.noteValue(declared, [destructuredNames ? undefined : initializer])
    if (destructuredNames) {
      for (const declared of destructuredNames) this.define({ name: declared, tuple: node })
    } else {
      // What a `var` holds that is assigned further down comes from the bar before.
      const isReplaced = varType !== 'none' && this.module.survey.assignedNames.has(name)
      this.define({ name, value: isReplaced ? undefined : initializer })
    }
  }

  private define({ name, value, tuple, isParameter }: Omit<Definition, 'earlier'>): void {
    this.definitions = { name, value, tuple, isParameter, earlier: this.definitions }
  }

  private visitSwitch(node: SwitchStatement): void {
    if (node.assignTo !== undefined) for (const result of resultsOf([node])) this.results.add(result)
    if (node.expression) this.visit(node.expression)
    let conditions: readonly Expression[] = node.expression ? [node.expression] : []
    for (const { value, body } of node.cases) {
      // A case is only looked at when none before it matches.
      this.withinBranch(value === node.cases[0]!.value ? [] : conditions, () => this.visit(value))
      // Conditions pile up from case to case. With the cases `close > open => 1` and
      // `ta.cross(close, open) => 2`, the first value is looked at on every bar, while the second
      // is visited under `close > open` and gives skippedInBranch. A body also depends on its own
      // case, and the default on all of them.
      conditions = [...conditions, value]
      this.withinBranch(conditions, () => this.visitStatements(body))
    }
    this.withinBranch(conditions, () => this.visitStatements(node.defaultCase ?? []))
    if (node.assignTo === undefined) return
    const isPersistent = node.assignVarType !== undefined && node.assignVarType !== 'none'
    for (const name of node.destructuredNames ?? [node.assignTo]) this.variables.declare(name, node, isPersistent)
    const results = [...node.cases.map(({ body }) => body), node.defaultCase ?? []].map((body) => body.at(-1))
    // A branch that is empty, or ends with something other than an expression, gives `undefined`,
    // and so does a missing default.
    const values = results.map((last) => (last?.type === 'ExpressionStatement' ? last.expression : undefined))
    for (const name of node.destructuredNames ?? [node.assignTo]) {
      // The conditions count as origins beside the values: a choice between 1 and 2 still changes
      // when the condition does.
      this.skipped.noteValue(name, [...conditions, ...values])
      this.define({ name })
    }
  }

  private withinBranch(conditions: readonly Expression[], visitBranch: () => void): void {
    this.skipped.within('skippedInBranch', conditions, visitBranch)
  }

  private visitFunction(node: FunctionDeclaration): void {
    const { name, params, body } = node
    if (this.declaredFunctions.has(name)) this.report('declaredTwice', node, { params: { name } })
    this.declaredFunctions.add(name)
    // This must come before the body is visited, because checkResult and checkComparison ask there
    // whether an expression is a result.
    for (const result of resultsOf(body)) this.results.add(result)
    const { owner, definitions } = this
    this.owner = node
    const visitBody = () => {
      for (const parameter of params) {
        // A default value sees the parameters before it.
        if (parameter.defaultValue) this.visit(parameter.defaultValue)
        this.variables.declare(parameter.name)
        this.define({ name: parameter.name, isParameter: true })
      }
      for (const statement of body) this.visitStatement(statement)
    }
    this.skipped.withinFunction(node, () => this.variables.withinFunction(visitBody))
    this.owner = owner
    // What the body defined is dropped altogether, unlike after a block, whose written names stay
    // in the chain without a value.
    this.definitions = definitions
  }

  private assign({ name, operator, value, line, column }: Assignment): void {
    // After `x += 1` the value also depends on the old `x`, so the right side alone doesn't tell
    // it, and `undefined` is noted instead.
    const given = operator === ':=' ? value : undefined
    this.skipped.noteValue(name, [given])
    this.define({ name, value: given })
    // A plain `:=` replaces the value without looking at it, whereas `+=` and its like read the
    // variable first.
    if (operator === ':=') this.variables.overwrite(name)
    else this.variables.read(name)
    // isDeclared is asked and not isVariable, which also accepts names that are merely assigned.
    // With that, `count := 1` would vouch for itself and go unreported.
    if (!this.isDeclared(name)) this.reportName(name, { line, column })
  }

  private visit(node: Expression): void {
    switch (node.type) {
      case 'NumberLiteral':
      case 'StringLiteral':
      case 'BooleanLiteral':
      case 'NaLiteral':
      case 'ColorLiteral':
        return
      case 'Identifier':
        // read() stands first because it also notes the use, which a short-circuit would otherwise
        // skip.
        if (!this.variables.read(node.name) && !this.isVariable(node.name)) this.reportName(node.name, node)
        return
      case 'ParenExpression':
        return this.visit(node.expression)
      case 'ArrayExpression':
        return this.visitAll(node.elements)
      case 'UnaryExpression':
        return this.visit(node.operand)
      case 'BinaryExpression':
      case 'ComparisonExpression':
        return this.visitAll([node.left, node.right])
      case 'LogicalExpression':
        return this.visitLogical(node)
      case 'ConditionalExpression':
        this.visit(node.condition)
        return this.withinBranch([node.condition], () => this.visitAll([node.consequent, node.alternate]))
      case 'MemberExpression':
        return this.visitMember(node)
      case 'IndexExpression':
        // Just the object is looked back at; the index is an ordinary expression of the current
        // bar.
        this.skipped.noteLookBack(node, () => this.visit(node.object))
        return this.visit(node.index)
      case 'FunctionCall':
        return this.visitCall(node)
    }
  }

  private visitAll(nodes: readonly Expression[]): void {
    for (const node of nodes) this.visit(node)
  }

  private visitLogical({ operator, left, right }: LogicalExpression): void {
    this.visit(left)
    if (this.module.program.version >= FIRST_LAZY_VERSION) return this.visit(right)
    // In `close > open or f(close) > 50` the right side isn't reached when the left is true, hence
    // skippedWhenTrue. The left side always runs and is visited outside.
    const code = operator === 'and' ? 'skippedWhenFalse' : 'skippedWhenTrue'
    this.skipped.within(code, [left], () => this.visit(right))
  }

  private visitMember(node: MemberExpression): void {
    const name = dottedNameOf(node)
    // There is no dotted name when a call stands in the middle, as in `p.copy().a`. Then the field
    // is checked by itself and the object is visited as an expression.
    if (name === undefined) {
      if (!this.fields.has(node.property)) this.reportName(node.property, node)
      return this.visit(node.object)
    }
    const root = name.slice(0, name.indexOf('.'))
    this.variables.read(root)
    const isKnown =
      this.known.hasValue(name) ||
      this.module.survey.writtenNames.has(name) ||
      this.isEnumMember(name) ||
      (this.isWithinVariable(name) && this.hasKnownFields(name))
    // A variable named like a namespace hides it, so its members aren't listed as constants.
    if (node.object.type === 'Identifier' && this.known.namespaces.has(root) && !this.isVariable(root)) {
      this.reading.constants.push({ name, node, isKnown, line: node.line, column: node.column })
    }
    if (!isKnown) this.reportName(name, node)
  }

  private visitCall(node: FunctionCall): void {
    const { callee, args } = node
    const name = dottedNameOf(callee)
    // Noted for calls of all kinds, since it isn't known yet which of them pass something on to a
    // request.
    this.definitionsAtCalls.set(node, this.definitions)
    this.skipped.noteCall(node, name, () => this.visitArguments(node, name))
    if (name === undefined) {
      if (callee.type === 'MemberExpression') {
        this.visit(callee.object)
        if (!this.isMethod(callee.property)) this.reportCall(callee.property, node)
      }
      return
    }
    const isKnown = this.isFunction(name, node)
    this.reading.calls.push({ name, node, isKnown, line: node.line, column: node.column })
    if (!isKnown) this.reportCall(name, node)
    if (callee.type === 'MemberExpression') this.variables.read(name.slice(0, name.indexOf('.')))
    if (isKnown) this.reading.findings.push(...checkArguments(node, name, this.module, this.methods))
    if (this.module.program.version <= LAST_VERSION_OF_TWO_SERIES && RSI.test(name)) this.checkRsi(node, name)
    const [first] = args
    if (name === 'str.format' && first?.value.type === 'StringLiteral' && DATE_PLACEHOLDER.test(first.value.value))
      this.report('dateFormat', node)
    const timeframe = TIME_FUNCTIONS.has(name) ? this.textOf(argumentOf(node, 'timeframe', 0)) : undefined
    if (timeframe?.trim() && !parsePineTimeframe(timeframe))
      this.report('unknownTimeframe', node, { params: { timeframe } })
  }

  /** With two series, older versions make the index of averages that the script has worked out itself. */
  private checkRsi(node: FunctionCall, name: string): void {
    const [up, down] = node.args.map(({ value }) => value)
    // Copied now, because this.owner is back at the top level when the question is answered.
    const { owner } = this
    if (!up || !down || this.module.functions.has(name)) return
    this.lastQuestions.push(() => {
      // A fixed second argument is a length, as in `rsi(close, n)` with `n = input(5)`. One that
      // changes, such as `rma(low, 3)`, is taken for the second series.
      if (this.skipped.fixed.isFixed(down, owner)) return
      const [upName, downName] = [dottedNameOf(up) ?? 'up', dottedNameOf(down) ?? 'down']
      const code = `${downName} == 0 ? 100 : 100 - 100 / (1 + ${upName} / ${downName})`
      this.report('twoSeriesRsi', node, { params: { function: name, code } })
    })
  }

  private visitArguments(node: FunctionCall, name = ''): void {
    const visitAll = () => this.visitAll(node.args.map(({ value }) => value))
    if (!REQUESTS.has(name)) return visitAll()
    this.skipped.withinRequest(visitAll)
    this.checkRequest(node)
  }

  private checkRequest(node: FunctionCall): void {
    const period = argumentOf(node, 'timeframe', 1)
    if (period && this.textOf(period)?.trim() === '') this.report('emptyTimeframe', period, { isPossible: true })

    const expression = argumentOf(node, 'expression', 2)
    if (!expression) return
    const symbol = argumentOf(node, 'symbol', 0)
    const isOwnSymbol = this.textOf(symbol) === '' || (symbol && OWN_SYMBOLS.has(dottedNameOf(symbol) ?? ''))
    const isOwnTimeframe = period && dottedNameOf(period) === 'timeframe.period'
    const isOfChart = Boolean(isOwnSymbol && isOwnTimeframe) && dottedNameOf(node.callee) !== LOWER_TIMEFRAMES
    this.requested.push({ expression, isOfChart, definitions: this.definitions, owner: this.owner })
  }

  /** A function may request its parameter, so what its calls give for that is requested too. */
  private judgeRequests(): void {
    const { fixed } = this.skipped
    const known = new Set<Expression>()
    // The loop also reaches what is pushed while it runs. With `get(x) => request.security("",
    // "W", x)` and `get(y)`, judging `x` finds a parameter, which adds `y` as seen at that call.
    // The set of known expressions ends the chain when functions call themselves.
    for (const { expression, isOfChart, definitions, owner } of this.requested) {
      if (known.has(expression)) continue
      known.add(expression)
      const { findings, parameters } = findUnrequestable(expression, this.module, definitions, (node) =>
        fixed.isFixed(node, owner),
      )
      // Noted even for requests of the chart's own bars, whose findings are left out on the next
      // line.
      if (findings.length > 0) this.reading.doubtfulRequests.add(expression)
      if (!isOfChart) this.reading.findings.push(...findings)
      if (!owner || parameters.size === 0) continue
      for (const { call, owner: caller } of fixed.callsOf(owner)) {
        const args = fixed.argumentsFor(owner, call)
        for (const [position, { name }] of owner.params.entries()) {
          const argument = parameters.has(name) ? args[position] : undefined
          if (argument)
            this.requested.push({
              expression: argument,
              isOfChart,
              definitions: this.definitionsAtCalls.get(call),
              owner: caller,
            })
        }
      }
    }
  }

  /** The text that an expression stands for. Of an input that is its default. */
  private textOf(node: Expression | undefined): string | undefined {
    // Follows a name one step: after `tf = input.timeframe("W")` it gives `W`, but a name that
    // stands for another name gives `undefined`. It uses the current definitions, so it belongs in
    // the walk and not after it.
    const definition = (node?.type === 'Identifier' && findDefinition(node.name, this.definitions)?.value) || node
    const isInput = definition?.type === 'FunctionCall' && /^input\b/.test(dottedNameOf(definition.callee) ?? '')
    const value = isInput ? argumentOf(definition, 'defval', 0) : definition
    return value?.type === 'StringLiteral' ? value.value : undefined
  }

  private checkDirection(node: ForStatement): void {
    const { start, end, step } = node
    // Signed numbers are unary expressions, so `by -3` ends the check here, while `by 3` or no
    // step goes on.
    if ((step && step.type !== 'NumberLiteral') || end.type !== 'NumberLiteral') return
    if (start.type === 'NumberLiteral') {
      // `9 to 0` is reported here, and `n to 0` below as loopCountsUp. Equal bounds pass, and so
      // does `-3 to 0`.
      if (start.value > end.value) this.report('loopNeverRuns', node)
    } else if (end.value === 0 && start.type !== 'UnaryExpression') {
      this.report('loopCountsUp', node)
    }
  }

  /** Whether the engine finds anything under a name without a dot. */
  private isVariable(name: string): boolean {
    const { survey, enums } = this.module
    return this.isDeclared(name) || survey.assignedNames.has(name) || enums.has(name)
  }

  /** A declaration may also stand further down. */
  private isDeclared(name: string): boolean {
    return (
      this.variables.has(name) ||
      this.known.hasValue(name) ||
      this.module.survey.declarationLines.has(name) ||
      (this.owner !== undefined && surveyFunction(this.owner).declaredNames.has(name))
    )
  }

  private isWithinVariable(dottedName: string): boolean {
    // The limit of 2 cuts off deeper members: `lib.origin.price` is looked up as `lib.origin`.
    const [root = '', member] = dottedName.split('.', 2)
    return this.isVariable(root) || this.module.findImportedVariable(`${root}.${member}`) !== undefined
  }

  /** Which type a variable holds isn't known, so any type's field will do. */
  private hasKnownFields(dottedName: string): boolean {
    const [root = '', ...members] = dottedName.split('.')
    // Behind a variable every member must be a field. Behind a library the first one is the
    // variable's name and is skipped, so of `lib.origin.price` just `price` is checked.
    return members.slice(this.isVariable(root) ? 0 : 1).every((member) => this.fields.has(member))
  }

  private isEnumMember(name: string): boolean {
    const dot = name.lastIndexOf('.')
    return (
      this.module.enums.get(name.slice(0, dot))?.members.has(name.slice(dot + 1)) === true ||
      this.module.findImportedVariable(name) !== undefined
    )
  }

  private isFunction(name: string, { callee, args }: FunctionCall): boolean {
    if (this.known.builtins.has(name) || this.module.functions.has(name) || DECLARATION_WORDS.has(name)) return true
    // Plain names may be methods called like functions, as `up(close)`, or a type around `na`, as
    // `line(na)`.
    if (callee.type !== 'MemberExpression')
      return this.methods.has(name) || (args[0]?.value.type === 'NaLiteral' && TYPE_KEYWORDS.has(name))
    if (name === 'array.new' && callee.typeArgs) return true
    const dot = name.lastIndexOf('.')
    const objectName = name.slice(0, dot)
    const method = name.slice(dot + 1)
    if (this.module.types.has(objectName)) return method === 'new' || method === 'copy'
    if (this.module.imports.has(objectName) && !this.isVariable(objectName)) {
      const { functions } = this.module.imports.get(objectName)!
      return [...functions.keys()].some((known) => known.endsWith(`.${method}`))
    }
    // What remains is a method on a variable or on a built-in value, as `close.up()`. The object's
    // type isn't known, so a matching method name is enough.
    return (this.isWithinVariable(name) || this.known.hasValue(objectName)) && this.isMethod(method)
  }

  private isMethod(name: string): boolean {
    return this.known.methods.has(name) || this.methods.has(name) || this.module.functions.has(name) || name === 'copy'
  }

  private reportName(name: string, position: SourcePosition): void {
    // The first prefix that gives a known name wins, so `red` leads to `color.red`. A suggestion
    // from suggestionFor goes before it.
    const prefix = PREFIXES_OF_OLD_NAMES.find((prefix) => this.known.hasValue(prefix + name))
    const suggestion = suggestionFor(name) ?? (prefix && prefix + name)
    this.reportUnknown('unknownName', name, position, suggestion)
  }

  private reportCall(name: string, call: FunctionCall): void {
    this.reportUnknown('unknownFunction', name, call, suggestionFor(name, call.args.length))
  }

  private reportUnknown(
    code: 'unknownName' | 'unknownFunction',
    name: string,
    position: SourcePosition,
    suggestion?: string,
  ): void {
    this.report(code, position, { unknownName: name, ...(suggestion && { suggestion }) })
  }
}
