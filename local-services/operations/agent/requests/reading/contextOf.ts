/*
 * Gathers what the words of one request are read against: names, and the state of the workspace.
 * Watchlist groups, mentions and listed indicators pass through one helper into a fresh index,
 * which is handed on beside the names from the market catalogue. The rest comes from earlier
 * actions, the last question and the chart layout.
 */
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { actionsBefore, chartBefore, isListOpen } from '#local-services/operations/agent/requests/actionsBefore.ts'
import { readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { daysIn } from './words/daysIn.ts'
import type { Meaning } from './words/knownWords.ts'
import { instrumentNamesOf } from './words/instrumentNames.ts'
import type { ReadingContext } from './readRequest.ts'
import { WordIndex } from './words/WordIndex.ts'

/** What a request can name in the user's workspace. */
export function contextOf(answering: Answering): ReadingContext {
  const { request, markets, docs, language } = answering.reading
  const shownId = answering.instrument()?.instrumentId
  const own = new WordIndex<Meaning>()
  const learn = (name: string, meaning: Meaning) => {
    // " Banks " is learned as "banks", and a name of blanks alone is skipped.
    const spelling = simplifiedText(name.trim()).toLowerCase()
    if (spelling) own.add(spelling, meaning)
  }
  for (const { name } of readWatchlistGroups(docs)) learn(name, { role: 'group', value: name })
  for (const { kind, id, name } of request.mentions ?? []) {
    if (kind === 'instrument') learn(`@${name}`, { role: 'instrument', value: id })
    if (kind === 'alert') learn(`@${name}`, { role: 'alerts', value: id })
    // One that draws on the chart is on the page's list of indicators, by a name of its own.
    const listed = request.indicators?.available?.find((one) => one.id === id || one.name === name)
    // A listed script takes the id from the list, which may differ from the mention's when only
    // the names match.
    if (kind === 'script') learn(`@${name}`, { role: listed ? 'indicator' : 'script', value: listed?.id ?? id })
  }
  // Ids in the meta map are passed over, and the others are learned without the "@" of a mention.
  for (const { id, name } of request.indicators?.available ?? [])
    if (!INDICATOR_META_MAP.has(id)) learn(name, { role: 'indicator', value: id })
  // Two panes that both show the shown instrument give a chartCount of 2 but empty otherIds.
  // Without a layout, otherIds is undefined and the count is 1.
  return {
    language,
    names: [instrumentNamesOf(markets.catalogue), own],
    daysIn,
    before: actionsBefore(answering),
    chartBefore: chartBefore(answering),
    isListOpen: isListOpen(answering),
    askedBefore: simplifiedText(answering.reading.earlierTurns().at(-1)?.question ?? '') || undefined,
    isReplaying: request.replay !== undefined,
    shownId,
    otherIds: request.layout?.panes.map(({ instrumentId }) => instrumentId).filter((id) => id !== shownId),
    chartCount: request.layout?.panes.length ?? 1,
  }
}
