import { t } from '#app/i18n/i18n.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { describeFinding, type Finding } from '#pine/reading/findings.ts'
import { readScript } from '#pine/reading/readScript.ts'
import type { NameUse } from '#pine/reading/ScriptReader.ts'
import { resolveBuiltinLibrarySource } from '#pine/runtime/libraries.ts'
import { normalizeRequestTimeframe } from '#pine/runtime/requests/barTimes.ts'
import type { ImportStatement, SourcePosition } from '#pine/syntax/PineAst.ts'
import { parseIfValid, PineParser } from '#pine/syntax/PineParser.ts'
import { resolveImports } from './resolveImports.ts'

export interface PineCompatibilityIssue extends SourcePosition {
  name: string
  /** What runs otherwise than it reads is known to the engine, but does something else than people expect. */
  kind: 'unsupported_function' | 'unsupported_import' | 'runs_otherwise'
  /** What to write instead. This and the message are in the interface language. */
  suggestion?: string
  /** The whole sentence, as the log of a run has it. */
  message: string
}

export interface PineCompatibilityReport {
  /** Every call, constant and import, and every other place that is listed; repeated ones too. */
  total: number
  supported: number
  /** Each name once, at its first use: imports, calls, constants, variables. Then each place that runs otherwise. */
  unsupported: PineCompatibilityIssue[]
  hasImports: boolean
}

const WATCHED_NAMESPACES = new Set(
  'color shape location size display format order adjustment xloc yloc scale hline plot label line extend position alert barmerge'.split(
    ' ',
  ),
)
const SECURITY_REQUESTS = new Set(['request.security', 'request.security_lower_tf'])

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

/** Estimates how much of a script the library supports, without running it. Returns nothing when it doesn't parse. */
export function analyzePineCompatibility(
  source: string,
  { resolveImport = () => undefined }: Pick<PineExecuteOptions, 'resolveImport'> = {},
): PineCompatibilityReport | undefined {
  const program = parseIfValid(source)
  if (!program) return undefined
  const { module } = resolveImports(program, resolveImport, (text) => new PineParser().parse(text))
  const { calls, constants, findings } = readScript(module)
  const imports = program.body.filter((statement) => statement.type === 'ImportStatement')
  const watched = constants.filter(({ name }) => WATCHED_NAMESPACES.has(name.slice(0, name.indexOf('.'))))
  const unknown = new Map(
    findings.flatMap((finding) => (finding.unknownName === undefined ? [] : [[placeOf(finding), finding]])),
  )
  const told = new Set<Finding>()
  const issueAt = (use: NameUse) => {
    const finding = use.isKnown ? undefined : unknown.get(placeOf(use))
    if (finding) told.add(finding)
    return finding && issueOf(finding)
  }

  const usesOfNames = [
    ...imports.map((statement) => checkImport(statement, resolveImport)),
    ...calls.map((call) => checkCall(call) ?? issueAt(call)),
    ...watched.map(issueAt),
  ]
  const others = findings
    .filter((finding) => !told.has(finding))
    .toSorted((a, b) => Number(a.unknownName === undefined) - Number(b.unknownName === undefined))
    .map(issueOf)

  const issues = [...usesOfNames.filter((issue) => issue !== undefined), ...others]
  const total = usesOfNames.length + others.length
  const firstUses = new Map<string, PineCompatibilityIssue>()
  for (const issue of issues) {
    const key = issue.kind === 'runs_otherwise' ? `${placeOf(issue)} ${issue.message}` : issue.name
    if (!firstUses.has(key)) firstUses.set(key, issue)
  }
  return {
    total,
    supported: total - issues.length,
    unsupported: [...firstUses.values()],
    hasImports: imports.length > 0,
  }
}

function placeOf({ line, column }: SourcePosition): string {
  return `${line}:${column}`
}

/** A library that doesn't parse is found all the same: whoever opens it sees its own errors. */
function checkImport(
  { path, alias, line, column }: ImportStatement,
  resolveImport: NonNullable<PineExecuteOptions['resolveImport']>,
): PineCompatibilityIssue | undefined {
  if (resolveImport(path) ?? resolveBuiltinLibrarySource(path)) return undefined
  const name = `import ${path} as ${alias}`
  return { ...refusal({ name, line, column }, 'scriptingUi.compat.importNotFound'), kind: 'unsupported_import' }
}

/** Finds the calls that the engine knows and can't serve. */
function checkCall({ name, node, line, column, isKnown }: NameUse): PineCompatibilityIssue | undefined {
  const second = node.type === 'FunctionCall' ? node.args[1]?.value : undefined
  const timeframe = SECURITY_REQUESTS.has(name) && second?.type === 'StringLiteral' ? second.value.trim() : ''
  if (timeframe && !normalizeRequestTimeframe(timeframe)) {
    const message = t('scriptingUi.phrases.requestTimeframe', { timeframe })
    return { name: `${name}("${timeframe}")`, line, column, kind: 'unsupported_function', suggestion: message, message }
  }
  const suggestionKey = isKnown ? NEVER_SUPPORTED.get(name) : undefined
  return suggestionKey ? refusal({ name, line, column }, suggestionKey) : undefined
}

function refusal(
  { name, ...position }: SourcePosition & { name: string },
  suggestionKey: string,
): PineCompatibilityIssue {
  const suggestion = t(suggestionKey)
  return { name, ...position, kind: 'unsupported_function', suggestion, message: `${name}: ${suggestion}` }
}

function issueOf(finding: Finding): PineCompatibilityIssue {
  const { line, column, unknownName, params = {}, code } = finding
  const say = (key: string, values?: Record<string, string>) => t(`scriptingUi.phrases.${key}`, values)
  const message = describeFinding(finding, say)
  if (unknownName === undefined) {
    const name = params['function'] ?? params['name'] ?? params['code'] ?? code
    return { name, line, column, kind: 'runs_otherwise', suggestion: message, message }
  }
  // The message joins its two sentences with a full stop, which is no part of the second one.
  const suggestion = finding.suggestion && say('writeInstead', { code: finding.suggestion }).replace(/^[.。]\s*/, '')
  return { name: unknownName, line, column, kind: 'unsupported_function', ...(suggestion && { suggestion }), message }
}
