/*
 * Sorts the expressions of a parsed script into number, bool or undetermined, and uses that to
 * find conditions and arguments of the wrong type. Two passes over the tree build a table of the
 * script's variables, and a third tests conditions and calls against it, gathering issues in one
 * list. At the end the list is split by code: a bool given to the `na` family is an error, while
 * numeric conditions and `when` arguments are warnings, shortened when there are many.
 */
import type { Expression, FunctionCall, PineAst, PineNode, SourcePosition } from '#pine/syntax/PineAst.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

export interface PineV6Issue extends SourcePosition {
  code: 'numeric_as_bool' | 'when_param' | 'bool_na_arg'
  message: string
}

/** Whatever the few rules here don't settle is undetermined, and is never reported. */
type Category = 'number' | 'bool' | 'undetermined'
type Variables = ReadonlyMap<string, Category>

/** Further warnings of the same code are summed up in one line. */
const MAX_LISTED_WARNINGS = 5

const NUMERIC_VARIABLES = names(
  '',
  'open high low close volume hl2 hlc3 ohlc4 hlcc4 bar_index last_bar_index time time_close',
)
const NUMERIC_MEMBERS = [
  ...names('syminfo.', 'mintick pointvalue'),
  ...names('strategy.', 'position_size equity netprofit openprofit'),
]
const BOOL_FUNCTIONS = [
  ...names('', 'na bool timeframe.change'),
  ...names('ta.', 'crossover crossunder cross rising falling'),
  ...names('str.', 'contains startswith endswith'),
]
const NUMERIC_FUNCTIONS = [
  ...names('', 'int float'),
  ...names('ta.', 'sma ema wma rma vwma hma rsi atr tr stdev highest lowest mom roc cci mfi'),
  ...names('math.', 'abs max min round floor ceil sqrt log pow avg sum'),
]
const ORDER_FUNCTIONS = names('strategy.', 'entry exit order close close_all cancel cancel_all')
/**
 * `na` is also among the functions that return a bool, so `na(na(x))` is reported: the inner call
 * is a bool argument of the outer one.
 */
const NA_FAMILY = names('', 'na nz fixnan')

const MESSAGES: Record<PineV6Issue['code'], (line: number, name: string) => string> = {
  numeric_as_bool: (line) =>
    `v6: 第 ${line} 行把数值当作 bool 使用（Brindlecove v6 会编译报错），请改成显式比较，如 x != 0 或 bool(x)`,
  bool_na_arg: (line, name) =>
    `v6: ${name}() 不接受 bool 参数——v6 的 bool 只有 true / false，不会是 na（第 ${line} 行）`,
  when_param: (line, name) =>
    `v6: ${name}() 的 when 参数已在 v6 移除（第 ${line} 行，Brindlecove v6 会编译报错），请改用 if 条件包住下单；当前仍按 when 执行`,
}

/** Finds what version 6 of the language refuses or has removed, without running the script. Callers test the version. */
export function collectPineV6StaticErrors(program: PineAst): { errors: PineV6Issue[]; warnings: PineV6Issue[] } {
  // The second table settles the variables that are declared from other variables, one level deep.
  const variables = buildVariableTable(program, buildVariableTable(program, new Map()))
  const issues: PineV6Issue[] = []
  walk(program, (node) => {
    // Only a settled number is reported, at the place of the condition itself. `if volume` gives
    // an issue, `if volume > 0` gives none because a comparison is a bool, and a condition of
    // undetermined category passes.
    for (const condition of conditionsOf(node)) {
      if (categoryOf(condition, variables) === 'number') issues.push(issueAt(condition, 'numeric_as_bool'))
    }
    if (node.type === 'FunctionCall') issues.push(...checkCall(node, variables))
    return node.type !== 'DeclarationStatement'
  })
  const withCode = (code: PineV6Issue['code']) => issues.filter((issue) => issue.code === code)
  return {
    errors: withCode('bool_na_arg'),
    warnings: [...summarize(withCode('numeric_as_bool')), ...summarize(withCode('when_param'))],
  }
}

/**
 * Returns the expressions that the node uses as a bool. A condition such as `a and b` counts as a
 * bool itself; its two sides are tested when the walk comes to the logical expression.
 */
function conditionsOf(node: PineNode): Expression[] {
  if (node.type === 'LogicalExpression') return [node.left, node.right]
  if (node.type === 'UnaryExpression') return node.operator === 'not' ? [node.operand] : []
  return 'condition' in node && node.condition ? [node.condition] : []
}

function checkCall(call: FunctionCall, variables: Variables): PineV6Issue[] {
  const name = dottedNameOf(call.callee) ?? ''
  if (NA_FAMILY.includes(name)) {
    // The subject is the first argument that has no name or is called `x` or `source`, so
    // `nz(replacement = 0, x = flag)` is judged by `flag`. A bool in the second position of `nz`
    // is not looked at.
    const subject = call.args.find((argument) => [undefined, 'x', 'source'].includes(argument.name))
    if (subject && categoryOf(subject.value, variables) === 'bool') return [issueAt(call, 'bool_na_arg', name)]
  }
  const hasWhen = ORDER_FUNCTIONS.includes(name) && call.args.some((argument) => argument.name === 'when')
  return hasWhen ? [issueAt(call, 'when_param', name)] : []
}

function issueAt({ line, column }: SourcePosition, code: PineV6Issue['code'], name = ''): PineV6Issue {
  return { code, message: MESSAGES[code](line, name), line, column }
}

/**
 * Up to five warnings are returned as they are. Of seven, the first five stay, and the sixth keeps
 * its code and place but gets a message that counts the two left over.
 */
function summarize(warnings: PineV6Issue[]): PineV6Issue[] {
  const firstUnlisted = warnings[MAX_LISTED_WARNINGS]
  if (!firstUnlisted) return warnings
  const message = `v6: 同类写法还有 ${warnings.length - MAX_LISTED_WARNINGS} 处未逐条列出`
  return [...warnings.slice(0, MAX_LISTED_WARNINGS), { ...firstUnlisted, message }]
}

/** The names of all scopes share one table. A name that is declared with two categories is undetermined. */
function buildVariableTable(program: PineAst, known: Variables): Variables {
  const table = new Map<string, Category>()
  // A name seen for the first time takes the given category. After a conflict, as with `x = 1` in
  // one scope and `x = true` in another, it stays undetermined whatever follows, because no later
  // category can equal that one and be settled.
  const record = (name: string, category: Category) =>
    table.set(name, (table.get(name) ?? category) === category ? category : 'undetermined')

  walk(program, (node) => {
    for (const name of undeterminedNamesOf(node)) if (name !== undefined) record(name, 'undetermined')
    if (node.type !== 'VariableDeclaration' || node.isDestructuring) return
    const { name, typeAnnotation, initializer } = node
    // An annotation wins over the initializer. The initializer is judged by `known`, not by the
    // table being filled, so the order of declarations doesn't matter. With `a = 1`, `b = a` and
    // `c = b`, the first pass settles `a`, the second also `b`, and `c` stays undetermined.
    record(name, typeAnnotation ? categoryOfAnnotation(typeAnnotation) : categoryOf(initializer, known))
  })
  return table
}

/**
 * Names that get their values from a parameter, a loop, a switch or a destructuring are recorded
 * too, although their category isn't worked out. Left out, such a name could be taken for a
 * built-in variable or for a namesake declared elsewhere.
 */
function undeterminedNamesOf(node: PineNode): (string | undefined)[] {
  switch (node.type) {
    case 'Parameter':
      return [node.name]
    case 'ForStatement':
      return [node.variable]
    case 'ForInStatement':
      return [node.variable, node.indexVariable]
    case 'SwitchStatement':
      return node.destructuredNames ?? [node.assignTo]
    case 'VariableDeclaration':
      return node.destructuredNames ?? []
    default:
      return []
  }
}

function categoryOfAnnotation(type: string): Category {
  return type === 'bool' ? 'bool' : numberIf(type === 'int' || type === 'float')
}

function categoryOf(node: Expression, variables: Variables): Category {
  const of = (inner: Expression) => categoryOf(inner, variables)
  switch (node.type) {
    case 'NumberLiteral':
      return 'number'
    case 'BooleanLiteral':
    case 'ComparisonExpression':
    case 'LogicalExpression':
      return 'bool'
    case 'UnaryExpression':
      return node.operator === 'not' ? 'bool' : numberIf(of(node.operand) === 'number')
    case 'BinaryExpression':
      // Both sides must be numbers, since `+` also joins strings.
      return numberIf(of(node.left) === 'number' && of(node.right) === 'number')
    case 'ParenExpression':
      return of(node.expression)
    case 'IndexExpression':
      return of(node.object)
    case 'ConditionalExpression': {
      // Both branches must agree. `c ? 1 : na` is undetermined, as the bare name `na` has no
      // category.
      const category = of(node.consequent)
      return category === of(node.alternate) ? category : 'undetermined'
    }
    case 'Identifier':
      // The script's own names come first. A variable called `close` that is undetermined in the
      // table stays so, because `??` goes on to the built-in names only when the table has no
      // entry.
      return variables.get(node.name) ?? numberIf(NUMERIC_VARIABLES.includes(node.name))
    case 'MemberExpression': {
      const name = dottedNameOf(node) ?? ''
      return name.startsWith('barstate.') ? 'bool' : numberIf(NUMERIC_MEMBERS.includes(name))
    }
    case 'FunctionCall': {
      const name = dottedNameOf(node.callee) ?? ''
      return BOOL_FUNCTIONS.includes(name) ? 'bool' : numberIf(NUMERIC_FUNCTIONS.includes(name))
    }
    default:
      return 'undetermined'
  }
}

function numberIf(isNumber: boolean): Category {
  return isNumber ? 'number' : 'undetermined'
}

/**
 * Puts the prefix before each word: `ta.` with `sma ema` gives `ta.sma` and `ta.ema`. The tables
 * at the top call this while the module loads, which works because a function declaration is
 * hoisted; a `const` would not be ready yet.
 */
function names(prefix: string, list: string): string[] {
  return list.split(' ').map((name) => prefix + name)
}
