/*
 * Holds the steps that bring stored workspace data from one schema version to the next. Each step
 * edits a snapshot that the runner has already copied, and the runner applies them in ascending
 * order, so a step can build on earlier ones: step 3 replaces the script language that step 2
 * fills in, and steps 9 and 11 look for switch combinations that earlier defaults left behind.
 * Stored data may have any shape, so the helpers pass over what isn't a list or a record.
 */
import { tqsdkSymbolToCode } from '#packages/core/instruments/spelling/tqsdkSymbols.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isPlainRecord, isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { normalizeWatchlistGroupAssign } from '#state/watchlist/watchlistItems.ts'

/** The stored values of a namespace by key. A key that holds nothing is absent. */
export type Snapshot = Record<string, unknown>

/** Changes a copy of the snapshot in place. */
type SchemaStep = (snapshot: Snapshot) => void

type Flags = Record<string, boolean>

/**
 * This spelling is matched against stored data, so it must stay as it is.
 */
const RETIRED_LANGUAGE = 'revuved'

/** Until version 12 these were the display switches of ChanLun that nobody had touched. Absent counts as the same. */
const PLAIN_CHANLUN_DISPLAY: Flags = {
  showBis: true,
  showZhongShus: true,
  showLocalCoreZhongShus: false,
  showFenxings: false,
  showDivergences: false,
  showMergedKlines: false,
  showLegend: false,
  simplifyDisplay: true,
}

const log = createLogger('SchemaMigration')

const unchanged: SchemaStep = () => {}

/** Step n turns a snapshot of version n into one of version n + 1. */
export const PERSISTED_SCHEMA_MIGRATIONS: Readonly<Record<number, SchemaStep>> = {
  0: unchanged,
  1: dropSymbolsWithoutCode,
  2: nameScriptLanguages,
  3: renameScriptLanguage,
  4: onChanLun(simplifyChanLun),
  5: unchanged,
  6: convertVendorCodes,
  // Anything but a plain record is left as it was found.
  7(snapshot) {
    const assign = snapshot['watchlistGroupAssign']
    if (isPlainRecord(assign)) snapshot['watchlistGroupAssign'] = normalizeWatchlistGroupAssign(assign)
  },
  8: onChanLun((params) => {
    Object.assign(params, { showLegend: false, showMergedKlines: false })
    params['colorPalette'] ??= 'ink'
    // Only the former default combination is switched over. A missing showXdZhongShus counts as
    // true, but the other two must be stored with exactly these values.
    if (holds(params, { showXianDuans: true, showBiZhongShus: false }, { showXdZhongShus: true })) {
      Object.assign(params, { showXianDuans: false, showBiZhongShus: true, showXdZhongShus: false })
    }
  }),
  9: onChanLun((params) => {
    // Takes back the switch-over of step 8, but only if the other display switches are untouched
    // too. With showFenxings: true, for example, the params keep their combination.
    if (holds(params, { showXianDuans: false, showBiZhongShus: true, showXdZhongShus: false }, PLAIN_CHANLUN_DISPLAY)) {
      Object.assign(params, { showXianDuans: true, showBiZhongShus: false, showXdZhongShus: true })
    }
    params['showLocalCoreZhongShus'] ??= false
  }),
  // Deletes the key instead of setting it to null, so that the commit removes it from storage. A
  // null or absent symbol needs neither the deletion nor the log entry.
  10(snapshot) {
    if ((snapshot['currentSymbol'] ?? null) === null) return
    delete snapshot['currentSymbol']
    log.info('[v10→v11] 作废旧 currentSymbol 存档（旧写入链污染，整体不可信）')
  },
  11: onChanLun((params) => {
    // showBiZhongShus must be stored as false here, because an absent one doesn't show that the
    // params hold the old combination.
    if (
      holds(
        params,
        { showBiZhongShus: false },
        { ...PLAIN_CHANLUN_DISPLAY, showXianDuans: true, showXdZhongShus: true },
      )
    ) {
      Object.assign(params, { showBiZhongShus: true, showXdZhongShus: false })
    }
  }),
}

function dropSymbolsWithoutCode(snapshot: Snapshot): void {
  const { watchlist, currentSymbol } = snapshot
  if (Array.isArray(watchlist)) {
    // codeOf returns an empty string for null, for a non-record and for a blank code, and `filter`
    // drops all of these.
    const kept = watchlist.filter(codeOf)
    snapshot['watchlist'] = kept
    if (kept.length < watchlist.length)
      log.info(`[v1→v2] 清洗自选股: 移除 ${watchlist.length - kept.length} 个无效条目`)
  }
  if (isRecord(currentSymbol) && !codeOf(currentSymbol)) {
    snapshot['currentSymbol'] = { code: '000001', name: '平安银行', market: 'SZ', type: 'stock' }
    log.info('[v1→v2] 当前品种无效，重置为 000001.SZ')
  }
}

/**
 * An absent, null or empty language counts as unnamed. Only the entries of `scripts` are counted
 * for the log, not those of the strategy library.
 */
function nameScriptLanguages(snapshot: Snapshot): void {
  const count = replaceLanguage(snapshot['scripts'], '', RETIRED_LANGUAGE)
  replaceLanguage(snapshot['strategyLibrary'], '', RETIRED_LANGUAGE)
  if (count > 0) log.info(`[v2→v3] 为 ${count} 个脚本补充 language='revuved' 字段`)
}

function renameScriptLanguage(snapshot: Snapshot): void {
  const count = replaceLanguage(snapshot['scripts'], RETIRED_LANGUAGE, 'pine')
  replaceLanguage(snapshot['strategyLibrary'], RETIRED_LANGUAGE, 'pine')
  if (snapshot['currentLanguage'] === RETIRED_LANGUAGE) snapshot['currentLanguage'] = 'pine'
  if (count > 0) log.info(`[v3→v4] 将 ${count} 个 REvuved 脚本迁移为 Pine Script`)
}

/** Returns how many scripts it changed. */
function replaceLanguage(scripts: unknown, from: string, to: string): number {
  // The matching records are the very objects inside the snapshot, so setting their language
  // changes it directly. Entries that aren't records stay in the list.
  const matching = recordsOf(scripts).filter((script) => (script['language'] ?? '') === from)
  for (const script of matching) script['language'] = to
  return matching.length
}

function simplifyChanLun(params: Record<string, unknown>): void {
  const newDefaults = {
    showLegend: false,
    showUnsureBadges: false,
    simplifyDisplay: true,
    showBiZhongShus: false,
    showXianDuans: true,
  }
  // Only a stored boolean opposite to the new default is reset. showLegend: true becomes false,
  // while an absent showLegend stays absent.
  const changed = Object.entries(newDefaults).filter(([field, value]) => params[field] === !value)
  Object.assign(params, Object.fromEntries(changed))
  if (changed.length > 0) {
    log.info(`[v4→v5] 缠论视觉减法：重置 ${changed.length} 个字段 → ${changed.map(([field]) => field).join(', ')}`)
  }
}

function convertVendorCodes(snapshot: Snapshot): void {
  const { watchlist, currentSymbol, watchlistGroupAssign } = snapshot
  // Wrapping the current symbol in a list lets recordsOf skip it when it is null or missing.
  for (const symbol of [...recordsOf(watchlist), ...recordsOf([currentSymbol])]) {
    const vendorCode = codeOf(symbol)
    const code = tqsdkSymbolToCode(vendorCode)
    if (code) Object.assign(symbol, { code, displaySymbol: code, tqsdkSymbol: symbol['tqsdkSymbol'] || vendorCode })
  }
  if (Array.isArray(watchlist)) {
    // The market counts too, because 000001 is an index in Shanghai and a stock in Shenzhen.
    const keyOf = (item: Record<string, unknown>) =>
      /^\d+$/.test(codeOf(item)) ? `${codeOf(item)}.${trimmedText(item['market'])}` : codeOf(item)
    // Two spellings of one instrument can only meet under one key after the conversion above. A
    // Map keeps the position of the first entry and the value of the last.
    const byCode = new Map(
      recordsOf(watchlist)
        .filter(codeOf)
        .map((item) => [keyOf(item), item]),
    )
    // Entries without a code would all share the empty key and replace one another, so they bypass
    // the Map and go to the end.
    snapshot['watchlist'] = [...byCode.values(), ...watchlist.filter((item) => !codeOf(item))]
  }
  if (isPlainRecord(watchlistGroupAssign)) {
    // The keys are converted like the codes, so that an assignment still finds its instrument. If
    // two keys become the same, the later one's ids win.
    const entries = Object.entries(watchlistGroupAssign).map(([key, ids]) => [tqsdkSymbolToCode(key) ?? key, ids])
    snapshot['watchlistGroupAssign'] = Object.fromEntries(entries)
  }
}

/**
 * Where no params are stored, the step does nothing and creates none.
 */
function onChanLun(change: (params: Record<string, unknown>) => void): SchemaStep {
  return ({ chanLunParams }) => isRecord(chanLunParams) && change(chanLunParams)
}

/** Each of `exactly` must have its value, and each of `orAbsent` must have its value or none. */
function holds(params: Record<string, unknown>, exactly: Flags, orAbsent: Flags): boolean {
  // Null counts as absent in the second group, but fails in the first.
  return (
    Object.entries(exactly).every(([field, value]) => params[field] === value) &&
    Object.entries(orAbsent).every(([field, value]) => (params[field] ?? value) === value)
  )
}

function recordsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}

function codeOf(symbol: unknown): string {
  return isRecord(symbol) ? trimmedText(symbol['code']) : ''
}
