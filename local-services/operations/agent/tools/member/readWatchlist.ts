/*
 * Joins the stored watchlist with the groups, which are synced separately, and gives the
 * instruments their names from the catalogue. The link between both is the group's id, which the
 * entries hold.
 */
import { z } from 'zod'
import { defineTool } from '#local-services/operations/agent/tools/AgentTool.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import { readWatchlist as readStoredWatchlist } from '#local-services/operations/workspace/watchlistRoutes.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'

const MAX_INSTRUMENTS = 500

export const readWatchlist = defineTool({
  purpose: "The user's own watchlist: its groups, and which instruments are in them. Without prices.",
  args: z.object({}),
  gives: undefined,
  hasOthersWords: false,
  run(_args: object, { docs, markets, language }) {
    const { entries } = readStoredWatchlist(docs)
    const groups = listOf(readSyncedValue(docs, 'watchlistGroups')).flatMap((group) => {
      const { id, name } = fieldsOf(group)
      const groupId = scalarText(id)
      // A group without an id can't be referred to by any entry, so it is left out.
      if (groupId === undefined) return []
      // Counts over the whole watchlist, so it stays right when the instruments below are cut to
      // MAX_INSTRUMENTS.
      const count = entries.filter(({ groupIds = [] }) => groupIds.includes(groupId)).length
      return [{ groupId, name: scalarText(name) ?? groupId, count }]
    })
    const instruments = entries.slice(0, MAX_INSTRUMENTS).map(({ symbol, instrumentId = '', stockName, groupIds }) => {
      // The stored id goes before the symbol. An entry that the catalogue doesn't know keeps its
      // stored symbol and name, with null for the id.
      const known = markets.catalogue.find(instrumentId) ?? markets.catalogue.findBySymbol(symbol)
      return {
        instrumentId: known?.instrumentId ?? null,
        symbol: known?.displaySymbol ?? symbol,
        name: known ? nameIn(known, language) : stockName,
        groupIds: groupIds ?? [],
      }
    })
    return { data: { count: entries.length, groups, instruments } }
  },
})
