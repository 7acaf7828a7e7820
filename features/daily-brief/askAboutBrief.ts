/*
 * Hands a brief over to the AI assistant as the subject of a question. The brief is reduced to a
 * small record of checked and shortened facts, which goes along with readable labels.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { clipEntryText, normalizeEntryDate } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { DailyBrief } from '#packages/core/wire/dailyBriefs.ts'
import { briefDateLabel, briefSessionLabel } from './briefTexts.ts'

const LENGTHS = { id: 64, title: 60 }
const MAX_TITLES = 5

/** `onDone` is called once the question has been handed on. */
export function askAboutBrief(brief: DailyBrief, t: Translate, onDone: () => void): void {
  const { id, briefDate, session, title } = brief
  // The labels follow the language of the page, while the data carries the date and session in a
  // form that doesn't depend on it.
  openAskAi({
    scene: 'dailyBrief',
    values: { date: briefDateLabel(briefDate, t), session: briefSessionLabel(session, t) },
    data: dailyBriefEntryData({ briefId: id, date: briefDate, session, titles: [title] }),
    object: `brief:${id}`,
    onDone,
  })
}

/** Null without a date or any title. */
export function dailyBriefEntryData(facts: {
  briefId?: string
  date: string
  session?: string
  titles: readonly string[]
}): EntryData | null {
  // An id that comes out empty is left out of the result and doesn't stop the entry.
  const briefId = clipEntryText(facts.briefId, LENGTHS.id)
  const date = normalizeEntryDate(facts.date)
  const titles = facts.titles
    .map((title) => clipEntryText(title, LENGTHS.title))
    .filter(Boolean)
    .slice(0, MAX_TITLES)
  // Empty titles were dropped before the cut to five, so they take up no places: of eight titles
  // with two empty ones, the first five of the remaining six are kept.
  if (!date || titles.length === 0) return null
  return {
    kind: 'daily_brief',
    ...(briefId && { briefId }),
    date,
    ...(facts.session && { session: facts.session }),
    titles,
  }
}
