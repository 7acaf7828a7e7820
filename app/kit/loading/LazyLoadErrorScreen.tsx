import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import './LazyLoadErrorScreen.css'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The user has asked again for a part of the page that could not be loaded. */
    'late-code:asked-again': undefined
  }
}

/**
 * A `displayKey` is translated when shown. A plain text stays in the language that was active when its module loaded.
 */
export type LazyLabel = string | { displayKey: string }
export type RetryCause = 'click' | 'connection'

interface LazyLoadErrorScreenProps {
  label: LazyLabel
  onRetry: (cause: RetryCause) => void
}

export function LazyLoadErrorScreen({ label, onRetry }: LazyLoadErrorScreenProps) {
  const { t } = useI18n()
  // Several parts may need the same file, and one click is enough for all of them.
  useEffect(() => eventBus.on('late-code:asked-again', () => onRetry('connection')), [onRetry])
  const retryAll = () => {
    onRetry('click')
    eventBus.emit('late-code:asked-again')
  }
  return (
    <div role="alert" className="ks-lazy-error">
      <p>{t('platformUi.lazyLoad.networkRetry', { label: typeof label === 'string' ? label : t(label.displayKey) })}</p>
      <Button size="sm" onClick={retryAll}>
        {t('platformUi.lazyLoad.reload')}
      </Button>
    </div>
  )
}
