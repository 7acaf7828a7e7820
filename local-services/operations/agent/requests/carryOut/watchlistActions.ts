// Changes the watchlist and its groups.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { checkWatchlist } from '#local-services/operations/agent/answerer/member/checkupTopic.ts'
import { readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { watchedInstruments } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { HandlersOf } from './ActionHandler.ts'
import type { WatchlistAction } from '#local-services/operations/agent/requests/RequestedAction.ts'

/**
 * These handlers turn an action that has been read from the user's words into tool calls through
 * answering.use, or into words when it can't be done. Adding and removing differ in one argument,
 * so both go through changeList.
 */
export const WATCHLIST_ACTIONS: HandlersOf<WatchlistAction> = {
  watch: (answering, action) => changeList(answering, 'add', action),
  unwatch: (answering, action) => changeList(answering, 'remove', action),

  // Without instruments of its own, the action means the one the request was made from. The list
  // is copied because the action's may be readonly.
  async reorder(answering, { position, instrumentIds = ownInstrument(answering) }) {
    await answering.use('reorder_watchlist', { instrumentIds: [...instrumentIds], position })
  },

  // The third argument holds the actions of the request, searched here for instruments that belong
  // in the new group.
  async createGroup(answering, { group, instrumentIds = [] }, { actions }) {
    // "Create a group called Coins and put BTC in it": the group isn't there yet, so that it is created with them.
    const added = actions.flatMap((one) => {
      // A watch without a group counts as meant for this one. For "Coins", a watch of BTC that
      // names Coins or no group is taken, and one that names Tech is not. What is collected here
      // is what changeList leaves out once the group is proposed.
      const isMeant = one.kind === 'watch' && (one.group ?? group) === group
      return isMeant ? (one.instrumentIds ?? ownInstrument(answering)) : []
    })
    // An instrument named both in this action and in a watch goes in once.
    const ids = [...new Set([...instrumentIds, ...added])]
    const name = answering.asWritten(group)
    // With no ids the spread adds nothing, so the tool gets no instrumentIds rather than an empty
    // list.
    await answering.use('manage_watchlist_group', { op: 'create', name, ...(ids.length > 0 && { instrumentIds: ids }) })
  },

  async renameGroup(answering, { group, name }) {
    // When this is undefined, findGroup has already told the user why, so nothing more is said
    // here.
    const groupId = findGroup(answering, group)
    if (groupId)
      await answering.use('manage_watchlist_group', { op: 'rename', groupId, name: answering.asWritten(name) })
  },

  async deleteGroup(answering, { group }) {
    const groupId = findGroup(answering, group)
    if (groupId) await answering.use('manage_watchlist_group', { op: 'delete', groupId })
  },

  async deleteGroups(answering) {
    // Without groups the loop doesn't run, and nothing is said here.
    for (const { id: groupId } of readWatchlistGroups(answering.reading.docs)) {
      await answering.use('manage_watchlist_group', { op: 'delete', groupId })
    }
  },

  /** What leaves a group stays in the watchlist. */
  async clearGroup(answering, { group }) {
    const groupId = findGroup(answering, group)
    if (!groupId) return
    const instrumentIds = watchedInstruments(answering.reading, groupId).map(({ instrumentId }) => instrumentId)
    // An empty group gives nothing to remove, so its state is shown instead of calling the tool
    // with an empty list.
    if (instrumentIds.length === 0) await checkWatchlist(answering, groupId)
    else await answering.use('change_watchlist', { op: 'remove', groupId, instrumentIds })
  },

  async clearWatchlist(answering) {
    // A list with something in it is not emptied at once: the user is answered with a refusal, and
    // no tool is used.
    if (watchedInstruments(answering.reading).length === 0) await checkWatchlist(answering)
    else answering.say(REFUSALS.oneByOne)
  },
}

async function changeList(
  answering: Answering,
  op: 'add' | 'remove',
  {
    group,
    instrumentIds = ownInstrument(answering),
  }: { group?: string | undefined; instrumentIds?: readonly string[] | undefined },
): Promise<void> {
  // An add is skipped when this answer already proposes to create the group, since createGroup has
  // put the instruments in. Names are compared through asWritten because createGroup proposed the
  // name in that form. Without a group, any proposed creation counts, which matches how
  // createGroup collects such adds.
  const isNew = answering.proposals.some(({ payload: { watchlistGroupChange: change } }) => {
    const isMeant = group === undefined || change?.name === answering.asWritten(group)
    return op === 'add' && change?.op === 'create' && isMeant
  })
  if (isNew) return
  // No group means the watchlist itself. A group that was named but not found ends the matter
  // here, as going on would change the whole watchlist instead.
  const groupId = group === undefined ? undefined : findGroup(answering, group)
  if (group !== undefined && !groupId) return
  await answering.use('change_watchlist', { op, instrumentIds: [...instrumentIds], ...(groupId && { groupId }) })
}

/**
 * Gives an empty list, not undefined, when the request comes without a context.
 */
function ownInstrument({ reading }: Answering): string[] {
  return reading.request.context ? [reading.request.context.instrumentId] : []
}

/** Says so when the user has no such group, or when "the group" may be any of several. */
function findGroup(answering: Answering, named: string): string | undefined {
  // Capitals, outer blanks and whatever simplifiedText evens out make no difference, so " tech"
  // finds "Tech".
  const spelt = (name: string) => simplifiedText(name.trim().toLowerCase())
  const groups = readWatchlistGroups(answering.reading.docs)
  // An empty name stands for "the group" and takes in all groups. One group is then the answer,
  // two lead to whichGroup and none to noGroup. Two groups whose names are spelt alike are as
  // unclear as two unnamed ones.
  const [found, ...others] = named === '' ? groups : groups.filter(({ name }) => spelt(name) === spelt(named))
  if (found && others.length === 0) return found.id
  answering.say(found ? REFUSALS.whichGroup : REFUSALS.noGroup)
  return undefined
}
