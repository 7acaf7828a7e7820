import { Scissors } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { FilmButton } from '#app/kit/film/Film.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { filmPosterUrl, filmUrl } from '#packages/core/wire/teachVideos.ts'

/** The dates are written "YYYY-MM-DD". An earlier one than the chart has is looked for. */
export interface DateJumpProps {
  maxDate: string | undefined
  onJumpToDate: (date: string) => void
}

export function ScissorsHint({ onCancel, ...jump }: DateJumpProps & { onCancel: () => void }) {
  const { t } = useI18n()
  const isPhone = usePhoneLayout()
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
      <span className="replay-bar__divider" />
      {/* The film shows the desktop, and a phone has no room for it here. */}
      {hasEditionFeature('teach-video') && !isPhone && (
        <FilmButton
          title={t('chartMisc.tutorial.video')}
          label={t('chartMisc.tutorial.replayAria')}
          src={filmUrl('learning-replay')}
          poster={filmPosterUrl('learning-replay')}
        />
      )}
      <Button variant="ghost" size="sm" onClick={onCancel}>
        {t(isPhone ? 'common.cancel' : 'chartUi.scissors.cancelEsc')}
      </Button>
    </div>
  )
}

/** The browser refuses a later date than `maxDate`, and says so. */
export function DateJump({ maxDate, onJumpToDate, initialDate = '' }: DateJumpProps & { initialDate?: string }) {
  const { t } = useI18n()
  const [date, setDate] = useState(initialDate)
  return (
    <form
      className="replay-date-jump"
      onSubmit={(event) => {
        event.preventDefault()
        onJumpToDate(date)
      }}
    >
      <Input
        type="date"
        size="sm"
        aria-label={t('chartUi.scissors.dateAria')}
        max={maxDate}
        value={date}
        onChange={(event) => setDate(event.target.value)}
      />
      <Button type="submit" size="sm" disabled={!date}>
        {t('chartUi.scissors.dateGo')}
      </Button>
    </form>
  )
}
