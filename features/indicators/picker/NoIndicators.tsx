import { Search } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import type { PickerCategory } from './indicatorSections.ts'

const NO_MATCH = ['configUi.indicator.emptySearch', 'configUi.indicator.emptySearchHint'] as const
const TEXT_KEYS: Partial<Record<PickerCategory, readonly [title: string, hint: string]>> = {
  active: ['configUi.indicator.emptyActive', 'configUi.indicator.emptyActiveHint'],
  favorites: ['configUi.indicator.emptyFavorites', 'configUi.indicator.emptyFavoritesHint'],
}

/** What an empty list shows. Only two categories can be empty by themselves; any other is so by a search. */
export function NoIndicators({ category }: { category: PickerCategory }) {
  const { t } = useI18n()
  const [title, hint] = TEXT_KEYS[category] ?? NO_MATCH
  return <EmptyState icon={<Icon icon={Search} size="lg" />} title={t(title)} description={t(hint)} />
}
