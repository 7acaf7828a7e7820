import { answerGroupSearch, answerResolve } from '#local-services/data/catalogue/answerCatalogue.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'

/**
 * Answers the page's searches and resolutions with the service's own code, through a blob. That is faster than any
 * socket, which makes a bare request a strict baseline. `repeatLast` sends the page's last request again, bare.
 */
export function serveCatalogueInPage() {
  const catalogue = new SimulatedMarket().catalogueAt(Date.now())
  const fetchAddress = fetch.bind(globalThis)
  const last = { url: '', body: '', startedAt: 0 }

  async function serve(url: string, body: string): Promise<Response> {
    Object.assign(last, { url, body, startedAt: performance.now() })
    const request = JSON.parse(body) as Record<string, unknown>
    const data = url.endsWith(DATA_ROUTES.search)
      ? { groups: [...answerGroupSearch(catalogue, request).groups] }
      : { results: [...answerResolve(catalogue, request).results] }
    const address = URL.createObjectURL(new Blob([JSON.stringify({ success: true, data })]))
    return fetchAddress(address).finally(() => URL.revokeObjectURL(address))
  }

  globalThis.fetch = (url, init) => serve(url as string, init!.body as string)
  return { last, catalogue, repeatLast: async (): Promise<unknown> => (await serve(last.url, last.body)).json() }
}
