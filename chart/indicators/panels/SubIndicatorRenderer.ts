/*
 * Turns plain drawing functions into the methods that the engine calls for indicator panels. Each
 * method gathers a `Panel` from the pass's context, the plot it is given and the current style,
 * clips the surface to the plot and hands over to its function. The style is state shared by all
 * of them: `setActiveSubIndicator` has to be called before an entry is drawn, and its choice holds
 * until the next call.
 */
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { clipTo } from '#chart/engine/frames/Surface.ts'
import type { SubIndicatorPainter, SubIndicatorPlot } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { renderAreaSub, renderSplitSub } from './families/areas.ts'
import {
  renderBullBear,
  renderColoredHistogram,
  renderFourColorHistogram,
  renderGator,
  renderNetVol,
  renderWaddah,
} from './families/histograms.ts'
import { renderDualCloudSub, renderZoneSub } from './families/oscillators.ts'
import { renderMACD, renderMACDLike, renderMACDV, renderPPO, renderSignalSub } from './families/signalLines.ts'
import { toPanel, type Panel } from './Panel.ts'
import { PanelStyle } from './PanelStyle.ts'
import { renderDMI, renderKDJ, renderRSI } from './single/lineOscillators.ts'
import { renderCVD } from './single/renderCVD.ts'
import { renderWeisWave } from './single/renderWeisWave.ts'
import { renderQQEMod, renderSqueeze } from './single/signalPanels.ts'
import { renderEffortResult, renderPocketVol } from './single/volumeClasses.ts'
import { renderBBP, renderQQE, renderSTOCH, renderWAVETREND, renderWOODIES } from './single/zoneOscillators.ts'

/**
 * Draws the content of indicator panels. The engine's `subIndicatorTable.ts` says which operation serves which type.
 * An operation that misses a series it needs draws nothing.
 */
export class SubIndicatorRenderer extends RenderPass implements SubIndicatorPainter {
  /**
   * Without colours or a config every lookup gives its fallback, so an operation also works before
   * the first entry is set.
   */
  private style = new PanelStyle()

  /**
   * These fields are filled while the instance is built, but context and style are read at each
   * call, so later changes of either take effect.
   */
  readonly renderZoneSub = this.operation(renderZoneSub)
  readonly renderDualCloudSub = this.operation(renderDualCloudSub)
  readonly renderAreaSub = this.operation(renderAreaSub)
  readonly renderSplitSub = this.operation(renderSplitSub)
  readonly renderSignalSub = this.operation(renderSignalSub)
  readonly renderMACDLike = this.operation(renderMACDLike)
  readonly renderColoredHistogram = this.operation(renderColoredHistogram)
  readonly renderFourColorHistogram = this.operation(renderFourColorHistogram)

  readonly renderMACD = this.operation(renderMACD)
  readonly renderMACDV = this.operation(renderMACDV)
  readonly renderPPO = this.operation(renderPPO)
  readonly renderRSI = this.operation(renderRSI)
  readonly renderKDJ = this.operation(renderKDJ)
  readonly renderDMI = this.operation(renderDMI)
  readonly renderSTOCH = this.operation(renderSTOCH)
  /**
   * Shares its drawing function with STOCH; the options of the call make the difference, if any.
   */
  readonly renderSTOCHRSI = this.operation(renderSTOCH)
  readonly renderWAVETREND = this.operation(renderWAVETREND)
  readonly renderWOODIES = this.operation(renderWOODIES)
  readonly renderQQE = this.operation(renderQQE)
  readonly renderBBP = this.operation(renderBBP)
  readonly renderQQEMod = this.operation(renderQQEMod)
  readonly renderNetVol = this.operation(renderNetVol)
  readonly renderBullBear = this.operation(renderBullBear)
  readonly renderGator = this.operation(renderGator)
  readonly renderWaddah = this.operation(renderWaddah)
  readonly renderSqueeze = this.operation(renderSqueeze)
  readonly renderCVD = this.operation(renderCVD)
  readonly renderPocketVol = this.operation(renderPocketVol)
  readonly renderWeisWave = this.operation(renderWeisWave)
  readonly renderEffortResult = this.operation(renderEffortResult)

  /**
   * Replaces the style as a whole, so nothing of the previous entry remains; a missing argument
   * means fallbacks and not the former value.
   */
  setActiveSubIndicator(colors?: readonly string[], config?: IndicatorConfig): void {
    this.style = new PanelStyle(colors, config)
  }

  /**
   * `Options` is inferred from the drawing function, which keeps each method's signature in step
   * with it.
   */
  private operation<Options>(draw: (panel: Panel, options: Options) => void) {
    return (plot: SubIndicatorPlot, options: Options): void => {
      const panel = toPanel(this.context, plot, this.style)
      const { ctx, left, right, top, height } = panel
      // A chart no wider than its paddings has no plot. Leaving before `save` keeps the calls of
      // `save` and `restore` paired.
      if (right <= left) return
      ctx.save()
      // The first and the last bar in view may stand partly outside the plot.
      clipTo(ctx, [{ x: left, y: top, width: right - left, height }], this.context.pixelRatio)
      draw(panel, options)
      // Lifts the clip and whatever else the function set on the surface, so the next panel starts
      // from the same state.
      ctx.restore()
    }
  }
}
