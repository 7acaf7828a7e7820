/*
 * Lets tests of quote reads stand between the code and the data service. `answerQuotes` sees the
 * requests of the quote route alone and lets others through; `rewriteQuotes` builds on it to alter
 * a genuine reply. The muted warnings are restored by `onTestFinished`, so `connectQuoteService`
 * must be called inside a running test.
 */
import { onTestFinished, vi } from 'vitest'
import { connectDataService } from '#market-data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'

/** The real data service, with ways to watch and spoil its quote route. The warnings of failed reads are muted. */
export function connectQuoteService(nowMs?: number) {
  const service = connectDataService(nowMs)
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => warned.mockRestore())
  const isQuoteRead = ({ url }: Request) => new URL(url).pathname === DATA_ROUTES.quotes
  // A body can be read only once, so the identifiers come from a clone and the request can still
  // be served.
  const idsOf = async (request: Request) =>
    ((await request.clone().json()) as { instrumentIds: string[] }).instrumentIds
  const answerQuotes = (answer: (ids: string[], serve: () => Promise<Response>) => Promise<Response> | Response) =>
    service.intercept(async (request, serve) => (isQuoteRead(request) ? answer(await idsOf(request), serve) : serve()))
  return {
    ...service,
    answerQuotes,
    /** The identifiers of each quote request so far. */
    askedIds: () => Promise.all(service.requestsTo(DATA_ROUTES.quotes).filter(isQuoteRead).map(idsOf)),
    rewriteQuotes: (change: (reply: QuoteSnapshotResponseV3) => unknown) =>
      answerQuotes(async (_, serve) => {
        const reply = (await (await serve()).json()) as QuoteSnapshotResponseV3
        // The callback changes the parsed reply in place, and what it returns is ignored.
        change(reply)
        return Response.json(reply)
      }),
  }
}

export function failWith(status: number, headers?: HeadersInit): Response {
  return Response.json({ error: { code: 'FAULT', message: 'Prepared failure' } }, { status, headers })
}

export const NEVER = new Promise<Response>(() => {})
