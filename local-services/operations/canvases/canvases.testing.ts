/*
 * Lets a test use the canvases of one registered account through the same HTTP routes as its page.
 * A test begins with `start` or `startWithModel`, stores blocks with `make`, and then runs or
 * samples them. The clock stands still at an evening with complete data, so results don't depend
 * on when the tests run.
 */
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { readModelSettings } from '#local-services/operations/agent/model/server/ModelSettings.ts'
import { openModelServer, type TestModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { eventually } from '#tools/testing/eventually.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionSample, ReviewCanvas, ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import type { Holding, LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { REVIEW_CANVASES_ROOT as ROOT } from '#packages/core/wire/reviewCanvases.ts'
import type { Settings } from '#local-services/readSettings.ts'

/** A Friday evening on which the day's data is complete. */
const COMPLETE = Date.parse('2026-03-06T20:00:00+08:00')

/** An account's canvases, as its page works with them. */
export class TestCanvases {
  /**
   * Takes its values as they are. The static methods below are the ones that set the clock and
   * register the account.
   */
  constructor(
    readonly services: TestServices,
    readonly token: string,
    readonly owner: string,
  ) {}

  static async start(settings?: Partial<Settings>): Promise<TestCanvases> {
    const services = await startTestServices(settings)
    // Speed 0 stops the clock at this moment. It is set before the account is registered, so the
    // account's whole life falls on the same evening.
    services.clock.set({ startMs: COMPLETE, speed: 0 })
    const { token, id } = await services.register()
    return new TestCanvases(services, token, id)
  }

  /** With a language model that the account has chosen, on this machine unless the URL says otherwise. */
  static async startWithModel(url?: URL): Promise<{ model: TestModelServer; canvases: TestCanvases }> {
    // The test server is opened even if a URL is given. In that case the account's requests go to
    // the URL and not to this server.
    const model = await openModelServer()
    const settings = readModelSettings({
      KESTRUNE_MODEL_URL: (url ?? model.url).href,
      KESTRUNE_MODEL_NAME: 'test',
    })
    return { model, canvases: await TestCanvases.start({ model: settings }) }
  }

  /**
   * Asks in English each time, so that tests can compare names and messages word for word.
   */
  call<Data>(path: string, method: string, body?: unknown): Promise<Data> {
    return this.services.call<Data>(ROOT + path, {
      token: this.token,
      method,
      body,
      headers: { 'Accept-Language': 'en' },
    })
  }

  /**
   * Gives status and code as one string. It names no language, as neither depends on one.
   */
  outcome(path: string, method: string, body?: unknown): Promise<string> {
    return this.services.outcome(ROOT + path, { token: this.token, method, body })
  }

  async list(): Promise<ReviewCanvas[]> {
    return (await this.call<{ items: ReviewCanvas[] }>('', 'GET')).items
  }

  /** Puts a holding into the account's ledger. */
  async hold(symbol: string, trades: LedgerTrade[], more: Partial<Holding> = {}): Promise<void> {
    // The market is what follows the dot: 'X.SH' gives 'SH', and a symbol without a dot counts as
    // 'US'. `more` comes last and can replace either.
    const holding = holdingOf(trades, { symbol, market: symbol.split('.')[1] ?? 'US', ...more })
    const body = { writeId: holding.id, series: holding.id, ts: 1, holding, changed: [] }
    await this.services.call(`${OPERATIONS_ROUTES.review}/holdings/${holding.id}`, {
      token: this.token,
      method: 'PUT',
      body,
    })
  }

  /** Stores a canvas of these blocks. */
  async make(blocks: readonly CanvasBlock[]): Promise<ReviewCanvas> {
    const draft = { name: 'Test', blocks }
    // The new request id makes a separate canvas each time, even from the same blocks.
    return this.call('', 'POST', { requestId: crypto.randomUUID(), source: 'draft', presetId: null, draft })
  }

  /**
   * Returns as soon as the run has been accepted, and `finished` waits for its end. The version
   * has to be the stored one, or the call ends in a conflict. Passing a requestId lets a test
   * repeat a request.
   */
  start({ id, version }: Pick<ReviewCanvas, 'id' | 'version'>, requestId: string = crypto.randomUUID()) {
    return this.call<ReviewCanvasRun>(`/${id}:run`, 'POST', { requestId, version })
  }

  /** Runs a canvas to its end. */
  async run(canvas: Pick<ReviewCanvas, 'id' | 'version'>): Promise<ReviewCanvasRun> {
    const { id } = await this.start(canvas)
    return this.finished(canvas.id, id)
  }

  finished(canvasId: string, runId: string): Promise<ReviewCanvasRun> {
    // The error makes `eventually` try again. Any status other than 'running' ends the wait, so a
    // failed run is returned too and the test has to look at its status.
    return eventually(async () => {
      const run = await this.call<ReviewCanvasRun>(`/${canvasId}/runs/${runId}`, 'GET')
      if (run.status === 'running') throw new Error('The canvas is still running.')
      return run
    })
  }

  /**
   * The canvas only has to exist: the blocks are sent along and needn't be stored in it. The uid
   * has to be that of a filter block among them.
   */
  sample({ id }: Pick<ReviewCanvas, 'id'>, blocks: readonly CanvasBlock[], uid: string): Promise<ConditionSample> {
    return this.call('/catalog:sample', 'POST', { canvasId: id, blocks, uid, distributions: [] })
  }
}
