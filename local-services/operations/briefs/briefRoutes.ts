/*
 * Serves the daily briefs as a paged list and each brief's picture as an SVG. Neither route stores
 * anything: both work out from the market's time which briefs exist, so an id from the list leads
 * `findBrief` back to the same brief. The picture route then quotes the shares at the brief's own
 * moment, not at the present one, and draws them.
 */
import { readChoice, readWhole, type Query } from '#local-services/http/readRequest.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Api, Call } from '#local-services/operations/api/Api.ts'
import { Failure, languageOf } from '#local-services/operations/api/failures.ts'
import { findLanguage, type Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { readDate } from '#local-services/operations/review/readReview.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import {
  BRIEF_SESSIONS,
  MAX_BRIEFS_A_PAGE,
  type DailyBrief,
  type DailyBriefPage,
} from '#packages/core/wire/dailyBriefs.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { briefsBetween, findBrief, idOfBrief, quoteForBrief, type Brief } from './briefs.ts'
import { drawMarketMap, MAP_TITLE } from './drawMarketMap.ts'

const DEFAULT_PAGE_SIZE = 60
const ROOT = OPERATIONS_ROUTES.dailyBriefs

export function addBriefRoutes(api: Api, operations: Operations): void {
  api.open('GET', ROOT, ({ query, context }) => listBriefs(query, operations.marketTime(), languageOf(context)))
  // The pattern admits only names that end in ".svg", so `servePicture` can cut the ending off
  // unchecked.
  api.open('GET', `${ROOT}/:name{.+\\.svg}`, (call) => servePicture(operations, call))
}

function listBriefs(query: Query, nowMs: number, language: Language): DailyBriefPage {
  const session = query['session'] === undefined ? undefined : readChoice('session', query['session'], BRIEF_SESSIONS)
  const date = readDay('date', query)
  // A missing bound is infinite, so the narrowest range wins: a `date` of 4 March with a
  // `startDate` of 2 March leaves the 4th alone. `briefsBetween` then cuts infinite ends to the
  // start of last year and to today.
  const first = Math.max(date ?? -Infinity, readDay('startDate', query) ?? -Infinity)
  const last = Math.min(date ?? Infinity, readDay('endDate', query) ?? Infinity)
  const page = readWhole('page', query['page'], 1) ?? 1
  const limit = readWhole('limit', query['limit'], 1, MAX_BRIEFS_A_PAGE) ?? DEFAULT_PAGE_SIZE
  const briefs = briefsBetween(first, last, nowMs).filter((brief) => !session || brief.session === session)
  // With a limit of 60, page 2 holds the items at 60 to 119, and 61 briefs make 2 pages. A page
  // past the end is empty, not an error.
  return {
    items: briefs.slice((page - 1) * limit, page * limit).map((brief) => describe(brief, language)),
    page,
    totalPages: Math.ceil(briefs.length / limit),
  }
}

function readDay(name: string, query: Query): Day | undefined {
  return query[name] === undefined ? undefined : dayOfDateKey(readDate(name, query[name]))
}

function describe(brief: Brief, language: Language): DailyBrief {
  const id = idOfBrief(brief)
  return {
    id,
    briefDate: dateKeyOfDay(brief.day),
    session: brief.session,
    title: MAP_TITLE[language],
    imageUrl: `${ROOT}/${id}.svg`,
  }
}

async function servePicture({ market, marketTime }: Operations, { params, query, context }: Call): Promise<Response> {
  // A brief that isn't out yet is also undefined here, so its picture can't be fetched early.
  const brief = findBrief(params['name']!.slice(0, -'.svg'.length), marketTime())
  if (!brief) throw new Failure('NOT_FOUND')
  const shares = await Turns.of(context).run(quoteForBrief(market, brief))
  // `lang` wins over the headers; an unknown one falls back to them.
  return new Response(drawMarketMap(brief, shares, findLanguage(query['lang']) ?? languageOf(context)), {
    headers: {
      'Content-Type': 'image/svg+xml; charset=utf-8',
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'public, max-age=31536000, immutable',
    },
  })
}
