import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useChartSession } from '#chart/host/HostedChart.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import { TRAINING_LOBBY_ANCHOR } from '#features/training/trainingScreens.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { requestTrainingQuestion, useDealing } from './dealing.ts'
import { TrainingDealingProgress } from './TrainingDealingProgress.tsx'
import { TrainingQuestionSetup } from './TrainingQuestionSetup.tsx'
import './TrainingLobby.css'

const TRAINING_LOBBY_ANCHOR_SELECTOR = `[${TRAINING_LOBBY_ANCHOR}]`

/** What training begins with. It shows while training is on and no question has been dealt. */
export function TrainingLobbyDropdown() {
  const { t } = useI18n()
  const isHidden = useDrillHubStore((state) => state.hubOpen)
  const close = () => {
    if (dialogStack.getState().stack.length === 0) useAppStore.getState().setReplayMode(false)
  }
  return (
    <Surface label={t('miscUi.training.dock.title')} isOpen={!isHidden} onClose={close}>
      <Lobby />
    </Surface>
  )
}

interface SurfaceProps {
  label: string
  isOpen: boolean
  onClose: () => void
  children: ReactNode
}

function Surface({ label, isOpen, onClose, children }: SurfaceProps) {
  const [anchor] = useState(() => {
    const element = document.querySelector<HTMLElement>(TRAINING_LOBBY_ANCHOR_SELECTOR)
    return element && { ref: { current: element } }
  })
  const usesSheets = useUsesSheets()
  if (usesSheets || !anchor) {
    return (
      <BottomSheet open={isOpen} onClose={onClose} title={label}>
        {children}
      </BottomSheet>
    )
  }
  return (
    <DropdownPortal
      anchorRef={anchor.ref}
      isOpen={isOpen}
      onClose={onClose}
      onTabExit={() => {}}
      placement="bottom-start"
      offsetPx={6}
      role="dialog"
      ariaLabel={label}
      className="ks-popover training-lobby"
      autoFocus
      isLongLived
    >
      {children}
    </DropdownPortal>
  )
}

function Lobby() {
  const { t } = useI18n()
  const { busy, floor } = useDealing()
  const isGuest = useAuthStore((state) => !state.user)
  const hasBars = useChartSession((session) => session.candles.length > 0)
  return (
    <div className="training-lobby__body">
      <h2>{t('drillLobbyUi.personal.title')}</h2>
      <p>
        {t('drillLobbyUi.personal.rule')}
        {isGuest && ` ${t('drillLobbyUi.personal.guestNote')}`}
      </p>
      <TrainingQuestionSetup busy={busy} onStart={() => void requestTrainingQuestion()} />
      {busy ? (
        <TrainingDealingProgress active floor={floor} />
      ) : (
        <Tooltip content={t('drillLobbyUi.personal.modeCurrentHint')}>
          <Button
            variant="ghost"
            fullWidth
            disabled={!hasBars}
            onClick={() => useAppStore.getState().chooseTrainingStart(true)}
          >
            {t('drillLobbyUi.personal.modeCurrent')}
          </Button>
        </Tooltip>
      )}
    </div>
  )
}
