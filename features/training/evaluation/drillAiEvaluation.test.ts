/*
 * Runs the evaluation against a test page whose service answers are set by each test, and reads
 * the outcome from the store. The answers are replaced between the steps to play another tab or a
 * later moment. Covered are finding an existing evaluation, being stopped by a consent, and
 * checking again while a newer turn is being written.
 */
import { expect, test } from 'vitest'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { openTestPage, success } from '#services/page.testing.ts'
import { checkDrillAiEvaluation, runDrillAiEvaluation, useDrillAiEvalStore } from './drillAiEvaluation.ts'

const consent = { required: true, documents: [{ kind: 'ai', version: '2', url: 'https://example.com/' }] }

test('an evaluation that another tab has made is found at the click, and outlives a refused new one', async () => {
  const page = await openTestPage()
  adoptCredentials('ada', 'token')
  // Views are kept by user and session, hence the joined key.
  const view = () => useDrillAiEvalStore.getState().views['ada:q1']
  page.answer('chart-agent/conversations', () => success({ items: [] }))
  await checkDrillAiEvaluation('q1')
  // The service has answered that there is nothing, so the search counts as done.
  expect(view()).toMatchObject({ phase: 'idle', checked: true })

  const turn = sampleTurn()
  const { conversationId, createdAt } = turn
  const conversation = { conversationId, latestTurnAt: createdAt, turnCount: 1 }
  page.answer('chart-agent/conversations', () => success({ items: [conversation] }))
  page.answer(`chart-agent/conversations/${conversationId}`, () => success({ ...conversation, turns: [turn] }))
  // The view is already marked as checked, yet a plain run searches once more before it asks for
  // anything new.
  await runDrillAiEvaluation('q1')
  const { interpretation: text } = turn.answer
  expect(view()).toMatchObject({ phase: 'done', text })

  page.answer('chart-agent/capabilities', () => success({ enabled: true, allowedModes: [], features: {}, consent }))
  await runDrillAiEvaluation('q1', { again: true })
  // The required consent ends the run, and the view falls back to the old text instead of staying
  // empty.
  expect(view()).toMatchObject({ phase: 'done', text, consent })
  // No route with turns was called, so neither run has asked the agent for an answer.
  expect(page.routes.filter((route) => route.includes('turns'))).toEqual([])
})

test('an evaluation that is still being written after a reload is looked for again, and replaces an older one', async () => {
  const page = await openTestPage()
  adoptCredentials('ada', 'token')
  // Two completed turns that differ in id and text, in the order in which the service tells them.
  const [older, newer] = ['Older', 'Newer'].map((interpretation, index) => {
    const turn = sampleTurn()
    return { ...turn, id: `${index}`, answer: { ...turn.answer, interpretation } }
  })
  const { conversationId, createdAt } = sampleTurn()
  const conversation = { conversationId, latestTurnAt: createdAt, turnCount: 2 }
  const check = async (turns: unknown[]) => {
    page.answer(`chart-agent/conversations/${conversationId}`, () => success({ ...conversation, turns }))
    await checkDrillAiEvaluation('q1')
    const { checked, text } = useDrillAiEvalStore.getState().views['ada:q1']!
    return { checked, text }
  }
  page.answer('chart-agent/conversations', () => success({ items: [conversation] }))
  // The list speaks of two turns but the conversation holds one, so the text is shown while the
  // search stays open.
  expect(await check([older])).toEqual({ checked: false, text: 'Older' })
  // With both turns there the counts agree, and the last one with an answer wins.
  expect(await check([older, newer])).toEqual({ checked: true, text: 'Newer' })
})
