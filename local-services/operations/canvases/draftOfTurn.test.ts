/*
 * Checks that an answer of the agent can be turned into a canvas that finds the same stocks. Each
 * test starts services of its own, asks the agent a question and converts the turn, through the
 * API or by calling draftOfTurn directly. The tests about searches also run the canvas and compare
 * the stocks that leave its steps.
 */
import { expect, test } from 'vitest'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { AnalysisEvidence } from '#packages/core/agent/Turn.ts'
import type { TurnDraft } from '#packages/core/canvas/ReviewCanvas.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { TestCanvases } from './canvases.testing.ts'
import { draftOfTurn } from './draftOfTurn.ts'

/**
 * `convert` gives the draft, while `refusal` gives the status and code as one string, so that a
 * failure can be compared like a value.
 */
async function start() {
  const canvases = await TestCanvases.start()
  const { services, token } = canvases
  const agent = new AgentClient(services, { token, username: '', password: '' })
  const pathOf = (turnId: string) => `${CHART_AGENT_ROOT}/turns/${turnId}:toWorkflow`
  const convert = (turnId: string) => services.call<TurnDraft>(pathOf(turnId), { token, method: 'POST' })
  const refusal = (turnId: string) => services.outcome(pathOf(turnId), { token, method: 'POST' })
  return { canvases, agent, convert, refusal }
}

test('a search becomes a canvas that finds the same stocks', async () => {
  const { canvases, agent, convert } = await start()
  const turn = await agent.answer(question({ question: 'Which stocks are near a new high?' }))
  const { screen } = turn.analysisEvidence!.find((evidence) => evidence['screen']) as AnalysisEvidence & {
    screen: { totalMatched: number }
  }
  // An empty `unable` means that no part of the search was left behind on the way.
  const { blocks, unable } = await convert(turn.id)
  expect(unable).toEqual([])
  expect(blocks.map(({ kind, prompt }) => ({ kind, prompt }))).toEqual([
    { kind: 'market', prompt: '' },
    { kind: 'filter', prompt: '' },
    { kind: 'prompt', prompt: 'Which stocks are near a new high?' },
  ])
  // The steps follow the blocks, so the second one is the filter, and what leaves it should be
  // what the search matched.
  const { steps } = await canvases.run(await canvases.make(blocks))
  expect(steps[1]!.out).toBe(screen.totalMatched)
  // Two zeros would be equal as well, so the comparison above needs a search that found something.
  expect(screen.totalMatched).toBeGreaterThan(0)
})

test.each([{ includeSuspended: false }, { includeSuspended: true }])(
  'suspended shares are in the canvas as in the search: $includeSuspended',
  async (universe) => {
    const { canvases, agent } = await start()
    const turn = await agent.answer(question({ question: 'Which stocks are near a new high?' }))
    // The condition on the price is there to let shares through, which leaves the one on the
    // volume as what can tell the two cases apart.
    const spec = { market: 'CN', universe, where: { field: 'price', op: '>', value: 0 } }
    const analysisEvidence = turn.analysisEvidence!.map((evidence) =>
      evidence['screen'] ? { ...evidence, screen: { ...evidence['screen'], spec } } : evidence,
    )
    const { catalogue, marketTime } = canvases.services.operations
    // Called directly, because the turn with the changed search exists only in this test.
    const { blocks } = draftOfTurn({ ...turn, analysisEvidence }, catalogue(), 'en')
    const { steps } = await canvases.run(await canvases.make(blocks))
    const today = zonedDay(marketTime(), BEIJING_TIME_ZONE)
    const suspended = catalogue()
      .ofClass('cn-stock')
      .filter((share) => statusOn(share, today) === 'suspended')
    // Without a suspended share both cases would expect 0 and prove nothing.
    expect(suspended).not.toEqual([])
    // What the market step lets out less what the filter lets out is the number dropped. If 3 of
    // 5,000 shares are suspended, 4,997 are left, or 5,000 when they are included.
    expect(steps[0]!.out! - steps[1]!.out!).toBe(universe.includeSuspended ? 0 : suspended.length)
  },
)

test('named stocks are picked, those of other markets are named, and an answer about none of them is refused', async () => {
  const { canvases, agent, convert, refusal } = await start()
  const { id } = await agent.answer(question({ question: 'Compare 600519.SH with AAPL' }))
  const { blocks, unable } = await convert(id)
  expect(blocks[0]).toMatchObject({ kind: 'pick', params: { symbols: [{ code: '600519.SH' }] } })
  const { names } = canvases.services.operations.catalogue().findBySymbol('AAPL')!
  expect(unable).toEqual([{ text: expect.stringContaining(names.zh) as string }])
  // This question leads to no search and names no stock, so there is nothing to make a canvas of.
  const other = await agent.answer(question({ question: 'How does the Pine language write a comment?' }))
  expect(await refusal(other.id)).toBe('409 CHART_AGENT_BLOCK_UNSAVABLE')
  // Plain objects have a property of this name, and it must still not pass for a turn.
  expect(await refusal('__proto__')).toBe('404 CHART_AGENT_TURN_NOT_FOUND')
})
