/*
 * Renders a finished question with a stubbed service and checks that the evaluation region holds
 * the interpretation from a turn that was stored earlier. Nothing is asked of the agent in the
 * test, so the text can only come from the conversation that is read back.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { reviewOf } from '#features/training/review/review.testing.ts'
import { trainAsAda } from '#features/training-hub/drillAnswers.testing.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { openTestRun } from '#packages/core/training/training.testing.ts'
import { QuickReview } from './QuickReview.tsx'

test('a question that is opened again shows what the agent has thought of it', async () => {
  const turn = sampleTurn()
  const { conversationId, createdAt } = turn
  const conversation = { conversationId, latestTurnAt: createdAt, turnCount: 1, turns: [turn] }
  // The id has to agree with the path of the stubbed answer and with the sessionId prop below.
  const review = reviewOf(openTestRun([10, 11, 12]), { id: 's1' })
  // The agent's routes are not the drill service's, and all get the one answer without a path.
  await trainAsAda({ 'sessions/s1': review, '': { ...conversation, items: [conversation] } })
  await render(<QuickReview sessionId="s1" onOpened={() => {}} />)
  await expect.element(page.getByRole('region', { name: 'Evaluation' })).toHaveTextContent(turn.answer.interpretation)
})
