import { useI18n } from '#app/i18n/useI18n.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'

/** Opens every report of a script that may have read prices before they were known. */
export function LookaheadWarning({ className }: { className?: string }) {
  const { t } = useI18n()
  return <InlineNotice className={className}>{t('scriptStudio.report.lookaheadWarning')}</InlineNotice>
}
