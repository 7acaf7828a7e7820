import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import { HighLowMarkPass } from '#chart/engine/patterns/HighLowMarkPass.ts'
import { ChartMarks } from './ChartMarks.ts'
import type { IndicatorTools } from './indicatorPanels.ts'
import type { MarksRenderer } from './MarksRenderer.ts'

/**
 * Lets a chart show marks and the findings of analyses. The highest and lowest price are marked from the first frame;
 * the code of the other layers may still be loading. Findings that are set meanwhile show when it arrives.
 */
export function marksParts(tools: IndicatorTools, Renderer: typeof MarksRenderer | Promise<typeof MarksRenderer>) {
  return {
    highLowPass: (context) => new HighLowMarkPass(context),
    marks(context) {
      const marks = new ChartMarks(context)
      const adopt = (Loaded: typeof MarksRenderer) =>
        marks.adoptPainter(new Loaded(context, marks.marksRegistry, tools))
      if (Renderer instanceof Promise) void Renderer.then(adopt)
      else adopt(Renderer)
      return marks
    },
  } satisfies ChartParts
}
