/*
 * Draws the bar of buttons that steers a replay: choose the cut again, step, play, set the speed,
 * jump to a date and leave. The position lives in the app store, while whether it is playing lives
 * in a playback object that belongs to the mounted bar. Buttons act on one of the two, and the bar
 * renders again from what the stores then report.
 */
import { Pause, Play, Scissors, StepBack, StepForward, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { DateButton, type DateJumpProps } from './DateJump.tsx'
import { getDateAtIndex, getMomentAtIndex } from './replayDates.ts'
import { hasNextReplayBar, ReplayPlayback } from './ReplayPlayback.ts'
import { SpeedButton } from './SpeedButton.tsx'

interface ControlProps {
  icon: Glyph
  /**
   * A translation key, not the text itself. It serves as both the tooltip and the accessible name.
   */
  labelKey: string
  isEnabled?: boolean
  /**
   * Called without the click event, so a handler must not count on one.
   */
  onClick: () => unknown
}

export function ReplayControls({ onExitReplay, ...jump }: DateJumpProps & { onExitReplay: () => void }) {
  const { t } = useI18n()
  // The initializer runs on mount only, so renders share one playback and its state survives them.
  const [playback] = useState(() => new ReplayPlayback())
  // What `start` returns goes to React as the effect's cleanup, which ends the playback's work on
  // unmount.
  useEffect(() => playback.start(), [playback])
  const isPlaying = useStore(playback.view, (view) => view.isPlaying)
  // False at index 0, which has no bar before it, and at -1, which means that no bar is chosen.
  const hasPrevious = useAppStore((state) => state.replayIndex > 0)
  const hasNext = useAppStore(hasNextReplayBar)
  // Keeps the "last bar" message away while the index is -1, when a missing next bar would not
  // mean that the end is reached.
  const hasPosition = useAppStore((state) => state.replayIndex >= 0)
  const setReplayIndex = useAppStore((state) => state.setReplayIndex)
  return (
    <div className="replay-controls" role="group" aria-label={t('chartUi.replay.title')}>
      <Control icon={Scissors} labelKey="chartUi.replay.recrop" onClick={() => setReplayIndex(-1)} />
      <span className="replay-bar__divider" />
      <Control
        icon={StepBack}
        labelKey="chartUi.replay.stepBack"
        isEnabled={hasPrevious}
        onClick={() => playback.stepBack()}
      />
      <Control
        icon={isPlaying ? Pause : Play}
        labelKey={isPlaying ? 'chartUi.replay.pause' : 'chartUi.replay.play'}
        isEnabled={hasNext}
        onClick={() => playback.setPlaying(!isPlaying)}
      />
      <Control
        icon={StepForward}
        labelKey="chartUi.replay.stepForward"
        isEnabled={hasNext}
        onClick={() => playback.stepForward()}
      />
      <SpeedButton />
      <span className="replay-bar__divider" />
      <PositionButton {...jump} />
      <span className="replay-bar__divider" />
      <Control icon={X} labelKey="chartUi.replay.exit" onClick={onExitReplay} />
      <span className="replay-controls__end" role="status">
        {hasPosition && !hasNext && t('chartUi.replay.lastBar')}
      </span>
    </div>
  )
}

/** It stays focusable while it has nothing to do, so that reaching the last bar does not take the keyboard's place away. */
function Control({ icon, labelKey, isEnabled = true, onClick }: ControlProps) {
  const { t } = useI18n()
  return (
    <Tooltip content={t(labelKey)}>
      <IconButton
        icon={<Icon icon={icon} />}
        aria-label={t(labelKey)}
        aria-disabled={!isEnabled}
        onClick={() => onClick()}
      />
    </Tooltip>
  )
}

function PositionButton(jump: DateJumpProps) {
  // Date and moment are selected separately because zustand compares results by identity: an
  // object holding both would be new at each call.
  const date = useAppStore(
    ({ replaySnapshot, replayIndex }) => replaySnapshot && getDateAtIndex(replaySnapshot, replayIndex),
  )
  const moment = useAppStore(
    ({ replaySnapshot, replayIndex }) => replaySnapshot && getMomentAtIndex(replaySnapshot, replayIndex),
  )
  // `initialDate` follows the spread, so the replay's own date wins over one from the caller.
  // Without a date the field starts empty, which keeps its submit button disabled.
  return (
    <DateButton {...jump} className="replay-controls__date" initialDate={date ?? ''}>
      {moment ?? MISSING_NUMBER}
    </DateButton>
  )
}
