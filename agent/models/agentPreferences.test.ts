/*
 * Checks that saving one preference respects the other, and that a model choice survives until its
 * save has failed. A test page plays the service. Each test signs in before it touches the
 * preferences, since without an account nothing is read or saved.
 */
import { expect, test } from 'vitest'
import { refreshPolicy } from '#agent/service/agentPolicy.ts'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { createGate, openTestPage, refusal, success } from '#services/page.testing.ts'
import {
  loadAgentPreferences,
  modelsOf,
  selectedModelOf,
  selectModel,
  setThinking,
  useAgentPreferences,
} from './agentPreferences.ts'

test('thinking is switched beside the model that another tab has chosen meanwhile', async () => {
  const page = await openTestPage()
  let stored: unknown = { modelId: 'Oracle', thinking: 'off' }
  // A request with a body replaces what is stored, and one without a body reads it.
  page.answer('chart-agent/preferences', ({ body }) => success((stored = body ?? stored)))
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true })
  announceAuthIdentityChange('test')
  await loadAgentPreferences()
  // Changed behind the page's back after it has read Oracle. Saving must read again, or it would
  // send Oracle along.
  stored = { modelId: 'Sage', thinking: 'off' }
  await setThinking('on')
  expect(stored).toEqual({ modelId: 'Sage', thinking: 'on' })
})

test('a choice stays while it is being saved, and one that is refused names who still answers', async () => {
  const page = await openTestPage()
  const models = ['Oracle', 'Sage'].map((name) => ({ id: name, displayName: name, tier: 'own', vision: false }))
  const policy = { enabled: true, allowedModes: ['auto'], features: {}, models, selectedModelId: 'Oracle' }
  page.answer('chart-agent/capabilities', () => success(policy))
  const gate = createGate()
  // The same route serves reading and saving, so the gate holds both up.
  page.answer('chart-agent/preferences', () => gate.wait().then(() => refusal(500, 'CHART_AGENT_UNAVAILABLE')))
  adoptCredentials('ada', 'token')
  useAuthStore.setState({ isLoggedIn: true })
  announceAuthIdentityChange('test')
  const known = await refreshPolicy()

  const saving = selectModel(modelsOf(known)[1]!)
  // Starts a reading while the choice is unsaved, which must not reset it.
  void loadAgentPreferences()
  expect(selectedModelOf(known)?.displayName).toBe('Sage')
  gate.release()
  await saving
  // There was no choice before, so it goes back to undefined, and the notice names Oracle from the
  // policy.
  expect(useAgentPreferences.getState()).toMatchObject({
    choice: undefined,
    notice: expect.stringContaining('Oracle'),
  })
})
