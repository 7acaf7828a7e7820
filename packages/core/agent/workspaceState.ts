// What a question tells of the workspace, so that the service can propose changes to what is there.
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isSafeInteger,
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

/** The settings that the agent can switch on and off. */
export const DISPLAY_SWITCHES = [
  'showGrid',
  'showCrosshair',
  'showCrosshairInfoPanel',
  'showLabels',
  'showChartWatermark',
  'showGapMarks',
  'showHighLowMarks',
  'volumeMaEnabled',
  'invertScale',
] as const satisfies (keyof ChartSettings)[]

/** How the page looks. A value that the user has given by hand and that has another form is left out. */
export const isClientSettings = recordOf({
  theme: optionalOf(choiceOf({ enum: THEME_IDS })),
  priceColors: optionalOf(
    recordOf({ up: isText, down: isText, preset: optionalOf(choiceOf({ enum: ['red_up', 'green_up'] as const })) }),
  ),
  defaultChartType: optionalOf(isText),
})
export type ClientSettingsSnapshot = Guarded<typeof isClientSettings>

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
})
export type AgentReplay = Guarded<typeof isAgentReplay>

const isPanel = choiceOf({ enum: ['main', 'sub'] })
const isParams = valuesOf((value: unknown): value is number | number[] =>
  Array.isArray(value) ? value.every(isFiniteNumber) : isFiniteNumber(value),
)

/** The indicators that the agent may put on a chart, and those that are there. */
export const isAgentIndicators = recordOf({
  available: itemsOf(
    recordOf({
      id: isText,
      name: isText,
      /** Other names of a built-in one. */
      aliases: optionalOf(itemsOf(isText)),
      panel: isPanel,
    }),
  ),
  active: itemsOf(
    recordOf({
      id: optionalOf(isText),
      instanceId: isText,
      params: isParams,
      panel: isPanel,
      /** False for a hidden one. */
      visible: optionalOf(isFlag),
      colors: optionalOf(itemsOf(isText)),
      lineWidth: optionalOf(isFiniteNumber),
      /** Of each line: whether it is drawn. */
      lines: optionalOf(itemsOf(isFlag)),
    }),
  ),
  /** Their ids are `toWireTemplateId`s. */
  templates: optionalOf(itemsOf(recordOf({ id: isText, name: isText }))),
})
export type AgentIndicators = Guarded<typeof isAgentIndicators>

/** What the user has drawn on the question's chart. */
export const isUserDrawingsSnapshot = recordOf({
  chartId: isChartId,
  instrumentId: isText,
  /** How many there are, of which `drawings` may describe only some. */
  total: wholeOf({ minimum: 0 }),
  drawings: itemsOf(
    recordOf({
      id: textOf({ maxLength: 100 }),
      /** Differs whenever the drawing has changed. */
      rev: isText,
      type: textOf({ maxLength: 40 }),
      points: itemsOf(recordOf({ timeMs: isSafeInteger, price: isFiniteNumber })),
      visible: optionalOf(isFlag),
      locked: optionalOf(isFlag),
      text: optionalOf(isText),
      name: optionalOf(isText),
      group: optionalOf(isText),
      color: optionalOf(isText),
    }),
  ),
})
export type UserDrawingsSnapshot = Guarded<typeof isUserDrawingsSnapshot>

/** The sets of drawings that the user has saved. */
export const isDrawingCompositions = itemsOf(
  recordOf({ id: textOf({ maxLength: 80 }), name: isText, count: wholeOf({ minimum: 0 }) }),
  { maxItems: 100 },
)
export type DrawingCompositionsSnapshot = Guarded<typeof isDrawingCompositions>
