/*
 * Shows whether the composer holds the polished or the raw words of a spoken question, with
 * buttons to switch, record again or dismiss. It keeps no state: `review` decides what is shown,
 * and every button reports to the parent through a callback.
 */
import { Mic, X } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { VoiceReview } from './useComposerVoice.ts'
import './voice.css'

interface VoiceTranscriptReviewProps {
  review: VoiceReview
  /**
   * Blocks only recording again. Switching and dismissing stay possible.
   */
  disabled: boolean
  /**
   * Offered only while there is a polished version and the text hasn't been edited.
   */
  onToggle: () => void
  onRerecord: () => void
  onDismiss: () => void
}

/** Says where the words of a spoken question come from, and offers the others. */
export function VoiceTranscriptReview(props: VoiceTranscriptReviewProps) {
  const { review, disabled, onToggle, onRerecord, onDismiss } = props
  const { t } = useI18n()
  // The mode alone isn't enough: without a polished version the label says raw, even if the mode
  // is "polished".
  const isPolished = review.polished && review.mode === 'polished'
  return (
    <div className="voice-review" role="group" aria-label={t('chartAgentVoice.tool.start')}>
      <span>{t(isPolished ? 'chartAgentVoice.review.polished' : 'chartAgentVoice.review.raw')}</span>
      {review.polished && !review.edited && (
        <Button size="xs" variant="ghost" onClick={onToggle}>
          {t(isPolished ? 'chartAgentVoice.review.useRaw' : 'chartAgentVoice.review.usePolished')}
        </Button>
      )}
      <Tooltip content={t('chartAgentVoice.review.rerecord')}>
        <IconButton
          size="xs"
          icon={<Icon icon={Mic} size="sm" />}
          aria-label={t('chartAgentVoice.review.rerecord')}
          disabled={disabled}
          onClick={disabled ? undefined : onRerecord}
        />
      </Tooltip>
      <IconButton
        size="xs"
        icon={<Icon icon={X} size="sm" />}
        aria-label={t('chartAgentVoice.review.dismiss')}
        onClick={onDismiss}
      />
    </div>
  )
}
