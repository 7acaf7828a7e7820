import { MessageSquareText } from 'lucide-react'
import type { MouseEvent } from 'react'
import { withLabel } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { askAiSceneBlockedReason, setAskAiAnchor } from './askAi.ts'
import { ASK_AI_LABEL_KEY, askAiSceneLabel, isAskAiSceneEnabled } from './askScenes.ts'

interface AskAiButtonProps extends Pick<ButtonProps, 'size' | 'className' | 'disabled' | 'tabIndex'> {
  /** The row of `ASK_SCENES`. Without one there is no button. */
  scene: string
  /** Calls `openAskAi` with what stands beside the button. */
  onAsk: () => void
  /** Shows what the scene calls its question, in place of the short word. */
  showLabel?: boolean
  /** Shows nothing but "AI", for the rows of a list. */
  mark?: boolean
  /** The name of what is asked about, for those who don't see where the button stands. */
  target?: string
}

/** Lets the user ask the agent about what it stands beside. */
export function AskAiButton({
  scene,
  onAsk,
  showLabel = false,
  size = 'xs',
  mark = false,
  target,
  className,
  disabled,
  tabIndex,
}: AskAiButtonProps) {
  const { t } = useI18n()
  // The reason changes with these.
  useAppStore((state) => state.replayMode)
  useAppStore((state) => state.replayTrainingMode)
  if (!isAskAiSceneEnabled(scene)) return null
  const label = askAiSceneLabel(scene)
  const name = target?.trim() ? withLabel(label, target.trim()) : label
  const blockedReason = askAiSceneBlockedReason(scene)
  const ask = (event: MouseEvent<HTMLButtonElement>) => {
    event.stopPropagation()
    // A disabled button's tooltip passes the click on.
    if (disabled || blockedReason !== undefined) return
    const { x, y, width, height } = event.currentTarget.getBoundingClientRect()
    setAskAiAnchor({ x, y, width, height })
    onAsk()
  }
  return (
    <Tooltip content={blockedReason ?? name}>
      <Button
        variant="ghost"
        size={size}
        className={className}
        tabIndex={tabIndex}
        icon={!mark && <Icon icon={MessageSquareText} size="sm" />}
        aria-label={name}
        data-uncopied
        aria-description={blockedReason}
        disabled={disabled || blockedReason !== undefined}
        onClick={ask}
      >
        {mark ? 'AI' : showLabel ? label : t(ASK_AI_LABEL_KEY)}
      </Button>
    </Tooltip>
  )
}
