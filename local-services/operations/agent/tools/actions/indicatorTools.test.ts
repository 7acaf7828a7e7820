/*
 * Checks the indicator tools against the code of the chart itself, so that what a tool accepts
 * also works on the page. The tests run inside an answer that withTools opens with a scripted
 * callback, and the request fields they pass decide which indicators the chart is said to have.
 * The helper empties the list of proposals after a successful call, so a test in which a later
 * call depends on an earlier proposal has to use answering.call directly. Two tests also write to
 * the shared app store, one by applying the proposed operation and one by setting its indicators.
 */
import { expect, test } from 'vitest'
import { applyIndicatorOp } from '#agent/actions/chart-ops/indicators/indicatorOps.ts'
import { buildAgentIndicatorInventory } from '#agent/indicators/indicatorInventory.ts'
import { noteSeriesOf } from '#chart/engine/notes/locateNotePane.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { indicatorParamsMatch } from '#chart/indicators/catalogue/indicatorParamsMatch.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { getSubIndicatorYMapper } from '#chart/indicators/strokes/scales/getSubIndicatorYMapper.ts'
import { CHART_DISPLAY, chartOf, openAgent, question } from '#local-services/operations/agent/agent.testing.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { ChartOp, ChartOpOf } from '#packages/core/agent/actions/ChartOp.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { NOTE_LINES } from '#packages/core/analysis/noteLines.ts'
import { CATALOG_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { IndicatorReading } from '#local-services/operations/agent/tools/readIndicator.ts'

/** Calls a tool. Returns what it read, the operation that it proposes, or the reason for which it refuses. */
type Call = (tool: string, args: object) => Promise<{ data?: unknown; op?: ChartOp; refusal?: string }>

/** Lets `run` call tools while the question is answered. */
async function withTools(
  run: (call: Call, answering: Answering) => Promise<void>,
  fields: Partial<TurnRequest> = {},
): Promise<void> {
  // A failed expectation is thrown inside the callback of the agent. It is kept here and thrown
  // again once the answer is over, so that the test fails with the original error whatever the
  // agent does with errors of its callback.
  let failure: unknown
  const agent = await openAgent(async (answering) => {
    const call: Call = async (tool, args) => {
      const outcome = await answering.call(tool, args)
      if (!outcome.ok) return { refusal: outcome.reason }
      // One answer may propose only a few changes.
      answering.proposals.length = 0
      // The operation is the first of the proposal. Tools that only read propose nothing, which
      // leaves it undefined.
      const { data, proposal } = outcome.finding
      return { data, op: proposal?.payload.chartOps?.[0] }
    }
    await run(call, answering).catch((error: unknown) => (failure = error))
  })
  // The fields of the test come last, so they can replace the chart context and display given
  // here.
  await agent.answer(
    question({ context: chartOf(agent.services, '600519.SH'), chartDisplay: CHART_DISPLAY, ...fields }),
  )
  if (failure) throw failure
}

// The parameters that a reading reports go back in twice, to the same tool and to the one that
// opens the indicator, and then through the page's own code into the store. A parameter that one
// side reports and another rejects or alters shows up here.
test('the tools and the page accept every parameter that is read of an indicator', async () => {
  await withTools(async (call) => {
    for (const { type: indicatorId } of CATALOG_INDICATORS) {
      const read = await call('read_indicator', { indicatorId })
      const { params, lines } = read.data as IndicatorReading
      // A set of size 1 means that the lines have equally many values. It also fails for an
      // indicator with no lines, whose set would be empty.
      expect(new Set(lines.map(({ values }) => values.length)).size, indicatorId).toBe(1)
      const again = await call('read_indicator', { indicatorId, params })
      const opened = await call('set_chart_indicator', { op: 'open', indicatorId, params })
      // toEqual ignores keys that are undefined, so this passes only if neither call was refused.
      // The id is there to tell in the failure which indicator it was.
      expect({ indicatorId, again: again.refusal, opened: opened.refusal }).toEqual({ indicatorId })
      applyIndicatorOp((opened.op as ChartOpOf<'indicator'>).indicator, 'layer', 0)
      const onChart = useAppStore.getState().indicators.find(({ type }) => type === indicatorId)
      expect(onChart).toMatchObject({ type: indicatorId, params })
    }
  })
})

// The engine's values, the lines that the tool reads and the series that the page looks up are
// compared for the same instance and parameters.
test('a point fits on every line that is read of an indicator with notes, and the page finds that line', async () => {
  const bars = randomWalk(100)
  // Bar 50 lies inside the visible range of 40 to 60 that the mapper gets below.
  const time = new Date(bars.time[50]!).toISOString()
  const indicators = Object.keys(NOTE_LINES).map((type) => createIndicatorInstance(type))
  // The second RSI has parameters of its own, so the type alone no longer names one indicator.
  // This is why the notes below go by instanceId, and why the reading is given its parameters.
  useAppStore.setState({ indicators: [...indicators, createIndicatorInstance('RSI', { params: { period: 9 } })] })
  const { active } = buildAgentIndicatorInventory()
  await withTools(
    async (call) => {
      for (const { id, instanceId, params } of active) {
        const { values } = indicatorEngine.calculate(id!, bars, params, '')
        const { lines } = (await call('read_indicator', { indicatorId: id, params })).data as IndicatorReading
        // A null mapper would mean that the panel has no scale on which to place a note.
        const toY = getSubIndicatorYMapper(id!, values, { startIndex: 40, endIndex: 60 }, 0, 100)
        expect({ id, isPlaced: toY !== null }).toEqual({ id, isPlaced: true })
        for (const [index, { name }] of lines.entries()) {
          const notes = [{ kind: 'point', time, value: 1, text: 'Here', line: name }]
          const { op, refusal } = await call('annotate_indicator', { indicatorId: instanceId, notes })
          expect({ instanceId, name, refusal }).toEqual({ instanceId, name })
          const { target } = op as ChartOpOf<'indicator_note'>
          // The series is compared by identity, not by its numbers. The test therefore also holds
          // the tool to the order in which the engine returns its series, since the index comes
          // from the lines that were read.
          expect({
            instanceId: target.instanceId,
            isFound: noteSeriesOf(id!, values, name) === Object.values(values)[index],
            hasItsParams: indicatorParamsMatch(id!, target.params, params),
          }).toEqual({ instanceId, isFound: true, hasItsParams: true })
        }
      }
    },
    { indicators: { available: [], active } },
  )
})

test('an indicator is read as the chart shows it, so that notes on its values fit', async () => {
  const active = [{ id: 'RSI', instanceId: 'rsi-1', params: { period: 9 }, panel: 'sub' as const }]
  await withTools(
    async (call) => {
      // The call gives no parameters, so the test expects the period of 9 from the indicator that
      // is active on the chart.
      const { params } = (await call('read_indicator', { indicatorId: 'RSI' })).data as IndicatorReading
      expect(params).toEqual({ period: 9 })
    },
    { indicators: { available: [], active } },
  )
})

test('notes are about the parameters that the answer gives an indicator, and only about what will be on the chart', async () => {
  const notes = [{ kind: 'hline', value: 70 }]
  await withTools(
    async (call, answering) => {
      // The list of indicators is there and its active part is empty, which is how the tool knows
      // that RSI has no panel. With no list at all it would assume one.
      expect((await call('annotate_indicator', { indicatorId: 'RSI', notes })).refusal).toContain('Open it first')
      // This goes past the helper, which would empty the proposals. The next call has to find this
      // one to learn of the period of 9.
      await answering.call('set_chart_indicator', { op: 'open', indicatorId: 'RSI', params: { period: 9 } })
      const { op } = await call('annotate_indicator', { indicatorId: 'RSI', notes })
      expect((op as ChartOpOf<'indicator_note'>).target.params).toEqual({ period: 9 })
    },
    { indicators: { available: [{ id: 'RSI', name: 'RSI', panel: 'sub' }], active: [] } },
  )
})

// Each row pairs a bad call with a piece of text that its refusal must hold, so that the answer
// can correct itself: the shape of a parameter, the name of the right one, the number of lines,
// the name of a line, or the indicators that take notes.
test.each<[tool: string, args: object, names: string]>([
  ['set_chart_indicator', { op: 'open', indicatorId: 'EMA', params: { periods: [0] } }, 'periods: list of'],
  ['read_indicator', { indicatorId: 'RSI', params: { length: 7 } }, 'period: '],
  ['set_chart_indicator', { op: 'open', indicatorId: 'RSI', style: { lineWidths: [3, 3] } }, 'Only 1 line'],
  [
    'annotate_indicator',
    { indicatorId: 'WILLR', notes: [{ kind: 'point', time: '2026-03-05T00:00:00Z', value: 1, text: 'a', line: 'W' }] },
    'Williams %R',
  ],
  ['annotate_indicator', { indicatorId: 'ADX', notes: [{ kind: 'hline', value: 25 }] }, 'MACD, RSI'],
])('%s refuses %j and names what would do', async (tool, args, names) => {
  await withTools(async (call) => expect((await call(tool, args)).refusal).toContain(names))
})
