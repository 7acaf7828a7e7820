// Which indicator scripts the pickers list, in which groups, and what their rows do.
import { t, type Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { scoreIndicatorMatch } from '#features/indicators/picker/indicatorSearch.ts'
import type { PickerCategory } from '#features/indicators/picker/indicatorSections.ts'
import { watchAccount } from '#scripts/community/communityAccount.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { parseCatalogId } from '#scripts/library/catalog/catalogIds.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import { StrategyCatalog, useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import type { ScriptFolder } from '#scripts/library/store/ScriptState.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { compareStrategyTemplates } from '#scripts/templates/strategyTemplateGuides.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { catalogIndicatorId, isFavoriteCatalogIndicator } from '#state/workspace/charts/indicatorLists.ts'

const UNGROUPED = '__ungrouped__'

interface ScriptGroup {
  key: string
  name: string
  items: StrategyCatalogItem[]
}

/**
 * Returns a function that gives the scripts of a category, or those of it that match a search, in the order of their
 * rows: folder by folder, and in each the user's own first, then the templates.
 */
export function usePickerScripts(): (category: PickerCategory, query?: string) => StrategyCatalogItem[] {
  const scripts = useStrategyCatalog(({ items }) => items).filter(({ kind }) => kind === 'indicator')
  const favorites = useAppStore((state) => state.favoriteIndicators)
  const folders = useScriptStore((state) => state.scriptFolders)
  const { t } = useI18n()
  const asTemplate = (item: StrategyCatalogItem) => ({ ...item, id: parseCatalogId(item.id).key })
  const ordered = [
    ...scripts.filter(({ source }) => source === 'custom'),
    ...scripts.filter(({ source }) => source === 'community'),
    ...scripts
      .filter(({ source }) => source === 'builtin')
      .sort((a, b) => compareStrategyTemplates(asTemplate(a), asTemplate(b))),
  ]
  const inRowOrder = groupScriptsByFolder(ordered, folders, t).flatMap(({ items }) => items)
  return (category, query) =>
    inRowOrder.filter(({ id, title, description, tags, lifecycle }) => {
      const texts = { type: '', label: title, desc: [description, ...tags].join(' ') }
      if (query && scoreIndicatorMatch(query, texts) === 0) return false
      if (category === 'active') return lifecycle === 'active'
      if (category === 'favorites') return isFavoriteCatalogIndicator(favorites, id)
      return category === 'all' || category === 'scripts'
    })
}

export function toggleScript({ id, lifecycle }: StrategyCatalogItem): void {
  if (lifecycle === 'active') StrategyCatalog.deactivate(id)
  else StrategyCatalog.activate(id)
}

/** An installed community script has one star, here and in the gallery. */
export async function toggleScriptStar({ id, source }: StrategyCatalogItem): Promise<void> {
  const isStarred = () => isFavoriteCatalogIndicator(useAppStore.getState().favoriteIndicators, id)
  const toggleHere = () => useAppStore.getState().toggleFavoriteIndicator(catalogIndicatorId(id))
  toggleHere()
  if (source !== 'community' || currentUserId() === null) return
  const wanted = isStarred()
  const isSameAccount = watchAccount()
  const { toggleFavorite } = useCommunityStore.getState()
  if ((await toggleFavorite(parseCatalogId(id).key, wanted, { isInstalled: true })) !== null || !isSameAccount()) return
  if (isStarred() === wanted) toggleHere()
  notify.error(t('configUi.community.favoriteFailed'))
}

/** The folders' groups come first, in the folders' order. A folder that no longer exists leaves a group without its name. */
export function groupScriptsByFolder(
  items: readonly StrategyCatalogItem[],
  folders: readonly ScriptFolder[],
  t: Translate,
): ScriptGroup[] {
  // A script that was taken out of its folder has an empty id.
  const keyOf = ({ folderId }: StrategyCatalogItem) => folderId || UNGROUPED
  const keys = new Set([...folders.map(({ id }) => id), ...items.map(keyOf)])
  return Array.from(keys, (key) => ({
    key,
    name: folders.find(({ id }) => id === key)?.name ?? t('configUi.common.ungrouped'),
    items: items.filter((item) => keyOf(item) === key),
  })).filter((group) => group.items.length > 0)
}

export function defaultIndicatorScriptCode(t: Translate): string {
  return `//@version=5
indicator("${t('configUi.indicator.defaultCodeTitle')}", overlay=false)

src = input.source(close, "${t('configUi.indicator.defaultCodeSource')}")
len = input.int(14, "${t('configUi.indicator.defaultCodePeriod')}", minval=1)

value = ta.sma(src, len)

plot(value, "${t('configUi.indicator.defaultCodeValue')}", color.blue, linewidth=2)
`
}
