// Judges whether a script can see prices before they were known. A request with look-ahead on returns a longer bar from
// its very start, so it is safe only when every price in its expression stands under an offset of 1 or more. A variable
// counts with every value that is assigned to it anywhere, and what can't be proved safe is unsafe.
import type { Expression, FunctionCall, FunctionDeclaration, PineAst, PineNode } from '#pine/syntax/PineAst.ts'
import { childrenOf, dottedNameOf } from '#pine/syntax/walk.ts'
import { argumentOf, FunctionIndex, libraryTreesOf, mayRequestBars, treeOf } from './scriptTrees.ts'

/** The built-in variables that are known when a bar opens, and are no price. */
const KNOWN_IN_ADVANCE = new Set(['bar_index', 'time', 'time_close'])

const PRICE_NAMES = new Set('open high low close volume hl2 hlc3 ohlc4 hlcc4'.split(' '))

/**
 * The functions of `ta` that read nothing but their arguments, with the number of arguments from which on that is so:
 * `ta.highest(10)` reads the high. All others, such as `ta.atr`, read the bar itself.
 */
const SOURCE_ONLY_FUNCTIONS = new Map<string, number>(
  Object.entries({
    1: `sma ema rma wma hma swma alma rsi macd bb bbw stdev variance dev change mom roc cmo tsi stoch linreg median
      cum sum cross crossover crossunder rising falling barssince valuewhen correlation percentrank`,
    2: 'cci highest lowest highestbars lowestbars',
    3: 'pivothigh pivotlow',
  }).flatMap(([count, names]) => names.split(/\s+/).map((name) => [`ta.${name}`, Number(count)] as const)),
)

/** A function's body, or the top level of one source. */
interface Scope {
  outer?: Scope
  variables: Map<string, Variable>
  calls: FunctionCall[]
}

interface Variable {
  /** Of a parameter, what the callers give it. A value is missing where it can't be told, as in a loop's counter. */
  values: { node?: Expression; scope: Scope }[]
  isParameter: boolean
  /** Everything else that decides the value, such as the condition under which it is assigned. */
  influences: { node: PineNode; scope: Scope }[]
}

/** What an expression reads of the current bar: a price, or parameters of the function in which it stands. */
type CurrentReads = ReadonlySet<'price' | Variable>

const NOTHING: CurrentReads = new Set()
const PRICE: CurrentReads = new Set(['price'])

export function hasUnsafeLookahead(code: string, libraries: readonly string[] = []): boolean {
  if (!mayRequestBars([code, ...libraries])) return false
  try {
    return new LookaheadJudge([treeOf(code), ...libraryTreesOf(libraries)]).findsUnsafeRequest()
  } catch {
    // The script doesn't parse, or its variables build on one another more deeply than the stack can follow.
    return [code, ...libraries].some((source) => /lookahead/i.test(source))
  }
}

class LookaheadJudge {
  private readonly functions: FunctionIndex
  private readonly functionScopes = new Map<FunctionDeclaration, Scope>()
  private readonly reachedScopes: Set<Scope>
  private readonly knownReads = new Map<Variable | FunctionDeclaration, CurrentReads>()

  constructor(programs: readonly PineAst[]) {
    this.functions = new FunctionIndex(programs)
    const [main] = programs.map((program) => this.survey(program, { variables: new Map(), calls: [] }, []))
    // A set's iterator also visits what is added on the way.
    this.reachedScopes = new Set([main!])
    for (const scope of this.reachedScopes) for (const call of scope.calls) this.passArguments(call, scope)
  }

  findsUnsafeRequest(): boolean {
    return [...this.reachedScopes].some((scope) => scope.calls.some((call) => this.isUnsafeRequest(call, scope)))
  }

  private isUnsafeRequest(call: FunctionCall, scope: Scope): boolean {
    if (dottedNameOf(call.callee) !== 'request.security') return false
    const [expression, lookahead] = [argumentOf(call, 'expression', 2), argumentOf(call, 'lookahead', 4)]
    if (!expression || !lookahead || this.isAlways(isLookaheadOff, lookahead, scope)) return false
    // The engine reads a text in this place as a formula.
    if (expression.type === 'StringLiteral') return true
    const reads = new Set(this.readsOf(expression, scope))
    for (const read of reads) {
      if (read === 'price') return true
      for (const { node, scope: caller } of read.values) {
        for (const inner of node ? this.readsOf(node, caller) : NOTHING) reads.add(inner)
      }
    }
    return false
  }

  /** Notes the variables and calls of a scope. `conditions` are those of the blocks around the node. */
  private survey(node: PineNode, scope: Scope, conditions: readonly PineNode[]): Scope {
    const define = (name: string, value?: Expression, ...others: PineNode[]) => {
      const variable = scope.variables.get(name) ?? { values: [], influences: [], isParameter: false }
      variable.values.push({ node: value, scope })
      variable.influences.push(...[...conditions, ...others].map((influence) => ({ node: influence, scope })))
      scope.variables.set(name, variable)
    }
    let inner = conditions
    switch (node.type) {
      case 'FunctionDeclaration': {
        const parameters = node.params.map(({ name }): [string, Variable] => [
          name,
          { values: [], influences: [], isParameter: true },
        ])
        scope = { outer: scope, variables: new Map(parameters), calls: [] }
        this.functionScopes.set(node, scope)
        break
      }
      case 'VariableDeclaration':
        for (const name of node.destructuredNames ?? [node.name]) define(name, node.initializer)
        break
      case 'Assignment':
        define(node.name, node.operator === ':=' ? node.value : undefined, node.value)
        break
      case 'MemberAssignment':
        define(node.object, undefined, node.value)
        break
      case 'SwitchStatement':
        for (const name of node.destructuredNames ?? (node.assignTo ? [node.assignTo] : []))
          define(name, undefined, node)
        inner = [...conditions, ...(node.expression ? [node.expression] : []), ...node.cases.map(({ value }) => value)]
        break
      case 'ForStatement':
      case 'ForInStatement':
        inner = [...conditions, ...(node.type === 'ForStatement' ? [node.start, node.end] : [node.iterable])]
        define(node.variable, undefined, ...inner)
        break
      case 'IfStatement':
      case 'WhileStatement':
        inner = [...conditions, node.condition]
        break
      case 'FunctionCall':
        scope.calls.push(node)
        break
      default:
    }
    for (const child of childrenOf(node)) this.survey(child, scope, inner)
    return scope
  }

  private passArguments(call: FunctionCall, caller: Scope): void {
    const name = dottedNameOf(call.callee) ?? ''
    for (const [declaration, scope] of this.functionScopes) {
      // A method gets its first argument from before the dot, so none of its arguments is trusted.
      const isMethodCall = declaration.isMethod && declaration.name.split('.').at(-1) === name.split('.').at(-1)
      if (!isMethodCall && !this.functions.find(name).includes(declaration)) continue
      this.reachedScopes.add(scope)
      const args = this.functions.argumentsFor(declaration, call)
      declaration.params.forEach((parameter, index) =>
        scope.variables.get(parameter.name)!.values.push({ node: isMethodCall ? call : args[index], scope: caller }),
      )
    }
  }

  /** Whether every value that the expression can have passes the test. */
  private isAlways(test: (node: Expression) => boolean, node: Expression, scope: Scope, seen = new Set<Variable>()) {
    const holds = (part: Expression | undefined, where = scope): boolean =>
      !!part && this.isAlways(test, part, where, seen)
    if (node.type === 'ParenExpression') return holds(node.expression)
    if (node.type === 'ConditionalExpression') return holds(node.consequent) && holds(node.alternate)
    const variables = node.type === 'Identifier' ? variablesOf(node.name, scope) : []
    if (variables.length === 0) return test(node)
    const unseen = variables.filter((variable) => !seen.has(variable) && seen.add(variable))
    return unseen.every(({ values }) => values.every((value) => holds(value.node, value.scope)))
  }

  private readsOf(node: PineNode, scope: Scope): CurrentReads {
    const readsOfParts = () => unite(childrenOf(node).map((part) => this.readsOf(part, scope)))
    switch (node.type) {
      case 'IndexExpression':
        return this.isAlways(isOffsetBack, node.index, scope) ? NOTHING : readsOfParts()
      case 'Identifier': {
        const variables = variablesOf(node.name, scope)
        if (variables.length === 0) return KNOWN_IN_ADVANCE.has(node.name) ? NOTHING : PRICE
        // In `close = close` the variable bears a price's name, and the price is read.
        if (PRICE_NAMES.has(node.name) && !variables[0]!.isParameter) return PRICE
        return unite(variables.map((variable) => this.readsOfVariable(variable, scope)))
      }
      case 'MemberExpression': {
        const root = dottedNameOf(node)?.split('.')[0]
        if (!root || variablesOf(root, scope).length > 0) return readsOfParts()
        return root === 'ta' ? PRICE : NOTHING
      }
      case 'FunctionCall':
        return this.readsOfCall(node, scope)
      default:
        return readsOfParts()
    }
  }

  private readsOfVariable(variable: Variable, scope: Scope): CurrentReads {
    return this.once(variable, () => {
      const assigned = variable.values.filter((value) => !variable.isParameter || value.scope === scope)
      const reads = [...assigned, ...variable.influences].map((part) =>
        part.node ? this.readsOf(part.node, part.scope) : NOTHING,
      )
      return unite([...reads, variable.isParameter ? new Set([variable]) : NOTHING])
    })
  }

  private readsOfCall(call: FunctionCall, scope: Scope): CurrentReads {
    const name = dottedNameOf(call.callee) ?? ''
    const declarations = name.startsWith('ta.') ? [] : this.functions.find(name)
    if (declarations.length > 0) return unite(declarations.map((found) => this.readsOfUserCall(found, call, scope)))
    if (name.startsWith('ta.') && call.args.length < (SOURCE_ONLY_FUNCTIONS.get(name) ?? Infinity)) return PRICE
    const receiver = call.callee.type === 'MemberExpression' && !name.startsWith('ta.') ? [call.callee] : []
    return unite([...receiver, ...call.args].map((part) => this.readsOf(part, scope)))
  }

  private readsOfUserCall(declaration: FunctionDeclaration, call: FunctionCall, caller: Scope): CurrentReads {
    const scope = this.functionScopes.get(declaration)!
    // Earlier statements matter only through the variables that the last one reads.
    const result = declaration.body.at(-1)
    const reads = this.once(declaration, () => (result ? this.readsOf(result, scope) : NOTHING))
    if (reads.has('price')) return PRICE
    const args = this.functions
      .argumentsFor(declaration, call)
      .filter((_, index) => reads.has(scope.variables.get(declaration.params[index]!.name)!))
    return unite(args.map((arg) => (arg ? this.readsOf(arg, caller) : NOTHING)))
  }

  /** Each variable and function is judged once. One that refers to itself adds nothing by that. */
  private once(subject: Variable | FunctionDeclaration, judge: () => CurrentReads): CurrentReads {
    if (!this.knownReads.has(subject)) this.knownReads.set(subject, NOTHING).set(subject, judge())
    return this.knownReads.get(subject)!
  }
}

/** A function's own variable hides the script's only from its declaration on, so the name may mean either. */
function variablesOf(name: string, scope: Scope): Variable[] {
  const own = scope.variables.get(name)
  return own?.isParameter ? [own] : [own, scope.outer?.variables.get(name)].filter((variable) => !!variable)
}

function unite(reads: readonly CurrentReads[]): CurrentReads {
  return new Set(reads.flatMap((set) => [...set]))
}

function isLookaheadOff(node: Expression): boolean {
  if (node.type === 'StringLiteral') return !/lookahead_on/i.test(node.value)
  if (node.type === 'BooleanLiteral') return !node.value
  return node.type === 'NaLiteral' || dottedNameOf(node) === 'barmerge.lookahead_off'
}

/** An input counts only when its `minval` keeps the user from setting it to 0. */
function isOffsetBack(node: Expression): boolean {
  const isInput = node.type === 'FunctionCall' && dottedNameOf(node.callee) === 'input.int'
  const least = isInput ? argumentOf(node, 'minval', 2) : node
  return least?.type === 'NumberLiteral' && least.value >= 1
}
