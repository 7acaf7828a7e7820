/*
 * Turns the rows that a ranking shows into a CSV file and hands it to the browser's user to keep.
 * A table of columns pairs the key of a heading with a function that reads one cell, and
 * `saveTable` walks that same table for the heading and for the rows, so the two stay aligned.
 * Daily listings take their seat figures from `computeDragonSignals`, while the branch table reads
 * named metrics from its items. Nothing is sorted or filtered here: the caller's order is the
 * order of the file.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { listedShareOf } from '#features/rankings/listedShares.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import { toCsv, type CsvCell } from '#packages/core/records/toCsv.ts'
import type { DragonItem } from '#packages/core/wire/dragonTiger.ts'
import type { DailyEntryView } from './dailyEntries.ts'
import { computeDragonSignals } from './dragonSignals.ts'
import { readableDragonReason } from './listingReasons.ts'

/**
 * The key is the last part of a text's name, which `saveTable` completes with the prefix of its
 * table. A cell gets `t` as well, for values that are worded in the reader's language.
 */
type Columns<Row> = [headKey: string, cellOf: (row: Row, t: Translate) => CsvCell][]

/**
 * The order here is the order of the columns in the file. Seven cells of a row ask for the
 * signals, which are kept for each entry object, so the seats are gone through once per row.
 */
const DAILY_COLUMNS: Columns<DailyEntryView> = [
  ['csvTradeDate', ({ list }) => list.tradeDate],
  ['csvCode', ({ list }) => list.tsCode],
  ['csvName', ({ list }) => instrumentDisplayName(listedShareOf(list.tsCode, list.name))],
  ['csvPctChange', ({ list }) => list.pctChange],
  ['csvClose', ({ list }) => list.close],
  ['csvTurnoverRate', ({ list }) => list.turnoverRate],
  ['csvAmount', ({ list }) => list.amount],
  ['csvNetAmount', ({ list }) => list.netAmount],
  [
    'csvConsecutiveTag',
    ({ consecutive }, t) =>
      consecutive > 0 ? t('panelExtras.dragonDaily.csvConsecutive', { count: consecutive }) : '',
  ],
  ['csvInstCount', (entry) => computeDragonSignals(entry).instCount],
  ['csvCoreInstCount', (entry) => computeDragonSignals(entry).coreInstCount],
  ['csvQuantCount', (entry) => computeDragonSignals(entry).quantCount],
  ['csvInstNet', (entry) => computeDragonSignals(entry).instNet],
  ['csvTop1Ratio', (entry) => percentText(computeDragonSignals(entry).top1Ratio)],
  ['csvOffsetCount', (entry) => computeDragonSignals(entry).offset.seats.length],
  ['csvOffsetAmount', (entry) => computeDragonSignals(entry).offset.offsetAmount],
  ['csvSeatTotal', ({ insts }) => insts.length],
  ['csvReason', ({ list }, t) => readableDragonReason(list.reason, t)],
]

/**
 * Binds the name of a metric, so that a column needs no function of its own.
 */
const metric = (name: string) => (item: DragonItem) => readDragonMetric(item, name)

const BRANCH_COLUMNS: Columns<DragonItem> = [
  ['csvCode', ({ subject }) => subject.symbol],
  ['csvName', ({ subject }) => instrumentDisplayName(listedShareOf(subject.symbol ?? '', subject.displayName))],
  ['csvAppearances', metric('appearances')],
  ['csvTotalBuy', metric('totalBuy')],
  ['csvTotalSell', metric('totalSell')],
  ['csvTotalNet', metric('totalNet')],
  ['csvSamples', metric('samples')],
  ['csvWinRateT1', metric('winRateT1')],
  ['csvAvgT1', metric('avgT1')],
  ['csvAvgT3', metric('avgT3')],
  ['csvAvgT5', metric('avgT5')],
  ['csvLastOnList', ({ metrics }) => metrics['lastTradeDate']],
]

/** Saves what the list shows, in the order in which it is shown. */
export function exportDailyList(shown: readonly DailyEntryView[], tradeDate: string, t: Translate): void {
  // An empty date would leave a gap in the file's name, so the word `unknown` stands in for it.
  const fileName = t('panelExtras.dragonDaily.csvFilename', { date: tradeDate || 'unknown' })
  saveTable(fileName, 'panelExtras.dragonDaily', DAILY_COLUMNS, shown, t)
}

export function exportBranch(name: string, days: number, items: readonly DragonItem[], t: Translate): void {
  const fileName = t('panelExtras.dragonBranch.csvFilename', { name, days })
  saveTable(fileName, 'panelExtras.dragonBranch', BRANCH_COLUMNS, items, t)
}

function saveTable<Row>(fileName: string, texts: string, columns: Columns<Row>, rows: readonly Row[], t: Translate) {
  // Without rows no file is saved, not even one with headings alone.
  if (rows.length === 0) return
  const head = columns.map(([key]) => t(`${texts}.${key}`))
  const table = toCsv([head, ...rows.map((row) => columns.map(([, cellOf]) => cellOf(row, t)))])
  saveFile(new Blob([table], { type: 'text/csv;charset=utf-8' }), fileName)
}

/**
 * A ratio of 0.12345 becomes `12.3450`, without a percent sign. A missing ratio leaves the cell
 * empty, so it can't be taken for a share of zero.
 */
function percentText(ratio: number | null): string {
  return ratio === null ? '' : (100 * ratio).toFixed(4)
}
