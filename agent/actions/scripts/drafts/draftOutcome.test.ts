/*
 * Checks two rules for a draft's run: which outcome events belong to its card, and which errors
 * are sent to be fixed. The first test builds one matching event from a sample context and the
 * current session, then alters it one respect at a time. The second merges errors of a check with
 * those of a run and looks at order and duplicates.
 */
import { expect, test } from 'vitest'
import type { ScriptRunOutcomeEvent } from '#chart/host/scripts/scriptCommands.ts'
import { sampleContext } from '#packages/core/agent/samples.testing.ts'
import { sha256Hex } from '#packages/core/math/sha256Hex.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { openTestPage } from '#services/page.testing.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { errorsToFix, pineRunOutcomeMatches } from './draftOutcome.ts'

const SOURCE = '//@version=5\nindicator("A")\nplot(close)'
const pineDraft = {
  draftId: 'a',
  language: 'pine',
  source: SOURCE,
  sourceSha256: sha256Hex(SOURCE),
  validationState: 'compiled',
} as const

test('only a run of this script, on its own chart and by its user, is told on its card', async () => {
  await openTestPage()
  const context = sampleContext()
  // The context's `interval` and `adjustment` are called `timeframe` and `chartAdjustment` in a
  // run's target.
  const { chartId, instrumentId, interval: timeframe, adjustment: chartAdjustment } = context
  const target = { chartId, instrumentId, timeframe, chartAdjustment, symbolCode: 'A' }
  // Taken from the live session, because the match compares the event with the current user and
  // generation.
  const { generation: identityGeneration } = persistenceManager.captureNamespaceContext()
  const identity = { userId: currentUserId(), identityGeneration }
  const sourceHash = pineDraft.sourceSha256
  const event: ScriptRunOutcomeEvent = {
    sequence: 1,
    identity,
    sourceCode: SOURCE,
    outcome: { status: 'succeeded', sourceHash, target },
  }
  // The second case adds a line break but keeps the hash, so it fails on the text alone.
  const others: Partial<ScriptRunOutcomeEvent>[] = [
    { identity: { ...identity, userId: 'bob' } },
    { sourceCode: `${SOURCE}\n` },
    { outcome: { ...event.outcome, target: { ...target, chartId: 'chart-1' } } },
    { outcome: { ...event.outcome, target: { ...target, timeframe: '5m' } } },
    { outcome: { ...event.outcome, target: { ...target, chartAdjustment: 'hfq' } } },
  ]
  const matches = (changes: Partial<ScriptRunOutcomeEvent>) => {
    return pineRunOutcomeMatches({ context, pineDraft }, { ...event, ...changes })
  }
  // The unaltered event must match first, or the refusals below would prove nothing.
  expect(matches({})).toBe(true)
  expect(others.map(matches)).toEqual(others.map(() => false))
})

test('the agent mends each error once, those of the run first', () => {
  const error = (message: string, line: number) => ({ type: 'runtime' as const, message, line })
  const check = { stage: 'run' as const, bars: 0, plots: 0, errors: [error('Found before', 2), error('Too slow', 3)] }
  const outcome = { status: 'failed' as const, errors: [error('Too slow', 3)] }
  expect(errorsToFix({ ...pineDraft, check }, outcome)).toEqual([
    { line: 3, message: 'Too slow' },
    { line: 2, message: 'Found before' },
  ])
})
