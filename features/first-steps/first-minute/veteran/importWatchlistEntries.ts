// Reads a pasted watchlist, finds each instrument in the catalogue and adds it. Unlike the import dialog, it takes names.
import type { Translate } from '#app/i18n/i18n.ts'
import { joinActiveGroup } from '#features/watchlist/addToWatchlist.ts'
import { MAX_IMPORT_STOCKS } from '#features/watchlist/import/importTables.ts'
import { normalizeImportCode } from '#features/watchlist/import/parseImportText.ts'
import { fetchCatalogStockPage } from '#market-data/instruments/categories/catalogSearches.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { codeBesideName, readWrittenCode, withoutGaps } from '#packages/core/instruments/spelling/readWrittenCode.ts'
import { searchedCodeOf } from '#packages/core/instruments/spelling/searchedCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { MAIN_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import type { WatchlistAddResult } from '#state/watchlist/actions/addItems.ts'

/** A name may hold a space. A tab comes from a spreadsheet, whose cells may have quotes around them. */
const ITEM_SEPARATORS = /[,;，；、\t\r\n]+/
const EDGES = /^[\s"=]+|[\s"]+$/g
/** A code has a digit, or all its letters are capitals or small ones. "Tinggu Software" is a name. */
const CODE = /^(?=.*\d|[^a-z]*$|[^A-Z]*$)[\w./:&$!-]+$/
/** Chinese names are written without a blank. The shorter parts of "中国 平安" are one. */
const CHINESE_NAME = /^(?=.*\p{Script=Han}).{3}/u
/** A listed code of five or six digits may have its name behind it: "600519 岚川酒业". Each such code begins an item. */
const BEFORE_LISTED_CODE = /\s+(?=\S*(?<!\d)\d{5,6}(?!\d))/
const NUMBER = /^\d+$/
/** A price or a change from another column of a pasted table. */
const FIGURE = /^(?=.*[+\-−.%])[+\-−]?\d*(?:\.\d+)?%?$/
/** What the code of a main contract has behind the part that traders write. */
const MAIN_CONTRACT = new RegExp(`${MAIN_CONTRACT_DIGITS}$`)

const SEARCHES_AT_ONCE = 6
const SEARCH_ROWS = 20
const NAMED_MISSING = 3

export interface WatchlistImportEntry {
  raw: string
  query: string
  market?: string | undefined
}

type Candidate = Pick<StockInfo, 'code' | 'market' | 'name' | 'type'> & {
  /** The names, by locale. */
  localizedNames?: Record<string, string>
}
type AddResult = WatchlistAddResult | 'limit' | 'unavailable'

export interface WatchlistImportAdapter<Found extends Candidate = Candidate> {
  search: (entry: WatchlistImportEntry) => Promise<Found[]>
  add: (found: Found) => AddResult | Promise<AddResult>
}

export interface WatchlistImportResult {
  added: string[]
  duplicate: string[]
  limited: string[]
  missing: string[]
  /** Nobody could say whether these exist, or they could not be saved. */
  unchecked: string[]
  /** What was typed for everything that is not in the watchlist now. */
  left: string[]
}

type Outcome = Exclude<keyof WatchlistImportResult, 'left'>

const OUTCOMES: Record<AddResult, Outcome> = {
  ok: 'added',
  duplicate: 'duplicate',
  limit: 'limited',
  'no-data': 'missing',
  unavailable: 'unchecked',
}

/** The words beyond the limit are in `rest`. */
export function parseWatchlistEntries(text: string): { entries: WatchlistImportEntry[]; rest: string[] } {
  const items = withoutGaps(text)
    .split(ITEM_SEPARATORS)
    .map((item) => item.replace(EDGES, ''))
    .flatMap((item) => {
      const parts = item.split(/\s+/)
      const isList = [CODE, CHINESE_NAME].some((pattern) => parts.every((part) => pattern.test(part.normalize('NFKC'))))
      return isList ? parts : item.split(BEFORE_LISTED_CODE)
    })
  const words = [...new Set(items)].filter((item) => item && !FIGURE.test(item))
  return { entries: words.slice(0, MAX_IMPORT_STOCKS).map(toEntry), rest: words.slice(MAX_IMPORT_STOCKS) }
}

/** Adds in the order of the entries, each as soon as those before it are found. It never rejects. */
export async function importWatchlistEntries<Found extends Candidate>(
  entries: readonly WatchlistImportEntry[],
  adapter: WatchlistImportAdapter<Found>,
): Promise<WatchlistImportResult> {
  const searches: Promise<Found | Outcome>[] = []
  for (const entry of entries) {
    // Each begins when the one six places before it has ended, so that no more than six run.
    const place = searches.at(-SEARCHES_AT_ONCE) ?? Promise.resolve()
    searches.push(place.then(() => findInstrument(entry, adapter)))
  }
  const handled = new Set<string>()
  const adds: Promise<{ outcome: Outcome; raw: string; name: string }>[] = []
  for (const [index, { raw }] of entries.entries()) {
    const found = await searches[index]!
    if (typeof found === 'string') {
      adds.push(Promise.resolve({ outcome: found, raw, name: raw }))
      continue
    }
    const key = `${found.market}|${found.code}`.toUpperCase()
    if (handled.has(key)) continue
    handled.add(key)
    adds.push(
      addFound(adapter, found).then((result) => ({ outcome: OUTCOMES[result], raw, name: found.name || found.code })),
    )
  }
  return collect(await Promise.all(adds))
}

/** Returns -1 when the entry could mean several candidates, or none. */
export function pickImportCandidate(
  { raw, query, market }: WatchlistImportEntry,
  candidates: readonly Candidate[],
): number {
  const counted = candidates.filter((candidate) => !market || candidate.market === market)
  const [text, whole] = [lettersAndDigits(query), lettersAndDigits(raw)]
  const byCode = counted.filter((candidate) => {
    const { code, symbol } = searchedCodeOf(candidate.code)
    // S&P is not the futures product SP.
    return (
      candidate.code.includes('&') === query.includes('&') &&
      [code, symbol, code.replace(MAIN_CONTRACT, '')].includes(text)
    )
  })
  const chosen =
    // Two exchanges have an AU9999.
    byCode.find((candidate) => lettersAndDigits(toQualifiedCode(candidate)) === whole) ??
    // A stock and an index may share a code, which then stands beside the name.
    byCode.find((candidate) => namesOf(candidate).some((name) => whole.includes(name))) ??
    byCode.find(({ type }) => type === 'stock') ??
    byCode[0] ??
    counted.find(({ type, code }) => type === 'crypto' && code.startsWith(`${query.toUpperCase()}/`)) ??
    // Most sites write BTCUSD or BTC-USD for what is traded as BTC/USDT here.
    counted.find(({ type, code }) => type === 'crypto' && lettersAndDigits(code) === `${text}t`) ??
    counted.find((candidate) => namesOf(candidate).includes(text)) ??
    (counted.length === 1 && !market && isNamePart(text, counted[0]!) ? counted[0] : undefined)
  return chosen ? candidates.indexOf(chosen) : -1
}

function namesOf({ name, localizedNames = {} }: Candidate): string[] {
  return [name, ...Object.values(localizedNames)].map(lettersAndDigits).filter(Boolean)
}

/** The beginning of a code may be another company's whole code, and the quantity "100" of a pasted holding names nothing. */
function isNamePart(text: string, { code }: Candidate): boolean {
  return !NUMBER.test(text) && !searchedCodeOf(code).symbol.includes(text)
}

export function summarizeWatchlistImport(result: WatchlistImportResult, t: Translate): string[] {
  const { added, duplicate, limited, missing, unchecked } = result
  const text = (key: string, params: Record<string, string | number>) => t(`shellUi.firstMinute.veteran.${key}`, params)
  const names =
    missing.slice(0, NAMED_MISSING).join(t('configUi.common.listSeparator')) +
    (missing.length > NAMED_MISSING ? '…' : '')
  return [
    added.length > 0 && text('importAdded', { count: added.length }),
    duplicate.length > 0 && text('importDuplicate', { count: duplicate.length }),
    limited.length > 0 && text('importLimit', { count: limited.length }),
    missing.length > 0 && text('importMissing', { names }),
    unchecked.length > 0 && t('panelExtras.batchImport.catalogUnavailable', { count: unchecked.length }),
  ].filter((line) => line !== false)
}

/** Adds to the open group, for as long as the account that asked for it is signed in. */
export function createWatchlistImportAdapter(): WatchlistImportAdapter<StockInfo> {
  const scope = captureAccountScope()
  return {
    search: async ({ query }) => (await fetchCatalogStockPage({ keyword: query, pageSize: SEARCH_ROWS })).items,
    async add(stock) {
      if (!scope || !isAccountScopeCurrent(scope)) return 'unavailable'
      let saved: Promise<void> | undefined
      const result = joinActiveGroup(stock, { onComplete: (completion) => void (saved = completion) })
      try {
        await saved
        return result
      } catch (failure) {
        return failure instanceof HttpError && failure.code === 'WATCHLIST_LIMIT_EXCEEDED' ? 'limit' : 'unavailable'
      }
    },
  }
}

function toEntry(raw: string): WatchlistImportEntry {
  const { code, market } = readWrittenCode(raw)
  return market ? { raw, query: normalizeImportCode(code, market, ''), market } : { raw, query: codeBesideName(raw) }
}

async function findInstrument<Found extends Candidate>(
  entry: WatchlistImportEntry,
  adapter: WatchlistImportAdapter<Found>,
): Promise<Found | Outcome> {
  try {
    const candidates = await adapter.search(entry)
    return candidates[pickImportCandidate(entry, candidates)] ?? 'missing'
  } catch {
    return 'unchecked'
  }
}

async function addFound<Found extends Candidate>(adapter: WatchlistImportAdapter<Found>, found: Found) {
  try {
    return await adapter.add(found)
  } catch {
    return 'no-data'
  }
}

function collect(reports: { outcome: Outcome; raw: string; name: string }[]): WatchlistImportResult {
  const of = (outcome: Outcome) => reports.filter((report) => report.outcome === outcome)
  const namesOf = (outcome: Outcome) => of(outcome).map(({ name }) => name)
  const rawsOf = (outcome: Outcome) => of(outcome).map(({ raw }) => raw)
  return {
    added: namesOf('added'),
    duplicate: namesOf('duplicate'),
    limited: namesOf('limited'),
    missing: rawsOf('missing'),
    unchecked: rawsOf('unchecked'),
    left: reports.filter(({ outcome }) => outcome !== 'added' && outcome !== 'duplicate').map(({ raw }) => raw),
  }
}
