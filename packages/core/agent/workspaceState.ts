// What a question tells of the workspace, so that the service can propose changes to what is there.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  valuesOf,
  wholeOf,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { ADJUSTMENTS } from './AgentChartContext.ts'

const isChartId = textOf({ pattern: String.raw`^chart-\d$` })
const isName = textOf({ maxLength: 60 })
const isTime = wholeOf({ minimum: 1 })

/** The charts beside one another. Only a workspace with more than one sends it. */
export const isAgentLayout = recordOf({
  rows: wholeOf({ minimum: 1, maximum: 3 }),
  cols: wholeOf({ minimum: 1, maximum: 3 }),
  activeChartId: isChartId,
  panes: itemsOf(
    recordOf({
      chartId: isChartId,
      instrumentId: isText,
      interval: isText,
      adjustment: choiceOf({ enum: ADJUSTMENTS }),
      name: optionalOf(isName),
    }),
    { minItems: 1, maxItems: 9 },
  ),
})
export type AgentLayout = Guarded<typeof isAgentLayout>

/** How the charts are drawn, and which panels the agent can open. */
export const isAgentChartDisplay = recordOf({
  chartType: isText,
  scale: isText,
  volumePane: isFlag,
  magnet: isText,
  switches: valuesOf(isFlag),
  panels: itemsOf(isName, { maxItems: 60 }),
})
export type AgentChartDisplay = Guarded<typeof isAgentChartDisplay>

/** The user's own timeframes, by ids such as "custom_90m". */
export const isAgentTimeframes = itemsOf(recordOf({ id: isName, label: isName }), { maxItems: 40 })
export type AgentTimeframes = Guarded<typeof isAgentTimeframes>

/** The replay that runs. Without one there is no such record. */
export const isAgentReplay = recordOf({
  chartId: isChartId,
  /** The end of what it has shown. Absent while its first bar isn't chosen yet. */
  cursorMs: optionalOf(isTime),
  speed: isFiniteNumber,
  playing: optionalOf(isFlag),
})
export type AgentReplay = Guarded<typeof isAgentReplay>
