import { t } from '#app/i18n/i18n.ts'
import { BUILTIN_VARIABLES } from '#pine/interpreter/builtinVariables.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { resolveBuiltinLibrarySource, stripLibraryExportSyntax } from '#pine/runtime/libraries.ts'
import { getPineRegistryNames } from '#pine/runtime/registry.ts'
import type { FunctionCall, PineAst, PineNode, SourcePosition } from '#pine/syntax/PineAst.ts'
import { parseIfValid } from '#pine/syntax/PineParser.ts'
import { dottedNameOf, walk } from '#pine/syntax/walk.ts'

export interface PineCompatibilityIssue extends SourcePosition {
  name: string
  kind: 'unsupported_function' | 'unsupported_import'
  /** The suggestion is in the interface language. */
  suggestion?: string
}

export interface PineCompatibilityReport {
  /** Every call, every use of a constant, and every import; repeated ones too. */
  total: number
  supported: number
  /** Each name once, at its first use: imports, then calls, then constants. */
  unsupported: PineCompatibilityIssue[]
  hasImports: boolean
}

interface Use extends SourcePosition {
  name: string
}

/** What a script and its libraries declare. */
interface LocalNames {
  functions: Set<string>
  methods: Set<string>
  types: Set<string>
  unresolvedAliases: Set<string>
}

const WATCHED_NAMESPACES = new Set(
  'color shape location size display format order adjustment xloc yloc scale hline plot label line extend position alert barmerge'.split(
    ' ',
  ),
)
const COLLECTION_METHOD = /^(?:array|map|matrix|line|linefill|label|box|table)\.(\w+)$/
const DECLARATION_WORDS = new Set(['indicator', 'strategy', 'study', 'library'])
const SECURITY_REQUESTS = new Set(['request.security', 'request.security_lower_tf'])
const MAX_REQUEST_MINUTES = 1440

/** These never work, even where the library has a function of the name that returns na. Each has its suggestion. */
const NEVER_SUPPORTED = new Map(
  Object.entries({
    'request.quandl': 'scriptingUi.compat.quandl',
    'request.dividends': 'scriptingUi.compat.dividends',
    'request.splits': 'scriptingUi.compat.splits',
    'request.earnings': 'scriptingUi.compat.earnings',
    'request.economic': 'scriptingUi.compat.economic',
    'request.seed': 'scriptingUi.compat.seed',
    'request.currency_rate': 'scriptingUi.compat.currencyRate',
    'ticker.renko': 'scriptingUi.compat.nonStandardBar',
    'ticker.kagi': 'scriptingUi.compat.nonStandardBar',
    'ticker.pointfigure': 'scriptingUi.compat.nonStandardBar',
    'ticker.linebreak': 'scriptingUi.compat.nonStandardBar',
  }),
)

let libraryNames: ReturnType<typeof readLibraryNames> | undefined

/** Estimates how much of a script the library supports, without running it. Returns nothing when it doesn't parse. */
export function analyzePineCompatibility(
  source: string,
  { resolveImport }: Pick<PineExecuteOptions, 'resolveImport'> = {},
): PineCompatibilityReport | undefined {
  const program = parseIfValid(source)
  if (!program) return undefined
  const { calls, references } = collectUses(program)
  const imports = program.body.filter((statement) => statement.type === 'ImportStatement')
  const locals = collectLocalNames(program)

  const issues: PineCompatibilityIssue[] = []
  for (const { path, alias, line, column } of imports) {
    const library = resolveImport?.(path) ?? resolveBuiltinLibrarySource(path)
    if (library) {
      const tree = parseIfValid(stripLibraryExportSyntax(library))
      for (const name of tree ? collectLocalNames(tree).functions : []) locals.functions.add(`${alias}.${name}`)
    } else {
      locals.unresolvedAliases.add(alias)
      const suggestion = t('scriptingUi.compat.importNotFound')
      issues.push({ name: `import ${path} as ${alias}`, line, column, kind: 'unsupported_import', suggestion })
    }
  }
  for (const call of calls) issues.push(...checkCall(call, locals))
  for (const reference of references) if (!knownNames().all.has(reference.name)) issues.push(issueOf(reference))

  const total = calls.length + references.length + imports.length
  const firstUses = new Map<string, PineCompatibilityIssue>()
  for (const issue of issues) if (!firstUses.has(issue.name)) firstUses.set(issue.name, issue)
  return {
    total,
    supported: total - issues.length,
    unsupported: [...firstUses.values()],
    hasImports: imports.length > 0,
  }
}

function collectUses(program: PineAst) {
  const calls: (Use & FunctionCall)[] = []
  const references: Use[] = []
  const visit = (node: PineNode): boolean => {
    if (node.type === 'FunctionCall') {
      const name = dottedNameOf(node.callee)
      if (name) calls.push({ ...node, name })
      for (const argument of node.args) walk(argument, visit)
    } else if (node.type === 'MemberExpression' && node.object.type === 'Identifier') {
      const { object, property, line, column } = node
      if (WATCHED_NAMESPACES.has(object.name)) references.push({ name: `${object.name}.${property}`, line, column })
    }
    return node.type !== 'FunctionCall' && node.type !== 'Parameter' && node.type !== 'TypeDeclaration'
  }
  walk(program, visit)
  return { calls, references }
}

function collectLocalNames(program: PineAst): LocalNames {
  const locals: LocalNames = {
    functions: new Set(),
    methods: new Set(),
    types: new Set(),
    unresolvedAliases: new Set(),
  }
  walk(program, (node) => {
    if (node.type === 'TypeDeclaration') locals.types.add(node.name)
    if (node.type !== 'FunctionDeclaration') return
    const lastPart = node.name.split('.').at(-1)!
    locals.functions.add(node.name).add(lastPart)
    if (node.isMethod) locals.methods.add(lastPart)
  })
  return locals
}

function checkCall(call: Use & FunctionCall, locals: LocalNames): PineCompatibilityIssue[] {
  const { name } = call
  const second = call.args[1]?.value
  const timeframe = SECURITY_REQUESTS.has(name) && second?.type === 'StringLiteral' ? second.value.trim() : ''
  if (timeframe && !isSupportedTimeframe(timeframe)) {
    return [issueOf({ ...call, name: `${name}("${timeframe}")` }, 'scriptingUi.compat.securityTimeframe')]
  }
  if (locals.functions.has(name) || DECLARATION_WORDS.has(name)) return []
  if (NEVER_SUPPORTED.has(name)) return [issueOf(call, NEVER_SUPPORTED.get(name))]
  return knownNames().all.has(name) || isMethodOrConstructor(call, locals) ? [] : [issueOf(call)]
}

function isSupportedTimeframe(text: string): boolean {
  if (/^1?(?:d|w|mo)$/i.test(text) || /^1?M$/.test(text)) return true
  // In a request "3M" means three minutes.
  const minutes = Number(/^(\d+)m?$/i.exec(text)?.[1])
  return minutes >= 1 && minutes <= MAX_REQUEST_MINUTES
}

function isMethodOrConstructor({ name, callee }: Use & FunctionCall, locals: LocalNames): boolean {
  if (name === 'array.new' && callee.type === 'MemberExpression' && callee.typeArgs) return true
  const [prefix = '', ...members] = name.split('.')
  const last = members.at(-1)
  if (last === undefined) return false
  if (locals.types.has(prefix) && members.length === 1)
    return last === 'new' || last === 'copy' || locals.methods.has(last)
  if (knownNames().namespaces.has(prefix) || locals.unresolvedAliases.has(prefix)) return false
  return knownNames().collectionMethods.has(last) || locals.methods.has(last)
}

function issueOf({ name, line, column }: Use, suggestionKey?: string): PineCompatibilityIssue {
  return { name, line, column, kind: 'unsupported_function', ...(suggestionKey && { suggestion: t(suggestionKey) }) }
}

/** Building the library's table is slow, and editors analyse at every edit. */
function knownNames() {
  return (libraryNames ??= readLibraryNames())
}

function readLibraryNames() {
  const names = [...getPineRegistryNames(), ...BUILTIN_VARIABLES.keys(), 'na']
  return {
    all: new Set(names),
    namespaces: new Set(names.flatMap((name) => (name.includes('.') ? name.split('.', 1) : []))),
    collectionMethods: new Set(names.flatMap((name) => COLLECTION_METHOD.exec(name)?.[1] ?? [])),
  }
}
