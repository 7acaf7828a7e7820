/*
 * Adds the two signed-in routes of the stock screener: one describes what can be asked of a
 * market, the other runs a search. The catalogue is put together from the field definitions, the
 * templates and the names found in the newest table. A search is checked step by step before the
 * screener runs, so a bad request is refused without that work.
 */
import { readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { boardOf } from '#local-services/data/reference/shares/listings.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { Failure, pageLanguageOf } from '#local-services/operations/api/failures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { UNIVERSE_OPTIONS, type ScreenCatalog, type ScreenName } from '#packages/core/screen/ScreenAnswer.ts'
import { SCREEN_MARKETS, type ScreenMarket, type ScreenNode } from '#packages/core/screen/ScreenSpec.ts'
import { checkSpec } from './checkSpec.ts'
import { nameOfCategory } from './fields/companyFields.ts'
import { isOffered, SCREEN_FIELDS } from './fields/fields.ts'
import type { Screener } from './Screener.ts'
import { templatesOf } from './templates.ts'

const PAGE_ROWS = 50
const MAX_PAGE_ROWS = 200

export function addScreenRoutes(api: Api, { agent }: Operations): void {
  const { screener } = agent
  api.signedIn('GET', `${CHART_AGENT_ROOT}/screen/catalog`, ({ query, context }) => {
    // A missing market means the edition's own, while an unknown one finds nothing and is refused
    // below.
    const market = SCREEN_MARKETS.find((known) => known === (query['market'] ?? OWN_MARKET))
    if (!market) throw new InvalidField('market', `must be one of ${SCREEN_MARKETS.join(', ')}`)
    return describe(screener, market, pageLanguageOf(context))
  })
  api.signedInWithWait('POST', `${CHART_AGENT_ROOT}/screen:run`, async ({ body, context, session }) => {
    const language = pageLanguageOf(context)
    const spec = checkSpec(body, language)
    const day = readTradeDate(body['tradeDate'])
    // This needs the market and conditions from the checked spec as well as the parsed date, so it
    // follows both.
    refuseEarlyAuction(screener, spec.where, spec.market, day)
    const offset = readWhole('offset', body['offset']) ?? 0
    const limit = readWhole('limit', body['limit'], 1, MAX_PAGE_ROWS) ?? PAGE_ROWS
    const answer = await screener.run({ spec, owner: session.userId, offset, limit, day, language })
    return () => answer
  })
}

function describe(screener: Screener, market: ScreenMarket, language: Language): ScreenCatalog {
  const { stocks } = screener.newestTable(market)
  // The set drops repeats, and the filter drops stocks without a name. A list of "a", undefined
  // and "a" gives one entry.
  const namesOf = (list: Iterable<string | undefined>): ScreenName[] =>
    [...new Set(list)].filter((id) => id !== undefined).map((id) => ({ id, label: nameOfCategory(id, language) }))
  // Other markets get no boards, in keeping with `findUniverse`, which lets no stock through a
  // board condition outside CN.
  const boards = market === 'CN' ? namesOf(stocks.map(({ instrument }) => boardOf(instrument).key)) : []
  const industries = namesOf(stocks.map(({ instrument }) => instrument.industry))
  const concepts = namesOf(stocks.flatMap(({ instrument }) => instrument.concepts ?? []))
  // Each list of names appears under both a singular and a plural key. `labelZh` carries the label
  // in the language asked for, whatever its name suggests.
  return {
    market,
    fields: SCREEN_FIELDS.filter((field) => isOffered(field, market)).map(({ id, label, unit, note, group, kind }) => ({
      id,
      labelZh: label[language],
      ...(unit && { unit: unit[language] }),
      ...(note && { note: note[language] }),
      group,
      kind,
    })),
    names: { industry: industries, industries, concept: concepts, concepts, board: boards, boards },
    universe: UNIVERSE_OPTIONS.filter((option) => market === 'CN' || option !== 'excludeSt'),
    templates: templatesOf(market).map(({ id, label, spec }) => ({ id, labelZh: label[language], spec })),
  }
}

function readTradeDate(value: unknown): Day | undefined {
  if (value === undefined) return undefined
  // Anything but a string becomes NaN, so it meets the same refusal as a malformed date. Only an
  // absent value means that no day was asked for.
  const day = typeof value === 'string' ? dayOfDateKey(value) : NaN
  if (Number.isNaN(day)) throw new InvalidField('tradeDate', 'must be a date, as YYYY-MM-DD')
  return day
}

/** Until a day has opened, nobody knows what its auction will bring. */
function refuseEarlyAuction(screener: Screener, where: ScreenNode | undefined, market: ScreenMarket, day?: Day): void {
  // Searching the text of the tree reaches conditions at any depth without walking it. It relies
  // on the ids of auction fields beginning with "auction", as `auctionGap` and `auctionRate` do,
  // so a new one needs that prefix too.
  const asksAuction = JSON.stringify(where ?? {}).includes('"auction')
  if (asksAuction && day !== undefined && day > screener.newestDay(market)) {
    throw new Failure('CHART_AGENT_INVALID_SCREEN_SPEC', { reason: 'auction_unavailable' })
  }
}
