import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import { HighLowMarkPass } from '#chart/engine/patterns/HighLowMarkPass.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { ChartMarks } from './ChartMarks.ts'
import type { IndicatorTools } from './indicatorPanels.ts'
import type { MarksRenderer } from './MarksRenderer.ts'

const log = createLogger('ChartMarks')

/**
 * Lets a chart show marks and the findings of analyses. The highest and lowest price are marked from the first frame;
 * the code of the other layers is loaded beside it, unless the caller has it at hand and passes it as `Renderer`.
 * Findings that are set meanwhile show when it arrives.
 */
export function marksParts(tools: IndicatorTools, Renderer?: typeof MarksRenderer) {
  return {
    highLowPass: (context) => new HighLowMarkPass(context),
    marks(context) {
      const marks = new ChartMarks(context)
      const adopt = (Loaded: typeof MarksRenderer) =>
        marks.adoptPainter(new Loaded(context, marks.marksRegistry, tools))
      if (Renderer) adopt(Renderer)
      else
        import('./MarksRenderer.ts')
          .then((module) => adopt(module.MarksRenderer))
          .catch((error: unknown) => log.error('The analysis layers could not be loaded:', error))
      return marks
    },
  } satisfies ChartParts
}
