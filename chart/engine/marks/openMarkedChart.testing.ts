import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { mouseOn } from '#chart/engine/input/hands.testing.ts'
import type { HitRect } from '#chart/engine/input/targets/hitAreas.ts'
import type { TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import { marksParts } from './marksParts.ts'
import { MarksRenderer } from './MarksRenderer.ts'
import { sampleFindings } from './sampleFindings.testing.ts'

export type MarkedChart = ReturnType<typeof openMarkedChart>

/** A test chart with indicators and all layers of marks, and findings that fit its bars. */
export function openMarkedChart(options: TestChartOptions = {}) {
  const parts = { ...indicatorParts(), ...marksParts(INDICATOR_TOOLS, MarksRenderer) }
  const opened = openIndicatorChart({ parts, width: 1000, height: 700, showVolume: true, ...options })
  const { context } = opened
  /** Draws a full frame, and returns what it writes on the main canvas. */
  const written = () => recordTexts(context.ctx, () => context.renderPipeline.renderSync())
  return {
    ...opened,
    mouse: mouseOn(opened),
    findings: sampleFindings(context),
    written,
    texts: () => written().map(({ text }) => text),
    /** Lets providers answer, and draws what they said. */
    answered: async () => {
      opened.frame()
      await new Promise((resolve) => setTimeout(resolve))
      opened.frame()
    },
  }
}

export function middleOf({ x, y, w, h }: HitRect) {
  return { x: Math.round(x + w / 2), y: Math.round(y + h / 2) }
}
