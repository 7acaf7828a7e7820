/*
 * Turns a player's style tags into a list of small badges, each with a tooltip that explains it
 * with the tag's own figures. The tag's `key` picks both the badge text and the hint, so a new key
 * needs a translation for each of them.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import type { StyleTag } from '#packages/core/wire/drillHub.ts'

/** How a player trades, in a word each. */
export function StyleTagList({ tags }: { tags: readonly StyleTag[] }) {
  const { t } = useI18n()
  // Without tags there is no list at all, so no empty list with a label is announced.
  if (tags.length === 0) return null
  return (
    <ul className="style-tags" aria-label={t('drillHonorUi.tag.aria')}>
      {tags.map(({ key, count, total, value }) => (
        <li key={key}>
          <Tooltip
            placement="bottom-start"
            content={t(`drillHonorUi.tag.hint.${key}`, { count: count ?? 0, total, share: formatWholePercent(value) })}
          >
            <Badge data-style-tag={key} tabIndex={0}>
              {t(`drillHonorUi.tag.${key}`)}
            </Badge>
          </Tooltip>
        </li>
      ))}
    </ul>
  )
}
