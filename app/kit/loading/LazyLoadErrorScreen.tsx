import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import './LazyLoadErrorScreen.css'

/**
 * A `displayKey` is translated when shown. A plain text stays in the language that was active when its module loaded.
 */
export type LazyLabel = string | { displayKey: string }
export type RetryCause = 'click' | 'online'

interface LazyLoadErrorScreenProps {
  label: LazyLabel
  onRetry: (cause: RetryCause) => void
}

export function LazyLoadErrorScreen({ label, onRetry }: LazyLoadErrorScreenProps) {
  const { t } = useI18n()
  useEffect(() => listen(window, 'online', () => onRetry('online'), { once: true }), [onRetry])
  return (
    <div role="alert" className="ks-lazy-error">
      <p>{t('platformUi.lazyLoad.networkRetry', { label: typeof label === 'string' ? label : t(label.displayKey) })}</p>
      <Button size="sm" onClick={() => onRetry('click')}>
        {t('platformUi.lazyLoad.reload')}
      </Button>
    </div>
  )
}
