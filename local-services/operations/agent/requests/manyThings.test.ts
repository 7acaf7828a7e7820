// Requests about more things than one operation holds, or than travel with a question.
import { afterAll, expect, test } from 'vitest'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { MAX_ALERTS_OF_ACCOUNT } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkspaces, workspaceOf } from './workspaces.testing.ts'

const { services, agentOf, askIn } = await openWorkspaces()
const ask = askIn('busy')
afterAll(() => services.close())

test('all alerts of an account at its limit are deleted and paused', async () => {
  // The busy account already has two alerts, so these fill it to exactly its limit. The index
  // keeps the ids and the prices apart.
  const alerts = Array.from({ length: MAX_ALERTS_OF_ACCOUNT - 2 }, (_, index) => {
    return ruleOf(`rule-${index}`, 'price_above', { price: 2200 + index, threshold: 2200 + index })
  })
  await services.call(OPERATIONS_ROUTES.alertsSync, {
    token: agentOf('busy').token,
    body: { alerts, deletedClientIds: [] },
  })
  // Asking only proposes a change: the pause still counts every alert after the question that
  // deletes them. Without an alert change the count is undefined, which fails the comparison.
  const countOf = async (text: string) => (await ask(text)).action?.alertChange?.items.length
  expect({ deleted: await countOf('Delete all my alerts'), paused: await countOf('Pause all my alerts') }).toEqual({
    deleted: MAX_ALERTS_OF_ACCOUNT,
    paused: MAX_ALERTS_OF_ACCOUNT,
  })
})

test.each([
  { text: 'Delete all my drawings', bulks: ['all'] },
  { text: 'Delete my trend lines', bulks: ['trendLine'] },
  // None of the newest is one.
  { text: 'Delete my rectangles', bulks: ['rectangle'] },
  { text: 'Delete all my drawings except the trend lines', bulks: ['all but trendLine'] },
])('"$text" reaches those that did not travel with the question', async ({ text, bulks }) => {
  // The drawings sent are those of the workspace, but the total says that there are 100. The
  // answer therefore has to describe what to delete by a rule and can't list it.
  const turn = await ask(text, { userDrawings: { ...workspaceOf(services, 'busy').userDrawings!, total: 100 } })
  expect({
    bulks: turnActions(turn).map(({ userDrawingEdit }) => {
      // The narrowest description wins: a type, then all but some types, then the bare scope. An
      // action without a bulk edit gives undefined and fails.
      const { scope, drawingType, exceptTypes } = userDrawingEdit?.bulk ?? {}
      return drawingType ?? (exceptTypes ? `all but ${exceptTypes.join()}` : scope)
    }),
    told: turn.answer.interpretation,
  }).toEqual({ bulks, told: '' })
})
