/*
 * Backtests a Pine strategy on an instrument and reports the outcome as evidence, warnings and a
 * drawn block. The code comes from the arguments or from a saved script found by title or id; when
 * neither settles it, the titles alone go back and nothing is run. The run takes the user's stored
 * settings with the arguments laid over them, and the libraries that the code may import. Evidence
 * is made for a failed run too, whereas the block needs a report. Doubts about the figures are
 * told twice: as translated sentences and as notes in the evidence.
 */
import { hash } from 'node:crypto'
import { z } from 'zod'
import type { BacktestDoubts, BacktestReport } from '#local-services/operations/agent/backtest/runBacktest.ts'
import { cutText } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { drawBacktest } from '#local-services/operations/agent/blocks/drawBacktest.ts'
import { spreadPositions } from '#local-services/operations/agent/blocks/spreadPositions.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { BACKTEST_LIMITS, type BacktestEvidence } from '#packages/core/agent/evidence/backtestEvidence.ts'
import { BACKTEST_RULES_SENTENCE, writeBacktestNote } from '#packages/core/agent/evidence/backtestNotes.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { formatCount, formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import { lowerText, withPlainWidth } from '#packages/core/records/trimmedText.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ScriptContent } from '#packages/core/wire/scriptSync.ts'
import { TRADE_DIRECTIONS } from '#pine/backtest/BacktestConfig.ts'
import {
  BACKTEST_SETTING_KEYS,
  readBacktestSettings,
  type StoredBacktestSettings,
} from '#pine/backtest/storedBacktestSettings.ts'
import { PINE_ENGINE_SOURCE_HASH } from '#pine/engine/engineSourceHash.ts'
import { MAX_PINE_SCRIPT_LENGTH } from '#pine/limits.ts'
import { defineTool, type Finding, type Reading } from './AgentTool.ts'
import { chooseSeries, type ChosenSeries, dateOfBar, instrumentIdArg } from './chosenSeries.ts'
import { readScriptDeclarationTitle } from '#pine/reading/declarationTitle.ts'

/**
 * Declared for the type checker alone; the value has to be supplied from outside this module.
 */
declare const KESTRUNE_VERSION: string

/** The kind under which the account's scripts are stored. */
const SCRIPT = 'script'
const NEWEST_SCRIPTS = 5
/**
 * The `m` flag lets it match at the start of a line anywhere in the code, after blanks or tabs. A
 * line such as `// library(...)` doesn't match, as the slashes come first.
 */
const LIBRARY_DECLARATION = /^[ \t]*library\s*\(/m

/** Why the figures are not to be relied on. The studio's report says the same. */
const DOUBTS = {
  looksAhead: {
    'zh-CN': '该脚本可能读取了未来价格，实盘无法获得这样的结果。',
    'zh-TW': '該腳本可能讀取了未來價格，實盤無法獲得這樣的結果。',
    en: 'The script may read future prices, so real trading cannot reach this result.',
    ja: 'このスクリプトは未来の価格を参照している可能性があり、実際の取引でこの結果は得られません。',
    ko: '이 스크립트는 미래 가격을 참조할 수 있어 실제 거래에서는 이 결과를 얻을 수 없습니다.',
  },
  capitalLost: {
    'zh-CN': '账户中途已亏光本金，实盘无法继续交易。',
    'zh-TW': '帳戶中途已虧光本金，實際交易無法繼續。',
    en: 'The account lost all its capital on the way. A real one could not have traded on.',
    ja: '途中で資金をすべて失っています。実際の口座では取引を続けられません。',
    ko: '도중에 자본을 모두 잃었습니다. 실제 계좌라면 거래를 계속할 수 없습니다.',
  },
  capitalNeeded: {
    'zh-CN': '条件曾经满足，但资金不足一手。一手约需资金 {amount}。',
    'zh-TW': '條件曾經成立，但資金不足最小交易單位，約需資金 {amount}。',
    en: 'Its conditions were met, but its capital was too small for one lot. That takes about {amount}.',
    ja: '条件は成立しましたが、資金が最小取引単位に足りませんでした。約{amount}の資金が必要です。',
    ko: '조건은 충족됐지만 자본이 최소 거래 단위에 못 미쳤습니다. 약 {amount}의 자본이 필요합니다.',
  },
  engineWarnings: {
    'zh-CN': '脚本有一部分未按原意执行。',
    'zh-TW': '腳本有一部分未依原意執行。',
    en: 'Part of the script did not run as written.',
    ja: 'スクリプトの一部が記述どおりに実行されませんでした。',
    ko: '스크립트 일부가 작성한 대로 실행되지 않았습니다.',
  },
} satisfies Record<string, Texts>

/**
 * A script together with its id, which `findStrategy` accepts in place of a title.
 */
export interface OwnScript extends ScriptContent {
  id: string
}

export interface StrategyRun {
  /** Undefined when it isn't clear which strategy was meant. */
  result?: {
    series: ChosenSeries
    /**
     * Present for a failed run too, with the status 'failed'.
     */
    evidence: BacktestEvidence
    title: string
    /** Sentences that every answer with the figures should have. */
    doubts: string[]
  }
  /** Those that the user has saved, the last one first. */
  titles: string[]
}

const args = z.object({
  strategy: z.string().max(4000).optional().describe("The title or id of one of the user's saved strategies."),
  code: z
    .string()
    .max(MAX_PINE_SCRIPT_LENGTH)
    .optional()
    .describe('A strategy in the Pine language, in place of a saved one.'),
  instrumentId: instrumentIdArg,
  interval: z.enum(BAR_INTERVALS).optional(),
  range: z
    .enum(['1mo', '3m', '6m', '1y', '3y', 'all'])
    .optional()
    .describe("Up to now. Without it: that of the user's own settings."),
  tradeDirection: z.enum(TRADE_DIRECTIONS).optional().describe("Without it: that of the user's own settings."),
})

export const runStrategy = defineTool({
  purpose:
    'Backtests a strategy on an instrument: return, drawdown, trades and equity, as the script studio reports them.',
  args,
  gives: 'analysisEvidence',
  // A saved script may be somebody else's.
  hasOthersWords: true,
  // The equity curve is overwritten with undefined, which keeps its points out of the digest.
  // Without a result the titles go out, so that the next call can name a strategy.
  digest: ({ titles, result }: StrategyRun) =>
    result ? { ...result.evidence, equityCurve: undefined, tellTheUser: result.doubts } : { savedStrategies: titles },
  async run(wanted: z.output<typeof args>, reading): Promise<Finding<StrategyRun, 'analysisEvidence'>> {
    const series = chooseSeries(wanted, reading)
    const scripts = await readScripts(reading)
    const strategies = strategiesOf(scripts)
    const titles = strategies.map(({ title }) => title)
    // Code in the arguments wins. No saved script is looked up then, and the evidence below calls
    // the code a draft.
    const saved = wanted.code === undefined ? findStrategy(strategies, wanted.strategy) : undefined
    const code = wanted.code ?? saved?.code
    // Ends before the backtest. An unclear name is no refusal here, since the titles help to
    // choose.
    if (code === undefined) return { data: { titles } }

    const { instrument, interval, adjustment } = series
    const own = ownSettings(reading)
    // The argument comes first, then the stored setting, then both directions. The evidence states
    // the result as well, even when the run failed.
    const tradeDirection = wanted.tradeDirection ?? own.tradeDirection ?? 'both'
    // Later keys replace those of `own`, so the arguments win over the stored settings. The
    // adjustment is that of the chosen series, and the evidence repeats it. Libraries are sought
    // among the user's own scripts and the installed ones.
    const reply = await reading.backtests.run(reading.turns.party, {
      ...reading.markets.coordinates,
      instrumentId: instrument.instrumentId,
      interval,
      adjustment,
      settings: { ...own, range: wanted.range ?? own.range, tradeDirection },
      code,
      libraries: librariesFor(code, scripts),
      chanLunParams: fieldsOf(readSyncedValue(reading.docs, 'chanLunParams')),
    })
    // The reply may hold a report, a single error or a list of failures. The error becomes one
    // entry, typed 'timeout' when the run was too slow. The failures are cut to the number that
    // the evidence allows, and a line or column of 0 is left out.
    const report = 'report' in reply ? reply.report : undefined
    // Without a report the quality is 'unavailable', the status 'failed' and the data range zeros.
    // A report without trades is still 'complete' and has the status 'no_trades'. The hash is
    // taken from the code that was run, so a later edit of the saved script can be told from it.
    const evidence: BacktestEvidence = {
      id: reading.newEvidenceId(),
      kind: 'strategy_backtest',
      source: DATA_ROUTES.bars,
      quality: report ? 'complete' : 'unavailable',
      instrumentId: instrument.instrumentId,
      retrievedAt: reading.retrievedAt,
      scopeNote: '',
      interval,
      adjustment,
      status: report ? (report.trades.length > 0 ? 'completed' : 'no_trades') : 'failed',
      codeSha256: hash('sha256', code),
      codeSource: saved
        ? { kind: 'script', scriptId: saved.id.slice(0, 64), scriptName: cutText(saved.title, 80) }
        : { kind: 'draft' },
      engine: { version: KESTRUNE_VERSION, sourceSha256: PINE_ENGINE_SOURCE_HASH, build: KESTRUNE_VERSION },
      dataRange: {
        bars: report?.time.length ?? 0,
        firstBarMs: report?.time[0] ?? 0,
        lastBarMs: report?.time.at(-1) ?? 0,
      },
      config: describeConfig(report, tradeDirection),
      ...(report && describeReport(report, series)),
      ...('error' in reply && {
        errors: [{ type: reply.wasTooSlow ? 'timeout' : 'backtest', message: cutMessage(reply.error) }],
      }),
      ...('failures' in reply && {
        errors: reply.failures.slice(0, BACKTEST_LIMITS.errors.maxItems).map(({ type, message, line, column }) =>
          withoutUndefined({
            type,
            message: cutMessage(message),
            line: line || undefined,
            column: column || undefined,
          }),
        ),
      }),
    }
    // Tried in turn: the saved title, the one that the run found, and the one read from the
    // source. The last helps when a draft failed and there is no report.
    const title = saved?.title ?? report?.meta.title ?? readScriptDeclarationTitle(code) ?? ''
    const { language } = reading
    const doubts = report ? tellDoubts(report.doubts, language) : []
    const data: StrategyRun = { titles, result: { series, evidence, title, doubts } }
    return {
      data,
      evidence: [evidence],
      blocks: report ? [drawBacktest({ title, report, evidence, series, doubts, language })] : [],
    }
  },
})

/** How the script studio tests the user's strategies. */
function ownSettings({ docs }: Reading): StoredBacktestSettings {
  // Each setting is synced as a value of its own, so they are gathered into one object before they
  // are read as settings.
  const stored = BACKTEST_SETTING_KEYS.map((key) => [key, readSyncedValue(docs, key)] as const)
  return readBacktestSettings(Object.fromEntries(stored))
}

/** The user's own scripts, the last one first, and then those that others have written. */
export async function readScripts(reading: Reading): Promise<OwnScript[]> {
  // The order matters to `findStrategy`: between titles of equal length, the script that stands
  // earlier wins.
  return [...(await readOwnScripts(reading)), ...readInstalledScripts(reading.docs)]
}

export async function readOwnScripts({ docs, turns }: Reading): Promise<OwnScript[]> {
  const found: { script: OwnScript; at: number }[] = []
  for (const id of docs.keys(SCRIPT)) {
    const stored = docs.get<ScriptContent>(SCRIPT, id)
    // The id is set after the body is spread, so the key in the store wins over an id in the body.
    if (stored) found.push({ script: { ...stored.body, id }, at: stored.at })
    // An account may hold many scripts, so the loop can pause between two of them.
    if (turns.isOver) await turns.next()
  }
  return found.toSorted((a, b) => b.at - a.at).map(({ script }) => script)
}

/** What the user has installed from the gallery. The page keeps it in a list of its own. */
export function readInstalledScripts(docs: Documents): OwnScript[] {
  return listOf(readSyncedValue(docs, 'strategyLibrary')).flatMap((entry) => {
    const { id, title, description, code, kind, tags } = fieldsOf(entry)
    // The synced list has no certain shape, so these fields are read as text, and an entry without
    // an id, a title or code is dropped.
    const [ownId, ownTitle, ownCode] = [id, title, code].map(scalarText)
    if (!ownId || !ownTitle || !ownCode) return []
    // A kind other than 'strategy' becomes 'indicator', and tags that can't be read as text are
    // left out.
    return {
      id: ownId,
      title: ownTitle,
      description: scalarText(description) ?? '',
      code: ownCode,
      kind: kind === 'strategy' ? 'strategy' : 'indicator',
      language: 'pine',
      tags: listOf(tags).flatMap((tag) => scalarText(tag) ?? []),
    }
  })
}

/** Whether there is any strategy to run, by the newest scripts and the installed ones. */
export function hasStrategy(docs: Documents): boolean {
  const isStrategy = ({ kind }: ScriptContent) => kind === 'strategy'
  // Looks at no more than the five newest documents, and at the installed list when none of them
  // is a strategy. Both checks go by the stored kind and don't read the code.
  return (
    docs.newest<ScriptContent>(SCRIPT, NEWEST_SCRIPTS).some(isStrategy) || readInstalledScripts(docs).some(isStrategy)
  )
}

/** Those of the user that the script may import. */
export function librariesFor(code: string, scripts: OwnScript[]): OwnScript[] {
  // The word anywhere in the code is enough, even in a comment, which at worst passes some
  // libraries that aren't needed. Without it no script is tested.
  return code.includes('import') ? scripts.filter((script) => LIBRARY_DECLARATION.test(script.code)) : []
}

export function strategiesOf(scripts: OwnScript[]): OwnScript[] {
  // The stored kind alone isn't enough: a script that declares a library is left out even when it
  // is stored as a strategy.
  return scripts.filter(({ kind, code }) => kind === 'strategy' && !LIBRARY_DECLARATION.test(code))
}

/**
 * The name may stand in a longer text, as in a question, and in either Chinese script. The longest title that fits wins.
 * Without a name, an only strategy is the one that is meant.
 */
export function findStrategy(strategies: OwnScript[], name: string | undefined): OwnScript | undefined {
  // With none or with several there is no telling which is meant, so the result is undefined and
  // `runStrategy` answers with the titles.
  if (name === undefined) return strategies.length === 1 ? strategies[0] : undefined
  // Brings both sides to the same character width, case and Chinese script, so that they match
  // however they were typed.
  const plain = (text: string) => simplifiedText(lowerText(withPlainWidth(text)))
  // An empty title must be ruled out, as every text contains the empty string. 'MA Cross' and 'MA
  // Cross Long' are both found in 'test MA Cross Long', and the sort puts the longer one first.
  const named = strategies
    .filter(({ id, title }) => id === name || (plain(title) && plain(name).includes(plain(title))))
    .toSorted((a, b) => b.title.length - a.title.length)
  return named[0]
}

function describeConfig(
  report: BacktestReport | undefined,
  tradeDirection: BacktestEvidence['config']['tradeDirection'],
): BacktestEvidence['config'] {
  // Zeros fill the figures of a failed run, while the direction is known from the request.
  if (!report) return { initialCapital: 0, commissionPct: 0, slippageTicks: 0, tradeDirection }
  const { initialCapital, commission, commissionType, slippage } = report.config
  // A commission in percent is held as a fraction: 0.0003 becomes 0.03.
  return {
    initialCapital,
    // Fixed amounts are told by a note.
    commissionPct: commissionType === 'percent' ? commission * 100 : 0,
    slippageTicks: slippage,
    tradeDirection,
  }
}

function describeReport(
  report: BacktestReport,
  series: ChosenSeries,
): Pick<BacktestEvidence, 'metrics' | 'equityCurve' | 'recentTrades' | 'warnings'> {
  const { metrics, time, equity, drawdown, trades } = report
  // Infinity and NaN become null, since JSON has no way to write them.
  const known = (value: number) => (Number.isFinite(value) ? value : null)
  // Without a trade the win rate, profit factor and Sharpe ratio say nothing, so they become null
  // and no 0 is read as a result. The returns and the drawdown are kept.
  const hasTrades = trades.length > 0
  // The curve is thinned to its limit, and one position picks time, equity and drawdown, so the
  // three arrays must run in step. The drawdown of a point changes its sign, 12.5 becoming -12.5,
  // while `maxDrawdownPct` is passed as it is. Of the trades the last ones are kept and then
  // turned round: with a limit of 3, trades 1 to 5 give 5, 4, 3.
  return {
    metrics: {
      totalReturnPct: metrics.totalReturnPct,
      annualizedReturn: known(metrics.annualizedReturn),
      maxDrawdownPct: metrics.maxDrawdownPct,
      winRate: hasTrades ? metrics.winRate : null,
      profitFactor: hasTrades ? known(metrics.profitFactor) : null,
      totalTrades: metrics.totalTrades,
      sharpeRatio: hasTrades ? metrics.sharpeRatio : null,
      buyHoldReturnPct: metrics.buyHoldReturnPct,
    },
    equityCurve: spreadPositions(time.length, BACKTEST_LIMITS.equityCurve.maxItems).map((i) => ({
      timeMs: time[i]!,
      equity: equity[i]!,
      drawdownPct: -drawdown[i]!,
    })),
    recentTrades: trades
      .slice(-BACKTEST_LIMITS.recentTrades.maxItems)
      .toReversed()
      .map(({ entryTime, exitTime, direction, entryPrice, exitPrice, netPnl, returnPct, exitReason }) => ({
        entryTimeMs: entryTime,
        exitTimeMs: exitTime,
        direction,
        entryPrice,
        exitPrice,
        pnl: netPnl,
        pnlPct: returnPct,
        exitReason,
      })),
    warnings: notesOf(report, series),
  }
}

function tellDoubts(doubts: BacktestDoubts, language: Language): string[] {
  const { looksAhead, capitalLostMs, capitalNeeded, engineWarnings } = doubts
  // A doubt that doesn't apply leaves `false`, which is dropped below. The time and the amount are
  // compared with undefined, so a value of 0 still counts.
  const told = [
    looksAhead && DOUBTS.looksAhead,
    capitalLostMs !== undefined && DOUBTS.capitalLost,
    capitalNeeded !== undefined && DOUBTS.capitalNeeded,
    engineWarnings.length > 0 && DOUBTS.engineWarnings,
  ]
  // Offered to each sentence, though the one on needed capital is alone in having `{amount}`. The
  // 0 stands in when that sentence isn't told.
  const amount = formatCount(capitalNeeded ?? 0)
  return told.flatMap((text) => (text ? [fillText(text[language], { amount })] : []))
}

/** What casts doubt on the figures comes first, since there is room for only a few. */
function notesOf({ meta, config, doubts }: BacktestReport, series: ChosenSeries): string[] {
  const { defaultQtyType: type, defaultQtyValue: value } = meta
  const amount = value === undefined ? '' : formatPlainNumber(value, 4)
  // The order size that the script declares. Without a declared value there is no note.
  const size =
    value === undefined
      ? []
      : type === 'percent_of_equity'
        ? [writeBacktestNote('declaredEquityPercent', amount)]
        : [writeBacktestNote(type === 'cash' ? 'declaredCash' : 'declaredFixed', amount)]
  const fee = formatPlainNumber(config.commission, 4)
  // A percentage already stands in the config of the evidence. A fixed fee appears there as 0, so
  // this note is what states it.
  const commission =
    config.commissionType === 'percent'
      ? []
      : [
          writeBacktestNote(
            config.commissionType === 'cash_per_order' ? 'commissionPerOrder' : 'commissionPerContract',
            fee,
          ),
        ]
  const { looksAhead, capitalLostMs, capitalNeeded, engineWarnings } = doubts
  // Engine warnings can be many; standing last, they can't push out the notes before them.
  const notes = [
    ...(looksAhead ? [writeBacktestNote('lookahead')] : []),
    ...(capitalLostMs === undefined
      ? []
      : [writeBacktestNote('capitalLost', dateOfBar(series, { startMs: capitalLostMs }))]),
    ...(capitalNeeded === undefined ? [] : [writeBacktestNote('capitalNeeded', formatCount(capitalNeeded))]),
    ...size,
    ...commission,
    ...engineWarnings.map((message) => cutMessage(writeBacktestNote('engineWarning', message))),
  ]
  // The sentence on the rules comes after the notes, so it is the first to fall away when they
  // fill the limit.
  return [...notes, BACKTEST_RULES_SENTENCE].slice(0, BACKTEST_LIMITS.warnings.maxItems)
}

/**
 * Keeps errors and engine warnings within the message length that the evidence allows.
 */
function cutMessage(message: string): string {
  return cutText(message, BACKTEST_LIMITS.message.maxLength)
}
