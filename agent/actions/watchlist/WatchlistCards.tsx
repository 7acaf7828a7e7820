/*
 * Draws the cards for the agent's three kinds of watchlist step: changing entries, changing groups
 * and reordering. A card lets its kit inspect the turn, draws nothing without a payload, and hands
 * the view and its texts to ManagedCard. Below the summary, Instruments lists the rows with the
 * results of that same view, though only where the summary leaves something to say.
 * ChangedInstruments gives such a list from the turn's action alone, without results.
 */
import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { WatchlistChangeItem } from '#packages/core/agent/actions/memberActions.ts'
import { watchlistGroupKit } from './groupChange.ts'
import { watchlistReorderKit } from './reorder.ts'
import { watchlistChangeKit } from './watchlistChange.ts'
import {
  itemName,
  MAX_NAMED,
  watchlistChangeSummary,
  watchlistGroupSummary,
  watchlistReorderSummary,
} from './watchlistTexts.ts'

export function WatchlistChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = watchlistChangeKit.inspect(props.turn)
  if (!view.payload) return null
  const { op, items } = view.payload
  return (
    <ManagedCard
      {...props}
      kind="watchlist_change"
      ariaLabel={t('chartAgent.memberActions.watchlist.aria')}
      view={view}
      summary={watchlistChangeSummary(props.turn)}
      apply={t(`chartAgent.memberActions.watchlist.${op}`)}
      undoTitle={t('chartAgent.memberActions.watchlist.undoTitle')}
    >
      <p>{watchlistChangeSummary(props.turn)}</p>
      <Instruments items={items} results={view.itemResults} tool="change_watchlist" />
    </ManagedCard>
  )
}

export function WatchlistGroupChangeCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = watchlistGroupKit.inspect(props.turn)
  if (!view.payload) return null
  // A group change may come without items. Instruments then draws nothing, unless a result has
  // failed or was skipped.
  const { op, items = [] } = view.payload
  return (
    <ManagedCard
      {...props}
      kind="watchlist_group_change"
      ariaLabel={t('chartAgent.memberActions.watchlistGroup.aria')}
      view={view}
      summary={watchlistGroupSummary(props.turn)}
      apply={t(`chartAgent.memberActions.watchlistGroup.apply.${op}`)}
      undoTitle={t('chartAgent.memberActions.watchlistGroup.undoTitle')}
    >
      <p>{watchlistGroupSummary(props.turn)}</p>
      <Instruments items={items} results={view.itemResults} tool="manage_watchlist_group" />
    </ManagedCard>
  )
}

export function WatchlistReorderCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = watchlistReorderKit.inspect(props.turn)
  if (!view.payload) return null
  return (
    <ManagedCard
      {...props}
      kind="watchlist_reorder"
      ariaLabel={t('chartAgent.memberActions.watchlistGroup.reorder.aria')}
      view={view}
      summary={watchlistReorderSummary(props.turn)}
      apply={t('chartAgent.memberActions.watchlistGroup.reorder.apply')}
      undoTitle={t('chartAgent.memberActions.watchlistGroup.reorder.undoTitle')}
    >
      <p>{watchlistReorderSummary(props.turn)}</p>
      <Instruments items={view.payload.items} results={view.itemResults} tool="reorder_watchlist" />
    </ManagedCard>
  )
}

/** The instruments of a step, whose summary may only count them. */
export function ChangedInstruments({ turn: { action } }: Pick<ActionDetailsProps, 'turn'>) {
  // The first payload present gives the items. A turn without an action falls back to an empty
  // list, which draws nothing.
  const { items = [] } = action?.watchlistChange ?? action?.watchlistGroupChange ?? action?.watchlistReorder ?? {}
  // With no results to report, the number of items alone decides. Up to MAX_NAMED this is false,
  // which React draws as nothing.
  return items.length > MAX_NAMED && <Instruments items={items} results={undefined} tool="change_watchlist" />
}

/** The summary has named a single one already. */
function Instruments({
  items,
  ...rest
}: { items: readonly WatchlistChangeItem[] } & Omit<Parameters<typeof CardItems>[0], 'items'>) {
  // A skipped item counts as a problem too, so a single instrument is listed when it was skipped,
  // but not when it was applied. Without results this is undefined, which reads as no problem.
  const hasProblem = rest.results?.some(({ status }) => status !== 'applied' && status !== 'undone')
  if (items.length < 2 && !hasProblem) return null
  // The symbol follows only where the item has a name, and the filter drops the absent part, so no
  // stray space is left.
  const named = items.map((item) => ({
    key: item.instrumentId,
    text: [itemName(item), item.name && item.displaySymbol].filter(Boolean).join(' '),
  }))
  return <CardItems items={named} {...rest} />
}
