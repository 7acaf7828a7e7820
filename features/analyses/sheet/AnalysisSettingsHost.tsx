/*
 * Draws the settings form of the open analysis in a floating panel or, where the layout uses
 * sheets, in a bottom sheet. One store names the open type and another lists the indicators in
 * use, and both must agree before anything is drawn. The type picks a lazily imported form from a
 * table, and the frame receives that form as its child, so the form needs no knowledge of where it
 * stands. Escape, the frame's own controls and the removal of the indicator all end in the same
 * closing call.
 */
import { useEffect, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { FloatingPanel } from '#app/kit/dialog/FloatingPanel.tsx'
import { measurePanel } from '#app/kit/interaction/panelPlacement.ts'
import { useFloatingPanel } from '#app/kit/interaction/usePanelDrag.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry, type LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { renderResearchToolIcon } from '#chart/host/legend/renderResearchToolIcon.tsx'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { localizedIndicatorName } from '#chart/indicators/catalogue/indicatorNames.ts'
import { closeAnalysisSettings, useOpenAnalysis } from '#features/analyses/analysisScreens.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './analysisSettings.css'

/** CSS px from the chart's top left corner: below the line of prices, and far from the latest bars. */
const FIRST_PLACE = { x: 220, y: 64 }
const LOADING = { displayKey: 'toolbar.moreMenu.ariaLabel' }

/** One form serves the desktop's panel and the phone's sheet. Its controls adapt by themselves. */
const SECTIONS: Record<string, LateComponent> = {
  VOLUME_PROFILE: lazyWithRetry(
    () => import('#features/analyses/volume-profile/VolumeProfileSettingsSection.tsx'),
    'VolumeProfileSettingsSection',
    LOADING,
  ),
  SMC: lazyWithRetry(() => import('#features/analyses/smc/SmcSettingsSection.tsx'), 'SmcSettingsSection', LOADING),
  CHANLUN: lazyWithRetry(
    () => import('#features/analyses/chanlun/ChanLunSettingsSection.tsx'),
    'ChanLunSettingsSection',
    LOADING,
  ),
  DOW_THEORY: lazyWithRetry(
    () => import('#features/analyses/dow/DowTheorySettingsSection.tsx'),
    'DowTheorySettingsSection',
    LOADING,
  ),
  RESONANCE: lazyWithRetry(
    () => import('#features/analyses/resonance/ResonanceSettingsSection.tsx'),
    'ResonanceSettingsSection',
    LOADING,
  ),
  DIVERGENCE_PANEL: lazyWithRetry(
    () => import('#features/analyses/divergence/DivergenceSettingsSection.tsx'),
    'DivergenceSettingsSection',
    LOADING,
  ),
  PATTERNS: lazyWithRetry(
    () => import('#features/analyses/patterns/PatternSettingsSection.tsx'),
    'PatternSettingsSection',
    LOADING,
  ),
  WYCKOFF: lazyWithRetry(
    () => import('#features/analyses/wyckoff/WyckoffSettingsSection.tsx'),
    'WyckoffSettingsSection',
    LOADING,
  ),
}

/**
 * What the host passes to either frame. Both take the same props, so one can stand in for the
 * other.
 */
interface FrameProps {
  type: string
  children: ReactNode
}

/** Shows the settings of the open analysis over the active chart, until they are closed or the analysis is removed. */
export function AnalysisSettingsHost() {
  const type = useOpenAnalysis((state) => state.type) ?? ''
  const isOnChart = useAppStore(({ indicators }) => indicators.some((entry) => entry.type === type))
  // The two frames are different components, so a change of layout while the settings are open
  // mounts the form anew and drops its local state.
  const Frame = useUsesSheets() ? IndicatorSettingsSheet : AnalysisPanel
  const Section = SECTIONS[type]
  // Removal of the indicator has to close the settings as well as hide them. A type left open
  // would bring them back by themselves as soon as the same analysis was added again.
  useEffect(() => {
    if (!isOnChart) closeAnalysisSettings()
  }, [isOnChart])
  // The hooks above must run on each render, so this return comes after them. The second test
  // covers the render between the removal and the effect, which runs later. A type without an
  // entry in the table draws nothing.
  if (!Section || !isOnChart) return null
  // The key makes another analysis start afresh, so neither a loading state nor the place of a
  // dragged panel carries over from the one before.
  return (
    <LateBoundary key={type} screen={Section} onEscape={closeAnalysisSettings}>
      <Frame type={type}>
        <Section />
      </Frame>
    </LateBoundary>
  )
}

function AnalysisPanel({ type, children }: FrameProps) {
  const { container } = useHostedChart().controller.getContext()
  const { panelRef, dragStyle, handleDragStart } = useFloatingPanel(true, closeAnalysisSettings, {
    // Keeps the panel in the left half of the chart where it fits there, and otherwise flush with
    // the chart's left edge. With a panel 360 wide, a chart of 1200 gives min(220, 240) = 220, one
    // of 800 gives min(220, 40) = 40, and one of 600 gives -60, which is raised to 0.
    resolveInitialPosition(panel) {
      const chart = measurePanel(container)
      return {
        x: chart.x + Math.max(0, Math.min(FIRST_PLACE.x, chart.width / 2 - panel.width)),
        y: chart.y + FIRST_PLACE.y,
      }
    },
  })
  // The portal takes the panel out of the chart's elements, so their clipping and stacking do not
  // apply to it. React context still reaches the form inside.
  return createPortal(
    <FloatingPanel
      ref={panelRef}
      role="region"
      className="analysis-panel"
      style={dragStyle}
      leading={renderResearchToolIcon(type)}
      title={localizedIndicatorName(type)}
      onGrab={handleDragStart}
      onClose={closeAnalysisSettings}
    >
      <div className="analysis-form analysis-panel__body">{children}</div>
    </FloatingPanel>,
    document.body,
  )
}

function IndicatorSettingsSheet({ type, children }: FrameProps) {
  const { t } = useI18n()
  // The button just closes. It has no values to save, since the frame holds no draft of the form.
  const done = (
    <Button variant="primary" size="lg" fullWidth onClick={closeAnalysisSettings}>
      {t('shellUi.indicatorSettings.done')}
    </Button>
  )
  // The sheet is constantly open while mounted: the host closes it by no longer rendering it.
  return (
    <BottomSheet
      open
      upright
      density="compact"
      maxHeight={0.6}
      title={localizedIndicatorName(type)}
      footer={done}
      onClose={closeAnalysisSettings}
    >
      <div className="analysis-form" data-touch>
        {children}
      </div>
    </BottomSheet>
  )
}
