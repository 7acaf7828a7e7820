import { Pause, Play, Scissors, StepBack, StepForward, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { getDateAtIndex, getMomentAtIndex } from './replayDates.ts'
import { hasNextReplayBar, ReplayPlayback } from './ReplayPlayback.ts'
import { DateJump, type DateJumpProps } from './ScissorsHint.tsx'
import { ABOVE_BUTTON, SpeedButton } from './SpeedButton.tsx'

interface ControlProps {
  icon: Glyph
  labelKey: string
  isEnabled?: boolean
  onClick: () => unknown
}

export function ReplayControls({ onExitReplay, ...jump }: DateJumpProps & { onExitReplay: () => void }) {
  const { t } = useI18n()
  const [playback] = useState(() => new ReplayPlayback())
  useEffect(() => playback.start(), [playback])
  const isPlaying = useStore(playback.view, (view) => view.isPlaying)
  const hasPrevious = useAppStore((state) => state.replayIndex > 0)
  const hasNext = useAppStore(hasNextReplayBar)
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
      <DateButton {...jump} />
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

function DateButton({ onJumpToDate, ...limits }: DateJumpProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const date = useAppStore(
    ({ replaySnapshot, replayIndex }) => replaySnapshot && getDateAtIndex(replaySnapshot, replayIndex),
  )
  const moment = useAppStore(
    ({ replaySnapshot, replayIndex }) => replaySnapshot && getMomentAtIndex(replaySnapshot, replayIndex),
  )
  const label = t('chartUi.replay.jumpToDate')
  const jump = (chosen: string) => {
    onJumpToDate(chosen)
    dropdown.onClose()
  }
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <Button {...button} variant="ghost" className="replay-controls__date" aria-haspopup="dialog">
          {moment ?? MISSING_NUMBER}
        </Button>
      </Tooltip>
      <DropdownPortal
        {...dropdown}
        {...ABOVE_BUTTON}
        role="dialog"
        className="ks-popover replay-controls__jump"
        ariaLabel={label}
      >
        <DateJump {...limits} initialDate={date ?? ''} onJumpToDate={jump} />
      </DropdownPortal>
    </>
  )
}
