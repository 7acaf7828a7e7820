/*
 * These tests check what a question carries when it leaves the script studio: the reference to the
 * script, the checked entry data and the text on show. Most cases call the entry builders directly
 * with a handle from `handleOf` and a small report from `tradingReport`. The trade question
 * instead goes through the script store and the state of the ask menu, both of which outlive a
 * single call. Texts are compared in English, which is set before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import { closeAskAiMenu, getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { presetQuestionText } from '#agent/asking/entry/askScenes.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import type { SavedScript } from '#scripts/library/SavedScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { readParamRows } from '#scripts/optimizer/inputs/paramRows.ts'
import { subjectOf } from '#scripts/optimizer/sweepSubject.testing.ts'
import { reportFormatFor } from '#scripts/report/reportFormat.ts'
import { holding, sampleReport, SHARE } from '#scripts/report/sampleReport.testing.ts'
import { askAboutTrade } from './askAboutTrade.ts'
import { buildBacktestEntry, roundBacktestMetrics, selectTradeRows } from './backtestEntry.ts'
import { buildOptimizationEntry } from './optimizationEntry.ts'
import { buildScriptErrorEntry, buildScriptRef, resolveAskScriptRef } from './scriptRef.ts'

const CODE = 'strategy("Cross")\nplot(close)'
/**
 * The title holds an "@" that the expected label "My cross" lacks, so the cases also cover the
 * cleaning of a name.
 */
const SAVED: SavedScript = {
  id: 'script_1',
  cloudId: 'c0ffee00-1',
  title: 'My @ cross',
  code: CODE,
  kind: 'strategy',
  language: 'pine',
  createdAt: 1,
  updatedAt: 1,
}
const SYMBOL = { ...SHARE, instrumentId: 'cn.stock.sse.600519' }
const DATES = { effectiveStartDate: '2024-01-01', effectiveEndDate: '2024-01-08' }

/**
 * The saved script is the current one, and `currentCode` is what the editor holds. A text that
 * differs from `script.code` therefore stands for an unsaved edit.
 */
const handleOf = (currentCode: string, script: SavedScript = SAVED) =>
  resolveAskScriptRef({ currentScriptId: script.id, savedScripts: [script], currentCode }, 'this script')
/**
 * Two trades of 5 units come out of these closes. The second enters at the close of 9 on bar 3 and
 * leaves at 13 on bar 6, so it earns (13 - 9) * 5 = 20.
 */
const tradingReport = () => {
  const report = sampleReport({
    closes: [10, 11, 12, 9, 10, 12, 13, 14],
    orders: holding(5, [0, 2], [3, 6]),
    symbol: SYMBOL,
  })
  // The effective dates are added here because buildBacktestEntry gives null without a range.
  return { ...report, dataMeta: { ...report.dataMeta, ...DATES } }
}

beforeEach(() => speak('en'))

test.each([
  {
    name: 'a script that the service has goes by its id',
    code: CODE,
    script: SAVED,
    sent: ['cloud:c0ffee00-1', false, false],
    mentioned: 1,
  },
  {
    name: 'one that was edited since goes with its text',
    code: `${CODE}\n`,
    script: SAVED,
    sent: ['cloud:c0ffee00-1', true, true],
    mentioned: 0,
  },
  {
    name: 'one that was never synced goes with its text',
    code: `${CODE}\n`,
    script: { ...SAVED, cloudId: undefined },
    sent: ['local:script_1', false, true],
    mentioned: 0,
  },
])('$name', ({ code, script, sent, mentioned }) => {
  const { entry, mentions, label } = handleOf(code, script as SavedScript)
  const { ref, dirty, source, lines, sourceSha256 } = buildScriptRef(entry)
  // `sent` holds the reference, the dirty flag and whether the text goes along. Comparing `source`
  // with the code turns an absent source into false, as the first case expects. The hash and the
  // line count are expected in all three cases, with or without the text.
  expect({ sent: [ref, dirty, source === code], mentioned: mentions.length, label, lines, sourceSha256 }).toEqual({
    sent,
    mentioned,
    label: 'My cross',
    lines: code.split('\n').length,
    sourceSha256: sha256Hex(code),
  })
})

test('a script without a name is called by what it is', () => {
  const handle = resolveAskScriptRef(
    { currentScriptId: null, savedScripts: [], currentCode: 'plot(close)' },
    'this script',
  )
  // With no saved script to point at, the reference is made from the first 16 hex digits of the
  // hash of the code, so the same text gives the same reference.
  expect({ label: handle.label, named: handle.named, ref: buildScriptRef(handle.entry).ref }).toEqual({
    label: 'this script',
    named: false,
    ref: `code:${sha256Hex('plot(close)').slice(0, 16)}`,
  })
})

test('the first five errors that say something go with the text of their script', () => {
  const errors = ['', 'a', 'b', 'c', 'd', 'e', 'f'].map((message, line) => ({ message, line }))
  const entry = buildScriptErrorEntry({ script: handleOf(CODE).entry, errors })
  expect(entry).toMatchObject({
    kind: 'script',
    script: { source: CODE },
    errors: ['a', 'b', 'c', 'd', 'e'].map((message, index) => ({ message, line: index + 1 })),
  })
  // A message of spaces counts as empty, and with no error left there is no entry.
  expect(buildScriptErrorEntry({ script: handleOf(CODE).entry, errors: [{ message: ' ' }] })).toBeNull()
})

test('a backtest tells its figures and the trades around the one that is asked about', () => {
  const result = tradingReport()
  const script = buildScriptRef(handleOf(CODE).entry)
  const asked = { result, script, symbol: { code: '600519', market: 'SH' }, interval: '1d' }
  const entry = buildBacktestEntry({ ...asked, focus: 'trade', focusN: 2 })
  // The null profit factor is how roundBacktestMetrics writes a figure that is not finite; neither
  // trade here loses.
  expect(entry).toMatchObject({
    focus: 'trade',
    symbol: { code: '600519' },
    adjustment: 'raw',
    range: { effectiveFrom: '2024-01-01', effectiveTo: '2024-01-08', bars: 8 },
    config: { initialCapital: 1000, lotSize: 1 },
    metrics: { totalTrades: 2, profitFactor: null },
    trades: { total: 2, focusN: 2, rows: [{ n: 1 }, { n: 2, entryPrice: 9, exitPrice: 13, netPnl: 20 }] },
  })
  // There are two trades, so number 3 finds nothing and gives no rows, not the nearest ones.
  expect(selectTradeRows({ result, focus: 'trade', focusN: 3 })).toEqual([])
  // The second trade keeps its number in a window that the first one is not part of.
  const shownTrades = result.trades.slice(1)
  // The total counts the window, which has one trade, while the row keeps the number 2 from the
  // whole result.
  expect(buildBacktestEntry({ ...asked, focus: 'summary', shownTrades })).toMatchObject({
    trades: { total: 1, rows: [{ n: 2, entryPrice: 9 }] },
  })
  // An empty interval is not one the agent can name, so the whole entry is refused.
  expect(buildBacktestEntry({ ...asked, focus: 'summary', interval: '' })).toBeNull()
  // The notice is expected ahead of the warning, whatever order the fields have in the report.
  const doubted = { ...result, warnings: ['A position is open'], notices: [{ kind: 'lookahead', message: 'It peeks' }] }
  expect(buildBacktestEntry({ ...asked, result: doubted as typeof result, focus: 'summary' })).toMatchObject({
    warnings: ['It peeks', 'A position is open'],
  })
  expect(roundBacktestMetrics({ ...result.metrics, sharpeRatio: 1.23456 }).sharpe).toBe(1.235)
})

test('a question about a trade has its figures as the report shows them', () => {
  // askAboutTrade takes no script as an argument, so the store has to hold the script before the
  // call.
  useScriptStore.setState({ currentCode: CODE, currentScriptId: SAVED.id, savedScripts: [SAVED] })
  const result = tradingReport()
  askAboutTrade(result, 2, reportFormatFor(SYMBOL, '1d'))
  const { scene, values, mentions = [], object } = getAskAiMenuState()!
  // The menu state is shared by the module, so it is closed once read and does not leak into a
  // later test.
  closeAskAiMenu()
  // The return is the gain over the entry price: 4 / 9 = 44.44%. Bar 3 is the fourth day from
  // 2024-01-01, hence 2024-01-04.
  expect({
    text: presetQuestionText(scene, 'custom', values).subject,
    mentions: mentions.map(({ kind }) => kind),
    object,
  }).toEqual({
    text: 'Trade 2 of My cross on Lanchuan Spirits (long on 2024-01-04, entry 9.00, exit 13.00, P&L +¥20 (+44.44%))',
    mentions: ['script', 'instrument'],
    object: 'script:cloud:c0ffee00-1:cn.stock.sse.600519:1d',
  })
})

test('an optimisation tells its own bars, its best rows and the last windows of its check', () => {
  // `Kind: 1` is an index into the options of the input read below, ["SMA", "EMA"], so the entry
  // is expected to say "EMA". The return of 1.239 has to come out as 1.24.
  const row = {
    params: { Length: 5, Kind: 1 },
    totalReturnPct: 1.239,
    winRate: 50,
    maxDrawdownPct: 2,
    sharpeRatio: 1,
    totalTrades: 3,
  }
  const { metrics } = tradingReport()
  // `Length` equals the index of the window, which makes it visible which windows are kept.
  const windows = Array.from({ length: 12 }, (_, index) => ({
    bestParams: { Length: index },
    inSampleMetrics: metrics,
    outOfSampleMetrics: metrics,
    outOfSampleTrades: metrics.totalTrades,
  }))
  const walkForward = {
    windows,
    aggregatedOOSMetrics: metrics,
    consistencyScore: 61.26,
    avgSharpeDecay: 0.1234,
  } as never
  const entry = buildOptimizationEntry({
    script: buildScriptRef(handleOf(CODE).entry),
    sweep: {
      subject: subjectOf(CODE),
      paramRanges: readParamRows('input.string("SMA", "Kind", options=["SMA", "EMA"])')!,
      notices: [{ kind: 'capitalLost', message: 'Nothing left' }],
    },
    best: row,
    top: Array.from({ length: 9 }, () => row),
    walkForward,
  })
  // The symbol and interval are those of the sweep's subject, not of the report that lent its
  // metrics. The decay is a fraction in the result and a percentage in the entry: 0.1234 becomes
  // 12.3.
  expect(entry).toMatchObject({
    symbol: { code: 'AAPL', market: 'US' },
    interval: '5m',
    warnings: ['Nothing left'],
    best: { params: { Length: 5, Kind: 'EMA' }, totalReturnPct: 1.24 },
    walkForward: { consistency: 61.3, avgSharpeDecayPct: 12.3 },
  })
  const { top, walkForward: told } = entry as { top?: unknown[]; walkForward?: { windows: { params: object }[] } }
  // Nine rows are cut to five. Of the twelve windows, 0 to 11, the last eight remain, so the first
  // one told has a length of 4.
  expect({ rows: top?.length, first: told?.windows[0]?.params, windows: told?.windows.length }).toEqual({
    rows: 5,
    first: { Length: 4 },
    windows: 8,
  })
})
