/*
 * Checks that a language model on another machine gets a question only after the user has agreed,
 * while one on this machine needs no agreement. `openWithModel` starts the services for one model
 * address with a canned answer, and returns helpers that read the consent state and accept a
 * document over the same routes a page would use.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { AgentClient, question } from './agent.testing.ts'
import { readModelSettings } from './model/server/ModelSettings.ts'

const modelAt = (address: string) =>
  readModelSettings({
    KESTRUNE_MODEL_URL: address,
    KESTRUNE_MODEL_NAME: 'small-one',
    KESTRUNE_MODEL_VOICE: 'ears',
  })

/**
 * The restart follows the change of the answerer and comes before the user registers. `consent`
 * fetches the capabilities anew at each call, so it shows what an earlier `accept` has changed.
 */
async function openWithModel(address: string) {
  const services = await startTestServices({ model: modelAt(address) })
  services.surroundings.answerer = async (answering) => answering.write('Fine.')
  await services.restart()
  const agent = new AgentClient(services, await services.register())
  const consent = async () => (await agent.call<AgentCapabilities>('/capabilities')).consent!
  const accept = (document: object) =>
    services.outcome(OPERATIONS_ROUTES.consents, { token: agent.token, body: document })
  return { services, agent, consent, accept }
}

test('nothing is asked while the model runs on this machine', async () => {
  for (const address of ['http://127.0.0.1:8080/v1', 'http://localhost/v1', 'http://[::1]:8080']) {
    const { consent, agent } = await openWithModel(address)
    expect(await consent()).toEqual({ required: false, documents: [] })
    expect(await agent.result(question())).toBe('completed')
  }
})

test('a model on another machine gets no question before its user has agreed, and the next machine asks anew', async () => {
  const { services, agent, consent, accept } = await openWithModel('https://models.example/v1')
  const { required, documents } = await consent()
  const [document] = documents
  expect({ required, kind: document!.kind }).toEqual({ required: true, kind: 'AI_DATA_PROCESSING' })
  const text = await (await fetch(services.pageOrigin + document!.url)).text()
  expect(text).toContain('models.example')

  const asked = question()
  expect(await agent.result(asked)).toBe('403 CHART_AGENT_CONSENT_REQUIRED')
  // The built-in rules mark levels, whichever model is chosen.
  expect(await agent.result(question({ mode: 'mark_key_levels' }))).toBe('completed')
  const spoken = new FormData()
  spoken.set('audio', new Blob(['RIFF']))
  const transcription = { token: agent.token, body: spoken }
  const path = `${CHART_AGENT_ROOT}/voice:transcribe`
  expect(await services.outcome(path, transcription)).toBe('403 CHART_AGENT_CONSENT_REQUIRED')
  // Kind and version must both match the described document, whose version here is
  // `1-models.example`. A mismatch in either one stores nothing.
  expect(await accept({ ...document, version: '0' })).toContain('400')
  expect(await accept({ ...document, kind: 'ANYTHING' })).toContain('400')
  expect(await Promise.all([accept(document!), accept(document!)])).toEqual(['ok', 'ok'])
  expect((await consent()).required).toBe(false)
  expect(await agent.result(asked)).toBe('completed')
  expect(await (await agent.other()).result(question())).toBe('403 CHART_AGENT_CONSENT_REQUIRED')

  // The stored agreement reads `1-models.example` and the new document's version is
  // `1-other.example`, so the two differ and consent is missing again.
  services.settings.model = modelAt('https://other.example/v1')
  await services.restart()
  expect((await consent()).required).toBe(true)
})
