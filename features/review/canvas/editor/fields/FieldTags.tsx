/*
 * Renders at most one badge beside a field. Pending comes first and hides the approximation;
 * otherwise the text in `approx` becomes a tooltip, whose badge takes focus so that the keyboard
 * can open it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { CatalogField } from '#packages/core/canvas/FieldCatalog.ts'

/** What one should know of a figure before trusting it. */
export function FieldTags({ field: { status, approx } }: { field: CatalogField }) {
  const { t } = useI18n()
  if (status === 'pending') return <Badge>{t('aiCanvasEdit.cond.tagUnavailable')}</Badge>
  if (!approx) return null
  return (
    <Tooltip content={approx}>
      <Badge tabIndex={0}>{t('aiCanvasEdit.cond.tagApprox')}</Badge>
    </Tooltip>
  )
}
