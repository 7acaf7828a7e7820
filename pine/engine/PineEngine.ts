import type { CreateChanLunReplayer } from '#packages/core/analysis/chanlun/ChanLunReplayer.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import {
  defaultScriptMeta,
  failedScriptResult,
  type PineDiagnostic,
  type PineScriptMeta,
  type PineScriptResult,
} from '#packages/core/scripts/PineScriptResult.ts'
import { applyDeclaration, declarationLiteralValue, readDeclarationArguments } from '#pine/interpreter/declaration.ts'
import { PineInterpreter } from '#pine/interpreter/PineInterpreter.ts'
import { PineRun } from '#pine/interpreter/run/PineRun.ts'
import type { Clock } from '#pine/interpreter/run/RunBudgets.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { guardPineResultPayload } from '#pine/runtime/outputs/guardPineResultPayload.ts'
import { describeFinding, sayInChinese } from '#pine/reading/findings.ts'
import { readScript } from '#pine/reading/readScript.ts'
import { registerAllPineStdlib } from '#pine/runtime/registry.ts'
import { executeIndicator } from '#pine/strategy/executeIndicator.ts'
import { executeStrategy } from '#pine/strategy/executeStrategy.ts'
import type { Expression, PineAst } from '#pine/syntax/PineAst.ts'
import { PineParser, readScriptDeclarationMeta } from '#pine/syntax/PineParser.ts'
import { PineSyntaxError } from '#pine/syntax/tokens.ts'
import { collectPineV6StaticErrors } from './collectPineV6StaticErrors.ts'
import { PINE_COMPLETIONS, type PineCompletionItem } from './completions.ts'
import { resolveImports } from './resolveImports.ts'
import { buildStrategyStandardOutput, extractSignalsForAI } from './resultSummaries.ts'

export interface PineValidationIssue extends PineDiagnostic {
  type: 'parse'
}

/** What an engine needs from whoever starts it. */
interface PineEngineHost {
  clock?: Clock
  /** Without it, `chanlun.*` find nothing and the log says so. */
  createChanLunReplay?: CreateChanLunReplayer
}

const CACHE_CAPACITY = 100

const SYNTAX_HINTS = [
  { pattern: /Unexpected|expected/, hint: '检查括号、逗号或关键字是否完整' },
  { pattern: /EOF|end/, hint: '检查是否缺少闭合括号或引号' },
]

const logger = createLogger('PineEngine')

/**
 * The one door to the script language: it runs, checks and describes scripts. Everything is synchronous, so a run
 * belongs in a worker. An engine keeps nothing between runs; trees and metadata are cached for the whole thread.
 */
export class PineEngine {
  /** White space at the start of a text moves its lines, so only that at the end is left out of the key. */
  private static readonly astCache = new LruMap<string, PineAst>(CACHE_CAPACITY)
  private static readonly metaCache = new LruMap<string, PineScriptMeta>(CACHE_CAPACITY)

  readonly language = 'pine'
  readonly displayName = 'Pine Script'

  private readonly clock: Clock

  constructor(private readonly host: PineEngineHost = {}) {
    this.clock = host.clock ?? (() => performance.now())
  }

  /** Throws the parser's error. The tree is shared, and must not be changed. */
  getCachedAst(source: string): PineAst {
    return cached(PineEngine.astCache, source, () => new PineParser().parse(source))
  }

  /** Returns nothing for a script that may run. Warnings are left to the log of a run. */
  validate(source: string): PineValidationIssue[] {
    try {
      const program = this.getCachedAst(source)
      const errors = program.version >= 6 ? collectPineV6StaticErrors(program).errors : []
      return errors.map(({ message, line, column }) => ({ message, line, column, type: 'parse' }))
    } catch (failure) {
      return [{ ...describeFailure(failure), type: 'parse' }]
    }
  }

  /** Never throws. A failed bar is an error beside the outputs; a failed run is a result with one error and no output. */
  execute(source: string, candles: BarColumns, options: PineExecuteOptions = {}): PineScriptResult {
    const startMs = this.clock()
    try {
      const isStrategy = readScriptDeclarationMeta(this.getCachedAst(source)).kind === 'strategy'
      const drive = isStrategy ? executeStrategy : executeIndicator
      const result = drive(this.createInterpreter(source, candles, options))
      result.aiFeatures = extractSignalsForAI(result)
      if (result.strategyCommands.length > 0) result.strategyStandardOutput = buildStrategyStandardOutput(result)
      guardPineResultPayload(result)
      result.executionTime = this.clock() - startMs
      return result
    } catch (failure) {
      const result = failedScriptResult(messageOf(failure), this.clock() - startMs)
      return { ...result, errors: [{ ...describeFailure(failure), type: 'runtime' }] }
    }
  }

  /** An interpreter that is ready for a driver, with its imports loaded. It throws for what would fail a whole run. */
  createInterpreter(source: string, candles: BarColumns, options: PineExecuteOptions = {}): PineInterpreter {
    const program = this.getCachedAst(source)
    const run = new PineRun(candles, options, program.version, this.clock)
    const { module, logs } = resolveImports(program, options.resolveImport, (text) => this.getCachedAst(text))
    for (const line of logs) run.events.logs.push(line)
    const { findings, doubtfulRequests } = readScript(module)
    for (const finding of findings)
      if (!finding.isPossible) run.events.warnOfFinding(finding, describeFinding(finding, sayInChinese))
    run.doubtfulRequests = doubtfulRequests
    const { createChanLunReplay } = this.host
    const builtins = registerAllPineStdlib({ version: program.version, createChanLunReplay })
    return new PineInterpreter(run, module, builtins)
  }

  /** Never throws: a script that cannot be read has the defaults. */
  extractMeta(source: string): PineScriptMeta {
    try {
      return cached(PineEngine.metaCache, source, () => this.extractMetaFromAst(this.getCachedAst(source)))
    } catch (failure) {
      logger.warn('extractMeta failed, returning defaults', { err: messageOf(failure) })
      return defaultScriptMeta()
    }
  }

  /** What the declaration says in literals. The `meta` of a result also has the arguments that must be computed. */
  extractMetaFromAst(program: PineAst): PineScriptMeta {
    const meta: PineScriptMeta = { ...defaultScriptMeta(), commissionType: 'percent', defaultQtyType: 'fixed' }
    const declaration = program.body.find((node) => node.type === 'DeclarationStatement')
    if (declaration) applyDeclaration(meta, declaration, readDeclarationArguments(declaration, literalArgument))
    return meta
  }

  /** The list is the same wherever the cursor stands. */
  getCompletions(): readonly PineCompletionItem[] {
    return PINE_COMPLETIONS
  }

  /** The engine knows no descriptions; the studio's editor has its own. */
  getHoverInfo(): undefined {
    return undefined
  }

  /** Removes blanks at the ends of lines and surplus empty lines. Indentation is left alone. */
  formatCode(source: string): string {
    const lines = source.split('\n').map((line) => line.trimEnd())
    return `${lines
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim()}\n`
  }
}

/** Only syntax errors have a place and a hint. */
function describeFailure(failure: unknown): Pick<PineDiagnostic, 'message' | 'line' | 'column' | 'hint'> {
  const message = messageOf(failure)
  if (!(failure instanceof PineSyntaxError)) return { message }
  const { line, column } = failure
  const hint = failure.hint ?? SYNTAX_HINTS.find(({ pattern }) => pattern.test(message))?.hint
  return { message, line, column, ...(hint && { hint }) }
}

function cached<Value>(cache: LruMap<string, Value>, source: string, create: () => Value): Value {
  const key = source.trimEnd()
  const value = cache.get(key) ?? create()
  cache.set(key, value)
  return value
}

/** A variable's name is not a title. */
function literalArgument(value: Expression, name: string) {
  return name.endsWith('title') && value.type !== 'StringLiteral' ? undefined : declarationLiteralValue(value)
}
