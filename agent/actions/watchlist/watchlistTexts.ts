/*
 * Turns proposed watchlist actions into the translated sentences that sum them up for the user.
 * Each summary reads its own part of the turn's action, falls back to defaults where the part or a
 * field is missing, and picks a translation key by the kind of change. Instruments and groups are
 * worded by shared helpers; group names come from the workspace at the moment of the call, so a
 * later rename changes the text.
 */
import { t } from '#app/i18n/i18n.ts'
import type { WatchlistChangeItem } from '#packages/core/agent/actions/memberActions.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** More names than this are counted. */
export const MAX_NAMED = 3

export function itemName({ name, displaySymbol }: WatchlistChangeItem): string {
  return name || displaySymbol
}

export function watchlistChangeSummary({ action }: ActionTurn): string {
  const { op = 'add', items = [], groupId } = action?.watchlistChange ?? {}
  const names = namesText(items)
  if (op === 'remove') return t('chartAgent.memberActions.watchlist.summaryRemove', { names })
  // No group and the default group read the same, so the sentence names a group only when it is
  // another one.
  if (!groupId || groupId === DEFAULT_GROUP_ID) return t('chartAgent.memberActions.watchlist.summaryAdd', { names })
  return t('chartAgent.memberActions.watchlist.summaryAddTo', { names, group: groupText(groupId) })
}

export function watchlistGroupSummary({ action }: ActionTurn): string {
  const {
    op,
    items = [],
    groupId = '',
    groupName = '',
    name = '',
    direction,
    count,
  } = action?.watchlistGroupChange ?? {}
  if (!op) return ''
  const group = groupName || groupText(groupId)
  // A move counts as inward unless its direction is 'out'. Creating a group with two items gives
  // 'createWith', with none plain 'create'; other operations are their own key.
  const key =
    op === 'move'
      ? direction === 'out'
        ? 'moveOut'
        : 'moveIn'
      : op === 'create' && items.length > 0
        ? 'createWith'
        : op
  // A count of 0 is kept; only a missing one gives way to the number of items.
  const values = { group, name, names: namesText(items), count: count ?? items.length }
  return t(`chartAgent.memberActions.watchlistGroup.summary.${key}`, values)
}

export function watchlistReorderSummary({ action }: ActionTurn): string {
  const { items = [], position = 'first' } = action?.watchlistReorder ?? {}
  return t(`chartAgent.memberActions.watchlistGroup.reorder.${position}`, { names: namesText(items) })
}

/**
 * Three items are listed by name, four become "several" with the count 4.
 */
function namesText(items: readonly WatchlistChangeItem[]): string {
  if (items.length > MAX_NAMED) return t('chartAgent.memberActions.watchlist.several', { count: items.length })
  return items.map(itemName).join(t('chartAgent.common.listSeparator'))
}

/** As the user has named it. One that is gone has only its id. */
function groupText(groupId: string): string {
  if (groupId === DEFAULT_GROUP_ID) return t('accountUi.watchlist.defaultGroup')
  return useAppStore.getState().watchlistGroups.find(({ id }) => id === groupId)?.name ?? groupId
}
