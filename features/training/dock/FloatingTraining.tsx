/*
 * Decides where the training controls stand at the chart and draws them there. While the right
 * panel shows training it draws nothing. Beside a panel that shows something else it draws a
 * capsule that can be dragged, and where there is no right panel it draws a host that folds
 * between capsule and full dock. These shapes read the same dock from useTrainingDock, so a change
 * of shape leaves the run as it is. The capsule's place is written as stored JSON after a move and
 * checked before it is used again.
 */
import { GripVertical, Maximize2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { usePanelDrag } from '#app/kit/interaction/usePanelDrag.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { useDealing } from '#features/training/start/dealing.ts'
import { TRAINING_PANE } from '#features/training/trainingScreens.ts'
import { isExitLocked } from '#packages/core/training/position.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { Action, PlaybackControls, Rate, TrainingBottomDock } from './TrainingBottomDock.tsx'
import type { TrainingDock } from './TrainingDock.ts'
import { openTrainingDock, useTrainingDock } from './trainingDocks.ts'
import { useDock } from './useDock.ts'
import './FloatingTraining.css'

const PLACE_KEY = 'training-capsule'
/** CSS px. On a lower screen, the open dock would leave the chart less than a third of it. */
const OPEN_DOCK_NEEDS_PX = 740

/**
 * Training at the chart. Beside a right panel that shows something else it is a capsule over the chart, with the
 * essentials. Where there is no right panel, the whole dock stands below the chart.
 */
export function FloatingTraining() {
  const dock = useTrainingDock((state) => state.dock)
  const isInPanel = useAppStore((state) => state.passingPane === TRAINING_PANE)
  const hasNoPanel = useUsesSheets()
  // Measured once, on mounting, and afterwards changed by the fold and expand buttons alone. A
  // window 900 px high at a zoom of 1.25 has 900 / 1.25 = 720 CSS px, less than 740, so it starts
  // folded. At a zoom of 1 it starts open.
  const [isFolded, setFolded] = useState(() => innerHeight / readZoomFactor() < OPEN_DOCK_NEEDS_PX)
  // On the chart's own instrument, the question begins when the user has chosen its first bar. One that is being dealt
  // stands on the chart a moment before it has its dock.
  useEffect(() => {
    // Both stores are read at the moment the effect runs, not as they were at rendering. Since the
    // effect follows the dock, a dock that goes away while this stays mounted is followed by a new
    // manual one, unless a question is being dealt.
    if (!useTrainingDock.getState().dock && !useDealing.getState().busy) openTrainingDock('manual')
  }, [dock])
  // The passing pane counts just beside a right panel. Without one the host below is drawn even if
  // the store still names the training pane.
  if (!dock || (isInPanel && !hasNoPanel)) return null
  if (!hasNoPanel) {
    return (
      <TrainingCapsule
        dock={dock}
        isFloating
        onExpand={() => eventBus.emit('switch-right-panel-tab', { tab: TRAINING_PANE })}
      />
    )
  }
  // React leaves out a data attribute that is undefined but writes false as the text "false",
  // which a plain [data-folded] selector would match.
  return (
    <div className="training-floating-host" data-folded={isFolded || undefined}>
      {isFolded ? (
        <TrainingCapsule dock={dock} onExpand={() => setFolded(false)} />
      ) : (
        <TrainingBottomDock dock={dock} onFold={() => setFolded(true)} />
      )}
    </div>
  )
}

interface TrainingCapsuleProps {
  dock: TrainingDock
  /** It can be moved over the chart. */
  isFloating?: boolean
  /**
   * Brings back the full dock: the floating capsule asks for the training tab in the right panel,
   * the one below the chart unfolds its host.
   */
  onExpand: () => void
}

function TrainingCapsule({ dock, isFloating = false, onExpand }: TrainingCapsuleProps) {
  const { t } = useI18n()
  const { run, figures, message, isActing } = useDock(dock)
  const { panelRef, dragStyle, handleDragStart, handleArrowKeys } = usePanelDrag(isFloating, {
    resolveInitialPosition: readPlace,
    // The drag is measured against the chart around the capsule. closest gives null if the panel
    // stands outside such a container.
    frameOf: (panel) => panel.closest('.chart-container'),
    onMoved: (place) => writeStoredJson(PLACE_KEY, place),
  })
  const position = run?.position
  // Three outcomes: undefined without a run, false while the exit is free, and otherwise the text
  // that says why it is locked. The close button stands where there is a position, hence a run, so
  // there "not false" means locked.
  const lockReason = run && isExitLocked(run) && t('trainingQuickUi.err.locked')
  return (
    <div
      ref={panelRef}
      role="region"
      aria-label={t('miscUi.appShell.training')}
      className="training-capsule"
      style={dragStyle}
    >
      <div
        className="training-capsule__grip"
        title={isFloating ? t('miscUi.training.dock.movePanel') : undefined}
        onPointerDown={isFloating ? handleDragStart : undefined}
      >
        {isFloating && (
          <span role="button" tabIndex={0} aria-label={t('miscUi.training.dock.movePanel')} onKeyDown={handleArrowKeys}>
            <Icon icon={GripVertical} size="sm" />
          </span>
        )}
        {position && t(`miscUi.training.side.${position.side}`)}
        {position && <Rate rate={figures?.openReturn ?? null} />}
      </div>
      <PlaybackControls dock={dock} />
      {position && (
        <Tooltip
          content={lockReason || t(`miscUi.training.dock.${position.side === 'long' ? 'sellNowHint' : 'coverNowHint'}`)}
        >
          <Button
            size="sm"
            aria-disabled={lockReason !== false}
            onClick={lockReason || isActing ? undefined : () => void dock.quickClose()}
          >
            {t('miscUi.training.dock.closePosition')}
          </Button>
        </Tooltip>
      )}
      <Action icon={Maximize2} label={t('miscUi.training.dock.expandPanel')} onClick={onExpand} />
      <p className="training-capsule__message" role="status">
        {message}
      </p>
    </div>
  )
}

function readPlace(): Point | null {
  const place = readStoredJson(PLACE_KEY)
  // Stored JSON can hold anything, so both coordinates must be finite numbers. A stored { x: 12 }
  // gives null, as an absent entry would, and other fields are dropped.
  return isRecord(place) && isFiniteNumber(place['x']) && isFiniteNumber(place['y'])
    ? { x: place['x'], y: place['y'] }
    : null
}
