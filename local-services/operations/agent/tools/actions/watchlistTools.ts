// What an answer can do to the user's watchlist. The page carries it out.
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  defineTool,
  ToolRefusal,
  type Finding,
  type Reading,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import { readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { readWatchlist } from '#local-services/operations/workspace/watchlistRoutes.ts'
import {
  GROUP_CHANGES,
  type WatchlistChangeItem,
  type WatchlistGroupChange,
} from '#packages/core/agent/actions/memberActions.ts'
import { DEFAULT_GROUP_ID, MAX_GROUP_NAME_LENGTH } from '#packages/core/wire/watchlist.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { findListed, quoteArg } from './chartTools.ts'

/**
 * Limits one call, not the length of the watchlist.
 */
const MAX_CHANGED = 50

const instrumentsArg = z.array(z.string().max(191)).min(1).max(MAX_CHANGED)
const groupArg = z.string().max(64).describe('The groupId of a group, or "default" for the instruments in none.')

const changeArgs = z.object({
  quote: quoteArg,
  op: z.enum(['add', 'remove']),
  instrumentIds: instrumentsArg,
  groupId: groupArg.optional().describe('Adds to this group, or removes from it alone.'),
})

/**
 * One request can end as either of two proposals: a change of the watchlist itself, or a move
 * between its groups. The return type is written out because their data differ in shape.
 */
export const changeWatchlist = defineTool({
  purpose: "Adds instruments to the user's watchlist, or removes them. Removing waits for a click.",
  args: changeArgs,
  gives: undefined,
  hasOthersWords: false,
  run(
    { quote, op, instrumentIds, groupId }: z.output<typeof changeArgs>,
    reading,
  ): Finding<{ proposed: object }, never> {
    // Built anew for each call, so that it includes what earlier calls of the same answer have
    // proposed.
    const list = new Watched(reading)
    const items = list.itemsOf(instrumentIds)
    const group = groupId === undefined ? undefined : list.requireGroup(groupId)
    // Stays undefined for no group as well as for the default one. The test below then asks about
    // the whole watchlist.
    const ownGroupId = group && group.id !== DEFAULT_GROUP_ID ? group.id : undefined
    // Keeps the instruments for which something would change: those absent for "add", those
    // present for "remove". If A is in group g and B is not, adding both to g keeps B, and
    // removing both keeps A.
    const changed = items.filter(({ instrumentId }) => list.has(instrumentId, ownGroupId) === (op === 'remove'))
    // A request that is fulfilled in part goes through with the rest. It is refused when nothing
    // at all is left to do.
    if (changed.length === 0) {
      const isIn = op === 'add'
      throw new ToolRefusal(
        isIn ? 'already_in_watchlist' : 'not_in_watchlist',
        isIn ? 'It is there.' : 'It is not there.',
      )
    }
    // Whatever is watched already only moves, and what leaves a group stays in the watchlist.
    if (group && ownGroupId && changed.some(({ instrumentId }) => list.has(instrumentId))) {
      // A removal from an own group ends here each time, since its instruments are in that group
      // and so are watched. For an addition, one watched instrument is enough to send the whole
      // list as a move.
      const watchlistGroupChange: WatchlistGroupChange = {
        op: 'move',
        items: changed,
        groupId: group.id,
        groupName: group.name,
        direction: op === 'add' ? 'in' : 'out',
      }
      return {
        data: { proposed: watchlistGroupChange },
        proposal: { type: 'watchlist_group_change', payload: { watchlistGroupChange }, quote },
      }
    }
    // What arrives here is an addition of instruments that are not watched yet, or a removal from
    // the whole watchlist. The group is therefore passed on for "add" alone.
    const watchlistChange = { op, items: changed, ...(op === 'add' && groupId && { groupId }) }
    return {
      data: { proposed: watchlistChange },
      proposal: { type: 'watchlist_change', payload: { watchlistChange }, quote },
    }
  },
})

const groupArgs = z.object({
  quote: quoteArg,
  op: z.enum(GROUP_CHANGES).describe('"clear" removes the instruments of a group from the whole watchlist.'),
  groupId: groupArg.optional().describe('For all but "create".'),
  name: z.string().trim().min(1).max(MAX_GROUP_NAME_LENGTH).optional().describe('For "create" and "rename".'),
  instrumentIds: instrumentsArg.optional().describe('For "move", and for a new group that is not to be empty.'),
  direction: z.enum(['in', 'out']).default('in').describe('For "move".'),
})

/**
 * One schema covers all ops with optional fields, so the checks in run decide which fields an op
 * must have.
 */
export const manageWatchlistGroup = defineTool({
  purpose:
    "Creates, renames, deletes or clears a group of the user's watchlist, or moves instruments into or out of it.",
  args: groupArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, op, groupId, name, instrumentIds = [], direction }: z.output<typeof groupArgs>, reading) {
    const list = new Watched(reading)
    // A new group has no id yet. For every other op the group is set from here on, or requireGroup
    // has thrown.
    const group = op === 'create' ? undefined : list.requireGroup(groupId ?? '')
    const needsName = op === 'create' || op === 'rename'
    if (needsName && !name) throw new ToolRefusal('invalid_arguments', '"name" is missing.')
    // Names are compared exactly, with regard to case.
    if (needsName && list.groups.some((other) => other.name === name)) {
      throw new ToolRefusal('group_name_duplicate', 'Another group has this name.')
    }
    if (op === 'move' && instrumentIds.length === 0)
      throw new ToolRefusal('invalid_arguments', '"instrumentIds" is missing.')
    // The default group stands for the instruments that are in no group, so there is no record to
    // rename or delete. It can be cleared, and instruments can be moved into it, but not out of
    // it.
    if (group?.id === DEFAULT_GROUP_ID && op !== 'clear' && !(op === 'move' && direction === 'in')) {
      throw new ToolRefusal('group_missing', 'Only a group of the user can be changed so.')
    }
    const isAboutItems = op === 'create' || op === 'move'
    // Each field is filled for the ops that use it and dropped for the rest. A group created
    // without instruments has no items at all, not an empty list. The count tells how many
    // instruments a deletion or a clearing concerns.
    const watchlistGroupChange = withoutUndefined<WatchlistGroupChange>({
      op,
      items: isAboutItems && instrumentIds.length > 0 ? list.itemsOf(instrumentIds) : undefined,
      groupId: group?.id,
      groupName: group?.name,
      name: needsName ? name : undefined,
      direction: op === 'move' ? direction : undefined,
      count: op === 'delete' || op === 'clear' ? list.countOf(group!.id) : undefined,
    })
    return {
      data: { proposed: watchlistGroupChange },
      proposal: { type: 'watchlist_group_change', payload: { watchlistGroupChange }, quote },
    }
  },
})

const reorderArgs = z.object({
  quote: quoteArg,
  instrumentIds: instrumentsArg.describe('In the order that they are to have.'),
  position: z.enum(['first', 'last']),
})

/**
 * Takes whichever of the named instruments are watched, and leaves the list as it is until the
 * page applies the order.
 */
export const reorderWatchlist = defineTool({
  purpose: "Moves instruments to the top or the end of their market in the user's watchlist.",
  args: reorderArgs,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, instrumentIds, position }: z.output<typeof reorderArgs>, reading) {
    const list = new Watched(reading)
    // Instruments outside the watchlist are dropped without a word, and the rest keep the order in
    // which they were named. For C, X, A with X unwatched, the result is C, A.
    const items = list.itemsOf(instrumentIds).filter(({ instrumentId }) => list.has(instrumentId))
    if (items.length === 0) throw new ToolRefusal('not_in_watchlist', 'None of them is in the watchlist.')
    const watchlistReorder = { items, position }
    return {
      data: { proposed: watchlistReorder },
      proposal: { type: 'watchlist_reorder', payload: { watchlistReorder }, quote },
    }
  },
})

/** The list as the service knows it. The page looks at its own again before it changes anything. */
class Watched {
  readonly groups: { id: string; name: string }[]
  /**
   * Two states must be kept apart: an instrument without an entry is not watched, while one with
   * an empty list is watched but in no group.
   */
  private readonly groupIdsOf = new Map<string, readonly string[]>()

  /**
   * The stored list is read first and the proposals are applied on top of it. The other way round,
   * the stored state would overwrite what this answer has just changed.
   */
  constructor(private readonly reading: Reading) {
    const { docs, markets } = reading
    for (const { symbol, instrumentId = '', groupIds = [] } of readWatchlist(docs).entries) {
      // An entry whose id is not in the catalogue is tried by its symbol, and left out if that
      // fails too. The key is the catalogue's own id, so that it matches the ids that itemsOf
      // returns.
      const known = markets.catalogue.find(instrumentId) ?? markets.catalogue.findBySymbol(symbol)
      if (known) this.groupIdsOf.set(known.instrumentId, groupIds)
    }
    // "Add AAPL and put it on top": the answer sees the list as its own changes leave it.
    for (const { payload } of reading.proposals()) {
      // A proposal of another kind has no watchlistChange. Its items default to an empty list, so
      // it leaves the map as it was.
      const { op, items = [], groupId } = payload.watchlistChange ?? {}
      for (const { instrumentId } of items) {
        // The groups are set and not extended. changeWatchlist proposes an addition for unwatched
        // instruments alone, so no earlier groups get lost.
        if (op === 'add') this.groupIdsOf.set(instrumentId, groupId ? [groupId] : [])
        else this.groupIdsOf.delete(instrumentId)
      }
    }
    this.groups = readWatchlistGroups(docs)
  }

  /** Whether an instrument is in the watchlist, or in one of its groups. */
  has(instrumentId: string, groupId?: string): boolean {
    // The comparison with undefined matters: an empty list still means that the instrument is
    // watched.
    const groupIds = this.groupIdsOf.get(instrumentId)
    return groupIds !== undefined && (groupId === undefined || groupIds.includes(groupId))
  }

  countOf(groupId: string): number {
    // An instrument in two groups counts in both of them. The default group counts those whose
    // list is empty.
    return [...this.groupIdsOf.values()].filter((ids) => {
      return groupId === DEFAULT_GROUP_ID ? ids.length === 0 : ids.includes(groupId)
    }).length
  }

  /**
   * The default group is not among the stored ones that are searched here, so it is made up on the
   * spot, with an empty name.
   */
  requireGroup(groupId: string): { id: string; name: string } {
    const group =
      groupId === DEFAULT_GROUP_ID ? { id: DEFAULT_GROUP_ID, name: '' } : this.groups.find(({ id }) => id === groupId)
    if (!group) throw new ToolRefusal('group_missing', 'The watchlist has no such group.')
    return group
  }

  itemsOf(instrumentIds: readonly string[]): WatchlistChangeItem[] {
    // The set drops repeats by object identity. Two entries count as one when findListed returns
    // the same object for both, and the order of first mention stays.
    const instruments = new Set(instrumentIds.map((id) => findListed(id, this.reading)))
    return [...instruments].map((instrument: Instrument) => {
      const { instrumentId, displaySymbol } = instrument
      return {
        instrumentId,
        displaySymbol,
        name: nameIn(instrument, this.reading.language),
        watchlistSymbol: displaySymbol,
      }
    })
  }
}
