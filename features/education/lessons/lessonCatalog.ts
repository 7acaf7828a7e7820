/*
 * Joins the lesson rows of the families into one list and, given a translate function, turns them
 * into finished lessons. A row carries no texts: its id is the middle part of the translation
 * keys, so renaming an id means renaming its texts too. buildLessonCatalog looks up single texts
 * directly and leaves the lists to textsAt, which counts upwards until a text is missing.
 * Categories and difficulties are tables of keys, not of texts, so they can be built once when the
 * module loads.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { BASICS_LESSONS } from './basics/lessons.ts'
import { CANDLESTICK_DOUBLE_LESSONS } from './candlestick-double/lessons.ts'
import { CANDLESTICK_SINGLE_LESSONS } from './candlestick-single/lessons.ts'
import { CANDLESTICK_TRIPLE_LESSONS } from './candlestick-triple/lessons.ts'
import { CHAN_LUN_LESSONS } from './chan-lun/lessons.ts'
import { CONTINUATION_LESSONS } from './continuation/lessons.ts'
import type { Lesson, LessonDifficulty, LessonRow } from './Lesson.ts'
import { OSCILLATOR_LESSONS } from './oscillators/lessons.ts'
import { REVERSAL_LESSONS } from './reversal/lessons.ts'
import { SMART_MONEY_LESSONS } from './smart-money/lessons.ts'
import { STATISTICS_LESSONS } from './statistics/lessons.ts'
import { START_LESSONS } from './start/lessons.ts'
import { STRATEGY_LESSONS } from './strategy/lessons.ts'
import { TREND_INDICATOR_LESSONS } from './trend-indicators/lessons.ts'
import { VOLUME_ANALYSIS_LESSONS } from './volume-analysis/lessons.ts'
import { VOLUME_INDICATOR_LESSONS } from './volume-indicators/lessons.ts'

/**
 * Both keys follow from the category's own key. Only 'start' gets a heading.
 */
interface LessonCategory {
  key: string
  labelKey: string
  descriptionKey: string
  /** Stands above its lessons. */
  heading?: { titleKey: string; subtitleKey: string }
}

/** In the order of their buttons. */
export const LESSON_CATEGORIES: readonly LessonCategory[] = [
  'start',
  'basics',
  'candlestick',
  'reversal',
  'continuation',
  'trendIndicators',
  'oscillators',
  'volumeIndicators',
  'volumeAnalysis',
  'smartMoney',
  'chanLun',
  'statistics',
  'strategy',
].map((key) => ({
  key,
  labelKey: `learningCenter.categories.${key}.label`,
  descriptionKey: `learningCenter.categories.${key}.description`,
  ...(key === 'start' && {
    heading: { titleKey: 'learningCenter.ui.firstVisit', subtitleKey: 'learningCenter.ui.subtitle' },
  }),
}))

/**
 * The Record type demands a label for each difficulty, so a new one doesn't compile until it is
 * added here.
 */
export const DIFFICULTY_LABEL_KEYS: Record<LessonDifficulty, string> = {
  easy: 'learningCenter.difficulty.easy',
  medium: 'learningCenter.difficulty.medium',
  hard: 'learningCenter.difficulty.hard',
}

/** Each family brings its list. Within a category, lessons stand in this order. */
const ROWS: readonly LessonRow[] = [
  ...START_LESSONS,
  ...BASICS_LESSONS,
  ...CANDLESTICK_SINGLE_LESSONS,
  ...CANDLESTICK_DOUBLE_LESSONS,
  ...CANDLESTICK_TRIPLE_LESSONS,
  ...REVERSAL_LESSONS,
  ...CONTINUATION_LESSONS,
  ...TREND_INDICATOR_LESSONS,
  ...OSCILLATOR_LESSONS,
  ...VOLUME_INDICATOR_LESSONS,
  ...VOLUME_ANALYSIS_LESSONS,
  ...SMART_MONEY_LESSONS,
  ...CHAN_LUN_LESSONS,
  ...STATISTICS_LESSONS,
  ...STRATEGY_LESSONS,
]

/** The texts must have been loaded by `ensureLearningCenterCatalog`. */
export function buildLessonCatalog(t: Translate): Lesson[] {
  // tryAction is taken out because the lesson holds an object of label and event under that name.
  // A row without one spreads undefined, which adds no property.
  return ROWS.map(({ tryAction, ...row }) => {
    // For example, 'rsi-bands' has its title at learningCenter.lessons.rsi-bands.title.
    const key = `learningCenter.lessons.${row.id}`
    return {
      ...row,
      title: t(`${key}.title`),
      subtitle: t(`${key}.subtitle`),
      brief: t(`${key}.brief`),
      explanation: textsAt(t, `${key}.explanation`),
      keyPoints: textsAt(t, `${key}.keyPoints`),
      tradingTips: textsAt(t, `${key}.tradingTips`),
      ...(tryAction && { tryAction: { label: t(`learningCenter.actions.${tryAction}`), event: tryAction } }),
    }
  })
}

/** The catalogue has no lists, so their texts are numbered from 1. A missing text is its key. */
function textsAt(t: Translate, key: string): string[] {
  const texts: string[] = []
  for (let number = 1; ; number++) {
    const text = t(`${key}.${number}`)
    // This is the only way out of the loop, so it needs a translate function that gives back the
    // key of a missing text. A gap in the numbers cuts the list there: with 1 and 3 but no 2, only
    // the first text is returned.
    if (text === `${key}.${number}`) return texts
    texts.push(text)
  }
}
