/*
 * Sets up the agent for tests: it starts the test services, registers a user and hands out a
 * client for the agent's routes. The answers come from the built-in rules, from an answerer the
 * test supplies, or from a test model server. Requests built by `question` and `chartOf` go
 * through `send`, and `ask`, `answer` and `result` read the same stream at different depths: all
 * frames, the finished turn, or just how it ended.
 */
import { randomUUID } from 'node:crypto'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { AgentChartDisplay } from '#packages/core/agent/workspaceState.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import type { OperationsFailure } from '#packages/core/wire/operationsRoutes.ts'
import type { Answerer } from './answerer/Answering.ts'
import { readModelSettings } from './model/server/ModelSettings.ts'
import { openModelServer } from './modelServer.testing.ts'

/** One signed-in user's way to the agent's routes. */
export class AgentClient<Services extends TestClient = TestServices> {
  constructor(
    readonly services: Services,
    private account: Pick<TestAccount, 'token' | 'username' | 'password'>,
  ) {}

  /**
   * Read anew for each request, so calls after `signInAgain` carry the new token.
   */
  get token(): string {
    return this.account.token
  }

  /**
   * Another user on the same services, for tests in which two accounts meet.
   */
  async other(): Promise<AgentClient<Services>> {
    return new AgentClient(this.services, await this.services.register())
  }

  /** For a test that has moved the time on, and the token with it. */
  async signInAgain(): Promise<void> {
    this.account = { ...this.account, ...(await this.services.signIn(this.account)) }
  }

  call<Data>(path: string, body?: unknown): Promise<Data> {
    return this.services.call<Data>(CHART_AGENT_ROOT + path, { token: this.token, body })
  }

  outcome(path: string, body?: unknown): Promise<string> {
    return this.services.outcome(CHART_AGENT_ROOT + path, { token: this.token, body })
  }

  /**
   * Returns the raw response, so a refusal can be looked at before anything is read as a stream.
   */
  send(request: Partial<TurnRequest>): Promise<Response> {
    return this.services.ask(`${CHART_AGENT_ROOT}/turns/stream`, { token: this.token, body: request })
  }

  /** The type of the last frame, or the refusal with its reason. */
  async result(request: Partial<TurnRequest>): Promise<string> {
    const response = await this.send(request)
    if (response.ok) return (await readFrames(response)).at(-1)!.type
    const { error } = (await response.json()) as OperationsFailure
    // Gives the status, the code and the reason with spaces between them. A missing reason is left
    // out.
    return [response.status, error.code, error.reason].filter(Boolean).join(' ')
  }

  async ask(request: Partial<TurnRequest>): Promise<AgentStreamEvent[]> {
    return readFrames(await this.send(request))
  }

  /** The finished answer. */
  async answer(request: Partial<TurnRequest>): Promise<Turn> {
    const last = (await this.ask(request)).at(-1)
    // Any other ending throws with the last frame in the message, so a test fails here and not
    // later on a missing turn.
    if (last?.type !== 'completed') throw new Error(`The turn ended with ${JSON.stringify(last)}`)
    return last.turn
  }

  async framesAfter(turnId: string, after: number): Promise<AgentStreamEvent[]> {
    const path = `${CHART_AGENT_ROOT}/turns/${turnId}/events?after=${after}`
    return readFrames(await this.services.ask(path, { token: this.token }))
  }
}

/** With an `answerer`, that one takes the place of the built-in rules. */
export async function openAgent(answerer?: Answerer): Promise<AgentClient> {
  const services = await startTestServices()
  if (answerer) {
    // Set before the restart, so that the services come up with it. The user is registered only
    // afterwards.
    services.surroundings.answerer = answerer
    await services.restart()
  }
  return new AgentClient(services, await services.register())
}

/** The agent with the models "small" and "large", both played by one `TestModelServer`. */
export async function openAgentWithModel(settings: Record<string, string> = {}) {
  // Opened first, because its address goes into the settings. The caller's `settings` are spread
  // last and override the defaults.
  const model = await openModelServer()
  const services = await startTestServices({
    model: readModelSettings({
      KESTRUNE_MODEL_URL: model.url.href,
      KESTRUNE_MODEL_NAME: 'small, large',
      ...settings,
    }),
  })
  return { model, services, agent: new AgentClient(services, await services.register()) }
}

/**
 * Each call draws a fresh `idempotencyKey`. A test that wants to repeat a question has to pass the
 * same key itself.
 */
export function question(fields: Partial<TurnRequest> = {}): TurnRequest {
  return {
    idempotencyKey: randomUUID(),
    mode: 'auto',
    question: 'How does the chart stand?',
    context: null,
    thinking: 'off',
    clientVersion: '1.0.0',
    responseLanguage: 'en',
    ...fields,
  }
}

/** Only a page that sends it can change its charts. */
export const CHART_DISPLAY: AgentChartDisplay = {
  chartType: 'candle',
  scale: 'linear',
  volumePane: false,
  magnet: 'off',
  switches: {},
  panels: [],
}

/** The chart of a display symbol with the bars that start in the span. */
export function chartOf(services: TestServices, symbol: string, fields: Partial<AgentChartContext> = {}) {
  // The symbol must be in the catalogue, otherwise reading its id throws.
  const instrument = services.operations.catalogue().findBySymbol(symbol)!
  const context: AgentChartContext = {
    chartId: 'chart-0',
    instrumentId: instrument.instrumentId,
    interval: '1d',
    adjustment: 'raw',
    visibleFromMs: Date.parse('2026-01-05T00:00:00Z'),
    visibleToMs: Date.parse('2026-03-05T00:00:00Z'),
    ...fields,
  }
  return context
}

/** An answer that is written as the test goes on: `write` its pieces, then `close` it. */
export function openAnswer(): { answerer: Answerer; writer: WritableStreamDefaultWriter<string> } {
  const { readable, writable } = new TransformStream<string, string>()
  const answerer: Answerer = async (answering) => {
    // The loop, and with it the answer, ends only when the writer is closed. A write settles once
    // the answerer has asked for a piece, so a test can await it to keep in step.
    for await (const piece of readable) answering.write(piece)
  }
  return { answerer, writer: writable.getWriter() }
}

export async function readFrames(response: Response): Promise<AgentStreamEvent[]> {
  if (!response.ok) throw new Error(`${response.status} ${await response.text()}`)
  // The whole body is awaited before the frames are parsed, so this returns only after the stream
  // has ended. For an answer from `openAnswer`, close the writer before awaiting this.
  return consumeSseBlocks(await response.text()).frames.map(({ data }) => JSON.parse(data) as AgentStreamEvent)
}
