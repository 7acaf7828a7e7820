/*
 * Renders the strip that stands while the start of a replay is still to be chosen: a prompt to
 * click a bar, two ways to enter a date, a film where the edition and the layout allow it, and a
 * button to cancel. The date props go unread to both date controls, so the jump itself stays with
 * the caller. Cancelling has a single path, `onCancel`, which the button and Escape share.
 */
import { CalendarDays, Scissors } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { FilmButton } from '#app/kit/film/Film.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { filmPosterUrl, filmUrl } from '#packages/core/wire/teachVideos.ts'
import { DateButton, DateJump, type DateJumpProps } from './DateJump.tsx'

/**
 * `onCancel` is taken out first, so that `jump` holds just what the two date controls are given.
 */
export function ScissorsHint({ onCancel, ...jump }: DateJumpProps & { onCancel: () => void }) {
  const { t } = useI18n()
  const isPhone = usePhoneLayout()
  // Escape works on a phone too, but only the desktop label names the key.
  useEscapeClose(onCancel)
  return (
    <div className="scissors-hint">
      <span className="scissors-hint__text" role="status">
        <Icon icon={Scissors} />
        <span>{t('chartUi.scissors.clickToReplay')}</span>
      </span>
      <span className="scissors-hint__date">
        {t('chartUi.scissors.orDate')}
        <DateJump {...jump} />
      </span>
      <DateButton
        {...jump}
        className="scissors-hint__date-button"
        icon={<Icon icon={CalendarDays} />}
        aria-label={t('chartUi.replay.jumpToDate')}
      />
      <span className="replay-bar__divider" />
      {/* The film shows the desktop, and a phone has no room for it here. */}
      {hasEditionFeature('teach-video') && !isPhone && (
        <span className="scissors-hint__film">
          <FilmButton
            title={t('chartMisc.tutorial.video')}
            label={t('chartMisc.tutorial.replayAria')}
            src={filmUrl('learning-replay')}
            poster={filmPosterUrl('learning-replay')}
          />
        </span>
      )}
      <Button variant="ghost" size="sm" onClick={onCancel}>
        {t(isPhone ? 'common.cancel' : 'chartUi.scissors.cancelEsc')}
      </Button>
    </div>
  )
}
