import { ArrowUp, Square, SquareDashedMousePointer, X } from 'lucide-react'
import type { KeyboardEvent, Ref } from 'react'
import { useStore } from 'zustand'
import type { useAgentRangeSelection } from '#agent/asking/charts/useAgentRangeSelection.ts'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { composerStatusLines, type StatusLine } from './composerStatusLines.ts'
import type { TurnController } from './TurnController.ts'

interface ComposerProps {
  controller: TurnController
  inputRef: Ref<HTMLTextAreaElement>
  /** No question can be asked now. */
  isBlocked: boolean
  bars: ReturnType<typeof useAgentRangeSelection>
}

export function Composer({ controller, inputRef, isBlocked, bars }: ComposerProps) {
  const { t } = useI18n()
  const question = useStore(controller.store, (state) => state.question)
  const isPending = useStore(controller.store, (state) => state.isPending)
  const isLocked = useStore(controller.store, (state) => state.isUnresolvedHere)
  const canSend = !isBlocked && !isLocked && question.trim() !== ''
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposingKeyEvent(event)) return
    event.preventDefault()
    if (canSend && !isPending) controller.submitTurn()
  }
  return (
    <div className="agent-composer">
      <StatusLines controller={controller} bars={bars} />
      <div className="agent-composer__box">
        {bars.selection && (
          <Tooltip content={t('chartAgent.composer.clearBars')}>
            <button type="button" className="agent-composer__context" onClick={bars.clear}>
              <span>{bars.selection.label}</span>
              <Icon icon={X} size="sm" aria-hidden />
            </button>
          </Tooltip>
        )}
        <Textarea
          ref={inputRef}
          fullWidth
          autoResize
          className="agent-composer__input"
          aria-label={t('chartAgent.composer.question')}
          placeholder={t('chartAgent.composer.placeholder')}
          disabled={isBlocked}
          value={question}
          onChange={(event) => controller.setQuestion(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <div className="agent-composer__tools">
          <Tooltip content={t(bars.selecting ? 'chartAgent.composer.cancelSelect' : 'chartAgent.composer.selectBars')}>
            <IconButton
              icon={<Icon icon={SquareDashedMousePointer} />}
              aria-label={t('chartAgent.composer.selectBars')}
              aria-pressed={bars.selecting}
              disabled={isBlocked || isPending}
              onClick={bars.selecting ? bars.cancel : bars.begin}
            />
          </Tooltip>
          {isPending ? (
            <IconButton
              variant="subtle"
              icon={<Icon icon={Square} size="sm" fill="currentColor" />}
              aria-label={t('chartAgent.composer.stop')}
              onClick={() => controller.stopTurn()}
            />
          ) : (
            <IconButton
              variant="subtle"
              icon={<Icon icon={ArrowUp} />}
              aria-label={t('chartAgent.composer.send')}
              disabled={!canSend}
              onClick={() => controller.submitTurn()}
            />
          )}
        </div>
      </div>
    </div>
  )
}

/** What the user should know before the next question, and what can be done about it. */
function StatusLines({ controller, bars }: Pick<ComposerProps, 'controller' | 'bars'>) {
  useI18n()
  const panel = useStore(controller.store)
  const policy = useAgentPolicy()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const lines = composerStatusLines({
    controller,
    panel,
    policy,
    isSignedIn,
    selection: bars,
    refreshPolicy: () => void refreshPolicy(),
  })
  return lines.map(({ key, ...line }) => <Status key={key} {...line} />)
}

function Status({ tone, text, detail, actions = [] }: Omit<StatusLine, 'key'>) {
  return (
    <div className="agent-composer__status" data-tone={tone} role={tone === 'error' ? 'alert' : 'status'}>
      <p>
        {text}
        {detail && <span>{detail}</span>}
      </p>
      {actions.length > 0 && (
        <div className="agent-composer__actions">
          {actions.map(({ label, onClick }) => (
            <Button key={label} size="sm" variant="ghost" onClick={onClick}>
              {label}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
