import { pinyin } from 'pinyin-pro'
import { z } from 'zod'
import { lookUp, lookUpWritten, searchCatalogue } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { contractDigits, newestMonthOf } from '#local-services/market/catalogue/deliveryMonths.ts'
import { writtenNamesOf, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { TargetClarification } from '#packages/core/agent/Turn.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { PICKER_FUTURES_PRODUCTS } from '#packages/core/markets/futures/futuresProducts.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { defineTool } from './AgentTool.ts'

const MAX_CANDIDATES = 5
const NOT_CHINESE = /^[^\p{Script=Han}]+$/u
const DATED_CONTRACT = /^([a-z]{1,2})(\d?\d(?:0[1-9]|1[0-2]))$/i
/** "GE" is a share of its own, and no beginning of "GER40" or "Germany". "SC" may stand for "SC9999". */
const TICKER = /^[A-Z]{2,4}$/
const PLURAL = /^[a-z]{3,}[^s]s$/
const MAX_NAMES = AGENT_SCHEMA_LIMITS.Turn.targetClarifications.maxItems

const args = z.object({
  names: z.array(z.string().min(1).max(64)).max(MAX_NAMES).describe('Symbols, codes or names, as the user wrote them.'),
})

export const findInstruments = defineTool({
  purpose: 'Finds instruments by symbol, code or name. The user is asked about a name that fits none or several.',
  args,
  gives: undefined,
  hasOthersWords: false,
  digest: (instruments: Instrument[]) =>
    instruments.map(({ instrumentId, displaySymbol, names, exchange, currency }) => {
      return { instrumentId, symbol: displaySymbol, names, exchange, currency }
    }),
  run({ names }: z.output<typeof args>, { markets, language, request }) {
    const instruments = new Map<string, Instrument>()
    const clarifications: TargetClarification[] = []
    for (const query of names) {
      const matches = matchName(markets.catalogue, query)
      const shown = matches.find(({ instrumentId }) => instrumentId === request.context?.instrumentId)
      const choice = shown ?? (matches.length === 1 ? matches[0] : undefined)
      if (choice) instruments.set(choice.instrumentId, choice)
      else {
        const candidates = matches.slice(0, MAX_CANDIDATES).map((match) => ({
          instrumentId: match.instrumentId,
          name: nameIn(match, language),
          symbol: match.displaySymbol,
        }))
        clarifications.push({ query, state: matches.length > 0 ? 'ambiguous' : 'not_found', candidates })
      }
    }
    return { data: [...instruments.values()], clarifications }
  },
})

/** The symbol of a dated contract such as "CU2512", whether it still trades, has expired or has never been listed. */
export function contractNamed(text: string, { day }: Pick<Catalogue, 'day'>): string | undefined {
  const [, code, digits] = DATED_CONTRACT.exec(text.trim()) ?? []
  const product = code && PICKER_FUTURES_PRODUCTS.find(({ productCode }) => productCode === code.toUpperCase())
  // Only Zhengzhou writes a year with one digit.
  if (!product || (digits!.length < 4 && product.exchange !== 'ZCE')) return undefined
  const withYear = digits!.length < 4 ? contractDigits(newestMonthOf(digits!, day)) : digits
  return `${product.productCode}${withYear}.${product.exchange}`
}

/** The instruments that a name fits: exactly, else as the beginning of a symbol or of a word in a name. */
export function matchName(catalogue: Catalogue, written: string): readonly Instrument[] {
  const name = lookUpWritten(catalogue, written).length > 0 ? written : simplifiedText(written)
  const exact = lookUpWritten(catalogue, contractNamed(name, catalogue) ?? name)
  // The index contract of its futures has the same name as "上证50指数" itself.
  const indices = exact.filter(({ type }) => type === 'index')
  if (exact.length > 0) return withoutOtherVenues(indices.length > 0 ? indices : exact)
  const coin = lookUp(catalogue, `${name}/USDT`)
  if (coin.length > 0) return coin
  const text = lowerText(name)
  const isTicker = TICKER.test(name)
  const begins = (spelling: string, isWhole: boolean) => {
    return isWhole ? new RegExp(`(?:^| )${text}(?![a-z])`).test(spelling) : beginsWordOf(spelling, text)
  }
  // The index in "how's the vix" isn't the share whose symbol is VIXQ.
  const isWord = /^[a-z]+$/.test(text)
  const begun = searchCatalogue(catalogue, text).filter(
    (instrument) =>
      begins(instrument.displaySymbol.toLowerCase(), isWord) ||
      writtenNamesOf(instrument).some((spelling) => begins(spelling.toLowerCase(), isTicker)),
  )
  if (begun.length > 0) return withoutOtherVenues(begun)
  if (!PLURAL.test(text)) return soundingLike(catalogue, name)
  // "Euros" and "bitcoins", but "banks" names no single bank.
  return matchName(catalogue, text.slice(0, -1)).filter(({ type }) => type === 'forex' || type === 'crypto')
}

/** Shorter names sound like many words. */
const SOUNDED_OUT = /^\p{Script=Han}{3,}$/u
const byReading = new WeakMap<Catalogue, Map<string, Instrument[]>>()

/** The instruments whose Chinese names differ from a text by wrong characters alone: most of these sound like the right ones. */
export function soundingLike(catalogue: Catalogue, name: string): readonly Instrument[] {
  if (!SOUNDED_OUT.test(name)) return []
  let known = byReading.get(catalogue)
  if (!known) {
    byReading.set(catalogue, (known = new Map()))
    for (const instrument of catalogue.instruments) {
      if (!SOUNDED_OUT.test(instrument.names.zh)) continue
      const reading = readingOf(instrument.names.zh)
      known.set(reading, [...(known.get(reading) ?? []), instrument])
    }
  }
  return known.get(readingOf(name)) ?? []
}

/** How Chinese characters sound: "bi te bi". */
export function readingOf(name: string): string {
  return pinyin(name, { toneType: 'none', type: 'array' }).join(' ')
}

/** Chinese has no spaces, so there a name may stand anywhere in a longer one. */
function beginsWordOf(spelling: string, text: string): boolean {
  return NOT_CHINESE.test(text) ? ` ${spelling}`.includes(` ${text}`) : spelling.includes(text)
}

/** A coin is listed at several venues, the others as "okx:BTCUSDT". Who names the coin means the first. */
function withoutOtherVenues(instruments: readonly Instrument[]): readonly Instrument[] {
  const main = instruments.filter(({ displaySymbol }) => !displaySymbol.includes(':'))
  return main.length > 0 ? main : instruments
}
