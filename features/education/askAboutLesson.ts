/*
 * Opens a question to the AI about a lesson and the chart's current stock, with the day of the
 * first match if the findings belong to that stock. Without a stock that can be mentioned, nothing
 * opens.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { formatAskBarDate } from '#agent/asking/entry/askTexts.ts'
import { lessonEntryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { clipEntryText, normalizeEntryInstrumentId } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { shownSymbolCode, type DetectionResults } from './detection/useLessonPatternDetection.ts'
import type { Lesson } from './lessons/Lesson.ts'

const LENGTHS = { lessonId: 64, title: 120 }

/** Asks about a lesson and the chart's instrument. */
export function askAboutLesson({ id, title }: Lesson, results: DetectionResults | undefined): void {
  const state = useAppStore.getState()
  const stock = selectCurrentStock(state)
  const asked = stock && instrumentMentionFor(stock)
  if (!asked) return
  // Findings of another symbol are set aside, or their day would be told of the wrong instrument.
  const found = results?.symbolCode === shownSymbolCode(state) ? results : undefined
  // The timeframe is that of the scan, as the chart's own may have changed since. Without a match
  // the date is left out below.
  const date = formatAskBarDate(found?.matches[0]?.endTime, stock, found?.timeframe ?? '')
  openAskAi({
    scene: 'learning.lesson',
    values: { lesson: title, symbol: asked.label, ...(date && { date }) },
    mentions: asked.mentions,
    data: lessonEntryData({ lessonId: id, title, instrumentId: asked.mentions[0]?.id }),
    object: lessonEntryObjectKey(id),
  })
}

/**
 * The instrument id may be missing or of any type, so it is normalized here; fields that end up
 * undefined are left out.
 */
export function lessonEntryData(facts: { lessonId: string; title: string; instrumentId: unknown }): EntryData {
  return withoutUndefined({
    kind: 'lesson' as const,
    lessonId: clipEntryText(facts.lessonId, LENGTHS.lessonId),
    title: clipEntryText(facts.title, LENGTHS.title),
    instrumentId: normalizeEntryInstrumentId(facts.instrumentId),
  })
}
